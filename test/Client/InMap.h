// The game state inside a map, an open plane, with the player's character standing at the origin.
#pragma once

#include "Client/Char/ChCli.h"
#include "Const/Const.h"
#include "Download/DnApi.h"
#include "test/Client/GameWorld.h"
#include "test/Client/ServerMessage.h"

class InMap : public GameWorld {
public:
    using enum GameMessages::News;  // where a notice has the same name, write ::kGuildLeft

    static constexpr PlayerNumber kOwnPlayer = 1;
    static constexpr AgentId kOwn = 2;
    static constexpr uint32_t kOwnSide = 0x706C6179, kFoes = 0x666F6531;
    static constexpr uint32_t kTown = 0, kField = 1;

    explicit InMap(uint32_t instanceType = kField) {
        DnSetEnabled(false);
        ConstLoadTable(ConstFile::kSkills, "id\ttype\tadrenaline\n1\t7\t0\n3\t14\t100\n4\t14\t50\n");
        Enter(instanceType);
    }
    ~InMap() { Leave(); }

    void Say(uint32_t id, const std::vector<MessageValue>& values = {}) { EdCheck(Tell(Message(id, values))); }

    void Enter(uint32_t instanceType) {
        Say(kNextMap, {kOwnPlayer, 55, instanceType});
        AgSetWorldBounds({-5000, -5000, 5000, 5000});
        Say(kServerTime, {100'000});
        Say(kOwnAllegiance, {kOwnSide});
        AddPlayer(kOwnPlayer, kOwn, {0, 0}, kOwnSide, u"Ada");
        Say(kAttributeSheet, {kOwn, 10, 30});
        Say(kProfessionChange, {kOwn, 1, 0, 0});
        Say(kSkillBar, {kOwn, Numbers{1, 3, 4}, Numbers{0, 0, 0}, 1});
        Say(kAgentAnnounced, {kOwn, 3});
        Sent();
    }
    void Leave() {
        ServiceResetMapState();
        AgRemoveAllAgents(true);
    }

    void AddPlayer(PlayerNumber player, AgentId agent, Vec2 at, uint32_t side, const char16_t* name = u"Bob") {
        Say(kPlayerDescribed, {player, agent, 0x00100001, 0, 0, 0, name});
        Tell(Spawn{agent, at, kOwnerPlayer + player, AgKind::kCharacter, side, 0x1}.ToMessage());
    }
    // The NPC data gets the same number as the agent.
    void AddNpc(AgentId agent, Vec2 at, uint32_t side, uint32_t flags = 0) {
        Say(kNpcDescribed, {agent, 999, 0, 0x64000000, 0, flags, 1, 5, u"\x0200"});
        Tell(Spawn{agent, at, kOwnerNpc + agent, AgKind::kCharacter, side, 0x1}.ToMessage());
    }

    void Live(uint32_t ms) {  // advances the server's clock, the agents and the client together
        for (uint32_t step; ms; ms -= step) {
            step = std::min(ms, 50u);
            Say(kTick, {step});
            AgWorldAdvance(step);
            Pass(step);
        }
    }
};
