// The account's data from the login server, for the requests that change the account.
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
    // The data of the last successful login, which are enough to log in again.
    GcText<64> loginName;
    GcDigest password;
    GcText<20> typedCharacter;

    GcText<20> character;  // the name of the current character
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
    std::vector<GcFeature> features;  // the features of the account, sorted by key
    std::vector<GcTextRecord> textRecords;

    enum class Preferences { kUnknown, kStored, kNotStored };
    Preferences preferencesState = Preferences::kUnknown;  // kNotStored: the last upload has failed
    std::vector<uint8_t> preferences;
};
GcAccount& GcGetAccount();
bool GcHasRoom(size_t entries);  // returns whether a list that the login server fills may grow beyond `entries`

std::vector<GcFeature> GcReadFeatures(std::span<const uint8_t> pairs);  // returns the features sorted by key
void GcClearAccountData();  // clears the data that the server sends again at the next login
void GcClearCurrentCharacter();
GcCharacterInfo& GcAddCharacter(const char16_t* name);  // if there is a character with this name, returns that one
// Removes a deleted character with this name, so that a new character can get the name.
void GcFreeName(const char16_t* name);
