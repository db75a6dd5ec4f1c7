// The commander of a pet.
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Heroes/GmCommander.h"
#include "Ui/Game/Heroes/GmCommanderBase.h"
#include "Ui/Widgets/UiTip.h"
#include "View/Agent/AvApi.h"

namespace {

enum : TextId { kTextFirstBehaviour = 58774, kTextTitle = 63271 };
constexpr int32_t kAttack = 0;  // the behaviour of a pet that has a target

UiImages s_behaviours(31104, {32, 32}, {128, 64}, 6);

class PetCommander : public GmCommanderBase {
public:
    static void LoadShared() { s_behaviours.Load(); }
    static void ReleaseShared() { s_behaviours.Release(); }

private:
    void OnCreate(UserWord agent) override {
        m_agent = *reinterpret_cast<const AgentId*>(agent);
        const PetRecord* pet = ChCliPetGetInfo(m_agent);
        EdCheck(pet);
        m_behaviour = pet->behaviour;
        m_target = pet->target;
        AddCommonParts();
        // ShowOrders sets the tooltip of kAttack.
        for (int32_t id = kAttack + 1; id < kBehaviours; ++id)
            UiSetTip(Get(id), TextEncodeId(kTextFirstBehaviour + TextId(id)));
        FillCommonParts();
        ShowTitle();
        ShowOrders();

        Listen(kChCliPetRenamed, &PetCommander::ShowTitle);
        Listen(kAvTargetChanged, &PetCommander::ShowOrders);
        Listen(kChCliPetRemoved, [this](AgentId gone) {
            if (gone == m_agent) FrameDestroy(Frame());
        });
        Listen(kChCliPetBehaviourChanged, [this](const PetRecord& told) {
            if (told.agent == m_agent && !m_target) {
                m_behaviour = told.behaviour;
                ShowOrders();
            }
        });
        Listen(kChCliPetTargetChanged, [this](const PetRecord& told) {
            if (told.agent == m_agent) {
                m_target = told.target;
                ShowOrders();
            }
        });
        Listen(kGmQueryPetCommander, [this](AgentId asked, bool& isOpen) { isOpen |= asked == m_agent; });
        FrameBroadcast(kGmPetCommanderOpened, m_agent);
    }
    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code == GmPetCommanderGetAgent) GmPetCommanderGetAgent.Answer(result) = m_agent;
        return code == GmPetCommanderGetAgent;
    }
    void OnCloseRequest(uint32_t&) override { FrameBroadcast(kGmPetCommanderClosed, m_agent); }

    void ShowTitle() {
        const PetRecord* pet = ChCliPetGetInfo(m_agent);
        uint32_t number = 0;
        FrameBroadcast(kGmQueryPetNumber, m_agent, number);
        const CodedString name = pet && !pet->name.empty() ? pet->name.c_str() : TextEncodeId(kTextSomeone);
        FrameSetTitle(Frame(), TextEncodeFormat(kTextTitle, {{kNum1, number}, {kCoded1, name}}));
    }
    void ShowOrders() {
        const uint32_t shown = m_target ? uint32_t(kAttack) : m_behaviour;
        for (uint32_t id = 0; id < kBehaviours; ++id) ShowBehaviour(id, s_behaviours, shown == id);
        FrameEnable(Get(kAttack), m_target || IsAttackable(AvSelectGetTarget()));
        UiSetTip(Get(kAttack), GetAttackOrderTip(GmTextCharacterNameOrSomeone(m_agent), m_target));
    }
    // The first button calls an attacking pet off, unless the player has selected another foe. The pet then returns to
    // its former behaviour, unless players can't order that behaviour.
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kOrderGiven || notify.childId >= kBehaviours) return;
        const AgentId selected = AvSelectGetTarget();
        const bool isAttack = notify.childId == kAttack;
        m_target = isAttack && selected != m_target && IsAttackable(selected) ? selected : 0;
        ChCliSetCompanionTarget(m_agent, m_target);
        const bool isCalledOff = isAttack && !m_target;
        const uint32_t behaviour = isCalledOff ? m_behaviour : uint32_t(notify.childId);
        if (behaviour < kBehaviours) ChCliSetCompanionBehaviour(m_agent, behaviour);
    }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        StackDoll(stack);
        stack.Gap(kMarginsLeft, 4);
        constexpr float kLeastHealthHeight = 18, kGap = 2;
        const float side = std::clamp(stack.rect.Height() - (kLeastHealthHeight + kGap), 0.0f, 32.0f);
        UiStack buttons = stack;
        for (int32_t id = 0; id < kBehaviours; ++id)
            buttons.Place(Get(id), kMarginsLeft | kMarginsTop | kMarginsSubtractWidth, UiFixed(side, side));
        stack.Gap(kMarginsTop, side + kGap);
        stack.Place(Get(kHealth), kUiFullRow, {kMarginsMaxHeight, 0, stack.rect.Height()});
        PlaceEffectsBelowWindow(arrange.width, kUsualEffectSize, kUsualEffectSize);
    }

    uint32_t m_behaviour = 0;  // the latest without a target, to which the pet returns when it is called off
    AgentId m_target = 0;
};

}  // namespace

UserWord GmPetCommanderProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<PetCommander>(msg, data, result);
}
