// The developers' keys: Ctrl + Shift + a key, if the server allows them.
#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Client/Char/ChCli.h"
#include "Client/Chat/Chat.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstSkill.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapDebug.h"
#include "Engine/Model/Model.h"
#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/GmViewParts.h"
#include "Ui/Options/DlgDev.h"
#include "View/Agent/AvApi.h"

namespace {

constexpr uint32_t kKeyFlags = kFrKeyFirst | kFrKeyCtrl | kFrKeyShift;
constexpr uint32_t kConciseKey = 'D';

struct Switches {
    bool echoesSkills = false, examines = false, isConciseFlipped = false;
    bool suppressesImpostors = false, freezesTerrain = false;
    uint32_t location = 0;
    uint32_t screenEffect = kGmScreenEffectCount;  // this value: no effect
};
Switches s_switches;

bool IsDeveloper() { return MsCliAllowsDeveloper(); }
bool Flip(bool& value) { return value = !value; }
constexpr uint32_t F(uint32_t n) { return kKeyF1 + n - 1; }

void SendCommand(const char16_t* command) {
    constexpr AgentId kNoTarget = 0;
    CommCliSendText(command, kNoTarget);
}

void StepLocation(bool isForward) {
    const uint32_t count = MapGetMissionPointCount(kGmWalkMapList);
    if (!count) return;
    const uint32_t step = isForward ? 1 : count - 1;  // `count - 1` steps forward are one step back
    s_switches.location = (s_switches.location + step) % count;
    GmWalkToMapLocation(s_switches.location);
}

void NameProp() {
    const std::optional<Vec2> pointer = GmViewGetLastPointer();
    if (!pointer) return;
    const Vec3 start = GrTransUnprojectPoint(GrDepth::kNear, pointer->x, pointer->y);
    const Vec3 direction = MathVec3Normalize(GrTransUnprojectPoint(GrDepth::kFar, pointer->x, pointer->y) - start);
    float distance = 25'000;  // how far to look; each hit reduces it
    MapIntersectTerrain(start, direction, distance);
    const std::optional<uint32_t> prop = MapIntersectProps(start, direction, distance);
    if (!prop) return LogPrintf(kLogNotice, "No prop intersection found");
    const std::u16string name = MapGetPropModelName(*prop);
    if (const uint32_t file = FileNameGetId(name.c_str()))
        LogPrintf(kLogNotice, "Intersection with prop file 0x%x found", file);
    else
        LogPrintfW(kLogNotice, u"Intersection with prop file \"%s\" found", name.c_str());
}

void SetConciseFlipped(bool isFlipped) {
    if (!Assign(s_switches.isConciseFlipped, isFlipped)) return;
    LogPrintf(kLogNotice, isFlipped ? "Engaging quick-toggle of concise skill descriptions."
                                    : "Disengaging quick-toggle of concise skill descriptions.");
    PrefSetFlag(kPrefConciseText, !PrefGetFlag(kPrefConciseText));
}

void ToggleFreeCamera() {
    GmCamSetModeRequest(kGmCamFree, !GmCamGetModeRequest(kGmCamFree));
    GmViewRegisterKeys();
}

void ToggleVisibility() {
    MapSetPref(MapPref::kShowVisibility, !MapGetPref(MapPref::kShowVisibility));
    MapToggleOcclusionPlanes();
}

void NextScreenEffect() {
    s_switches.screenEffect = (s_switches.screenEffect + 1) % (kGmScreenEffectCount + 1);
    constexpr float kFullStrength = 1;
    GmViewSetScreenEffect(s_switches.screenEffect, kFullStrength);
}

void GoToPointer() {
    if (const std::optional<Vec2> pointer = GmViewGetLastPointer()) GmWalkToCursorDirect(*pointer);
}

void ToggleSoundTool() {
    if (GmViewGet(kGmDevSound)) return GmViewDestroy(kGmDevSound);
    FrameHandlerPush(GmViewAddChild(kGmDevSound, DlgDevSoundProc), UiCtlDlgProc, kGmFixed);
}

void ToggleTextTool() {
    if (GmViewGet(kGmDevText)) return GmViewDestroy(kGmDevText);
    GmViewAddChild(kGmDevText, DlgDevTextProc, 0, 0, u"DevText");
    GmViewPlaceChildren(u"GmView-Dialog");
}

void ToggleOverdrawView() {
    constexpr uint32_t kNoDebugView = 0, kOverdraw = 2;  // the more parts overlap, the brighter
    GrDeviceSetDebugView(nullptr, GrDeviceGetDebugView(nullptr) ? kNoDebugView : kOverdraw);
}

// The texts with "/." are commands that the server carries out.
const struct {
    uint32_t key;
    void (*run)();
} kKeys[] = {
    {kKeyPageDown, [] { StepLocation(false); }},
    {kKeyPageUp, [] { StepLocation(true); }},
    {F(2), MapToggleTerrainChunkOutlines},
    {F(3), [] { ModelSuppressImpostors(Flip(s_switches.suppressesImpostors)); }},
    {F(4), MapCyclePropsDebugMode},
    {F(5), ToggleSoundTool},
    {F(6), ToggleTextTool},
    {F(7), NextScreenEffect},
    {F(8), MapToggleVisData},
    {F(9), ToggleOverdrawView},
    {F(10), [] { SendCommand(u"/.write"); }},
    {F(11), NameProp},
    {'A', AvLogSaved},
    {kConciseKey, [] { SetConciseFlipped(true); }},
    {'F', ToggleFreeCamera},
    {'K', [] { MapSetTerrainUpdateFlag(!Flip(s_switches.freezesTerrain)); }},
    {'L', [] { Flip(s_switches.echoesSkills); }},
    {'O', MapTogglePathOverlay},
    {'P', [] { MapTogglePathDebugModel(0x60FF0000); }},
    {'T', GoToPointer},
    {'V', ToggleVisibility},
    {'Z', [] { SendCommand(u"/.hotkey 1 4"); }},
};

void Echo(AgentId agent, const char16_t* verb, uint32_t skill) {
    constexpr auto kChannel = ChatChannel(5);  // only used here, for its colour
    if (!s_switches.echoesSkills || !IsDeveloper() || skill >= kConstSkills) return;
    const CodedString name = ChCliAgentGetNameText(agent);
    const CodedString start = TextConcat(name && *name ? name : TextEncodeId(kTextUnknown), TextEncodePlain(verb));
    FrameBroadcast(kChatLine, {kChannel, TextAppendId(start, ConstSkillGet(skill).name)});
}

void ExamineTarget() {
    if (!IsDeveloper() || !AvSelectGetTarget()) return;
    char16_t line[32];
    StrPrintfW(line, std::size(line), u"/.examine %u", AvSelectGetTarget());
    SendCommand(line);
}

void ToggleExamine() {
    if (!IsDeveloper()) return;
    CommCliShowCodedText(
        kChatSystem, TextEncodePlain(Flip(s_switches.examines) ? u"Examine mode enabled." : u"Examine mode disabled."));
}

void ResetUnlessDeveloper() {
    if (IsDeveloper()) return;
    s_switches.examines = false;
    if (GmCamGetModeRequest(kGmCamFree)) ToggleFreeCamera();
}

void End() {
    SetConciseFlipped(false);
    if (s_switches.suppressesImpostors) ModelSuppressImpostors(false);  // the other switches go with the map
    s_switches = {};
}

}  // namespace

void GmViewRegisterDeveloperKeys() {
    if (!IsDeveloper()) return;
    for (const auto& row : kKeys) FrameKeyRegister(GmViewFrame(), row.key, kKeyFlags);
}

bool GmViewOnDeveloperKey(const FrameKeyMsg& key) {
    if (!IsDeveloper() || key.modifiers != (kEvtCtrl | kEvtShift)) return false;
    for (const auto& row : kKeys) {
        if (row.key != key.code) continue;
        GmViewLoadCameraMatrices();  // some commands look for what is under the pointer
        row.run();
        return true;
    }
    return false;
}

void GmViewOnDeveloperKeyUp(const FrameKeyMsg& key) {
    if (key.code == kConciseKey) SetConciseFlipped(false);
}

extern const GmTopic kGmDeveloperTopic = {
    .notices =
        {
            GmOn(kMsPermissionsChanged, ResetUnlessDeveloper),
            GmOn(kGmExamineTarget, ExamineTarget),
            GmOn(kGmToggleExamine, ToggleExamine),
            GmOn(kAvTargetChanged,
                 [] {
                     if (s_switches.examines) ExamineTarget();
                 }),
            GmOn(kAvSkillFinished, [](const AvSkillUse& use) { Echo(use.agent, u" executed ", use.skill); }),
            GmOn(kChCliInstantSkillUsed, [](const ChCliAgentValue& use) { Echo(use.agent, u" used ", use.value); }),
            GmOn(kAvSkillInterrupted,
                 [](const AvSkillUse& use) { Echo(use.agent, u" was interrupted while using ", use.skill); }),
            GmOn(kAvSkillStarted, [](const AvSkillStart& use) { Echo(use.agent, u" is warming up ", use.skill); }),
        },
    .end = End,
};
