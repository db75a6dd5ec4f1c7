#include "View/Composite/CpsBase.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstColor.h"
#include "Const/ConstComposite.h"
#include "Engine/Archive/File.h"
#include "View/Composite/CpsData.h"
#include "View/Composite/CpsTex.h"

namespace {

// The places for held items: where they are on the model, and a bit for each, in the same order.
constexpr uint32_t kHeldPlaceLinks[] = {kCpsLinkLeftHand, kCpsLinkRightHand, kCpsLinkHead, kCpsLinkShield};
enum HeldPlaceBits : uint32_t { kInLeftHand = 0x1, kInRightHand = 0x2, kOnHead = 0x4, kOnArm = 0x8 };

uint32_t HeldPlacesOf(uint32_t itemType) {
    constexpr uint8_t kUnnamedType = 1;  // held like kItemTypeBundle
    static constexpr struct {
        uint32_t places;  // HeldPlaceBits
        uint8_t types[9];
    } kHeld[] = {
        {kInLeftHand, {kItemTypeBow, kItemTypeFocus, kItemTypeHammer, kItemTypeScythe}},
        {kInRightHand,
         {kUnnamedType, kItemTypeAxe, kItemTypeBundle, kItemTypeWand, kItemTypeStaff, kItemTypeSword, kItemTypeThrown,
          kItemTypeSpear, kItemTypeOtherThrown}},
        {kOnHead, {kItemTypeHead}},
        {kOnArm, {kItemTypeShield}},
        {kInLeftHand | kInRightHand, {kItemTypeDaggers}},
    };
    if (itemType == 0) return 0;  // zeros only fill up the lists of types
    for (const auto& held : kHeld)
        if (std::ranges::count(held.types, itemType)) return held.places;
    return 0;
}

// The slots that costumes cover, in the order of a costume's variants.
constexpr uint32_t kUnderCostume[] = {kEquipFeet, kEquipLegs, kEquipHands, kEquipChest};
constexpr uint32_t kUnderHeadCostume[] = {kEquipHead};

std::span<const uint32_t> SlotsUnder(uint32_t slot) {
    if (slot == kEquipCostume) return kUnderCostume;
    if (slot == kEquipCostumeHead) return kUnderHeadCostume;
    return {};
}
uint32_t CostumeOver(uint32_t slot) {
    for (uint32_t costume : {kEquipCostume, kEquipCostumeHead})
        if (std::ranges::count(SlotsUnder(costume), slot)) return costume;
    return kEquipNone;
}

// Large characters hold slightly larger items, and small ones smaller items. A scale in the holder's file overrides
// this.
float HeldScale(HModel holder) {
    constexpr float kSmall = 48, kLarge = 96;
    if (const float scale = ModelGetFileScale(holder); scale != 1) return scale;
    const ModelBounds bounds = ModelGetBounds(holder);
    const float height = ModelGetScale(holder) * (bounds.top - bounds.bottom);
    return height < kSmall ? 0.8f : height > kLarge ? 1.2f : 1;
}

void DyeHeld(HModel model, const CpsShownItem& shown) {
    const ModelTextures textures = ModelGetTexture(model, kCpsAtlasClothes);
    const Owned texture(textures.own), mask(textures.mask);
    if (!texture)  // the message has no space after the number
        return LogPrintf(kLogProblem,
                         "Linked item specifies a custom color but uses a model file %xthat does not define an armor "
                         "texture.",
                         shown.file);
    const GrColorChange dye = ConstItemColorGet(shown.dye, shown.flags, shown.tint);
    if (mask)
        GrTextureBltAll(texture, {}, CpsTexMakeDyeLayer(texture, dye, mask), kCpsBltColors);
    else
        GrTextureAdjustColor(texture, dye);
}

// Never destroyed: composites may live to the end of the process.
auto& s_all = *new std::vector<CIComposite*>;
auto& s_dirty = *new std::vector<CIComposite*>;

CIComposite& Get(HComposite composite) {
    EdCheck(composite);
    return *HandleGet<CIComposite>(composite, kCpsKey);
}

void ClearCaches() {
    CpsTexCacheClear();
    CpsMonsterSkinsClear();
}

}  // namespace

CIComposite::CIComposite(HModel model) : m_model(model) { s_all.push_back(this); }

CIComposite::~CIComposite() {
    std::erase(s_all, this);
    std::erase(s_dirty, this);
    if (s_all.empty()) ClearCaches();
}

void CIComposite::MarkDirty() {
    if (!std::ranges::count(s_dirty, this)) s_dirty.push_back(this);
}

// Slots.

const CIComposite::SlotState& CIComposite::Slot(uint32_t slot) const {
    EdCheck(slot < kEquipSlots);
    return m_slots[slot];
}

// Finds the costume that the slot shows. `itemFile` belongs to the item in the slot.
CompositeId CIComposite::FindShownCostume(uint32_t slot, uint32_t itemFile) const {
    if (Profession() == 0 || Profession() >= kConstProfessions) return 0;
    const bool isCostumeSlot = !SlotsUnder(slot).empty();
    if (isCostumeSlot) return itemFile;
    const uint32_t over = CostumeOver(slot);
    const uint32_t worn = over == kEquipNone ? 0 : ShownItem(over).file;
    if (!worn) return 0;

    // The costume tables have a column for each profession. A costume's item has the composite in the first one.
    constexpr uint32_t kItemColumn = 0;
    const uint32_t column = Profession() - 1;
    if (over == kEquipCostumeHead) {
        const uint32_t row = ConstCostumeFindHeadRow(worn, kItemColumn);
        return row ? ConstCostumeGetHead(row, column) : 0;
    }
    const uint32_t row = ConstCostumeFindBodyRow(worn, kItemColumn);
    const auto variant = uint32_t(std::ranges::find(kUnderCostume, slot) - kUnderCostume);
    return row ? ConstCostumeGetBody(row, variant, column) : 0;
}

CpsShownItem CIComposite::MakeShownItem(uint32_t slot, uint32_t item, uint32_t dye) const {
    CpsShownItem shown;
    if (item) {
        const ItItemInfo& info = ItCliItemGetInfo(item);
        shown = {info.file, info.type, info.tint, info.dye, info.flags};
    }
    if (dye) {
        shown.dye = dye;
        shown.flags |= kItemDyed;
    }
    if (!m_slots[slot].costume) return shown;

    shown.file = m_slots[slot].costume;
    shown.flags |= kItemDyed | kItemIsComposite | kItemIsArmor;
    if (const uint32_t over = CostumeOver(slot); over != kEquipNone) {
        shown.dye = ShownItem(over).dye;
        shown.tint = ShownItem(over).tint;
    }
    return shown;
}

void CIComposite::SetSlot(uint32_t slot, uint32_t item, uint32_t dye) {
    EdCheck(slot < kEquipSlots);
    if (item && !ItCliItemExists(item)) item = 0;  // the server may have removed the item meanwhile
    SlotState& state = m_slots[slot];
    const CompositeId oldCostume = state.costume;
    state.costume = FindShownCostume(slot, item ? ItCliItemGetInfo(item).file : 0);
    const bool hasOrHadCostume = oldCostume || state.costume;
    const bool isShown = item || state.costume;
    const CpsShownItem shown = isShown ? MakeShownItem(slot, item, dye) : CpsShownItem{};
    if (item == state.item && !hasOrHadCostume) {
        const uint32_t changedFlags = shown.flags ^ state.shown.flags;
        // The same item has the same tint.
        const bool isColorSame = shown.dye == state.shown.dye && !(changedFlags & kItemDyed);
        if (isColorSame) return;
        state.shown = shown;
        return OnSlotLookChanged(slot);
    }
    // An empty slot may have shown a costume until now. If it shows another one next, OnSlotFilled replaces the old
    // one.
    if (state.item || !isShown) OnSlotEmptied(slot);
    state.item = item;
    state.shown = shown;
    if (isShown) OnSlotFilled(slot);
    if (hasOrHadCostume)  // the items below get their own dyes back, not those that callers gave them
        for (uint32_t under : SlotsUnder(slot)) SetSlot(under, EquippedItem(under), 0);
}

void CIComposite::ItemChanged(uint32_t item) {
    for (uint32_t slot = 0; slot < kEquipSlots; ++slot) {
        SlotState& state = m_slots[slot];
        if (state.item != item) continue;
        state.shown = MakeShownItem(slot, item, 0);  // in the item's own dye
        for (uint32_t under : SlotsUnder(slot)) {
            if (!m_slots[under].costume) continue;
            m_slots[under].shown.dye = state.shown.dye;
            m_slots[under].shown.tint = state.shown.tint;
            OnSlotLookChanged(under);
        }
        OnSlotLookChanged(slot);
    }
}

// Held items.

void CIComposite::AssignSlot(HeldPlace& place, uint32_t slot) {
    place.slot = slot;
    place.isDirty = true;
    MarkDirty();
}

void CIComposite::OnSlotFilled(uint32_t slot) {
    const uint32_t places = HeldPlacesOf(ShownItem(slot).type);
    for (size_t i = 0; i < m_heldPlaces.size(); ++i)
        if (places >> i & 1) AssignSlot(m_heldPlaces[i], slot);
}

void CIComposite::OnSlotLookChanged(uint32_t slot) {
    for (HeldPlace& place : m_heldPlaces)
        if (place.slot == slot) AssignSlot(place, slot);
}

void CIComposite::OnSlotEmptied(uint32_t slot) {
    for (HeldPlace& place : m_heldPlaces)
        if (place.slot == slot) AssignSlot(place, kEquipNone);
}

HModel CIComposite::HeldModel(uint32_t slot) const {
    const uint32_t places = EquippedItem(slot) ? HeldPlacesOf(ShownItem(slot).type) : 0;
    if (!places) return nullptr;
    const size_t first = size_t(std::countr_zero(places));
    return m_heldPlaces[first].model;
}

uint32_t CIComposite::GetItemClassFlags(uint32_t slot) const {
    const HModel held = HeldModel(slot);
    return held ? ModelGetFileFlags(held) : 0;
}

// Returns false if the held item's file is missing.
bool CIComposite::TryRebuildHeldModel(HeldPlace& place, uint32_t link) {
    if (place.model) ModelDetach(m_model, link, place.model);
    place.model.Reset();
    if (place.slot == kEquipNone) return true;
    const CpsShownItem& shown = ShownItem(place.slot);
    if (!shown.file || shown.IsComposite()) return true;  // a composite has no model file of its own
    if (!FileExists(shown.file)) return false;

    Owned model(ModelCreate(FileIdToName(shown.file), {}, kModelNoImpostor));
    if (!AcceptsHeld(model)) return true;
    ModelSetScale(model, HeldScale(m_model));
    ModelAttach(m_model, link, model);
    if (!ConstItemColorIsDefault(shown.dye, shown.flags)) DyeHeld(model, shown);
    place.model = std::move(model);
    return true;
}

bool CIComposite::Update() {
    for (size_t i = 0; i < m_heldPlaces.size(); ++i)
        if (m_heldPlaces[i].isDirty)
            m_heldPlaces[i].isDirty = !TryRebuildHeldModel(m_heldPlaces[i], kHeldPlaceLinks[i]);
    return std::ranges::none_of(m_heldPlaces, &HeldPlace::isDirty);
}

// For all composites.

// Updates the composites that have changed. Those of a crowd share a few steps of work per call, because a single step
// takes about as long as animating fifty figures.
void CpsUpdate(bool isHurried) {
    // A crowd gets one more step for every fifty composites, so that even a large one is finished soon.
    constexpr size_t kCompositesPerStep = 50;
    size_t steps = 1 + size_t(std::ranges::count(s_dirty, true, &CIComposite::IsUpdatedInSteps)) / kCompositesPerStep;
    std::erase_if(s_dirty, [&](CIComposite* composite) {
        bool hasStepsLeft = composite->IsUpdatedInSteps() && !isHurried;
        while (hasStepsLeft) {
            if (steps == 0) return false;  // continues in the next call
            --steps;
            hasStepsLeft = composite->Step();
        }
        return composite->Update();
    });
}

void CpsShutdown() {
    CpsSetDefault(nullptr);
    ClearCaches();
}

void CpsItemChanged(uint32_t item) {
    if (!item || !ItCliItemExists(item)) return;
    for (CIComposite* composite : s_all) composite->ItemChanged(item);
}

bool CpsCanBeDrawn(HComposite composite) { return Get(composite).CanBeDrawn(); }
HModel CpsGetModel(HComposite composite) { return HandleDuplicate(Get(composite).Model()); }
void CpsSetEquipment(HComposite composite, uint32_t slot, uint32_t item, uint32_t dye) {
    Get(composite).SetSlot(slot, item, dye);
}
uint32_t CpsGetEquipment(HComposite composite, uint32_t slot) { return Get(composite).EquippedItem(slot); }
HModel CpsGetSlotModel(HComposite composite, uint32_t slot) { return HandleDuplicate(Get(composite).HeldModel(slot)); }
uint32_t CpsGetItemClassFlags(HComposite composite, uint32_t slot) { return Get(composite).GetItemClassFlags(slot); }
