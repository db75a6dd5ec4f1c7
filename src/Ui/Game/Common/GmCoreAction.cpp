#include "Ui/Game/Common/GmCoreAction.h"

#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiSmall.h"
#include "View/Agent/AvApi.h"

namespace {

// Some of the server's numbers for what a player can report.
enum Report : uint32_t { kReportDead = 0, kReportFollowing = 3, kReportTarget = 10 };

bool IsDead(AgentId agent) { return AvAgentIsKnown(agent) && AvGetAgentFlags(agent) & kStatusDead; }
bool IsLivingCharacter(AgentId agent) { return AvGetAgentKind(agent) == kAvKindCharacter && !IsDead(agent); }

bool HoldsWeapon() {
    if (!ItCliInventoryExists() || ChCliAgentGetBundle(ChCliGetOwnAgentId())) return false;
    const uint32_t weapon = ItCliGetEquippedItemId(ItCliInventoryGetOwner(), kEquipMainHand);
    return weapon && ItCliItemGetInfo(weapon).flags & kItemCanStrike;
}

// The button that opens the menu: a toggle in plain colours.
UserWord ButtonProc(const FrameMsg& msg, void* data, void* result) {
    constexpr GrArgb kColors[] = {0xFF404040, 0xFF808080, 0x80FFFFFF, 0x808080FF, 0x8080FF80};  // by UiTogglePart
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlToggleProc);
    if (msg.code != kFrDrawElement) return FrameDefaultProc(msg, data, result);
    const auto& part = FrameData<FrDrawElement>(data);
    if (part.kind >= kUiToggleFaceOpen && part.kind <= kUiTogglePicture)
        CtlDrawSolid(msg.frame, part, kColors[part.kind - kUiToggleFaceOpen]);
    return 0;
}

class ActionMenu : public GmWindow {
    enum Child : int32_t { kMenu };
    // The values of menu entries. They only have to differ.
    static constexpr UserWord kCallOut = 3, kFirstAction = 24, kNothing = 31;

    void OnCreate(UserWord) override {
        const UiMenuButton button = {ButtonProc};
        FrameCreate(Frame(), kFrFillsParent | kFrSizesParent, kMenu, UiCtlDropMenuProc, UserWord(&button));
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code > GmActionMenuSetSubjectB) return false;
        m_agent = code == GmActionMenuSetAgent ? GmActionMenuSetAgent.Read(data) : 0;
        UiDropMenuRefill(Get(kMenu));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kUiMenuWantsEntries) Fill(notify.child);
        if (notify.code == kUiMenuPicked) Perform(FrameValue(notify.data));
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = FrameMeasure(Get(kMenu), measure.Available());
    }

    void Fill(HFrame menu) const {
        enum : TextId { kTextCallOut = 38888, kTextNothing = 38889, kTextFollow = 38890 };
        constexpr TextId kTexts[] = {38887, 38891, 38892, 38893, 38894, 38895};  // by GmCoreAction
        if (!AvAgentIsValid(m_agent) || MsCliIsObserving())
            return UiDropMenuAddDisabled(menu, {.value = kNothing, .text = TextEncodeId(kTextNothing)});
        for (GmCoreAction action : GmCoreActionList(m_agent)) {
            const TextId text = action == kGmActionGoTo && IsLivingCharacter(m_agent) ? kTextFollow : kTexts[action];
            UiDropMenuAdd(menu, {.value = kFirstAction + action, .text = TextEncodeId(text)});
        }
        UiDropMenuAdd(menu, {.value = kCallOut, .text = TextEncodeId(kTextCallOut)});
    }
    void Perform(UserWord value) const {
        if (value != kCallOut) return GmCoreActionPerform(GmCoreAction(value - kFirstAction), m_agent);
        if (AvAgentIsValid(m_agent)) ChCliCallOut(IsDead(m_agent) ? kReportDead : kReportTarget, m_agent);
    }

    AgentId m_agent = 0;
};

}  // namespace

GmCoreAction GmCoreActionDefault(AgentId agent) {
    switch (AvGetAgentKind(agent)) {
        case kAvKindCharacter: break;
        case kAvKindGadget: return kGmActionUse;
        case kAvKindItem: return kGmActionPickUp;
        default: return kGmActionNone;
    }
    if (IsDead(agent)) return kGmActionGoTo;
    switch (AvGetAllegiance(agent)) {
        case kAllegianceAnimal:
        case kAllegianceHostile: return HoldsWeapon() ? kGmActionAttack : kGmActionGoTo;
        case kAllegianceBystander: return kGmActionTalk;
        case kAllegianceAlly:
        case kAllegianceNeutral:
        case kAllegianceMinion:
            return MsCliGetInstanceType() == kInstanceTown && AvAgentIsHenchman(agent) ? kGmActionTalk : kGmActionGoTo;
        default: return kGmActionNone;
    }
}

std::vector<GmCoreAction> GmCoreActionList(AgentId agent) {
    const AgentId own = ChCliGetOwnAgentId();
    if (!AvAgentIsValid(agent) || MsCliIsObserving() || agent == own || IsDead(own)) return {};
    std::vector<GmCoreAction> actions;
    const GmCoreAction usual = GmCoreActionDefault(agent);
    if (usual != kGmActionNone && usual != kGmActionGoTo) actions.push_back(usual);
    actions.push_back(kGmActionGoTo);
    if (AvGetAgentPlayerNumber(agent) && AvGetAllegiance(agent) != kAllegianceHostile)
        actions.push_back(kGmActionTrade);
    return actions;
}

void GmCoreActionPerform(GmCoreAction action, AgentId agent, bool isQuiet) {
    if (!AvAgentIsValid(agent)) return;
    const bool isCalledOut = !isQuiet && GmIsReportKeyDown();
    switch (action) {
        case kGmActionAttack:
            ChCliAttack(agent, isCalledOut);
            // From now on, the player has chosen this target, and it no longer changes by itself.
            if (agent == AvSelectGetAutoTarget()) AvSelectSetTarget(agent);
            return;
        case kGmActionGoTo:
            if (IsLivingCharacter(agent))
                ChCliFollow(agent);
            else
                FrameBroadcast(kGmWalkTo, AgGetAgentLocation(agent));
            if (isCalledOut) ChCliCallOut(kReportFollowing, agent);
            return;
        case kGmActionTalk: return ChCliTalkTo(agent, isCalledOut);
        case kGmActionPickUp: return ChCliPickUp(agent, isCalledOut);
        case kGmActionTrade: return FrameBroadcast(kGmRequestTrade, agent);
        case kGmActionUse: return ChCliUseGadget(agent, isCalledOut);
        default: EdAssert("There is no such action.");
    }
}

UserWord GmActionMenuProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ActionMenu>(msg, data, result);
}
