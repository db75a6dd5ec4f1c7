#include "sample/servers/Game/Fight.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Const/ConstSkill.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Ground.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/PlayerBasics.h"
#include "sample/servers/Game/Skills.h"
#include "sample/servers/Game/Travel.h"

struct Fight::Breed {
    const char16_t* key;
    uint32_t npc, model;
    uint8_t percent;                   // its size
    uint32_t name, level, experience;  // `name`: the id of a text
    float health, damage, speed;
    float aggroRadius, leash;  // how near players may come before it attacks; how far from its home it fights
    std::string_view loot;
    uint32_t lootCount;
    uint32_t skill = 0;   // hurts all opponents who are near when the cast ends; 0: none
    uint32_t advice = 0;  // the id of a text for players who have fallen to it; 0: none
};

namespace {

using namespace GameMessages;

// What the messages kEvent and kAmount can report.
constexpr uint32_t kCausedBySkill = 10;  // names the skill that causes the next change of health
constexpr uint32_t kBlocks = 38;
constexpr uint32_t kDamage = 16, kEnergy = 33, kHealth = 34, kEnergyRate = 43, kHealthRate = 44, kHealing = 55;

constexpr uint32_t kFirebolt = 4, kArrow = 5;  // effects that serve as missiles
constexpr uint32_t kDead = 0x10;
constexpr float kBlowReach = 100, kMissileReach = 900;  // how far blows reach, and missiles
constexpr float kEnergyPerSecond = 1;
constexpr int32_t kSpawnAfterRemovalMs = 3000;      // from the removal of a foe's corpse to the arrival of the next foe
constexpr int32_t kSwingMs = 1300, kBiteMs = 1800;  // from one blow to the next: of a player, and of a foe
constexpr int32_t kBlowMs = 500;                    // until a blow lands
constexpr int32_t kLookMs = 400, kPlayersLookMs = 200;  // how often a foe, or a player, looks where the target is now
constexpr uint32_t kBlowsBeforeSkill = 4;               // how often a foe strikes before it uses its skill
constexpr float kRoamingSpeed = 80;
// How far a foe roams until the player looks again.
constexpr float kRoamedPerLook = kRoamingSpeed * kPlayersLookMs / 1000;
constexpr int32_t kStepAsideMs = 500;  // the time for a step aside

constexpr uint32_t kBreakingWave = 201;  // a skill that players can't have

constexpr Fight::Breed kBreeds[] = {
    // clang-format off
    // key        npc    model  percent    name  level  experience
    //    health  damage  speed  aggroRadius  leash  loot  lootCount  skill  advice
    {u"wolves",    50, 1352001,     100, 100011,     3,        100,
             120,      8,   260,         350,  1500, "claw",       1},
    {u"beetles",   51, 1352002,     100, 100216,     1,         40,
              45,      4,   160,           0,  1500, "coins",     12},
    // A long leash, because players who step back from each wave lead it far inland.
    {u"saltback",  49, 1352003,     220, 100217,    22,        800,
             850,     17,   240,           0,  2500, "shell",      1, kBreakingWave, 100218},
    // clang-format on
};

float Around(float middle, float spread) { return middle + spread * (float(MakeRandom() % 201) / 100 - 1); }

Bytes IsInNobodysWay(uint32_t agent) { return Message(kAgentFlags).U32(agent).U8(0); }

uint32_t MissileOf(const Player& player) {
    const Item* weapon = player.Get<Bags>().Wielded();
    if (!weapon) return 0;
    const ItemKindType type = weapon->kind->type;
    return type == kTypeBow ? kArrow : type == kTypeWand || type == kTypeStaff ? kFirebolt : 0;
}

}  // namespace

void Fight::Tell(uint32_t event, uint32_t agent, uint32_t other, uint32_t value) const {
    SendToMap(Message(kEventOfTwo).U32(event).U32(agent).U32(other).U32(value));
    const bool turnsToOther = event == kAttacks || event == kUsesSkill || event == kCasts;
    if (!turnsToOther) return;
    for (const Player* viewer : PlayersInMap()) viewer->Get<Moving>().RecordFacing(agent, other);
}
void Fight::TellAmount(uint32_t event, const Fighter& fighter, uint32_t source, float amount) const {
    SendToMap(Message(kAmountOfTwo).U32(event).U32(fighter.agent).U32(source).Float(amount));
}

Fight::Foe* Fight::LivingFoe(uint32_t agent) const {
    const auto foe = std::ranges::find(Foes(), agent, &Foe::agent);
    return foe != Foes().end() && foe->health > 0 ? &*foe : nullptr;
}
Fight* Fight::PlayerWith(uint32_t agent) const {
    for (const Player* player : PlayersInMap())
        if (player->HasAgent() && player->number == agent) return &player->Get<Fight>();
    return nullptr;
}
Fight::Fighter* Fight::Find(uint32_t agent) const {
    if (Foe* foe = LivingFoe(agent)) return foe;
    Fight* player = PlayerWith(agent);
    return player ? &player->m_own : nullptr;
}
Place Fight::PlaceOf(const Fighter& fighter) const { return m_player.Get<Moving>().PlaceOf(fighter.agent).value(); }

void Fight::OnEnter() {
    if (m_player.HasAgent()) {
        // The first tick adds the health that weapon and shield give.
        const auto health = float(PlayersHealth(m_player.character.level));
        m_own = {.agent = m_player.number, .maxHealth = health, .health = health};
        m_energy = kPlayersEnergy;
    }
    if (OthersInMap().empty()) Foes() = ReadFoes();  // the first player in a map finds all foes alive and at home
    for (const Breed& breed : kBreeds) {
        constexpr uint32_t kLeavesCorpse = 0x8, kProfession = 1;
        if (std::ranges::find(Foes(), &breed, &Foe::breed) == Foes().end()) continue;
        const uint32_t look = uint32_t(breed.percent) << 24;  // the top byte is the size
        Bytes npc = Message(kNpcDescribed).U32(breed.npc).U32(breed.model).U32(0).U32(look).U32(0);
        Send(npc.U32(kLeavesCorpse).U8(kProfession).U8(breed.level).CountedText(EncodeText(breed.name)));
    }
    for (const Foe& foe : Foes()) {
        const bool isCorpseThere = foe.restMs >= kSpawnAfterRemovalMs;
        if (foe.health > 0 || isCorpseThere) ShowFoeToPlayer(foe);
    }
}

void Fight::ShowTo(Player& viewer) const {
    if (!m_player.HasAgent()) return;
    viewer.Tell(Message(kAmountOfTwo).U32(kEnergy).U32(m_own.agent).U32(0).Float(m_energy / kPlayersEnergy));
    viewer.Tell(
        Message(kAmountOfTwo).U32(kEnergyRate).U32(m_own.agent).U32(0).Float(kEnergyPerSecond / kPlayersEnergy));
    ShowHealth(viewer, m_own);
}

void Fight::ShowHealth(Player& viewer, const Fighter& fighter) {
    const uint32_t agent = fighter.agent;
    viewer.Tell(Message(kAttackTiming).U32(agent).Float(kSwingMs / 1000.f).Float(1));
    viewer.Tell(Message(kEvent).U32(kMaxHealth).U32(agent).U32(uint32_t(fighter.maxHealth)));
    const auto showMeter = [&](uint32_t meter, float amount) {
        viewer.Tell(Message(kAmountOfTwo).U32(meter).U32(agent).U32(0).Float(amount / fighter.maxHealth));
    };
    showMeter(kHealth, fighter.health);
    showMeter(kHealthRate, fighter.healthRate);
    viewer.Tell(Message(kAgentStatus).U32(agent).U32(fighter.health > 0 ? 0 : kDead));
}

void Fight::OnMessage(const ClientMessage& message) {
    if (message.id == kUseAttackSkill || message.id == kUseSkill)
        return Want(message.Number(0), message.Number(1), message.Number(2));
    if (m_own.health <= 0) return;
    const uint32_t foe = message.id == kAttack ? message.Number(0) : 0;
    const bool isFoughtAlready = foe && foe == m_own.target;
    if (isFoughtAlready || !Moving::EndsCurrentAction(message)) return;
    BreakOffAction();
    m_own.target = LivingFoe(foe) ? foe : 0;  // scenes handle attacks on their own foes
}

bool Fight::OnCommand(std::u16string_view line) {
    if (line != u"health") return false;
    for (Player* viewer : PlayersInMap()) ShowTo(*viewer);
    return true;
}

void Fight::OnTick(uint32_t ms) {
    AdvancePlayer(ms);
    const auto first = std::ranges::find_if(
        m_world.players, [this](const Player* player) { return player->hasEntered && player->map == m_player.map; });
    // The foes of a map act once per tick, not once per player. So the first player in the map moves them.
    if (first == m_world.players.end() || *first != &m_player) return;
    for (Foe& foe : Foes()) AdvanceFoe(foe, ms);
}

// Lets time pass for a fighter: effects run out, and health falls or rises. The clients compute the health by
// themselves, from the rate.
void Fight::Age(Fighter& fighter, uint32_t ms, bool isAtPeace) {
    constexpr float kPlayersRecovery = 6;       // health per second
    constexpr float kFoesRecoverySeconds = 20;  // from 0 to full health
    for (auto& [skill, effect] : fighter.effects) {
        if (!CountDownEnds(effect.leftMs, ms)) continue;
        effect.strength = 0;
        if (&fighter == &m_own) Send(Message(kBuffRemoved).U32(m_own.agent).U32(kFirstEffectId + skill));
    }
    if (fighter.health <= 0) return;
    fighter.health = std::min(fighter.health + fighter.healthRate * float(ms) / 1000, fighter.maxHealth);
    if (fighter.health <= 0) return Die(fighter);
    const float loss = fighter.effects[kDeepCut].strength + fighter.effects[kBitterDraught].strength;
    const bool recovers = isAtPeace && fighter.health < fighter.maxHealth;
    const float recovery = &fighter == &m_own ? kPlayersRecovery : fighter.maxHealth / kFoesRecoverySeconds;
    const float rate = loss > 0 ? -loss : recovers ? recovery : 0;
    if (!Assign(fighter.healthRate, rate)) return;
    TellAmount(kHealthRate, fighter, 0, rate / fighter.maxHealth);
    // Corrects the clients, which compute the health by themselves and may be a little off.
    if (fighter.health == fighter.maxHealth) TellAmount(kHealth, fighter, 0, 1);
}

void Fight::Hurt(Fighter& victim, const Fighter& source, float damage, uint32_t skill) {
    if (Foe* foe = LivingFoe(victim.agent)) {
        if (!foe->target) foe->restMs = 0;  // a foe that was only roaming strikes back at once
        foe->target = source.agent;
        foe->attackers.insert(m_player.character.Id());
    }
    if (damage <= 0) return;
    if (skill) Tell(kCausedBySkill, victim, 0, skill);
    TellAmount(kDamage, victim, source.agent, -damage / victim.maxHealth);
    victim.health -= damage;
    if (victim.health <= 0) Die(victim);
}

void Fight::Heal(Fighter& wounded, uint32_t healer, float amount, uint32_t skill) const {
    if (wounded.health <= 0) return;
    Tell(kCausedBySkill, wounded, 0, skill);
    wounded.health = std::min(wounded.health + amount, wounded.maxHealth);
    TellAmount(kHealing, wounded, healer, amount / wounded.maxHealth);
}

// Tells the player, and the members of the party who can help, that the player has fallen.
size_t Fight::TellPartyOfFall() const {
    constexpr uint32_t kWakesSoon = 100349, kCanBeHelped = 100350, kNeedsHelp = 100351;  // the ids of texts
    std::vector<Player*> helpers = m_player.Get<Party>().OtherMembersInMap();
    std::erase_if(helpers, [](const Player* member) { return member->Get<Fight>().HasFallen(); });
    Notify(m_player, EncodeText(helpers.empty() ? kWakesSoon : kCanBeHelped));
    for (Player* helper : helpers) Notify(*helper, EncodeText(kNeedsHelp, m_player.character.name));
    return helpers.size();
}

void Fight::Die(Fighter& fighter) {
    // The time until a foe comes back, or a player: alone, or while others could still help.
    constexpr int32_t kFoeMs = 30'000, kAloneMs = 6000, kWithHelpersMs = 15'000;
    int32_t restMs = kFoeMs;
    if (&fighter == &m_own) {
        restMs = TellPartyOfFall() > 0 ? kWithHelpersMs : kAloneMs;
        BreakOffAction();
        m_player.Get<Moving>().Halt();
        m_player.Get<PlayerBasics>().StopDancing();
    } else {
        for (const Player* player : PlayersInMap()) player->Get<Moving>().Halt(fighter.agent);
        SendToMap(IsInNobodysWay(fighter.agent));
        // The client drops the item as the foe falls, so the client has to know the item before it learns of the death.
        RewardOpponentsOf(*std::ranges::find(Foes(), fighter.agent, &Foe::agent));
    }
    // Corrects the clients, which compute the health and its rate by themselves and may be a little off.
    for (uint32_t meter : {kHealthRate, kHealth}) TellAmount(meter, fighter, 0, 0);
    SendToMap(Message(kAgentStatusChange).U32(fighter.agent).U32(kDead));
    fighter.health = fighter.healthRate = 0;
    fighter.target = 0;
    fighter.blowMs = 0;
    fighter.restMs = restMs;
}

std::vector<Fight::Foe> Fight::ReadFoes() const {
    std::vector<Foe> foes;
    const std::u16string section = MapSettingsSection(m_player.map);
    for (const Breed& breed : kBreeds) {
        auto at = [&](uint32_t i) { return ProfileGetFloat(m_world.settings, section.c_str(), breed.key, NAN, i); };
        for (uint32_t i = 0; !std::isnan(at(i + 1)); i += 2) {  // NAN: the list has ended
            const Fighter fighter = {
                .agent = kFirstFoe + uint32_t(foes.size()), .maxHealth = breed.health, .health = breed.health};
            foes.push_back({fighter, &breed, {at(i), at(i + 1), 0}});
        }
    }
    return foes;
}

void Fight::ShowFoeToPlayer(const Foe& foe) const {
    Moving& moving = m_player.Get<Moving>();
    const std::vector<Player*> others = OthersInMap();
    const Moving* theirs = others.empty() ? nullptr : &others[0]->Get<Moving>();
    const std::optional<Place> seen = theirs ? theirs->PlaceOf(foe.agent) : std::nullopt;  // where others see the foe
    Send(Message(kAgentStatus).U32(foe.agent).U32(0));  // an earlier foe with this number may have died
    moving.ShowCharacter(foe.agent, foe.breed->npc, seen.value_or(foe.home), SideTag("foe1"));
    if (seen) moving.CopyAgentFrom(*theirs, foe.agent);
    Send(Message(kEvent).U32(kLevel).U32(foe.agent).U32(foe.breed->level));
    // If an earlier foe had this number, the client still has the energy of that foe: 0, because it is dead.
    Send(Message(kAmountOfTwo).U32(kEnergy).U32(foe.agent).U32(0).Float(1));
    ShowHealth(m_player, foe);
    if (foe.health <= 0) Send(IsInNobodysWay(foe.agent));
}

// Gives the foe a new agent number. So a player who had selected it before it died doesn't attack it now.
void Fight::Spawn(Foe& foe) {
    constexpr uint32_t kLives = 10;  // how many times a foe comes back before its first number is used again
    const auto foes = uint32_t(Foes().size());
    foe.agent = kFirstFoe + (foe.agent - kFirstFoe + foes) % (kLives * foes);
    foe.health = foe.maxHealth;
    foe.skillInUse = nullptr;
    foe.attackers.clear();
    for (const Player* player : PlayersInMap()) player->Get<Fight>().ShowFoeToPlayer(foe);
}

// Returns the players in the map who have hurt the foe, and the members of their parties.
std::vector<Player*> Fight::OpponentsOf(const Foe& foe) const {
    std::vector<Player*> players = PlayersInMap();
    std::erase_if(players, [&](const Player* player) {
        return std::ranges::none_of(player->Get<Party>().MembersInMap(), [&](const Player* member) {
            return foe.attackers.contains(member->character.Id());
        });
    });
    return players;
}

// Gives each opponent experience and an item. The item lies beside the corpse, where its new owner sees it best:
// neither under the corpse nor behind the owner's back.
void Fight::RewardOpponentsOf(const Foe& foe) const {
    constexpr float kFullSizeRadius = 35;  // of a corpse of 100 percent
    constexpr float kToTheSide = std::numbers::pi_v<float> / 4;
    const float radius = kFullSizeRadius * float(foe.breed->percent) / 100;
    const Place corpse = PlaceOf(foe);
    for (const Player* opponent : OpponentsOf(foe)) {
        LogPrintfW(kLogNotice, u"game: %s has felled agent %u", opponent->character.name.c_str(), foe.agent);
        opponent->Get<Skills>().GainExperience(foe.breed->experience);
        const float angle = kToTheSide + std::atan2(opponent->place.y - corpse.y, opponent->place.x - corpse.x);
        const Place beside = {corpse.x + radius * std::cos(angle), corpse.y + radius * std::sin(angle), corpse.plane};
        opponent->Get<Ground>().Drop(Item::Make(foe.breed->loot, foe.breed->lootCount), beside, opponent->number,
                                     foe.agent);
    }
}

// Returns the player whom the foe attacks, or null. The foe attacks the same player until that player falls or gets too
// far away, or another one hurts the foe. Without a target, it chooses a player who comes too close.
Player* Fight::ChoosePrey(Foe& foe) const {
    const std::vector<Player*> players = PlayersInMap();
    auto find = [&](auto isMeant) {
        const auto found = std::ranges::find_if(players, [&](const Player* player) {
            return player->Get<Fight>().m_own.health > 0 && Distance(foe.home, player->place) < foe.breed->leash &&
                   isMeant(player);
        });
        return found == players.end() ? nullptr : *found;
    };
    if (Player* prey = find([&](const Player* player) { return player->number == foe.target; })) return prey;
    if (std::exchange(foe.target, 0)) Tell(kStops, foe);
    Player* prey =
        find([&](const Player* player) { return Distance(PlaceOf(foe), player->place) < foe.breed->aggroRadius; });
    if (prey) {
        foe.target = prey->number;
        foe.restMs = 0;
    }
    return prey;
}

void Fight::AdvanceFoe(Foe& foe, uint32_t ms) {
    constexpr float kRoamingRange = 160, kGap = 70;
    const std::vector<Player*> viewers = PlayersInMap();
    auto walkTowards = [&](Place goal, float speed, float gap) {
        for (const Player* viewer : viewers) viewer->Get<Moving>().WalkTowards(foe.agent, goal, speed, gap);
    };
    Age(foe, ms, !foe.target);
    CountDown(foe.restMs, ms);
    if (foe.health <= 0) {
        // Stays true until the foe returns, but only the first call of RemoveFromView has an effect.
        if (foe.restMs < kSpawnAfterRemovalMs)
            for (const Player* viewer : viewers) viewer->Get<Moving>().RemoveFromView(foe.agent);
        if (!foe.restMs) Spawn(foe);
        return;
    }
    // A foe that has a target may still be unhurt, because some spells only hurt it gradually.
    const bool hasRecovered = !foe.target && foe.health == foe.maxHealth;
    if (hasRecovered) foe.attackers.clear();
    if (foe.skillInUse) {
        if (CountDownEnds(foe.blowMs, ms)) FinishFoesSkill(foe);
        return;
    }
    const Player* prey = ChoosePrey(foe);
    if (CountDownEnds(foe.blowMs, ms) && prey) prey->Get<Fight>().SufferBite(foe);
    if (foe.restMs) return;

    const float pace = 1 - foe.effects[kLullaby].strength / 100;
    if (!prey) {
        foe.blows = 0;
        walkTowards({Around(foe.home.x, kRoamingRange), Around(foe.home.y, kRoamingRange), 0}, kRoamingSpeed, 0);
        foe.restMs = int32_t(Around(7000, 3000));
    } else if (Distance(PlaceOf(foe), prey->place) > kBlowReach) {
        walkTowards(prey->place, foe.breed->speed * pace, kGap);
        foe.restMs = kLookMs;
    } else {
        for (const Player* viewer : viewers) viewer->Get<Moving>().Halt(foe.agent);
        if (foe.breed->skill && foe.blows == kBlowsBeforeSkill) return BeginFoesSkill(foe, foe.breed->skill);
        ++foe.blows;
        Tell(kAttacks, foe, prey->number);
        foe.blowMs = kBlowMs;
        foe.restMs = int32_t(kBiteMs / pace);
    }
}

void Fight::SufferBite(const Foe& foe) {
    Tell(kHits, foe);
    const bool isBlocked = float(MakeRandom() % 100) < m_own.effects[kHoldTheLine].strength;
    if (isBlocked) return Tell(kBlocks, m_own, foe.agent);
    HurtPlayer(foe, std::round(Around(foe.breed->damage, 2)));
}

void Fight::HurtPlayer(const Foe& foe, float damage, uint32_t skill) {
    Hurt(m_own, foe, damage - m_own.effects[kLanternWard].strength, skill);
    if (HasFallen() && foe.breed->advice) Notify(m_player, EncodeText(foe.breed->advice));
}

void Fight::AdvancePlayer(uint32_t ms) {
    const bool isAtPeace = std::ranges::find(Foes(), m_own.agent, &Foe::target) == Foes().end();
    Age(m_own, ms, isAtPeace);
    m_energy = std::min<float>(m_energy + kEnergyPerSecond * float(ms) / 1000, kPlayersEnergy);
    if (CountDownEnds(m_own.restMs, ms) && m_own.health <= 0) Revive(m_player.Get<Travel>().FreeStart());
    if (m_own.health <= 0) return;
    UpdateMaxHealth();
    if (CountDownEnds(m_own.blowMs, ms)) {
        if (m_using) {
            const Use finished = *m_using;
            m_using.reset();
            Finish(finished);
        } else if (Foe* foe = LivingFoe(m_own.target)) {
            Tell(kHits, m_own);
            Strike(*foe);
        }
    }
    const bool cutsIn = m_wanted && m_wanted->skill->type != kSkillTypeAttack;  // needn't wait for the next blow
    if (!m_own.blowMs && (!m_own.restMs || cutsIn)) BeginAction();
}

// Begins the skill that the player has asked for, or else the next blow. If the target is too far away, the player goes
// there first.
void Fight::BeginAction() {
    const SkillRecord* skill = m_wanted ? m_wanted->skill : nullptr;
    const uint32_t target = skill ? m_wanted->target : m_own.target;
    const Fighter* found = Find(target);
    if (!found) return BreakOffAction();
    if (skill && !CanUse(*m_wanted, *found)) {
        m_player.Get<Skills>().Refuse(skill->id, m_wanted->copy);
        m_wanted.reset();
        return;
    }
    const bool isBlow = !skill || skill->type == kSkillTypeAttack;
    const uint32_t missile = MissileOf(m_player);
    const bool isHandToHand = isBlow && !missile;
    const float reach = isHandToHand ? kBlowReach + kRoamedPerLook : kMissileReach;
    if (Distance(PlaceOf(*found), m_player.place) > reach) {
        if (!m_own.restMs) {
            m_player.Get<Moving>().Approach(target);
            m_own.restMs = kPlayersLookMs;
        }
        return;
    }
    const bool isFirstBlowAtFoe = isHandToHand && Assign(m_steppedAsideAtFoe, target);
    const bool stepsAside = isFirstBlowAtFoe && m_player.Get<Moving>().StepAside();
    if (stepsAside) {
        m_own.restMs = kStepAsideMs;
        return;
    }
    const auto castMs = skill ? int32_t(skill->activationSeconds * 1000) : 0;
    if (isBlow)
        m_player.Get<Moving>().Halt();
    else if (castMs)
        m_player.Get<Moving>().HaltSoon();
    m_own.blowMs = isBlow ? kBlowMs : std::max(castMs, 1);  // with 0, the skill would never take effect
    m_own.restMs = isBlow ? kSwingMs : m_own.blowMs + kBlowMs;
    m_missile = missile;
    if (skill)
        BeginToUse();
    else
        Tell(kAttacks, m_own, target);
}

void Fight::ShowShot(uint32_t agent, const Foe& foe, uint32_t missile) const {
    constexpr uint32_t kKey = 1;
    constexpr float kDelay = 0.05f, kSpeed = 1800;  // in seconds, and in units per second
    const Place from = m_player.Get<Moving>().PlaceOf(agent).value(), to = PlaceOf(foe);
    Bytes shot = Message(kMissileLaunched).U32(agent).Float(to.x).Float(to.y).U16(to.plane);
    SendToMap(shot.Float(kDelay + Distance(from, to) / kSpeed).U32(missile).U32(kKey).U8(0));
    SendToMap(Message(kMissileHits).U32(agent).U32(kKey).U32(0));  // clients show this when the missile arrives
}

// Returns a random damage from the range in the weapon's description. A weapon that requires a higher rank is no better
// than bare hands.
float Fight::DrawDamage() const {
    Item::Numbers range = {.argument = 17, .low = 11};  // from 11 to 17, with bare hands
    uint32_t percentMore = 0;
    if (const Item* weapon = m_player.Get<Bags>().Wielded()) {
        const auto [attribute, rank] = weapon->Find(kLineRequires);
        if (m_player.Get<Skills>().Rank(attribute) >= rank)
            range = weapon->Find(rank ? kLineDamageByRank : kLineDamage);
        percentMore = weapon->Find(kLineMoreDamage).low;
    }
    const uint32_t damage = range.low + MakeRandom() % (range.argument - range.low + 1);
    return std::round(float(damage * (100 + percentMore)) / 100);
}

void Fight::Strike(Foe& foe, float bonus, uint32_t skill) {
    if (m_missile) ShowShot(m_own.agent, foe, m_missile);
    Hurt(foe, m_own, DrawDamage() + m_own.effects[kRally].strength + bonus, skill);
    for (uint32_t carried : m_player.Get<Skills>().Bar()) {
        uint32_t& adrenaline = m_adrenaline[carried];
        adrenaline = std::min<uint32_t>(adrenaline + kStrikeAdrenaline, ConstSkillGet(carried).adrenaline);
    }
    Send(Message(kAdrenalineGain).U32(m_own.agent).U32(kStrikeAdrenaline));
}

void Fight::Revive(Place place) {
    m_own.restMs = 0;
    m_own.health = m_own.maxHealth;
    m_energy = kPlayersEnergy;
    m_player.Get<Moving>().PutAt(place);
    SendToMap(Message(kAgentStatusChange).U32(m_own.agent).U32(0));
    // Reports the full health as healing: clients only show that after the player has risen. A message that sets the
    // health would fill the meter before that.
    TellAmount(kHealing, m_own, m_own.agent, 1);
    // In the clients, death has also emptied the energy.
    TellAmount(kEnergy, m_own, 0, 1);
    SendToMap(Message(kEnergyLimit).U32(m_own.agent).Float(1).Float(0));
    TellAmount(kEnergyRate, m_own, 0, kEnergyPerSecond / kPlayersEnergy);
}

// Adjusts the maximum health to the player's level, weapon and shield. Nobody dies of putting them away.
void Fight::UpdateMaxHealth() {
    const uint32_t health = PlayersHealth(m_player.character.level) + m_player.Get<Bags>().HealthOfHeldItems();
    const float change = float(health) - m_own.maxHealth;
    if (!change || m_own.health + change <= 0) return;
    m_own.health += change;
    m_own.maxHealth = float(health);
    SendToMap(Message(kEvent).U32(kMaxHealth).U32(m_own.agent).U32(health));
}

uint32_t Fight::Opponent() const {
    if (LivingFoe(m_own.target)) return m_own.target;
    const auto attacker = std::ranges::find(Foes(), m_own.agent, &Foe::target);
    return attacker != Foes().end() ? attacker->agent : 0;
}

uint32_t Fight::AnyFoeNear(Place place, float reach) const {
    for (const Foe& foe : Foes())
        if (foe.health > 0 && Distance(PlaceOf(foe), place) < reach) return foe.agent;
    return 0;
}

void Fight::LetCompanionStrike(uint32_t companion, uint32_t agent, bool shoots) {
    Foe* foe = LivingFoe(agent);
    if (!foe) return;
    if (shoots) ShowShot(companion, *foe, kFirebolt);
    Hurt(*foe, m_own, std::round(Around(6, 2)));
}
