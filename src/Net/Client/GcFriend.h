// Friends, whispers and notices. They go through the login server, so they reach players on any map.
#pragma once

#include "Net/Client/Gc.h"

// Adds a friend, or changes the kind of a friend. Kind 0 removes the friend.
void GcFriendRequest(uint32_t kind, const char16_t* account);
void GcFriendRequestPair(uint32_t kind, const char16_t* character, const char16_t* account);

// These get no answer. They return GcLoginStatus, and do nothing if that isn't 0.
int32_t GcSetPlayerStatus(uint32_t status);      // 0 to 3
int32_t GcSendFilterText(const char16_t* text);  // sends a line of chat that is meant for the login server

// The comment on each record names the GcPosted event that carries it.
struct GcFriendResult {  // kFriend
    uint32_t result;
    uint32_t kind;
    GcText<20> character;
    GcText<20> account;
};
struct GcFriendStatus {  // kFriendStatus
    GcText<20> account;
    GcText<20> character;
    uint32_t status;
};
struct GcFriendValue {  // kFriendValue, kFriendValue2
    GcText<20> account;
    uint32_t value;
    uint32_t values[3];
};
struct GcWhisper {  // kWhisper; the event's data ends with the text
    uint32_t value;
    GcText<20> sender;
    GcText<256> text;
};
struct GcChatResult {  // kChatResult
    uint32_t result;
    uint32_t value;
    GcText<512> name;
    GcText<512> text;
};

// Texts that were left for the account while the player was away.
struct GcTextRecord {
    GcId id;
    uint32_t value;
    GcText<20> text1;
    GcText<20> text2;
    uint64_t time;  // a file time
    GcText<256> text;
};
bool GcGetTextRecord(const GcId& id, GcTextRecord& record);
