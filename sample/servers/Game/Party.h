// Who plays together. Invited players join at once, and the party follows its leader to other maps. "/invite NAME" and
// "/leave" do the same as the client's requests.
#pragma once

#include "sample/servers/Common/World.h"

class Party : public GameService {
public:
    using GameService::GameService;
    std::vector<Player*> Members() const;  // those on this map, the leader first
    std::vector<Player*> Others() const;   // the members without the player
    std::vector<Player*> SetOut();         // returns those who will follow the player to another map

    void OnEnter() override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    bool OnCommand(std::u16string_view line) override;

private:
    void StartAlone();  // founds a party that has only this player
    void Add(Player& guest);
    void Welcome(Player& guest);  // like Add, and tells everybody about it in the chat
    void PartFromOthers();
    void Leave();
    void Invite(Player* guest);  // `guest` is null if there is no such player
    void Invite(const std::u16string& name);

    Player* m_leader = &m_player;  // the leader's number identifies the party
};
