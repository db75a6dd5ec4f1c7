// What the server only keeps and hands on: the title and the pieces that a player shows, and what is drawn on the
// compass.
#pragma once

#include "sample/servers/Common/World.h"

class Echoes : public GameService {
public:
    using GameService::GameService;

    // The headgear's bits: one for the field, one for towns.
    static bool HidesHeadgear(const World& world, const Player& player) {
        constexpr uint32_t kInField = 2, kInTown = 3;
        const bool isInField = ProfileGetUInt(world.settings, MapSection(player.map).c_str(), u"field", 0);
        return player.character.hiddenPieces >> (isInField ? kInField : kInTown) & 1;
    }

    void OnEnter() override {
        Send(Bytes().U16(240).U32(kAllPieces & ~m_player.character.hiddenPieces).U32(kAllPieces));
        for (Player* other : Neighbours()) {
            TellTitle(*other, m_player);
            TellTitle(m_player, *other);
        }
        TellTitle(m_player, m_player);
    }
    void OnMessage(const ClientMessage& message) override {
        if (!m_player.hasEntered) return;
        switch (message.id) {
            case 47:
                for (Player* other : Neighbours())
                    other->Tell(Bytes()
                                    .U16(146)
                                    .U16(m_player.number)
                                    .U32(message.Number(0))
                                    .U16(uint32_t(message.Bytes(1).size() / 4))
                                    .Add(message.Bytes(1)));
                return;
            case 90: return ShowPieces(message.Number(0), message.Number(1));
            case 91: return ShowTitle(kTitle);
            case 92: return ShowTitle(0);
        }
    }

private:
    static void TellTitle(const Player& of, Player& to) {
        to.Tell(Bytes().U16(245).U16(of.number).U32(of.character.title));
    }
    void ShowTitle(uint32_t title) {
        m_player.character.title = title;
        Remember([=](Character& character) { character.title = title; });
        for (Player* viewer : Everybody()) TellTitle(m_player, *viewer);
    }
    void ShowPieces(uint32_t shown, uint32_t changed) {
        uint32_t& hidden = m_player.character.hiddenPieces;
        hidden = (hidden & ~changed) | (~shown & changed);
        Remember([=](Character& character) { character.hiddenPieces = hidden; });
        Send(Bytes().U16(240).U32(shown).U32(changed));
    }

    static constexpr uint32_t kTitle = 1;  // the one that record.scene gives
    static constexpr uint32_t kAllPieces = 0xFF;
};
