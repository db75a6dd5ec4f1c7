// Items on the ground. An item may stay invisible until its holder drops it. An item that is being picked up stays
// visible until the hand has reached it, even if its agent and the item itself no longer exist.
#pragma once

#include "View/Stage/AvTimer.h"
#include "View/Stage/AvView.h"

struct AvItemTaken {  // picked up by the character that the camera follows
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
    std::optional<AvRank> Filter(uint32_t mask) const override;
    void OnControlledAgentChanged() override { RefreshGreyed(); }

    uint32_t Item() const { return m_item; }
    AgentId Picker() const { return m_picker; }
    void Appear(bool falls);  // falls to the ground, or just lies there
    void SetOwner(AgentId owner);
    void RebuildModel() override;
    void SetPicker(AgentId agent) { m_picker = agent; }
    void EndPickUpAndDestroy();
    void RemoveUnlessPickedUp();

private:
    void CreateModel();
    bool BeginFall();
    void Land();
    void RefreshGreyed();         // updates kAvIsGreyed
    bool IsOwnerPresent() const;  // otherwise, the item isn't reserved any more
    CodedString DescribeDetails() const;

    const uint32_t m_item;
    uint32_t m_type = 0, m_itemFlags = 0;  // kept here, because the item may disappear before its view
    AgentId m_owner = 0;                   // for whom the item is reserved
    AgentId m_picker = 0;
    bool m_hasAppeared = false;
    Owned<HModel> m_fall, m_marker;
    AvTimers m_timers;
};

// Call this before the item's view is created. The view then stays invisible until AvItemReleaseDrop.
void AvItemQueueDrop(AgentId itemAgent);
// The item falls to the ground. If it has no view yet, it will be visible as soon as it gets one.
void AvItemReleaseDrop(AgentId itemAgent);
void AvItemPickUpDone(AgentId picker);
void AvItemFreePending();
