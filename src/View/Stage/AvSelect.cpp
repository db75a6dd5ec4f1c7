#include "View/Stage/AvSelect.h"

#include "Base/rtl/Assign.h"
#include "View/Stage/AvManager.h"

namespace {

struct Targets {
    AgentId Current() const { return chosen ? chosen : automatic; }
    // While a friend is the explicit target, the foe that an attack would go to is marked, too.
    AgentId Secondary() const {
        const AvAgentView* view = AvAgentLookup(chosen);
        return view && chosen != automatic && !view->IsHostile() ? automatic : 0;
    }
    bool operator==(const Targets&) const = default;

    AgentId chosen = 0, automatic = 0;
};

struct Selection {
    Targets targets;
    AgentId secondary = 0, highlight = 0;                       // the agents that bear these marks now
    AgentId toChooseAgain = 0;                                  // was the explicit target when its view was destroyed
    AgentId chosenBeforeHiding = 0, highlightBeforeHiding = 0;  // to be restored

    bool picksInView = false, picksNearest = false;
    float stickySeconds = 0;     // while above 0, a new automatic target isn't replaced by one that is hardly better
    bool isUpdateFrame = false;  // the automatic target is updated in every second frame
};
Selection s_selection;

AgentId IfHasView(AgentId agent) { return AvAgentLookup(agent) ? agent : 0; }

void MoveMark(void (AvAgentView::*set)(bool), AgentId from, AgentId to) {
    if (from == to) return;
    if (AvAgentView* view = AvAgentLookup(from)) (view->*set)(false);
    if (AvAgentView* view = AvAgentLookup(to)) (view->*set)(true);
}

void SetTargets(AgentId chosen, AgentId automatic) {
    const Targets old = s_selection.targets, now = {IfHasView(chosen), IfHasView(automatic)};
    if (now.chosen) s_selection.toChooseAgain = 0;  // even while agents are hidden
    if (!AvAgentsShown() || now == old) return;
    s_selection.targets = now;
    MoveMark(&AvAgentView::SetTargetMark, old.Current(), now.Current());
    const AgentId oldSecondary = std::exchange(s_selection.secondary, now.Secondary());
    MoveMark(&AvAgentView::SetSecondaryMark, oldSecondary, now.Secondary());
    FrameBroadcast(kAvTargetChanged, {.target = now.Current(),
                                      .hasTargetChanged = now.Current() != old.Current(),
                                      .automatic = now.automatic,
                                      .hasAutomaticChanged = now.automatic != old.automatic,
                                      .chosen = now.chosen,
                                      .hasChosenChanged = now.chosen != old.chosen});
}

void SetAutomatic(AgentId agent) { SetTargets(s_selection.targets.chosen, agent); }

// Whether a target or highlight that was lost can be restored. In towns, it never is.
bool IsRestorable(AgentId agent) {
    const AvAgentView* view = AvAgentLookup(agent);
    return AvMapGetInstanceType() != kAvInTown && view && view->IsSelectable();
}

AgentId PickInView() {
    constexpr float kReach = 1250;
    const float bias = 1 + s_selection.stickySeconds / 2;  // in favour of the current target
    const AgentId current = s_selection.targets.automatic;
    const Vec3& focus = AvGetFocusPoint();
    AgentId best = 0;
    float bestScore = 0;
    AvForEachView([&](const AvAgentView& view) {
        const Vec2 offset = view.Location().Place() - Vec2{focus.x, focus.y};
        if (Vec2Dot(offset, offset) > kReach * kReach || !view.Filter(kAvHostiles | kAvNoDead)) return;
        const float score = AvSelectScoreInView(offset, AvCameraGetForward2d());
        float toBeat = bestScore;
        if (view.Id() == current)
            toBeat = bestScore / bias;
        else if (best == current)
            toBeat = bestScore * bias;
        if (score > toBeat) {
            best = view.Id();
            bestScore = score;
        }
    });
    return best;
}

AgentId PickNearest() {
    constexpr uint32_t kMask =
        kAvBystanders | kAvGadgets | kAvItems | kAvNoDead | kAvNoReservedItems | kAvNotControlled;
    constexpr float kReach = 200;
    AgentId best = 0;
    float least = kReach * kReach;
    AvForEachView([&](const AvAgentView& view) {
        const float squared = Vec3LengthSquared(view.Position() - AvGetFocusPoint());
        const bool isNearer = best ? squared < least : squared <= least;  // at first, `least` is the reach itself
        if (isNearer && view.Filter(kMask)) {
            best = view.Id();
            least = squared;
        }
    });
    return best;
}

void UpdateAutomatic() {
    constexpr float kStickySeconds = 0.2f;
    AgentId agent = 0;
    if (AvAgentsShown() && s_selection.picksInView) agent = PickInView();
    if (AvAgentsShown() && s_selection.picksNearest && !agent) agent = PickNearest();
    if (agent == s_selection.targets.automatic) return;
    s_selection.stickySeconds = kStickySeconds;
    SetAutomatic(agent);
}

}  // namespace

float AvSelectScoreInView(Vec2 offset, Vec2 cameraForward) {
    constexpr float kClose = 168, kFar = 12500;  // at these distances, `close` and `far` reach 0
    const float distance = Vec2Length(offset);
    const float close = std::max(0.f, 1 - distance / kClose), far = std::max(0.f, 1 - distance / kFar);
    const float cosine = distance ? Vec2Dot(offset, cameraForward) / distance : 1;
    const float ahead = std::pow(std::max(0.f, 2 * cosine - 1), 3.f);
    // `far` counts ahead, and `close` to the sides and behind, with a smooth transition. `close` also adds up to 0.2.
    return (0.2f * (1 - (1 - close) * (1 - close)) + close + ahead * (far - close)) / 1.2f;
}

AgentId AvSelectGetTarget() { return s_selection.targets.Current(); }
AgentId AvSelectGetExplicitTarget() { return s_selection.targets.chosen; }
AgentId AvSelectGetAutoTarget() { return s_selection.targets.automatic; }
AgentId AvSelectGetHighlight() { return s_selection.highlight; }

void AvSelectSetTarget(AgentId agent) { SetTargets(agent, s_selection.targets.automatic); }

void AvSelectSetHighlight(AgentId agent) {
    agent = IfHasView(agent);
    if (!AvAgentsShown()) return;
    const AgentId old = std::exchange(s_selection.highlight, agent);
    MoveMark(&AvAgentView::SetHighlighted, old, agent);
}

void AvSelectSetAutoInView(bool isOn) {
    if (Assign(s_selection.picksInView, isOn)) UpdateAutomatic();
}

void AvSelectSetAutoNearest(bool isOn) {
    if (Assign(s_selection.picksNearest, isOn)) UpdateAutomatic();
}

void AvSelectInit() {
    s_selection = {};
    AvTargetCycleReset();
}

void AvSelectFrame(float seconds) {
    s_selection.stickySeconds = std::max(0.f, s_selection.stickySeconds - seconds);
    s_selection.isUpdateFrame = !s_selection.isUpdateFrame;
    if (s_selection.isUpdateFrame) UpdateAutomatic();
}

void AvSelectOnCreate(AgentId character) {
    if (character == s_selection.toChooseAgain && IsRestorable(character)) AvSelectSetTarget(character);
}

void AvSelectForget(AgentId agent, bool mayBeChosenAgain) {
    const Targets old = s_selection.targets;
    if (agent == old.chosen || agent == old.automatic)
        SetTargets(old.chosen == agent ? 0 : old.chosen, old.automatic == agent ? 0 : old.automatic);
    if (agent == old.chosen && mayBeChosenAgain) s_selection.toChooseAgain = agent;
    if (agent == s_selection.highlight) AvSelectSetHighlight(0);
    // highlightBeforeHiding may stay: after hiding, the highlight follows the mouse again anyway.
    if (agent == s_selection.chosenBeforeHiding && !mayBeChosenAgain) s_selection.chosenBeforeHiding = 0;
}

void AvSelectRefresh(AgentId agent) {
    auto renew = [=](AgentId holder, void (*set)(AgentId)) {
        if (holder != agent) return;
        set(0);
        set(agent);
    };
    const AgentId highlight = s_selection.highlight;  // when the target changes, listeners may move the highlight
    renew(s_selection.targets.automatic, SetAutomatic);
    renew(s_selection.targets.chosen, AvSelectSetTarget);
    renew(highlight, AvSelectSetHighlight);
}

void AvSelectHideRestore(bool hides) {
    if (hides) {
        s_selection.chosenBeforeHiding = s_selection.targets.chosen;
        s_selection.highlightBeforeHiding = s_selection.highlight;
        SetTargets(0, 0);
        return AvSelectSetHighlight(0);
    }
    if (const AgentId agent = std::exchange(s_selection.chosenBeforeHiding, 0); IsRestorable(agent))
        SetTargets(agent, 0);
    if (const AgentId agent = std::exchange(s_selection.highlightBeforeHiding, 0); IsRestorable(agent))
        AvSelectSetHighlight(agent);
}
