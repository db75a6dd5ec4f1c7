#include "sample/servers/Game/Items.h"

#include <algorithm>

#include "sample/servers/Common/World.h"

namespace {

using namespace GameMessages;

enum Flags : uint32_t {
    kIdentified = 0x1,
    kArmor = 0x2 | kIdentified,
    kComposite = 0x4,
    kCommonMaterial = 0x20,
    kTakesUpgrades = 0x400,
    kPrefixUpgrade = 0x10000,
    kRare = 0x20000,
    kStacks = 0x80000,
    kTwoHanded = 0x200000,
    kUncommon = 0x400000,
    kUnidentified = 0x800000,
    kUsable = 0x1000000,
    kStrikes = 0x2000000,
    kDyed = 0x20000000,  // set for all items here: they have a dye, if only the colour 0
};

// Modifiers. The table at the end of src/Client/Item/ItemLines.cpp explains their numbers, or ItemName.h beside it.
// A Line ends a line of the item's description; a Word doesn't. In a range, `argument` is the higher number.
constexpr uint32_t Word(uint32_t id, uint32_t value) { return id << 20 | value; }
constexpr uint32_t Line(uint32_t id, uint32_t argument, uint32_t low = 0) {
    return Word(id, 1 << 19 | argument << 8 | low);
}
constexpr uint32_t Prefix(uint32_t part) { return part << 1; }
constexpr uint32_t Suffix(uint32_t part) { return part << 1 | 1; }
constexpr uint32_t kLineArmour = 572;
constexpr uint32_t kLineFilledPages = 648;  // of a book, a bit each
std::vector<uint32_t> Blade(uint32_t least, uint32_t most) { return {Line(587, 2), Line(kLineDamage, most, least)}; }
std::vector<uint32_t> Dye(uint32_t colour) { return {Word(589, colour << 8), Word(590, colour)}; }

const std::vector<ItemKind>& ItemKinds() {
    constexpr ArmourSet kWayfarer = ArmourSet::kWayfarer, kWarden = ArmourSet::kWarden;
    static const std::vector<ItemKind> s_kinds = {
        {"sword", 98720, kTypeSword, 60, kIdentified, Blade(15, 22)},
        {"keen-sword",
         98721,
         kTypeSword,
         240,
         kIdentified | kRare | kTakesUpgrades,
         {Line(kLineRequires, 20, 9), Line(587, 2), Line(kLineDamageByRank, 22, 15), Word(7, Suffix(2)),
          Line(kLineHealth, 30), Word(kLineSkill, 200), Line(601, 0, 1)},
         0,
         ArmourSet::kNone,
         "keen-hilt"},
        {"axe", 98722, kTypeAxe, 45, kIdentified, Blade(6, 28)},
        {"hammer", 98723, kTypeHammer, 70, kIdentified | kTwoHanded, {Line(587, 0), Line(kLineDamage, 35, 19)}},
        {"bow", 98724, kTypeBow, 55, kIdentified | kTwoHanded, {Line(587, 1), Line(kLineDamage, 28, 15), Line(609, 1)}},
        {"staff",
         98725,
         kTypeStaff,
         80,
         kIdentified | kTwoHanded | kUncommon,
         {Line(587, 5), Line(kLineDamage, 22, 11)}},
        {"wand", 98726, kTypeWand, 35, kUnidentified, {Line(587, 8), Line(kLineDamage, 22, 11)}},
        {"shield", 98727, kTypeShield, 30, kIdentified, {Line(kLineRequires, 21, 4), Line(635, 12), Line(529, 1, 10)}},
        {"shell", 98755, kTypeShield, 400, kIdentified | kRare, {Line(kLineArmour, 16), Line(kLineHealth, 40)}},
        {"coat", 98728, kTypeCoat, 40, kArmor, {Line(573, 70, 20)}, 0, kWayfarer},
        {"leggings", 98729, kTypeLeggings, 30, kArmor, {Line(kLineArmour, 60)}, 0, kWayfarer},
        {"boots", 98730, kTypeBoots, 20, kArmor, {Line(kLineArmour, 60), Line(530, 0, 10)}, 0, kWayfarer},
        {"gloves", 98731, kTypeGloves, 20, kArmor, {Line(kLineArmour, 60)}, 0, kWayfarer},
        {"cap", 98732, kTypeHeadgear, 20, kArmor, {Line(kLineArmour, 60)}, 0, kWayfarer},
        {"cuirass", 98750, kTypeCoat, 90, kArmor, {Line(kLineArmour, 80)}, 0, kWarden},
        {"chausses", 98751, kTypeLeggings, 60, kArmor, {Line(kLineArmour, 80)}, 0, kWarden},
        {"greaves", 98752, kTypeBoots, 40, kArmor, {Line(kLineArmour, 80)}, 0, kWarden},
        {"gauntlets", 98753, kTypeGloves, 40, kArmor, {Line(kLineArmour, 80)}, 0, kWarden},
        {"helm", 98754, kTypeHeadgear, 40, kArmor, {Line(kLineArmour, 80)}, 0, kWarden},
        {"backpack", 98733, kTypeBag, 0, 0, {Line(580, 20)}},
        {"pouch", 98734, kTypeBag, 25, 0, {Line(580, 5)}},
        {"blue-dye", 98735, kTypeDye, 15, kIdentified, Dye(2), 2},
        {"red-dye", 98736, kTypeDye, 15, kIdentified, Dye(5), 5},
        {"yellow-dye", 98737, kTypeDye, 15, kIdentified, Dye(6), 6},
        {"white-dye", 98738, kTypeDye, 15, kIdentified, Dye(12), 12},
        {"lens", 98739, kTypeKit, 50, kIdentified, {Line(606, 1)}},
        {"tools", 98740, kTypeKit, 50, kIdentified, {Line(606, 2)}},
        // An upgrade's last modifier says which weapons it fits. The weapon only gets the modifiers before it.
        {"hilt",
         98741,
         kTypeUpgrade,
         25,
         kIdentified | kPrefixUpgrade,
         {Word(7, Prefix(3)), Line(528, 0, 5), Line(603, kTypeSword)}},
        {"keen-hilt",
         98741,
         kTypeUpgrade,
         45,
         kIdentified | kPrefixUpgrade,
         {Word(7, Prefix(1)), Line(kLineMoreDamage, 0, 15), Line(603, kTypeSword)}},
        {"iron", 98742, kTypeMaterial, 5, kIdentified | kCommonMaterial, {Line(592, 1)}},
        {"wood", 98743, kTypeMaterial, 4, kIdentified | kCommonMaterial, {Line(592, 2)}},
        {"cloth", 98744, kTypeMaterial, 4, kIdentified | kCommonMaterial, {Line(592, 5)}},
        {"amber", 98745, kTypeMaterial, 90, kIdentified, {Line(592, 12)}},
        {"bread", 98746, kTypeProvisions, 2, kIdentified, {Line(611, 1)}},
        {"claw", 98747, kTypeTrophy, 8, kIdentified, {Line(608, 0), Line(632, 0, 1)}},
        {"book", 98748, kTypeBook, 0, 0, {Line(647, 0), Line(kLineFilledPages, 0, 0b111), Line(632, 0, 2)}},
        {"samples", 98820, kTypeBook, 0, 0, {Line(647, 0, 1)}},
        {"letter", 98822, kTypeBook, 0, 0, {Line(647, 0, 2), Line(kLineFilledPages, 0, 0b1)}},
        {"codex", 98823, kTypeBook, 0, 0, {Line(647, 0, 3)}},
        {"coins", 98749, kTypeCoins, 0, 0, {}},
    };
    return s_kinds;
}

uint32_t FlagsOf(const Item& item) {
    constexpr ItemKindType kUsableTypes[] = {kTypeUpgrade, kTypeProvisions, kTypeDye, kTypeKit, kTypeBook};
    uint32_t flags = item.kind->flags | kDyed;
    if (item.kind->set != ArmourSet::kNone) flags |= kComposite;
    if (item.isIdentified) flags = (flags & ~kUnidentified) | kIdentified;
    if (std::ranges::count(kUsableTypes, item.kind->type)) flags |= kUsable;
    if (item.kind->Slot() == kMainHand) flags |= kStrikes;
    if (item.upgrade) flags |= item.upgrade->flags & kPrefixUpgrade;
    if (item.kind->Stacks()) flags |= kStacks;
    return flags;
}

// Returns the item's model; for armour, the composite.
uint32_t FileOf(const Item& item) {
    constexpr uint32_t kSack = 1062003;
    constexpr std::pair<ItemKindType, uint32_t> kModels[] = {
        {kTypeSword, 1062001}, {kTypeShield, 1062002}, {kTypeBow, 1062004},
        {kTypeStaff, 1062005}, {kTypeAxe, 1062006},    {kTypeHammer, 1062007},
        {kTypeWand, 1062008},  {kTypeCoins, 1062009},  {kTypeDye, 1062010}};
    // The type of item for each ArmourPiece.
    constexpr ItemKindType kPieceTypes[] = {kTypeHeadgear, kTypeCoat, kTypeBoots, kTypeGloves, kTypeLeggings};
    const ItemKind& kind = *item.kind;
    if (kind.set != ArmourSet::kNone) {
        const auto piece = ArmourPiece(std::ranges::find(kPieceTypes, kind.type) - kPieceTypes);
        return ArmourComposite(kind.set, piece, item.profession);
    }
    constexpr uint32_t kFirstSundry = 1063001;  // these models have consecutive ids, in this order
    constexpr std::string_view kSundries[] = {"backpack", "pouch",   "lens",  "tools", "hilt", "iron",
                                              "wood",     "cloth",   "amber", "bread", "claw", "book",
                                              "letter",   "samples", "codex", "shell"};
    const std::string_view key = kind.type == kTypeUpgrade ? "hilt" : kind.key;  // all upgrades are hilts
    const auto sundry = std::ranges::find(kSundries, key);
    if (sundry != std::end(kSundries)) return kFirstSundry + uint32_t(sundry - kSundries);
    for (auto [type, model] : kModels)
        if (type == kind.type) return model;
    return kSack;
}

}  // namespace

uint32_t ItemKind::Slot() const {
    constexpr std::pair<ItemKindType, uint32_t> kByType[] = {
        {kTypeAxe, kMainHand},   {kTypeBow, kMainHand},   {kTypeHammer, kMainHand}, {kTypeWand, kMainHand},
        {kTypeStaff, kMainHand}, {kTypeSword, kMainHand}, {kTypeShield, kOffHand},  {kTypeCoat, kChest},
        {kTypeLeggings, kLegs},  {kTypeHeadgear, kHead},  {kTypeBoots, kFeet},      {kTypeGloves, kHands}};
    for (auto [worn, slot] : kByType)
        if (worn == type) return slot;
    return kNotWorn;
}

bool ItemKind::IsTwoHanded() const { return flags & kTwoHanded; }

std::string_view ItemKind::SalvagedMaterial() const {
    constexpr ItemKindType kWooden[] = {kTypeBow, kTypeWand, kTypeShield, kTypeStaff};
    if (set == ArmourSet::kWayfarer) return "cloth";
    return std::ranges::count(kWooden, type) ? "wood" : "iron";
}

const ItemKind* FindItemKind(std::string_view key) {
    auto found = std::ranges::find(ItemKinds(), key, &ItemKind::key);
    return found == ItemKinds().end() ? nullptr : &*found;
}

Item Item::Make(std::string_view key, uint32_t quantity) {
    static uint32_t s_lastId = 1000;  // scenes use lower ids
    const ItemKind* found = FindItemKind(key);
    return {.id = ++s_lastId,
            .kind = found,
            .quantity = quantity,
            .dyes = found->dye,
            .upgrade = FindItemKind(found->upgrade)};
}

std::vector<uint32_t> Item::Modifiers() const {
    std::vector<uint32_t> modifiers = kind->modifiers;
    if (pages) modifiers.push_back(Line(kLineFilledPages, 0, pages));
    // Leaves out the upgrade's last modifier, which only says what the upgrade fits.
    if (upgrade) modifiers.insert(modifiers.end(), upgrade->modifiers.begin(), upgrade->modifiers.end() - 1);
    return modifiers;
}

Item::Numbers Item::Find(ItemLine line) const {
    for (uint32_t modifier : Modifiers())
        if (modifier >> 20 == line) return {modifier >> 8 & 0x7FF, modifier & 0xFF};
    return {};
}

Bytes Item::Describe() const {
    constexpr uint32_t kFetchNow = 0x80000000;
    const bool isArmour = kind->set != ArmourSet::kNone;
    const bool isCoins = kind->type == kTypeCoins;
    Bytes message = Message(kItemDescribed);
    message.U32(id)
        .U32(FileOf(*this) | kFetchNow)
        .U8(kind->type)
        .U8(isArmour ? kArmourDyeMode : 0)
        .U16(dyes)
        .U16(kind->Slot() != kNotWorn)  // the recipe for salvage: 1 for items that can be worn, otherwise none
        .U8(0);
    message.U32(FlagsOf(*this))
        .U32(isCoins ? quantity : kind->value)  // coins are a single item, whose value is their number
        .U32(kind->name)                        // the key: any number that all items of this kind share
        .U32(isCoins ? 1 : quantity);
    const std::vector<uint32_t> modifiers = Modifiers();
    message.CountedText(EncodeText(kind->name)).U8(uint32_t(modifiers.size()));
    for (uint32_t modifier : modifiers) message.U32(modifier);
    return message;
}
