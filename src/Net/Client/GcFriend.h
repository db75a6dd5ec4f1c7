// Friends, whispers and notices. They go through the login server, so they reach players on any map.
#pragma once

#include "Net/Client/Gc.h"

// The friend list has three kinds of players: 1 is a friend, 2 is ignored, and 3 was met in a party. Their `account` is
// not the name of a login, but a shorter one by which the server knows the entry.
void GcFriendRequest(uint32_t kind, const char16_t* account);  // changes a listed player's kind; 0: removes the entry
void GcFriendRequestPair(uint32_t kind, const char16_t* character, const char16_t* account);  // adds an entry

// These return GcLoginStatus, and send nothing if that isn't 0.
int32_t GcSetPlayerStatus(uint32_t status);      // 0: offline, 1: online, 2: busy, 3: away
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
    uint32_t value;      // for kFriendValue: the map that the friend is on
    uint32_t values[3];  // not used
};
struct GcWhisper {   // kWhisper; the event's data ends with the text
    uint32_t value;  // not used
    GcText<20> sender;
    GcText<256> text;
};
struct GcChatResult {  // kChatResult
    uint32_t result;   // chooses a message to the player, into which the other members are inserted
    uint32_t value;
    GcText<512> name;
    GcText<512> text;
};
// The result for a line that can't be sent without a new login. It comes from the login server or, if there is no
// connection to that, from GcSendFilterText.
constexpr uint32_t kGcChatNeedsLogin = 123;

// Texts that were left for the account while the player was away.
struct GcTextRecord {
    GcId id;
    uint32_t value;  // not used
    GcText<20> sender;
    GcText<20> text2;  // not used
    uint64_t time;     // a file time
    GcText<256> text;
};
bool GcGetTextRecord(const GcId& id, GcTextRecord& record);
