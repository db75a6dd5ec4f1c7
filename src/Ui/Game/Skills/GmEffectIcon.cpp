#include "Ui/Game/Skills/GmEffectIcon.h"

#include "Base/rtl/Time.h"
#include "Client/Char/ChCliRequests.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "Ui/Game/Skills/GmEffectFloater.h"
#include "Ui/Game/Skills/GmSkBarSlot.h"
#include "Ui/Kit/UiPicture.h"
#include "View/Agent/AvApi.h"

void EffectIcon::OnCreate(UserWord record) {
    m_subject = *reinterpret_cast<const EffectIconSubject*>(record);
    Build();
    RenewTip();
    Listen(kPrefFlagChanged, [this](const PrefChange& change) {
        if (change.index == kPrefHideEffectTips) RenewTip();
    });
}

void EffectIcon::RenewTip() const {
    if (IsTipOptional() && PrefGetFlag(kPrefHideEffectTips))
        FrameClearTooltip(Frame());
    else
        SetTip();
}

bool EffectIcon::OnMessage(uint32_t code, void*, void*) {
    using enum FloaterCurve;
    if (code != EffectIconPop || Get(kFloater)) return false;
    const float largest = FrameGetStyle(FrameGetParent(Frame()), kEffectsFillRoom) ? 1.6f : 4;
    const FloaterKey<float> opacities[] = {{0, kHeld, 0}, {0.2f, kFastStart, 1}};
    const FloaterKey<Vec2> positions[] = {{0, kHeld, {0.5f, 0.5f}}};
    const FloaterKey<float> scales[] = {{0, kHeld, 0.25f}, {0.2f, kFastStart, largest}, {0.3f, kSlowStart, 1}};
    const Owned picture = CopyPicture();
    const GmEffectFloaterDef def = {.model = picture, .opacities = opacities, .positions = positions, .scales = scales};
    const HFrame floater =
        FrameCreate(Frame(), kFrFillsParent | kFloaterScalesWithFrame, kFloater, GmEffectFloaterProc, UserWord(&def));
    FrameSetSortKey(floater, 3);  // in front of the text and the bar
    ShowPicture(false);
    return true;
}

void EffectIcon::OnChildNotify(const FrNotify& notify) {
    if (notify.childId != kFloater || notify.code != kFloaterEnded) return;
    DestroyChild(kFloater);
    ShowPicture(true);
}

void EffectIcon::OnMouseDown(const FrameMouseMsg& mouse) {
    if (mouse.button != kEvtLeftButton || (mouse.isDoubleClick && !m_isClicked)) return;
    m_isClicked = true;
    OnClick(mouse.isDoubleClick);
}

void EffectIcon::OnMouseOver(bool) { m_isClicked = false; }

namespace {

class IconWithSkill : public EffectIcon {
protected:
    void AddImage(uint32_t style) const {
        const HFrame image = FrameCreate(Frame(), kFrFillsParent | style, kPicture, GmCtlSkImageProc);
        FrameIgnoreMouse(image);
        SkImageMsgSetSkill(image, m_subject.skill);
    }
    Owned<HGrModel> CopyPicture() const override { return SkImageMsgGetModel(Get(kPicture)); }
};

class SkillIcon : public IconWithSkill {
    static constexpr float kFaint = 0.25f;
    struct Instance {
        uint32_t buff;
        AgentId source;
        int32_t level;
    };

    void Build() override {
        AddImage(kSkImageShowsType);
        Listen(kChCliSufferedBuffExtended, [this](const ChCliBuffExtended& extended) {
            const auto instance = std::ranges::find(m_instances, extended.buff, &Instance::buff);
            if (instance == m_instances.end()) return;
            instance->level = extended.level;
            std::ranges::stable_sort(m_instances, {}, &Instance::level);
            Renew(extended.seconds);
        });
        Listen(kChCliSufferedBuffRemoved, [this](uint32_t buff) {
            const size_t removed =
                std::erase_if(m_instances, [=](const Instance& instance) { return instance.buff == buff; });
            if (!removed) return;
            if (m_instances.empty())
                FrameNotifyParent(Frame(), kEffectIconEnded);
            else
                RenewTip();
        });
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code != EffectIconAdd) return EffectIcon::OnMessage(code, data, result);
        const BuffTargetEntry entry = EffectIconAdd.Read(data);
        const auto stronger =
            std::ranges::find_if(m_instances, [&](const Instance& other) { return other.level >= entry.level; });
        m_instances.insert(stronger, {entry.buff, entry.source, entry.level});
        const float secondsSinceStart = float(TimeGetMs() - entry.startMs) / 1000;
        Renew(entry.seconds > 0 ? entry.seconds - secondsSinceStart : 0);
        return true;
    }
    void Renew(float secondsLeft) {
        if (secondsLeft > m_secondsLeft) StartClock(secondsLeft);
        RenewTip();
        FrameNotifyParent(Frame(), kEffectIconRenewed);
    }

    void StartClock(float seconds) {
        m_longestSeconds = std::max(m_longestSeconds, seconds);
        m_secondsLeft = seconds;
        m_nextBlink = std::min(seconds, std::clamp(seconds / 5, 2.0f, 4.0f));
        FrameSetAlpha(Get(kPicture), 1);
        SkImageMsgSetProgress(Get(kPicture), {seconds, m_longestSeconds});
        FrameSubscribe(Frame(), kFrTick);
    }
    void OnTick(const FrUpdate& update) override {
        m_secondsLeft -= update.smoothedTime;
        if (m_secondsLeft < 0) {  // the icon stays, faint, until the server removes the effect
            m_secondsLeft = 0;
            FrameSetAlpha(Get(kPicture), kFaint);
            FrameUnsubscribe(Frame(), kFrTick);
        } else if (m_secondsLeft < m_nextBlink) {
            FrameSetAlpha(Get(kPicture), FrameGetAlpha(Get(kPicture)) > 0.5f ? kFaint : 1);
            m_nextBlink -= SkBlinkGap(m_nextBlink);
        }
    }

    void SetTip() const override {
        constexpr int32_t kMarked = 100;  // the server adds this to the levels of some effects
        const int32_t level = m_instances.empty() ? 0 : std::max(0, m_instances.back().level);
        GmTipSkillSet(Frame(), {.skill = m_subject.skill,
                                .mode = GmTipSkill::kAtRank,
                                .rank = uint32_t(level >= kMarked ? level - kMarked : level)});
    }
    void OnClick(bool isDouble) override {
        constexpr uint32_t kSkillOfFavor = 2854;
        const auto seen = std::find_if(m_instances.rbegin(), m_instances.rend(),
                                       [](const Instance& instance) { return AvAgentIsValid(instance.source); });
        if (seen != m_instances.rend())
            FrameBroadcast(kGmSelectAgent,
                           {kGmClickByMouse | kGmClickOnlySelects | (isDouble ? kGmClickIsDouble : 0u), seen->source});
        if (!GmIsReportKeyDown()) return;
        if (m_subject.skill == kSkillOfFavor)
            ChCliCallOut(kReportFavor, m_subject.agent);
        else
            ChCliCallOutEffect(m_subject.agent, m_subject.skill);
    }

    std::vector<Instance> m_instances;  // sorted by level, the strongest last
    float m_longestSeconds = 0, m_secondsLeft = 0;
    float m_nextBlink = 0;  // the icon blinks when this many seconds are left
};

class UpkeepIcon : public IconWithSkill {
    void Build() override {
        AddImage(0);
        Listen(kChCliCausedBuffRemoved, [this](const ChCliAgentValue& removed) {
            if (removed.value == m_subject.buff) FrameNotifyParent(Frame(), kEffectIconEnded);
        });
    }
    bool IsTipOptional() const override { return false; }
    void SetTip() const override {
        const GmUpkeepInfo info = {m_subject.skill, m_subject.target};
        FrameSetTooltip(Frame(), 0, GmUpkeepInfoProc, &info, sizeof info);
    }
    void OnClick(bool isDouble) override {
        if (isDouble) return ChCliEndBuff(m_subject.buff);
        if (!AvAgentIsValid(m_subject.target)) return;
        AvSelectSetTarget(m_subject.target);
        if (GmIsReportKeyDown()) ChCliCallOutBuff(m_subject.agent, m_subject.buff);
    }
};

}  // namespace

UserWord GmEffectSkillIconProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<SkillIcon>(msg, data, result);
}
UserWord GmEffectUpkeepIconProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<UpkeepIcon>(msg, data, result);
}
