// The friends list. The login server keeps the friends and the ignored: a change is asked for, and made when the answer
// comes. Those who were only met are known to this run of the program alone.
#pragma once

#include <string>
#include <string_view>

#include "Engine/Frame/FrNotice.h"

void FriendApiStart();   // before the login, with which the list comes
void FriendApiStop();    // the player goes offline
void FriendListReset();  // before another login; nobody is told

enum class FriendType : uint32_t { kNone, kFriend, kIgnored, kMetInParty, kTradePartner };
enum class FriendStatus : uint32_t { kOffline, kOnline, kBusy, kAway, kUnknown };
struct Friend {
    bool IsOnline() const { return status != FriendStatus::kOffline && status != FriendStatus::kUnknown; }

    FriendType type;
    FriendStatus status;
    std::u16string account;  // the name that the server knows the entry by
    std::u16string name;     // to be shown: of the character that is played
    uint32_t map = 0;        // 0: not known
    uint32_t index = 0;
};

const Friend& FriendTableGet(uint32_t index);
const Friend* FriendTableNext(uint32_t& cursor);  // from 0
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
constexpr UiEventCode<> kFriendRequestFailed{0x10000086};  // the chat has told why
constexpr UiEventCode<uint32_t> kFriendRemoved{0x10000087};
constexpr UiEventCode<FriendChanged> kFriendChanged{0x10000088};

// The entry of somebody met, old or new. Null: the server is asked, a name is empty, or too many were met.
const Friend* FriendApiAdd(const char16_t* name, const char16_t* account, FriendType type);
void FriendApiRemove(uint32_t index);
void FriendApiSetType(uint32_t index, FriendType type);

// How others see the player.
void FriendSetStatus(FriendStatus status);
FriendStatus FriendGetStatus();
