// The progress bars of the mission, and of the player's level.
#include <cmath>

#include "Base/rtl/RtlMath.h"
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/CharData.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlText.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Game/Hud/GmHudPlace.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiCtlProgress.h"
#include "Ui/Widgets/UiTip.h"
#include "View/Agent/AvApi.h"

namespace {

// One of the mission's bars, with its name. The frame's id is the bar's index.
class Entry : public UiStackWindow {
public:
    static constexpr CtlMessage<void(bool)> SetUpright{64};
    static constexpr CtlMessage<void()> Renew{65};

private:
    enum Child { kBar, kName };
    static constexpr float kSteps = 2048, kThickness = 16, kShortest = 150, kNameGap = 3;
    static constexpr uint32_t kMapOfGlidingBars = 467;

    void OnCreate(UserWord) override {
        const HFrame bar = FrameCreate(Frame(), kFrArrangedByParent, kBar, UiCtlProgressTintProc);
        FrameIgnoreMouse(bar);
        CtlProgressSetMaximum(bar, uint32_t(kSteps));
        FrameCreate(Frame(), kUiStacked | kCtlTextIsOneLine, kName, CtlTextProc);
        if (Glides()) FrameSubscribe(Frame(), kFrTick);
        Listen(kMsProgressChanged, [this](const MsProgressChanged& changed) {
            if (changed.index == uint32_t(FrameGetId(Frame()))) Refresh();
        });
        Refresh();
    }
    static bool Glides() { return MsCliGetMapId() == kMapOfGlidingBars; }

    void Refresh() {
        const auto item = MsCliProgressGet(uint32_t(FrameGetId(Frame())));
        if (!item) return;
        const bool hasName = item->name && *item->name;
        if (hasName) CtlTextSetText(Get(kName), item->name);
        m_hasName = hasName;
        FrameShow(Get(kName), hasName && !m_isUpright);
        UiSetTip(Frame(), item->description && *item->description ? item->description : nullptr);
        if (Glides()) {
            m_glide.target = item->value;
            ShowValue(m_glide.current);
        } else {
            ShowValue(item->value);
            CtlProgressSetSpeed(Get(kBar), item->rate * kSteps);
        }
        UiProgressSetArrows(Get(kBar), item->kind);
        UiProgressTintSetFillColor(Get(kBar), item->fillColor);
        UiProgressTintSetFrameColor(Get(kBar), item->frameColor);
    }
    void ShowValue(float value) const {
        CtlProgressSetValue(Get(kBar), uint32_t(std::lround(std::clamp(value, 0.0f, 1.0f) * kSteps)));
    }
    void OnTick(const FrUpdate& update) override {
        MathSmoothDampUpdate(m_glide, update.smoothedTime);
        ShowValue(m_glide.current);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == Renew) Refresh();
        if (code == SetUpright && Assign(m_isUpright, SetUpright.Read(data))) {
            FrameShow(Get(kName), m_hasName && !m_isUpright);
            Rearrange();
        }
        return true;
    }

    void OnLayout(const FrPlaced&) override {
        const bool isLeft = GmQuarter::OnScreen(Frame()).isLeft;
        FrameSetTooltipPlacement(Frame(), kFrTipTop | (isLeft ? kFrTipRight : kFrTipLeft),
                                 kFrTipTop | (isLeft ? kFrTipLeft : kFrTipRight));
    }
    void OnGetInsets(FrInsets& insets) override { insets = {7, 7, 7, 5}; }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiDrawPatch(Frame(), paint.outer, {143779}, kFrLayerFace);
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kName), kUiFullRow);
        if (FrameIsVisible(Get(kName))) stack.Gap(kMarginsTop, kNameGap);
        stack.Place(Get(kBar), kMarginsFill);
    }
    void OnMeasure(const FrMeasure& measure) override {
        const float nameHeight = FrameIsVisible(Get(kName)) ? FrameMeasure(Get(kName), {}).y + kNameGap : 0;
        *measure.wanted = m_isUpright ? Vec2{kThickness, std::max(measure.height, kShortest)}
                                      : Vec2{std::max(measure.width, kShortest), nameHeight + kThickness};
    }

    MathSmoothDamp m_glide = {.smoothTime = 0.5f};
    bool m_isUpright = false, m_hasName = false;
};

class MissionProgress : public UiWindow {
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        Listen(kMsProgressAdded, &MissionProgress::Add);
        Listen(kMsProgressRemoved, [this](uint32_t index) {
            if (const HFrame entry = Get(int32_t(index))) FrameFadeOutAndDestroy(entry, 0.3f);
        });
        for (uint32_t index = 0; index < kMsProgressBars; ++index)
            if (MsCliProgressGet(index)) Add(index);
    }
    void Add(uint32_t index) {
        const auto id = int32_t(index);
        if (Get(id))
            Entry::Renew(Get(id));
        else
            FrameSetAlpha(FrameCreate(Frame(), kUiStacked, id, UiWindowProc<Entry>), 0);
        FrameFadeIn(Get(id), 0.2f);
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = measure.Available(); }
    void OnLayout(const FrPlaced& placed) override {
        if (Assign(m_quarter, GmQuarter::InParent(placed))) FrameInvalidateLayout(Frame());
    }
    void OnArrange(const FrArrange& area) override {
        const bool isUpright = area.height >= area.width;
        Vec2 used = {0, 0};
        for (HFrame entry : UiGetChildren(Frame())) {
            Entry::SetUpright(entry, isUpright);
            const Vec2 size = FrameMeasure(entry, isUpright ? Vec2{0, area.height} : Vec2{area.width, 0});
            FrameSetRect(entry,
                         {m_quarter.isLeft ? used.x : area.width - used.x - size.x,
                          m_quarter.isLow ? used.y : area.height - used.y - size.y},
                         size);
            if (isUpright)
                used.x += size.x + 2;
            else
                used.y += size.y + 3;
        }
    }

    GmQuarter m_quarter;
};

class LevelProgress : public UiWindow {
    enum Child { kPoints, kBar };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        const HFrame bar = FrameCreate(Frame(), kFrFillsParent | kUiStatusHasWideFrame, kBar, UiCtlProgressStatusProc);
        FrameSetMouseFlags(bar, kFrTakesLeft | kFrTakesHover, 0);
        UiProgressStatusSetFill(bar, UiStatusFill::kExperience);
        Refresh();
        ShowButton();
        Listen(kChCliBalanceChanged, [this](uint32_t balance) {
            if (balance == kBalanceExperience || balance == kBalanceLevel) Refresh();
            if (balance == kBalanceLevel) PrefSetFlag(kPrefShowLevelPoints, true);
        });
        Listen(kChCliAttribPointsChanged, [](const ChCliAgentValue& points) {
            if (points.agent == ChCliGetOwnAgentId() && !points.value) PrefSetFlag(kPrefShowLevelPoints, false);
        });
        Listen(kPrefFlagChanged, [this] { ShowButton(); });
    }
    void Refresh() const {
        constexpr TextId kTextLevel = 821;
        const auto experience = uint32_t(std::max(ChCliGetPointBalance(kBalanceExperience), 0));
        const auto [start, end] = ExperienceLevelBounds(experience);
        CtlProgressSetMaximum(Get(kBar), end - start);
        CtlProgressSetValue(Get(kBar), experience - start);
        CtlProgressSetText(Get(kBar), TextEncodeFormat(kTextLevel, {{kNum1, ChCliGetPointBalance(kBalanceLevel)}}));
    }
    void ShowButton() const {
        constexpr TextId kTextNewPoints = 822;
        if (!PrefGetFlag(kPrefShowLevelPoints))
            DestroyChild(kPoints);
        else if (!Get(kPoints))
            FrameCreate(Frame(), kUiStacked | kFrTopLevel | kUiBtnHasFace, kPoints, UiCtlBtnProc,
                        UserWord(TextEncodeId(kTextNewPoints)));
    }

    void OnChildNotify(const FrNotify& notify) override {
        constexpr uint32_t kReportExperience = 2;
        if (notify.childId == kPoints && notify.code == kCtlBtnActivated) {
            CtlNotify(Frame(), kGmLevelPointsWanted);
            if (IsAlive()) PrefSetFlag(kPrefShowLevelPoints, false);
        }
        if (notify.childId != kBar || notify.code != kFrNotifyMouse) return;
        const bool isLeftButton = FrameData<FrameMouseMsg>(notify.data).button == kEvtLeftButton;
        if (!isLeftButton) return;
        AvSelectSetTarget(ChCliGetOwnAgentId());
        if (GmIsReportKeyDown()) ChCliCallOut(kReportExperience, ChCliGetOwnAgentId());
    }

    void OnMeasure(const FrMeasure& offered) override {
        auto thickness = [](float length, float room) { return std::max(4.0f, std::min(0.08f * length, room)); };
        const auto [width, height] = offered.Available();
        *offered.wanted =
            height > width ? Vec2{thickness(height, width), height} : Vec2{width, thickness(width, height)};
    }
    void OnLayout(const FrPlaced& placed) override {
        if (Assign(m_quarter, GmQuarter::InParent(placed))) FrameInvalidateLayout(Frame());
    }
    void OnArrange(const FrArrange& area) override {
        if (!Get(kPoints)) return;
        const bool isTall = area.width < area.height;
        Vec2 size = FrameMeasure(Get(kPoints), {});
        float x = 0;
        if (isTall) {
            x = (area.width - size.x) / 2;
        } else {
            size.x = std::max(size.x, area.width);
            if (!m_quarter.isLeft) x = area.width - size.x;
        }
        const float y = m_quarter.isLow ? area.height + 1 : -size.y - 1;
        FrameSetRect(Get(kPoints), {x, y}, size);
    }

    GmQuarter m_quarter;
};

}  // namespace

UserWord GmMissionProgressProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<MissionProgress>(msg, data, result);
}
UserWord GmLevelProgressProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LevelProgress>(msg, data, result);
}
