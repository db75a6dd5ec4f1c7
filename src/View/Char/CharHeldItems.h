// What a character holds in its hands, which decides its stance. Its status may replace these items with other objects
// for a while.
#pragma once

#include "Const/ConstItem.h"
#include "View/Char/CharState.h"
#include "View/Char/CharTimers.h"

uint32_t CharItemIfKnown(uint32_t item);  // returns 0 if the item client doesn't know the item

class CharHeldItems {
public:
    explicit CharHeldItems(AvCharView& view) : m_view(view) {}

    void Equip(uint32_t viewSlot, uint32_t item);  // 0 empties the slot
    void Refresh();                                // call it when the status or the body has changed

    CharStance Stance() const { return m_stance; }
    uint32_t WeaponSoundClass() const { return m_soundClass; }
    uint32_t MainItem() const { return m_hands[kEquipMainHand]; }
    uint32_t MainType() const { return m_mainType; }
    bool HasChargedWeapon() const;

private:
    struct Shown;
    // Refresh shows what these functions choose.
    Shown ReadEquippedItems();  // also finds out the main item's type and sound
    void ReplaceByStatusObjects(Shown& shown) const;
    void ReplaceByEnchantedWeapon(Shown& shown) const;

    AvCharView& m_view;
    uint32_t m_hands[2] = {};
    uint32_t m_mainType = kItemTypeNone;
    CharStance m_stance = CharStance::kUnarmed;
    uint32_t m_soundClass = 0;
};
