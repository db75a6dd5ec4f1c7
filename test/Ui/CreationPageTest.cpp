// The pages on which a character is made, on the real device.
#include "Ui/Creation/CrPages.h"
#include "sample/servers/Common/Outfit.h"
#include "test/Ui/Controls/Sheet.h"

namespace {

class BodyPage : public Sheet {
protected:
    BodyPage() : Sheet({"forms", "interface", "figures"}) { CpsStartup(); }
};

TEST_F(BodyPage, ShowsWhatIsWornInTheDyeThatTheServerAnswersWith) {
    enum Dye : uint32_t { kBlue = 2, kRed = 5 };
    constexpr uint32_t kHood = 90;
    constexpr int32_t kIcon = 1;
    CrContext context(false, 0);
    const HFrame page = Put(CrItemColorProc, {10, 10}, {400, 700}, 0, UserWord(&context));
    Say(320, {kInventory, 2, 16, kEquipment, 9, 0});
    auto redness = [&](Dye dye) {
        Say(355, {kHood, ArmourComposite(ArmourSet::kWayfarer, ArmourPiece::kHead, 1), kItemTypeHead, kArmourTint, dye,
                  0, 0, kItemIsComposite | kItemDyed, 1, 1, 1, u"\x0200", 0});
        if (!ItCliGetEquippedItemId(kInventory, kEquipHead)) Say(319, {kInventory, kHood, kEquipment, kEquipHead});
        Say(349, {kHood, kHood});
        Draw();
        const GrArgb color = ColorAt(FrameGetChild(FrameGetChild(page, kCrHead), kIcon), {0.4f, 0.5f});
        return int(color >> 16 & 255) - int(color & 255);
    };
    const int blue = redness(kBlue);
    EXPECT_GT(redness(kRed), blue + 20);
    FrameDestroy(page);
}

}  // namespace
