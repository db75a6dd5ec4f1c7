// Shows the activation of a skill: its picture, and a bar that fills.
#include <cmath>

#include "Engine/Archive/File.h"
#include "Ui/Controls/Skill/GmCtlSkCard.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiCtlProgress.h"

namespace {

enum Child { kImage, kFinishGlow, kInterruptFlash, kInterruptGlow, kBar };

struct GlowDesc {
    Child id;
    int32_t sortKey;
    uint32_t file;
    float secondsIn, peak, secondsOut;
};
constexpr GlowDesc kGlows[] = {{kFinishGlow, 4, 155927, 0.2f, 0.8f, 1.1f},
                               {kInterruptFlash, 3, 155929, 0.2f, 1.0f, 0.7f},
                               {kInterruptGlow, 2, 155931, 1.3f, 0.7f, 2.5f}};

class Glow : public UiWindow {
    void OnCreate(UserWord desc) override {
        m_desc = reinterpret_cast<const GlowDesc*>(desc);
        FrameIgnoreMouse(Frame());
        FrameSetSortKey(Frame(), m_desc->sortKey);
        FrameFade(Frame(), kFrFadeFromStart, 0, m_desc->peak, m_desc->secondsIn);
        FrameSetTimer(Frame(), 0, m_desc->secondsIn);
    }
    void OnTimer(const FrTimer&) override { FrameFade(Frame(), kFrFadeDestroys, m_desc->peak, 0, m_desc->secondsOut); }
    void OnPaint(const FrPaint& paint) override {
        const FileName name = FileIdToName(m_desc->file);
        if (paint.Wants(kFrLayerImage))
            FrameContentAddNinePatchEx(Frame(), paint.outer, {name, {16, 16}}, {8, 4, 8, 4}, kFrLayerImage);
    }

    const GlowDesc* m_desc = nullptr;
};

class Progress : public UiWindow {
    void OnCreate(UserWord) override {
        if (!FrameGetStyle(Frame(), kSkProgressHasNoImage))
            FrameSetSortKey(FrameCreate(Frame(), kFrArrangedByParent, kImage, GmCtlSkImageProc), 1);
        const HFrame bar = FrameCreate(Frame(), kFrArrangedByParent, kBar, UiCtlProgressBarProc);
        FrameIgnoreMouse(bar);
        UiProgressBarSetStyle(bar, UiBarStyle::kWarmingUp);
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        const HFrame bar = Get(kBar);
        switch (code) {
            case SkProgressMsgFinishFull:
                CtlProgressSetMaximum(bar, 1);
                CtlProgressSetValue(bar, 1);
                [[fallthrough]];
            case SkProgressMsgFinish:
                AddGlow(kFinishGlow);
                UiProgressBarSetStyle(bar, UiBarStyle::kDone);
                UiProgressBarFlashDone(bar);
                break;
            case SkProgressMsgInterrupt:
                CtlProgressSetSpeed(bar, 0);
                AddGlow(kInterruptFlash);
                AddGlow(kInterruptGlow);
                UiProgressBarSetStyle(bar, UiBarStyle::kFailed);
                UiProgressBarFlashFailed(bar);
                break;
            case SkProgressMsgGetSkill: SkProgressMsgGetSkill.Answer(result) = m_skill; break;
            case SkProgressMsgSetSkill: SetSkill(SkProgressMsgSetSkill.Read(data)); break;
            case SkProgressMsgStart: Start(SkProgressMsgStart.Read(data)); break;
            default: return false;
        }
        return true;
    }

    void SetSkill(uint32_t skill) {
        if (!Assign(m_skill, skill)) return;
        CtlProgressSetText(Get(kBar), GmSkGetName(skill));
        if (!Get(kImage)) return;
        SkImageMsgSetSkill(Get(kImage), skill);
        GmTipSkillSet(Get(kImage), skill);
    }
    void Start(float seconds) const {
        constexpr double kPerSecond = 1000;
        constexpr double kLongestSeconds = 4'294'967;  // more steps wouldn't fit into 32 bits
        const double sane = std::isfinite(seconds) ? std::clamp<double>(seconds, 0, kLongestSeconds) : 0;
        const HFrame bar = Get(kBar);
        CtlProgressSetMaximum(bar, std::max(1u, uint32_t(std::ceil(sane * kPerSecond))));
        CtlProgressSetValue(bar, 0);
        CtlProgressSetSpeed(bar, kPerSecond);
        UiProgressBarSetStyle(bar, UiBarStyle::kWarmingUp);
    }
    void AddGlow(Child id) const {
        if (!Get(kImage)) return;
        DestroyChild(id);
        const GlowDesc* desc = std::ranges::find(kGlows, id, &GlowDesc::id);
        FrameCreate(Frame(), kFrArrangedByParent, id, UiWindowProc<Glow>, UserWord(desc));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kFrNotifyMouse) FrameNotifyParent(Frame(), kSkProgressClicked, notify.data);
        if (notify.childId == kBar && notify.code == kCtlProgressDone) FrameNotifyParent(Frame(), kSkProgressDone);
    }
    void OnLayout(const FrPlaced& placed) override {
        if (Assign(m_isLow, UiGetMiddleInScreenFractions(Frame(), placed).y < 0.5f)) FrameInvalidateLayout(Frame());
    }

    // If there is no room beside the picture, the bar is above or below it, towards the middle of the screen. There it
    // can be outside the frame. A bar without a picture needs a wide frame.
    void OnArrange(const FrArrange& arrange) override {
        constexpr float kLeastWidth = 1.2f;  // for a bar beside the picture; in heights of the frame
        const float width = arrange.width, height = arrange.height;
        const float side = Get(kImage) ? std::min(width, height) : 0, barHeight = FrameMeasure(Get(kBar), {}).y;
        const float pictureBottom = height - side;
        const bool isBeside = width >= kLeastWidth * height;
        Vec2 place, size;
        if (isBeside) {
            size = {width - side, std::min(barHeight, height)};
            place = {side, (height - size.y) / 2};
        } else {
            size = {side, barHeight};
            place = {0, m_isLow ? height : pictureBottom - barHeight};
        }
        FrameSetRect(Get(kBar), place, size);
        if (!Get(kImage)) return;
        for (const Child child : {kImage, kFinishGlow, kInterruptFlash, kInterruptGlow})
            if (Get(child)) FrameSetRect(Get(child), {0, pictureBottom}, {side, side});
        // The tooltip is above or below the bar, towards the middle of the screen.
        Vec2 fromPicture = {place.x, place.y - pictureBottom};  // from the picture's corner to the tooltip's
        if (m_isLow) fromPicture.y += size.y;
        FrameSetTooltipPlacement(Get(kImage), kFrTipBottom | kFrTipLeft,
                                 kFrTipLeft | (m_isLow ? kFrTipBottom : kFrTipTop), fromPicture);
    }

    uint32_t m_skill = 0;
    bool m_isLow = false;  // in the lower half of the screen
};

}  // namespace

UserWord GmCtlSkProgressProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Progress>(msg, data, result);
}
