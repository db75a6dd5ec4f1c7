// Who plays together. Who is invited joins at once; "/invite NAME" and "/leave" do what the requests do. Where the
// leader goes, the party follows.
#pragma once

#include "sample/servers/Common/World.h"

class Party : public GameService {
public:
    using GameService::GameService;
    std::vector<Player*> Members() const;  // the leader first
    std::vector<Player*> SetOut();         // who follows the player elsewhere; they find each other there

    void OnEnter() override;
    void OnLeave() override;
    void OnMessage(const ClientMessage& message) override;
    bool OnCommand(std::u16string_view line) override;

private:
    void Found();
    void Add(Player& guest);
    void Welcome(Player& guest);
    void Part();
    void Leave();
    void Invite(Player* guest);  // null: there is none
    void Invite(const std::u16string& name);

    Player* m_leader = &m_player;  // whose number is the party's
};
