// The lines that modifiers add to an item's description, and the parts that they add to its name. kRules has a rule for
// each modifier: the line, the remark in brackets after it, and the check of the modifier's numbers.

#include <algorithm>
#include <utility>

#include "Client/Item/ItemPhrases.h"
#include "Const/ConstColor.h"

namespace {

using namespace ItemPhrases;

// The steps of the rules in kRules. Each writes a line, puts a remark in brackets behind it, or adds a part to the
// item's name.

using Step = void (*)(Reader&);
template <Phrase Text>
void Main(Reader& r) {
    r.AddMainLine(Text(r));
}
template <Phrase Text>
void Bonus(Reader& r) {
    r.AddBonusLine(Text(r));
}
template <LineSection Where, LineStyle How, Phrase Text>
void Line(Reader& r) {
    r.out.AppendToLine(Where, How, Text(r));
}
template <Phrase Text>
void MainLineIfLastWithId(Reader& r) {
    if (r.IsLastWithItsId()) r.AddMainLine(Text(r));
}
template <auto What, Number Amount = LowByte>
constexpr Step Plus = Bonus<Say<kPlus, What, Amount>>;
template <auto What, Number Amount = LowByte>
constexpr Step Minus = Bonus<Say<kMinus, What, Amount>>;
template <auto What, Number Amount = LowByte>
constexpr Step PlusPercent = Bonus<Say<kPlusPercent, What, Amount>>;
template <auto What, Number Amount = LowByte>
constexpr Step MinusPercent = Bonus<Say<kMinusPercent, What, Amount>>;

template <TextId Id, auto... Parts>
void When(Reader& r) {
    r.out.AddToEndBrackets(Say<Id, Parts...>(r));
}
template <TextId Id, auto... Parts>
void Needs(Reader& r) {
    r.AddRequirementToEndBrackets(Say<Id, Parts...>(r));
}
template <TextId Id>
void NeedsSkillType(Reader& r) {
    if (SkillTypeName(Arg(r)) != kTextNone) Needs<Id, TextFromTable<SkillTypeName, Arg>>(r);
}
constexpr Step NeedsRequired = Needs<kRequires, Attribute<RequiredAttribute>, RequiredRank>;
constexpr Step ByChance = When<kIsPercent, kChance, Arg>;
constexpr Step WhileHealthy = When<kWhileAbove, kHealth, Arg>;
constexpr Step WhileHurt = When<kWhileBelow, kHealth, Arg>;

void Level(Reader& r) {
    constexpr uint32_t kQualifies = 2;
    if (r.Word().Kind() == kQualifies) return Needs<kRequires, kLevel, Arg>(r);
    r.AddNoteLine(Say<kWithNumber, kMadeForLevel, Arg>(r));
}

void AddNamePart(Reader& r) {
    constexpr uint32_t kIsSuffix = 1, kIsWhole = 0x20000;
    if (r.out.flags & kItTextsNoNameParts) {
        r.skipsNext = true;  // the modifier after a name part belongs to it
        return;
    }
    const TextId text = ConstItemGetNamePartText(NamePartIndex(r));
    if (ModifierValue(r) & kIsWhole) {
        r.namePartOfThisModifier = NamePart::kWhole;
        if (std::exchange(r.hasWholeName, true)) return;
        r.out.wholeName = text;
        if (text == kTextNone || r.out.item.type == kItemTypeUpgrade) return;
        r.AddBonusLine(Coded(kTextInscription, Coded(text)));
        r.out.EndLine();
    } else if (ModifierValue(r) & kIsSuffix) {
        r.namePartOfThisModifier = NamePart::kSuffix;
        const bool isFirst = !std::exchange(r.hasSuffix, true);
        if (isFirst && text != kTextNone) r.SetNameSuffixOnce(Coded(text));
    } else {
        r.namePartOfThisModifier = NamePart::kPrefix;
        const bool isFirst = !std::exchange(r.hasPrefix, true);
        if (isFirst && text != kTextNone) r.SetNamePrefixOnce(Coded(text));
    }
}

void KeepCreatures(Reader& r) { r.keptValue = Arg(r); }
void KeepAttribute(Reader& r) {
    r.keptValue = LowByte(r);
    r.keptAttribute = Arg(r);
}

// Whether the item is named after the creatures that the damage bonus harms. If so, two modifiers come before the
// bonus: the kind of creature, and a name part without a text.
bool IsNamedForCreatures(const Reader& r) {
    return r.namePartOfPreviousModifier == NamePart::kSuffix && r.at >= r.groupStart + 2 &&
           ItemModifier{r.all[r.at - 2]}.Id() == kModifierAgainstCreatures;
}
template <TextId FormAbove0, TextId FormBelow0>
void DamageBonus(Reader& r) {
    r.AddBonusLine(Signed<kWeaponDamage, SignExtendedArg, FormAbove0, FormBelow0>(r));
    if (IsNamedForCreatures(r)) r.SetNameSuffixOnce(Coded(ConstCharGetCreatureSuffix(r.keptValue)));
}

void AttributeBonus(Reader& r) {
    Plus<Attribute<Arg>>(r);
    r.FillPendingNameSuffix(Coded(kAsItIs, WithGrade(ConstAttribGetName(Arg(r)), LowByte(r))));
}
void AttributeAtTimes(Reader& r) {
    Plus<Attribute<Arg>, AlwaysOne>(r);
    r.FillPendingNameSuffix(Attribute<Arg>(r));
}
void AttributeForSkill(Reader& r) {
    Plus<Attribute<AttributeKeptEarlier>, ValueKeptEarlier>(r);
    r.FillPendingNameSuffix(Say<kAsItIs, Skill>(r));
}

void HalvedRecharge(Reader& r) {
    constexpr uint32_t kIsMain = 1;
    if (LowByte(r) == kIsMain)
        Main<Say<kHalved, kRechargeTime>>(r);
    else
        Bonus<Say<kHalved, kRechargeTime>>(r);
}

void Customized(Reader& r) {
    const uint32_t percent = Arg(r);  // of the usual damage
    if (percent > 100)
        r.out.AppendToLine(kLinesBonus, LineStyle::kBasic, Coded(kPlusPercent, Coded(kDamage), percent - 100));
}

void DamageKind(Reader& r) {
    r.damageKind = Arg(r);
    if (r.namePartOfPreviousModifier == NamePart::kPrefix) {
        r.SetNamePrefixOnce(Coded(ConstCharGetDamagePrefix(Arg(r))));
        r.damageKindIsBonus = true;
    }
    if (r.out.item.type == kItemTypeUpgrade) r.AddBonusLine(Say<kDetailed, kDamage, DamageKindName<Arg>>(r));
}
void WriteDamage(Reader& r) {
    if (r.damageKind == kConstDamageKinds) return r.AddMainLine(Say<kRange, kWeaponDamage, LowByte, Arg>(r));
    r.out.AppendToLine(
        kLinesMain, r.damageKindIsBonus ? LineStyle::kBonus : LineStyle::kBasic,
        Coded(kRangeOfKind, Coded(kWeaponDamage), Coded(ConstCharGetDamageName(r.damageKind)), LowByte(r), Arg(r)));
}
void DamageWithoutRequirement(Reader& r) {
    if (!r.IsLastWithItsId()) return;
    WriteDamage(r);
    r.damageKindIsBonus = false;
}

void ForEachRequired(Reader& r, Step write, const std::vector<TextId>& attributes) {
    for (TextId attribute : attributes) {
        write(r);
        r.AddRequirementToEndBrackets(Coded(kRequires, Coded(attribute), RequiredRank(r)));
        r.out.EndLine();
    }
}
void DamageWithRequirement(Reader& r) {
    ForEachRequired(r, WriteDamage, AttributeNamesOf(RequiredAttribute(r)));
    r.damageKindIsBonus = false;
}
void EnergyWithRequirement(Reader& r) {
    constexpr Step write = Main<Signed<kMaxEnergy>>;
    // Only this group of attributes has a line for each.
    if (RequiredAttribute(r) == kAnyPrimary) return ForEachRequired(r, write, AttributeNamesOf(kAnyPrimary));
    write(r);
    NeedsRequired(r);
}

void Dye(Reader& r) {
    constexpr uint32_t kMixed = 1;
    if (!Arg(r)) return;
    const Coded name(ConstItemGetDyeName(Arg(r)));
    // Other dyes have no line for the colour.
    if (Arg(r) == kMixed) r.AddMainLine(Coded(kLabelled, Coded(kColor), name));
    r.SetNameSuffixOnce(Coded(kAsItIs, name));
    r.out.suffixIsDye = true;
}

// A skill's description serves as the line. Grades 1 to 3 stand for the ranks 0, 8 and 15.
void WriteSkill(Reader& r, uint32_t id, uint32_t grade) {
    const SkillRecord& skill = ConstSkillGet(id);
    r.FillPendingNameSuffix(Coded(kAsItIs, WithGrade(skill.name, grade)));
    if (skill.flags & (kSkillStacks | kSkillDoesNotStack))
        r.out.AddToEndBrackets(Coded(kAsItIs, Coded(skill.flags & kSkillStacks ? kStacks : kDoesNotStack)));
    const uint32_t rank = ((grade - 1) * 15 + 1) / 2;  // 7.5 for each grade after the first, rounded up
    const uint32_t value = ConstSkillScaleValue(rank, skill.scaleA.atRank0, skill.scaleA.atRank15);
    r.AddBonusLine(Coded(kAsItIs, Coded(skill.description, value)));
    r.out.EndLine();
}
void SkillOrKeep(Reader& r) {
    if (!r.Later(kModifierSkillRank)) return WriteSkill(r, ModifierValue(r), 1);
    r.keptValue = ModifierValue(r);
}
void KeptSkill(Reader& r) { WriteSkill(r, r.keptValue, ModifierValue(r) + 1); }
void GradedSkill(Reader& r) { WriteSkill(r, SkillWithoutGrade(r), (ModifierValue(r) >> 16) + 1); }

void Fits(Reader& r) {
    const TextId type = ConstItemGetType(Arg(r)).name;
    const bool inscribes = r.out.item.type == kItemTypeUpgrade && r.out.item.itemFlags & kItemInscription;
    if (type != kTextNone) r.AddNoteLine(Coded(inscribes ? kInscribes : kFits, Coded(type)));
}

constexpr TextId kKitUses[] = {2446, 2448, 2449, 2450, 2447, 74690, 74699, kTextNone};
void KitUse(Reader& r) {
    if (r.out.flags & kItTextsUse && kKitUses[Arg(r)] != kTextNone) r.AddNoteLine(Coded(kKitUses[Arg(r)]));
}
constexpr uint32_t kBowKinds = 5;
void BowKind(Reader& r) {
    if (r.out.item.type == kItemTypeBow) r.AddNoteLine(Coded(kBowKind, Coded(kFirstBow + Arg(r))));
}
void OnlyOnce(Reader& r) {
    if (Arg(r)) r.AddNoteLine(Coded(kOnlyOnce));
}
void Remark(Reader& r) {
    if (const TextId text = ConstItemGetRemark(ModifierValue(r)); text != kTextNone) r.AddNoteLine(Coded(text));
}

// Writes the bonus of an armour upgrade. It counts three times on the chest and twice on the legs. If the item isn't a
// piece of armour yet, there is a line for each of the three cases.
template <TextId Form, auto What, Number Amount>
void ByPiece(Reader& r) {
    auto write = [&](uint32_t factor) { r.AddBonusLine(Coded(Form, Evaluate<What>(r), factor * Amount(r))); };
    switch (r.out.item.type) {
        case kItemTypeFeet:
        case kItemTypeHands:
        case kItemTypeHead: write(1); break;
        case kItemTypeLegs: write(2); break;
        case kItemTypeChest: write(3); break;
        default:
            auto writeFor = [&](TextId piece, uint32_t factor) {
                write(factor);
                r.EndLineWith(Coded(piece));
            };
            writeFor(kOnChest, 3);
            writeFor(kOnLegs, 2);
            writeFor(kOnOthers, 1);
    }
    r.out.EndLine();
}

// Writes one of several lines that promise the same armour, each under its own condition.
void ArmorStep(Reader& r, const Coded& when) {
    Plus<kArmor, Arg>(r);
    r.EndLineWith(when);
}
template <TextId Id, uint32_t... Steps>
void ArmorSteps(Reader& r) {
    (ArmorStep(r, Coded(Id, Steps)), ...);
}
void ArmorByElements(Reader& r) {
    constexpr TextId kElements[] = {2094, 2096, 2100, 2102};
    for (TextId element : kElements) ArmorStep(r, Coded(kRequires, Coded(element), LowByte(r)));
}
void ArmorBySkills(Reader& r) {
    if (SkillTypeName(LowByte(r)) == kTextNone) return;
    for (uint32_t count : {1, 2, 3, 4}) ArmorStep(r, Coded(kForEach, Coded(SkillTypeName(LowByte(r))), count));
}
void ArmorByWounds(Reader& r) {
    for (uint32_t percent : {80, 60, 40, 20}) ArmorStep(r, Coded(kWhileBelow, Coded(kHealth), percent));
}

void Shorten(Reader& r, uint32_t condition, TextId stacking) {
    r.out.AddToEndBrackets(Coded(stacking));
    r.AddBonusLine(Coded(kShortens, Coded(ConstCharGetConditionName(condition))));
}
void ShortensOne(Reader& r) {
    if (Arg(r) != kConstConditions) Shorten(r, Arg(r), kStacks);
}
void ShortensTwo(Reader& r) {
    if (LowByte(r) == kConstConditions || Arg(r) == kConstConditions) return;
    Shorten(r, LowByte(r), kDoesNotStack);
    r.out.EndLine();
    Shorten(r, Arg(r), kDoesNotStack);
}

// Checks of a modifier's numbers.

using Check = bool (*)(const Reader&);
template <uint32_t End, Number... Numbers>
bool NumbersAreBelow(const Reader& r) {
    return ((Numbers(r) < End) && ...);
}
template <Number Index>
constexpr Check IsAttribute = NumbersAreBelow<kConstAttributes, Index>;
template <Number Index>
constexpr Check IsSkill = NumbersAreBelow<kConstSkills, Index>;

bool HasValidCreatures(const Reader& r) { return !IsNamedForCreatures(r) || r.keptValue < kConstCreatureKinds; }
bool HasSkillAndAttribute(const Reader& r) { return IsSkill<ModifierValue>(r) && IsAttribute<AttributeKeptEarlier>(r); }
bool HasValidBowKind(const Reader& r) { return r.out.item.type != kItemTypeBow || Arg(r) < kBowKinds; }
bool HasValidDamageKind(const Reader& r) {
    const bool isNamed = r.namePartOfPreviousModifier == NamePart::kPrefix || r.out.item.type == kItemTypeUpgrade;
    return Arg(r) < kConstDamageKinds || (Arg(r) == kConstDamageKinds && !isNamed);
}
bool LaterAttributeIsValidIfAny(const Reader& r) {
    const auto bonus = r.Later(kModifierAttributeBonus);
    return !bonus || bonus->Argument() < kConstAttributes;
}

struct Rule {
    uint32_t id;
    Step line;
    Step inBrackets = nullptr;
    Check check = nullptr;
};
constexpr Rule kRules[] = {
    // Most modifiers up to 20 are conditions, such as "while attacking". They are added to the line that another
    // modifier of their group writes.
    {kModifierRequires, nullptr, Needs<kRequires, Attribute<Arg>, LowByte>, IsAttribute<Arg>},
    {3, nullptr, When<kAgainstElements>},
    {4, nullptr, When<kAgainstWeapons>},
    {5, nullptr, When<kAgainstDamage, DamageKindOrUnknown>},
    {6, Level},
    {7, AddNamePart, nullptr, NumbersAreBelow<kConstNameParts, NamePartIndex>},
    {kModifierAgainstCreatures, KeepCreatures, When<kAgainstCreatures, Creatures>,
     NumbersAreBelow<kConstCreatureKinds, Arg>},
    {9, nullptr, When<kWhileAttacking>},
    {10, nullptr, When<kWhileSuffering>},
    {11, nullptr, NeedsSkillType<kWhileUnder>},
    {12, nullptr, When<kWhileHolding>},
    {13, nullptr, When<kWhileWithPet>},
    {14, nullptr, Needs<kWhileRankBelow, Attribute<Arg>, LowByte>, IsAttribute<Arg>},
    {15, nullptr, When<kWhileRecharging, Arg>},
    {16, nullptr, When<kWhileBlessings, Arg>},
    {17, nullptr, When<kWhileInStance>},
    {18, nullptr, When<kWhileUsingSkill>},
    {19, nullptr, When<kWhileUnblessed>},
    {20, nullptr, NeedsSkillType<kWhileNotUnder>},

    {513, Minus<kArmor>, When<kWhileAttacking>},
    {514, Minus<kArmor>, When<kWhileCasting>},
    {515, MinusPercent<kKnockDownTime, HundredMinusArg>},
    {516, MinusPercent<kCastingTime, HundredMinusArg>},
    {517, MinusPercent<kConditionTime>},
    {518, MinusPercent<kDamage>},
    {519, Minus<kDamageTaken>, ByChance},
    {520, Minus<kDamageTaken>, When<kWhileBlessed>},
    {521, Minus<kDamageTaken>, When<kWhileCursed>},
    {522, Minus<kDamageTaken>, When<kWhileInStance>},
    {523, Minus<kEnergy>},
    {524, Minus<kEnergyUpkeep>},
    {525, Minus<kHealth>},
    {526, Minus<kHealthUpkeep>},
    {527, Bonus<Signed<kArmor>>},
    {528, Plus<kArmor>},
    {529, Plus<kArmor>, When<kAgainstDamage, DamageKindName<Arg>>, NumbersAreBelow<kConstDamageKinds, Arg>},
    {530, Plus<kArmor>, When<kAgainstElements>},
    {531, Plus<kArmor>, When<kAgainstElements>},
    {532, Plus<kArmor>, When<kAgainstCreatures, Creatures>, NumbersAreBelow<kConstCreatureKinds, Arg>},
    {533, Plus<kArmor>, When<kAgainstWeapons>},
    {534, Plus<kArmor>, When<kAgainstWeapons>},
    {535, Plus<kArmor>, When<kWhileAttacking>},
    {536, Plus<kArmor>, When<kWhileCasting>},
    {537, Plus<kArmor>, When<kWhileBlessed>},
    {538, Plus<kArmor>, WhileHealthy},
    {539, Plus<kArmor>, WhileHurt},
    {540, Plus<kArmor>, When<kWhileCursed>},
    {541, PlusPercent<kKnockDownTime, Arg>},
    {kModifierAttributeBonus, AttributeBonus, When<kDoesNotStack>, IsAttribute<Arg>},
    {543, AttributeBonus, When<kStacks>, IsAttribute<Arg>},
    {544, Bonus<Say<kHalved, kCastingTime>>, ByChance},
    {545, Bonus<Say<kHalvedFor, kCastingTime, Attribute<LowByte>>>, ByChance, IsAttribute<LowByte>},
    {546, DamageBonus<kPlus, kMinus>, nullptr, HasValidCreatures},
    {547, PlusPercent<kDamage>},
    {548, DamageBonus<kPlusPercent, kMinusPercent>, nullptr, HasValidCreatures},
    {549, PlusPercent<kDamage>, When<kAgainstCursed>},
    {550, PlusPercent<kDamage>, When<kWhileBlessed>},
    {551, PlusPercent<kDamage>, WhileHealthy},
    {552, PlusPercent<kDamage>, WhileHurt},
    {553, PlusPercent<kDamage>, When<kWhileCursed>},
    {554, PlusPercent<kDamage>, When<kWhileInStance>},
    {555, Bonus<Say<kDrains, LowByte>>},
    {556, MainLineIfLastWithId<Signed<kMaxEnergy>>},
    {557, Plus<kEnergy>},
    {558, Bonus<Signed<kEnergyRegeneration>>},
    {559, Plus<kEnergy>, When<kWhileBlessed>},
    {560, Plus<kEnergy>, WhileHealthy},
    {561, Plus<kEnergy>, WhileHurt},
    {562, Plus<kEnergy>, When<kWhileCursed>},
    {563, Bonus<Signed<kMaxHealth>>},
    {564, Plus<kHealth, Arg>},
    {565, Bonus<Signed<kHealthRegeneration>>},
    {566, Plus<kHealth, Arg>, When<kWhileBlessed>},
    {567, Plus<kHealth, Arg>, When<kWhileCursed>},
    {568, Plus<kHealth, Arg>, When<kWhileInStance>},
    {569, Bonus<Say<kHalvedFor, kRechargeTime, Attribute<LowByte>>>, ByChance, IsAttribute<LowByte>},
    {570, HalvedRecharge, ByChance},
    {571, Bonus<Say<kConditionsEnd>>, When<kIsPercent, kChance, LowByte>},
    {572, MainLineIfLastWithId<Say<kIs, kArmor, Arg>>},
    {573, Main<ArmorByLevel>, When<kByLevel>},
    {574, PlusPercent<kAttackSpeed>},
    {575, PlusPercent<kAttackSpeed>, ByChance},
    {577, AttributeAtTimes, When<kInPercentOfUses, LowByte>, IsAttribute<Arg>},
    {578, AttributeForSkill, When<kWhileUsing, Skill>, HasSkillAndAttribute},
    {579, KeepAttribute},
    {580, Main<Say<kHolds, Arg>>},
    {581, Line<kLinesBonus, LineStyle::kDull, Say<kIs, kCharges, ModifierValue>>},
    {582, Bonus<Say<kLengthens, Skill>>, When<kStacks>, IsSkill<ModifierValue>},
    {583, Bonus<Say<kShortens, Skill>>, When<kStacks>, IsSkill<ModifierValue>},
    {584, DamageWithoutRequirement},
    {585, Customized},
    {kModifierDamageKind, DamageKind, nullptr, HasValidDamageKind},
    {589, Dye, nullptr, NumbersAreBelow<kConstDyes, Arg>},
    {593, Main<Say<kIs, kUses, LowByte>>},
    {594, Main<Say<kIs, kSlots, Arg>>},
    {595, AddNamePart, nullptr, NumbersAreBelow<kConstNameParts, NamePartIndex>},
    {596, Bonus<Say<kIsPercent, kRareChance, LowByte>>},
    {600, SkillOrKeep, nullptr, IsSkill<ModifierValue>},
    {kModifierSkillRank, KeptSkill, nullptr, IsSkill<ValueKeptEarlier>},
    {602, Bonus<Say<kDoubleAdrenaline>>, When<kIsPercent, kChance, LowByte>},
    {kModifierFits, Fits},
    {kModifierKit, KitUse, nullptr, NumbersAreBelow<std::size(kKitUses), Arg>},
    {607, Bonus<Say<kSalvagesWell>>},
    {608, Bonus<Say<kCollectable>>},
    {609, BowKind, nullptr, HasValidBowKind},
    {610, Line<kLinesBonus, LineStyle::kBasic, Say<kBound>>},
    {611, OnlyOnce, nullptr, NumbersAreBelow<2, Arg>},
    {613, Bonus<Signed<kMaxEnergy>>},
    // The low byte has to be 0.
    {615, Line<kLinesNotes, LineStyle::kBasic, Say<kLasts, Arg>>, nullptr, NumbersAreBelow<1, LowByte>},
    {619, Bonus<Signed<kDamageTaken>>},
    {620, ByPiece<kPlus, kEnergy, LowByte>},
    {621, ByPiece<kPlus, kHealth, Arg>},
    {622, ArmorSteps<kWhileRecharging, 1, 3, 5>},
    {623, ArmorSteps<kWhileBlessings, 1, 2, 3>},
    {624, ArmorByElements},
    {625, ArmorBySkills},
    {626, ArmorSteps<kWhileMinions, 1, 3, 5>},
    {627, ArmorByWounds},
    {628, Plus<kArmor, Arg>, When<kWhileKnockedDown>},
    {629, ByPiece<kAbsorbs, DamageKindName<LowByte>, Arg>, nullptr, NumbersAreBelow<kConstDamageKinds, LowByte>},
    {631, ShortensTwo, nullptr, NumbersAreBelow<kConstConditions + 1, LowByte, Arg>},
    {632, Remark, nullptr, NumbersAreBelow<kConstRemarks, ModifierValue>},
    {634, DamageWithRequirement, nullptr, IsAttribute<RequiredAttribute>},
    {635, Main<Say<kIs, kArmor, Arg>>, NeedsRequired, IsAttribute<RequiredAttribute>},
    {636, EnergyWithRequirement, nullptr, IsAttribute<RequiredAttribute>},
    {637, Main<Signed<kMaxHealth>>, NeedsRequired, IsAttribute<RequiredAttribute>},
    {638, GradedSkill, nullptr, IsSkill<SkillWithoutGrade>},
    {639, Minus<kDamageTaken, Arg>},
    {640, Bonus<HalvedForSpellsOfAttribute<kCastingTime>>, ByChance},
    {641, Bonus<Signed<kArmor>>, NeedsRequired, IsAttribute<RequiredAttribute>},
    {642, Bonus<HalvedForSpellsOfAttribute<kRechargeTime>>, ByChance},
    {643, Plus<RequiredAttributeName, AlwaysOne>, ByChance},
    {644, Plus<LaterAttributeName>, When<kStacks>, LaterAttributeIsValidIfAny},
    {645, ShortensOne, nullptr, NumbersAreBelow<kConstConditions + 1, Arg>},
    {646, ByPiece<kAbsorbs, DamageKindName<LowByte>, Arg>, nullptr, NumbersAreBelow<kConstDamageKinds, LowByte>},
    {649, Bonus<Signed<kMaxHealth, SignExtendedValue>>},
};
static_assert(std::ranges::is_sorted(kRules, {}, &Rule::id));

void Apply(Reader& r) {
    const Rule* rule = std::ranges::lower_bound(kRules, r.Word().Id(), {}, &Rule::id);
    if (rule == std::end(kRules) || rule->id != r.Word().Id()) return;
    if (rule->check && !rule->check(r)) {
        r.out.isValid = false;
        return;
    }
    if (rule->inBrackets) rule->inBrackets(r);
    if (rule->line) rule->line(r);
}

}  // namespace

void ItemModifiersWrite(ItemComposer& composer) {
    for (Reader r = {composer, composer.item.modifiers}; r.at < r.all.size(); ++r.at) {
        r.namePartOfPreviousModifier = std::exchange(r.namePartOfThisModifier, NamePart::kNone);
        const bool isSkipped = std::exchange(r.skipsNext, false);
        if (!isSkipped && !r.Word().IsHidden()) Apply(r);
        if (!r.Word().EndsGroup()) continue;
        composer.EndLine();
        r.groupStart = r.at + 1;
        r.namePartOfThisModifier = NamePart::kNone;
        r.skipsNext = false;
    }
    composer.EndLine();
}
