// GmTargetProc (GmAgentWindows.h): the target, and its health.
#include "Client/Char/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstChar.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmAgentStatus.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

UiImages s_cross(31112, {16, 16}, {64, 16}, 3);
enum CrossImage : uint32_t { kUsual, kHovered, kPressed };

UserWord ClearButtonProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_cross);
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlBtnProc); break;
        case kFrQueryInsets: return 0;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = {16, 16}; return 0;
        case kFrPaint:
            if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace)) {
                const CrossImage image = CtlBtnIsPressed(msg.frame)    ? kPressed
                                         : FrameIsMouseOver(msg.frame) ? kHovered
                                                                       : kUsual;
                s_cross.Draw(msg.frame, paint->Client(), image, kFrLayerFace);
            }
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

// Outside towns, the colour behind the target shows which side the target is on. Where kMapMirrorsFigures is set, only
// hostile targets have a colour: the flag has two effects, which have nothing to do with each other.
GrArgb GetTint(AgentId target) {
    if (MsCliGetInstanceType() == kInstanceTown || AvGetAgentKind(target) != kAvKindCharacter) return 0;
    if (MsCliGetMapFlags() & kMapMirrorsFigures && AvGetAllegiance(target) != kAllegianceHostile) return 0;
    if (!AgAgentExists(target) || ConstCharIsNonTag(AgGetAgentAllegiance(target))) return 0;
    constexpr GrArgb kHalfOpaque = 0x80000000;
    return (AvGetAgentColor(target) & 0xFFFFFF) | kHalfOpaque;
}

class Target : public GmWindow {
    enum Child : int32_t { kStatus, kBacking, kClear };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        FrameCreate(Frame(), kFrHidden | kFrArrangedByParent | kGmStatusHasHealth, kStatus, GmAgentStatusProc);
        FrameSetSortKey(FrameCreate(Frame(), kFrFillsParent, kBacking, UiCtlTipProc), -1);
        FrameSetSortKey(FrameCreate(Frame(), kFrArrangedByParent, kClear, ClearButtonProc), 1);
        Listen(kAvTargetChanged, &Target::Update);
        Update();
    }
    void Update() {
        const AgentId target = AvSelectGetTarget();
        const bool isShown = AvSelectGetExplicitTarget() != 0;  // not for a target that the game has chosen
        GmAgentStatusSetAgent(Get(kStatus), target);
        if (isShown) {
            // A blink shows that the target has changed.
            if (FrameIsVisible(Get(kStatus))) FrameFade(Get(kStatus), kFrFadeFromStart, 0.6f, 1, 0.25f);
            UiCtlSetBodyColor(Get(kBacking), GetTint(target));
        }
        for (HFrame part : UiGetChildren(Frame())) FrameShow(part, isShown);
        FrameInvalidateLayout(Frame());
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kClear && notify.code == kCtlBtnActivated) AvSelectSetTarget(0);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {0, 1, 0, 2}; }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Gap(kMarginsLeft | kMarginsRight, 7);
        stack.Gap(kMarginsTop | kMarginsBottom, 9);
        stack.Place(Get(kClear), kUiFromRight);
        stack.Place(Get(kStatus), kMarginsFill);
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {measure.width, std::min(measure.height, 0.2f * measure.width)};
    }
};

}  // namespace

UserWord GmTargetProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Target>(msg, data, result); }
