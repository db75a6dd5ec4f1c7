// The mouse in the world: what the pointer is over, and what the buttons do there.
#include "Base/rtl/Assign.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Archive/File.h"
#include "Ui/Game/Camera/GmWalk.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/GmViewParts.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"

namespace {

constexpr uint32_t kNoCursor = 0, kHandCursor = 9075, kSwordCursor = 9077;
constexpr uint32_t kFramesPerPick = 4;

struct Pointer {
    std::optional<Vec2> place;
    bool isOverWorld = false;
    bool hasMoved = false;  // whether the pointer has moved since the target last changed
    bool carriesItem = false;
    bool isHighlightForced = false;
    AgentId hovered = 0;
    uint32_t cursor = kNoCursor;
    uint32_t frames = 0;
};
Pointer s_pointer;

bool IsPlaying() { return GmViewGetPlayerRole() == kGmPlaying; }
bool TakesInput() { return !GmViewIsCoveredByWorldMap() && !CiCliIsRunning(); }

AgentId Pick(uint32_t mask) {
    return AvPickAgent(mask | (IsPlaying() ? uint32_t(kAvNotControlled) : 0), *s_pointer.place);
}
AgentId PickAnything() { return Pick(kAvCharacters | kAvGadgets | kAvItems | kAvNoDeadHostiles | kAvDeadLast); }

void SetCursor(uint32_t file) {
    if (!Assign(s_pointer.cursor, file)) return;
    if (file == kNoCursor)
        FrameClearCursor(GmViewFrame());
    else
        FrameSetCursorImage(GmViewFrame(), FileIdToName(file), {});
}

void Click(const FrameMouseMsg& mouse) {
    constexpr uint32_t kAllModifiers = kEvtAlt | kEvtCtrl | kEvtShift;
    constexpr uint32_t kMapWithoutWalking = 467;
    if (!s_pointer.place) return;
    GmViewCloseNpcWindows();
    FrameSetFocus(0);  // the player stops typing
    GmViewLoadCameraMatrices();

    if ((mouse.modifiers & kAllModifiers) == kAllModifiers && MsCliAllowsFreeCamera()) {
        if (const AgentId agent = AvPickAgent(kAvCharacters, *s_pointer.place); AvAgentIsValid(agent))
            GmCamFollowAgent(agent);
    } else if (const AgentId agent = PickAnything(); AvAgentIsValid(agent)) {
        FrameBroadcast(kGmSelectAgent,
                       {mouse.isDoubleClick ? kGmClickByMouse | kGmClickIsDouble : kGmClickByMouse, agent});
    } else if (IsPlaying() && !GmViewIsSelectKeyHeld() && PrefGetFlag(kPrefMouseWalks) &&
               MsCliGetMapId() != kMapWithoutWalking) {
        GmCamResetOrderTimer();
        GmWalkOnWorldClick(*s_pointer.place);
    }
}

void OnTargetChanged(const AvTargetChange& change) {
    if (!change.hasTargetChanged) return;
    s_pointer.hasMoved = false;
    AvSelectSetHighlight(change.target);
}

void OnHighlightForced(AgentId agent) {
    s_pointer.isHighlightForced = agent != 0;
    if (agent) AvSelectSetHighlight(agent);
}

uint32_t AcceptGift(const FrameDragMsg& drag) {
    constexpr uint32_t kGadgetTakesItems = 4;
    s_pointer.place = Vec2{drag.x, drag.y};  // for GmViewHover, because the view gets no mouse moves during a drag
    s_pointer.isOverWorld = s_pointer.carriesItem = true;
    const AgentId agent = s_pointer.hovered;
    const bool takesIt = AvAgentIsValid(agent) && AvGetAgentKind(agent) == kAvKindGadget &&
                         AvGadgetGetTypeFlags(agent) & kGadgetTakesItems;
    return takesIt ? kGmDropGive : kGmDropRefused;
}

void Give(const FrameDragMsg& drag) {
    if (const uint32_t item = GmDragGetItem(drag)) ChCliGiveItem(s_pointer.hovered, item);
}

}  // namespace

void GmViewOnMouseDown(const FrameMouseMsg& mouse) {
    if (!TakesInput()) return;
    const uint32_t others = mouse.heldButtons & ~(1u << mouse.button);
    const bool isLookingAround = others & (kEvtMiddleHeld | kEvtRightHeld);
    if (mouse.button == kEvtLeftButton && !others) {
        Click(mouse);
    } else if (mouse.button == kEvtLeftButton) {
        GmViewCloseNpcWindows();
        if (IsPlaying()) GmWalkArmMouse();  // with two buttons, the character walks
    } else if (!isLookingAround) {
        GmCamSetModeRequest(kGmCamMouseLook, true);
        EvtOsCaptureMouse(mouse.button);
    }
    if (IsPlaying()) GmWalkSetMouseButtons(mouse.heldButtons, true);
}

void GmViewOnMouseUp(const FrameMouseMsg& mouse) {
    if (mouse.button == kEvtLeftButton)
        GmWalkReleaseMouse();
    else
        GmCamSetModeRequest(kGmCamMouseLook, false);
    GmWalkSetMouseButtons(mouse.heldButtons, false);  // has no effect for observers
}

void GmViewOnMouseMove(const FrameMouseMsg& mouse) {
    const Vec2 place = {mouse.x, mouse.y};
    if (Assign(s_pointer.place, place)) s_pointer.hasMoved = true;
    s_pointer.isOverWorld = mouse.isInside;
    s_pointer.carriesItem = false;
    GmWalkOnMouseMove(place);
}

void GmViewOnMouseWheel(const FrameMouseMsg& mouse) {
    constexpr int32_t kNotch = 120;
    if (TakesInput()) GmCamZoom(mouse.WheelTurn() / kNotch);
}

void GmViewHover() {
    if (s_pointer.frames++ % kFramesPerPick) return;
    if (CiCliIsRunning()) return SetCursor(kNoCursor);

    const bool isOverWorld = s_pointer.isOverWorld && (s_pointer.carriesItem || FrameGetMouseOver() == GmViewFrame());
    const AgentId agent = !isOverWorld ? 0 : s_pointer.carriesItem ? Pick(kAvGadgets) : PickAnything();
    s_pointer.hovered = agent;
    const bool isPressing =
        EvtOsIsButtonDown(kEvtLeftButton) || EvtOsIsButtonDown(kEvtMiddleButton) || EvtOsIsButtonDown(kEvtRightButton);
    if (s_pointer.hasMoved && !s_pointer.isHighlightForced && !isPressing) AvSelectSetHighlight(agent);
    SetCursor(!agent ? kNoCursor : AvGetAllegiance(agent) == kAllegianceHostile ? kSwordCursor : kHandCursor);
}

std::optional<Vec2> GmViewGetLastPointer() { return s_pointer.place; }

extern const GmTopic kGmMouseTopic = {
    .drops = {{kGmDragQuestItem, AcceptGift, Give}},
    .notices = {GmOn(kAvTargetChanged, OnTargetChanged), GmOn(kGmForceHighlight, OnHighlightForced)},
    .prepare = [] { s_pointer = {}; },
};
