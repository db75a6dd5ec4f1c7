// What the server only stores and passes on: the player's title, which pieces of clothing the player shows, and
// drawings on the compass. Bags.cpp tells the clients which pieces are visible.
#pragma once

#include "sample/servers/Common/World.h"

class Relay : public GameService {
public:
    using GameService::GameService;
    using enum GameMessages::News;
    using enum GameMessages::Request;

    enum ClothingPiece : uint32_t { kCape, kHeadgear };
    // Whether others can't see this piece in the player's map. Players choose this for towns and for the field
    // separately.
    bool IsHidden(ClothingPiece piece) const {
        const bool isInTown = !ProfileGetUInt(m_world.settings, MapSettingsSection(m_player.map).c_str(), u"field", 0);
        const uint32_t inField = 2 * piece, inTown = inField + 1;  // the numbers of the bits
        return m_player.character.hiddenPieces >> (isInTown ? inTown : inField) & 1;
    }

    void OnEnter() override {
        Send(Message(kShownPieces).U32(kAllPieces & ~m_player.character.hiddenPieces).U32(kAllPieces));
    }
    void ShowTo(Player& viewer) const override {
        viewer.Tell(Message(kPlayerTitle).U16(m_player.number).U32(m_player.character.title));
    }
    void OnMessage(const ClientMessage& message) override {
        switch (message.id) {
            case kDrawOnCompass: {
                const std::vector<uint8_t>& points = message.Bytes(1);
                const auto count = uint32_t(points.size() / sizeof(uint32_t));
                for (Player* other : OthersInMap())
                    other->Tell(
                        Message(kCompassStroke).U16(m_player.number).U32(message.Number(0)).U16(count).Add(points));
                return;
            }
            case kShowPieces: return SetShownPieces(message.Number(0), message.Number(1));
            case kShowTitle: return ShowTitle(kTitle);
            case kHideTitle: return ShowTitle(0);
        }
    }

private:
    void ShowTitle(uint32_t title) {
        m_player.character.title = title;
        Remember([=](Character& character) { character.title = title; });
        for (Player* viewer : PlayersInMap()) ShowTo(*viewer);
    }
    void SetShownPieces(uint32_t shown, uint32_t changed) {
        uint32_t& hidden = m_player.character.hiddenPieces;
        hidden = (hidden & ~changed) | (~shown & changed);
        Remember([=](Character& character) { character.hiddenPieces = hidden; });
        Send(Message(kShownPieces).U32(shown).U32(changed));
    }

    static constexpr uint32_t kTitle = 1;  // the only title that players can get: record.scene gives it
    static constexpr uint32_t kAllPieces = 0xFF;
};
