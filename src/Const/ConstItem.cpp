#include "Const/ConstItem.h"

#include <map>

#include "Const/ConstTable.h"

static bool ConstRead(ConstCellReader& cell, ConstBook::Page& p) {
    return cell.Read(p.itemKey, p.index, p.flags, p.image);
}
static bool ConstRead(ConstCellReader& cell, ConstRecipe::Component& component) {
    return cell.Read(component.material, component.quantity) && component.material < kConstMaterials;
}

namespace {

constexpr uint32_t kWornArmorTraits = kItemTraitArmor | kItemTraitPrefix | kItemTraitSuffix;
constexpr uint32_t kMainHandWeaponTraits =
    kItemTraitWeapon | kItemTraitMainHand | kItemTraitInscription | kItemTraitSuffix;
constexpr uint32_t kMartialWeaponTraits = kMainHandWeaponTraits | kItemTraitMartial | kItemTraitPrefix;
constexpr uint32_t kStaffTraits = kMainHandWeaponTraits | kItemTraitCaster | kItemTraitPrefix;
constexpr uint32_t kWandTraits = kMainHandWeaponTraits | kItemTraitCaster | kItemTraitSuffixIfFlagged;
constexpr uint32_t kOffHandTraits =
    kItemTraitWeapon | kItemTraitOffHand | kItemTraitInscription | kItemTraitSuffix | kItemTraitSuffixIfFlagged;

constexpr ConstItemType kTypes[kItemTypes] = {
    {kEquipChest, 37284, 0},                        // 0
    {kEquipMainHand, kTextNone, kItemTraitOther},   // 1
    {kEquipMainHand, 37285, kMartialWeaponTraits},  // 2
    {kEquipNone, kTextNone, 0},                     // 3
    {kEquipFeet, 37287, kWornArmorTraits},          // 4
    {kEquipMainHand, 37288, kMartialWeaponTraits},  // 5
    {kEquipMainHand, kTextNone, kItemTraitOther},   // 6
    {kEquipChest, 37289, kWornArmorTraits},         // 7
    {kEquipNone, 37290, 0},                         // 8
    {kEquipNone, 37291, 0},                         // 9
    {kEquipNone, 37292, 0},                         // 10
    {kEquipNone, 37293, 0},                         // 11
    {kEquipOffHand, 37294, kOffHandTraits},         // 12
    {kEquipHands, 37295, kWornArmorTraits},         // 13
    {kEquipNone, kTextNone, 0},                     // 14
    {kEquipMainHand, 37297, kMartialWeaponTraits},  // 15
    {kEquipHead, 37308, kWornArmorTraits},          // 16
    {kEquipNone, 37309, 0},                         // 17
    {kEquipNone, 37310, 0},                         // 18
    {kEquipLegs, 37311, kWornArmorTraits},          // 19
    {kEquipNone, 37312, 0},                         // 20
    {kEquipNone, 37313, 0},                         // 21
    {kEquipMainHand, 37314, kWandTraits},           // 22
    {kEquipNone, kTextNone, 0},                     // 23
    {kEquipOffHand, 37316, kOffHandTraits},         // 24
    {kEquipChest, kTextNone, kItemTraitOther},      // 25
    {kEquipMainHand, 37317, kStaffTraits},          // 26
    {kEquipMainHand, 37318, kMartialWeaponTraits},  // 27
    {kEquipMainHand, 37319, kItemTraitOther},       // 28
    {kEquipNone, 37320, 0},                         // 29
    {kEquipNone, 37322, 0},                         // 30
    {kEquipNone, 37379, 0},                         // 31
    {kEquipMainHand, 37380, kMartialWeaponTraits},  // 32
    {kEquipNone, kTextNone, 0},                     // 33
    {kEquipNone, 37381, 0},                         // 34
    {kEquipMainHand, 37382, kMartialWeaponTraits},  // 35
    {kEquipMainHand, 37383, kMartialWeaponTraits},  // 36
    {kEquipNone, 37395, kItemTraitOther},           // 37
    {kEquipNone, 37384, kItemTraitOther},           // 38
    {kEquipNone, 37403, kItemTraitOther},           // 39
    {kEquipNone, 37397, kItemTraitOther},           // 40
    {kEquipNone, 56061, kItemTraitOther},           // 41
    {kEquipMainHand, 57908, kItemTraitOther},       // 42
    {kEquipNone, 69414, 0},                         // 43
    {kEquipCostume, 89031, kItemTraitArmor},        // 44
    {kEquipCostumeHead, 89032, kItemTraitArmor},    // 45
};

constexpr ConstMaterial kMaterials[kConstMaterials] = {
    {2527, 1, 7},  {2554, 1, 0},   {2546, 1, 2},   {2559, 1, 5},   {2560, 1, 6},   {2531, 1, 1},   {2551, 1, 3},
    {2552, 3, 0},  {2561, 1, 8},   {2535, 1, 4},   {2540, 1, 9},   {2539, 1, 10},  {2547, 0, 11},  {2532, 0, 12},
    {2533, 0, 13}, {2534, 0, 14},  {2536, 0, 15},  {2555, 0, 16},  {2556, 0, 17},  {2529, 0, 18},  {2537, 0, 19},
    {2538, 0, 20}, {2543, 0, 22},  {2544, 0, 23},  {2541, 0, 21},  {2542, 0, 35},  {2528, 0, 27},  {2553, 0, 24},
    {2530, 2, 0},  {2545, 0, 28},  {2548, 0, 29},  {2549, 0, 30},  {2550, 0, 31},  {2557, 0, 32},  {2558, 0, 33},
    {2562, 0, 34}, {27624, 0, 25}, {27625, 0, 26}, {85794, 2, 35}, {85800, 2, 36}, {85797, 2, 37},
};

struct NamePart {
    TextId text = kTextNone;
};
ConstTable<NamePart> s_nameParts(ConstFile::kNameParts, kConstNameParts, {{"text", &NamePart::text}});
ConstTable<NamePart> s_remarks(ConstFile::kRemarks, kConstRemarks, {{"text", &NamePart::text}});

ConstTable<ConstBook> s_books(ConstFile::kBooks, kConstBooks,
                              {{"pageKind", &ConstBook::pageKind, kBkKinds + 1},
                               {"flags", &ConstBook::flags},
                               {"contents", &ConstBook::contents},
                               {"picture", &ConstBook::picture},
                               {"pages", &ConstBook::pages}});

ConstTable<ConstRecipe> s_recipes(ConstFile::kRecipes, kConstRecipes,
                                  {{"gold", &ConstRecipe::gold},
                                   {"secondCost", &ConstRecipe::secondCost},
                                   {"components", &ConstRecipe::components}});

constexpr uint32_t kStartItemSlots = 6;
struct StartItems {
    uint32_t campaign = 0;                    // 0: any
    uint32_t profession = kConstProfessions;  // kConstProfessions: any
    std::array<uint32_t, kStartItemSlots> models = {}, tints = {};
};
constexpr uint32_t kMostStartRows = kConstChapters * kConstProfessions;
ConstTable<StartItems> s_startItems(ConstFile::kStartItems, kMostStartRows,
                                    {{"campaign", &StartItems::campaign, kConstChapters},
                                     {"profession", &StartItems::profession, kConstProfessions},
                                     {"models", &StartItems::models},
                                     {"dyes", &StartItems::tints}});

ConstTable<ConstPvpItem> s_pvpItems(ConstFile::kPvpItems, kConstPvpItems,
                                    {{"file", &ConstPvpItem::file},
                                     {"name", &ConstPvpItem::name},
                                     {"type", &ConstPvpItem::type, kItemTypeNone + 1},
                                     {"tint", &ConstPvpItem::tint},
                                     {"profession", &ConstPvpItem::profession, kConstProfessions + 1},
                                     {"campaign", &ConstPvpItem::campaign, kConstChapters},
                                     {"flags", &ConstPvpItem::flags},
                                     {"modifiers", &ConstPvpItem::modifiers}});
ConstTable<ConstPvpUpgrade> s_pvpUpgrades(ConstFile::kPvpUpgrades, kConstPvpUpgrades,
                                          {{"file", &ConstPvpUpgrade::file},
                                           {"name", &ConstPvpUpgrade::name},
                                           {"type", &ConstPvpUpgrade::type, kItemTypeNone + 1},
                                           {"profession", &ConstPvpUpgrade::profession, kConstProfessions + 1},
                                           {"campaign", &ConstPvpUpgrade::campaign, kConstChapters},
                                           {"flags", &ConstPvpUpgrade::flags},
                                           {"modifiers", &ConstPvpUpgrade::modifiers},
                                           {"kind", &ConstPvpUpgrade::kind},
                                           {"identifier", &ConstPvpUpgrade::identifier}});

ConstTable<ConstStoreRow> s_store(ConstFile::kStore, kConstStoreRows,
                                  {{"category", &ConstStoreRow::category},
                                   {"kind", &ConstStoreRow::kind},
                                   {"variant", &ConstStoreRow::variant},
                                   {"name", &ConstStoreRow::name},
                                   {"description", &ConstStoreRow::description},
                                   {"remark", &ConstStoreRow::remark},
                                   {"images", &ConstStoreRow::images}});

auto StoreGroups() {
    std::map<uint8_t, std::vector<const ConstStoreRow*>> groups;
    s_store.ForEachInFile([&](const ConstStoreRow& row) { groups[row.category].push_back(&row); });
    return groups;
}

}  // namespace

ConstItemType ConstItemGetType(uint32_t type) { return type < kItemTypes ? kTypes[type] : ConstItemType(); }

bool ConstItemTypeMatches(uint32_t wanted, uint32_t type) {
    constexpr std::pair<ItemType, ItemTraits> kAnyWithTrait[] = {
        {kItemTypeAnyArmor, kItemTraitArmor},     {kItemTypeAnyMainHand, kItemTraitMainHand},
        {kItemTypeAnyMartial, kItemTraitMartial}, {kItemTypeAnyOffHand, kItemTraitOffHand},
        {kItemTypeAnyWeapon, kItemTraitWeapon},   {kItemTypeAnyCaster, kItemTraitCaster},
    };
    for (auto [any, trait] : kAnyWithTrait)
        if (any == wanted && ConstItemGetType(type).traits & trait) return true;
    return wanted == type;
}

const ConstMaterial& ConstItemGetKindEntry(uint32_t material) { return ConstCheckedAt(kMaterials, material); }
TextId ConstItemGetNamePartText(uint32_t part) { return s_nameParts[part].text; }
TextId ConstItemGetRemark(uint32_t remark) { return s_remarks[remark].text; }
const ConstBook& ConstBookGet(uint32_t book) { return s_books[book]; }
const ConstRecipe& ConstRecipeGet(uint32_t recipe) { return s_recipes[recipe]; }

ConstStartItem ConstItemGetStartItem(uint32_t campaign, uint32_t profession, uint32_t slot) {
    EdCheck(campaign > 0 && campaign < kConstChapters && profession < kConstProfessions && slot < kStartItemSlots);
    const StartItems* items = s_startItems.Find([&](const StartItems& row) {
        return (!row.campaign || row.campaign == campaign) &&
               (row.profession == kConstProfessions || row.profession == profession);
    });
    return items ? ConstStartItem{items->models[slot], items->tints[slot]} : ConstStartItem();
}

const ConstPvpItem& ConstItemPvpGetItem(uint32_t item) { return s_pvpItems[item]; }
const ConstPvpUpgrade& ConstItemPvpGetUpgrade(uint32_t upgrade) { return s_pvpUpgrades[upgrade]; }

const ConstStoreRow& ConstStoreGet(uint32_t row) { return s_store[row]; }

std::vector<const ConstStoreRow*> ConstStoreGetGroup(uint32_t group) {
    const auto groups = StoreGroups();
    EdCheck(group < groups.size());
    return std::next(groups.begin(), group)->second;
}

uint32_t ConstStoreGetPageKind(uint32_t mode, uint32_t kind) {
    constexpr uint32_t kModeWithKinds = 2, kCommonPage = 1;  // in other modes, all rows have the same page
    constexpr uint32_t kPages[] = {2, 2, 3, 5, 4, 6};
    if (mode != kModeWithKinds) return kCommonPage;
    if (kind >= std::size(kPages)) kind = 0;
    return kPages[kind];
}
