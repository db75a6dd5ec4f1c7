// The account as the login server told it, for the requests that change it.
#pragma once

#include <vector>

#include "Net/Client/GcCharacter.h"
#include "Net/Client/GcCredentials.h"
#include "Net/Client/GcFriend.h"

struct GcFeature {
    uint16_t key;
    uint16_t value;
};

struct GcAccount {
    // Of the last login that went well: enough for the next one.
    GcText<64> loginName;
    GcDigest password;
    GcText<20> typedCharacter;

    GcText<20> character;  // the current one
    GcId characterId;
    std::vector<GcCharacterInfo> characters;

    GcId id;
    int32_t homeRegion;
    int32_t region;
    uint32_t kind;
    uint32_t status;
    uint32_t renames;
    uint64_t bitsA;
    uint64_t bitsB;
    std::vector<GcFeature> features;  // by key
    std::vector<GcTextRecord> textRecords;

    enum class Preferences { kUnknown, kStored, kNotStored };
    Preferences preferencesState = Preferences::kUnknown;  // kNotStored: the last upload has failed
    std::vector<uint8_t> preferences;
};
GcAccount& GcGetAccount();
bool GcHasRoom(size_t entries);  // for one more in a list that the login server fills

std::vector<GcFeature> GcReadFeatures(std::span<const uint8_t> pairs);  // in the order of their keys
void GcClearAccountData();                                              // what the next login brings anew
void GcClearCurrentCharacter();
GcCharacterInfo& GcAddCharacter(const char16_t* name);  // or the one that has this name
void GcFreeName(const char16_t* name);                  // for another character, if its bearer was deleted
