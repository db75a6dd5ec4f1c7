// What players say, and the commands that they type.
#pragma once

#include "sample/servers/Common/World.h"

class Chat : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;

private:
    void Say(uint32_t channel, std::u16string_view text);
};
