// What is known of a character whether it is in view or not. This record changes as soon as the server tells; a view
// shows a copy, which follows when the blow is seen to land.
#pragma once

#include "Client/AgentViews.h"
#include "Client/Char/ChCli.h"

struct CharMeter {  // its values are fractions of the maximum
    float Displayed() const { return std::min(shown, reported); }
    float Add(float delta);  // to what is displayed; answers what came of it
    void Tick(float seconds);
    void SetMaximum(uint32_t points, bool isDead);  // what is missing stays missing

    float reportedRate = 0, shownRate = 0;
    float reported = 1;  // the limit for the time being
    float shown = 1;
    uint32_t maximum = 0;
};
float MeterAdd(float value, float delta);  // up to 1, and not below 0 unless it was

struct CharData {
    static constexpr uint8_t kNoLevel = 255;

    bool IsDead() const { return status & kStatusDead; }
    void EmptyMeters();
    void Tick(float seconds);

    uint32_t guild = 0;
    uint8_t professions[2] = {};
    uint8_t level = kNoLevel;
    uint8_t teamColor = 0;
    uint8_t specialIdle = 0;
    CharMeter meters[2];  // by AvMeterKind
    uint32_t status = 0;
};

CharData& AvCharDataGet(AgentId agent);  // made when first asked for; it stays where it is until AvCharDataShutdown
const CharData* AvCharDataFind(AgentId agent);
void AvCharDataReset(AgentId agent);
void AvCharDataTickAll(float seconds);
void AvCharDataShutdown();

// Answers how much a meter has changed by it. `tells`: there is no view that will tell the windows later.
float AvCharDataRecord(AgentId agent, const AvCharChange& change, bool tells);

// For std::visit.
template <class... Cases>
struct Overloaded : Cases... {
    using Cases::operator()...;
};
template <class... Cases>
Overloaded(Cases...) -> Overloaded<Cases...>;
