// "/crowd" fills the square with 200 visitors, who walk about, talk, and change their armour. Only the player who typed
// it sees them. "/crowd" again sends them away.
#pragma once

#include "sample/servers/Common/World.h"

class Crowd : public GameService {
public:
    using GameService::GameService;
    bool OnCommand(std::u16string_view line) override;
    void OnTick(uint32_t ms) override;

private:
    void Arrive(uint32_t agent);
    void Dress(uint32_t agent);
    void Speak(uint32_t agent);

    bool m_isHere = false;
    uint32_t m_sinceTurnMs = 0;
    uint32_t m_turns = 0;  // in each turn, one visitor sets out, and may also speak or change clothes
};
