// The icons of an effects strip that don't belong to a skill: morale, a counter, and how much of the area is cleared.
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMission.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Skills/GmEffectIcon.h"
#include "Ui/Game/Skills/GmSkBarSlot.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Widgets/UiCtlProgress.h"
#include "Ui/Widgets/UiTip.h"

namespace {

class StatusIcon : public EffectIcon {
protected:
    explicit StatusIcon(GmSkReport report) : m_report(report) {}
    virtual CodedString GetTipText() const = 0;

    void AddPicture(Owned<HFrameImageList> list) {
        m_list = std::move(list);
        const CtlImageListPicture picture = {m_list, 0};
        FrameCreate(Frame(), kFrFillsParent, kPicture, CtlImageListProc, UserWord(&picture));
    }
    void AddPictureAndText(std::initializer_list<uint32_t> files) {
        Owned list = UiIconImageListCreate(uint32_t(files.size()), UiIconFading::kWithFrame);
        for (uint32_t cell = 0; const uint32_t file : files) UiIconSetImageFile(list, cell++, FileIdToName(file));
        AddPicture(std::move(list));
        const HFrame text = FrameCreate(
            Frame(), kFrFillsParent | kCtlTextIsOneLine | kCtlTextIsBottom | kCtlTextIsCentered, kText, CtlTextProc);
        FrameSetSortKey(text, 1);
        FrameSetFont(text, FrameGetStyle(FrameGetParent(Frame()), kEffectsFillRoom) ? kStyleText : kStyleLabel);
    }
    // Shows one of the agent's values, and updates it after each `notice`. At 0, the icon is removed.
    template <class Read, class Show>
    void Follow(UiEventCode<ChCliAgentValue> notice, Read read, Show show) {
        show(read(m_subject.agent));
        Listen(notice, [=, this](const ChCliAgentValue& change) {
            if (change.agent != m_subject.agent) return;
            if (!read(m_subject.agent)) return FrameNotifyParent(Frame(), kEffectIconEnded);
            show(read(m_subject.agent));
            RenewTip();
            FrameNotifyParent(Frame(), kEffectIconRenewed);
        });
    }
    bool IsOwn() const { return m_subject.agent == ChCliGetOwnAgentId(); }
    CodedString GetName() const {
        const CodedString name = ChCliAgentGetNameText(m_subject.agent);
        return name ? name : TextEncodeId(kTextUnknown);
    }

private:
    Owned<HGrModel> CopyPicture() const override {
        FrTextureArea place;
        const Owned material(FrameImageListGetImage(m_list, CtlImageListGetIndex(Get(kPicture)), place));
        return GmCtlSkBuildQuad({0, 0, 1, 1}, material, place.origin, place.size);
    }
    void SetTip() const override { UiSetTip(Frame(), GetTipText(), kUiTipIsNarrow); }
    void OnClick(bool) override {
        if (GmIsReportKeyDown()) ChCliCallOut(m_report, m_subject.agent);
    }

    GmSkReport m_report;
    Owned<HFrameImageList> m_list;
};

class CounterIcon : public StatusIcon {
public:
    CounterIcon() : StatusIcon(kReportCounter) {}

private:
    void Build() override {
        constexpr uint32_t kFile = 193167;
        AddPictureAndText({kFile});
        Follow(kChCliDisplayValueChanged, ChCliAgentGetDisplayValue,
               [this](int32_t count) { CtlTextSetText(Get(kText), TextEncodeNumber(count)); });
    }
    CodedString GetTipText() const override {
        constexpr TextId kTextOwn = 50499, kTextOthers = 50498;
        return TextEncodeFormat(IsOwn() ? kTextOwn : kTextOthers,
                                {{kNum1, ChCliAgentGetDisplayValue(m_subject.agent)}, {kCoded1, GetName()}});
    }
};

class MoraleIcon : public StatusIcon {
public:
    MoraleIcon() : StatusIcon(kReportMorale) {}

private:
    void Build() override {
        constexpr uint32_t kFileHigh = 32745, kFileLow = 32746;
        enum Picture : uint32_t { kHigh, kLow };
        AddPictureAndText({kFileHigh, kFileLow});
        Follow(kChCliMoraleChanged, EffectGetMoraleChange, [this](int32_t change) {
            CtlImageListSetIndex(Get(kPicture), change < 0 ? kLow : kHigh);
            CtlTextSetBaseText(Get(kText), CtlFormatShort(u"%+i%%", change).c_str());
        });
    }
    CodedString GetTipText() const override {
        constexpr TextId kTextOwnHigh = 50501, kTextOwnLow = 50503, kTextOthersHigh = 50500, kTextOthersLow = 50502;
        const bool isHigh = EffectGetMoraleChange(m_subject.agent) > 0;
        const TextId own = isHigh ? kTextOwnHigh : kTextOwnLow, others = isHigh ? kTextOthersHigh : kTextOthersLow;
        return TextEncodeFormat(IsOwn() ? own : others, {{kCoded1, GetName()}});
    }
};

struct AreaState {
    bool isComplete;
    TextId tip;
};
// The area is complete when the foes that count are beaten and, in missions, all goals are reached in hard mode.
AreaState GetAreaState() {
    constexpr uint32_t kMissionTypes[] = {5, 6};  // without kMapTypeMission
    constexpr uint32_t kAllGoals = 3;             // 2 for the goal, plus 1 for the bonus
    constexpr TextId kTextDone = 64875, kTextLacksReward = 64876, kTextLacksBonus = 64877, kTextNoGoal = 64878,
                     kTextCleared = 64879, kTextFoesLeft = 64880;
    const bool isMission = std::ranges::count(kMissionTypes, MsCliGetMapType());
    const bool isDone = !isMission || ChCliMapHardBitsGet(MsCliGetMapId()) == kAllGoals;
    if (MsCliGetMapFlags() & kMapCanBeCleared)
        return ChCliGetRemainingFoes() ? AreaState{false, kTextFoesLeft} : AreaState{isDone, kTextCleared};
    if (isDone) return {true, isMission ? kTextDone : kTextNoGoal};
    // Missions of the first campaign have a bonus. Those of the others have better and worse rewards instead.
    return {false, MsCliGetMapRegionKind() == kRegionOfFirstCampaign ? kTextLacksBonus : kTextLacksReward};
}

class AreaIcon : public StatusIcon {
public:
    AreaIcon() : StatusIcon(kReportArea) {}

private:
    void Build() override {
        constexpr uint32_t kFile = 293028;
        AddPicture(Owned(FrameImageListLoad(kUiTintedLook, {56, 56}, {128, 64}, FileIdToName(kFile), 2)));
        const HFrame text = FrameCreate(Frame(), kFrArrangedByParent, kText, CtlTextProc);
        FrameSetSortKey(text, 1);
        FrameSetFont(text, kStyleText);
        CtlTextSetColor(text, kUiCaption);
        CtlTextSetGlyphFlags(text, kGrTextOutline);
        const HFrame bar = FrameCreate(Frame(), kFrArrangedByParent, kBar, UiCtlProgressThinProc);
        FrameSetSortKey(bar, 2);
        FrameIgnoreMouse(bar);
        Refresh();
        Listen(kChCliFoeCountChanged, [this] { Refresh(); });
        Listen(kChCliAreaCleared, [this] { Refresh(); });
    }
    void Refresh() const {
        enum Picture : uint32_t { kIncomplete, kComplete };
        const uint32_t done = ChCliGetBeatenFoes(), all = done + ChCliGetRemainingFoes();
        const bool isComplete = GetAreaState().isComplete;
        CtlImageListSetIndex(Get(kPicture), isComplete ? kComplete : kIncomplete);
        CtlTextSetText(Get(kText), TextEncodeNumber(done));
        if (CtlProgressGetValue(Get(kBar)) < done) UiProgressThinFlash(Get(kBar));
        CtlProgressSetMaximum(Get(kBar), std::max(all, 1u));
        CtlProgressSetValue(Get(kBar), done);
        UiProgressThinSetColor(Get(kBar), isComplete ? 0xFFCCAA00 : 0xFFCC0000);
        ShowPicture(!Get(kFloater));
        RenewTip();
    }
    void ShowPicture(bool isShown) const override {
        FrameShow(Get(kPicture), isShown);
        FrameShow(Get(kText), isShown && ChCliGetRemainingFoes());
        FrameShow(Get(kBar), isShown && (ChCliGetBeatenFoes() || ChCliGetRemainingFoes()));
    }
    CodedString GetTipText() const override {
        return TextEncodeFormat(GetAreaState().tip, {{kNum1, ChCliGetBeatenFoes()}});
    }
    void OnArrange(const FrArrange& arrange) override {
        const Vec2 text = FrameMeasure(Get(kText), arrange.ClientSize());
        // Fits into the lower right corner of the picture.
        FrameSetRect(Get(kText), {0.89f * arrange.width - text.x, 0.125f * arrange.height}, text);
        SkPlaceThinBar(Get(kBar), arrange.ClientSize());
    }
};

}  // namespace

int32_t EffectGetMoraleChange(AgentId agent) {
    constexpr int32_t kUsual = 100;
    const int32_t morale = ChCliMoraleGet(agent);
    return morale ? morale - kUsual : 0;  // 0: the server hasn't reported this agent's morale
}

UserWord GmEffectAreaIconProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AreaIcon>(msg, data, result);
}
UserWord GmEffectCounterIconProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<CounterIcon>(msg, data, result);
}
UserWord GmEffectMoraleIconProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<MoraleIcon>(msg, data, result);
}
