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

// A character's summary that has changed since the login.
struct GcChangedSummary {
    GcId character;
    std::vector<uint8_t> stored;  // what the server has, as far as the client knows
    std::vector<uint8_t> latest;
};

struct GcAccount {
    // From the last successful login: enough to log in again.
    GcText<64> loginName;
    GcDigest password;
    GcText<20> typedCharacter;

    GcText<20> character;  // the current character
    GcId characterId;
    std::vector<GcCharacterInfo> characters;

    GcId id;
    int32_t homeRegion;
    int32_t currentRegion;  // see GcTravel.h
    uint32_t kind;          // see GcGetAccountKind
    uint32_t status;
    uint32_t usedRenames;  // how many paid name changes are used up
    uint64_t bitsA;        // bitsA and bitsB: flags for the account's features
    uint64_t bitsB;
    std::vector<GcFeature> features;  // sorted by key
    std::vector<GcTextRecord> textRecords;

    bool hasLoggedIn = false;  // true from a login until GcLogout, even if the connection is lost
    std::vector<uint8_t> preferences;
    std::vector<uint8_t> storedPreferences;  // what the server has, as far as the client knows
    std::vector<GcChangedSummary> changedSummaries;
};
GcAccount& GcGetAccount();
bool GcMayListGrow(size_t currentEntries);  // whether a list that the login server fills may grow any further

std::vector<GcFeature> GcReadFeatures(std::span<const uint8_t> bytes);  // sorted by key
// Clears data that the server sends again at the next login. The characters, `bitsA` and `bitsB` stay, because the game
// still uses them while it repeats a login.
void GcClearAccountData();
void GcClearCurrentCharacter();
// These upload data after the requests that are under way.
void GcQueuePreferences();
void GcQueueUnstoredSummaries();  // skips characters that have played on another computer since
GcCharacterInfo& GcFindOrAddCharacter(const char16_t* name);
// Removes a deleted character with this name, so that a new one can have the name.
void GcRemoveDeletedCharacter(const char16_t* name);
