#include "Ui/Game/Common/GmSelfOrHeroPicker.h"

#include "Client/Char/ChCli.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Ui/Game/Common/GmAgentDoll.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

constexpr UiEventCode<> kPickChanged{0x100001AE};
AgentId s_picked = 0;  // shared by all pickers
uint32_t s_pickers = 0;

class Picker : public GmWindow {
    // The id of an agent's doll is kFirstDoll plus the agent. Lower ids are empty places.
    static constexpr int32_t kPlaces = 8, kFirstDoll = 0x1000000;
    static constexpr GrArgb kUsualGlow = 0xFF100060, kPickedGlow = 0xFFF0D050, kNoGlow = 0xFF000000;

    void OnCreate(UserWord) override {
        if (!s_pickers++) s_picked = ChCliGetOwnAgentId();
        m_picked = s_picked;
        Rebuild();
        Listen(kChCliOwnCharacterSet, [this] { Rebuild(); });  // the character may have come back as another agent
        Listen(kPartyOwnChanged, &Picker::Rebuild);
        Listen(kPartyHeroJoined, &Picker::Rebuild);
        Listen(kPartyHeroLeft, &Picker::Rebuild);
        Listen(kPickChanged, [this] { Select(s_picked); });
    }
    void OnDestroy() override { --s_pickers; }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == GmSelfOrHeroPickerGetAgent) GmSelfOrHeroPickerGetAgent.Answer(result) = m_picked;
        if (code == GmSelfOrHeroPickerSelect) Select(GmSelfOrHeroPickerSelect.Read(data));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId < kFirstDoll) return;
        if (notify.code == kGmAgentDollHovered) GmAgentDollSetHighlighted(notify.child, notify.data);
        if (notify.code == kGmAgentDollPressed && FrameData<FrameMouseMsg>(notify.data).button == kEvtLeftButton)
            Select(AgentId(notify.childId - kFirstDoll));
    }

    HFrame GetDoll(AgentId agent) const { return Get(kFirstDoll + int32_t(agent)); }
    void AddDoll(int32_t id) const {
        const bool hasAgent = id >= kFirstDoll;
        uint32_t style = kUiStacked | kGmAgentDollHasGlow | kGmAgentDollHasBorder;
        if (hasAgent) style |= kGmAgentDollHasTip;
        const HFrame doll = FrameCreate(Frame(), style, id, GmAgentDollProc);
        if (hasAgent) GmAgentDollSetAgent(doll, AgentId(id - kFirstDoll));
        GmAgentDollSetInteraction(doll, {});  // can't be turned or zoomed
        GmAgentDollSetPreset(doll, {.preset = kGmDollPortrait, .isAtOnce = true});
        GmAgentDollSetGlow(doll, {hasAgent ? kUsualGlow : kNoGlow});
    }
    // Keeps the dolls of agents that are still in the party.
    void Rebuild() {
        std::vector<int32_t> ids = {kFirstDoll + int32_t(ChCliGetOwnAgentId())};
        for (const PartyClient::Hero& hero : PyCliGetPartyOrBlank(kPartyOwn).heroes)
            if (hero.owner == MsCliGetPlayerNumber()) ids.push_back(kFirstDoll + int32_t(hero.agent));
        for (int32_t empty = 0; ids.size() < kPlaces;) ids.push_back(empty++);

        for (HFrame doll : UiGetChildren(Frame()))
            if (!std::ranges::count(ids, FrameGetId(doll))) FrameDestroy(doll);
        for (int32_t id : ids) {
            if (!Get(id)) AddDoll(id);
            FrameReorder(Get(id), kFrBefore, 0);  // to the end, so that the dolls get the order of `ids`
        }
        FrameInvalidateLayout(Frame());
        if (GetDoll(m_picked))
            Mark(m_picked, true);
        else
            Select(ChCliGetOwnAgentId());
    }
    void Mark(AgentId agent, bool isPicked) const {
        if (const HFrame doll = GetDoll(agent)) {
            GmAgentDollSetGlow(doll, {.color = isPicked ? kPickedGlow : kUsualGlow, .isAtOnce = false});
            GmAgentDollSetSelected(doll, isPicked);
        }
    }
    void Select(AgentId agent) {
        const AgentId before = std::exchange(m_picked, agent);
        if (before == agent) return;
        Mark(before, false);
        Mark(agent, true);
        if (before) Notify(kGmSelfOrHeroPicked, agent);  // the first choice isn't the player's
        if (Assign(s_picked, agent)) FrameBroadcast(kPickChanged);
    }

    Vec2 GetDollSize(float width) const {
        constexpr float kWidest = 45, kHeightPerWidth = 1.5f;
        const float dollWidth = std::min(kWidest, std::max(width, 0.0f) / float(UiGetChildren(Frame()).size()));
        return {dollWidth, kHeightPerWidth * dollWidth};
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = GetDollSize(measure.width) * Vec2{float(UiGetChildren(Frame()).size()), 1};
    }
    void OnArrange(const FrArrange& arrange) override {
        const Vec2 size = GetDollSize(arrange.width);
        float x = 0;
        for (HFrame doll : UiGetChildren(Frame())) {
            FrameSetRect(doll, {x, arrange.height - size.y}, size);
            x += size.x;
        }
    }

    AgentId m_picked = 0;
};

}  // namespace

UserWord GmSelfOrHeroPickerProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Picker>(msg, data, result);
}
