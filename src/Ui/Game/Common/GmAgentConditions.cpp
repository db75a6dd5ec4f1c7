// GmAgentConditionsProc: the icons for an agent's conditions, and a dot for its combo state.
#include "Engine/Controls/CtlImg.h"
#include "Ui/Game/Common/GmAgentStatus.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

UiImages s_conditions(31106, {16, 16}, {32, 32}, 4), s_comboDots(31107, {16, 16}, {32, 32}, 3);
constexpr uint32_t kConditions[] = {kStatusBlessed, kStatusAiling, kStatusCursed, kStatusWeaponSpell};
constexpr uint32_t kComboStates = 3;  // from 1 on; 0: none
constexpr float kIconSize = 16;

class Conditions : public GmWindow {
public:
    static void LoadShared() {
        s_conditions.Load();
        s_comboDots.Load();
    }
    static void ReleaseShared() {
        s_conditions.Release();
        s_comboDots.Release();
    }

private:
    enum Child : int32_t { kDot, kFirstCondition };

    void OnCreate(UserWord agent) override {
        FrameIgnoreMouse(Frame());
        AddIcon(kDot, {s_comboDots.List(), 0});
        for (uint32_t i = 0; i < std::size(kConditions); ++i)
            AddIcon(kFirstCondition + int32_t(i), {s_conditions.List(), i});
        SetAgent(AgentId(agent));
        Listen(kAvStatusChanged, [this](const AvStatusChange& change) {
            if (change.agent == m_agent) ShowConditions(change.status);
        });
        Listen(kAvComboStateChanged, [this](const AvAgentValue& comboState) {
            if (comboState.agent == m_agent) ShowDot(comboState.value);
        });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == GmAgentConditionsSetAgent) SetAgent(GmAgentConditionsSetAgent.Read(data));
        return true;
    }
    void OnMeasure(const FrMeasure& measure) override {
        const float side = std::min(kIconSize, measure.height);
        *measure.wanted = {side * float(std::ranges::count_if(UiGetChildren(Frame()), FrameIsVisible)), side};
    }
    void OnArrange(const FrArrange& arrange) override {
        const float side = std::min(kIconSize, arrange.height);
        UiStack stack(arrange);
        for (HFrame icon : UiGetChildren(Frame())) stack.Place(icon, kUiFromRight, UiFixed(side, side));
    }

    void AddIcon(int32_t id, const CtlImageListPicture& picture) const {
        FrameCreate(Frame(), kFrHidden, id, CtlImageListProc, UserWord(&picture));
    }
    void SetAgent(AgentId agent) {
        m_agent = agent;
        const bool isCharacter = AvGetAgentKind(agent) == kAvKindCharacter;
        ShowConditions(isCharacter ? AvGetAgentFlags(agent) : 0);
        ShowDot(isCharacter ? AvGetAgentComboState(agent) : 0);
    }
    void ShowConditions(uint32_t status) const {
        int32_t id = kFirstCondition;
        for (uint32_t condition : kConditions) FrameShow(Get(id++), status & condition);
        Rearrange();
    }
    void ShowDot(uint32_t comboState) const {
        const bool hasDot = comboState >= 1 && comboState <= kComboStates;
        if (hasDot) CtlImageListSetIndex(Get(kDot), comboState - 1);
        FrameShow(Get(kDot), hasDot);
        Rearrange();
    }

    AgentId m_agent = 0;
};

}  // namespace

UserWord GmAgentConditionsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Conditions>(msg, data, result);
}
