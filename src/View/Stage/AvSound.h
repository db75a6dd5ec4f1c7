// The sounds of agents. Each plays to its end at the place where it began.
#pragma once

#include "Engine/Model/Model.h"

struct AvSoundPlace {
    Vec3 position;
    bool isImportant;  // the sound concerns the player, and takes precedence over others
};

void AvSoundStartup();

void AvPlaySoundAt(uint32_t file, const AvSoundPlace& place);
void AvPlayInterruptSound(const AvSoundPlace& place);
void AvPlayFlightSound(const Vec3& start, const Vec3& target, float seconds, bool isImportant);

// Sounds that a model's file lists under a key; see AvSoundKeys.h. The game never plays kSecond.
enum class AvModelSound { kImpact, kSecond, kSlightPain, kPain, kGreatPain, kSwing };
void AvPlayModelSound(HModel model, AvModelSound sound, const AvSoundPlace& place);  // the model may be null
void AvPlayStepSound(HModel model, uint32_t foot, uint32_t profession, uint32_t surface, const AvSoundPlace& place);

// The sound of a hit depends on the class of the weapon, and on the materials of the victim. `materials` is a mask with
// a bit for each material.
uint32_t AvSoundClassOfType(uint32_t damageType);  // the weapon class whose sounds fit this kind of damage
struct AvHit {
    uint32_t weaponClass, materials;
    float distanceScale;  // as for SndPlay3d
    bool isCritical, isDeadly;
};
void AvPlayHitSound(HModel attacker, const AvHit& hit, const AvSoundPlace& place);
// `howAvoided`: as in AvEffect::Avoided.
void AvPlayAvoidedSound(uint32_t weaponClass, uint32_t materials, uint32_t howAvoided, const AvSoundPlace& place);
// The rattling of armour. There are two sets of sounds, but the game only plays the first.
void AvPlayArmorSound(uint32_t materials, const AvSoundPlace& place, bool isSecondSet = false);
