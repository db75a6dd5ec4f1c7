// The view of a gadget: a chest, a lever, a trap. It can be set off, shoot, and hold items until it has opened.
#pragma once

#include "Client/AgentViews.h"
#include "View/Stage/AvTimer.h"
#include "View/Stage/AvView.h"

class AvGadgetView final : public AvAgentView {
public:
    static constexpr AvKind kKind = kAvKindGadget;

    AvGadgetView(AgentId id, uint32_t type);
    ~AvGadgetView() override { DropItems(); }

    AvMarkStyle GetMarkStyle(bool isTarget) const override;
    AvDescription Describe(bool withSecondLine) override;
    void Flush() override;
    void Draw(bool isCulled, float seconds, std::vector<HGrModel>& drawn) override;
    std::optional<AvRank> Filter(uint32_t mask) const override;

    uint32_t TypeFlags() const { return m_typeFlags; }
    void SetUntargetable(bool isUntargetable);
    void SetTeamColor(uint32_t team);
    void ShowSideEmblem(uint32_t side);  // if the side has no emblem, shows its colours

    // These also play a sequence. `flags` is the state of the gadget, as the server sends it.
    void Activate(uint32_t flags);
    void Deactivate(uint32_t flags);
    bool HasOpened() const;
    void DropItemWhenOpened(AgentId item) { m_items.push_back(item); }

    // Shoot plays the launch sequence, and at its key moment the queued projectiles leave. An effect that the server
    // reports right after an impact is shown when that projectile arrives.
    void Shoot();
    void QueueProjectile(const AvAction::Launch& launch);
    void QueueImpactOfShot(const AvAction::Impact& impact);

private:
    void BuildModel();
    void RebuildModel() override { BuildModel(); }
    void PaintEmblemOrTeamColor();
    void LaunchProjectiles();
    void ShowImpacts(uint32_t shotKey);
    void DropItems();

    const uint32_t m_type, m_typeFlags;
    uint32_t m_team = 0;
    std::optional<uint32_t> m_side;  // the side whose emblem or colours the gadget shows
    bool m_isUntargetable = false;
    bool m_isActivated = false;                         // opens, or has opened
    std::vector<AgentId> m_items;                       // dropped when the gadget has opened
    std::vector<AvAction::Launch> m_queuedProjectiles;  // the projectiles that leave with the next shot
    std::vector<uint32_t> m_impacts;                    // the keys of the impacts that are still to come
    AvTimers m_timers;
};

bool AvPaintSideEmblem(HGrTexture texture, uint32_t side);  // returns false if the side has no emblem
