#include <utility>

#include "Client/Item/ItemComposer.h"

namespace {

enum : TextId {
    kTextItemComma = 2475,
    kTextInBrackets = 2472,
    kTextLabelled = 2442,
    kTextValue = 2393,
    kTextExtraValue = 71728,
    kTextExtraMark = 71729,
    kTextUnidentified = 2453,
    kTextNoInscription = 55327,
    kTextNoInsignia = 70534,
    kTextPair = 2451,
    kTextTwoHanded = 2452,
    kTextRareMaterial = 2457,
    kTextCommonMaterial = 2458,
    kTextGold = 2498,
    kTextPlatinum = 2499,
    kTextPlatinumGoldShort = 2500,
    kTextPlatinumGold = 2501,

    kColorBonus = 2364,
    kColorCommon = 2365,
    kColorDull = TextId(LineStyle::kDull),
    kColorEnhanced = 2367,
    kColorRare = 2368,
    kColorUnmet = 2369,
    kColorUncommon = 2370,
    kColorUnique = 2371,
    kColorUniquePvp = 65820,
};

struct TypeLines {
    ItemType type;
    TextId what, use;
};
constexpr TypeLines kTypeLines[] = {
    {kItemTypeSalvageArmor, 2461, 2462}, {kItemTypeSalvageItem, 2461, 2462}, {kItemTypeUpgrade, 2454, 2455},
    {kItemTypeQuest, 2460, kTextNone},   {kItemTypeDye, kTextNone, 2456},    {kItemTypeSigil, kTextNone, 2459},
    {kItemTypeScroll, kTextNone, 2463},  {kItemTypePresent, kTextNone, 771}, {kItemTypeCompanion, kTextNone, 770},
};

TypeLines LinesOf(const ItemFacts& item) {
    // A rare material is one without kItemCommonMaterial. With kItemRare or kItemUntradable, a material gets
    // neither line.
    if (item.type == kItemTypeMaterial && !(item.itemFlags & (kItemRare | kItemUntradable)))
        return {kItemTypeMaterial, item.itemFlags & kItemCommonMaterial ? kTextCommonMaterial : kTextRareMaterial,
                kTextNone};
    for (const TypeLines& lines : kTypeLines)
        if (lines.type == item.type) return lines;
    return {kItemTypeNone, kTextNone, kTextNone};
}

TextId UniqueColor(uint32_t itemFlags) { return itemFlags & kItemPvp ? kColorUniquePvp : kColorUnique; }

// If an item is both uncommon and rare, "uncommon" wins here, and "rare" in NameColor.
TextId BonusColor(uint32_t itemFlags) {
    if (itemFlags & kItemUnique) return UniqueColor(itemFlags);
    return itemFlags & kItemUncommon ? kColorUncommon : itemFlags & kItemRare ? kColorRare : kColorBonus;
}

TextId NameColor(uint32_t itemFlags, bool hasBonus) {
    if (itemFlags & kItemUnique) return UniqueColor(itemFlags);
    if (itemFlags & kItemRare) return kColorRare;
    return itemFlags & kItemUncommon ? kColorUncommon : hasBonus ? kColorEnhanced : kColorCommon;
}

Coded Colored(const ItemComposer& composer, TextId color, const Coded& text) {
    return composer.flags & kItTextsColored ? Coded(color, text) : text;
}

Coded Gold(uint32_t amount, bool omitsAnd) {
    const uint32_t platinum = amount / 1000, gold = amount % 1000;
    if (!platinum) return Coded(kTextGold, gold);
    if (!gold) return Coded(kTextPlatinum, platinum);
    return Coded(omitsAnd ? kTextPlatinumGoldShort : kTextPlatinumGold, platinum, gold);
}

bool ShowsExtraValue(const ItemComposer& composer) {
    return composer.flags & kItTextsExtraValue && composer.item.extraValue;
}

void WriteLine(ItemComposer& composer, LineSection where, LineStyle how, const Coded& text) {
    composer.AppendToLine(where, how, text);
    composer.EndLine();
}

void WriteHeader(ItemComposer& composer) {
    const uint32_t flags = composer.item.itemFlags, type = composer.item.type;
    if (flags & kItemUnidentified) WriteLine(composer, kLinesBonus, LineStyle::kBonus, Coded(kTextUnidentified));
    if (flags & kItemInscribable && !(flags & kItemInscription))
        WriteLine(composer, kLinesNotes, LineStyle::kBonus, Coded(kTextNoInscription));
    // The prefix of a piece of armour is its insignia.
    if (flags & kItemIsArmor && flags & kItemNoPrefix && type != kItemTypeSalvageArmor)
        WriteLine(composer, kLinesNotes, LineStyle::kBasic, Coded(kTextNoInsignia));
    if (const TextId what = LinesOf(composer.item).what; composer.flags & kItTextsType && what != kTextNone)
        WriteLine(composer, kLinesMain, LineStyle::kBasic, Coded(what));
    if (flags & kItemTwoHanded && type != kItemTypeBow)
        WriteLine(composer, kLinesNotes, LineStyle::kDull,
                  Coded(type == kItemTypeDaggers ? kTextPair : kTextTwoHanded));
}

void WriteTrailer(ItemComposer& composer) {
    const ItemFacts& item = composer.item;
    if (composer.flags & kItTextsValue && item.value && item.itemFlags & kItemValueKnown &&
        item.type != kItemTypeGold && item.type != kItemTypeBag)
        WriteLine(composer, kLinesNotes, LineStyle::kDull,
                  Coded(kTextLabelled, Coded(kTextValue), Gold(item.quantity * item.value, kItOmitsAnd)));
    if (ShowsExtraValue(composer))
        WriteLine(composer, kLinesNotes, LineStyle::kExtra,
                  Coded(kTextLabelled, Coded(kTextExtraValue), Gold(item.extraValue, kItOmitsAnd)));
    if (const TextId use = LinesOf(item).use; composer.flags & kItTextsUse && use != kTextNone)
        WriteLine(composer, kLinesNotes, LineStyle::kDull, Coded(use));
}

void FindRequirement(ItemComposer& composer) {
    for (uint32_t word : composer.item.modifiers) {
        const ItemModifier modifier{word};
        if (modifier.Id() != kModifierRequirement) continue;
        if (modifier.Argument() > kAttributeNone) {
            composer.isValid = false;
            continue;
        }
        composer.requiredAttribute = modifier.Argument();
        composer.requiredRank = modifier.LowByte();
    }
}

// Templates that join the parts of a name. There are other templates for a suffix that is a dye.
struct NameForms {
    TextId prefixed, suffixed, dyed, both, prefixedAndDyed;
};
constexpr NameForms kSingleForms = {2352, 2355, 2356, 2353, 2354}, kCountedForms = {2358, 2361, 2362, 2359, 2360};
constexpr TextId kTextCounted = 2357;

template <class... Count>
Coded JoinName(const ItemComposer& composer, const NameForms& forms, Count... count) {
    const Coded base(composer.item.baseName), &prefix = composer.prefix, &suffix = composer.suffix;
    const bool isDyed = composer.suffixIsDye;
    if (!suffix.IsEmpty() && !prefix.IsEmpty())
        return Coded(isDyed ? forms.prefixedAndDyed : forms.both, count..., base, prefix, suffix);
    if (!suffix.IsEmpty()) return Coded(isDyed ? forms.dyed : forms.suffixed, count..., base, suffix);
    if (!prefix.IsEmpty()) return Coded(forms.prefixed, count..., base, prefix);
    return sizeof...(count) ? Coded(kTextCounted, count..., base) : base;
}

Coded Name(const ItemComposer& composer, uint32_t count) {
    if (composer.item.type == kItemTypeUpgrade && composer.wholeName != kTextNone)
        return Coded(kTextInscription, Coded(composer.wholeName));
    const bool isCounted = count > 1 || composer.flags & kItTextsAlwaysCounted;
    Coded name = Colored(composer, NameColor(composer.item.itemFlags, composer.hasBonus),
                         isCounted ? JoinName(composer, kCountedForms, count) : JoinName(composer, kSingleForms));
    if (ShowsExtraValue(composer)) name.Append(Coded(kTextExtraMark));
    return name;
}

}  // namespace

void ItemComposer::AppendToLine(LineSection lineSection, LineStyle lineStyle, const Coded& text) {
    section = lineSection;
    style = lineStyle;
    line.Append(text);
}

void ItemComposer::AddToEndBrackets(const Coded& text) { textInBrackets.AppendAfter(kTextItemComma, text); }

void ItemComposer::EndLine() {
    if (line.IsEmpty()) return;
    const bool isBonus = style == LineStyle::kBonus;
    if (isBonus) hasBonus = true;
    const TextId color = isBonus ? BonusColor(item.itemFlags) : TextId(style);
    sections[section].AppendAfter(kTextLineBreak, Colored(*this, color, std::exchange(line, {})));
    if (textInBrackets.IsEmpty()) return;
    const bool isUnmet = bracketsHoldRequirement && flags & kItTextsUnmet;
    bracketsHoldRequirement = false;
    sections[section].Append(
        Colored(*this, isUnmet ? kColorUnmet : kColorDull, Coded(kTextInBrackets, std::exchange(textInBrackets, {}))));
}

ItemWording ItemWordingCompose(const ItemFacts& item, uint32_t flags, uint32_t level) {
    ItemComposer composer = {item, flags, level};
    WriteHeader(composer);
    FindRequirement(composer);
    if (item.type != kItemTypeSalvageItem) ItemModifiersWrite(composer);  // the modifiers of these are never shown
    WriteTrailer(composer);

    Coded description;
    for (const Coded& section : composer.sections)
        if (!section.IsEmpty()) description.AppendAfter(kTextLineBreak, section);
    const uint32_t count = item.type == kItemTypeGold ? item.value : item.quantity;  // gold is one item of that value
    return {Name(composer, count).Text(), Name(composer, 1).Text(), description.Text(), composer.isValid};
}

std::u16string ItemNameFormatGold(uint32_t amount, bool omitsAnd) { return Gold(amount, omitsAnd).Text(); }
