// The commander of a hero.
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Ui/Game/Common/GmAgentStatus.h"
#include "Ui/Game/Heroes/GmCommander.h"
#include "Ui/Game/Heroes/GmCommanderBase.h"
#include "Ui/Game/Skills/GmSkills.h"
#include "Ui/Widgets/UiTip.h"

namespace {

enum : TextId {
    kTextTitle = 44155,
    kTextFirstBehaviour = 44156,
    kTextHeroTitle = 50497,
    kTextNoTargetsHere = 56288,
    kTextDropBundle = 57912,
};

UiImages s_behaviours(31101, {32, 32}, {128, 64}, 6), s_targets(31102, {32, 32}, {128, 32}, 4);
enum TargetImage : uint32_t { kUnlocked, kLocked, kDisabled, kCarrying };

class Commander : public GmCommanderBase {
public:
    static void LoadShared() {
        s_behaviours.Load();
        s_targets.Load();
    }
    static void ReleaseShared() {
        s_behaviours.Release();
        s_targets.Release();
    }

private:
    void OnCreate(UserWord) override {
        AddCommonParts();
        for (int32_t id = 0; id < kBehaviours; ++id) UiSetTip(Get(id), TextEncodeId(kTextFirstBehaviour + TextId(id)));
        const uint32_t townStyle = MsCliGetInstanceType() == kInstanceTown ? uint32_t(kSkBarOpensDeck) : 0;
        FrameCreate(Frame(), kFrArrangedByParent | kSkBarIsActive | kSkBarIsOneRow | townStyle, kSkills, GmSkBarProc);
        FrameCreate(Frame(), kFrArrangedByParent | kGmStatusHasNumbers | kGmStatusHasEnergy, kEnergy,
                    GmAgentStatusProc);
        AddOrderButton(kTarget);
        ShowOrders();

        CallOn(&Commander::ShowTitle, kAvLevelChanged, kAvProfessionsChanged, kChCliMinionRenamed, kGmHeroRenumbered);
        CallOn(&Commander::ShowOrders, kChCliHeroBehaviourChanged, kChCliHeroTargetChanged, kAvTargetChanged,
               kChCliBundleTaken, kChCliBundleDropped);
        Listen(kChCliAgentDressed, [this] {  // also sent for a character that has just appeared
            ShowTitle();
            ShowOrders();
        });
        Listen(kGmQueryHeroCommander, [this](AgentId agent, bool& isOpen) { isOpen |= agent == m_agent; });
    }
    template <class... Notices>
    void CallOn(void (Commander::*refresh)() const, Notices... notices) {
        (Listen(notices, [this, refresh] { (this->*refresh)(); }), ...);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != GmHeroCommanderSetAgent) return false;
        if (!Assign(m_agent, GmHeroCommanderSetAgent.Read(data))) return true;
        FillCommonParts();
        GmAgentStatusSetAgent(Get(kEnergy), m_agent);
        SkBarSetAgent(Get(kSkills), m_agent);
        ShowTitle();
        ShowOrders();
        FrameBroadcast(kGmHeroCommanderOpened, m_agent);
        return true;
    }
    void OnCloseRequest(uint32_t&) override { FrameBroadcast(kGmHeroCommanderClosed, m_agent); }

    void ShowTitle() const {
        if (!m_agent) return;
        const HeroEntry* hero = ChCliHeroFindByAgent(m_agent);
        const GmHeroSlot* entry = hero ? GmContextFindHero(hero->hero) : nullptr;
        const TextParam professions(kCoded1, GmAgentTextProfessions(m_agent));
        const TextParam name(kCoded2, GmTextAgentName(m_agent));
        FrameSetTitle(Frame(), entry ? TextEncodeFormat(kTextHeroTitle, {{kNum1, entry->order + 1}, professions, name})
                                     : TextEncodeFormat(kTextTitle, {professions, name}));
    }
    void ShowOrders() const {
        const HeroEntry* hero = ChCliHeroFindByAgent(m_agent);
        for (uint32_t id = 0; id < kBehaviours; ++id) ShowBehaviour(id, s_behaviours, hero && hero->behaviour == id);
        const TargetImage image = GetTargetImage(hero);
        SetButtonImage(kTarget, s_targets, image);
        FrameEnable(Get(kTarget), image != kDisabled);
        UiSetTip(Get(kTarget), GetTip(hero ? hero->target : 0));
    }
    TargetImage GetTargetImage(const HeroEntry* hero) const {
        if (!hero || MsCliGetInstanceType() != kInstanceField) return kDisabled;
        if (ChCliAgentGetBundle(m_agent)) return kCarrying;
        if (hero->target) return kLocked;
        return IsAttackable(AvSelectGetTarget()) ? kUnlocked : kDisabled;
    }
    CodedString GetTip(AgentId locked) const {
        const CodedString name = GmTextAgentName(m_agent);
        if (const uint32_t bundle = ChCliAgentGetBundle(m_agent); ItCliItemExists(bundle)) {
            const CodedString what = ItCliItemComposeText(bundle);
            return TextEncodeFormat(kTextDropBundle,
                                    {{kCoded1, name}, {kCoded2, what ? what : TextEncodeId(kTextUnknown)}});
        }
        return MsCliGetInstanceType() == kInstanceTown ? TextEncodeFormat(kTextNoTargetsHere, {{kCoded1, name}})
                                                       : GetAttackOrderTip(name, locked);
    }

    void OnChildNotify(const FrNotify& notify) override {
        const HeroEntry* hero = ChCliHeroFindByAgent(m_agent);
        if (notify.code != kOrderGiven || !hero) return;
        if (notify.childId < kBehaviours) ChCliSetCompanionBehaviour(m_agent, uint32_t(notify.childId));
        if (notify.childId != kTarget) return;
        if (ChCliAgentGetBundle(m_agent))
            ChCliHeroDropBundle(m_agent);
        else
            ChCliSetCompanionTarget(m_agent, hero->target ? 0 : AvSelectGetTarget());
    }

    void OnArrange(const FrArrange& arrange) override {
        UiStack band(arrange), stack(arrange);
        const FrRect target =
            band.Place(Get(kTarget), kMarginsLeft | kMarginsBottom | kMarginsSubtractWidth, UiFixed(32, 32));
        band.Gap(kMarginsLeft, 2);
        const float skillSize = band.Place(Get(kSkills), kMarginsBottom | kMarginsFillWidth).Height();

        stack.Gap(kMarginsBottom, std::max(target.Height(), skillSize) + 3);
        StackDoll(stack);
        constexpr float kMargin = 2;
        const float side = std::clamp(stack.rect.Height() - 2 * kMargin, 0.0f, 32.0f);
        for (int32_t id = kBehaviours; id--;) stack.Place(Get(id), kUiFromRight, UiFixed(side, side));
        stack.Gap(kMarginsLeft, 4);
        stack.Gap(kMarginsRight, 2);
        const MarginsSize half = {kMarginsFixedHeight, 0, stack.rect.Height() / 2};
        for (Child bar : {kHealth, kEnergy}) stack.Place(Get(bar), kUiFullRow, half);
        PlaceEffectsBelowWindow(arrange.width, std::min(kUsualEffectSize, skillSize), skillSize);
    }
};

}  // namespace

UserWord GmHeroCommanderProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Commander>(msg, data, result);
}
