// Where the players are.
#pragma once

#include "sample/servers/Common/World.h"

class Moving : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
};
