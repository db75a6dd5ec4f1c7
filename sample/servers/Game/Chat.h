// What players say, and the commands that they type.
#pragma once

#include "sample/servers/Common/World.h"

class Chat : public GameService {
public:
    using GameService::GameService;
    void OnMessage(const ClientMessage& message) override;
};
