// What a player carries.
#pragma once

#include "sample/servers/Common/World.h"

class Bags : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
};
