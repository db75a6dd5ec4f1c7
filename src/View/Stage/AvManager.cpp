#include "View/Stage/AvManager.h"

#include "Base/rtl/Assign.h"
#include "Client/Char/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Map/Map.h"
#include "View/Stage/AvSelect.h"

namespace {

constexpr uint32_t kCellUnits = 8;  // the width of the partition's cells, in world units

// The state that lasts as long as a map. Without a map it is empty, and all getters still work.
struct Stage {
    std::vector<std::unique_ptr<AvAgentView>> views;  // by id; the last one isn't null
    std::optional<Partition<AvAgentView, &AvAgentView::place>> partition;
    std::vector<AvAgentView*> visible[2];  // in sight, and mirrored in the water; empty outside FindVisible
    std::vector<HGrModel> drawn;           // the handles are duplicates, to be closed before the next draw
    std::vector<Owned<HModel>> toClose;
    uint32_t updatesSinceDraw = 0;

    AgentId controlled = 0;
    uint32_t followedMarker = 0;
    bool followsOther = false;  // the camera doesn't follow the player's character
    Vec3 focus = {};

    bool isInCinematic = false;
    int32_t shownCount = 0;  // below 0: agents are hidden
    uint32_t busyCount = 0;
    uint32_t alwaysNameMask = 0, nearNameMask = 0;
};
Stage& s_stage = *new Stage;
bool s_showsSkillNames = false;

void PlaceInPartition(AvAgentView& view) {
    s_stage.partition->UpdateCircle(&view, view.Location().Place(), std::max(view.Radius(), 1.f));
}

void ClearDrawList() {
    for (HGrModel model : s_stage.drawn) HandleClose(model);
    s_stage.drawn.clear();
}

void FindVisible() {
    AvForEachView([](AvAgentView& view) { view.frame.isVisible = false; });
    const Vec3& eye = AvCameraGetEye();
    s_stage.partition->GatherVisible({eye.x, eye.y}, kAvViewDistance,
                                     MapVisGetBitArray(s_stage.partition->VisibilityLevel()), s_stage.visible[0],
                                     s_stage.visible[1]);
    for (std::vector<AvAgentView*>& set : s_stage.visible) {
        for (AvAgentView* view : set) view->frame.isVisible = true;
        set.clear();
    }
}

void SetNameMask(uint32_t& kept, uint32_t mask) {
    if (Assign(kept, mask)) AvForEachView(AvRefreshNameFlags);
}

}  // namespace

void AvManagerInit() {
    s_stage = {};
    s_stage.partition.emplace(MapGetRect(), kCellUnits);
    AvRingsStartup();
}

void AvManagerShutdown() {
    AvForEachView(AvDestroyView);
    ClearDrawList();
    AvRingsShutdown();
    s_stage = {};
}

bool AvIsStarted() { return s_stage.partition.has_value(); }

void AvManagerUpdate(float seconds) {
    ++s_stage.updatesSinceDraw;
    s_stage.toClose.clear();
    AvForEachView([=](AvAgentView& view) {
        view.Update(seconds);
        PlaceInPartition(view);
    });
}

void AvManagerDraw(std::vector<HGrModel>& models, float seconds, void (*more)(std::vector<HGrModel>& drawn)) {
    std::vector<HGrModel>& drawn = s_stage.drawn;
    s_stage.updatesSinceDraw = 0;
    ClearDrawList();
    FindVisible();
    for (bool drawsCharacters : {true, false})
        AvForEachView([&](AvAgentView& view) {
            if ((view.Kind() == kAvKindCharacter) != drawsCharacters) return;
            const auto first = uint32_t(drawn.size());
            const bool isCulled = !view.frame.isVisible;
            view.Draw(isCulled, seconds, drawn);
            // Not earlier: Draw may ask whether the view had models in the previous frame.
            view.frame.firstModel = first;
            view.frame.modelCount = uint32_t(drawn.size()) - first;
        });
    more(drawn);
    GrModelBindViewList(drawn);
    for (HGrModel& model : drawn) model = HandleDuplicate(model);
    models.insert(models.end(), drawn.begin(), drawn.end());
}

bool AvWorldIsDrawn() { return s_stage.updatesSinceDraw <= 1; }

std::span<const HGrModel> AvGetDrawnModels(const AvAgentView& view) {
    return std::span(s_stage.drawn).subspan(view.frame.firstModel, view.frame.modelCount);
}

// Adding, destroying and finding views.

AvAgentView& AvAddView(std::unique_ptr<AvAgentView> made) {
    AvAgentView& view = *made;
    EdCheck(view.Id() && !AvAgentLookup(view.Id()));
    if (view.Id() >= s_stage.views.size()) s_stage.views.resize(view.Id() + 1);
    s_stage.views[view.Id()] = std::move(made);
    PlaceInPartition(view);
    AvRefreshNameFlags(view);
    return view;
}

void AvDestroyView(AvAgentView& view) {
    const bool mayBeChosenAgain = view.Kind() == kAvKindCharacter;  // by AvSelectOnCreate
    AvTargetCycleForget(view.Id());
    AvSelectForget(view.Id(), mayBeChosenAgain);
    view.Flush();
    // Forgets the agent once more, because Flush sends notices, and a listener may have selected the agent again.
    AvSelectForget(view.Id(), mayBeChosenAgain);
    // Keeps the view alive until the end of this function.
    const std::unique_ptr<AvAgentView> removed = std::move(s_stage.views[view.Id()]);
    while (!s_stage.views.empty() && !s_stage.views.back()) s_stage.views.pop_back();
    s_stage.partition->Remove(&view);
}

void AvDeferClose(Owned<HModel> model) { s_stage.toClose.push_back(std::move(model)); }

AgentId AvGetIdLimit() { return AgentId(s_stage.views.size()); }
AvAgentView* AvAgentLookup(AgentId id) { return id < s_stage.views.size() ? s_stage.views[id].get() : nullptr; }

std::vector<AgentId> AvEnumAgents(uint32_t mask) {
    std::vector<AgentId> agents;
    AvEnumAgents(mask, agents);
    return agents;
}
void AvEnumAgents(uint32_t mask, std::vector<AgentId>& agents) {
    agents.clear();
    agents.reserve(AvGetIdLimit());
    AvForEachView([&](const AvAgentView& view) {
        if (view.Filter(mask)) agents.push_back(view.Id());
    });
}

std::vector<AgentId> AvEnumAgentsInRect(const Vec4& rect, uint32_t mask) {
    std::vector<AgentId> agents;
    if (!AvIsStarted()) return agents;
    s_stage.partition->VisitNear(rect, [&](const AvAgentView* view) {
        if (view->Filter(mask)) agents.push_back(view->Id());
    });
    return agents;
}

// What the camera follows.

AgentId AvGetControlledAgent() { return AvAgentLookup(s_stage.controlled) ? s_stage.controlled : 0; }
bool AvIsControlled(AgentId agent) { return agent && agent == s_stage.controlled; }
uint32_t AvGetFollowedMarker() { return s_stage.followedMarker; }
bool AvIsSpectating() { return MsCliIsObserving() || s_stage.followsOther; }
void AvSetFocusPoint(const Vec3& point) { s_stage.focus = point; }
const Vec3& AvGetFocusPoint() { return s_stage.focus; }

void AvCameraFollowAgentOrMarker(AgentId agent, uint32_t mapMarker) {
    s_stage.controlled = agent;
    s_stage.followedMarker = mapMarker;
    s_stage.followsOther = !agent || agent != ChCliPlayerGetAgentId(MsCliGetPlayerNumber());
    AvForEachView([](AvAgentView& view) {
        view.OnControlledAgentChanged();
        view.RefreshHighlightLook();
        AvRefreshNameFlags(view);
    });
}

// Names and marks.

int32_t AvHideAgents() {
    if (s_stage.shownCount == 0) {
        AvSelectHideRestore(true);  // clears the selection before hiding agents locks it
        AvForEachView([](AvAgentView& view) { view.SetStateFlag(kAvIsUndecorated, true); });
    }
    return --s_stage.shownCount;
}

int32_t AvShowAgents() {
    if (++s_stage.shownCount == 0) {
        AvForEachView([](AvAgentView& view) { view.SetStateFlag(kAvIsUndecorated, false); });
        AvSelectHideRestore(false);
    }
    return s_stage.shownCount;
}

bool AvAgentsShown() { return s_stage.shownCount >= 0; }

void AvSetAlwaysNameMask(uint32_t mask) { SetNameMask(s_stage.alwaysNameMask, mask); }
void AvSetNearNameMask(uint32_t mask) { SetNameMask(s_stage.nearNameMask, mask); }

void AvRefreshNameFlags(AvAgentView& view) {
    auto matches = [&](uint32_t mask) { return mask && view.Filter(mask); };
    view.SetStateFlag(kAvIsAlwaysNamed, matches(s_stage.alwaysNameMask));
    view.SetStateFlag(kAvIsNamedWhenNear, matches(s_stage.nearNameMask));
}

void AvSetSkillTextStyle(bool showsNames) { s_showsSkillNames = showsNames; }
bool AvGetSkillTextStyle() { return s_showsSkillNames; }

void AvSetInCinematic(bool isInCinematic) { s_stage.isInCinematic = isInCinematic; }
bool AvInCinematic() { return s_stage.isInCinematic; }

void AvBeginBusy() { ++s_stage.busyCount; }
void AvEndBusy() {
    EdCheck(s_stage.busyCount > 0);
    --s_stage.busyCount;
}
bool AvIsBusy() { return s_stage.busyCount > 0; }
