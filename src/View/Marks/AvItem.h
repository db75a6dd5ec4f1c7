// Items that lie on the ground. One may wait unseen until its holder drops it, and one that is being picked up stays
// until the hand has reached it, although its agent and the item itself may be gone by then.
#pragma once

#include "View/Stage/AvTrigger.h"
#include "View/Stage/AvView.h"

struct AvItemTaken {  // by the character that the camera follows
    uint32_t item;
    AgentId picker;
};
constexpr UiEventCode<AvItemTaken> kAvItemTaken{0x100000F3};

class AvItemView : public AvAgentView {
public:
    static constexpr AvKind kKind = kAvKindItem;

    AvItemView(AgentId id, uint32_t item);

    AvMarkStyle GetMarkStyle(bool isTarget) const override;
    AvDescription Describe(bool withSecondLine) override;
    void Update(float seconds) override;
    bool IntersectRay(const AvRay& ray, float& distance) const override;
    void Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) override;
    std::optional<float> Filter(uint32_t mask) const override;
    void OnControlledAgentChanged() override { RefreshReserved(); }

    uint32_t Item() const { return m_item; }
    AgentId Picker() const { return m_picker; }
    void Build(bool falls);  // from now on it is seen
    void SetOwner(AgentId owner);
    void RebuildModel() override;
    void BeginPickUp(AgentId picker) { m_picker = picker; }
    void FinishPickUp();  // both destroy the view
    void RemoveUnlessPickedUp();

private:
    void CreateModel();
    bool BeginFall();
    void Land();
    void RefreshReserved();
    bool HasLivingOwner() const;
    CodedString DescribeDetails() const;

    const uint32_t m_item;
    uint32_t m_type = 0, m_itemFlags = 0;  // as the item last had them
    AgentId m_owner = 0;                   // whom it is reserved for
    AgentId m_picker = 0;
    bool m_isBuilt = false;
    Owned<HModel> m_fall, m_marker;
    AvTriggers m_triggers;
};

void AvItemQueueDrop(AgentId item);    // before its view is made: that then waits for the next call
void AvItemReleaseDrop(AgentId item);  // it falls out of its holder; or, without a view yet, won't wait
void AvItemPickUpDone(AgentId picker);
void AvItemFreePending();
