// What the account has unlocked: the first skills and heroes, and no upgrades.
#pragma once

#include "sample/servers/Common/World.h"

class Unlocks : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override {
        Send(Bytes().U16(25).U16(1).U32(0b10));
        Send(Bytes().U16(30).U16(1).U32(0b1111111110));
        Send(Bytes().U16(28));  // windows wait for the list, even an empty one
    }
};
