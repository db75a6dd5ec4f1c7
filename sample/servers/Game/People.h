// The clock, and who the players are.
#pragma once

#include "sample/servers/Common/World.h"

class People : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnTick(uint32_t ms) override;
};

constexpr uint32_t kPlayersSide = 'p' | 'l' << 8 | 'a' << 16 | 'y' << 24;
