// Shows a character's actions. The server says how long a blow or a spell takes. The sequence is delayed or sped up so
// that the blow hits, or the spell works, at the right time.
#pragma once

#include "View/Char/CharAnimSet.h"
#include "View/Char/CharAttachments.h"
#include "View/Char/CharReports.h"

struct SkillRecord;

struct CharBlow {
    bool isCritical = false, withoutFlinch = false, isSilent = false;
    std::optional<uint32_t> damageType;  // empty: the blow sounds like the attacker's weapon
};
enum class CharImpact { kHit, kBlocked, kCritical };

class CharCombat {
public:
    explicit CharCombat(AvCharView& view) : m_view(view) {}

    // An attack takes `seconds` times `factor`. Attack skills may have a time of their own; it is multiplied, too.
    void SetAttackTiming(float seconds, float factor) {
        m_attackSeconds = seconds;
        m_attackFactor = factor;
    }

    void Play(const CharAction& action);  // for actions that needn't wait for a certain moment
    // Completes an action at the moment for which it has waited, such as when the sword hits.
    void Complete(const CharAction& action);
    void ForgetSkill() { m_skill = 0; }
    void ForgetSkillAndProjectileStreak() { m_skill = m_projectileStreakKind = 0; }

    void ShowBlowLanding(AgentId victim, const CharBlow& blow);  // its sound, its flash and the victim's flinch
    void ShowImpact(AgentId attacker, CharImpact impact);        // shows a hit on this character
    uint32_t RandomHitMaterial() const;                          // CharLook::HitMaterial where a blow happens to land

private:
    struct Swing {
        CharState state;
        CharSequence sequence;
        float seconds;  // how long the attack takes at the usual speed
        bool hasTwoBlows;
        uint32_t weaponStreak, projectileStreak;  // kinds, as for AvStreakCreate
    };
    struct Timing {  // in seconds
        float hit;
        float length;  // of the swing's sequence; if that is delayed, of the whole attack
    };
    void Attack(const AvAction::Attack& attack, bool hasTwoBlows);
    void UseSkill(const AvAction::UseSkill& use, bool hasTwoBlows);
    void Cast(const AvAction::Cast& cast);
    void StopAttack();
    void InterruptSkill();
    void InterruptCast();
    void Launch(const AvAction::Launch& launch);

    Timing PlaySwing(const Swing& swing);  // delays the swing or speeds it up, so that it hits at the right time
    void PlayLater(CharMoment moment, float secondsFromNow, CharState state, CharSequence sequence,
                   uint32_t streakKind = 0);
    void SetSkillAndPlayEffects(uint32_t skill, float activationSeconds);
    std::optional<CharSequence> FindSkillSequence(const SkillRecord& skill) const;
    void CancelSwingMoments();
    void ShowInterruption();
    void DrawStreak(uint32_t kind, float seconds);
    Owned<HModel> WeaponOrBodyModel() const;  // the body's, if the character is unarmed

    AvCharView& m_view;
    float m_attackSeconds = 0, m_attackFactor = 1;
    uint32_t m_skill = 0;                 // the skill in use
    uint32_t m_projectileStreakKind = 0;  // the kind of streak behind the next projectile
};
// Forgets the duration that the server has set for the next cast, whoever makes it.
void AvCharForgetNextCastDuration();
