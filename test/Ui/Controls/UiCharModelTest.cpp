#include "Engine/Model/MdlRec.h"
#include "Ui/Controls/GmDoll.h"
#include "Ui/Controls/UiCharModel.h"
#include "test/View/Composite/CpsFixture.h"

namespace {

using CharModel = CpsFixture;

TEST_F(CharModel, TheHandsAreSetTogetherAndTheMainOneDecidesTheStance) {
    enum Item : uint32_t { kSword = 1, kBow, kShield, kUnknown };
    constexpr uint32_t kFirst = 1, kWithBow = 0x8985FC26, kWithShield = 0x8985FC36;
    TellItem(kSword, kWeapon, 27);
    TellItem(kBow, kWeapon, kItemTypeBow, kItemTwoHanded);
    TellItem(kShield, kWeapon, 24);
    const struct {
        uint32_t main, off, shownMain, shownOff, stance;
    } cases[] = {
        {kSword, kShield, kSword, kShield, kWithShield},  // the model has no stance for a sword without a shield
        {kBow, kShield, kBow, 0, kWithBow},
        {kUnknown, kShield, 0, kShield, kWithShield},
    };
    for (const auto& c : cases) {
        const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
        const std::array<uint32_t, kEquipSlots> items = {c.main, c.off};
        UiCharModelSetItem(man.composite, man.model, items, {}, kEquipOffHand, kUiCharStandsAtOnce);
        EXPECT_EQ(CpsGetEquipment(man.composite, kEquipMainHand), c.shownMain);
        EXPECT_EQ(CpsGetEquipment(man.composite, kEquipOffHand), c.shownOff);
        EXPECT_EQ(ModelGet(man.model).player.sequence->id, c.stance);
    }
    files.Put(300, ModelCompile("sequence 1 1\nsequence 2 1"));
    const auto stone = CpsCreate(300);
    ModelPlaySequence(stone.model, 2, kModelPlayAtOnce);
    UiCharModelPlayStance(stone.model, kBow, true);
    EXPECT_EQ(ModelGet(stone.model).player.sequence->id, kFirst);

    constexpr uint32_t kIdle = 870608675;  // the sequence that a model without stances plays
    files.Put(301, ModelCompile("sequence 1 1\nsequence " + std::to_string(kIdle) + " 1"));
    const auto guest = CpsCreate(301);
    UiCharModelPlayStance(guest.model, kBow, true);
    EXPECT_EQ(ModelGet(guest.model).player.sequence->id, kIdle);
}

TEST_F(CharModel, HiddenHeadgearIsTakenOff) {
    TellItem(1, kWeapon, kItemTypeHead);
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    std::array<uint32_t, kEquipSlots> items = {};
    items[kEquipHead] = 1;
    for (auto [flags, worn] : {std::pair{kUiCharHidesCostume, 1u}, {kUiCharHidesHeadgear, 0u}}) {
        UiCharModelSetItem(man.composite, man.model, items, {}, kEquipHead, flags);
        EXPECT_EQ(CpsGetEquipment(man.composite, kEquipHead), worn);
    }
}

TEST_F(CharModel, ADollKeepsItsSizeIfItsFileHasNoUsableHeight) {
    FileArchiveRemoveId(nullptr, kSkeleton);
    files.Put(kSkeleton, ModelCompile("skeleton 4\nbounds 14 0.001 0\nbone body 0 0 40\nsequence 1 1"));
    FrameInitialize(device);
    const HFrame doll = FrameCreate(kFrRoot, kGmDollHasUsualHeight, 1, GmDollProc);
    GmDollSetArmour(doll, {kIdPlate});  // builds the figure
    FrameShutdown();
}

}  // namespace
