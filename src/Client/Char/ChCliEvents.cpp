// The server's numbered events about agents: their actions, values and appearance. An event first updates the agent's
// pools and record; then it is passed on to the agent's view.
#include <utility>

#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

// Events that come with a whole number. Those whose names begin with kNext say more about the event that follows.
enum class Event : uint32_t {
    kAppearance = 0,
    kAttackHits = 1,
    kAttackMisses = 2,
    kAttackStops = 3,
    kAttack = 4,
    kAuraOn = 6,
    kAuraOff = 7,
    kImmobile = 8,
    kQuake = 9,
    kCausedBySkill = 10,  // the skill that causes the next change of health
    kShowMarker = 11,
    kHideMarkers = 12,
    kHiddenComposites = 13,
    kItemWord = 14,
    kColourWord = 15,
    kNextAttackAlternates = 19,
    kEffectFromOther = 20,
    kEffect = 21,
    kAnimate = 22,
    kNextFlags = 23,
    kNextVariant = 24,
    kNextEmote = 25,
    kNextRankEmote = 26,
    kNextTitleEmote = 27,
    kAnimateLooping = 28,
    kGlow = 29,
    kGuild = 30,
    kGuildRefresh = 31,
    kFullHealth = 32,
    kStumble = 35,
    kLevel = 36,
    kLevelUp = 37,
    kAvoided = 38,
    kPickUp = 39,
    kEnergyMax = 41,
    kHealthMax = 42,
    kSkillHits = 46,
    kSkillMisses = 47,
    kInstantSkill = 48,
    kSkillStops = 49,
    kUseSkill = 50,
    kNumber = 54,
    kCastEnds = 58,
    kCastInterrupted = 59,
    kCast = 60,
    kCreated = 64,  // see ChCliGetCreatedAgent
    kTeamColor = 65,
    kSpecialIdle = 66,
};

// Events that come with a float, which is mostly a fraction of the agent's maximum energy or health.
// Those whose names begin with kShown are only shown, and change nothing.
enum class Amount : uint32_t {
    kDamage = 16,
    kCriticalDamage = 17,
    kShownDamage = 18,
    kEnergy = 33,
    kHealth = 34,
    kEnergyRate = 43,
    kHealthRate = 44,
    kEnergyChange = 52,
    kShownEnergyChange = 53,
    kHealthChange = 55,
    kShownHealthChange = 56,
    kNextCastDuration = 61,
    kEnergySpent = 62,
    kKnockDown = 63,
};

constexpr uint32_t kViewsOff = 0x2;  // in message 91: the agents' views get no numbered events
constexpr uint32_t kAnimationLoops = 0x10;
constexpr uint32_t kSpecialIdles = 6;
constexpr uint32_t kTeams = 7;
constexpr float kStumbleSeconds = 0.4f;

bool IsValid(Event event, AgentId agent, uint32_t other, uint32_t value) {
    switch (event) {
        case Event::kAppearance: return ProfessionAndCampaignExist(value);
        case Event::kAuraOn:
        case Event::kAuraOff: return value < kConstAuras;
        case Event::kShowMarker: return value < kConstNpcMarkers;
        case Event::kGlow: return value < kConstGlows;
        case Event::kEffectFromOther:
        case Event::kEffect: return value < kConstEffects;
        case Event::kCausedBySkill: return value < kConstSkills;
        case Event::kInstantSkill:
        case Event::kUseSkill:
        case Event::kCast: return value && value < kConstSkills;
        case Event::kAttack: return CharAgentFind(agent) && CharAgentFind(agent)->canAttack;
        case Event::kItemWord:
        case Event::kColourWord: return other < kChCliPieces;
        case Event::kEnergyMax:
        case Event::kHealthMax: return agent && value;
        case Event::kTeamColor: return agent && value <= kTeams;
        case Event::kFullHealth: return agent;
        case Event::kSpecialIdle: return agent && value <= kSpecialIdles;
        default: return true;
    }
}

bool IsValid(Amount kind, float amount) {
    switch (kind) {
        case Amount::kEnergy:
        case Amount::kHealth: return amount <= 1;
        case Amount::kDamage:
        case Amount::kCriticalDamage: return amount <= 0;  // damage is a negative change of health
        case Amount::kNextCastDuration:
        case Amount::kKnockDown: return amount >= 0;
        default: return true;
    }
}

void AgentPoolsUpdate(AgentPools& pools, Event event, uint32_t value) {
    const uint32_t now = AgGetServerTime();
    const bool isAlive = !(pools.status & kStatusDead);  // the pools of the dead stay empty when a maximum rises
    if (event == Event::kFullHealth) {
        RegenPoolSetRate(pools.health, now, 0);
        RegenPoolSetFraction(pools.health, now, 1);
    } else if (event == Event::kEnergyMax) {
        RegenPoolSetMax(pools.energy, now, value, isAlive);
        RegenPoolSetMax(pools.energyLimit, now, value, isAlive);
    } else if (event == Event::kHealthMax) {
        RegenPoolSetMax(pools.health, now, value, isAlive);
    }
}

void AgentPoolsChange(AgentPools& pools, Amount kind, float fraction) {
    const uint32_t now = AgGetServerTime();
    auto at = [&](const RegenPool& pool) { return RegenPoolValueAt(pool, now); };
    auto add = [&](RegenPool& pool, float base) { RegenPoolSetFrom(pool, now, base, fraction * pool.maximum); };
    switch (kind) {
        case Amount::kDamage:  // kCriticalDamage doesn't change the pool
        case Amount::kHealthChange: add(pools.health, at(pools.health)); break;
        case Amount::kEnergyChange:
        case Amount::kEnergySpent:  // energy above the limit is lost
            add(pools.energy, std::min(at(pools.energy), at(pools.energyLimit)));
            break;
        case Amount::kEnergy: RegenPoolSetFraction(pools.energy, now, fraction); break;
        case Amount::kHealth: RegenPoolSetFraction(pools.health, now, fraction); break;
        case Amount::kEnergyRate: RegenPoolSetRate(pools.energy, now, fraction * pools.energy.maximum); break;
        case Amount::kHealthRate: RegenPoolSetRate(pools.health, now, fraction * pools.health.maximum); break;
        default: break;
    }
}

void CharAgentSetValue(CharAgent& character, Event event, AgentId other, uint32_t value) {
    const bool attacks = event == Event::kAttack || event == Event::kUseSkill;
    if (attacks && AgAgentExists(other)) character.attackTime = std::max(AgGetServerTime(), 1u);  // 0 stands for none
    if (attacks || event == Event::kCast) character.Face(other);
    if (event == Event::kImmobile) character.SetImmobile(value);
    if (event == Event::kHiddenComposites) character.hiddenComposites = value;
}

AvCharAction TakeAnimation(Event event, uint32_t sequence) {
    const auto next = std::exchange(ChCliMap().nextAnimation, {});
    if (event == Event::kAnimateLooping) return AvAction::Animate{sequence, next.flags | kAnimationLoops, next.variant};
    if (next.rankEmote) return AvAction::RankEmote{sequence, next.rankEmote};
    if (next.titleEmote) return AvAction::TitleEmote{sequence, next.titleEmote};
    if (next.emote) return AvAction::Emote{sequence, next.emote};
    return AvAction::Animate{sequence, next.flags, next.variant};
}

void Show(Event event, AgentId agent, uint32_t other, uint32_t value) {
    constexpr uint32_t kOrdinaryAttack = 0;
    ChCliMapState& map = ChCliMap();
    AgentViews& views = Views();
    auto act = [&](const AvCharAction& action) { views.AvQueueCharAction(agent, action); };
    auto show = [&](const AvCharEffect& effect) { views.AvQueueCharEffect(agent, effect); };
    auto change = [&](const AvCharChange& effect) { views.AvQueueCharEffectOrRecord(agent, effect); };
    auto dress = [&](uint32_t& word) {
        word = value;
        views.AvRebuildModel(agent);
    };
    switch (event) {
        case Event::kAttack: return act(AvAction::Attack{other, kOrdinaryAttack});
        case Event::kAttackHits: return act(AvAction::AttackHits{});
        case Event::kAttackMisses: return act(AvAction::AttackMisses{});
        case Event::kAttackStops: return act(AvAction::AttackStops{});
        case Event::kUseSkill: return act(AvAction::UseSkill{other, value});
        case Event::kSkillHits: return act(AvAction::SkillHits{});
        case Event::kSkillMisses: return act(AvAction::SkillMisses{});
        case Event::kSkillStops: return act(AvAction::SkillStops{});
        case Event::kCast: return act(AvAction::Cast{other, value});
        case Event::kCastEnds: return act(AvAction::CastEnds{});
        case Event::kCastInterrupted: return act(AvAction::CastInterrupted{});
        case Event::kPickUp: return act(AvAction::PickUp{value});
        case Event::kHiddenComposites: return act(AvAction::ReattachComposites{});
        case Event::kNextAttackAlternates: return views.AvAlternateNextAttack(agent);
        case Event::kInstantSkill: return FrameBroadcast(kChCliInstantSkillUsed, {agent, value});

        case Event::kNextVariant: map.nextAnimation.variant = value; return;
        case Event::kNextFlags: map.nextAnimation.flags = value; return;
        case Event::kNextEmote: map.nextAnimation.emote = value; return;
        case Event::kNextRankEmote: map.nextAnimation.rankEmote = value; return;
        case Event::kNextTitleEmote: map.nextAnimation.titleEmote = value; return;
        case Event::kAnimate:
        case Event::kAnimateLooping: return act(TakeAnimation(event, value));

        case Event::kAuraOn:
        case Event::kAuraOff: return show(AvEffect::Aura{value, event == Event::kAuraOn});
        case Event::kQuake: return show(AvEffect::Quake{});
        case Event::kEffectFromOther: return show(AvEffect::Model{other, value});
        case Event::kEffect: return show(AvEffect::Model{agent, value});
        case Event::kStumble: return show(AvEffect::KnockDown{kStumbleSeconds});
        case Event::kAvoided: return show(AvEffect::Avoided{other, value});
        case Event::kNumber: return show(AvEffect::Number{value});

        case Event::kEnergyMax: return change(AvEffect::MeterMax{kAvEnergy, value});
        case Event::kHealthMax: return change(AvEffect::MeterMax{kAvHealth, value});
        case Event::kFullHealth:
            change(AvEffect::MeterRate{kAvHealth, 0});
            return views.AvSetMeterValue(agent, kAvHealth, 1);

        case Event::kAppearance: return dress(map.agents[agent].appearance);
        case Event::kItemWord: return dress(map.agents[agent].itemWords[other]);
        case Event::kColourWord: return dress(map.agents[agent].colourWords[other]);
        case Event::kShowMarker: return views.AvShowMarker(agent, value);
        case Event::kHideMarkers: return views.AvHideMarkers(agent);
        case Event::kGlow: return views.AvSetGlow(agent, value);
        case Event::kGuild: return views.AvSetGuild(agent, value);
        case Event::kGuildRefresh: return views.AvRefreshGuild(agent, value);
        case Event::kTeamColor: return views.AvSetTeamColor(agent, value);
        case Event::kSpecialIdle: return views.AvSetSpecialIdle(agent, value);
        case Event::kLevel: map.agents[agent].level = value; return views.AvSetLevel(agent, value);
        case Event::kLevelUp:
            HeroSetLevel(agent, value);  // kLevel doesn't change the hero's level
            map.agents[agent].level = value;
            return views.AvShowLevelUp(agent, value);
        default: return;
    }
}

void Show(Amount kind, AgentId agent, AgentId source, float amount) {
    using AvEffect::Damage, AvEffect::MeterChange;
    constexpr uint32_t kNoSkill = 0;
    constexpr bool kOnlyShown = true;  // the meter itself doesn't change
    AgentViews& views = Views();
    auto change = [&](const AvCharChange& effect) { views.AvQueueCharEffectOrRecord(agent, effect); };
    auto takeSkill = [] { return std::exchange(ChCliMap().skillOfNextHealthChange, 0); };
    switch (kind) {
        case Amount::kDamage: return change(Damage{source, amount, takeSkill(), 0});
        case Amount::kCriticalDamage: return change(Damage{source, amount, takeSkill(), Damage::kCritical});
        case Amount::kShownDamage: return change(Damage{source, amount, takeSkill(), Damage::kOnlyShown});
        case Amount::kEnergy: return views.AvSetMeterValue(agent, kAvEnergy, amount);
        case Amount::kHealth: return views.AvSetMeterValue(agent, kAvHealth, amount);
        case Amount::kEnergyRate: return change(AvEffect::MeterRate{kAvEnergy, amount});
        case Amount::kHealthRate: return change(AvEffect::MeterRate{kAvHealth, amount});
        case Amount::kEnergyChange: return change(MeterChange{source, kAvEnergy, amount, kNoSkill, !kOnlyShown});
        case Amount::kShownEnergyChange: return change(MeterChange{source, kAvEnergy, amount, kNoSkill, kOnlyShown});
        case Amount::kHealthChange: return change(MeterChange{source, kAvHealth, amount, takeSkill(), !kOnlyShown});
        case Amount::kShownHealthChange: return change(MeterChange{source, kAvHealth, amount, takeSkill(), kOnlyShown});
        case Amount::kEnergySpent: return change(AvEffect::EnergyChange{amount});
        case Amount::kNextCastDuration: return views.AvQueueCharAction(agent, AvAction::NextCastDuration{amount});
        case Amount::kKnockDown: return views.AvQueueCharEffect(agent, AvEffect::KnockDown{amount});
    }
}

// `other` is another agent or, for kItemWord and kColourWord, the number of a piece of clothing.
void OnEventOfTwo(uint32_t number, AgentId agent, uint32_t other, uint32_t value) {
    const Event event = Event(number);
    if (!GameMsgRequire(IsValid(event, agent, other, value))) return;
    ChCliMapState& map = ChCliMap();
    AgentPoolsUpdate(map.pools[agent], event, value);
    if (CharAgent* character = CharAgentFind(agent)) CharAgentSetValue(*character, event, other, value);
    if (event == Event::kCausedBySkill) map.skillOfNextHealthChange = value;
    if (event == Event::kCreated) map.createdAgent = agent;
    // Without views, the values that Show stores are lost, too, such as the agent's level.
    if (!map.isWithoutViews) Show(event, agent, other, value);
}

void OnAmountOfTwo(uint32_t number, AgentId agent, AgentId source, float amount) {
    const Amount kind = Amount(number);
    if (!GameMsgRequire(agent && IsValid(kind, amount))) return;
    AgentPoolsChange(ChCliMap().pools[agent], kind, amount);
    if (!ChCliMap().isWithoutViews) Show(kind, agent, source, amount);
}

void OnEvent(uint32_t event, AgentId agent, uint32_t value) { OnEventOfTwo(event, agent, 0, value); }
void OnAmount(uint32_t kind, AgentId agent, float amount) { OnAmountOfTwo(kind, agent, 0, amount); }

void OnEnergyLimit(AgentId agent, float fraction, float rate) {
    if (!GameMsgRequire(agent && fraction <= 1)) return;
    RegenPool& limit = ChCliMap().pools[agent].energyLimit;
    RegenPoolSetFraction(limit, AgGetServerTime(), fraction);
    RegenPoolSetRate(limit, AgGetServerTime(), rate * limit.maximum);
    Views().AvQueueCharEffectOrRecord(agent, AvEffect::MeterReport{kAvEnergy, fraction, rate});
}

template <class Effect>
void OnStatus(AgentId agent, uint32_t status) {
    if (!GameMsgRequire(agent)) return;
    AgentPools& pools = ChCliMap().pools[agent];
    pools.status = status;
    if (status & kStatusDead)
        for (RegenPool* pool : {&pools.health, &pools.energy, &pools.energyLimit})
            *pool = {.value = 0, .maximum = pool->maximum, .rate = 0, .time = AgGetServerTime()};
    Views().AvQueueCharEffectOrRecord(agent, Effect{status});
    if (CharAgent* character = CharAgentFind(agent)) character->SetStatus(status);
}

void OnViewFlags(uint32_t flags) { ChCliMap().isWithoutViews = flags & kViewsOff; }

void OnMorale(AgentId agent, uint32_t morale) {
    ChCliMap().morale[agent] = int32_t(morale);
    FrameBroadcast(kChCliMoraleChanged, {agent, morale});
}

void OnDisplayValue(AgentId agent, uint32_t value) {
    ChCliMap().displayValues[agent] = int32_t(value);
    FrameBroadcast(kChCliDisplayValueChanged, {agent, value});
}

constexpr MsgRecvDef kReceives[] = {
    R<91, OnViewFlags, U32>,
    R<148, OnDisplayValue, Agent, U32>,
    R<157, OnMorale, Agent, U32>,
    R<158, OnEnergyLimit, Agent, Real, Real>,
    R<160, OnEvent, U32, Agent, U32>,
    R<161, OnEventOfTwo, U32, Agent, Id, U32>,
    R<163, OnAmount, U32, Agent, Real>,
    R<164, OnAmountOfTwo, U32, Agent, Id, Real>,
    R<241, OnStatus<AvEffect::StatusReport>, Agent, U32>,
    R<242, OnStatus<AvEffect::StatusChange>, Agent, U32>,
};

}  // namespace

void ChCliEventsRegister() { GameMsgJoin({}, kReceives); }

ChCliEnergyAndHealth ChCliAgentGetEnergyAndHealth(AgentId agent) {
    const AgentPools& pools = FindOrBlank(ChCliMap().pools, agent);
    auto at = [](const RegenPool& pool) { return RegenPoolValueAt(pool, AgGetServerTime()); };
    return {at(pools.energy), at(pools.energyLimit), at(pools.health)};
}

int32_t ChCliMoraleGet(AgentId agent) { return FindOrBlank(ChCliMap().morale, agent); }
int32_t ChCliAgentGetDisplayValue(AgentId agent) { return FindOrBlank(ChCliMap().displayValues, agent); }
AgentId ChCliGetCreatedAgent() { return ChCliMap().createdAgent; }
