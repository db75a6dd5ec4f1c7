#include "sample/servers/Game/Party.h"

#include <algorithm>
#include <utility>

#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Companions.h"
#include "sample/servers/Game/Travel.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kPresent = 1;
// The ids of texts.
constexpr uint32_t kYouHaveLeft = 100256, kHasLeft = 100294, kHasJoined = 100295, kYouHaveJoined = 100296;

void TellOfMember(Player& to, uint32_t party, const Player& member) {
    to.Tell(Message(kPartyPlayer).U16(party).U16(member.number).U8(kPresent));
    member.Get<Companions>().TellOfHero(to, party, Companions::Hero::kJoins);
}

void TellRoster(Player& to, const std::vector<Player*>& members) {
    const uint32_t party = members[0]->number;
    to.Tell(Message(kPartyBegins).U16(party));
    for (const Player* member : members) TellOfMember(to, party, *member);
    to.Tell(Message(kPartyComplete).U16(party));
    const bool isLeader = &to == members[0];
    to.Tell(Message(kOwnParty).U16(party).U8(isLeader));
}

// Each seat has a higher number than those before it.
uint32_t NewSeat(World& world) {
    struct Seats {
        uint32_t last = 0;
    };
    return ++world.Shared<Seats>().last;
}

}  // namespace

std::vector<Player*> Party::MembersInMap() const {
    std::vector<Player*> members = {&m_player};
    for (Player* other : OthersInMap())
        if (other->ticket.party == m_player.ticket.party && other->HasAgent() && m_player.HasAgent())
            members.push_back(other);
    std::ranges::sort(members, {}, [](const Player* member) { return member->ticket.partySeat; });
    return members;
}

std::vector<Player*> Party::OtherMembersInMap() const {
    std::vector<Player*> others = MembersInMap();
    std::erase(others, &m_player);
    return others;
}

std::vector<Player*> Party::PlayersToTakeAlong() const {
    return IsLeader() ? OtherMembersInMap() : std::vector<Player*>();
}

void Party::OnEnter() {
    if (!m_player.ticket.party) StartParty();
    const bool isBack = std::exchange(m_player.ticket.wasPartyToldOfLeaving, false);
    TellPartyOfJoining(isBack ? InChat::kSaid : InChat::kSilent);
}

// Players who have only lost the connection come back with the ticket that Travel::OnLeave has just kept.
void Party::OnLeave() {
    const bool isLost = !m_player.Get<Travel>().IsLeaving();
    TellOthersOfLeaving(isLost ? InChat::kSaid : InChat::kSilent);
    const auto wayBack = m_world.tickets.find(m_player.ticket.key);
    if (wayBack != m_world.tickets.end()) wayBack->second.wasPartyToldOfLeaving = isLost;
}

void Party::StartParty() { m_player.ticket.party = m_player.ticket.partySeat = NewSeat(m_world); }

void Party::TellPartyOfJoining(InChat inChat) const {
    const std::vector<Player*> members = MembersInMap(), others = OtherMembersInMap();
    for (Player* member : members) {
        if (IsLeader() || member == &m_player)
            TellRoster(*member, members);  // a new leader changes the party's number
        else
            TellOfMember(*member, members[0]->number, m_player);
    }
    if (inChat == InChat::kSilent || others.empty()) return;
    for (Player* other : others) Notify(*other, EncodeText(kHasJoined, m_player.character.name));
    Notify(m_player, EncodeText(kYouHaveJoined, others[0]->character.name));
}

void Party::TellOthersOfLeaving(InChat inChat) const {
    const uint32_t party = MembersInMap()[0]->number;
    const std::vector<Player*> others = OtherMembersInMap();
    for (Player* other : others) {
        if (inChat == InChat::kSaid) Notify(*other, EncodeText(kHasLeft, m_player.character.name));
        if (IsLeader()) {
            TellRoster(*other, others);
        } else {
            m_player.Get<Companions>().TellOfHero(*other, party, Companions::Hero::kLeaves);
            other->Tell(Message(kPartyPlayerLeft).U16(party).U16(m_player.number));
        }
    }
}

void Party::Leave() {
    if (!OtherMembersInMap().empty()) Notify(m_player, EncodeText(kYouHaveLeft));
    TellOthersOfLeaving(InChat::kSaid);
    StartParty();
    TellPartyOfJoining(InChat::kSilent);
}

void Party::LetJoin(Player* guest) {
    constexpr uint32_t kNotPossible = 42;
    if (!guest || !guest->HasAgent() || !m_player.HasAgent() || Ignores(*guest, m_player) ||
        !guest->Get<Party>().OtherMembersInMap().empty())
        return Send(Message(kPartyRequestFailed).U8(kNotPossible));
    guest->ticket.party = m_player.ticket.party;
    guest->ticket.partySeat = NewSeat(m_world);
    guest->Get<Party>().TellPartyOfJoining(InChat::kSaid);
}

// Players on other maps can't be invited, but the answer says whether they exist.
void Party::LetJoin(const std::u16string& name) {
    constexpr uint32_t kNobodyHasThisName = 502, kIsntHere = 100352;
    if (IsSameName(m_player.character.name, name)) return LetJoin(nullptr);  // refuses to invite oneself
    for (Player* other : OthersInMap())
        if (IsSameName(other->character.name, name)) return LetJoin(other);
    const bool exists = CharacterExists(m_world, name);
    Notify(m_player, EncodeText(exists ? kIsntHere : kNobodyHasThisName, name));
}

void Party::OnMessage(const ClientMessage& message) {
    constexpr uint32_t kNothingToEnter = 9;
    switch (message.id) {
        case kEnterGuideMode: return Send(Message(kGuideModeBegins));
        case kLeaveGuideMode: return Send(Message(kGuideModeEnds));
        case kListMissionChoices: return Send(Message(kMissionChoices).U16(0).U8(0));
        case kSetHardMode:
            for (Player* member : MembersInMap()) member->Tell(Message(kPartyHardMode).U8(message.Number(0)));
            return;
        case kInviteToParty: {
            const std::vector<Player*> others = OthersInMap();
            const auto guest = std::ranges::find(others, message.Number(0), &Player::number);
            return LetJoin(guest != others.end() ? *guest : nullptr);
        }
        case kInviteToPartyByName: return LetJoin(message.Text(0));
        case kLeaveParty: return Leave();
        case kCancelEntry:  // the party doesn't enter the mission, so the mission's clock stops, too
            Send(Message(kMissionClockRemoved));
            return Send(Message(kMissionEntry).U8(0).U8(0).CountedText(u""));
        case kEnterBattle:
        case kEnterOwnMission:
        case kEnterMission:
        case kAcceptRedirect: return Send(Message(kMissionEntryFailed).U8(kNothingToEnter));
        case kKickHenchman: return Send(Message(kHenchmanLeft).U16(MembersInMap()[0]->number).U16(message.Number(0)));
        case kKickPlayer:
            if (!IsLeader()) return;
            for (Player* member : MembersInMap())
                if (member->number == message.Number(0)) member->Get<Party>().Leave();
            return;
        case kSetReady:
            for (Player* member : MembersInMap())
                member->Tell(Message(kPartyPlayerReady)
                                 .U16(MembersInMap()[0]->number)
                                 .U16(m_player.number)
                                 .U8(message.Number(0)));
            return;
    }
}

bool Party::OnCommand(std::u16string_view line) {
    constexpr std::u16string_view kInvite = u"invite ";
    if (line == u"leave") {
        Leave();
        return true;
    }
    if (!line.starts_with(kInvite)) return false;
    LetJoin(std::u16string(line.substr(kInvite.size())));
    return true;
}
