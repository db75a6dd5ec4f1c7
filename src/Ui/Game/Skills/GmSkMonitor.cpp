// The bars that show the skills that the player's character and the target are activating.
#include "Client/Char/ChCliRequests.h"
#include "Ui/Controls/Skill/GmCtlSkCard.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/Skills/GmSkills.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Stage/AvNotices.h"
#include "View/Stage/AvSelect.h"

namespace {

// Bars on top of each other: a new one covers those that are still fading.
class BarStack : public UiWindow {
protected:
    HFrame AddBar(uint32_t style, uint32_t skill, float fadeInSeconds) {
        m_latest = m_latest % kLastId + 1;
        const HFrame bar = FrameCreate(Frame(), style, m_latest, GmCtlSkProgressProc);
        SkProgressMsgSetSkill(bar, skill);
        FrameSetSortKey(bar, m_latest);
        FrameFade(bar, kFrFadeFromStart, 0, 1, fadeInSeconds);
        return bar;
    }
    HFrame TakeRunning() {
        const HFrame bar = Get(m_running);
        m_running = 0;
        return bar;
    }

    // The id of the running bar, because its handle may belong to another frame by now. 0: none.
    int32_t m_running = 0;

private:
    static constexpr int32_t kLastId = 0xFFFFFF;  // then the ids begin again at 1
    int32_t m_latest = 0;
};

class Warmup : public BarStack {
    void OnCreate(UserWord) override {
        constexpr float kShortestSeconds = 1.5f;
        FrameIgnoreMouse(Frame());
        Listen(kAvSkillStarted, [this](const AvSkillStart& start) {
            const bool isLongEnough = start.seconds >= kShortestSeconds;
            if (start.agent != ChCliGetOwnAgentId() || !isLongEnough) return;
            const HFrame bar = AddBar(kFrFillsParent | kSkProgressHasNoImage, start.skill, 1);
            m_running = FrameGetId(bar);
            FrameIgnoreMouse(bar);
            SkProgressMsgStart(bar, start.seconds);
        });
        Listen(kAvSkillFinished, [this](const AvSkillUse& use) { End(use.agent, SkProgressMsgFinish, 1); });
        Listen(kAvSkillInterrupted, [this](const AvSkillUse& use) { End(use.agent, SkProgressMsgInterrupt, 2); });
    }
    void End(AgentId agent, CtlMessage<void()> how, float fadeOutSeconds) {
        const HFrame bar = agent == ChCliGetOwnAgentId() ? TakeRunning() : 0;
        if (!bar) return;
        how(bar);
        FrameFadeOutAndDestroy(bar, fadeOutSeconds);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kSkProgressDone) FrameFadeOutAndDestroy(notify.child, 1);
    }
    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kLeastHeight = 20, kHeightPerWidth = 0.08f;
        const float height = std::min(kHeightPerWidth * measure.width, measure.height);
        *measure.wanted = {measure.width, std::max(kLeastHeight, height)};
    }
};

struct Activation {
    uint32_t skill;
    float seconds;
    bool isInstant;  // takes no time, and doesn't end the activation of another skill
};
constexpr CtlMessage<void(Activation)> MonitorStart{64};
enum class Ending { kFinished, kInterrupted };
constexpr CtlMessage<void(Ending)> MonitorEnd{65};

// The bars of one agent, whose id is also the frame's.
class Monitor : public BarStack {
    void OnCreate(UserWord) override { FrameIgnoreMouse(Frame()); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == MonitorStart) Start(MonitorStart.Read(data));
        if (code == MonitorEnd) End(MonitorEnd.Read(data));
        return true;
    }
    void Start(const Activation& activation) {
        constexpr float kLingerSeconds = 5;
        const HFrame bar = AddBar(kFrArrangedByParent, activation.skill, 0.1f);
        if (activation.seconds > 0)
            SkProgressMsgStart(bar, activation.seconds);
        else
            SkProgressMsgFinishFull(bar);
        FrameSetUserData(bar, activation.isInstant);
        FrameSetTimer(Frame(), uint32_t(FrameGetId(bar)), activation.seconds + kLingerSeconds);
        if (!activation.isInstant) m_running = FrameGetId(bar);
    }
    void End(Ending ending) {
        const HFrame bar = TakeRunning();
        if (!bar) return;
        if (ending == Ending::kInterrupted)
            SkProgressMsgInterrupt(bar);
        else
            SkProgressMsgFinish(bar);
    }
    void OnTimer(const FrTimer& timer) override { FrameFadeOutAndDestroy(Get(int32_t(timer.id)), 1); }
    void OnArrange(const FrArrange& arrange) override {
        // Instant skills stand a little to the lower right, so that they don't hide the skill that is still running.
        const float aside = std::min(arrange.width, arrange.height) / 2;
        for (const HFrame bar : UiGetChildren(Frame())) {
            const bool isInstant = FrameGetUserData(bar);
            FrameSetRect(bar, isInstant ? Vec2{aside, -aside} : Vec2{}, arrange.ClientSize());
        }
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kSkProgressClicked) return;
        const bool isLeftButton = FrameData<FrameMouseMsg>(notify.data).button == kEvtLeftButton;
        if (isLeftButton && GmIsReportKeyDown())
            ChCliCallOutSkill(AgentId(FrameGetId(Frame())), SkProgressMsgGetSkill(notify.child));
    }
};

// Follows all agents, so that the bars of a new target are already running.
class MonitorGroup : public UiWindow {
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        Listen(kAvSkillStarted, [this](const AvSkillStart& start) {
            Start(start.agent, {.skill = start.skill, .seconds = start.seconds, .isInstant = false});
        });
        Listen(kChCliInstantSkillUsed, [this](const ChCliAgentValue& use) {
            Start(use.agent, {.skill = use.value, .seconds = 0, .isInstant = true});
        });
        Listen(kAvSkillFinished, [this](const AvSkillUse& use) { End(use, Ending::kFinished); });
        Listen(kAvSkillInterrupted, [this](const AvSkillUse& use) { End(use, Ending::kInterrupted); });
        Listen(kAvCharacterRemoved, [this](AgentId agent) { DestroyChild(int32_t(agent)); });
        Listen(kAvTargetChanged, [this](const AvTargetChange& change) {
            if (change.target == m_shown) return;
            if (const HFrame before = Get(int32_t(m_shown))) FrameFadeOut(before, 0.1f);
            m_shown = change.target;
            if (const HFrame now = Get(int32_t(m_shown))) {
                FrameFadeIn(now, 0.1f);
                ++m_topKey;
                FrameSetSortKey(now, m_topKey);
            }
        });
    }
    void Start(AgentId agent, const Activation& activation) const {
        if (!agent || !activation.skill) return;
        HFrame monitor = Get(int32_t(agent));
        if (!monitor) {
            monitor = FrameCreate(Frame(), kFrFillsParent, int32_t(agent), UiWindowProc<Monitor>);
            FrameSetAlpha(monitor, agent == m_shown ? 1 : 0);
        }
        MonitorStart(monitor, activation);
        if (agent == AvSelectGetTarget()) GmHelpGuideNoteSkill(activation.skill);
    }
    void End(const AvSkillUse& use, Ending ending) const {
        const HFrame monitor = use.skill ? Get(int32_t(use.agent)) : 0;  // skill 0: it was only an attack
        if (!monitor) return;
        MonitorEnd(monitor, ending);
        if (use.agent == AvSelectGetTarget()) GmHelpGuideNoteSkill(use.skill);
    }

    // The target. An automatic target isn't shown until kAvTargetChanged reports it.
    AgentId m_shown = AvSelectGetExplicitTarget();
    int32_t m_topKey = 0;
};

}  // namespace

UserWord GmSkWarmupProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Warmup>(msg, data, result);
}
UserWord GmSkTargetWarmupProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<MonitorGroup>(msg, data, result);
}
