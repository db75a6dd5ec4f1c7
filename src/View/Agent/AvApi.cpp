#include "View/Agent/AvApi.h"

#include "Base/rtl/Log.h"
#include "Client/Char/ChCliProgress.h"
#include "Const/ConstEffect.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "View/Agent/AvAgentViews.h"
#include "View/Agent/AvGadget.h"
#include "View/Char/AvChar.h"
#include "View/Char/AvMusic.h"
#include "View/Marks/AvFootprint.h"
#include "View/Marks/AvItem.h"
#include "View/Marks/AvMannequin.h"
#include "View/Marks/AvProj.h"
#include "View/Marks/AvStreak.h"

namespace {

AvVfx s_groundMarker, s_flags[kAvMostPlacedFlags];
std::optional<uint32_t> s_shadowsOutsideCinematic;

void PlaceOnGround(AvVfx& ghost, uint32_t file, float seconds, const MapPoint& point) {
    constexpr uint32_t kNameless = 0;  // the id of a model's only sequence
    AvGhostRelease(std::exchange(ghost, {}));
    if (AvIsStarted() && AvAgentsShown())
        ghost = AvGhostCreateFromFile(file, kNameless, seconds, AvMapGroundPoint(point), kAvGhostDoesNotWait);
}

// Asks the agent's view. Returns an empty value if the agent has none, or one of another kind than `View`.
template <class View = AvAgentView, class Question>
std::decay_t<std::invoke_result_t<Question, View&>> Ask(AgentId agent, Question question) {
    View* view;
    if constexpr (std::is_same_v<View, AvAgentView>)
        view = AvAgentLookup(agent);
    else
        view = AvLookup<View>(agent);
    if (!view) return {};
    return std::invoke(question, *view);
}

// Returns what the character's view shows at the moment or, without a view, what the server has reported.
const CharData& DataOf(AgentId agent) {
    static const CharData s_unknown;
    if (const AvCharView* view = AvCharLookup(agent)) return view->vitals.Shown();
    const CharData* data = AvCharDataFind(agent);
    return data ? *data : s_unknown;
}

AvMeter MeterOf(AgentId agent, AvMeterKind kind) {
    if (!AvCharDataFind(agent)) return {.fraction = 1};
    const CharData& data = DataOf(agent);
    const CharMeter& meter = data.meters[kind];
    const float reported = std::max(meter.reported, 0.f);
    if (data.IsDead()) {
        const bool hasView = AvCharLookup(agent);
        return {.maximum = meter.maximum, .reported = hasView ? 1 : reported, .status = data.status};
    }
    return {std::clamp(meter.Value(), 0.f, 1.f), meter.maximum, meter.shownRate, reported, data.status};
}

}  // namespace

void AvConnectGameState() { SetViews(&AvGetViewsWithoutMap()); }

void AvStartup() {
    AvSeqRegisterNames();
    AgSetWorldBounds(MapGetRect());
    AvTriggerReset();
    AvManagerInit();
    AvMapStartup();
    AvFootprintStartup();
    AvShadowStartup();
    AvCharStartup();
    AvSelectInit();
    AvSoundStartup();
    AvMusicStartup();
    SetViews(&AvGetViewsOnMap());
}

void AvShutdown() {
    if (!AvIsStarted()) return;
    AvEndCinematic();
    AgRemoveAllAgents(true);  // notifies their owners at once
    SetViews(&AvGetViewsWithoutMap());
    // The views are destroyed first: they still show everything that was about to happen, and need the rest of the 3D
    // world for that.
    AvForEachView(AvDestroyView);
    AvCharShutdown();
    AvMusicShutdown();
    AvItemFreePending();
    AvMannequinDestroyAll();
    AvProjShutdown();
    AvGhostDestroyAll();
    AvStreakDestroyAll();
    AvTriggerShutdown();
    AvShadowShutdown();
    AvFootprintShutdown();
    AvMapShutdown();
    AvManagerShutdown();
}

// Updating and drawing.

void AvSetCamera(const Vec3& eye, const Vec3& target) { AvCameraSet(eye, target); }

void AvUpdate(float seconds) {
    // Frames shorter than this are added up. Otherwise the agents' clock, which counts whole ms, would stand still, and
    // all agents with it.
    constexpr float kLeastSeconds = 0.002f;
    static float s_unusedSeconds;
    if (!AvIsStarted()) return;
    s_unusedSeconds += seconds;
    if (s_unusedSeconds < kLeastSeconds) return;
    seconds = std::exchange(s_unusedSeconds, 0.0f);
    AgWorldAdvanceSeconds(seconds);
    AvMapAdvanceAge(seconds);
    AvMusicUpdate(seconds);
    AvTriggerAdvance(seconds);
    AvCharUpdateShared(seconds);
    AvManagerUpdate(seconds);
    AvSelectFrame(seconds);
    AvShadowCommitSwaps();
}

AvFigureModelRange AvDraw(std::vector<HGrModel>& models, float seconds) {
    if (!AvIsStarted()) return {models.size(), 0};
    CpsUpdate(AvMapHasJustAppeared());
    AvShadowAssignTextures(AvGetControlledAgent());
    AvFootprintCollect(models);
    AvGhostUpdateAll(models, seconds);

    const size_t first = models.size();
    CharHealthBar::AdvanceArrowBob(seconds);
    AvManagerDraw(models, seconds, [](std::vector<HGrModel>& drawn) { AvMannequinDraw(AvCameraGetEye(), drawn); });
    const AvFigureModelRange figures = {first, models.size() - first};

    AvProjDraw(models, seconds);
    AvStreakUpdateAll(models, seconds);
    return figures;
}

// The camera, cinematics, music and shadows.

void AvSetControlledAgent(AgentId agent) {
    AvCameraFollowAgentOrMarker(agent, 0);
    FrameBroadcast(kAvControlledAgentChanged, agent);
}

void AvFollowMapMarker(uint32_t id) {
    const MapMarker* marker = ChCliGetMapMarker(id);
    if (!marker || !AvIsStarted()) return;
    AvCameraFollowAgentOrMarker(0, id);
    AvSetFocusPoint(AvMapGroundPoint(marker->location));
    FrameBroadcast(kAvMapMarkerFollowed, {id, marker->location});
}

void AvSetAgentAlphaLimit(AgentId agent, uint8_t alpha) {
    if (AvAgentView* view = AvAgentLookup(agent)) view->SetAlphaLimit(alpha);
}

AgentId AvPickAgent(uint32_t mask, Vec2 point) {
    if (!AvIsStarted()) return 0;
    const Vec3 nearest = GrTransUnprojectPoint(GrDepth::kNear, point.x, point.y),
               farthest = GrTransUnprojectPoint(GrDepth::kFar, point.x, point.y);
    const AvAgentView* view = AvPick(mask, {nearest, MathVec3Normalize(farthest - nearest)});
    return view ? view->Id() : 0;
}

void AvBeginCinematic() {
    constexpr uint32_t kOnlyBlobs = 1;
    if (AvInCinematic()) return;
    AvSetInCinematic(true);
    AvHideAgents();
    s_shadowsOutsideCinematic = AvShadowGetQuality();
    AvShadowSetQuality(kOnlyBlobs);
}

void AvEndCinematic() {
    if (!AvInCinematic()) return;
    AvSetInCinematic(false);
    AvShowAgents();
    AvShadowSetQuality(*s_shadowsOutsideCinematic);
    s_shadowsOutsideCinematic.reset();
}

void AvSetMusicTheme(uint32_t theme) {
    if (theme >= kConstMusicThemes) return;
    const ConstMusic music = ConstMusicTheme(theme);
    SndSetMusicState(music.mode, int32_t(music.theme));
}

void AvLogSaved() { LogPrintf(kLogProblem, "AgentView log saved to disk"); }

uint32_t AvGetShadowQuality() { return s_shadowsOutsideCinematic.value_or(AvShadowGetQuality()); }
void AvSetShadowQuality(uint32_t quality) {
    if (s_shadowsOutsideCinematic)
        s_shadowsOutsideCinematic = quality;
    else
        AvShadowSetQuality(quality);
}

// Information about agents.

bool AvAgentIsValid(AgentId agent) { return AvAgentLookup(agent) && AgAgentExists(agent); }
AvKind AvGetAgentKind(AgentId agent) { return Ask(agent, &AvAgentView::Kind); }
Vec3 AvGetAgentPosition(AgentId agent) { return Ask(agent, &AvAgentView::Position); }
Vec2 AvGetAgentFacing(AgentId agent) { return Ask(agent, &AvAgentView::Facing); }
float AvGetAgentHeight(AgentId agent) { return Ask(agent, &AvAgentView::Height); }

float AvGetAgentNameHeight(AgentId agent) {
    constexpr float kAboveHead = 12;
    const AvCharView* character = AvCharLookup(agent);
    return character ? character->TopHeight(kAboveHead) : AvGetAgentHeight(agent) + kAboveHead;
}
uint32_t AvGadgetGetTypeFlags(AgentId gadget) { return Ask<AvGadgetView>(gadget, &AvGadgetView::TypeFlags); }
uint32_t AvItemGetItem(AgentId item) { return Ask<AvItemView>(item, &AvItemView::Item); }

Vec3 AvGetAgentVelocity(AgentId agent) {
    constexpr float kPerSecond = 10;  // as if the agent had left the ground a tenth of a second ago
    return Ask(agent, [](AvAgentView& view) {
        return Vec3{view.Velocity().x, view.Velocity().y, (view.Position().z - view.QueryGround()) * kPerSecond};
    });
}

uint32_t AvGetAllegiance(AgentId agent) {
    const AvCharView* view = AvCharLookup(agent);
    return view ? view->Allegiance() : kAvUnknownAllegiance;
}

uint32_t AvGetAgentColor(AgentId agent, bool isForText) {
    return Ask<AvCharView>(agent, [=](AvCharView& view) { return view.GetColor(isForText); });
}

uint32_t AvGetAgentPlayerNumber(AgentId agent) { return Ask<AvCharView>(agent, &AvCharView::Player); }
bool AvAgentIsPlayer(AgentId agent) { return AvGetAgentPlayerNumber(agent); }
bool AvAgentIsHenchman(AgentId agent) { return Ask<AvCharView>(agent, &AvCharView::Record).flags & kCharHenchman; }
uint8_t AvGetAgentComboState(AgentId agent) { return Ask<AvCharView>(agent, &AvCharView::ComboState); }

uint8_t AvGetAgentTeam(AgentId agent) {
    return Ask<AvCharView>(agent, [](AvCharView& view) { return view.vitals.Reported().teamColor; });
}

AvBodyCopy AvBuildMannequin(AgentId agent) {
    return Ask<AvCharView>(agent, [](AvCharView& view) {
        CpsCreated<HComposite> copy = view.look.MakeCopy();
        return AvBodyCopy{std::move(copy.model), Owned<HandleRec*>(copy.composite.Release())};
    });
}

static_assert(kAvNoLevel == CharData::kNoLevel);
bool AvAgentIsKnown(AgentId agent) { return AvCharLookup(agent) || DataOf(agent).level != kAvNoLevel; }
AvMeter AvGetEnergyMeter(AgentId agent) { return MeterOf(agent, kAvEnergy); }
AvMeter AvGetHealthMeter(AgentId agent) { return MeterOf(agent, kAvHealth); }
uint8_t AvGetAgentLevel(AgentId agent) { return DataOf(agent).level; }
uint32_t AvGetAgentFlags(AgentId agent) { return DataOf(agent).status; }

AvProfessions AvGetAgentProfessions(AgentId agent) {
    if (const AvCharView* view = AvCharLookup(agent)) return {agent, view->GetProfession(0), view->GetProfession(1)};
    return {agent, DataOf(agent).professions[0], DataOf(agent).professions[1]};
}

// Markers on the ground.

void AvSelectPlaceMarker(const MapPoint& point) {
    constexpr uint32_t kFile = 9097;
    PlaceOnGround(s_groundMarker, kFile, kAvUntilSequenceEnds, point);
}

void AvFlagPlace(uint32_t flag, const MapPoint& point) {
    constexpr uint32_t kFiles[kAvMostPlacedFlags] = {254690, 254695, 254696, 254697};
    EdCheck(flag < kAvMostPlacedFlags);
    PlaceOnGround(s_flags[flag], kFiles[flag], kAvNever, point);
}

void AvFlagRemove(uint32_t flag) {
    if (flag < kAvMostPlacedFlags) AvGhostRelease(std::exchange(s_flags[flag], {}));
}
