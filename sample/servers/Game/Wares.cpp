#include "sample/servers/Game/Wares.h"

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

// Modifiers. The table at the end of src/Client/Item/ItemLines.cpp explains their numbers.
// A Line ends a line of the item's description; a Word doesn't. In a range, `argument` is the higher number.
constexpr uint32_t Word(uint32_t id, uint32_t value) { return id << 20 | value; }
constexpr uint32_t Line(uint32_t id, uint32_t argument, uint32_t low = 0) {
    return Word(id, 1 << 19 | argument << 8 | low);
}
constexpr uint32_t Prefix(uint32_t part) { return part << 1; }
constexpr uint32_t Suffix(uint32_t part) { return part << 1 | 1; }
constexpr uint32_t kLineFilledPages = 648;  // of a book, a bit each
std::vector<uint32_t> Blade(uint32_t least, uint32_t most) { return {Line(587, 2), Line(kLineDamage, most, least)}; }
std::vector<uint32_t> Dye(uint32_t colour) { return {Word(589, colour << 8), Word(590, colour)}; }

const std::vector<Ware>& Wares() {
    constexpr ArmourSet kWayfarer = ArmourSet::kWayfarer, kWarden = ArmourSet::kWarden;
    static const std::vector<Ware> s_wares = {
        {"sword", 98720, kWareSword, 60, kIdentified, Blade(15, 22)},
        {"keen-sword",
         98721,
         kWareSword,
         240,
         kIdentified | kRare | kTakesUpgrades,
         {Line(kLineRequires, 20, 9), Line(587, 2), Line(kLineDamageByRank, 22, 15), Word(7, Suffix(2)),
          Line(kLineHealth, 30), Word(kLineSkill, 200), Line(601, 0, 1)},
         0,
         ArmourSet::kNone,
         "keen-hilt"},
        {"axe", 98722, kWareAxe, 45, kIdentified, Blade(6, 28)},
        {"hammer", 98723, kWareHammer, 70, kIdentified | kTwoHanded, {Line(587, 0), Line(kLineDamage, 35, 19)}},
        {"bow", 98724, kWareBow, 55, kIdentified | kTwoHanded, {Line(587, 1), Line(kLineDamage, 28, 15), Line(609, 1)}},
        {"staff",
         98725,
         kWareStaff,
         80,
         kIdentified | kTwoHanded | kUncommon,
         {Line(587, 5), Line(kLineDamage, 22, 11)}},
        {"wand", 98726, kWareWand, 35, kUnidentified, {Line(587, 8), Line(kLineDamage, 22, 11)}},
        {"shield", 98727, kWareShield, 30, kIdentified, {Line(kLineRequires, 21, 4), Line(635, 12), Line(529, 1, 10)}},
        {"coat", 98728, kWareCoat, 40, kArmor, {Line(573, 70, 20)}, 0, kWayfarer},
        {"leggings", 98729, kWareLeggings, 30, kArmor, {Line(572, 60)}, 0, kWayfarer},
        {"boots", 98730, kWareBoots, 20, kArmor, {Line(572, 60), Line(530, 0, 10)}, 0, kWayfarer},
        {"gloves", 98731, kWareGloves, 20, kArmor, {Line(572, 60)}, 0, kWayfarer},
        {"cap", 98732, kWareHeadgear, 20, kArmor, {Line(572, 60)}, 0, kWayfarer},
        {"cuirass", 98750, kWareCoat, 90, kArmor, {Line(572, 80)}, 0, kWarden},
        {"chausses", 98751, kWareLeggings, 60, kArmor, {Line(572, 80)}, 0, kWarden},
        {"greaves", 98752, kWareBoots, 40, kArmor, {Line(572, 80)}, 0, kWarden},
        {"gauntlets", 98753, kWareGloves, 40, kArmor, {Line(572, 80)}, 0, kWarden},
        {"helm", 98754, kWareHeadgear, 40, kArmor, {Line(572, 80)}, 0, kWarden},
        {"backpack", 98733, kWareBag, 0, 0, {Line(580, 20)}},
        {"pouch", 98734, kWareBag, 25, 0, {Line(580, 5)}},
        {"blue-dye", 98735, kWareDye, 15, kIdentified, Dye(2), 2},
        {"red-dye", 98736, kWareDye, 15, kIdentified, Dye(5), 5},
        {"yellow-dye", 98737, kWareDye, 15, kIdentified, Dye(6), 6},
        {"white-dye", 98738, kWareDye, 15, kIdentified, Dye(12), 12},
        {"lens", 98739, kWareKit, 50, kIdentified, {Line(606, 1)}},
        {"tools", 98740, kWareKit, 50, kIdentified, {Line(606, 2)}},
        // An upgrade's last modifier says which weapons it fits. The weapon only gets the modifiers before it.
        {"hilt",
         98741,
         kWareUpgrade,
         25,
         kIdentified | kPrefixUpgrade,
         {Word(7, Prefix(3)), Line(528, 0, 5), Line(603, kWareSword)}},
        {"keen-hilt",
         98741,
         kWareUpgrade,
         45,
         kIdentified | kPrefixUpgrade,
         {Word(7, Prefix(1)), Line(kLineMoreDamage, 0, 15), Line(603, kWareSword)}},
        {"iron", 98742, kWareMaterial, 5, kIdentified | kCommonMaterial, {Line(592, 1)}},
        {"wood", 98743, kWareMaterial, 4, kIdentified | kCommonMaterial, {Line(592, 2)}},
        {"cloth", 98744, kWareMaterial, 4, kIdentified | kCommonMaterial, {Line(592, 5)}},
        {"amber", 98745, kWareMaterial, 90, kIdentified, {Line(592, 12)}},
        {"bread", 98746, kWareProvisions, 2, kIdentified, {Line(611, 1)}},
        {"claw", 98747, kWareTrophy, 8, kIdentified, {Line(608, 0), Line(632, 0, 1)}},
        {"book", 98748, kWareBook, 0, 0, {Line(647, 0), Line(kLineFilledPages, 0, 0b111), Line(632, 0, 2)}},
        {"samples", 98820, kWareBook, 0, 0, {Line(647, 0, 1)}},
        {"letter", 98822, kWareBook, 0, 0, {Line(647, 0, 2), Line(kLineFilledPages, 0, 0b1)}},
        {"codex", 98823, kWareBook, 0, 0, {Line(647, 0, 3)}},
        {"coins", 98749, kWareCoins, 0, 0, {}},
    };
    return s_wares;
}

uint32_t FlagsOf(const Item& item) {
    constexpr WareType kUsableTypes[] = {kWareUpgrade, kWareProvisions, kWareDye, kWareKit, kWareBook};
    uint32_t flags = item.ware->flags | kDyed;
    if (item.ware->set != ArmourSet::kNone) flags |= kComposite;
    if (item.isIdentified) flags = (flags & ~kUnidentified) | kIdentified;
    if (std::ranges::count(kUsableTypes, item.ware->type)) flags |= kUsable;
    if (item.ware->Slot() == kMainHand) flags |= kStrikes;
    if (item.upgrade) flags |= item.upgrade->flags & kPrefixUpgrade;
    if (item.ware->Stacks()) flags |= kStacks;
    return flags;
}

// Returns the item's model; for armour, the composite.
uint32_t FileOf(const Item& item) {
    constexpr uint32_t kSack = 1062003;
    constexpr std::pair<WareType, uint32_t> kModels[] = {
        {kWareSword, 1062001}, {kWareShield, 1062002}, {kWareBow, 1062004},
        {kWareStaff, 1062005}, {kWareAxe, 1062006},    {kWareHammer, 1062007},
        {kWareWand, 1062008},  {kWareCoins, 1062009},  {kWareDye, 1062010}};
    // The type of item for each ArmourPiece.
    constexpr WareType kPieceTypes[] = {kWareHeadgear, kWareCoat, kWareBoots, kWareGloves, kWareLeggings};
    const Ware& ware = *item.ware;
    if (ware.set != ArmourSet::kNone) {
        const auto piece = ArmourPiece(std::ranges::find(kPieceTypes, ware.type) - kPieceTypes);
        return ArmourComposite(ware.set, piece, item.profession);
    }
    for (auto [type, model] : kModels)
        if (type == ware.type) return model;
    constexpr uint32_t kFirstSundry = 1063001;  // the other models have consecutive ids, in this order
    constexpr std::string_view kSundries[] = {"backpack", "pouch", "lens",   "tools",   "hilt",
                                              "iron",     "wood",  "cloth",  "amber",   "bread",
                                              "claw",     "book",  "letter", "samples", "codex"};
    const std::string_view key = ware.type == kWareUpgrade ? "hilt" : ware.key;  // all upgrades are hilts
    const auto sundry = std::ranges::find(kSundries, key);
    return sundry == std::end(kSundries) ? kSack : kFirstSundry + uint32_t(sundry - kSundries);
}

}  // namespace

uint32_t Ware::Slot() const {
    constexpr std::pair<WareType, uint32_t> kByType[] = {
        {kWareAxe, kMainHand},   {kWareBow, kMainHand},   {kWareHammer, kMainHand}, {kWareWand, kMainHand},
        {kWareStaff, kMainHand}, {kWareSword, kMainHand}, {kWareShield, kOffHand},  {kWareCoat, kChest},
        {kWareLeggings, kLegs},  {kWareHeadgear, kHead},  {kWareBoots, kFeet},      {kWareGloves, kHands}};
    for (auto [worn, slot] : kByType)
        if (worn == type) return slot;
    return kNotWorn;
}

bool Ware::IsTwoHanded() const { return flags & kTwoHanded; }

std::string_view Ware::Material() const {
    constexpr WareType kWooden[] = {kWareBow, kWareWand, kWareShield, kWareStaff};
    if (set == ArmourSet::kWayfarer) return "cloth";
    return std::ranges::count(kWooden, type) ? "wood" : "iron";
}

const Ware* FindItemKind(std::string_view key) {
    auto found = std::ranges::find(Wares(), key, &Ware::key);
    return found == Wares().end() ? nullptr : &*found;
}

Item Item::Make(std::string_view ware, uint32_t quantity) {
    static uint32_t s_lastId = 1000;  // scenes use lower ids
    const Ware* found = FindItemKind(ware);
    return {.id = ++s_lastId,
            .ware = found,
            .quantity = quantity,
            .dyes = found->dye,
            .upgrade = FindItemKind(found->upgrade)};
}

std::vector<uint32_t> Item::Modifiers() const {
    std::vector<uint32_t> modifiers = ware->modifiers;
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
    const bool isArmour = ware->set != ArmourSet::kNone;
    const bool isCoins = ware->type == kWareCoins;
    Bytes message = Message(kItemDescribed);
    message.U32(id)
        .U32(FileOf(*this) | kFetchNow)
        .U8(ware->type)
        .U8(isArmour ? kArmourDyeMode : 0)
        .U16(dyes)
        .U16(ware->Slot() != kNotWorn)  // the recipe for salvage: 1 for items that can be worn, otherwise none
        .U8(0);
    message.U32(FlagsOf(*this))
        .U32(isCoins ? quantity : ware->value)  // coins are a single item, whose value is their number
        .U32(ware->name)                        // the key: any number that all items of this kind share
        .U32(isCoins ? 1 : quantity);
    const std::vector<uint32_t> modifiers = Modifiers();
    message.CountedText(EncodeText(ware->name)).U8(uint32_t(modifiers.size()));
    for (uint32_t modifier : modifiers) message.U32(modifier);
    return message;
}
