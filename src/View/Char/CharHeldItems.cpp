#include "View/Char/CharHeldItems.h"

#include "Base/rtl/Assign.h"
#include "Client/Item/ItCli.h"
#include "View/Char/AvChar.h"
#include "View/Stage/AvSound.h"

namespace {

using enum CharStance;

constexpr uint32_t kByDamage = ~0u;  // the weapon's kind of damage decides its sound
struct Weapon {
    uint32_t type;
    CharStance stance;
    uint32_t soundClass;         // chooses the sounds of hits; see AvHit::weaponClass
    uint32_t enchantedFile = 0;  // replaces the weapon's model during kStatusWeaponSpell
    CharAttachment enchantedAt = CharAttachment::kRightHand;
};
constexpr Weapon kWeapons[] = {
    {kItemTypeAxe, kOneHanded, 2, 153621},
    {kItemTypeBow, kBow, 1, 153624, CharAttachment::kLeftHand},
    {kItemTypeBundle, kBundle, 0},
    {kItemTypeHammer, kHammer, 3, 153627, CharAttachment::kLeftHand},
    {kItemTypeWand, kWand, kByDamage, 153630},
    {kItemTypeStaff, kStaff, kByDamage, 153633},
    {kItemTypeSword, kOneHanded, 7, 153636},
    {kItemTypeThrown, kThrown, 0},
    {kItemTypeOtherThrown, kThrown, 0},
    {kItemTypeDaggers, kDaggers, 4, 164529, CharAttachment::kBothHands},
    {kItemTypeScythe, kScythe, 5, 265607, CharAttachment::kLeftHand},
    {kItemTypeSpear, kSpear, 6, 265608},
};

Weapon WeaponOf(uint32_t type) {
    const Weapon* found = std::ranges::find(kWeapons, type, &Weapon::type);
    return found == std::end(kWeapons) ? Weapon{type, kUnarmed, 0} : *found;
}

uint32_t TypeOf(uint32_t item) { return CharItemIfKnown(item) ? ItCliItemGetInfo(item).type : kItemTypeNone; }

// kHoldsBladeAnyway also applies to a character without weapons.
enum HeldObject : uint32_t { kHoldsSpear = 1, kHoldsSwordAndShield, kHoldsBlade, kHoldsTwoBlades, kHoldsBladeAnyway };
enum WeaponForm : uint32_t { kFormWithToken = 1, kFormCharged };
uint32_t HeldObjectOf(uint32_t status) { return (status & kStatusHeldObject) >> 16; }
uint32_t WeaponFormOf(uint32_t status) { return (status & kStatusWeaponForm) >> 24; }

}  // namespace

uint32_t CharItemIfKnown(uint32_t item) { return item && ItCliItemExists(item) ? item : 0; }

struct CharHeldItems::Shown {
    struct StandIn {  // shown in place of the hand's item
        uint32_t file = 0;
        CharAttachment at = CharAttachment::kRightHand;
    } hands[2];
    CharStance stance;
};

void CharHeldItems::Equip(uint32_t viewSlot, uint32_t item) {
    if (item && !CharItemIfKnown(item))
        return m_view.Log("(AgentId=" + std::to_string(m_view.Id()) + ") equipped unreported item #" +
                          std::to_string(item));
    if (viewSlot > kEquipOffHand) return m_view.look.SetItem(viewSlot, item);
    m_hands[viewSlot] = item;
    Refresh();
}

bool CharHeldItems::HasChargedWeapon() const { return WeaponFormOf(m_view.vitals.Shown().status) == kFormCharged; }

CharHeldItems::Shown CharHeldItems::ReadEquippedItems() {
    m_mainType = TypeOf(MainItem());
    const Weapon weapon = WeaponOf(m_mainType);
    m_soundClass =
        weapon.soundClass == kByDamage ? AvSoundClassOfType(ItCliItemGetDamageKind(MainItem())) : weapon.soundClass;
    if (TypeOf(m_hands[kEquipOffHand]) == kItemTypeShield && m_mainType != kItemTypeWand &&
        m_mainType != kItemTypeSpear)
        return {.stance = kShield};
    const bool isHeldLikeHammer = m_mainType == kItemTypeBundle && ItCliItemGetGrip(MainItem());
    return {.stance = isHeldLikeHammer ? kHammer : weapon.stance};
}

void CharHeldItems::ReplaceByStatusObjects(Shown& shown) const {
    constexpr uint32_t kBlade = 14392;
    const uint32_t status = m_view.vitals.Shown().status, object = HeldObjectOf(status);
    const bool isEmptyHanded = !m_hands[kEquipMainHand] && !m_hands[kEquipOffHand];
    if (isEmptyHanded && object != kHoldsBladeAnyway) return;

    const bool hasBlade = m_mainType == kItemTypeAxe || m_mainType == kItemTypeSword;
    if (object == kHoldsSpear) shown = {{{369360}, {}}, kSpear};
    if (object == kHoldsSwordAndShield) shown = {{{369359}, {369356, CharAttachment::kLeftArm}}, kShield};
    if (object == kHoldsBlade && hasBlade) shown = {{{kBlade}, {}}, kShield};  // even without a shield
    if (object == kHoldsTwoBlades) shown = {{{kBlade}, {158394, CharAttachment::kLeftHand}}, kDaggers};
    if (object == kHoldsBladeAnyway) shown = {{{kBlade}, {}}, kOneHanded};

    if (WeaponFormOf(status) == kFormWithToken) shown.hands[kEquipOffHand] = {175885, CharAttachment::kLeftHand};
    if (HasChargedWeapon() && m_mainType == kItemTypeAxe) {
        shown.hands[kEquipOffHand] = {230701, CharAttachment::kLeftHand};
        shown.stance = kDaggers;
    }
}

void CharHeldItems::ReplaceByEnchantedWeapon(Shown& shown) const {
    const Weapon weapon = WeaponOf(m_mainType);
    shown.hands[kEquipMainHand] = {weapon.enchantedFile, weapon.enchantedAt};
}

void CharHeldItems::Refresh() {
    Shown shown = ReadEquippedItems();
    if (m_mainType != kItemTypeBundle) {
        if (m_view.HasStatus(kStatusHolds))
            ReplaceByStatusObjects(shown);
        else if (m_view.HasStatus(kStatusWeaponSpell))
            ReplaceByEnchantedWeapon(shown);
    }

    // Removes the previous stand-ins.
    for (CharAttachment at :
         {CharAttachment::kBothHands, CharAttachment::kLeftHand, CharAttachment::kRightHand, CharAttachment::kLeftArm})
        m_view.attachments.Remove(at);
    for (uint32_t hand : {kEquipMainHand, kEquipOffHand}) {
        const Shown::StandIn& standIn = shown.hands[hand];
        m_view.look.SetItem(hand, standIn.file ? 0 : m_hands[hand]);
        if (standIn.file) m_view.attachments.AttachIfMissing(standIn.at, standIn.file);
    }

    const CharState state = m_view.motion.State();
    const bool isIdle = state == CharState::kIdle || state == CharState::kReady;
    if (Assign(m_stance, shown.stance) && isIdle) m_view.motion.PlayIdle();
}
