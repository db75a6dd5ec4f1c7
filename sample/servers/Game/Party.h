// Who plays together. Invited players join at once, and the party follows its leader to other maps. "/invite NAME" and
// "/leave" do the same as the client's requests.
//
// Players stay in their party until they leave it, join another one, or leave the game. Those who go to another map, or
// watch a match, are only away: the others play on, led by whoever has been in the party longest.
#pragma once

#include "sample/servers/Common/World.h"

class Party : public GameService {
public:
    using GameService::GameService;
    std::vector<Player*> MembersInMap() const;        // those who play on this map, the leader first
    std::vector<Player*> OtherMembersInMap() const;   // the members without the player
    std::vector<Player*> PlayersToTakeAlong() const;  // those who follow the player to another map

    void OnEnter() override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    bool OnCommand(std::u16string_view line) override;

private:
    bool IsLeader() const { return MembersInMap()[0] == &m_player; }
    void StartParty();  // a new one, for the player alone
    // These tell the clients of the members on this map that the player joins them there, or leaves them. Players who
    // only come from another map, or go there, stay in the party. Then the chat says nothing.
    enum class InChat : bool { kSilent, kSaid };
    void TellPartyOfJoining(InChat inChat) const;
    void TellOthersOfLeaving(InChat inChat) const;
    void Leave();
    void LetJoin(Player* guest);  // `guest` is null if there is no such player
    void LetJoin(const std::u16string& name);
};
