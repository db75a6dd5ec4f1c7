// What the server only hands on: the title and the pieces that a player shows, and what is drawn on the compass.
#pragma once

#include "sample/servers/Common/World.h"

class Echoes : public GameService {
public:
    using GameService::GameService;

    void OnEnter() override { Send(Bytes().U16(240).U32(kAllPieces).U32(kAllPieces)); }  // they are shown everywhere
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
            case 90: return Send(Bytes().U16(240).U32(message.Number(0)).U32(message.Number(1)));
            case 91: return Send(Bytes().U16(245).U16(m_player.number).U32(kTitle));
            case 92: return Send(Bytes().U16(245).U16(m_player.number).U32(0));
        }
    }

private:
    static constexpr uint32_t kTitle = 1;  // the one that record.scene gives
    static constexpr uint32_t kAllPieces = 0xFF;
};
