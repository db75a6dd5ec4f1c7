// Choosing a target, acting on it, and whose names are shown.
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Ui/Game/Common/GmChat.h"
#include "Ui/Game/Common/GmCoreAction.h"
#include "Ui/Game/GmViewParts.h"
#include "View/Agent/AvApi.h"

namespace {

using PartyClient::Member;

struct Targeting {
    bool isSelectKeyHeld = false;
    uint32_t shownNames = 0;  // GmNameGroup
    float townAttacks = 0;    // recent attacks where there is no fighting; decreases by 1 per second
};
Targeting s_targeting;

bool IsDead(AgentId agent) { return AvGetAgentFlags(agent) & kStatusDead; }

// Observers can watch anybody. Others can watch themselves and, while they are dead, their party.
bool CanWatchPlayer(PlayerNumber player) {
    return player && (MsCliIsObserving() || player == MsCliGetPlayerNumber() ||
                      (GmViewIsOwnDead() && PyCliPartyFindPlayer(kPartyOwn, player)));
}

bool CanWatchAgent(AgentId agent) {
    if (const PlayerNumber player = AvGetAgentPlayerNumber(agent)) return CanWatchPlayer(player);
    return agent && (MsCliIsObserving() || agent == ChCliGetOwnAgentId() ||
                     (GmViewIsOwnDead() && (PyCliPartyFindMemberByAgent(kPartyOwn, agent) || ChCliIsMinion(agent))));
}

void Select(AgentId agent, PlayerNumber player, uint32_t flags) {
    if (AvAgentIsValid(agent)) AvSelectSetTarget(agent);
    if (!s_targeting.isSelectKeyHeld) {
        if (CanWatchPlayer(player))
            ChCliWatchPlayer(player);
        else if (CanWatchAgent(agent))
            ChCliWatchAgent(agent);
    }
    if (flags & kGmClickByMouse) GmCamResetInteractTimer();
    if (!(flags & kGmClickOnlySelects)) GmViewActOnAgent(agent, GmApproach::kAct, flags);
}

// Tells players who keep attacking that there is no fighting here.
void HintIfMapIsPeaceful() {
    constexpr TextId kTextNoFightingHere = 2243;
    constexpr uint32_t kPatience = 5, kHintMs = 15'000, kHintKind = 18;
    const uint32_t type = MsCliGetMapType();
    // Two types of towns without a name in MapType. In kMapTypeTown, the hint doesn't appear.
    const bool isPeaceful = type == 7 || type == 11;
    if (MsCliGetMapFlags() & kMapIsPvp || !isPeaceful) return;
    ++s_targeting.townAttacks;
    if (s_targeting.townAttacks < kPatience) return;
    s_targeting.townAttacks = 0;
    if (GmViewChildNotHiddenBy(kGmHint, kGmHiddenByPlayer))
        FrameBroadcast(kChCliHintShown,
                       {ChCliHint::kClientsOwn, TextEncodeId(kTextNoFightingHere), 0, kHintMs, kHintKind});
}

bool IsHarmless(AgentId agent) {
    const uint32_t side = AvGetAllegiance(agent);
    return side == kAllegianceAlly || side == kAllegianceAnimal || side == kAllegianceNeutral ||
           side == kAllegianceMinion;
}

AgentId GetAgent(const Member& member) {
    return member.kind == Member::kPlayer ? ChCliPlayerGetAgentId(member.id) : member.id;
}

void SelectMember(size_t index) {
    const std::span<const Member> members = PyCliPartyGetMembers(kPartyOwn);
    if (index >= members.size()) return;
    const Member member = members[index];
    FrameBroadcast(member.kind == Member::kPlayer ? kGmSelectPlayer : kGmSelectAgent, {kGmClickOnlySelects, member.id});
}

void CycleParty(bool isForward) {
    const std::span<const Member> members = PyCliPartyGetMembers(kPartyOwn);
    const size_t count = members.size();
    const bool isWatching = GmViewIsOwnDead();  // dead players watch the members, even those out of view
    const AgentId current = isWatching ? AvGetControlledAgent() : AvSelectGetTarget();
    // Without a current agent, a search would find members who are out of view: their agent is 0, too.
    size_t index = current ? std::ranges::find(members, current, GetAgent) - members.begin() : count;
    size_t candidates = count - 1;  // everybody but the current member
    if (index == count) {           // no member is chosen yet: begins with the first one, or backwards with the last
        index = isForward ? count - 1 : 0;
        candidates = count;
    }
    const size_t step = isForward ? 1 : count - 1;  // `count - 1` steps forward are one step back
    for (; candidates > 0; --candidates) {
        index = (index + step) % count;
        if (isWatching || AvAgentIsValid(GetAgent(members[index]))) return SelectMember(index);
    }
}

template <GmNameGroup kGroup>
void SelectNearest(GmKey) {
    AvSelectCycleFirst(GmViewNameMask(kGroup, GmNameMaskUse::kTargets));
}

template <GmNameGroup kGroup, bool kIsForward>
void Cycle(GmKey key) {
    const uint32_t mask = GmViewNameMask(kGroup, GmNameMaskUse::kTargets);
    const bool isForward = key.CyclesBackward() ? !kIsForward : kIsForward;
    if (isForward)
        AvSelectCycleNext(mask);
    else
        AvSelectCyclePrevious(mask);
}

void SelectCalledTarget(GmKey) {
    if (const PartyClient::Player* caller = PyCliGetMarkedPlayer(0))
        FrameBroadcast(kGmSelectAgent, {kGmClickOnlySelects, caller->markedAgent});
}

void SelectSelf(GmKey) {
    if (AvAgentIsValid(ChCliGetOwnAgentId())) AvSelectSetTarget(ChCliGetOwnAgentId());
}

void ShowNames(GmNameGroup group, bool isShown) {
    s_targeting.shownNames = isShown ? s_targeting.shownNames | group : s_targeting.shownNames & ~group;
    AvSetAlwaysNameMask(GmViewNameMask(s_targeting.shownNames, GmNameMaskUse::kNames));
}

uint32_t NotSelfUnlessObserving() { return MsCliIsObserving() ? 0 : uint32_t(kAvNotControlled); }

void ShowNearNames(bool showsFighters) {
    constexpr uint32_t kUsual = kAvItems | kAvWithMarker;
    constexpr uint32_t kFighters =
        kAvAllies | kAvAnimals | kAvHostiles | kAvNeutrals | kAvBystanders | kAvNoDeadHostiles | kAvBystandersLast;
    const bool isMatch = MsCliGetInstanceType() == kInstanceField && MsCliGetMapFlags() & kMapIsPvp;
    AvSetNearNameMask(showsFighters && isMatch ? kUsual | kFighters | NotSelfUnlessObserving() : kUsual);
}

void OnPreference(const PrefChange& change) {
    switch (change.index) {
        case kPrefTargetInFront: return AvSelectSetAutoInView(change.value);
        case kPrefTargetNearest: return AvSelectSetAutoNearest(change.value);
        case kPrefNameAllInMatches: return ShowNearNames(change.value);
    }
}

// Applies the preferences. This may select a target, whose name only appears if the view already listens to notices, so
// `prepare` would be too early.
void Begin() {
    s_targeting = {};
    AvSetAlwaysNameMask(0);
    for (uint32_t flag : {kPrefTargetInFront, kPrefTargetNearest, kPrefNameAllInMatches})
        OnPreference({flag, PrefGetFlag(flag)});
}

}  // namespace

bool GmViewIsOwnDead() { return IsDead(ChCliGetOwnAgentId()); }

bool GmViewIsSelectKeyHeld() { return s_targeting.isSelectKeyHeld; }

void GmViewActOnAgent(AgentId agent, GmApproach approach, uint32_t clickFlags) {
    if (!AvAgentIsValid(agent) || MsCliIsObserving()) return;
    const bool isSingleClick = clickFlags == kGmClickByMouse;
    if (isSingleClick && (!PrefGetFlag(kPrefMouseActs) || IsHarmless(agent))) return;

    const bool canAct = !s_targeting.isSelectKeyHeld && !GmViewIsOwnDead() && agent != ChCliGetOwnAgentId();
    GmCoreAction action = canAct ? GmCoreActionDefault(agent) : kGmActionNone;
    if (action != kGmActionNone) {
        if (approach == GmApproach::kOnlyGo && action != kGmActionTrade) action = kGmActionGoTo;
        if (action == kGmActionAttack) HintIfMapIsPeaceful();
        if (clickFlags & kGmClickByMouse) GmCamResetOrderTimer();
        GmCoreActionPerform(action, agent, isSingleClick);
    } else if (!isSingleClick && GmIsReportKeyDown()) {  // GmCoreActionPerform reports actions by itself
        constexpr uint32_t kCallDead = 0, kCallTarget = 10;
        ChCliCallOut(IsDead(agent) ? kCallDead : kCallTarget, agent);
    }
}

uint32_t GmViewNameMask(uint32_t groups, GmNameMaskUse use) {
    constexpr uint32_t kThings = kAvGadgets | kAvItems;
    const bool isInField = MsCliGetInstanceType() == kInstanceField;
    uint32_t mask = 0;
    // Towns have no foes. There, the keys for foes are about allies.
    if (groups & kGmNamesOfFoes) mask |= isInField ? kAvHostiles | kAvNoDeadHostiles : kAvAllies | kAvNotControlled;
    if (groups & kGmNamesOfOthers) {
        mask |= kAvBystanders | (use == GmNameMaskUse::kNames ? kThings : 0);
        mask |= isInField ? kAvAllies | kAvAnimals | kAvNeutrals | kAvBystandersLast | NotSelfUnlessObserving()
                          : kAvHenchmen;
    }
    if (groups & kGmNamesOfThings) mask |= kThings | kAvNoReservedItems;
    return mask;
}

extern const GmTopic kGmTargetTopic = {
    .commands =
        {
            {kCmdAct, kGmAlways, [](GmKey) { GmViewActOnAgent(AvSelectGetTarget(), GmApproach::kAct); }},
            {kCmdFollow, kGmPlaying, [](GmKey) { GmViewActOnAgent(AvSelectGetTarget(), GmApproach::kOnlyGo); }},
            {kCmdSelectOnly, kGmAlways, [](GmKey) { s_targeting.isSelectKeyHeld = true; },
             [] { s_targeting.isSelectKeyHeld = false; }},
            {kCmdShowOthers, kGmAlways, [](GmKey) { ShowNames(kGmNamesOfOthers, true); },
             [] { ShowNames(kGmNamesOfOthers, false); }},
            {kCmdShowFoes, kGmAlways, [](GmKey) { ShowNames(kGmNamesOfFoes, true); },
             [] { ShowNames(kGmNamesOfFoes, false); }},

            {kCmdNearestFoe, kGmAlways, SelectNearest<kGmNamesOfFoes>},
            {kCmdNextFoe, kGmAlways, Cycle<kGmNamesOfFoes, true>},
            {kCmdPreviousFoe, kGmAlways, Cycle<kGmNamesOfFoes, false>},
            {kCmdNearestAlly, kGmAlways, SelectNearest<kGmNamesOfOthers>},
            {kCmdNearestItem, kGmAlways, SelectNearest<kGmNamesOfThings>},
            {kCmdNextItem, kGmAlways, Cycle<kGmNamesOfThings, true>},
            {kCmdPreviousItem, kGmAlways, Cycle<kGmNamesOfThings, false>},
            {kCmdCalledTarget, kGmAlways, SelectCalledTarget},
            {kCmdTargetSelf, kGmAlways, SelectSelf},
            {kCmdClearTarget, kGmAlways, [](GmKey) { AvSelectSetTarget(0); }},

            {{kCmdPartyMember, 8}, kGmAlways, [](GmKey key) { SelectMember(key.index); }},
            {{kCmdPartyMember9, 4}, kGmAlways, [](GmKey key) { SelectMember(8 + key.index); }},
            {kCmdNextMember, kGmPlaying, [](GmKey key) { CycleParty(!key.CyclesBackward()); }},
            {kCmdPreviousMember, kGmPlaying, [](GmKey key) { CycleParty(key.CyclesBackward()); }},
        },
    .notices =
        {
            GmOn(kGmSelectAgent,
                 [](const GmSelectRequest& chosen) {
                     Select(chosen.id, AvGetAgentPlayerNumber(chosen.id), chosen.flags);
                 }),
            GmOn(kGmSelectPlayer,
                 [](const GmSelectRequest& chosen) {
                     Select(ChCliPlayerGetAgentId(chosen.id), chosen.id, chosen.flags);
                 }),
            GmOn(kGmQuerySelectKeyHeld, [](bool& answer) { answer = s_targeting.isSelectKeyHeld; }),
            GmOn(kPrefFlagChanged, OnPreference),
        },
    .begin = Begin,
    .update = [](float seconds) { s_targeting.townAttacks = std::max(s_targeting.townAttacks - seconds, 0.0f); },
};
