// The names and descriptions of items, for the windows.

#include "Client/Item/ItCliContext.h"

using namespace ItemClient;

namespace {

constexpr TextId kTextMadeFor = 2503, kTextRemark = 77462;

CodedString Keep(const std::u16string& text) { return text.empty() ? nullptr : TextBufferCopy(text.c_str()); }

CodedString NameOf(const ItemWording& wording, uint32_t flags) {
    return Keep(flags & kItTextsCounted ? wording.fullName : wording.singularName);
}

ItemWording Compose(const CItem& item, uint32_t flags, uint32_t quantity, uint32_t level) {
    ItemFacts facts = item.Facts();
    if (quantity) facts.quantity = quantity;
    return ItemWordingCompose(facts, flags, level);
}

CodedString AddLine(CodedString text, CodedString line) {
    return text ? TextConcat(TextAppendId(text, kTextLineBreak), line) : line;
}

CodedString DescriptionOf(const CItem& item, const ItemWording& wording, uint32_t flags) {
    CodedString text = Keep(wording.description);
    if (flags & kItTextsCustom && item.customText)
        text = AddLine(text, TextEncodeFormat(kTextMadeFor, {{kStr1, item.customText->c_str()}}));
    if (flags & kItTextsRemark && item.info.flags & kItemHasRemark) text = AddLine(text, TextEncodeId(kTextRemark));
    return text;
}

// Passes the item's wording to `read`. If `flags` has all of `usual`, and neither a quantity nor a level is given, this
// is the stored wording, whose other parts then appear even if `flags` doesn't ask for them. Otherwise, a new one is
// composed.
template <class Read>
auto WithWording(const CItem& item, uint32_t flags, uint32_t usual, uint32_t quantity, uint32_t level, Read read) {
    const bool isKept = (flags & usual) == usual && !quantity && !level;
    return isKept ? read(item.details->wording) : read(Compose(item, flags, quantity, level));
}

ItTexts PvpTexts(const ConstPvpItem& row, uint32_t type, std::span<const uint32_t> modifiers, uint32_t flags) {
    const ItemWording wording = ItemWordingCompose(
        {.baseName = TextEncodeId(row.name), .type = type, .itemFlags = row.flags, .modifiers = modifiers}, flags);
    return {NameOf(wording, flags), Keep(wording.description)};
}

}  // namespace

ItTexts ItCliItemGetTexts(uint32_t id, uint32_t flags, uint32_t quantity, uint32_t level) {
    const CItem& item = ItCliGetItem(id);
    if (!item.details) return {};
    return WithWording(item, flags, kItTextsAll & ~kItTextsCounted, quantity, level, [&](const ItemWording& wording) {
        return ItTexts{NameOf(wording, flags), DescriptionOf(item, wording, flags)};
    });
}

ItTexts ItCliItemGetTextsDefault(uint32_t item, uint32_t flags, uint32_t quantity) {
    return ItCliItemGetTexts(item, flags, quantity, 0);
}

CodedString ItCliItemComposeText(uint32_t id, uint32_t flags, uint32_t quantity) {
    const CItem& item = ItCliGetItem(id);
    if (!item.details) return nullptr;
    return WithWording(item, flags, kItTextsColored | kItTextsCounted, quantity, 0,
                       [&](const ItemWording& wording) { return NameOf(wording, flags); });
}

CodedString ItCliItemGetDescription(uint32_t id, uint32_t flags, uint32_t level) {
    constexpr uint32_t kUsual = kItTextsColored | kItTextsCustom | kItTextsUse | kItTextsType | kItTextsValue;
    const CItem& item = ItCliGetItem(id);
    if (!item.details) return nullptr;
    return WithWording(item, flags, kUsual, 0, level,
                       [&](const ItemWording& wording) { return DescriptionOf(item, wording, flags); });
}

CodedString ItCliItemKindGetName(uint32_t kind) { return TextEncodeId(ConstItemGetKindEntry(kind).name); }
CodedString ItCliFormatGold(uint32_t amount, bool omitsAnd) { return Keep(ItemNameFormatGold(amount, omitsAnd)); }

ItTexts ItCliPvpItemGetTexts(uint32_t pvpItem, uint32_t flags) {
    const ConstPvpItem& row = ConstItemPvpGetItem(pvpItem);
    return PvpTexts(row, row.type, row.modifiers, flags);
}

ItTexts ItCliPvpUpgradeGetTexts(uint32_t upgrade, uint32_t flags, std::span<const uint32_t> modifiers) {
    return PvpTexts(ConstItemPvpGetUpgrade(upgrade), kItemTypeUpgrade, modifiers, flags);
}
