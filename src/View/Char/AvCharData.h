// What is known about a character, with or without a view. The record changes as soon as the server reports something.
// A view shows a copy, which changes only when the player sees the event, such as a blow that lands.
#pragma once

#include "Client/AgentViews.h"
#include "Client/Char/ChCli.h"

struct CharMeter {  // the values are fractions of the maximum
    float Value() const { return std::min(shown, reported); }
    // Returns how much the value would really change: less than `delta` at its limits.
    float ActualDelta(float delta) const;
    void Add(float delta);
    void Tick(float seconds);
    void SetMaximum(uint32_t points, bool keepsFractions);  // false: keeps the number of missing points

    float reportedRate = 0, shownRate = 0;  // per second
    float reported = 1;                     // the latest from the server; Value returns no more than this
    float shown = 1;
    uint32_t maximum = 0;
};
// Returns `value` plus `delta`, limited to the range from 0 to 1. A negative `value` may stay negative, but doesn't
// fall further.
float MeterAdd(float value, float delta);

struct CharData {
    static constexpr uint8_t kNoLevel = 255;

    bool IsDead() const { return status & kStatusDead; }
    void EmptyMeters();
    void Tick(float seconds);

    uint32_t guild = 0;
    uint8_t professions[2] = {};
    uint8_t level = kNoLevel;
    uint8_t teamColor = 0;
    uint8_t specialIdle = 0;  // for CharMotion::EmergeOnArrival; 0: none
    CharMeter meters[2];      // indexed by AvMeterKind
    uint32_t status = 0;
};

CharData& AvCharDataGet(AgentId agent);  // creates a missing record; valid until AvCharDataShutdown
const CharData* AvCharDataFind(AgentId agent);
void AvCharDataReset(AgentId agent);  // keeps only `specialIdle`
void AvCharDataTickAll(float seconds);
void AvCharDataShutdown();

// Applies a change to the record, and returns how much a meter has changed. The character's view will notify the
// windows when it shows the change.
float AvCharDataRecord(AgentId agent, const AvCharChange& change);
void AvCharDataRecordAndNotify(AgentId agent, const AvCharChange& change);  // for characters without a view

// Makes one visitor for std::visit out of several lambdas.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;
