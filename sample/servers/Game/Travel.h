// The way into a map.
#pragma once

#include "sample/servers/Common/World.h"

class Travel : public GameService {
public:
    using GameService::GameService;
    void OnConnect() override;
    void OnMessage(const ClientMessage& message) override;
};
