// The friends list. The login server keeps friends and ignored players, so changes to them appear only after its
// answer. The list also has players from recent parties and trades, who are forgotten when the player goes offline.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Frame/FrNotice.h"

void FriendApiStart();   // call this before the login: the server then sends the list
void FriendApiStop();    // sets the player's status to offline, and empties the list
void FriendListReset();  // empties the list before another login

enum class FriendType : uint32_t { kNone, kFriend, kIgnored, kMetInParty, kTradePartner };
enum class FriendStatus : uint32_t { kOffline, kOnline, kBusy, kAway, kUnknown };
struct Friend {
    bool IsOnline() const { return status != FriendStatus::kOffline && status != FriendStatus::kUnknown; }

    FriendType type;
    FriendStatus status;
    std::u16string account;  // the name that the server knows the entry by
    std::u16string name;     // the name to show: that of the current character
    uint32_t map = 0;        // 0: not known; cleared when the player becomes ignored
    uint32_t index = 0;
};

const Friend& FriendTableGet(uint32_t index);
const Friend* FriendTableNext(uint32_t& cursor);  // `cursor` begins at 0
const Friend* FriendTableFindByAccount(std::u16string_view account);
const Friend* FriendTableFindByName(std::u16string_view name);
uint32_t FriendTableCount(FriendType type);
bool FriendIsIgnored(std::u16string_view name);

struct FriendChanged {
    const Friend* entry;
    FriendType oldType;
    FriendStatus oldStatus;
};
constexpr UiEventCode<Friend> kFriendAdded{0x10000085};
constexpr UiEventCode<> kFriendRequestFailed{0x10000086};  // the chat shows why
constexpr UiEventCode<uint32_t> kFriendRemoved{0x10000087};
constexpr UiEventCode<FriendChanged> kFriendChanged{0x10000088};

// Adds an entry. For a friend or an ignored player, this only asks the server, and returns null. A player from a party
// or a trade is added at once, and the new or existing entry is returned. Null then means that a name is empty, or that
// there are too many such players.
const Friend* FriendApiAdd(const char16_t* name, const char16_t* account, FriendType type);
void FriendApiRemove(uint32_t index);
void FriendApiSetType(uint32_t index, FriendType type);

// The player's own status, which friends can see.
void FriendSetStatus(FriendStatus status);
void FriendRepeatStatus();  // call it after a repeated login: each login tells the server that the player is online
FriendStatus FriendGetStatus();
