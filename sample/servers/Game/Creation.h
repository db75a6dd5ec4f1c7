// Creates characters. Until it is finished, the new character is agent 1.
#pragma once

#include "sample/servers/Common/World.h"

class Creation : public GameService {
public:
    using GameService::GameService;
    void OnConnect() override;
    void OnEarlyMessage(const ClientMessage& message) override;

private:
    void Begin(uint32_t profession);
    void Finish(const std::u16string& name, ByteCursor looks);

    bool m_hasAttributes = false, m_isForArena = false;
};
