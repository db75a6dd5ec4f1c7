#include "sample/servers/Game/Fight.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Log.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Ground.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/People.h"
#include "sample/servers/Game/Skills.h"
#include "sample/servers/Game/Travel.h"

struct Fight::Breed {
    const char16_t* key;
    uint32_t npc, model, name, level, experience;
    float health, damage, speed, temper;  // it attacks who is nearer than that
    std::string_view loot;
    uint32_t lootCount;
};

// What the sample's skills do, as content/tables has it for the lowest rank.
struct Fight::Feat {
    enum Kind { kBlow, kSpell, kOnSelf, kOnFriend, kRaises };
    uint32_t skill;
    Kind kind;
    uint32_t energy, strikes, castMs, rechargeSeconds, amount, lastsSeconds, radius, effect;
};

namespace {

using Feat = Fight::Feat;

// Events, and amounts, of messages 161 and 164.
constexpr uint32_t kNextSkill = 10, kEffect = 20, kBlocks = 38;
constexpr uint32_t kSkillHits = 46, kAtOnce = 48, kSkillStops = 49, kCastBreaks = 59;
constexpr uint32_t kDamage = 16, kEnergy = 33, kHealth = 34, kEnergyRate = 43, kHealthRate = 44, kHealing = 55;
constexpr uint32_t kCastTime = 61, kEnergySpent = 62;

constexpr uint32_t kGathering = 1, kFlame = 2, kBurst = 3, kFirebolt = 4, kArrow = 5, kGlow = 6;  // effects
constexpr uint32_t kDeepCut = 4, kHoldTheLine = 5, kMend = 9, kLanternWard = 10, kBitterDraught = 12, kLullaby = 13;
constexpr uint32_t kFirstEffectId = 8000, kDead = 0x10, kStrike = 25;
constexpr float kTouch = 100, kShot = 900, kLeash = 1500, kEnergyPerSecond = 1;
constexpr int32_t kGoneMs = 3000;  // between a foe's corpse and the next of its kind
constexpr int32_t kSwingMs = 1300, kBiteMs = 1800, kBlowMs = 500, kLookMs = 400;

constexpr Fight::Breed kBreeds[] = {
    {u"wolves", 50, 1352001, 100011, 10, 100, 80, 8, 260, 350, "claw", 1},
    {u"beetles", 51, 1352002, 100216, 1, 40, 45, 4, 160, 0, "coins", 12},
};
constexpr Feat kFeats[] = {
    {1, Feat::kOnSelf, 0, 0, 2000, 4, 82, 0, 0, kGlow},
    {2, Feat::kRaises, 0, 0, 3000, 60, 0, 0, 0, kGlow},
    {3, Feat::kBlow, 5, 0, 0, 4, 10, 0, 0, 0},
    {kDeepCut, Feat::kBlow, 0, 4, 0, 0, 0, 5, 0, 0},
    {kHoldTheLine, Feat::kOnSelf, 5, 0, 0, 20, 0, 5, 0, kGathering},
    {6, Feat::kBlow, 0, 8, 0, 0, 15, 0, 156, kBurst},
    {7, Feat::kBlow, 10, 0, 0, 6, 10, 0, 0, 0},
    {8, Feat::kOnSelf, 10, 0, 2000, 20, 10, 0, 156, kBurst},
    {kMend, Feat::kOnFriend, 5, 0, 1000, 2, 20, 0, 0, kGlow},
    {kLanternWard, Feat::kOnSelf, 10, 0, 1000, 10, 0, 8, 0, kGlow},
    {11, Feat::kOnSelf, 15, 0, 2000, 15, 30, 0, 0, kGlow},
    {kBitterDraught, Feat::kSpell, 10, 0, 1000, 8, 0, 6, 0, kGathering},
    {kLullaby, Feat::kSpell, 10, 0, 1000, 12, 0, 4, 0, kGathering},
    {14, Feat::kSpell, 5, 0, 1000, 0, 20, 0, 0, kFlame},
    {15, Feat::kSpell, 20, 0, 3000, 30, 40, 0, 240, kBurst},
    {16, Feat::kOnSelf, 5, 0, 0, 20, 0, 4, 0, kGathering},
};

float Around(float middle, float spread) { return middle + spread * (float(MakeRandom() % 201) / 100 - 1); }

Bytes IsInNobodysWay(uint32_t agent) { return Bytes().U16(39).U32(agent).U8(0); }

uint32_t MissileOf(const Player& player) {
    const Item* weapon = player.Get<Bags>().Wielded();
    if (!weapon) return 0;
    const WareType type = weapon->ware->type;
    return type == kWareBow ? kArrow : type == kWareWand || type == kWareStaff ? kFirebolt : 0;
}

}  // namespace

void Fight::Tell(uint32_t event, uint32_t agent, uint32_t other, uint32_t value) const {
    SendToMap(Bytes().U16(161).U32(event).U32(agent).U32(other).U32(value));
    if (event != kAttacks && event != kUsesSkill && event != kCasts) return;
    for (const Player* viewer : Everybody()) viewer->Get<Moving>().Face(agent, other);
}
void Fight::TellAmount(uint32_t kind, const Fighter& fighter, uint32_t source, float amount) const {
    SendToMap(Bytes().U16(164).U32(kind).U32(fighter.agent).U32(source).Float(amount));
}

Fight::Foe* Fight::LivingFoe(uint32_t agent) const {
    const auto foe = std::ranges::find(Foes(), agent, &Foe::agent);
    return foe != Foes().end() && foe->health > 0 ? &*foe : nullptr;
}
Fight* Fight::Friend(uint32_t agent) const {
    for (const Player* other : Neighbours())
        if (other->number == agent) return &other->Get<Fight>();
    return nullptr;
}
Fight::Fighter* Fight::Find(uint32_t agent) {
    if (Foe* foe = LivingFoe(agent)) return foe;
    if (Fight* other = Friend(agent)) return &other->m_own;
    return agent == m_own.agent ? &m_own : nullptr;
}
Place Fight::PlaceOf(const Fighter& fighter) const { return m_player.Get<Moving>().PlaceOf(fighter.agent).value(); }

bool Fight::IsUsedOnTheWay(uint32_t skill) {
    const Feat* feat = std::ranges::find(kFeats, skill, &Feat::skill);
    return feat != std::end(kFeats) && feat->kind == Feat::kOnSelf && !feat->castMs;
}

void Fight::OnEnter() {
    if (m_player.HasAgent()) {
        const auto health = float(PlayersHealth(m_player.character.level));  // the weapon's comes with the first tick
        m_own = {m_player.number, health, health};
        m_energy = kPlayersEnergy;
    }
    if (Neighbours().empty()) Foes() = ReadFoes();
    for (const Breed& breed : kBreeds) {
        constexpr uint32_t kFullSize = 0x64000000, kLeavesCorpse = 0x8, kProfession = 1;
        if (std::ranges::find(Foes(), &breed, &Foe::breed) == Foes().end()) continue;
        Bytes npc = Bytes().U16(86).U32(breed.npc).U32(breed.model).U32(0).U32(kFullSize).U32(0).U32(kLeavesCorpse);
        Send(npc.U8(kProfession).U8(breed.level).CountedText(EncodeText(breed.name)));
    }
    for (const Foe& foe : Foes())
        if (foe.health > 0 || foe.restMs >= kGoneMs) Show(foe);
}

void Fight::ShowTo(Player& viewer) const {
    if (!m_player.HasAgent()) return;
    viewer.Tell(Bytes().U16(164).U32(kEnergy).U32(m_own.agent).U32(0).Float(m_energy / kPlayersEnergy));
    viewer.Tell(Bytes().U16(164).U32(kEnergyRate).U32(m_own.agent).U32(0).Float(kEnergyPerSecond / kPlayersEnergy));
    ShowFighter(viewer, m_own);
}

void Fight::ShowFighter(Player& viewer, const Fighter& fighter) {
    const uint32_t agent = fighter.agent;
    viewer.Tell(Bytes().U16(54).U32(agent).Float(kSwingMs / 1000.f).Float(1));
    viewer.Tell(Bytes().U16(160).U32(kMaxHealth).U32(agent).U32(uint32_t(fighter.maxHealth)));
    for (auto [meter, amount] : {std::pair{kHealth, fighter.health}, {kHealthRate, fighter.healthRate}})
        viewer.Tell(Bytes().U16(164).U32(meter).U32(agent).U32(0).Float(amount / fighter.maxHealth));
    viewer.Tell(Bytes().U16(241).U32(agent).U32(fighter.health > 0 ? 0 : kDead));
}

void Fight::OnMessage(const ClientMessage& message) {
    if (!m_player.hasEntered) return;
    constexpr uint32_t kAttack = 42;
    if (message.id == 43 || message.id == 74) return Want(message.Number(0), message.Number(1), message.Number(2));
    if (m_own.health <= 0) return;
    const uint32_t foe = message.id == kAttack ? message.Number(0) : 0;
    if ((foe && foe == m_own.target) || !Moving::IsNewPlan(message)) return;
    BreakOff();
    m_own.target = LivingFoe(foe) ? foe : 0;  // a scene's foe is the scene's
}

void Fight::OnTick(uint32_t ms) {
    Act(ms);
    const auto first = std::ranges::find_if(
        m_world.players, [this](const Player* player) { return player->hasEntered && player->map == m_player.map; });
    if (first == m_world.players.end() || *first != &m_player) return;  // the foes act once for all
    for (Foe& foe : Foes()) Act(foe, ms);
}

// Effects run out, wounds bleed or heal. The client works the same out from the rate.
void Fight::Age(Fighter& fighter, uint32_t ms, bool isAtPeace) {
    for (auto& [skill, left] : fighter.effectMs)
        if (RunsOut(left, ms) && &fighter == &m_own) Send(Bytes().U16(68).U32(m_own.agent).U32(kFirstEffectId + skill));
    if (fighter.health <= 0) return;
    fighter.health = std::min(fighter.health + fighter.healthRate * float(ms) / 1000, fighter.maxHealth);
    if (fighter.health <= 0) return Die(fighter);
    const float loss = (fighter.effectMs[kDeepCut] ? 3.f : 0.f) + (fighter.effectMs[kBitterDraught] ? 2.f : 0.f);
    const float rate = loss > 0 ? -loss : isAtPeace && fighter.health < fighter.maxHealth ? 6.f : 0.f;
    if (std::exchange(fighter.healthRate, rate) == rate) return;
    TellAmount(kHealthRate, fighter, 0, rate / fighter.maxHealth);
    if (fighter.health == fighter.maxHealth) TellAmount(kHealth, fighter, 0, 1);  // the two clocks may have drifted
}

void Fight::Hurt(Fighter& victim, const Fighter& source, float damage) {
    victim.attacker = source.agent;
    if (&victim != &m_own && !std::exchange(victim.target, source.agent)) victim.restMs = 0;
    if (damage <= 0) return;
    TellAmount(kDamage, victim, source.agent, -damage / victim.maxHealth);
    if ((victim.health -= damage) <= 0) Die(victim);
}

void Fight::Heal(Fighter& wounded, uint32_t healer, float amount) const {
    if (wounded.health <= 0) return;
    wounded.health = std::min(wounded.health + amount, wounded.maxHealth);
    TellAmount(kHealing, wounded, healer, amount / wounded.maxHealth);
}

void Fight::Die(Fighter& fighter) {
    constexpr int32_t kReturnMs = 30'000;
    const int32_t revivalMs = Neighbours().empty() ? 6000 : 15'000;  // friends have time to help
    const bool isOwn = &fighter == &m_own;
    if (isOwn) {
        BreakOff();
        m_player.Get<Moving>().Halt();
    } else {
        for (const Player* player : Everybody()) player->Get<Moving>().Halt(fighter.agent);
        SendToMap(IsInNobodysWay(fighter.agent));
    }
    if (!isOwn) Reward(*std::ranges::find(Foes(), fighter.agent, &Foe::agent));      // it falls out as the foe falls
    for (uint32_t meter : {kHealthRate, kHealth}) TellAmount(meter, fighter, 0, 0);  // the two clocks may have drifted
    SendToMap(Bytes().U16(242).U32(fighter.agent).U32(kDead));
    fighter.health = fighter.healthRate = 0;
    fighter.target = 0;
    fighter.blowMs = 0;
    fighter.restMs = isOwn ? revivalMs : kReturnMs;
}

std::vector<Fight::Foe> Fight::ReadFoes() const {
    std::vector<Foe> foes;
    const std::u16string section = MapSection(m_player.map);
    for (const Breed& breed : kBreeds) {
        auto at = [&](uint32_t i) { return ProfileGetFloat(m_world.settings, section.c_str(), breed.key, NAN, i); };
        for (uint32_t i = 0; !std::isnan(at(i + 1)); i += 2) {
            const Fighter fighter = {kFirstFoe + uint32_t(foes.size()), breed.health, breed.health};
            foes.push_back({fighter, &breed, {at(i), at(i + 1), 0}});
        }
    }
    return foes;
}

void Fight::Show(const Foe& foe) const {
    Moving& moving = m_player.Get<Moving>();
    const std::vector<Player*> others = Neighbours();
    const Moving* theirs = others.empty() ? nullptr : &others[0]->Get<Moving>();
    const Place place = theirs ? theirs->PlaceOf(foe.agent).value_or(foe.home) : foe.home;
    Send(Bytes().U16(241).U32(foe.agent).U32(0));
    moving.AddCharacter(foe.agent, foe.breed->npc, place, SideTag("foe1"));
    if (theirs && theirs->PlaceOf(foe.agent)) moving.WalkAs(*theirs, foe.agent);
    Send(Bytes().U16(160).U32(kLevel).U32(foe.agent).U32(foe.breed->level));
    ShowFighter(m_player, foe);
    if (foe.health <= 0) Send(IsInNobodysWay(foe.agent));
}

// Under a new number, as whoever had selected the last of its kind doesn't mean this one.
void Fight::Spawn(Foe& foe) {
    constexpr uint32_t kLives = 10;  // before the first number comes again
    const auto foes = uint32_t(Foes().size());
    foe.agent = kFirstFoe + (foe.agent - kFirstFoe + foes) % (kLives * foes);
    foe.health = foe.maxHealth;
    for (const Player* player : Everybody()) player->Get<Fight>().Show(foe);
}

void Fight::Reward(const Foe& foe) const {
    for (const Player* player : Everybody()) {
        if (player->number != foe.attacker) continue;
        LogPrintfW(kLogNotice, u"game: %s has felled agent %u", player->character.name.c_str(), foe.agent);
        for (const Player* member : player->Get<Party>().Members())
            member->Get<Skills>().GainExperience(foe.breed->experience);
        player->Get<Ground>().Drop(Item::Make(foe.breed->loot, foe.breed->lootCount), PlaceOf(foe), foe.attacker,
                                   foe.agent);
    }
}

// As long as it can: whom it fights already, or else who comes too close.
Player* Fight::ChoosePrey(Foe& foe) const {
    const std::vector<Player*> players = Everybody();
    auto find = [&](auto isMeant) {
        const auto found = std::ranges::find_if(players, [&](const Player* player) {
            return player->Get<Fight>().m_own.health > 0 && Distance(foe.home, player->place) < kLeash &&
                   isMeant(player);
        });
        return found == players.end() ? nullptr : *found;
    };
    if (Player* prey = find([&](const Player* player) { return player->number == foe.target; })) return prey;
    if (std::exchange(foe.target, 0)) Tell(kStops, foe);
    Player* prey =
        find([&](const Player* player) { return Distance(PlaceOf(foe), player->place) < foe.breed->temper; });
    if (prey) {
        foe.target = prey->number;
        foe.restMs = 0;
    }
    return prey;
}

void Fight::Act(Foe& foe, uint32_t ms) {
    constexpr float kRoaming = 160, kAmbling = 80, kClose = 70;
    const std::vector<Player*> viewers = Everybody();
    auto chase = [&](Place goal, float speed, float gap) {
        for (const Player* viewer : viewers) viewer->Get<Moving>().Chase(foe.agent, goal, speed, gap);
    };
    Age(foe, ms, !foe.target);
    RunsOut(foe.restMs, ms);
    if (foe.health <= 0) {
        if (foe.restMs < kGoneMs)
            for (const Player* viewer : viewers) viewer->Get<Moving>().Remove(foe.agent);
        if (!foe.restMs) Spawn(foe);
        return;
    }
    const Player* prey = ChoosePrey(foe);
    if (RunsOut(foe.blowMs, ms) && prey) prey->Get<Fight>().SufferBite(foe);
    if (foe.restMs) return;

    const int32_t slowness = foe.effectMs[kLullaby] ? 2 : 1;
    if (!prey) {
        chase({Around(foe.home.x, kRoaming), Around(foe.home.y, kRoaming), 0}, kAmbling, 0);
        foe.restMs = int32_t(Around(7000, 3000));
    } else if (Distance(PlaceOf(foe), prey->place) > kTouch) {
        chase(prey->place, foe.breed->speed / float(slowness), kClose);
        foe.restMs = kLookMs;
    } else {
        for (const Player* viewer : viewers) viewer->Get<Moving>().Halt(foe.agent);
        Tell(kAttacks, foe, prey->number);
        foe.blowMs = kBlowMs;
        foe.restMs = kBiteMs * slowness;
    }
}

void Fight::SufferBite(const Foe& foe) {
    Tell(kHits, foe);
    if (m_own.effectMs[kHoldTheLine] && MakeRandom() % 4) return Tell(kBlocks, m_own, foe.agent);
    Hurt(m_own, foe, std::round(Around(foe.breed->damage, 2)) - (m_own.effectMs[kLanternWard] ? 5.f : 0.f));
}

void Fight::Act(uint32_t ms) {
    Age(m_own, ms, std::ranges::find(Foes(), m_own.agent, &Foe::target) == Foes().end());
    m_energy = std::min<float>(m_energy + kEnergyPerSecond * float(ms) / 1000, kPlayersEnergy);
    if (RunsOut(m_own.restMs, ms) && m_own.health <= 0) Revive(m_player.Get<Travel>().FreeStart());
    if (m_own.health <= 0) return;
    FitMaxHealth();
    if (RunsOut(m_own.blowMs, ms)) {
        if (m_using) {
            Finish(*std::exchange(m_using, std::nullopt));
        } else if (Foe* foe = LivingFoe(m_own.target)) {
            Tell(kHits, m_own);
            Strike(*foe, 0);
        }
    }
    const bool cutsIn = m_wanted && m_wanted->feat->kind != Feat::kBlow;
    if (!m_own.blowMs && (!m_own.restMs || cutsIn)) Begin();
}

// The client shows a skill as pending until it hears that the use is over, whatever has become of it.
void Fight::Want(uint32_t skill, uint32_t copy, uint32_t target) {
    Skills& skills = m_player.Get<Skills>();
    const Feat* feat = std::ranges::find(kFeats, skill, &Feat::skill);
    if (feat == std::end(kFeats) || m_own.health <= 0) return skills.Refuse(skill, copy);
    const bool isAimed = feat->kind == Feat::kBlow || feat->kind == Feat::kSpell;
    if (feat->kind == Feat::kRaises) {
        std::vector<Player*> fallen = Neighbours();  // one of them is meant, whoever is selected
        std::erase_if(fallen, [](const Player* other) { return !other->Get<Fight>().HasFallen(); });
        if (fallen.empty()) return skills.Refuse(skill, copy);
        target = (*std::ranges::min_element(fallen, {}, [&](const Player* other) {
                     return other->number == target ? -1 : Distance(other->place, m_player.place);
                 }))->number;
    }
    const Fight* helped = feat->kind == Feat::kOnFriend || feat->kind == Feat::kRaises ? Friend(target) : nullptr;
    if (isAimed && target < kFirstFoe) return skills.Recharge(skill, copy, feat->rechargeSeconds);  // a scene's
    if (isAimed && !LivingFoe(target)) return skills.Refuse(skill, copy);
    if (m_wanted) skills.Refuse(m_wanted->feat->skill, m_wanted->copy);
    m_wanted = Use{feat, copy, isAimed || helped ? target : m_own.agent};
    if (feat->kind == Feat::kBlow) m_own.target = target;
}

// The skill that waits, or else the next blow; but first the way there.
void Fight::Begin() {
    const Feat* feat = m_wanted ? m_wanted->feat : nullptr;
    const uint32_t target = feat ? m_wanted->target : m_own.target;
    Fighter* found = Find(target);
    if (!found) return BreakOff();
    const bool raises = feat && feat->kind == Feat::kRaises;
    if (feat && (float(feat->energy) > m_energy || feat->strikes > m_strikes[feat->skill] ||
                 (raises && found->health > 0) || m_player.Get<Skills>().IsRecharging(feat->skill, m_wanted->copy)))
        return m_player.Get<Skills>().Refuse(feat->skill, std::exchange(m_wanted, std::nullopt)->copy);
    const bool isBlow = !feat || feat->kind == Feat::kBlow;
    if (Distance(PlaceOf(*found), m_player.place) > (isBlow && !MissileOf(m_player) ? kTouch : kShot)) {
        if (!m_own.restMs) {
            m_player.Get<Moving>().Approach(target);
            m_own.restMs = kLookMs / 2;
        }
        return;
    }
    if (isBlow || feat->castMs) m_player.Get<Moving>().Halt();
    m_own.blowMs = isBlow ? kBlowMs : std::max(int32_t(feat->castMs), 1);
    m_own.restMs = isBlow ? kSwingMs : m_own.blowMs + kBlowMs;
    if (!feat) return Tell(kAttacks, m_own, target);
    if (raises) found->restMs = std::max(found->restMs, m_own.restMs);  // nobody wakes elsewhere while a friend helps

    m_using = std::exchange(m_wanted, std::nullopt);
    m_energy -= float(feat->energy);
    Send(Bytes().U16(104).U32(m_own.agent).U16(feat->skill).U32(m_using->copy));
    if (feat->energy) TellAmount(kEnergySpent, m_own, 0, -float(feat->energy) / kPlayersEnergy);
    if (feat->castMs) TellAmount(kCastTime, m_own, 0, float(feat->castMs) / 1000);
    Tell(isBlow ? kUsesSkill : feat->castMs ? kCasts : kAtOnce, m_own, target, feat->skill);
}

void Fight::Shoot(uint32_t agent, const Foe& foe, uint32_t missile) const {
    constexpr uint32_t kKey = 1;
    const Place from = m_player.Get<Moving>().PlaceOf(agent).value(), to = PlaceOf(foe);
    Bytes shot = Bytes().U16(165).U32(agent).Float(to.x).Float(to.y).U16(to.plane);
    SendToMap(shot.Float(0.05f + Distance(from, to) / 1800).U32(missile).U32(kKey).U8(0));
    SendToMap(Bytes().U16(168).U32(agent).U32(kKey).U32(0));
}

void Fight::Strike(Foe& foe, float bonus) {
    if (const uint32_t missile = MissileOf(m_player)) Shoot(m_own.agent, foe, missile);
    Hurt(foe, m_own, std::round(Around(14, 3)) + bonus);
    for (const Feat& feat : kFeats) m_strikes[feat.skill] = std::min(m_strikes[feat.skill] + 1, feat.strikes);
    Send(Bytes().U16(208).U32(m_own.agent).U32(kStrike));
}

void Fight::Finish(const Use& use) {
    const Feat& feat = *use.feat;
    const auto amount = float(feat.amount);
    if (feat.kind == Feat::kBlow || feat.castMs) Tell(feat.castMs ? kCastEnds : kSkillHits, m_own);
    Send(Bytes().U16(105).U32(m_own.agent));
    m_player.Get<Skills>().Recharge(feat.skill, use.copy, feat.rechargeSeconds);
    Fighter* found = Find(use.target);
    if (!found) return;
    Fighter& target = *found;
    Foe* foe = LivingFoe(use.target);
    if (feat.effect) Tell(kEffect, target, m_own.agent, feat.effect);
    if (feat.lastsSeconds) target.effectMs[feat.skill] = int32_t(feat.lastsSeconds * 1000);
    if (feat.amount) Tell(kNextSkill, target, 0, feat.skill);

    if (feat.kind == Feat::kRaises) {
        if (Fight* fallen = Friend(use.target); target.health <= 0) fallen->Revive(fallen->m_player.place);
    } else if (feat.kind == Feat::kBlow) {
        Strike(*foe, amount);
    } else if (foe) {
        Hurt(*foe, m_own, amount);
    } else if (feat.lastsSeconds) {
        Bytes effect = Bytes().U16(66).U32(m_own.agent).U16(feat.skill).U32(0);
        Send(effect.U32(kFirstEffectId + feat.skill).Float(float(feat.lastsSeconds)));
    } else if (!feat.radius) {
        Heal(target, m_own.agent, amount);
    }
    for (Foe& other : Foes())
        if (&other != foe && other.health > 0 && Distance(PlaceOf(other), PlaceOf(target)) < float(feat.radius))
            Hurt(other, m_own, amount);
    if (!feat.strikes) return;
    for (auto& [skill, strikes] : m_strikes) strikes = skill == feat.skill || !strikes ? 0 : strikes - 1;
    Send(Bytes().U16(211).U32(m_own.agent).U16(feat.skill).U32(use.copy));
}

void Fight::BreakOff() {
    if (m_using) {
        Tell(m_using->feat->kind == Feat::kBlow ? kSkillStops : kCastBreaks, m_own);
        Send(Bytes().U16(105).U32(m_own.agent));
    }
    for (std::optional<Use>* use : {&m_using, &m_wanted})
        if (const auto over = std::exchange(*use, std::nullopt))
            m_player.Get<Skills>().Refuse(over->feat->skill, over->copy);
    if (std::exchange(m_own.target, 0)) Tell(kStops, m_own);
    m_own.blowMs = 0;
}

void Fight::Revive(Place place) {
    m_own.restMs = 0;
    m_own.health = m_own.maxHealth;
    m_energy = kPlayersEnergy;
    m_player.Get<People>().StopDancing();  // what the fallen try, nobody sees
    m_player.Get<Moving>().PutAt(place);
    SendToMap(Bytes().U16(242).U32(m_own.agent).U32(0));
    // Healing is seen after the rising; a meter that is set would be full before.
    TellAmount(kHealing, m_own, m_own.agent, 1);
    TellAmount(kEnergy, m_own, 0, 1);
    SendToMap(Bytes().U16(158).U32(m_own.agent).Float(1).Float(0));  // the limit of its energy
    TellAmount(kEnergyRate, m_own, 0, kEnergyPerSecond / kPlayersEnergy);
}

// To the player's level, and to what it wields. Nobody dies of putting that away.
void Fight::FitMaxHealth() {
    const Item* weapon = m_player.Get<Bags>().Wielded();
    const uint32_t health = PlayersHealth(m_player.character.level) + (weapon ? weapon->ware->Health() : 0);
    const float change = float(health) - m_own.maxHealth;
    if (!change || m_own.health + change <= 0) return;
    m_own.health += change;
    m_own.maxHealth = float(health);
    SendToMap(Bytes().U16(160).U32(kMaxHealth).U32(m_own.agent).U32(health));
}

void Fight::Mend(uint32_t healer) {
    Tell(kEffect, m_own, healer, kGlow);
    Tell(kNextSkill, m_own, 0, kMend);
    Heal(m_own, healer, std::ranges::find(kFeats, kMend, &Feat::skill)->amount);
}

uint32_t Fight::Opponent() const {
    if (LivingFoe(m_own.target)) return m_own.target;
    const auto attacker = std::ranges::find(Foes(), m_own.agent, &Foe::target);
    return attacker != Foes().end() ? attacker->agent : 0;
}

uint32_t Fight::FoeNear(Place place, float reach) const {
    for (const Foe& foe : Foes())
        if (foe.health > 0 && Distance(PlaceOf(foe), place) < reach) return foe.agent;
    return 0;
}

void Fight::Help(uint32_t companion, uint32_t agent, bool shoots) {
    Foe* foe = LivingFoe(agent);
    if (!foe) return;
    if (shoots) Shoot(companion, *foe, kFirebolt);
    Hurt(*foe, m_own, std::round(Around(6, 2)));
}
