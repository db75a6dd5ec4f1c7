// The parts of an item's description: its texts, and the numbers and phrases that a modifier puts into them. The rules
// in ItemLines.cpp are made of these parts.
#pragma once

#include <optional>
#include <utility>

#include "Client/Item/ItemComposer.h"
#include "Const/ConstSkill.h"

namespace ItemPhrases {

enum : TextId {
    // What a modifier changes.
    kMaxHealth = 2069,
    kHealthRegeneration = 2070,
    kMaxEnergy = 2071,
    kEnergyRegeneration = 2072,
    kArmor = 2372,
    kAttackSpeed = 2373,
    kKnockDownTime = 2374,
    kCastingTime = 2375,
    kChance = 2376,
    kCharges = 2377,
    kColor = 2378,
    kConditionTime = 2379,
    kDamage = 2380,
    kWeaponDamage = 2382,
    kEnergy = 2383,
    kUses = 2384,
    kEnergyUpkeep = 2385,
    kHealth = 2386,
    kHealthUpkeep = 2387,
    kSlots = 2388,
    kMadeForLevel = 2389,
    kLevel = 2390,
    kRareChance = 2391,
    kRechargeTime = 2392,
    kDamageTaken = 56143,
    kItemsAttribute = 56454,

    // Templates for lines.
    kAsItIs = kTextPlain,  // shows only its parameter
    kMinus = 2430,
    kMinusPercent = 2431,
    kHalved = 2432,
    kHalvedFor = 2433,
    kHalvedForItems = 56260,
    kPlus = 2436,
    kPlusPercent = 2437,
    kIs = 2438,
    kIsPercent = 2439,
    kRange = 2440,
    kRangeOfKind = 2441,
    kLabelled = 2442,
    kDetailed = 2443,
    kOnlyOnce = 2444,
    kLasts = 2445,
    kHolds = 2464,
    kConditionsEnd = 2465,
    kDrains = 2466,
    kDoubleAdrenaline = 2467,
    kLengthens = 2468,
    kCollectable = 2469,
    kSalvagesWell = 2470,
    kShortens = 2471,
    kWithNumber = 2474,
    kBound = 2505,
    kFits = 37404,
    kInscribes = 56363,
    kAbsorbs = 53729,
    kBowKind = 69415,
    kFirstBow = 69416,   // the texts for the other kinds of bows follow
    kFirstGrade = 2394,  // the texts for grades 2 and 3 follow

    // Conditions that are added to a line.
    kRequires = 2473,
    kAgainstDamage = 2476,
    kAgainstElements = 2477,
    kAgainstCursed = 2478,
    kAgainstCreatures = 2479,
    kAgainstWeapons = 2480,
    kStacks = 2481,
    kDoesNotStack = 2482,
    kWhileRankBelow = 2483,
    kWhileAttacking = 2484,
    kWhileCasting = 2485,
    kWhileBlessed = 2487,
    kWhileCursed = 2488,
    kWhileHolding = 2489,
    kWhileInStance = 2490,
    kWhileBelow = 2491,
    kWhileAbove = 2492,
    kWhileUsing = 2494,
    kWhileWithPet = 2495,
    kWhileSuffering = 2496,
    kInPercentOfUses = 2497,
    kWhileRecharging = 27726,
    kWhileBlessings = 31874,
    kByLevel = 51163,
    kOnChest = 51815,
    kOnLegs = 51816,
    kOnOthers = 51817,
    kWhileUsingSkill = 52062,
    kWhileMinions = 52063,
    kWhileUnblessed = 52064,
    kWhileUnder = 52124,
    kWhileNotUnder = 52125,
    kForEach = 52126,
    kWhileKnockedDown = 53730,
};

enum class NamePart { kNone, kWhole, kPrefix, kSuffix };

// Reads the modifiers in order, and keeps values that one modifier sets for later modifiers.
struct Reader {
    ItemModifier Word() const { return {all[at]}; }
    std::optional<ItemModifier> Later(uint32_t id) const {
        for (uint32_t word : all.subspan(at + 1))
            if (ItemModifier{word}.Id() == id) return ItemModifier{word};
        return {};
    }
    bool IsLastWithItsId() const { return !Later(Word().Id()); }

    void AddMainLine(const Coded& text) { out.AppendToLine(kLinesMain, LineStyle::kBasic, text); }
    void AddBonusLine(const Coded& text) { out.AppendToLine(kLinesBonus, LineStyle::kBonus, text); }
    void AddNoteLine(const Coded& text) { out.AppendToLine(kLinesNotes, LineStyle::kDull, text); }
    void AddRequirementToEndBrackets(const Coded& text) {
        out.AddToEndBrackets(text);
        out.bracketsHoldRequirement = true;
    }
    void EndLineWith(const Coded& textInBrackets) {
        out.AddToEndBrackets(textInBrackets);
        out.EndLine();
    }
    void SetNamePrefixOnce(const Coded& text) {
        if (out.prefix.IsEmpty() && out.TakesNameParts()) out.prefix = text;
    }
    void SetNameSuffixOnce(const Coded& text) {
        if (out.suffix.IsEmpty() && out.TakesNameParts()) out.suffix = text;
    }
    // If a name part has no text of its own, the modifier after it supplies the suffix.
    void FillPendingNameSuffix(const Coded& text) {
        if (namePartOfPreviousModifier == NamePart::kSuffix) SetNameSuffixOnce(text);
    }

    ItemComposer& out;
    std::span<const uint32_t> all;
    size_t at = 0, groupStart = 0;

    NamePart namePartOfPreviousModifier = NamePart::kNone;
    NamePart namePartOfThisModifier = NamePart::kNone;
    bool skipsNext = false;
    bool hasWholeName = false, hasPrefix = false, hasSuffix = false;
    uint32_t damageKind = kConstDamageKinds;
    bool damageKindIsBonus = false;
    uint32_t keptValue = 0, keptAttribute = 0;
};

// Functions that read numbers from a modifier.

using Number = uint32_t (*)(const Reader&);
inline uint32_t LowByte(const Reader& r) { return r.Word().LowByte(); }
inline uint32_t Arg(const Reader& r) { return r.Word().Argument(); }
inline uint32_t ModifierValue(const Reader& r) { return r.Word().Value(); }
// These two extend the sign of a number with 10 or 18 bits.
inline uint32_t SignExtendedArg(const Reader& r) { return uint32_t(int32_t(Arg(r) << 22) >> 22); }
inline uint32_t SignExtendedValue(const Reader& r) { return uint32_t(int32_t(ModifierValue(r) << 14) >> 14); }
inline uint32_t HundredMinusArg(const Reader& r) { return 100 - Arg(r); }  // the modifier says what percentage remains
inline uint32_t AlwaysOne(const Reader&) { return 1; }
// GradedSkill reads the grade, which is in the bits above the skill. The index is between the flags of AddNamePart.
inline uint32_t SkillWithoutGrade(const Reader& r) { return ModifierValue(r) & 0xFFFF; }
inline uint32_t NamePartIndex(const Reader& r) { return ModifierValue(r) >> 1 & 0xFFFF; }
inline uint32_t ValueKeptEarlier(const Reader& r) { return r.keptValue; }
inline uint32_t AttributeKeptEarlier(const Reader& r) { return r.keptAttribute; }
inline uint32_t RequiredAttribute(const Reader& r) { return r.out.requiredAttribute; }
inline uint32_t RequiredRank(const Reader& r) { return r.out.requiredRank; }

// Functions that compose texts from a modifier.

using Phrase = Coded (*)(const Reader&);
template <auto Part>
auto Evaluate(const Reader& r) {
    if constexpr (std::is_enum_v<decltype(Part)>)
        return Coded(Part);
    else
        return Part(r);
}
// A text with its parameters: numbers, phrases, or the ids of plain texts.
template <TextId Id, auto... Parts>
Coded Say([[maybe_unused]] const Reader& r) {
    return Coded(Id, Evaluate<Parts>(r)...);
}

inline Coded SignedText(TextId plus, TextId minus, TextId what, uint32_t number) {
    return int32_t(number) < 0 ? Coded(minus, Coded(what), -number) : Coded(plus, Coded(what), number);
}
template <TextId What, Number Amount = SignExtendedArg, TextId Plus = kPlus, TextId Minus = kMinus>
Coded Signed(const Reader& r) {
    return SignedText(Plus, Minus, What, Amount(r));
}

template <TextId (*Table)(uint32_t), Number Index>
Coded TextFromTable(const Reader& r) {
    return Coded(Table(Index(r)));
}
inline TextId SkillName(uint32_t skill) { return ConstSkillGet(skill).name; }
template <Number Index>
constexpr Phrase Attribute = TextFromTable<ConstAttribGetName, Index>;
template <Number Index>
constexpr Phrase DamageKindName = TextFromTable<ConstCharGetDamageName, Index>;
constexpr Phrase Creatures = TextFromTable<ConstCharGetCreatureName, Arg>;
constexpr Phrase Skill = TextFromTable<SkillName, ModifierValue>;

inline Coded DamageKindOrUnknown(const Reader& r) {
    return Arg(r) < kConstDamageKinds ? DamageKindName<Arg>(r) : Coded(kTextUnknown);
}
inline Coded RequiredAttributeName(const Reader& r) {
    return RequiredAttribute(r) == kAttributeNone ? Coded(kItemsAttribute) : Attribute<RequiredAttribute>(r);
}
template <auto What>
Coded HalvedForSpellsOfAttribute(const Reader& r) {
    return RequiredAttribute(r) == kAttributeNone ? Say<kHalvedForItems, What>(r)
                                                  : Say<kHalvedFor, What, Attribute<RequiredAttribute>>(r);
}
inline Coded ArmorByLevel(const Reader& r) {
    constexpr uint32_t kTopLevel = 20;
    if (!r.out.level) return Say<kRange, kArmor, LowByte, Arg>(r);
    return Coded(kIs, Coded(kArmor), LowByte(r) + r.out.level * (Arg(r) - LowByte(r)) / kTopLevel);
}
inline Coded LaterAttributeName(const Reader& r) {
    const auto bonus = r.Later(kModifierAttributeBonus);
    return Coded(bonus ? ConstAttribGetName(bonus->Argument()) : kItemsAttribute);
}

inline Coded WithGrade(TextId name, uint32_t grade) {
    return grade >= 1 && grade <= 3 ? Coded(kDetailed, Coded(name), Coded(kFirstGrade + grade - 1)) : Coded(name);
}

// The name of a type of skills.
inline TextId SkillTypeName(uint32_t type) {
    constexpr TextId kNo = kTextNone;
    constexpr TextId kNames[] = {kNo, 34036, 931, 956,   948,   946, 950,   936,   940,   32224,
                                 960, 32222, 952, kNo,   911,   944, 942,   kNo,   kNo,   923,
                                 938, 958,   kNo, 32219, 32220, 954, 38863, 36382, 18450, 51773};
    return type < std::size(kNames) ? kNames[type] : kNo;
}

// The numbers from 45 to 50 are groups of attributes, of which a character needs only one. For a single attribute, the
// result is its name.
constexpr uint32_t kAnyPrimary = 45;
inline std::vector<TextId> AttributeNamesOf(uint32_t attributeOrGroup) {
    switch (attributeOrGroup) {
        case kAnyPrimary: return {2104, 2078, 2092, 2098, 2146};
        case 46: return {2078, 2080, 2082, 2084};
        case 47: return {2092, 2086, 2090, 2088};
        case 48: return {2098, 2094, 2096, 2100, 2102};
        case 49: return {2104, 2106, 2110, 2108};
        case 50: return {2144, 2148, 2150, 2146};
    }
    return {ConstAttribGetName(attributeOrGroup)};
}

}  // namespace ItemPhrases
