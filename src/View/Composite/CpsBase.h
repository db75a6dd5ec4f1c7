// The base of all composites: a model, nine equipment slots, and four places for held items. A change only marks what
// has to be updated, so that all changes in a frame cost one rebuild in CpsUpdate.
#pragma once

#include "Const/ConstChar.h"
#include "View/Composite/Cps.h"

constexpr uint32_t kCpsKey = HandleKey("comp");

struct CpsShownItem {  // what an equipment slot shows: its item, or the part of a costume that replaces it
    bool IsComposite() const { return flags & kItemIsComposite; }

    uint32_t file = 0;  // a model file or a CompositeId
    uint32_t type = 0, tint = 0, dye = 0, flags = 0;
};

class CIComposite : public HandleObject {
public:
    explicit CIComposite(HModel model);  // takes ownership of `model`
    ~CIComposite() override;

    HModel Model() const { return m_model; }
    uint32_t EquippedItem(uint32_t slot) const { return Slot(slot).item; }
    const CpsShownItem& ShownItem(uint32_t slot) const { return Slot(slot).shown; }
    HModel HeldModel(uint32_t slot) const;  // still owned by the composite; may be null

    void SetSlot(uint32_t slot, uint32_t item, uint32_t dye);
    void ItemChanged(uint32_t item);
    virtual uint32_t GetItemClassFlags(uint32_t slot) const;  // the ModelGetFileFlags of the item's model
    virtual bool Update();                                    // returns false if some files are still missing

    virtual bool CanBeDrawn() const { return true; }
    // A composite of a crowd is updated in steps: CpsUpdate calls Step until it returns false, and then Update.
    virtual bool IsUpdatedInSteps() const { return false; }
    virtual bool Step() { return false; }

protected:
    void MarkDirty();
    virtual void OnSlotFilled(uint32_t slot);
    virtual void OnSlotLookChanged(uint32_t slot);
    virtual void OnSlotEmptied(uint32_t slot);  // called while ShownItem still returns the old item
    virtual bool AcceptsHeld(HModel) const { return true; }
    virtual uint32_t Profession() const { return kConstProfessions; }  // by default none, and so no costumes

private:
    struct SlotState {
        CpsShownItem shown;
        uint32_t item = 0;
        CompositeId costume = 0;  // shown instead of the item; 0: none
    };
    struct HeldPlace {
        Owned<HModel> model;
        uint32_t slot = kEquipNone;
        bool isDirty = false;
    };

    const SlotState& Slot(uint32_t slot) const;
    CompositeId FindShownCostume(uint32_t slot, uint32_t itemFile) const;  // 0: the slot shows its item
    CpsShownItem MakeShownItem(uint32_t slot, uint32_t item, uint32_t dye) const;
    void AssignSlot(HeldPlace& place, uint32_t slot);  // kEquipNone: empties it
    bool TryRebuildHeldModel(HeldPlace& place, uint32_t link);

    Owned<HModel> m_model;
    std::array<SlotState, kEquipSlots> m_slots;
    std::array<HeldPlace, 4> m_heldPlaces;
};

template <class H>
CpsCreated<H> CpsHandOut(CIComposite* composite, float scale) {
    return {Owned(HandleCreate<H>(composite, "HComposite", kCpsKey)), Owned(HandleDuplicate(composite->Model())),
            scale};
}

void CpsMonsterSkinsClear();
