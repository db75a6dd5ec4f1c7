// Presses and drags every kind of control in every window that has a key. A fatal check ends the program, and names its
// line.
#include <map>

#include "Ui/Game/GmViewParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "test/Ui/Game/Windows.h"

namespace {

class EveryControl : public Windows {
protected:
    enum Way { kPress, kPressTwice, kDropOnTheGround, kDropPartInTheBag, kWays };

    // The player has many kinds of items, and a hero whose character isn't on the map.
    void EnterWithAllKindsOfThings(uint32_t instanceType) {
        constexpr uint32_t kHero = 5, kBagItem = 50;
        UiReauthDialogSetProc(GmBlankProc);
        PrefSetValue(kPrefInventoryBag, 1);
        Arrive(instanceType);
        Say(kHeroDescribed, {kHero, 20, 3, 0});
        Say(kPartyHero, {1, InMap::kOwnPlayer, 100 + kHero, kHero, 20});
        world.Tell(ItemSpec{.id = kBagItem, .type = kItemTypeBag}.Whole());
        Say(kBagAdded, {kInventory, 2, 0, kWorn, 9, 0});
        Say(kBagAdded, {kInventory, 1, 0, kPack, 20, kBagItem});
        Give({.id = 60});
        Give({.id = 61, .type = kItemTypeKit, .flags = kItemUsable, .modifiers = {Line(606, 2)}});
        Give({.id = 62, .type = kItemTypeMaterial, .flags = kItemStacks, .modifiers = {Line(592, 1)}, .quantity = 3});
        Wear({.id = 63, .quantity = 2}, kEquipMainHand);
        ShowView();
    }

    // Lists everything below `window`, but at most three controls of each kind.
    static std::vector<HFrame> ListControls(HFrame window) {
        std::vector<HFrame> controls;
        std::map<FrameProc, int> kinds;
        const std::function<void(HFrame)> visit = [&](HFrame parent) {
            for (HFrame child : UiGetChildren(parent)) {
                if (kinds[IFrameGetRecord(child).handlers.back()->proc]++ < 3) controls.push_back(child);
                visit(child);
            }
        };
        if (window) visit(window);
        return controls;
    }

    Vec2 PlaceOf(HFrame frame) const {
        const Vec2 middle = FrameMapPoint(frame, FrameGetPlacement(frame).size * 0.5f, view);
        return {middle.x / FrameGetPlacement(view).size.x, middle.y / FrameGetPlacement(view).size.y};
    }
    bool PointsAt(HFrame control) {
        FrameActivate(control);
        PointAt(PlaceOf(control));
        HFrame over = FrameGetMouseOver();
        while (over && over != control) over = FrameGetParent(over);
        return over;
    }
    void Do(Way way, HFrame control) {
        constexpr uint32_t kShift = 4;
        constexpr Vec2 kGround = {0.5f, 0.6f};
        constexpr int32_t kFreeSlot = 10, kOk = 3;
        if (!PointsAt(control)) return;
        Hold(kLeft);
        if (way == kPressTwice) {
            Release(kLeft);
            Hold(kLeft, kOsInputDoubleClick);
        }
        if (way >= kDropOnTheGround) {
            const HFrame slot = way == kDropPartInTheBag ? At({kGmInventory, 0, kFreeSlot}) : 0;
            PointAt(PlaceOf(control) + Vec2{0.01f, 0});
            PointAt(slot ? PlaceOf(slot) : kGround);
        }
        Release(kLeft, way == kDropPartInTheBag ? kShift : 0);
        Live(kFrameMs);
        Push(At({kGmMoveCount, kOk}));
    }
    void TryAll() {
        for (int way = 0; way < kWays; ++way)
            GmViewForEach(&GmTopic::windows, [&](const GmWindowDesc& window) {
                if (!GmViewGet(window.id) && window.command != kCmdNone) GmViewOnKeyCommand({.code = window.command});
                Live(kFrameMs);
                for (HFrame control : ListControls(GmViewGet(window.id)))
                    if (FrameIsValid(control) && FrameIsShown(control)) {
                        Do(Way(way), control);
                        ++gestures;
                    }
                GmViewCloseWindow(window.id);
            });
    }

    int gestures = 0;
};

TEST_F(EveryControl, SurvivesPressesAndDrags) {
    const FrKeyBindings usual = FrameKeyGetBindings();
    for (uint32_t instanceType : {kTown, kField}) {
        FrameKeySetBindings(instanceType == kTown ? FrKeyBindings{} : usual);
        EnterWithAllKindsOfThings(instanceType);
        TryAll();
        EXPECT_TRUE(FrameIsValid(view));
    }
    EXPECT_GT(gestures, 500);  // fewer would mean that the windows were empty
}

}  // namespace
