#include "sample/servers/Common/Friends.h"

#include <algorithm>

#include "sample/servers/Common/LoginMessages.h"

namespace {

using namespace LoginMessages;

constexpr uint32_t kOnline = 1;

bool Ignores(const Account& account, const Account& other) {
    return std::ranges::any_of(account.friends, [&](const Contact& entry) {
        return entry.kind == Contact::kIgnored && other.Find(entry.name);
    });
}

OnlineAccount* FindOnline(const World& world, const Account* account) {
    auto found =
        std::ranges::find(world.onlineAccounts, account, [](const OnlineAccount* online) { return &online->account; });
    return found != world.onlineAccounts.end() ? *found : nullptr;
}

bool IsResident(const World& world, const std::u16string& name) {
    for (uint32_t i = 0;
         const char16_t* resident = ProfileGetString(world.settings, u"Login", u"residents", nullptr, i); ++i)
        if (IsSameName(name, resident)) return true;
    return false;
}

void TellAbout(const OnlineAccount& to, const std::u16string& name, uint32_t status, const std::u16string& character,
               uint32_t map) {
    const std::u16string& shownName = status ? character : name;  // offline: as the friends list has it
    to.tell(Message(kFriendStatus).U32(status).CountedText(name).CountedText(shownName));
    if (status && map) to.tell(Message(kFriendMap).U32(map).U16(0).U8(0).U8(0).CountedText(name));
}

void TellFriendsOf(const OnlineAccount& changed) {
    for (const OnlineAccount* other : changed.world.onlineAccounts)
        for (const Contact& entry : other->account.friends)
            if (entry.kind == Contact::kFriend && changed.account.Find(entry.name))
                TellAbout(*other, entry.name, changed.status, changed.character, changed.map);
}

Bytes Whispered(const std::u16string& sender, std::u16string_view text) {
    return Message(kWhisper).U32(0).CountedText(sender).CountedText(text);
}

}  // namespace

OnlineAccount::OnlineAccount(World& itsWorld, Account& itsAccount, std::function<void(const Bytes&)> itsTell,
                             std::function<void()> itsEnd)
    : world(itsWorld), account(itsAccount), tell(std::move(itsTell)), end(std::move(itsEnd)) {
    if (const OnlineAccount* earlier = FindOnline(world, &account)) {
        const std::function<void()> endIt = earlier->end;  // a copy, because the call destroys the original
        if (endIt) endIt();
    }
    // A player who has lost the login server may still be in a map.
    for (const Player* player : world.players) {
        if (player->account != &account || !player->hasEntered) continue;
        character = player->character.name;
        map = player->map;
    }
    for (const Contact& other : account.friends) ReportFriendIfOnline(other);
    TellFriendsOf(*this);
    world.onlineAccounts.push_back(this);
}

OnlineAccount::~OnlineAccount() {
    std::erase(world.onlineAccounts, this);
    SetStatus(0);
}

void OnlineAccount::SetStatus(uint32_t newStatus) {
    status = newStatus;
    TellFriendsOf(*this);
}

void OnlineAccount::ReportFriendIfOnline(const Contact& other) const {
    if (other.kind != Contact::kFriend) return;
    if (IsResident(world, other.name))
        TellAbout(*this, other.name, kOnline, other.name, map);
    else if (const OnlineAccount* there = FindOnline(world, world.accounts.OwnerOf(other.name)))
        TellAbout(*this, other.name, there->status, there->character, there->map);
}

void TellFriendsOfNewMap(World& world, const Player& player) {
    OnlineAccount* online = FindOnline(world, player.account);
    if (!online) return;
    online->character = player.character.name;
    online->map = player.map;
    TellFriendsOf(*online);
    // Residents follow the player to each map.
    for (const Contact& other : online->account.friends)
        if (IsResident(world, other.name)) online->ReportFriendIfOnline(other);
}

uint32_t StatusOf(const World& world, const std::u16string& character) {
    if (IsResident(world, character)) return kOnline;
    const auto found = std::ranges::find(world.onlineAccounts, character, &OnlineAccount::character);
    return found != world.onlineAccounts.end() ? (*found)->status : 0;
}

bool CharacterExists(World& world, const std::u16string& name) {
    return world.accounts.HasCharacter(name) || IsResident(world, name);
}

bool Ignores(const Player& player, const Player& other) {
    return player.account && other.account && Ignores(*player.account, *other.account);
}

std::u16string_view WordingFor(const World& world, const Player& player, std::u16string_view english,
                               std::u16string_view german) {
    const OnlineAccount* online = FindOnline(world, player.account);
    return online && online->language == OsLanguage::kGerman ? german : english;
}

// The sender can't tell whether the receiver ignores them, appears offline, or is offline.
bool Whisper(World& world, const Player& sender, const std::u16string& receiver, std::u16string_view text) {
    constexpr uint32_t kDelivered = 2, kNotThere = 23;
    const OnlineAccount *from = FindOnline(world, sender.account),
                        *to = FindOnline(world, world.accounts.OwnerOf(receiver));
    if (!from) return false;
    const bool listens = to && to->status && !Ignores(to->account, *sender.account);
    const bool isResident = IsResident(world, receiver);
    const bool isDelivered = listens || isResident;
    if (isDelivered && text.empty()) return true;  // without a text, only a wrong name gets an answer
    from->tell(
        Message(kChatNotice).U32(isDelivered ? kDelivered : kNotThere).U32(0).CountedText(receiver).CountedText(text));
    if (listens) to->tell(Whispered(sender.character.name, text));
    if (!isResident) return true;
    from->tell(
        Whispered(receiver, WordingFor(world, sender, u"Good to hear from you! Have you been down to the shore yet?",
                                       u"Schön, von dir zu hören! Warst du schon unten am Ufer?")));
    return true;
}
