// What the account has unlocked: the first skills and heroes, and no upgrades.
#pragma once

#include "sample/servers/Common/World.h"

class Unlocks : public GameService {
public:
    using GameService::GameService;
    using enum GameMessages::News;
    void OnEnter() override {
        // Each list has one word, with a bit for each hero or skill.
        Send(Message(kHeroesUnlocked).U16(1).U32(0b10));
        Send(Message(kSkillsUnlocked).U16(1).U32(0b1111111110));
        Send(Message(kUpgradesComplete));  // windows wait for the end of the list, even if it is empty
    }
};
