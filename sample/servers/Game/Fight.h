// A small fight, which shows blows, spells and their numbers. All players in a map fight the same foes. When a foe
// falls, it drops something for everybody who has hurt it, and for the members of their parties. A map's section in the
// settings says where the foes live:
//     wolves = 450, 3900, 750, 3500   ; x and y of each; they attack players who come near
//     beetles = 300, 4350             ; they only defend themselves
//     saltback = -900, 4800           ; only defends itself; far stronger, with a skill that players have to dodge
// After a scene that pretends the player is hurt, "/health" shows everybody the player's real health again.
#pragma once

#include <set>

#include "sample/servers/Common/World.h"

struct SkillRecord;

class Fight : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void ShowTo(Player& viewer) const override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    static constexpr uint32_t kFirstFoe = 2000;  // the first foe's agent
    enum Event : uint32_t { kHits = 1, kStops = 3, kAttacks = 4, kUsesSkill = 50, kCastEnds = 58, kCasts = 60 };
    void Tell(uint32_t event, uint32_t agent, uint32_t other = 0, uint32_t value = 0) const;

    static bool CanUseDuringAction(uint32_t skill);  // the character goes on with what it is doing
    bool HasFallen() const { return m_own.agent && m_own.health <= 0; }
    bool CanBeHealed() const { return m_own.health > 0 && m_own.health < m_own.maxHealth; }
    void HealPlayer(uint32_t healer);

    // For the player's companions.
    bool IsBadlyHurt() const { return m_own.health > 0 && m_own.health < 0.7f * m_own.maxHealth; }
    // Returns the foe that the player fights, or else one that attacks the player, or else 0.
    uint32_t Opponent() const;
    uint32_t AnyFoeNear(Place place, float reach) const;  // maybe not the nearest; 0: there is none
    bool IsLivingFoe(uint32_t agent) const { return LivingFoe(agent); }
    // The companion strikes the foe. This counts as the player's blow, because foes attack only players.
    void LetCompanionStrike(uint32_t companion, uint32_t foe, bool shoots);

    struct Breed;

private:
    struct Effect {
        int32_t leftMs = 0;
        float strength = 0;
    };
    struct Fighter {
        uint32_t agent = 0;
        float maxHealth = 0, health = 0, healthRate = 0;
        uint32_t target = 0;                      // whom it fights
        int32_t blowMs = 0;                       // until its blow lands, or its skill takes effect
        int32_t restMs = 0;                       // until it can act again, or comes back to life
        std::map<uint32_t, Effect> effects = {};  // by skill
    };
    struct Foe : Fighter {
        const Breed* breed = nullptr;
        Place home = {};
        uint32_t blows = 0;                       // since its last skill
        const SkillRecord* skillInUse = nullptr;  // null: none
        std::set<Id128> attackers = {};           // the characters who have attacked it since it last recovered
    };
    using FoesOfMaps = std::map<uint32_t, std::vector<Foe>>;
    struct Use {
        const SkillRecord* skill;
        uint32_t copy, target;  // copy: which one, if the skill is on the bar more than once; 0: the first
    };

    void Tell(uint32_t event, const Fighter& fighter, uint32_t other = 0, uint32_t value = 0) const {
        Tell(event, fighter.agent, other, value);
    }
    void TellAmount(uint32_t event, const Fighter& fighter, uint32_t source, float amount) const;
    std::vector<Foe>& Foes() const { return m_world.Shared<FoesOfMaps>()[m_player.map]; }
    Foe* LivingFoe(uint32_t agent) const;
    Fight* PlayerWith(uint32_t agent) const;
    Fighter* Find(uint32_t agent) const;  // a living foe, or a player
    Place PlaceOf(const Fighter& fighter) const;
    static void ShowHealth(Player& viewer, const Fighter& fighter);
    void Age(Fighter& fighter, uint32_t ms, bool isAtPeace);
    void Hurt(Fighter& victim, const Fighter& source, float damage, uint32_t skill = 0);
    void Heal(Fighter& wounded, uint32_t healer, float amount, uint32_t skill) const;
    void ShowShot(uint32_t agent, const Foe& foe, uint32_t missile) const;
    void Die(Fighter& fighter);
    size_t TellPartyOfFall() const;  // after the player's fall; returns how many can help

    // Foes.
    std::vector<Foe> ReadFoes() const;
    void ShowFoeToPlayer(const Foe& foe) const;
    void Spawn(Foe& foe);
    std::vector<Player*> OpponentsOf(const Foe& foe) const;
    void RewardOpponentsOf(const Foe& foe) const;
    Player* ChoosePrey(Foe& foe) const;
    void AdvanceFoe(Foe& foe, uint32_t ms);
    void BeginFoesSkill(Foe& foe, uint32_t skill) const;
    void FinishFoesSkill(Foe& foe) const;
    void SufferBite(const Foe& foe);
    void HurtPlayer(const Foe& foe, float damage, uint32_t skill = 0);  // less what the player's ward absorbs

    // The player's blows and health.
    void AdvancePlayer(uint32_t ms);
    void UpdateMaxHealth();
    void BeginAction();
    float DrawDamage() const;
    void Strike(Foe& foe, float bonus = 0, uint32_t skill = 0);
    void Revive(Place place);

    // The player's skills.
    enum SkillId : uint32_t {  // the skills that need code of their own, beyond the skill table
        kDeepCut = 4,
        kHoldTheLine = 5,
        kMend = 9,
        kLanternWard = 10,
        kTurningTide = 11,
        kBitterDraught = 12,
        kLullaby = 13,
        kRally = 16,
    };
    static constexpr uint32_t kFirstEffectId = 8000;
    static constexpr uint32_t kStrikeAdrenaline = 25;  // what each strike brings
    void Want(uint32_t skill, uint32_t copy, uint32_t target);
    bool CanUse(const Use& use, const Fighter& target);
    void BeginToUse();
    void Finish(const Use& use);
    void Affect(Fighter& target, const SkillRecord& skill, uint32_t rank);
    void AddLastingEffect(Fighter& target, const SkillRecord& skill, uint32_t rank) const;
    void BreakOffAction();

    Fighter m_own;                     // without an agent if the player only watches
    uint32_t m_steppedAsideAtFoe = 0;  // the foe next to which the player has already made room for others
    uint32_t m_missile = 0;  // what the current blow shoots, even if the player changes weapons meanwhile; 0: nothing
    float m_energy = 0;
    std::map<uint32_t, uint32_t> m_adrenaline;  // by skill
    std::optional<Use> m_wanted, m_using;
};
