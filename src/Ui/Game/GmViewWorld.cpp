// The world behind the interface: its camera, how it is drawn, and the effects that change the picture.
#include <cmath>

#include "Base/rtl/Log.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Guild/GuCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/Model.h"
#include "Host/HostWindow.h"
#include "Ui/Game/Camera/GmLabel.h"
#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/Common/GmCoreAction.h"
#include "Ui/Game/GmViewParts.h"
#include "Ui/Kit/UiSound.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"

namespace {

constexpr float kFarPlane = 48'000;
constexpr float kAtOnce = 0, kEffectFadeSeconds = 1;  // how long screen effects take to appear or vanish
constexpr uint32_t kDeathSound = 265625, kRevivalSound = 265626;

struct World {
    GmCamView camera;
    std::vector<HGrModel> models, overlay;
    std::optional<GrArgb> background;
    bool isWorldHidden = false;  // the view begins in a cinematic, which hasn't begun yet
    // The map's name is shown when both of these are false.
    bool labelAwaitsCinematic = false, labelAwaitsGuild = false;
};
World s_world;

bool IsPlaying() { return GmViewGetPlayerRole() == kGmPlaying; }

void LogIfFrustumIsInvalid() {
    constexpr float kFarthest = 1'000'000;
    std::array<Vec3, 8> corners;
    bool isValid = true;
    for (uint32_t i = 0; i < corners.size(); ++i) {
        const GrDepth depth = i & 4 ? GrDepth::kFar : GrDepth::kNear;
        const float x = i & 1 ? 1 : -1, y = i & 2 ? 1 : -1;
        const Vec3 corner = GrTransUnprojectPoint(depth, x, y);
        corners[i] = corner;
        for (float value : {corner.x, corner.y, corner.z}) isValid &= std::abs(value) <= kFarthest;
    }
    if (isValid) return;
    const auto& [eye, target, fov] = s_world.camera;
    LogPrintf(kLogProblem, "Invalid frustum:");
    LogPrintf(kLogProblem, "Fov = %f", fov);
    LogPrintf(kLogProblem, "Position = %f, %f, %f", eye.x, eye.y, eye.z);
    LogPrintf(kLogProblem, "Target = %f, %f, %f", target.x, target.y, target.z);
    LogPrintf(kLogProblem, "Fov = %f", fov);
    for (uint32_t i = 0; i < corners.size(); ++i)
        LogPrintf(kLogProblem, "Point %u: %f, %f, %f", i, corners[i].x, corners[i].y, corners[i].z);
}

void Update(float seconds) {
    GmCamUpdate(seconds, s_world.camera);
    GmViewLoadCameraMatrices();
    if (GmViewGetSize() != Vec2{}) LogIfFrustumIsInvalid();
    AvSetCamera(s_world.camera.eye, s_world.camera.lookAt);
    // Players who watch a cinematic or a match don't touch the keyboard, but want to see it to the end.
    const bool isMinimized = EvtOsGetWindowSize().width == 0;
    HostScreenKeepOn(!isMinimized && (CiCliIsRunning() || !IsPlaying()));
}

void OnPreference(const PrefChange& change) {
    switch (change.index) {
        case kPrefShowSkillsInFloaters: return AvSetSkillTextStyle(change.value);
        case kPrefMouseInvertVertical: return GmCamSetInvertY(change.value);
        case kPrefWalkDoubleTap: return GmWalkSetTapMode(change.value);
    }
}

void ShowDeathView() {
    GmCamSetModeRequest(kGmCamDead, true);
    if (!IsPlaying() || !PostProcIsInitialized()) return;
    constexpr float kFadeSeconds = 4, kRemainingColor = 0.4f;
    PostProcSetIntensity(kFadeSeconds);
    PostProcSetTint(0xFF000000, {0, kRemainingColor});
}

void TellCameraOwnEffects() {
    GmCamForgetSkills();
    for (uint32_t cursor = 0; const auto* effect = ChCliBuffTargetEnumNext(ChCliGetOwnAgentId(), cursor);)
        GmCamOnSkillStarted(effect->skill, effect->buff);
}

void Prepare() {
    s_world = {};
    if (!FrameRenderCacheIsActive()) AvHideAgents();  // the player has hidden the interface, so names are hidden, too

    const bool hasOverview = !IsPlaying() && PrefGetFlag(kPrefObserveOverview);
    GmCamReset();
    GmCamSetModeRequest(kGmCamObserving, !IsPlaying());
    GmCamSetModeRequest(kGmCamOverview, hasOverview);
    GmCamSetModeRequest(kGmCamInTown, MsCliGetInstanceType() == kInstanceTown);
    if (const uint32_t marker = AvGetFollowedMarker())
        GmCamFollowMarker(marker);
    else
        GmCamFollowAgent(AvGetControlledAgent());
    if (GmViewIsOwnDead()) ShowDeathView();
    TellCameraOwnEffects();
    s_world.camera = GmCamGetCurrentView();
    if (!IsPlaying() && !hasOverview) ChCliObserveFromAbove(0);  // watches from among the players

    GmWalkSetPlayer(IsPlaying() ? MsCliGetPlayerNumber() : 0);
    for (uint32_t flag : {kPrefShowSkillsInFloaters, kPrefMouseInvertVertical, kPrefWalkDoubleTap})
        OnPreference({flag, PrefGetFlag(flag)});

    const uint32_t map = MsCliGetMapId();
    // These labels also name the guild that owns or holds the place.
    s_world.labelAwaitsGuild =
        MsCliGetMapType() == kMapTypeGuildHall || (map < kConstMaps && ConstMissionGet(map).allianceTownNumber);
}

void End() {
    // Whenever a player leaves a map, dead or alive.
    if (IsPlaying()) SndPlay(FileIdToName(kRevivalSound), kSndChannelWorld | kSndNoHandle);
    GmWalkReset();
    GmCamReset();
    HostScreenKeepOn(false);
    if (PostProcIsInitialized()) PostProcReleaseIntensity(kAtOnce);
    s_world = {};
}

void ShowMapName() {
    if (!s_world.labelAwaitsCinematic && !s_world.labelAwaitsGuild) GmLabelCreateMapName(GmViewFrame(), kGmLabel);
}

void OnGuildKnown() {
    if (std::exchange(s_world.labelAwaitsGuild, false)) ShowMapName();
}

void ShowWorld() {
    if (std::exchange(s_world.isWorldHidden, false)) FrameInvalidateLayout(GmViewFrame());
}

void OnCinematicBegan() {
    ShowWorld();
    GmCamSetModeRequest(kGmCamCinematic, true);
    GmWalkUpdateNow();
    GmViewHideHud(kGmHiddenByCinematic, true);
    AvHideAgents();
    GmLabelFadeAll();
}

void OnCinematicEnded() {
    ShowWorld();
    if (GmCamGetModeRequest(kGmCamCinematic)) AvShowAgents();  // if the cinematic never began, the agents aren't hidden
    GmCamSetModeRequest(kGmCamCinematic, false);
    GmCamShake(0, 0);
    if (GmCamGetModeRequest(kGmCamDead)) ShowDeathView();  // again: cinematics have screen effects of their own
    GmViewHideHud(kGmHiddenByCinematic, false);
    if (std::exchange(s_world.labelAwaitsCinematic, false)) ShowMapName();
}

void OnDeath() {
    if (IsPlaying()) UiPlaySound(FileIdToName(kDeathSound));
    ShowDeathView();
}

// Called when the agent that the camera follows is revived. This may be a friend, while the player's character is dead.
void OnRevival() {
    if (GmViewIsOwnDead()) return;
    GmCamSetModeRequest(kGmCamDead, false);
    GmWalkClear();
    if (!IsPlaying()) return;
    UiPlaySound(FileIdToName(kRevivalSound));
    if (PostProcIsInitialized()) PostProcReleaseIntensity(kEffectFadeSeconds);
}

// Checks whether the player's character died or was revived while the camera followed another agent.
void OnControlledAgent(AgentId agent) {
    GmCamFollowAgent(agent);
    if (agent != ChCliGetOwnAgentId() || !AvAgentIsValid(agent)) return;
    if (GmViewIsOwnDead())
        ShowDeathView();
    else if (GmCamGetModeRequest(kGmCamDead))
        OnRevival();
}

// Notices a revival while the camera follows a friend: kAvControlledAgentRevived doesn't report that.
void OnStatus(const AvStatusChange& change) {
    if (change.agent == ChCliGetOwnAgentId() && GmCamGetModeRequest(kGmCamDead)) OnRevival();
}

void ShakeFrom(const ChCliShake& shake, const Vec3& way) {
    constexpr float kLossPerUnit = 0.0032f;
    const float strength = shake.strength - Vec3Length(way) * kLossPerUnit;
    if (strength > 0) GmCamShake(strength, shake.seconds);
}

void OnShakeNearAgent(const ChCliShakeNearAgent& shake) {
    if (const AgentId watched = AvGetControlledAgent(); watched && AvAgentIsValid(shake.agent))
        ShakeFrom(shake, AvGetAgentPosition(shake.agent) - AvGetAgentPosition(watched));
}

void OnShakeNearPlace(const ChCliShakeNearPlace& shake) {
    if (!AvGetControlledAgent()) return;
    const Vec3 here = AvGetAgentPosition(AvGetControlledAgent());
    ShakeFrom(shake, {shake.place.x - here.x, shake.place.y - here.y, 0});
}

void Cancel(GmKey) {
    ChCliCancelAction();
    ChCliSendOwnLocation();  // also stops the character
    GmWalkUpdateNow();
}

}  // namespace

void GmViewLoadCameraMatrices() {
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, s_world.camera.eye, s_world.camera.lookAt, kModelUp);
    FrameSetFieldOfView(GmViewFrame(), s_world.camera.fov, kFarPlane);
}

void GmViewBeginInCinematic() {
    s_world.isWorldHidden = s_world.labelAwaitsCinematic = true;
    GmViewHideHud(kGmHiddenByCinematic, true);
}

void GmViewPrepareWorld(float seconds) {
    const auto& [eye, target, fov] = s_world.camera;
    std::vector<HGrModel>& models = s_world.models;
    models.clear();
    s_world.overlay.clear();
    if (GmViewGetSize() == Vec2{}) return;

    GmViewLoadCameraMatrices();
    ModelAdvanceTime(seconds);
    const Vec3 direction = MapUpdate(eye, target, seconds, kModelUp);
    ModelViewChanged(eye, direction);

    MapSetEnvLightPass(MapLightPass::kFigures);
    const AvFigureModelRange figures = AvDraw(models, seconds);
    GrModelResetLightZone(models);
    MapSetEnvLightPass(MapLightPass::kDefault);
    GmViewHover();  // here, because it needs the camera's matrices

    const bool mirrorsFigures = MsCliGetInstanceType() == kInstanceField && MsCliGetMapFlags() & kMapMirrorsFigures;
    const size_t mirrored = mirrorsFigures ? figures.count : 0;
    ModelPushView();
    MapDrawPass(std::span(models).subspan(figures.first, mirrored), seconds);  // the water's reflection
    ModelPopView();
    s_world.background = MapDraw(models, &s_world.overlay, seconds);
    GrDeviceFlush(nullptr);
}

void GmViewRenderWorld() {
    // A cinematic hides the world map, so the world is visible again.
    if (s_world.isWorldHidden || (GmViewIsCoveredByWorldMap() && GmViewChildShown(kGmWorldMap))) return;
    PostProcManagerRender(s_world.models, s_world.overlay, s_world.background.has_value(),
                          s_world.background.value_or(0));
}

void GmViewSetScreenEffect(uint32_t preset, float strength) {
    static constexpr struct {
        float blur, growth;
        Vec3 distortion;
        float tint;
        GrArgb color;
    } kPresets[kGmScreenEffectCount] = {
        {.blur = 0.6f, .growth = 1.01f, .distortion = {0.015f, 3.4f, 2}, .tint = 0.75f, .color = 0xFFFF5C00},
        {.blur = 0.8f, .growth = 1.02f, .distortion = {0.04f, 0.75757f, 1}, .tint = 0, .color = 0xFFFFFFFF},
        {.blur = 0.6f, .growth = 1.01f, .distortion = {0.01f, 2.5757f, 0.5f}, .tint = 1, .color = 0xFF009543},
        {.blur = 0.6f, .growth = 1.01f, .distortion = {0.01f, 1.7575f, 0.5f}, .tint = 1, .color = 0xFFFC7878},
        {.blur = 0.8f, .growth = 1.02f, .distortion = {0.04f, 1.2f, 2}, .tint = 1, .color = 0xFFF8F01C},
        {.blur = 0.9f, .growth = 1.04f, .distortion = {0.04f, 0.75757f, 1}, .tint = 0, .color = 0xFFFFFFFF},
        {.blur = 0.7f, .growth = 1.04f, .distortion = {0.02f, 1.6f, 1}, .tint = 0.75f, .color = 0xFFED5F12},
        {.blur = 0.6f, .growth = 1.01f, .distortion = {0.01f, 0.75757f, 0.5f}, .tint = 1, .color = 0xFF009543},
        {.blur = 0.6f, .growth = 1.01f, .distortion = {0.01f, 0.75757f, 0.5f}, .tint = 1, .color = 0xFFFC7878},
    };
    if (!PostProcIsInitialized()) return;
    if (!strength || preset >= kGmScreenEffectCount) return PostProcReleaseIntensity(kEffectFadeSeconds);
    const auto& look = kPresets[preset];
    if (preset != 0) strength *= strength;  // only preset 0 grows evenly; the others begin gently
    PostProcSetMotionBlur({strength * look.blur, std::lerp(1.0f, look.growth, strength)});
    PostProcSetTint(look.color, {strength * look.tint, 1});
    PostProcSetDistortion({strength * look.distortion.x, look.distortion.y, look.distortion.z});
    PostProcSetIntensity(kEffectFadeSeconds);
}

extern const GmTopic kGmWorldTopic = {
    .commands =
        {
            {kCmdCancel, kGmPlaying, Cancel},
            {kCmdLookBack, kGmAlways, [](GmKey) { GmCamSetReverseView(true); }, [] { GmCamSetReverseView(false); }},
            {kCmdFreeLook, kGmAlways, [](GmKey) { GmCamSetFreeLook(true); }, [] { GmCamSetFreeLook(false); }},
            {kCmdZoomIn, kGmAlways, [](GmKey) { GmCamZoom(1); }},
            {kCmdZoomOut, kGmAlways, [](GmKey) { GmCamZoom(-1); }},
        },
    .notices =
        {
            GmOn(kPrefFlagChanged, OnPreference),
            GmOn(kMsPermissionsChanged, GmViewRegisterKeys),  // may add or remove the developers' keys
            GmOn(kChCliOwnCharacterSet,
                 [](PlayerNumber player) {
                     GmWalkSetPlayer(IsPlaying() ? player : 0);
                     TellCameraOwnEffects();
                 }),
            GmOn(kGmWalkTo, GmWalkToLocation),

            GmOn(kAvControlledAgentChanged, OnControlledAgent),
            GmOn(kAvMapMarkerFollowed, [](const AvCameraMarker& followed) { GmCamFollowMarker(followed.marker); }),
            GmOn(kAvCharacterRemoved, GmCamForgetAgent),
            GmOn(kAvControlledAgentDied, OnDeath),
            GmOn(kAvControlledAgentRevived, OnRevival),
            GmOn(kAvStatusChanged, OnStatus),
            GmOn(kChCliSufferedBuffAdded,
                 [](const ChCliBuffAdded<BuffTargetEntry>& added) {
                     if (added.agent == ChCliGetOwnAgentId()) GmCamOnSkillStarted(added.entry.skill, added.entry.buff);
                 }),
            GmOn(kChCliSufferedBuffRemoved, GmCamOnSkillEnded),

            GmOn(kChCliScreenTint,
                 [](const ChCliScreenTint& tint) { GmViewSetScreenEffect(tint.preset, tint.strength); }),
            GmOn(kChCliShake, [](const ChCliShake& shake) { GmCamShake(shake.strength, shake.seconds); }),
            GmOn(kChCliShakeNearAgent, OnShakeNearAgent),
            GmOn(kChCliShakeNearPlace, OnShakeNearPlace),
            GmOn(kCinematicShakeSmooth,
                 [](const CinematicShakeSmooth& shake) {
                     GmCamShakeSmooth(shake.strength, shake.period, shake.seconds);
                 }),

            GmOn(kCinematicBegan, OnCinematicBegan),
            GmOn(kCinematicEnded, OnCinematicEnded),
            GmOn(kCinematicQueryGameCamera,
                 [](CinematicView& view) {
                     const GmCamView now = GmCamGetCurrentView();
                     view = {now.eye, now.lookAt, now.fov};
                 }),

            GmOn(kMsBanner, [](const MsBanner& banner) { GmLabelCreate(GmViewFrame(), kGmLabel, banner); }),
            GmOn(kGuildJoined, OnGuildKnown),
            GmOn(kGuildLeft, OnGuildKnown),  // the client now knows that the player has no guild
        },
    .prepare = Prepare,
    .begin = ShowMapName,
    .update = Update,
    .end = End,
};
