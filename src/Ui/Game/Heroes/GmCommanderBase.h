// The common base of the commanders for heroes and pets.
#pragma once

#include "Client/Agent/Agent.h"
#include "Ui/Game/Common/GmParts.h"

class GmCommanderBase : public GmWindow {
protected:
    // Ids below kBehaviours are the behaviours' buttons.
    enum Child : int32_t { kBehaviours = 3, kDoll = 3, kEffects, kSkills, kEnergy, kHealth, kTarget, kUpkeep };
    static constexpr uint32_t kOrderGiven = 6;  // notification from the order buttons
    static constexpr float kUsualEffectSize = 26;

    void AddCommonParts() const;
    void AddOrderButton(int32_t id) const;
    void SetButtonImage(int32_t id, const UiImages& images, uint32_t image) const;
    void ShowBehaviour(uint32_t id, const UiImages& images, bool isChosen) const;
    void FillCommonParts() const;
    void StackDoll(UiStack& stack) const;
    void PlaceEffectsBelowWindow(float width, float upkeepSize, float effectSize) const;

    static bool IsAttackable(AgentId agent);
    static CodedString GetAttackOrderTip(CodedString attackerName, AgentId lockedTarget);

    AgentId m_agent = 0;
};
