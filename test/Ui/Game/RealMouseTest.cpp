// A player's hand on a real window: it drags items, and only the server decides where they end up.
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Frame/FrPointer.h"
#include "Host/HostWindow.h"
#include "Ui/Game/Inventory/Inv.h"
#include "test/Host/Screen.h"
#include "test/Ui/Game/Windows.h"

namespace {

class RealMouse : public Windows {
protected:
    static constexpr uint32_t kPouch = 3, kChest = 4, kBackpackItem = 50, kPouchItem = 51, kBlade = 60;
    static constexpr int32_t kBagBar = 6, kEquipment = 7, kDoll = 2, kTrash = 5;

    RealMouse() {
        m_desktop = HostWindowCreate("Test", {0, 0, 1024, 768}, 0);
        OsInputAttach(
            m_desktop, [](const HostInput&, UserWord) { return false; }, 0);
        OsInputPost({.kind = OsInputKind::kResized, .x = 1024, .y = 768});

        Arrive(kTown);
        for (uint32_t bag : {kBackpackItem, kPouchItem}) world.Tell(ItemSpec{.id = bag, .type = kItemTypeBag}.Whole());
        Say(kBagAdded, {kInventory, 2, 0, kWorn, 9, 0});
        Say(kBagAdded, {kInventory, 1, 0, kPack, 20, kBackpackItem});
        Say(kBagAdded, {kInventory, 1, 1, kPouch, 8, kPouchItem});
        Say(kBagAdded, {kInventory, 4, 7, kChest, 25, 0});
        Give({.id = kBlade});
        ShowView();
        InventoryOpenBag(GmViewOpenWindow(kGmInventory), 0);
        Say(kWindowOpened, {kOwn, 0, 0});
        Await([&] { return HostWindowHasFocus(m_desktop); });
        Live(100);  // lets the windows take their places
        Sent();
    }
    ~RealMouse() override {
        OsInputDetach(m_desktop);
        HostWindowClose(m_desktop);
    }

    template <class Condition>
    void Await(Condition isTrue, int line = __builtin_LINE()) {
        for (int tries = 0; tries < 1000; ++tries) {
            if (isTrue()) return;
            HostInputWait(20);
            Live(kFrameMs);
        }
        ADD_FAILURE() << "what line " << line << " waits for never happened";
    }

    HFrame Slot(int32_t slot) const { return At({kGmInventory, 0, slot}); }
    std::string Place(HFrame frame) const {
        const Vec2 middle = FrameMapPoint(frame, FrameGetPlacement(frame).size * 0.5f, view);
        return std::to_string(int(middle.x)) + ' ' + std::to_string(int(768 - middle.y));
    }
    // Lifts the item in steps, as a hand moves.
    void Lift(HFrame slot) {
        // Waits first, because two quick presses are a double click.
        screen.Use("sleep 0.6 mousemove " + Place(slot) + " mousedown 1");
        screen.Use("mousemove_relative 6 2");
        Await(IFrameDragIsOn);
    }
    std::string Drag(HFrame slot, HFrame target) {
        Lift(slot);
        screen.Use("mousemove " + Place(target));
        screen.Use("mousemove_relative 1 1 mouseup 1");
        Await([] { return !IFrameDragIsOn(); });
        return Requests();
    }

    Screen screen{"1280x800x24"};

private:
    HostWindow* m_desktop;
};

TEST_F(RealMouse, DragsItemsAndTheServerDecides) {
    const HFrame blade = Slot(0);
    const struct {
        HFrame target;
        std::string request;
    } cases[] = {
        {Slot(7), Request(kMoveItem, kBlade, kPack, 7)},                              // in the same bag
        {At({kGmInventory, kBagBar, 1}), Request(kMoveItem, kBlade, kPouch, 255)},    // into another bag
        {At({kGmInventory, kEquipment, kDoll}), Request(kEquipItem, kBlade)},         // onto the doll
        {At({kGmAccountStorage, 0, 0, 12}), Request(kMoveItem, kBlade, kChest, 12)},  // into the storage
        {At({kGmInventory, kBagBar, kTrash}), ""},                                    // the trash asks first
    };
    for (const auto& [target, request] : cases) {
        EXPECT_EQ(Drag(blade, target), request);
        EXPECT_EQ(ItemImageMsgGetItem(blade), kBlade);
    }
    FrameNotifyParent(At({kGmInventory, kBagBar, kTrash, 0}), kDlgMsgOk);
    EXPECT_EQ(Requests(), Request(kDestroyItem, kBlade));
    EXPECT_EQ(ItemImageMsgGetItem(blade), kBlade);
    Say(kItemMoved, {kInventory, kBlade, kPack, 5});
    EXPECT_EQ(ItemImageMsgGetItem(blade), 0u);
    EXPECT_EQ(ItemImageMsgGetItem(Slot(5)), kBlade);
}

TEST_F(RealMouse, LosesWhatTheServerTakesAway) {
    Lift(Slot(0));
    Say(kItemTakenOut, {kInventory, kBlade});
    EXPECT_FALSE(IFrameDragIsOn());
    screen.Use("mousemove " + Place(Slot(7)) + " mouseup 1");
    Live(200);
    EXPECT_EQ(Requests(), "");
}

}  // namespace
