#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrModelData.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Game/Books/BkContext.h"
#include "Ui/Game/Books/BkTurn.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Game/Compass/Compass.h"
#include "Ui/Game/Compass/CompassView.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "View/Marks/AvGhost.h"
#include "sample/pack/Model.h"
#include "test/Client/Item/ItemMessages.h"
#include "test/Ui/CodedText.h"
#include "test/Ui/Game/InGame.h"

namespace {

// The ids of the inventory and of its bags.
constexpr uint32_t kOwner = 1, kWorn = 1, kBackpack = 2, kPouch = 3, kChest = 4, kMaterials = 5;
enum Items : uint32_t {
    kBackpackItem = 100,
    kPouchItem,
    kBlade,
    kKit,
    kIron,
    kHilt,
    kSpareBag,
    kClaws,
    kTakenClaw,
    kLooseClaw
};

class Inventory : public InGame {
protected:
    Inventory() {
        Event(EvtType::kWindowSize, EvtWindowSize{1920, 1080});  // large enough for all windows side by side
        Arrive(kTown);
        Tell({.id = kBackpackItem, .type = kItemTypeBag});
        Tell({.id = kPouchItem, .type = kItemTypeBag});
        Say(kBagAdded, {kOwner, 2, 0, kWorn, 9, 0});
        Say(kBagAdded, {kOwner, 1, 0, kBackpack, 20, kBackpackItem});
        Say(kBagAdded, {kOwner, 1, 1, kPouch, 8, kPouchItem});
        Say(kBagAdded, {kOwner, 4, 7, kChest, 25, 0});
        Say(kBagAdded, {kOwner, 5, 5, kMaterials, 41, 0});
        Put({.id = kBlade, .flags = kItemRare | kItemPrefixUpgrade}, 0);
        Put({.id = kKit, .type = kItemTypeKit, .flags = kItemUsable, .modifiers = {Line(606, kInvKitExpert)}}, 7);
        Put({.id = kIron,
             .type = kItemTypeMaterial,
             .flags = kItemStacks | kItemRare,
             .modifiers = {Line(592, 1)},
             .quantity = 3},
            19);
        Put({.id = kHilt,
             .type = kItemTypeUpgrade,
             .flags = kItemUsable | kItemPrefixUpgrade,
             .modifiers = {Line(603, kSword)}},
            1);
        Put({.id = kSpareBag, .type = kItemTypeBag}, 2);
        ShowView();
        InventoryOpenBag(GmViewOpenWindow(kGmInventory), 0);
        Live(60);
    }
    void Tell(const ItemSpec& item) { ASSERT_TRUE(world.Tell(item.Whole())); }
    void Put(const ItemSpec& item, uint32_t slot) {
        Tell(item);
        PutInBackpack(item.id, slot);
    }
    void PutInBackpack(uint32_t item, uint32_t slot) { Say(kItemPlaced, {kOwner, item, kBackpack, slot}); }
    void OfferSalvage(uint32_t item, const Numbers& upgrades = {}) { Say(kSalvageOffered, {kOwner, item, upgrades}); }

    void AddEquipmentPack() {
        constexpr uint32_t kPack = 6, kPackItem = 110;
        Tell({.id = kPackItem, .type = kItemTypeBag});
        Say(kBagAdded, {kOwner, 1, kInvEquipmentPack, kPack, 20, kPackItem});
    }

    static HFrame Find(GmChild window, std::initializer_list<int32_t> path) {
        HFrame frame = GmViewGet(window);
        for (int32_t id : path) frame = frame ? FrameGetChild(frame, id) : 0;
        return frame;
    }
    static HFrame Slot(int32_t slot, int32_t bag = 0) { return Find(kGmInventory, {bag, slot}); }
    static HFrame BagButton(int32_t bag) { return Find(kGmInventory, {6, bag}); }

    Vec2 Middle(HFrame frame) const {
        const Vec2 point = FrameMapPoint(frame, FrameGetPlacement(frame).size * 0.5f, view);
        return {point.x / FrameGetPlacement(view).size.x, point.y / FrameGetPlacement(view).size.y};
    }
    void Carry(HFrame from, HFrame to) {
        PointAt(Middle(from));
        Hold(kLeft);
        PointAt(Middle(from) + Vec2{0.01f, 0});
        PointAt(Middle(to));
        Live(40);
    }
    Numbers Drop(HFrame from, HFrame to) {
        Carry(from, to);
        Release(kLeft);
        Live(300);
        return SentIds();
    }
    Numbers UseOn(int32_t tool, GmDragKind kind, int32_t target) {
        InvSlotAim(Slot(tool), {kind, nullptr});
        Click(Middle(Slot(target)));
        Live(300);
        return SentIds();
    }
    Numbers Activate(HFrame button) {
        CtlBtnActivate(button);
        Live(300);
        return SentIds();
    }
};

TEST_F(Inventory, BagsFillFromTheTop) {
    EXPECT_EQ(FrameGetPlacement(Slot(0)).position, (Vec2{4, 154}));
    EXPECT_EQ(FrameGetPlacement(Slot(7)).position, (Vec2{86, 104}));
    EXPECT_EQ(FrameGetPlacement(Slot(19)).position, (Vec2{168, 4}));
    Click(Middle(BagButton(1)));
    EXPECT_FALSE(Slot(0));
    EXPECT_EQ(FrameGetPlacement(Slot(7, 1)).position, (Vec2{86, 4}));
}

TEST_F(Inventory, FitsOntoALowScreen) {
    Event(EvtType::kWindowSize, EvtWindowSize{1024, 560});
    Live(100);
    EXPECT_GT(Middle(Slot(19)).y, 0);
    Click(Middle(BagButton(1)));
    EXPECT_TRUE(Slot(7, 1));
}

TEST_F(Inventory, KeepsItsShapeWhenAllWindowsArePlacedAgain) {
    const Vec2 shape = FrameGetPlacement(GmViewGet(kGmInventory)).size;
    Event(EvtType::kWindowSize, EvtWindowSize{1920, 1080});
    Live(100);
    EXPECT_EQ(FrameGetPlacement(GmViewGet(kGmInventory)).size, shape);
}

TEST_F(Inventory, KeepsItsShapeWhereverTheBarsAre) {
    const HFrame bags = GmViewGet(kGmInventory);
    const FramePlace before = FrameGetPlacement(bags);
    for (const Vec2 bar : {Vec2{0, 900}, Vec2{before.position.x, 500}}) {
        FrameMove(GmViewGet(kGmSkillBar), bar);
        for (int32_t bag : {1, 0}) Click(Middle(BagButton(bag)));
        EXPECT_EQ(FrameGetPlacement(bags).size, before.size) << bar.x;
    }
}

TEST_F(Inventory, LeavesTheBarsAndTheStorageInSight) {
    Say(kWindowOpened, {kOwn, 0, 1});
    for (const EvtWindowSize size : {EvtWindowSize{1024, 768}, EvtWindowSize{1280, 800}, EvtWindowSize{1920, 1080}}) {
        Event(EvtType::kWindowSize, size);
        Live(100);
        const FramePlace bags = FrameGetPlacement(GmViewGet(kGmInventory)),
                         storage = FrameGetPlacement(GmViewGet(kGmAccountStorage));
        EXPECT_LE(storage.position.x + storage.size.x, bags.position.x) << size.width;
        for (const GmChild bar : {kGmHealth, kGmEnergy, kGmSkillBar, kGmWeaponBar}) {
            const FramePlace place = FrameGetPlacement(GmViewGet(bar));
            EXPECT_TRUE(bags.position.y >= place.position.y + place.size.y ||
                        bags.position.x >= place.position.x + place.size.x)
                << size.width << ' ' << bar;
        }
    }
}

TEST_F(Inventory, DropsAskTheServerAndChangeNothing) {
    EXPECT_EQ(Drop(Slot(0), Slot(5)), Numbers{kMoveItem});
    EXPECT_EQ(Drop(Slot(0), BagButton(1)), Numbers{kMoveItem});
    EXPECT_EQ(Drop(Slot(0), Find(kGmInventory, {7, 3})), Numbers{kEquipItem});
    EXPECT_EQ(Drop(Slot(0), Find(kGmInventory, {7, 5})), Numbers{});  // a sword can't be worn in this slot
    EXPECT_EQ(Drop(Slot(2), BagButton(2)), Numbers{kEquipBag});
    EXPECT_EQ(Drop(BagButton(0), BagButton(1)), Numbers{kSwapBags});
    EXPECT_EQ(ItemImageMsgGetItem(Slot(0)), kBlade);

    Say(kItemMoved, {kOwner, kBlade, kBackpack, 5});
    EXPECT_EQ(ItemImageMsgGetItem(Slot(0)), 0u);
    EXPECT_EQ(ItemImageMsgGetItem(Slot(5)), kBlade);
}

TEST_F(Inventory, ItemsDontFallThroughWindowsToTheGround) {
    Say(kNextMap, {InMap::kOwnPlayer, 2, kField, 0, 0, 0});
    const HFrame friends = GmViewOpenWindow(kGmFriends);
    Live(100);
    EXPECT_EQ(Drop(Slot(0), friends), Numbers{});
    Carry(Slot(0), friends);
    PointAt({0.5f, 0.6f});
    Release(kLeft);
    EXPECT_EQ(SentIds(), Numbers{kDropItem}) << "beside the window";
}

TEST_F(Inventory, TheTrashAsksFirstAndKeepsTheBackpack) {
    EXPECT_EQ(Drop(BagButton(0), BagButton(5)), Numbers{});
    EXPECT_FALSE(Find(kGmInventory, {6, 5, 0}));
    EXPECT_EQ(Drop(Slot(0), BagButton(5)), Numbers{});
    FrameNotifyParent(Find(kGmInventory, {6, 5, 0}), 10);
    Live(300);
    EXPECT_EQ(SentIds(), Numbers{kDestroyItem});
}

TEST_F(Inventory, TheTrashAlwaysAsksAboutTheCurrentNumber) {
    constexpr int32_t kText = 1, kOk = 5;
    Drop(Slot(19), BagButton(5));
    Say(kItemQuantity, {kIron, 4});  // at first, there were 3
    const std::u16string question = CtlTextMlGetTextBeforeMark(Find(kGmInventory, {6, 5, 0, kText}));
    EXPECT_EQ(ReadCoded(question.c_str()), "(793 (2357 4(40000)))");
    CtlBtnActivate(Find(kGmInventory, {6, 5, 0, kOk}));
    EXPECT_EQ(SentIds(), Numbers{kDestroyItem});
}

TEST_F(Inventory, ADragOpensTheBagThatItRestsOnAndEndsWithItsItem) {
    const std::tuple<int32_t, uint32_t, uint32_t> kEnds[] = {{7, kBagTidied, kBackpack}, {0, kItemTakenOut, kBlade}};
    for (const auto& [slot, message, id] : kEnds) {
        InventoryOpenBag(GmViewGet(kGmInventory), 0);
        Live(60);
        Carry(Slot(slot), BagButton(1));
        Live(600);
        ASSERT_TRUE(Slot(0, 1));
        PointAt(Middle(Slot(3, 1)));
        Say(message, {kOwner, id});
        Release(kLeft);
        Live(300);
        EXPECT_EQ(SentIds(), Numbers{});
        EXPECT_FALSE(Slot(0));
    }
}

TEST_F(Inventory, APageThatRestsOnABagOpensItButNotTheEquipmentPack) {
    AddEquipmentPack();
    GmDragBegin(Find(kGmInventory, {6}), GmBookPageDrag{kClaws, 0});
    for (const auto& [bag, isOpen] : {std::pair{1, true}, {int32_t(kInvEquipmentPack), false}}) {
        PointAt(Middle(BagButton(bag)));
        Live(600);
        EXPECT_EQ(Slot(0, bag) != 0, isOpen) << bag;
    }
}

TEST_F(Inventory, TheOpenBagComesBackWhenTheWindowOfAllBagsCloses) {
    AddEquipmentPack();
    Click(Middle(BagButton(1)));
    GmViewCloseWindow(kGmInventory);
    GmViewOpenWindow(kGmAllBags);
    GmViewOpenWindow(kGmInventory);
    EXPECT_FALSE(Slot(0, 1));
    GmViewCloseWindow(kGmAllBags);
    EXPECT_TRUE(Slot(0, 1));
}

TEST_F(Inventory, ABagThatWasSwappedOpensAgain) {
    Say(kBagsSwapped, {kOwner, 0, 1});
    Live(40);
    EXPECT_FALSE(Slot(0));
    Click(Middle(BagButton(0)));
    EXPECT_TRUE(Slot(7));
    EXPECT_FALSE(Slot(8));
}

TEST_F(Inventory, WornItemsThatArriveAfterTheWindowHasOpenedAreShown) {
    constexpr uint32_t kNewOwner = 3, kNewWorn = 7;
    Say(kInventoryGone, {kOwner});
    Say(kInventoryCreated, {kNewOwner, 0});
    Say(kBagAdded, {kNewOwner, 2, 0, kNewWorn, 9, 0});
    Say(kItemPlaced, {kNewOwner, kBlade, kNewWorn, kEquipMainHand});
    EXPECT_EQ(ItemImageMsgGetItem(Find(kGmInventory, {7, 3})), kBlade);
}

TEST_F(Inventory, SlotsAcceptDragsByWhatLiesInThem) {
    constexpr uint32_t kAll = kInvTakesSpareBags | kInvTakesBagsInUse | kInvTakesItems;
    const struct {
        InvSlotFacts slot;
        uint32_t kind, dragged;
        GmDropAnswer answer;
    } cases[] = {
        {{kBlade, kAll}, kGmDragItem, kBlade, kGmDropRefused},
        {{kPouchItem, kAll}, kGmDragItem, kBlade, kGmDropPut},
        {{kPouchItem, kAll}, kGmDragSalvageKit, kKit, kGmDropOpenBag},
        {{0, kInvTakesSpareBags}, kGmDragBag, kPouchItem, kGmDropRefused},
        {{0, 0, 1 << kEquipMainHand, true}, kGmDragItem, kBlade, kGmDropRefused},
        {{kBlade}, kGmDragUpgrade, kHilt, kGmDropUpgrade},
        {{kIron}, kGmDragUpgrade, kHilt, kGmDropRefused},
        {{kBlade}, kGmDragSalvageKit, kKit, kGmDropSalvageUpgrade},
        {{kSpareBag}, kGmDragSalvageKit, kKit, kGmDropRefused},
        {{0}, kGmDragIdentifyKit, kKit, kGmDropRefused},
        {{0}, kGmDragPage, 0, kGmDropPut},
    };
    for (const auto& row : cases) EXPECT_EQ(InvSlotAnswer(row.slot, row.kind, row.dragged), row.answer) << &row - cases;
}

TEST_F(Inventory, SalvageGoesOnThroughAStack) {
    Put({.id = kClaws, .type = 30, .flags = kItemStacks | kItemRare, .quantity = 3, .key = 1, .recipe = 1}, 3);
    // The details of the claw from the stack, such as its key, haven't arrived yet.
    ASSERT_TRUE(
        world.Tell(ItemSpec{.id = kTakenClaw, .type = 30, .flags = kItemStacks | kItemRare, .recipe = 1}.Basics()));
    PutInBackpack(kTakenClaw, 4);
    OfferSalvage(kClaws);
    EXPECT_FALSE(GmViewGet(kGmSalvage));  // the player hasn't begun to salvage
    EXPECT_EQ(UseOn(7, kGmDragSalvageKit, 3), Numbers{kSalvage});
    OfferSalvage(kTakenClaw);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(Activate(Find(kGmSalvage, {2})),
                  (i ? Numbers{kFinishSalvage, kSalvageMaterials} : Numbers{kSalvageMaterials}));
        EXPECT_FALSE(FrameIsEnabled(Find(kGmSalvage, {2})));
        Say(kSalvagedMaterials);
    }
    EXPECT_EQ(Activate(Find(kGmSalvage, {1})), (Numbers{kFinishSalvage, kCancelSalvage}));
    EXPECT_FALSE(GmViewGet(kGmSalvage));
}

TEST_F(Inventory, ALateOfferToSalvageDoesntCostThePlayerAnotherItem) {
    constexpr int32_t kStack = 4, kSword = 0;
    Put({.id = kClaws, .type = 30, .recipe = 1}, 3);
    Tell({.id = kLooseClaw, .type = 30, .recipe = 1});
    Put({.id = kTakenClaw, .type = 30, .flags = kItemStacks | kItemRare, .quantity = 3, .recipe = 1, .file = 701},
        kStack);
    for (int32_t latest : {kStack, kSword}) {
        EXPECT_EQ(UseOn(7, kGmDragSalvageKit, 3), Numbers{kSalvage});
        EXPECT_EQ(UseOn(7, kGmDragSalvageKit, latest), Numbers{kSalvage});
        for (uint32_t earlier : {kClaws, kLooseClaw}) OfferSalvage(earlier);
        EXPECT_EQ(SentIds(), Numbers{}) << latest;
    }
    OfferSalvage(kBlade, {kHilt});
    EXPECT_TRUE(GmViewGet(kGmSalvage));
}

TEST_F(Inventory, KeysForTheGameDontAgreeToLoseAPreciousItem) {
    Put({.id = kClaws, .type = 30, .flags = kItemRare, .recipe = 1}, 3);
    Put({.id = kKit + 50, .type = kItemTypeKit, .flags = kItemUsable, .modifiers = {Line(606, kInvKitPlain)}}, 8);
    EXPECT_EQ(UseOn(8, kGmDragSalvageKit, 3), Numbers{kSalvage});
    OfferSalvage(kClaws);
    Press(kKeySpace);  // to attack, or to take the next thing from the ground
    Press(kKeyEnter);  // to begin or send a chat line
    EXPECT_EQ(SentIds(), Numbers{});
    EXPECT_TRUE(GmViewGet(kGmSalvageQuestion));
    Live(500);
    Press(kKeyEnter);
    EXPECT_EQ(SentIds(), Numbers{kSalvageMaterials});
    EXPECT_FALSE(GmViewGet(kGmSalvageQuestion));
}

TEST_F(Inventory, AnUpgradeOverAnotherIsConfirmed) {
    for (int32_t button : {0, 1}) {
        EXPECT_EQ(UseOn(1, kGmDragUpgrade, 0), Numbers{kUpgrade});
        Say(kUpgradeOffered, {kOwner, kBlade, Numbers{kIron}});
        Say(kUpgradeToConfirm, {0, 0});
        EXPECT_EQ(Activate(Find(kGmUpgrade, {button})),
                  (Numbers{kApplyUpgrade, button ? kConfirmUpgrade : kCancelUpgrade}));
        EXPECT_FALSE(GmViewGet(kGmUpgrade));
    }
}

TEST_F(Inventory, TheStorageTakesMaterialsOnTheirTabAndASingleCoinAtOnce) {
    Say(kGoldGained, {kOwner, 1});
    Say(kWindowOpened, {kOwn, 0, 1});
    Live(60);
    const HFrame materials = Find(kGmAccountStorage, {0, 9}), tab = Find(kGmAccountStorage, {0, ~9});
    EXPECT_EQ(Drop(Slot(0), tab), Numbers{});
    EXPECT_EQ(Drop(Slot(19), tab), Numbers{kMoveItem});
    CtlBtnActivate(tab);
    Live(60);
    const Vec2 first = FrameGetPlacement(FrameGetChild(materials, 1)).position;
    EXPECT_EQ(FrameGetPlacement(FrameGetChild(materials, 36)).position - first, (Vec2{144, -220}));
    EXPECT_FALSE(FrameIsEnabled(Find(kGmAccountStorage, {3})));
    EXPECT_EQ(Activate(Find(kGmAccountStorage, {2})), Numbers{kStoreGold});

    GmViewCloseWindow(kGmAccountStorage);
    Say(kWindowOpened, {kOwn, 0, 1});
    EXPECT_EQ(CtlPageGetCurrent(Find(kGmAccountStorage, {0})), 9);
    Live(60);
    const FramePlace gold = FrameGetPlacement(Find(kGmAccountStorage, {1}));
    const Vec2 last = FrameMapPoint(Find(kGmAccountStorage, {0, 9, 36}), {0, 0}, GmViewGet(kGmAccountStorage));
    EXPECT_GE(last.y, gold.position.y + gold.size.y);
}

TEST_F(Inventory, APaneOfTheStorageStaysWithoutItsBag) {
    constexpr uint32_t kVault = 9;
    Say(kBagAdded, {kOwner, 1, 8, kVault, 25, 0});
    Say(kWindowOpened, {kOwn, 0, 1});
    Say(kBagRemoved, {kOwner, kVault});
    Live(60);
    CtlBtnActivate(Find(kGmAccountStorage, {0, ~1}));
    EXPECT_EQ(CtlPageGetCurrent(Find(kGmAccountStorage, {0})), 1);
}

TEST_F(Inventory, BooksOfEveryKindOpenTakeItemsAndClose) {
    ConstLoadTable(ConstFile::kBooks,
                   "book\tpageKind\tpages\n0\t0\t-1 0 0 0  77 1 4 0\n1\t1\t77 0 4 0\n2\t2\t77 0 4 0\n3\t3\t-1 0 0 0\n");
    Put({.id = kClaws, .type = 30, .key = 77}, 3);
    for (uint32_t kind = 0; kind < 4; ++kind) {
        const auto book = [&](uint32_t pages) {
            return ItemSpec{
                .id = 200 + kind, .type = kItemTypeBook, .modifiers = {Line(647, 0, kind), Line(648, 0, pages)}};
        };
        Put(book(0), 10 + kind);
        Say(kBookOpened, {200 + kind, 0});
        Live(100);
        const HFrame pages = Find(kGmBook, {0});
        ASSERT_TRUE(pages);
        if (kind == kBkGrid) {
            EXPECT_EQ(Drop(Slot(3), pages), Numbers{kPutInBook});
        } else if (kind == kBkCodex) {
            EXPECT_EQ(Drop(Slot(3), pages), Numbers{});
            EXPECT_EQ(Activate(FrameGetChild(CtlFrameListGetItem(Find(kGmBook, {0, 2, 0, 3}), 1), 0)),
                      Numbers{kPutInBook});
        }
        Tell(book(0xFF));  // more pages than the book has
        Live(100);
        if (kind == kBkGrid) {
            EXPECT_EQ(Drop(Find(kGmBook, {0, 1}), Slot(5)), Numbers{kTakeFromBook});
        }
    }
    Say(kBookOpened, {kBlade, 0});
    ASSERT_TRUE(GmViewGet(kGmBook));
    Say(kItemTakenOut, {kOwner, 203});
    EXPECT_FALSE(GmViewGet(kGmBook));
    Say(kBookOpened, {203, 0});  // a book that the player doesn't carry
    ASSERT_TRUE(GmViewGet(kGmBook));
    Say(kItemExchanged, {0, 203});
    EXPECT_FALSE(GmViewGet(kGmBook));
}

TEST_F(Inventory, OnSmallScreensABookOpensBesideTheSlots) {
    ConstLoadTable(ConstFile::kBooks, "book\tpageKind\tpages\n0\t0\t-1 0 0 0\n1\t1\t-1 0 0 0\n2\t2\t-1 0 0 0\n");
    constexpr uint32_t kBook = 200;
    Event(EvtType::kWindowSize, EvtWindowSize{800, 600});
    Live(kFrameMs);
    for (uint32_t kind = 0; kind < 3; ++kind) {
        Put({.id = kBook + kind, .type = kItemTypeBook, .modifiers = {Line(647, 0, kind), Line(648, 0, 0)}}, 10 + kind);
        Say(kBookOpened, {kBook + kind, 0});
        Live(100);
        const float endOfSlots = FrameMapPoint(Slot(4), FrameGetPlacement(Slot(4)).size, view).x;
        EXPECT_GE(FrameGetPlacement(GmViewGet(kGmBook)).position.x, endOfSlots) << kind;
    }
}

TEST_F(Inventory, AsksForNothingThatTheServerHasTakenAway) {
    constexpr uint32_t kUnclaimed = 6, kFind = 200;
    const auto open = [&] {
        Say(kBagAdded, {kOwner, 3, 0, kUnclaimed, 4, 0});
        Say(kItemPlaced, {kOwner, kFind, kUnclaimed, 0});
        GmViewOpenWindow(kGmAuxiliaryBag);
    };
    Tell({.id = kFind});
    open();
    EXPECT_EQ(Activate(Find(kGmAuxiliaryBag, {0})), Numbers{kAcceptUnclaimedItems});
    Say(kBagRemoved, {kOwner, kUnclaimed});
    EXPECT_FALSE(GmViewGet(kGmAuxiliaryBag));

    Say(kBagAdded, {kOwner, 1, 2, kFind, 5, kSpareBag});  // the bag is in use now, but still in its old slot
    Click(Middle(Slot(2)));
    Hold(kLeft, kOsInputDoubleClick);
    Release(kLeft);
    EXPECT_EQ(SentIds(), Numbers{});

    Say(kItemTakenOut, {kOwner, kFind});
    open();
    Say(kInventoryGone, {kOwner});  // destroys the inventory with all its bags
    EXPECT_EQ(Activate(Find(kGmAuxiliaryBag, {0})), Numbers{});
    EXPECT_EQ(Drop(Slot(0), Slot(5)), Numbers{});
    EXPECT_EQ(Drop(BagButton(0), BagButton(1)), Numbers{});
    EXPECT_EQ(UseOn(7, kGmDragSalvageKit, 0), Numbers{});
    EXPECT_EQ(UseOn(1, kGmDragUpgrade, 0), Numbers{});
}

TEST_F(Inventory, ADoubleClickWithAToolDoesntUseItsTarget) {
    const auto doubleClick = [this] {
        Click(Middle(Slot(0)));
        Hold(kLeft, kOsInputDoubleClick);
        Release(kLeft);
        return SentIds();
    };
    InvSlotAim(Slot(7), {kGmDragSalvageKit, nullptr});
    EXPECT_EQ(doubleClick(), Numbers{kSalvage});
    EXPECT_EQ(doubleClick(), Numbers{kEquipItem});
}

TEST_F(Inventory, AnEmptyContentsPageHasItsTextAtTheTopOrBelowItsPicture) {
    enum : int32_t { kSpread = 0, kRightSide = 1, kPicture = 1, kText = 3 };
    constexpr uint32_t kPictureFile = 400;
    Array<uint8_t> file;
    GrImageSaveMemory(file, u"tga", ImgPicture(kImgArgb8888, {2, 2}, 1));
    FileSave(FileIdToName(kPictureFile), file.Data(), file.Count());
    for (const uint32_t picture : {0u, kPictureFile}) {
        const std::string number = std::to_string(picture);
        ConstLoadTable(ConstFile::kBooks,
                       "book\tpageKind\tcontents\tpicture\tpages\n0\t0\t797\t" + number + "\t-1 0 0 0\n");
        const uint32_t book = 200 + picture;
        Put({.id = book, .type = kItemTypeBook, .modifiers = {Line(647, 0, 0), Line(648, 0, 1)}}, 10);
        Say(kBookOpened, {book, 0});
        Live(100);
        const auto place = [](int32_t child) {
            return FrameGetPlacement(Find(kGmBook, {0, kSpread, kRightSide, 0, child}));
        };
        const Vec2 text = place(kText).position;
        if (picture)
            EXPECT_LT(text.y, place(kPicture).position.y);
        else
            EXPECT_GT(text.y, 300);
    }
}

// A book's item only says which of the first 18 pages are filled. All later pages count as filled.
TEST_F(Inventory, ALongBookIsThereFromThe19thPageOn) {
    std::string pages;
    // All pages are of the kind that can be taken out.
    for (int page = 0; page < 30; ++page) pages += "-1 " + std::to_string(page) + " 4 0  ";
    ConstLoadTable(ConstFile::kBooks, "book\tpageKind\tpages\n0\t0\t" + pages + "\n");
    Put({.id = 200, .type = kItemTypeBook, .modifiers = {Line(647, 0, 0), Line(648, 0, 1)}}, 10);
    Say(kBookOpened, {200, 0});
    ASSERT_TRUE(Find(kGmBook, {0}));
    for (uint32_t page = 1; page <= 30; ++page) {
        EXPECT_EQ(BkContextGet().GetPage(page).isFilled, page == 1 || page > 18) << page;
        EXPECT_EQ(BkContextGet().GetPage(page).HasRemovableItem(), page == 1) << page;
    }
}

TEST(BookLeaves, MoveLikeSpringsAndLandByWhereTheyAreReleased) {
    BkTurn turn([](BkTurn::Sound) {});
    turn.SetSpreadCount(20);
    turn.Jump(0);
    turn.TurnTo(1);
    const float edges[] = {489.35f, 438.46f, 377.15f, 315.41f};
    for (size_t frame = 1; frame <= 26; ++frame) {
        EXPECT_EQ(turn.CurrentSpread(), 0);
        turn.Update(1.0f / 60);
        if (frame <= std::size(edges)) {
            EXPECT_NEAR(turn.LeafEdgeX(), edges[frame - 1], 0.02);
        }
    }
    EXPECT_EQ(turn.CurrentSpread(), 1);

    const struct {
        Vec2 grab, release;
        int32_t spread;
    } cases[] = {{{400, 200}, {340, 200}, 1},
                 {{400, 200}, {300, 200}, 2},
                 {{500, 10}, {500, 10}, 3},
                 {{50, 200}, {200, 200}, 2}};
    for (const auto& [grab, release, spread] : cases) {
        turn.Grab(grab, 0);
        turn.Release(release, 10);
        for (int frame = 0; frame < 100; ++frame) turn.Update(1.0f / 60);
        EXPECT_EQ(turn.CurrentSpread(), spread);
    }
    turn.TurnTo(12);
    EXPECT_EQ(turn.CurrentSpread(), 9);
}

TEST(InventoryRules, DecidePanesHiddenPiecesAndSalvageRisks) {
    const InvPaneLook panes[] = {{0, true}, {1, true}, {2, true},  {3, true},  {4, true},
                                 {5, true}, {8, true}, {6, false}, {7, false}, {9, true}};
    for (uint32_t pane = 0; pane < 10; ++pane) EXPECT_EQ(InvAccountGetPaneLook(pane, 2, true), panes[pane]) << pane;
    EXPECT_TRUE(InvAccountGetPaneLook(7, 9, false).isUsable);
    EXPECT_FALSE(InvAccountGetPaneLook(8, 9, false).isUsable);
    for (auto [piece, state] : {std::pair{kInvCape, 6u}, {kInvHelm, 2}, {kInvCostume, 4}, {kInvCostumeHead, 1}})
        EXPECT_EQ(InvVisibilityGetState(piece, 0xE4), state);
    for (auto [ranks, risk] : {std::pair{0u, 50u}, {5, 35}, {13, 11}, {17, 0}}) EXPECT_EQ(InvSalvageRisk(ranks), risk);
}

TEST(Titles, ProgressSurvivesOddThresholds) {
    const std::pair<ChCliTitleTrack, AttribProgress> cases[] = {
        {{{0, 150, 1, 100, 2, 300}}, {50, 200}}, {{{1, 1200, 1, 100, 2, 300}}, {1000, 1000}},
        {{{0, 900, 1, 100, 2, ~0u}}, {1, 1}},    {{{0, 100, 1, 100, 2, 100}}, {1, 1}},
        {{{0, 40, 1, 100, 2, 300}}, {0, 200}},
    };
    for (const auto& [track, progress] : cases) EXPECT_EQ(AttribTitleProgress(track), progress);
}

TEST_F(InGame, TheCompassHasNorthOnTheLeftWhenThePlayerLooksEast) {
    Enter(kField);
    const HGrModel rose = IFrameGetRecord(GmViewGet(kGmCompass)).layers[kFrLayerImage].models[1];  // model 0 is the rim
    CIGrDynGeometry& geometry = *GrModelGet(rose).parts[0].dynamic;
    CompassMesh::Vertex corners[4];
    uint16_t indices[6];
    geometry.OutputVertices({corners, geometry.GetFormat(), 4, indices, 6});
    const float middle = (corners[0].place.x + corners[3].place.x) / 2;
    for (const auto& [place, color, texture] : corners) EXPECT_EQ(place.x < middle, texture.y == 0);
}

using Flags = InGame;

TEST_F(Flags, AKeyArmsAFlagAndASecondPressClearsIt) {
    Enter(kField);
    const HFrame compass = GmViewGet(kGmCompass);
    CompassPressFlagKey(compass, 0);
    Live(300);
    EXPECT_FALSE(CompassIsArmed(compass));  // there is no hero yet who could be sent to a flag

    world.AddNpc(30, home, InMap::kOwnSide);
    Say(kHeroDescribed, {1, 20, 1, 0, 0, 0, 0, 0});
    Say(kHeroActivated, {1, 30, 0, 0});
    Live(40);
    CompassPressFlagKey(compass, 1);
    Live(300);
    EXPECT_EQ(CompassGetArmed(compass), 1u);
    const FramePlace place = FrameGetPlacement(compass);
    Click((place.position + place.size * 0.5f) * Vec2{1 / place.parentSize.x, 1 / place.parentSize.y});
    Live(300);
    EXPECT_EQ(SentIds(), Numbers{kMoveHeroFlag});
    EXPECT_FALSE(CompassIsArmed(compass) || CompassIsPlaced(compass, 1));

    constexpr Vec2 kButton = {117.0f / 256, 31.0f / 256};  // on the compass's disc
    PointAt({(place.position.x + kButton.x * place.size.x) / place.parentSize.x,
             (place.position.y + kButton.y * place.size.x) / place.parentSize.y});
    const auto tip = [&] {
        Live(1000);
        const HFrame text = FrameGetChild(FrameGetChild(kFrRoot, kFrTooltipId), 0);
        return text ? ReadCoded(CtlTextMlGetTextBeforeMark(text).c_str()) : "";
    };
    EXPECT_TRUE(tip().starts_with("(50496 ")) << "offers to send this hero";
    Say(kHeroFlag, {30, home.x, home.y, 0});
    EXPECT_TRUE(CompassIsPlaced(compass, 1));
    EXPECT_EQ(tip(), "(51741)") << "says that the flag is there";
    for (int press = 0; press < 2; ++press) CompassPressFlagKey(compass, 1);
    Live(300);
    EXPECT_EQ(SentIds(), Numbers{kMoveHeroFlag});
    EXPECT_FALSE(CompassIsArmed(compass));
}

TEST_F(Flags, AFlagThatIsSetWhileAgentsAreHiddenAppearsLater) {
    const std::string model = ModelCompile("material m 31\nuse m\nbox 0 0 0 1 1 1\nsequence 0 1");
    FileSave(FileIdToName(254690), model.data(), uint32_t(model.size()));
    Enter(kField);
    AvHideAgents();
    Say(kPartyFlag, {home.x, home.y, 0});
    Live(100);
    AvShowAgents();
    Live(100);
    EXPECT_EQ(AvGhostCount(), 1u);
}

}  // namespace
