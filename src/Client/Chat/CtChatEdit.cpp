// The part of Chat.h that remembers what was typed, and suggests names.
#include <deque>
#include <optional>

#include "Client/Account/Friend.h"
#include "Client/Char/ChCli.h"
#include "Client/Chat/Chat.h"
#include "Client/Guild/GuCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"

namespace {

constexpr size_t kHistoryLines = 50, kPartners = 8, kNameLength = 20;

struct Memory {
    std::deque<std::u16string> history;  // the newest first, as in `partners`
    size_t browsed = 0;                  // how many lines back the player has gone
    std::deque<std::u16string> partners;
    ChatDraft message, name;
} s_memory;
std::u16string s_names;  // the names that were posted last
std::optional<NoticeListener> s_listener;

// Leaves out the player. The guild service may not know the player's name, so the party's list compares numbers.
std::u16string ListNames() {
    const std::u16string_view own = GuCliGetOwnCharacterName() ? GuCliGetOwnCharacterName() : u"";
    std::u16string names;
    auto add = [&](const std::u16string& name) {
        if (!name.empty() && name != own) names.append(TextEncodePlain(name.c_str())).push_back(0);
    };
    for (const std::u16string& partner : s_memory.partners) add(partner);
    for (const PartyClient::Player& player : PyCliGetPartyOrBlank(kPartyOwn).players)
        if (const char16_t* name = ChCliPlayerGetName(player.number);
            name && player.isPresent && player.number != MsCliGetPlayerNumber())
            add(CtApiCopyUntilBracket(name));
    for (uint32_t cursor = 0; const Friend* entry = FriendTableNext(cursor);)
        if (entry->IsOnline()) add(entry->name);
    for (uint32_t cursor = 0; const GuildClient::Member* member = GuCliNextMember(cursor);)
        if (member->onlineState) add(member->character);
    return names;
}

void SetNames(std::u16string names) {
    if (names == s_names) return;
    s_names = std::move(names);
    FrameBroadcast(kChatNamesChanged, s_names);
}

}  // namespace

void CtChatEditStartNameUpdates() {
    if (s_listener) return;
    s_listener.emplace();
    auto rebuildAfter = [](auto... notices) { (s_listener->Listen(notices, [] { CtChatEditRebuildNames(); }), ...); };
    // After changes in the guild, the interface calls CtChatEditRebuildNames.
    rebuildAfter(kFriendAdded, kFriendChanged, kFriendRemoved, kPartyPlayerPresent, kPartyPlayerAbsent);
}

void CtChatEditClear() {
    s_listener.reset();
    s_memory = {};
    SetNames({});
}

void CtChatEditHistoryAdd(std::u16string_view line) {
    EdCheck(!line.empty());
    auto& history = s_memory.history;
    if (history.empty() || history.front() != line) history.emplace_front(line);
    if (history.size() > kHistoryLines) history.pop_back();
    CtChatEditHistoryReset();
}

const char16_t* CtChatEditHistoryOlder() {
    if (s_memory.browsed >= s_memory.history.size()) return nullptr;
    ++s_memory.browsed;
    return s_memory.history[s_memory.browsed - 1].c_str();
}

const char16_t* CtChatEditHistoryNewer() {
    if (s_memory.browsed <= 1) return nullptr;
    --s_memory.browsed;
    return s_memory.history[s_memory.browsed - 1].c_str();
}

void CtChatEditHistoryReset() { s_memory.browsed = 0; }

void CtChatEditSaveUnsentMessage(const ChatDraft& draft) { s_memory.message = draft; }
void CtChatEditSaveUnsentName(const ChatDraft& draft) { s_memory.name = draft; }
const ChatDraft& CtChatEditGetUnsentMessage() { return s_memory.message; }
const ChatDraft& CtChatEditGetUnsentName() { return s_memory.name; }

void CtChatEditAddPartner(std::u16string_view name) {
    std::u16string partner(name.substr(0, kNameLength));
    auto& partners = s_memory.partners;
    std::erase(partners, partner);
    partners.push_front(std::move(partner));
    if (partners.size() > kPartners) partners.pop_back();
    CtChatEditRebuildNames();
}

const char16_t* CtChatEditGetLastPartner() {
    return s_memory.partners.empty() ? nullptr : s_memory.partners.front().c_str();
}
void CtChatEditRebuildNames() { SetNames(ListNames()); }
std::u16string_view CtChatEditGetRecentNames() { return s_names; }
