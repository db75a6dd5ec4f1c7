// What the commanders of heroes and of pets have in common.
#pragma once

#include "Engine/Agent/Agent.h"
#include "Ui/Game/Common/GmParts.h"

class GmCommanderBase : public GmWindow {
protected:
    // The behaviours come first.
    enum Child : int32_t { kBehaviours = 3, kDoll = 3, kEffects, kSkills, kEnergy, kHealth, kTarget, kUpkeep };
    static constexpr uint32_t kOrderGiven = 6;  // what its buttons notify of

    void AddCommonParts() const;
    void AddOrderButton(int32_t id) const;
    void ShowButton(int32_t id, const UiImages& images, uint32_t cell) const;
    void ShowAgent() const;
    void StackDoll(UiStack& stack) const;
    void HangEffects(float width, float upkeepSize, float effectSize) const;  // below the window

    static bool IsAttackable(AgentId agent);
    static CodedString GetTargetTip(CodedString name, AgentId locked);

    AgentId m_agent = 0;
};
