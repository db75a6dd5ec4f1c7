#include "sample/servers/Game/Party.h"

#include <algorithm>

#include "sample/servers/Common/Friends.h"
#include "sample/servers/Game/Companions.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kPresent = 1;
// The ids of texts.
constexpr uint32_t kYouHaveLeft = 100256, kHasLeft = 100294, kHasJoined = 100295, kYouHaveJoined = 100296;

void TellOfMember(Player& to, uint32_t party, const Player& member) {
    to.Tell(Message(kPartyPlayer).U16(party).U16(member.number).U8(kPresent));
    member.Get<Companions>().TellParty(to, party, true);
}

void TellRoster(Player& to, const std::vector<Player*>& members) {
    const uint32_t party = members[0]->number;
    to.Tell(Message(kPartyBegins).U16(party));
    for (const Player* member : members) TellOfMember(to, party, *member);
    to.Tell(Message(kPartyComplete).U16(party));
    const bool isLeader = &to == members[0];
    to.Tell(Message(kOwnParty).U16(party).U8(isLeader));
}

}  // namespace

std::vector<Player*> Party::Members() const {
    std::vector<Player*> members = {m_leader};
    for (Player* other : m_world.players)
        if (other != m_leader && other->hasEntered && other->Get<Party>().m_leader == m_leader)
            members.push_back(other);
    return members;
}

std::vector<Player*> Party::Others() const {
    std::vector<Player*> others = Members();
    std::erase(others, &m_player);
    return others;
}

std::vector<Player*> Party::SetOut() {
    if (m_leader != &m_player) return {};
    m_player.ticket.leader.clear();  // a leader follows nobody
    std::vector<Player*> followers = Others();
    for (Player* follower : followers) follower->ticket.leader = m_player.character.name;
    return followers;
}

void Party::OnEnter() {
    StartAlone();
    const auto reunite = [](Player& follower, const Player& leader) {
        if (follower.ticket.leader != leader.character.name) return;
        Party& party = leader.Get<Party>();
        if (follower.ticket.isMissed)
            party.Welcome(follower);
        else
            party.Add(follower);
    };
    for (Player* other : Neighbours()) {  // followers can arrive before their leader
        reunite(m_player, *other);
        reunite(*other, m_player);
    }
}

// Players who have only lost the connection keep their leader, so that they can rejoin the party. Travel::OnLeave has
// just kept the tickets with which they may come back.
void Party::OnLeave() {
    PartFromOthers();
    const auto wayBack = m_world.tickets.find(m_player.ticket.key);
    if (wayBack == m_world.tickets.end() || m_leader == &m_player) return;
    wayBack->second.leader = m_leader->character.name;
    wayBack->second.isMissed = true;
}

void Party::StartAlone() {
    m_leader = &m_player;
    TellRoster(m_player, {&m_player});
}

// Takes the player out of the others' party. Without its leader, the party breaks up.
void Party::PartFromOthers() {
    for (Player* member : Others()) {
        // One of them follows the other to the next map, so nobody has left the party.
        const bool travelTogether = !m_player.ticket.leader.empty() || !member->ticket.leader.empty();
        if (!travelTogether) Notify(*member, EncodeText(kHasLeft, m_player.character.name));
        if (m_leader == &m_player) {
            member->Get<Party>().StartAlone();
        } else {
            m_player.Get<Companions>().TellParty(*member, m_leader->number, false);
            member->Tell(Message(kPartyPlayerLeft).U16(m_leader->number).U16(m_player.number));
        }
    }
}

void Party::Leave() {
    if (!Others().empty()) Notify(m_player, EncodeText(kYouHaveLeft));
    PartFromOthers();
    StartAlone();
}

void Party::Add(Player& guest) {
    // Both are in this map now, so neither has to follow the other.
    for (Player* player : {m_leader, &guest}) player->ticket.leader.clear();
    guest.ticket.isMissed = false;
    for (Player* member : Members()) TellOfMember(*member, m_leader->number, guest);
    guest.Get<Party>().m_leader = m_leader;
    TellRoster(guest, Members());
}

void Party::Welcome(Player& guest) {
    for (Player* member : Members()) Notify(*member, EncodeText(kHasJoined, guest.character.name));
    Add(guest);
    Notify(guest, EncodeText(kYouHaveJoined, m_leader->character.name));
}

void Party::Invite(Player* guest) {
    constexpr uint32_t kNotPossible = 42;
    if (!guest || Ignores(*guest, m_player) || !guest->Get<Party>().Others().empty())
        return Send(Message(kPartyRequestFailed).U8(kNotPossible));
    Welcome(*guest);
}

// Players on other maps can't be invited, but the answer says whether they exist.
void Party::Invite(const std::u16string& name) {
    constexpr uint32_t kNobodyHasThisName = 502, kIsntHere = 100352;
    if (IsSameName(m_player.character.name, name)) return Invite(nullptr);  // refuses to invite oneself
    for (Player* other : Neighbours())
        if (IsSameName(other->character.name, name)) return Invite(other);
    // Some people who are always online have no account.
    const bool exists = m_world.accounts.HasCharacter(name) || StatusOf(m_world, name);
    Notify(m_player, EncodeText(exists ? kIsntHere : kNobodyHasThisName, name));
}

void Party::OnMessage(const ClientMessage& message) {
    constexpr uint32_t kNothingToEnter = 9;
    switch (message.id) {
        case kEnterGuideMode: return Send(Message(kGuideModeBegins));
        case kLeaveGuideMode: return Send(Message(kGuideModeEnds));
        case kListMissionChoices: return Send(Message(kMissionChoices).U16(0).U8(0));
        case kSetHardMode:
            for (Player* member : Members()) member->Tell(Message(kPartyHardMode).U8(message.Number(0)));
            return;
        case kInviteToParty: {
            const std::vector<Player*> others = Neighbours();
            const auto guest = std::ranges::find(others, message.Number(0), &Player::number);
            return Invite(guest != others.end() ? *guest : nullptr);
        }
        case kInviteToPartyByName: return Invite(message.Text(0));
        case kLeaveParty: return Leave();
        case kCancelEntry:  // the party doesn't enter the mission, so the mission's clock stops, too
            Send(Message(kMissionClockRemoved));
            return Send(Message(kMissionEntry).U8(0).U8(0).CountedText(u""));
        case kEnterBattle:
        case kEnterOwnMission:
        case kEnterMission:
        case kAcceptRedirect: return Send(Message(kMissionEntryFailed).U8(kNothingToEnter));
        case kKickHenchman: return Send(Message(kHenchmanLeft).U16(m_leader->number).U16(message.Number(0)));
        case kKickPlayer:
            if (m_leader != &m_player) return;
            for (Player* member : Members())
                if (member->number == message.Number(0)) member->Get<Party>().Leave();
            return;
        case kSetReady:
            for (Player* member : Members())
                member->Tell(
                    Message(kPartyPlayerReady).U16(m_leader->number).U16(m_player.number).U8(message.Number(0)));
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
    Invite(std::u16string(line.substr(kInvite.size())));
    return true;
}
