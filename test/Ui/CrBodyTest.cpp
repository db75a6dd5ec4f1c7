// The page on which a new character's clothes are dyed, on the real device.
#include "Ui/Creation/CrPages.h"
#include "sample/servers/Common/Outfit.h"
#include "test/Ui/Controls/Sheet.h"

namespace {

class BodyPage : public Sheet {
protected:
    BodyPage() : Sheet({"forms", "figures/13290-people.composites", "items/armour", "items/icon.txt"}) { CpsStartup(); }
};

TEST_F(BodyPage, ShowsTheClothesInTheDyeFromTheServersAnswer) {
    enum Dye : uint32_t { kBlue = 2, kRed = 5 };
    constexpr uint32_t kCoat = 90;
    constexpr int32_t kTorso = 1, kIcon = 1;
    CrContext context(false, 0);
    const HFrame page = Put(CrItemColorProc, {10, 10}, {400, 700}, 0, UserWord(&context)),
                 torso = FrameGetChild(page, kTorso);
    FrameSetAlpha(torso, 1);
    Say(kInventoryCreated, {kInventory, 0});
    Say(kBagAdded, {kInventory, 2, 16, kEquipment, 9, 0});
    auto redness = [&](Dye dye) {
        Say(kItemDescribed, {kCoat, ArmourComposite(ArmourSet::kWayfarer, ArmourPiece::kChest, 1), kItemTypeChest,
                             kArmourDyeMode, dye, 0, 0, kItemIsComposite | kItemDyed, 1, 1, 1, u"\x0200", 0});
        if (!ItCliGetEquippedItemId(kInventory, kEquipChest))
            Say(kItemPlaced, {kInventory, kCoat, kEquipment, kEquipChest});
        Say(kItemRenewed, {kCoat, kCoat});
        Draw();
        const GrArgb color = ColorAt(FrameGetChild(torso, kIcon), {0.4f, 0.5f});
        return int(color >> 16 & 255) - int(color & 255);
    };
    const int blue = redness(kBlue);
    EXPECT_GT(redness(kRed), blue + 20);
    FrameDestroy(page);
}

}  // namespace
