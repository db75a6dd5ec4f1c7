#include "View/Stage/AvSound.h"

#include "Base/rtl/NameKey.h"
#include "Base/rtl/Owned.h"
#include "Base/rtl/Random.h"
#include "Engine/Archive/File.h"
#include "Engine/Sound/Sound.h"
#include "View/Stage/AvSoundKeys.h"
#include "View/Stage/AvTimer.h"

namespace {

// Weapon classes. Those between kUnarmedClass and kFirstSpellClass are kinds of weapons.
constexpr uint32_t kUnarmedClass = 0, kBluntClass = 3, kFirstSpellClass = 8;

// By weapon class, from 1 to 7, and by material.
constexpr uint32_t kHitSounds[][kAvMaterials] = {
    {79815, 87269, 79822, 79828, 175198, 89729, 79839, 79840, 175204, 79839},
    {78310, 111855, 78332, 78343, 175210, 111855, 78354, 78522, 175214, 78354},
    {78959, 78970, 78981, 78986, 175220, 111856, 79008, 79019, 175221, 79008},
    {175238, 175249, 175260, 175271, 175272, 175283, 175294, 175300, 175311, 175294},
    {205556, 205567, 205578, 205589, 205590, 205601, 205612, 205623, 205634, 205612},
    {205645, 205656, 205667, 205678, 205679, 205690, 205701, 205712, 205723, 205701},
    {80405, 79041, 79050, 79504, 175316, 111857, 79085, 79096, 175320, 79085},
};
constexpr uint32_t kSpellHitSounds[] = {111858, 107746, 111859, 107738, 111861, 107742, 111860};  // classes 8 to 14
// By weapon class; 0: none. Sometimes heard along with a hit when there are many.
constexpr uint32_t kBattleNoise[kFirstSpellClass] = {0, 0, 78952, 78953, 175227, 205545, 0, 35027};

class HitCounter {
public:
    // Adds a hit, and returns how many there were in about the last six seconds.
    uint32_t Add() {
        constexpr double kStepSeconds = 1.5;
        const auto step = uint64_t(AvTriggerGetClock() / kStepSeconds);
        // Empties the steps that have begun since the last hit.
        for (uint64_t passed = m_step + 1; passed <= std::min(step, m_step + kSteps); ++passed)
            m_hits[passed % kSteps] = 0;
        m_step = step;
        ++m_hits[step % kSteps];
        return m_hits[0] + m_hits[1] + m_hits[2] + m_hits[3];
    }

private:
    static constexpr uint64_t kSteps = 4;
    uint32_t m_hits[kSteps] = {};  // in each of the last steps
    uint64_t m_step = 0;           // the step of the last hit
};
HitCounter s_hits;

uint32_t FlagsFor(const AvSoundPlace& place) { return kSndChannelWorld | (place.isImportant ? kSndImportant : 0); }

void Play(const char16_t* name, const AvSoundPlace& place) {
    SndPlay3d(name, FlagsFor(place) | kSndNoHandle, place.position);
}

struct ScriptValue {
    uint32_t key, value;
};
void PlayScript(const char16_t* name, const AvSoundPlace& place, std::span<const ScriptValue> values,
                float distanceScale = 0) {
    const Owned sound(SndPlay3d(name, FlagsFor(place), place.position, distanceScale));
    for (const auto& [key, value] : values) SndSetScriptValue(sound, key, int32_t(value));
    SndDetach(sound);
}

std::u16string ChooseSound(HModel model, uint32_t key) {
    const std::vector<std::u16string> names = model ? ModelGetKeyedNames(model, key) : std::vector<std::u16string>();
    return names.empty() ? u"" : names[RandomGetU32() % names.size()];
}

void PlayKeyed(HModel model, uint32_t key, const AvSoundPlace& place) {
    if (const std::u16string name = ChooseSound(model, key); !name.empty()) Play(name.c_str(), place);
}

uint32_t ChooseMaterial(uint32_t materials) {
    EdCheck(materials && materials < 1 << kAvMaterials);
    for (uint32_t skipped = RandomGetU32() % uint32_t(std::popcount(materials)); skipped; --skipped)
        materials &= materials - 1;  // removes the lowest bit
    return MathLowestSetBit(materials);
}

std::u16string ChooseHitSound(HModel attacker, uint32_t weaponClass, uint32_t material) {
    if (weaponClass >= kFirstSpellClass) return FileIdToName(kSpellHitSounds[weaponClass - kFirstSpellClass]).text;
    if (weaponClass != kUnarmedClass) return FileIdToName(kHitSounds[weaponClass - 1][material]).text;
    for (uint32_t key : {kAvBlowSoundKeys[material][0], kAvBlowSoundKeys[material][1], kAvAnyBlowSoundKey})
        if (std::u16string name = ChooseSound(attacker, key); !name.empty()) return name;
    return ChooseHitSound(attacker, kBluntClass, material);
}

}  // namespace

void AvSoundStartup() { s_hits = {}; }

void AvPlaySoundAt(uint32_t file, const AvSoundPlace& place) { Play(FileIdToName(file), place); }

void AvPlayInterruptSound(const AvSoundPlace& place) {
    constexpr uint32_t kInterrupted = 230194;
    AvPlaySoundAt(kInterrupted, place);
}

void AvPlayFlightSound(const Vec3& start, const Vec3& target, float seconds, bool isImportant) {
    constexpr uint32_t kFlight = 301114, kDelayKey = NameKey("azipdly");
    constexpr float kLeadSeconds = 0.22f;            // the sound begins this long before the arrow arrives
    constexpr float kLeastMs = 100, kMostMs = 1e9f;  // the flight time comes from the server, and may be anything
    constexpr float kPlace = 0.9f;                   // the sound comes from here: 0 is the start, 1 the target
    const ScriptValue delay[] = {{kDelayKey, uint32_t(std::clamp((seconds - kLeadSeconds) * 1000, kLeastMs, kMostMs))}};
    PlayScript(FileIdToName(kFlight), {start + (target - start) * kPlace, isImportant}, delay);
}

void AvPlayModelSound(HModel model, AvModelSound sound, const AvSoundPlace& place) {
    PlayKeyed(model, kAvModelSoundKeys[size_t(sound)], place);
}

void AvPlayStepSound(HModel model, uint32_t foot, uint32_t profession, uint32_t surface, const AvSoundPlace& place) {
    constexpr uint32_t kUsualProfession = 2;  // characters without a profession (0) sound like this one
    if (surface && surface <= kAvStepSurfaces && profession <= kAvStepProfessions)
        PlayKeyed(model, AvStepSoundKey(foot, profession ? profession : kUsualProfession, surface), place);
}

uint32_t AvSoundClassOfType(uint32_t damageType) {
    constexpr uint8_t kClasses[] = {3, 3, 3, 9, 12, 13, 8, 10, 14, 3, 3, 11};  // 3: kBluntClass
    return damageType < std::size(kClasses) ? kClasses[damageType] : kBluntClass;
}

void AvPlayHitSound(HModel attacker, const AvHit& hit, const AvSoundPlace& place) {
    constexpr uint32_t kHitsPerNoise = 6;  // on average
    constexpr uint32_t kHitsOfABattle = 15, kCriticalKey = NameKey("crithit"), kDeadlyKey = NameKey("fatlhit");
    const uint32_t noise = hit.weaponClass < kFirstSpellClass ? kBattleNoise[hit.weaponClass] : 0;
    const bool isBattle = s_hits.Add() > kHitsOfABattle;
    if (isBattle && noise && RandomGetU32() % kHitsPerNoise == 0)
        AvPlaySoundAt(noise, {.position = place.position, .isImportant = false});

    std::vector<ScriptValue> values;
    if (hit.isCritical) values.push_back({kCriticalKey, 1});
    if (hit.isDeadly) values.push_back({kDeadlyKey, 1});
    PlayScript(ChooseHitSound(attacker, hit.weaponClass, ChooseMaterial(hit.materials)).c_str(), place, values,
               hit.distanceScale);
}

void AvPlayAvoidedSound(uint32_t weaponClass, uint32_t materials, uint32_t howAvoided, const AvSoundPlace& place) {
    constexpr uint32_t kAvoided = 276806, kWeaponKey = NameKey("srctype"), kHowKey = NameKey("mistype"),
                       kMaterialKey = NameKey("tgttype");
    // Of several materials, the highest counts. AvPlayHitSound chooses one at random instead.
    const ScriptValue values[] = {
        {kWeaponKey, weaponClass}, {kHowKey, howAvoided}, {kMaterialKey, MathLog2Floor(materials)}};
    PlayScript(FileIdToName(kAvoided), place, values);
}

void AvPlayArmorSound(uint32_t materials, const AvSoundPlace& place, bool isSecondSet) {
    // The first of these materials that the armour has decides. They are bits of `materials`.
    constexpr struct {
        uint32_t material, file, fileInSecondSet;
    } kSounds[] = {{0x20, 230139, 230128}, {0x2, 230040, 230029}, {0x200, 230106, 230095}, {0x40, 230073, 230062}};
    // At level 0 no armour rattles, and at level 1 only where it concerns the player.
    const int32_t leastVoiceLevel = place.isImportant ? 1 : 2;
    if (SndGetVoiceLevel() < leastVoiceLevel) return;
    for (const auto& [material, file, fileInSecondSet] : kSounds)
        if (materials & material) return AvPlaySoundAt(isSecondSet ? fileInSecondSet : file, place);
}
