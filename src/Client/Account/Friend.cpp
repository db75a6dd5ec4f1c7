#include "Client/Account/Friend.h"

#include "Base/rtl/Log.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Client/Posted.h"
#include "Client/SlotTable.h"
#include "Const/ConstMission.h"
#include "Net/Client/GcFriend.h"
#include "Net/Client/GcLogin.h"

namespace {

using enum FriendType;
using Name = GcText<20>;  // cuts a name as the server's records do
constexpr uint32_t kMostFriends = 0x1000;

SlotTable<Friend> s_table;
FriendStatus s_ownStatus = FriendStatus::kUnknown;
// The latest status and map that arrived for somebody who isn't listed. For a new friend, they may arrive before the
// answer that adds the friend to the list.
GcFriendStatus s_unlistedPlayerStatus;
GcFriendValue s_unlistedPlayerMap;

// Whether only the client has entries of this type, not the server.
bool IsLocal(FriendType type) { return type > kIgnored; }
// To the server, trade partners are players from a party, too.
uint32_t ServerType(FriendType type) { return uint32_t(std::min(type, kMetInParty)); }

Friend* FindAccount(std::u16string_view account) {
    return s_table.Find([account](const Friend& entry) { return entry.account == account; });
}

// Players who are listed only because of a party or a trade are counted separately, so that they take no room from
// friends and ignored players.
bool HasRoomFor(FriendType type) {
    auto isAlike = [type](const Friend& entry) { return IsLocal(entry.type) == IsLocal(type); };
    return s_table.Count(isAlike) < kMostFriends;
}

const Friend& Add(FriendType type, FriendStatus status, const char16_t* account, const char16_t* name) {
    const Friend& entry = s_table.AddAndNumber({type, status, account, *name ? name : account}, &Friend::index);
    FrameBroadcast(kFriendAdded, entry);
    return entry;
}

void Remove(uint32_t index) {
    s_table.EraseForReuse(index);
    FrameBroadcast(kFriendRemoved, index);
}

void Change(Friend& entry, FriendType type, FriendStatus status, const char16_t* name = u"") {
    if (*name) entry.name = name;
    const FriendChanged change = {&entry, entry.type, entry.status};
    entry.type = type;
    entry.status = status;
    FrameBroadcast(kFriendChanged, change);
}

void OnMap(const GcFriendValue& told) {
    if (told.value >= kConstMaps) return LogPrintf(kLogProblem, "Friends: there is no map %u", told.value);
    Friend* entry = FindAccount(told.account.text);
    if (!entry) {
        s_unlistedPlayerMap = told;
        return;
    }
    entry->map = told.value;
    Change(*entry, entry->type, entry->status);  // only posts the notice
}

void OnStatus(const GcFriendStatus& told) {
    Friend* entry = FindAccount(told.account.text);
    if (!entry) {
        s_unlistedPlayerStatus = told;
        return;
    }
    Change(*entry, entry->type, std::min(FriendStatus(told.status), FriendStatus::kUnknown), told.character);
}

void OnResult(const GcFriendResult& told) {
    if (told.result != 0) {
        if (const TextId text = CommCliGetErrorText(told.result))
            CommCliShowCodedText(kChatError, TextEncodeFormat(text, {{kStr1, told.account.text}}));
        return FrameBroadcast(kFriendRequestFailed);
    }
    const FriendType type = FriendType(told.kind);
    if (IsLocal(type)) return LogPrintf(kLogProblem, "Friends: there is no type %u", told.kind);
    Friend* entry = FindAccount(told.account.text);
    if (type == kNone) {
        if (entry) Remove(entry->index);
    } else if (entry) {
        if (type == kIgnored) entry->map = 0;
        Change(*entry, type, entry->status, told.character);
    } else if (!HasRoomFor(type)) {
        LogPrintf(kLogProblem, "Friends: the list is full");
    } else {
        Add(type, FriendStatus::kUnknown, told.account, told.character);
        // If the stored status and map are somebody else's, OnStatus and OnMap store them again.
        OnStatus(std::exchange(s_unlistedPlayerStatus, {}));
        OnMap(std::exchange(s_unlistedPlayerMap, {}));
    }
}

// After a login during a game, sends the player's status again. At other times, a different player may have logged in.
void OnLogin(const GcLoginResult& told) {
    if (told.result == 0 && MsCliHasJoinedGame()) FriendRepeatStatus();
}

// When the login is lost, marks the friends who were online as unknown. They may leave meanwhile, and after the next
// login, the server only names those who are online.
void OnLoginState() {
    if (GcAuthLoggedIn()) return;
    for (uint32_t cursor = 0; Friend* entry = s_table.Next(cursor);)
        if (!IsLocal(entry->type) && entry->IsOnline()) Change(*entry, entry->type, FriendStatus::kUnknown);
}

void OnPosted(const EvtInfo&, const void* data) {
    switch (const Posted posted(data); posted.Kind()) {
        case GcPosted::kFriend: return OnResult(posted.As<GcFriendResult>());
        case GcPosted::kFriendValue: return OnMap(posted.As<GcFriendValue>());
        case GcPosted::kFriendStatus: return OnStatus(posted.As<GcFriendStatus>());
        case GcPosted::kLogin: return OnLogin(posted.As<GcLoginResult>());
        case GcPosted::kLoginState: return OnLoginState();
        default: return;
    }
}

}  // namespace

void FriendApiStart() {
    FriendListReset();
    s_ownStatus = FriendStatus::kUnknown;
    EvtHandlerAdd(EvtType::kMessage, OnPosted);
}

void FriendApiStop() {
    FriendSetStatus(FriendStatus::kOffline);
    EvtHandlerRemove(EvtType::kMessage, OnPosted);
    FriendListReset();
}

void FriendListReset() {
    for (uint32_t cursor = 0; const Friend* entry = s_table.Next(cursor);) Remove(entry->index);
    s_table.Clear();  // makes the indices begin at 1 again
    s_unlistedPlayerStatus = {};
    s_unlistedPlayerMap = {};
}

const Friend& FriendTableGet(uint32_t index) {
    EdCheck(s_table.Get(index));
    return *s_table.Get(index);
}

const Friend* FriendTableNext(uint32_t& cursor) { return s_table.Next(cursor); }
const Friend* FriendTableFindByAccount(std::u16string_view account) { return FindAccount(account); }

const Friend* FriendTableFindByName(std::u16string_view name) {
    return s_table.Find([name](const Friend& entry) { return entry.name == name; });
}

uint32_t FriendTableCount(FriendType type) {
    return s_table.Count([type](const Friend& entry) { return entry.type == type; });
}

bool FriendIsIgnored(std::u16string_view name) {
    return s_table.Find([name](const Friend& entry) { return entry.type == kIgnored && entry.name == name; });
}

const Friend* FriendApiAdd(const char16_t* name, const char16_t* account, FriendType type) {
    if (!*name || !*account) return nullptr;
    if (!IsLocal(type)) {
        GcFriendRequestPair(ServerType(type), name, account);
        return nullptr;
    }
    if (const Friend* known = FindAccount(Name(account).text)) return known;
    return HasRoomFor(type) ? &Add(type, FriendStatus::kOnline, Name(account), Name(name)) : nullptr;
}

void FriendApiRemove(uint32_t index) {
    const Friend& entry = FriendTableGet(index);
    if (IsLocal(entry.type)) return Remove(index);
    GcFriendRequest(ServerType(kNone), entry.account.c_str());  // kNone removes the entry
}

void FriendApiSetType(uint32_t index, FriendType type) {
    const Friend& entry = FriendTableGet(index);
    if (type == kIgnored) s_table.Get(index)->map = 0;
    if (!IsLocal(entry.type)) return GcFriendRequest(ServerType(type), entry.account.c_str());
    GcFriendRequestPair(ServerType(type), entry.name.c_str(), entry.account.c_str());
    Remove(index);  // the server's answer adds the player again
}

void FriendSetStatus(FriendStatus status) {
    EdCheck(status < FriendStatus::kUnknown);
    s_ownStatus = status;
    GcSetPlayerStatus(uint32_t(status));
}

void FriendRepeatStatus() {
    if (s_ownStatus != FriendStatus::kUnknown) FriendSetStatus(s_ownStatus);
}

FriendStatus FriendGetStatus() { return s_ownStatus; }
