// A server that sends random messages, for the fuzzers.
#pragma once

#include <cmath>

#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "View/Cinematic/CiCli.h"
#include "test/Client/InMap.h"

class Dice {
public:
    explicit Dice(std::span<const uint8_t> data) : m_data(data) {}
    bool IsUsedUp() const { return m_data.empty(); }

    uint32_t Byte() {
        const uint32_t byte = m_data.empty() ? 0 : m_data.front();
        m_data = m_data.subspan(!m_data.empty());
        return byte;
    }
    uint32_t Below(uint32_t end) { return (end > 256 ? Byte() << 8 | Byte() : Byte()) % end; }
    float Coordinate() { return float(int8_t(Byte())) * 8; }

    // Mostly small numbers, so that many messages concern the same agents and items.
    uint32_t Word() {
        constexpr uint32_t kEdges[] = {0xFF,       0xFFFF,     0xFFFFF,       0x7FFFFFFF,
                                       0x80000000, 0xFFFFFFFF, kOwnerNpc + 3, InMap::kOwnSide};
        constexpr float kFloats[] = {1, 0.5f, -1, 288, 1e-30f, 999'999, INFINITY, NAN};
        const uint32_t choice = Byte();
        if (choice < 128) return choice % 8;
        if (choice < 200) return choice - 128;
        if (choice < 216) return kEdges[choice % 8];
        if (choice < 232) return std::bit_cast<uint32_t>(kFloats[choice % 8]);
        if (choice < 248) return std::bit_cast<uint32_t>(Coordinate());
        return Below(0x10000) << 16 | Below(0x10000);
    }

private:
    std::span<const uint8_t> m_data;
};

inline void AddFields(Dice& dice, std::span<const MsgField> fields, std::vector<MessageValue>& values) {
    for (size_t i = 0; i < fields.size(); ++i) {
        const MsgField& field = fields[i];
        if (field.kind == MsgField::kText) {
            std::u16string text(dice.Below(std::min(field.limit, 12u)), 0);
            for (char16_t& unit : text) unit = char16_t(dice.Word() + 0x100);
            values.emplace_back(text.c_str());
        } else if (field.kind == MsgField::kCount) {
            Numbers list(dice.Below(std::min(field.limit, 64u) + 1));
            for (uint32_t& element : list) element = dice.Word();
            values.emplace_back(list);
        } else if (field.kind == MsgField::kRepeat) {
            uint32_t repeats = values.emplace_back(dice.Below(std::min(field.limit, 8u) + 1)).word;
            while (repeats--) AddFields(dice, fields.subspan(i + 1), values);
            return;
        } else if (field.kind != MsgField::kList) {
            for (uint32_t done = 0; done < field.wireSize; done += 4) values.emplace_back(dice.Word());
        }
    }
}

inline void TellAnything(InMap& world, Dice& dice) {
    const auto channel = MsgChannelOpen(kGameChannel);
    const uint32_t id = dice.Below(uint32_t(channel->receives.size()));
    const MsgMessage* message = MsgChannelGetRecvDef(*channel, id);
    if (!message || id == GameMessages::kTransfer) return;  // a transfer would open a real connection
    std::vector<MessageValue> values;
    AddFields(dice, message->fields, values);
    world.Tell(Message(id, values));
}

// Makes agents appear and move, which random messages alone would seldom do.
inline void Stir(InMap& world, Dice& dice) {
    const AgentId agent = dice.Below(8);
    const Vec2 point = {dice.Coordinate(), dice.Coordinate()};
    switch (dice.Below(12)) {
        case 0: return world.AddNpc(agent, point, dice.Word(), dice.Word());
        case 1: return world.AddPlayer(dice.Below(8), agent, point, InMap::kOwnSide);
        case 2: world.Tell(Spawn{agent, point, dice.Word(), AgKind(dice.Below(6)), 0, dice.Byte()}.ToMessage()); return;
        case 3: return world.Say(GameMessages::kAgentMovesToAgent, {agent, point.x, point.y, 0, 0, dice.Below(8)});
        case 4: return ChCliMoveToPoint({point.x, point.y});
        case 5:
            return ChCliMoveDirection(MathVec2Normalize(point), int8_t(dice.Byte()), 300, int8_t(dice.Byte()), true);
        case 6: return ChCliSendOwnLocation();
        case 7: return ChCliTurn(point.x / 1024);
        case 8: ChCliSetAutoFace(true); return ChCliOwnCharSetFacing(point);
        case 9: ChCliUseSkill(0, agent, 0, false); return;
        case 10: return ChCliAttribIncrease(InMap::kOwn, 17 + agent);
        case 11: return ChCliAttribDecrease(InMap::kOwn, 17 + agent);
    }
}

// Reads the state as views and windows do, and checks that it is consistent.
inline void LookAround() {
    EdCheck(ItCliIsConsistent());
    for (uint32_t item = 0; item < 8; ++item)
        if (ItCliItemExists(item)) {
            ItCliItemGetTexts(item, kItTextsAll | kItTextsUnmet, 2, 20);
            ItCliItemGetStrings(item, 0);
        }
    if (MsCliGetInstanceType() == kInstanceField)
        for (uint32_t key : MsCliMemberListKeys()) MsCliMemberGetNameText(MsCliMemberFind(key));
    EdCheck(PyCliIsLocked() == (PyCliIsChoosingBattle() || PyCliIsEntering()));
    for (const PartyClient::Member& member : PyCliPartyGetMembers(kPartyOwn))
        EdCheck(member.kind != member.kPlayer || PyCliPartyFindPlayer(kPartyOwn, member.id));
    if (const PartyClient::Player* caller = PyCliGetMarkedPlayer(0)) EdCheck(caller->markedAgent);
    EdCheck(GuCliAllianceGetFaction().faction <= kGuildNoFaction);
    EdCheck(std::isfinite(CiCliUpdate(0.05f).eye.x));
    for (AgentId agent = 0; agent < 8; ++agent) {
        if (AgAgentExists(agent))
            EdCheck(AgIsInsideWorld(AgGetAgentPlace(agent)) && std::isfinite(Vec2Dot(AgGetAgentFacing(agent), {1, 1})));
        EdCheck(ChCliAgentGetNameText(agent) && ChCliAttribGetPoints(agent) >= 0);
        EdCheck(std::isfinite(ChCliAgentGetEnergyAndHealth(agent).health));
        ChCliSkillTargetTest(6, agent);
        if (const HeroEntry* hero = ChCliHeroFindByAgent(agent)) EdCheck(ChCliHeroDataFind(hero->hero));
    }
}

inline void DoAnything(InMap& world, Dice& dice) {
    const uint32_t choice = dice.Below(16);
    if (choice < 11)
        TellAnything(world, dice);
    else if (choice < 14)
        Stir(world, dice);
    else if (choice < 15)
        world.Live(dice.Byte());
    else
        AgWorldAdvance(16 * dice.Byte());
    LookAround();
}
