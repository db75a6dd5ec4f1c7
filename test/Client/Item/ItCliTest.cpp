#include <gtest/gtest.h>
#include <unistd.h>

#include <random>

#include "Client/AgentViews.h"
#include "Client/Item/ItCliContext.h"
#include "Client/Item/ItemName.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Item/ItemMessages.h"

namespace {

using enum GameMessages::News;

constexpr uint32_t kOwner = 5, kWorn = 1, kPack = 2;

Bytes NewBag(uint32_t type, uint32_t position, uint32_t id, uint32_t slots, uint32_t item = 0) {
    return Message(kBagAdded).U16(kOwner).U8(type).U8(position).U16(id).U8(slots).U32(item);
}
Bytes ToSlot(uint32_t message, uint32_t item, uint32_t bag, uint32_t slot) {
    return Bytes().U16(message).U16(kOwner).U32(item).U16(bag).U8(slot);
}
Bytes Owners(uint32_t message) { return Bytes().U16(message).U16(kOwner); }

class ItCli : public ::testing::Test {
protected:
    ItCli() {
        Note(kBagAttached, [](auto r) { return Numbers{r.owner, r.position, r.item}; });
        Note(kBagDetached, [](auto r) { return Numbers{r.owner, r.position}; });
        Note(::kBagsSwapped, [](auto r) { return Numbers{r.owner, r.positionA, r.positionB}; });
        for (auto notice : {::kItemPlaced, kItemRemoved})
            Note(notice, [](auto r) { return Numbers{r.owner, r.item, r.position, r.slot}; });
        Note(kItemEquipped, [](auto r) { return Numbers{r.owner, r.item, r.slot, r.isInUse}; });
        Note(kItemUnequipped, [](auto r) { return Numbers{r.owner, r.item, r.slot}; });
        Note(kItemWeaponSetsChanged, [](auto r) { return Numbers{r.owner, r.item, r.mask}; });
        for (auto notice : {::kWeaponSetChosen, kWeaponSetChanged})
            Note(notice, [](auto r) { return Numbers{r.owner, r.set}; });
        Note(kMarketListChanged, [](auto r) { return Numbers{r.list, r.count}; });
        for (auto notice : {kItemChanged, kItemFilesArrived, kItemReplacedOld, kItemReplacedNew, kItemReplacedSame})
            Note(notice, [](uint32_t item) { return Numbers{item}; });
        m_opening = Tell({Owners(kInventoryCreated).U8(0), NewBag(2, 0, kWorn, 9), NewBag(1, 0, kPack, 20)});
    }

    // Returns the notices that the messages cause. Each is written as the last digits of its code, followed by its
    // numbers.
    std::string Tell(std::initializer_list<Bytes> messages) {
        for (const Bytes& message : messages) EXPECT_TRUE(m_world.Tell(message));
        EXPECT_TRUE(ItCliIsConsistent());
        return std::exchange(m_heard, {});
    }
    void Put(const ItemSpec& item, uint32_t bag, uint32_t slot) {
        Tell({item.Whole(), ToSlot(kItemPlaced, item.id, bag, slot)});
    }

    using Numbers = std::vector<uint32_t>;
    template <class Record, class Read>
    void Note(UiEventCode<Record> notice, Read read) {
        m_listener.Listen(notice, [=, this](const Record& record) {
            char code[8];
            StrPrintfA(code, sizeof code, "%X", notice.code & 0xFFF);
            m_heard += (m_heard.empty() ? "" : ", ") + std::string(code);
            for (uint32_t number : read(record)) m_heard += " " + std::to_string(number);
        });
    }

    GameWorld m_world;
    NoticeListener m_listener;
    std::string m_heard, m_opening;
};

TEST_F(ItCli, HandsAndWeaponSetsFollowEachOther) {
    EXPECT_EQ(m_opening, "E0 5 0 0");
    EXPECT_EQ(Tell({ItemSpec{100}.Whole(), ToSlot(kItemPlaced, 100, kPack, 3)}), "EB 5 100 0 3");
    EXPECT_EQ(Tell({ToSlot(kItemMoved, 100, kWorn, 0)}), "EE 5 100 0 3, EC 5 100 0 1, ED 5 100 1, E8 5 0");
    EXPECT_EQ(Tell({Owners(kWeaponSetChosen).U8(1), Owners(kWeaponSetChosen).U8(1)}), "E6 5 1");
    EXPECT_EQ(Tell({Owners(kItemTakenOut).U32(100)}), "EF 5 100 0, EE 5 100 16 0, E8 5 1, ED 5 100 0, E8 5 0");
}

TEST_F(ItCli, AnItemForBothHandsPutsTheOthersAway) {
    Put({100, 15, kItemTwoHanded}, kWorn, 0);
    EXPECT_EQ(Tell({ItemSpec{101, kShield}.Whole(), ToSlot(kItemPlaced, 101, kWorn, 1)}),
              "EC 5 101 1 0, EC 5 100 0 1, ED 5 101 1, E8 5 0");
    EXPECT_EQ(ItCliInventoryGetWeaponSetItems(0), (std::array<uint32_t, 2>{100, 0}));
    EXPECT_EQ(Tell({ItemSpec{102, kItemTypeBundle}.Whole(), Owners(kItemHeld).U32(102)}),
              "EC 5 100 0 0, EC 5 102 0 1, EC 5 101 1 0");
}

TEST_F(ItCli, StoredItemsLeaveTheirWeaponSets) {
    Tell({NewBag(4, 7, 3, 20)});
    Put({100}, kPack, 0);
    Put({101}, 3, 4);
    Tell({Owners(kWeaponSetItems).U8(2).U32(100).U32(0)});
    EXPECT_EQ(Tell({Owners(kItemsSwapped).U32(100).U32(101)}),
              "ED 5 100 0, E8 5 2, EE 5 100 0 0, EE 5 101 7 4, EB 5 100 7 4, EB 5 101 0 0");
    EXPECT_EQ(ItCliInventoryGetStorageBagCount(), 1u);
}

TEST_F(ItCli, AnItemBecomesABagAndAnItemAgain) {
    Put({100, kItemTypeBag}, kPack, 0);
    EXPECT_EQ(Tell({Owners(kBagEquipped).U8(2).U16(9).U8(5).U32(100)}), "EE 5 100 0 0, E0 5 2 100");
    Put({.id = 101, .key = 8}, 9, 3);
    Put({.id = 102, .key = 8}, kPack, 7);
    EXPECT_EQ(Tell({Owners(kBagsSwapped).U8(2).U8(4), Owners(kBagTidied).U16(9)}), "E2 5 2 4");
    EXPECT_EQ(ItCliInventoryBagQuery(4), (Numbers{101, 0, 0, 0, 0}));
    EXPECT_EQ(ItCliItemGetBagInfo(100).position, 4u);
    EXPECT_EQ(ItCliItemGetOwner(100), kOwner);
    EXPECT_EQ((Numbers{ItCliFindItemByKey(8), ItCliFindItemByKey(8, 102), ItCliFindItemByKey(8, 101)}),
              (Numbers{102, 101, 0}));
    EXPECT_EQ(Tell({ToSlot(kBagUnequipped, 100, kPack, 1)}), "EE 5 101 4 0, E3 5 4, EB 5 100 0 1");
    EXPECT_EQ(ItCliInventoryGetItemIds(kOwner), (Numbers{100, 102}));
}

TEST_F(ItCli, AReplacedItemIsRemovedEverywhere) {
    Put({100}, kWorn, 0);
    Tell({Owners(kWeaponSetItems).U8(1).U32(100).U32(0), Owners(kItemHeld).U32(100),
          Message(kMarketOffer).U32(100).Zeros(12), Message(kMarketList).U8(2).U8(0)});
    EXPECT_EQ(Tell({ItemSpec{100}.Basics(kReplacementBasics)}),
              "EF 5 100 0, EE 5 100 16 0, ED 5 100 2, E8 5 0, ED 5 100 0, E8 5 1, F2 2 1");
    EXPECT_FALSE(ItCliItemIsInBag(100));
    EXPECT_EQ(Tell({Owners(kWeaponSetChosen).U8(1), Owners(kItemHeld).U32(0), Message(kItemExchanged).U32(7).U32(100)}),
              "E6 5 1, F6 100, F5 7");
    EXPECT_EQ(Tell({Message(kItemExchanged).U32(7).U32(100), Message(kItemExchanged).U32(7).U32(7)}), "F5 7, F8 7");
}

TEST_F(ItCli, AnItemThatLostItsSlotLeavesTheNextOneAlone) {
    Put({100}, kPack, 19);
    Tell({Owners(kBagSize).U16(kPack).U8(10), Owners(kBagSize).U16(kPack).U8(20)});
    Put({101}, kPack, 19);
    Tell({Message(kItemExchanged).U32(0).U32(100)});
    EXPECT_EQ(ItCliInventoryBagQuery(0)[19], 101u);
    EXPECT_EQ(ItCliInventoryGetBagUsed(0), 1u);
}

TEST_F(ItCli, NothingIsWornPastTheLastEquipmentSlot) {
    Put({100}, kPack, 0);
    Tell({Owners(kBagSize).U16(kWorn).U8(20), ItemSpec{101}.Whole()});
    EXPECT_EQ(Tell({ToSlot(kItemMoved, 100, kWorn, kEquipSlots), ToSlot(kItemPlaced, 101, kWorn, 19)}), "");
    EXPECT_EQ(Tell({ToSlot(kItemPlaced, 101, kWorn, kEquipCostumeHead)}), "EC 5 101 8 1");
}

TEST_F(ItCli, DetailsMayArriveLate) {
    const ItemSpec sword = {.id = 100, .modifiers = {Line(587, 2)}, .quantity = 4};
    Put(sword, kPack, 2);
    EXPECT_EQ(Tell({sword.Basics(), Message(kItemQuantity).U32(100).U32(300)}), "103 100, 103 100");
    EXPECT_EQ(ItCliItemGetQuantity(100), 44u);
    EXPECT_EQ(ItCliItemGetTextsDefault(100, kItTextsAll).name, nullptr);
    EXPECT_EQ(ItCliItemGetDamageKind(100), 14u);
    EXPECT_EQ(Tell({sword.Details(), sword.Details()}), "103 100, 103 100");
    EXPECT_EQ(std::pair(ItCliItemGetDamageKind(100), ItCliItemGetSlot(100)), std::pair(2u, 2u));
    EXPECT_EQ(Tell({ItemSpec{101}.Basics(), ItemSpec{101}.Details()}), "");
    EXPECT_EQ(Tell({ItemSpec{102}.Basics(), ToSlot(kItemPlaced, 102, kPack, 3), ItemSpec{102}.Details()}),
              "EB 5 102 0 3, 103 102");
}

TEST_F(ItCli, InvalidMessagesChangeNothing) {
    Put({.id = 100, .quantity = 7}, kPack, 0);
    Put({101}, kPack, 1);
    ItCliPvpEquipmentRequest(kOwner);
    const Bytes kBroken[] = {
        Owners(kBagEquipped).U8(16).U16(9).U8(5).U32(100),
        NewBag(0, 1, 9, 5),
        NewBag(6, 1, 9, 5),
        NewBag(1, 0, 9, 5),
        Owners(kInventoryCreated).U8(0),
        ToSlot(kItemMoved, 100, kPack, 1),
        ToSlot(kItemMoved, 100, kPack, 20),
        Owners(kItemsSwapped).U32(100).U32(100),
        Owners(kPvpEquipment).U8(1).U8(0).U16(1).U8(4).Zeros(8),
        Message(kItemReserved).U32(100).U16(1).Float(NAN),
        ItemSpec{.id = 100, .recipe = 1515}.Basics(),
        ItemSpec{.id = 100, .file = 0x80000000}.Whole(kReplacementDescribed),
        ItemSpec{.id = 100, .modifiers = {Line(529, 14)}}.Whole(kReplacementDescribed),
        ItemSpec{.id = 100, .modifiers = {ItemModifier::kEndOfList}}.Details(),
        ItemSpec{.id = 100, .type = kItemTypeBook, .modifiers = {Line(647, 0, 34)}}.Whole(),
    };
    for (const Bytes& message : kBroken) {
        EXPECT_EQ(Tell({message}), "") << Hex(message);
        EXPECT_EQ(ItCliInventoryGetItemIds(kOwner), (Numbers{100, 101}));
        EXPECT_EQ(ItCliItemGetQuantity(100), 7u);
    }
    EXPECT_FALSE(ItCliPvpEquipmentHas(kOwner));
    Tell({ItemSpec{.id = 0xFFFFFFFF, .recipe = 1514}.Whole(),
          Owners(kPvpEquipment).U8(1).U8(0).U16(1).U8(2).U16(7).U16(8).U16(9).U16(0)});
    EXPECT_EQ(ItCliItemGetRecipe(0xFFFFFFFF), kRecipeNone);
    EXPECT_EQ(ItCliPvpEquipmentGet(kOwner)->at(0).upgrades, (Numbers{7, 8}));
}

// There are so few ids that nearly every message concerns something that exists.
TEST_F(ItCli, NoOrderOfMessagesLeavesAnythingDangling) {
    std::mt19937 random(1);
    auto below = [&](uint32_t end) { return uint32_t(random() % end); };
    size_t withNotices = 0;
    for (int i = 0; i < 20'000 && !HasFailure(); ++i) {
        const uint32_t owner = 5 + (below(8) == 0), item = below(6), other = below(6), bag = below(5), slot = below(3);
        auto of = [&](uint32_t message) { return Bytes().U16(message).U16(owner); };
        Bytes message;
        switch (const uint32_t id = 319 + below(38)) {
            case 319:
            case 321:
            case 322:
            case 336:
            case 337: message = of(319).U32(item).U16(bag).U8(slot); break;
            case 332:
            case 341: message = of(id).U32(item).U16(bag).U8(slot); break;
            case 320: message = of(id).U8(1 + below(4)).U8(below(4)).U16(bag).U8(below(5)).U32(item); break;
            case 323: message = below(8) ? of(325).U8(0) : of(id); break;
            case 324:
            case 335: message = of(id).U16(bag); break;
            case 325:
            case 329: message = of(id).U8(below(2)); break;
            case 327: message = of(id).U8(slot).U16(bag).U8(3).U32(item); break;
            case 328: message = of(id).U8(slot).U32(item).U32(other); break;
            case 330: message = of(id).U16(bag).U8(below(5)); break;
            case 333: message = of(id).U8(slot).U8(below(4)); break;
            case 334:
            case 338: message = of(id).U32(item); break;
            case 339: message = of(id).U32(item).U32(other); break;
            case 351: message = Bytes().U16(id).U32(0).U32(item); break;
            case 352:
            case 353: message = ItemSpec{item}.Basics(id); break;
            case 355:
            case 356: message = ItemSpec{item, kShield}.Whole(id); break;
            default: continue;
        }
        withNotices += !Tell({message}).empty();
    }
    EXPECT_GT(withNotices, 2000u);
}

TEST_F(ItCli, EachNewFileIsReportedOnceTheMapIsLoaded) {
    auto needing = [](uint32_t item, uint32_t file) { return ItemSpec{.id = item, .file = file | 0x80000000}.Whole(); };
    EXPECT_EQ(Tell({needing(1, 70)}), "");
    EXPECT_EQ(Tell({Message(kServerValue).U32(0), needing(2, 71), needing(3, 72), needing(4, 72)}), "104 2, 104 3");
    ServiceResetMapState();
    EXPECT_FALSE(ItCliInventoryExists() || ItCliItemExists(2));
    EXPECT_EQ(Tell({needing(2, 71)}), "");
}

TEST_F(ItCli, ItemsThatShareAFileAllWaitForItFromTheStart) {
    // Runs in a process of its own: without a server, the download would still be waiting in later tests.
    auto countWaiting = [this] {
        DnSetEnabled(true);
        for (uint32_t item : {2, 3}) Tell({ItemSpec{.id = item, .file = 71 | 0x80000000}.Whole()});
        _exit(int(ItCliState::Get().files.waiting.size()));
    };
    EXPECT_EXIT(countWaiting(), ::testing::ExitedWithCode(2), "");
}

TEST_F(ItCli, BooksKeepTheirTextsWhenTheMapIsLeft) {
    Tell({Message(kBookPage).U32(4).U8(1).CountedText(u"\x0200").CountedText(u"").CountedText(u"").CountedText(u"")});
    ServiceResetMapState();
    Tell({ItemSpec{100, kItemTypeBook, 0, {Word(kModifierBook, 0, 4)}}.Whole()});
    EXPECT_EQ(ItCliItemGetStrings(100, 1).value().title, std::u16string(u"\x0200"));
}

TEST_F(ItCli, MissingChoicesCountAsNone) {
    Heard offered(::kSalvageOffered);
    Tell({Message(kSalvageOffered).U16(1).U32(2).U16(3).U32(7).U32(8).U32(9),
          Message(kSalvageOffered).U16(1).U32(2).U16(1).U32(6)});
    EXPECT_EQ(offered.records.at(1).choices, (std::array<uint32_t, 3>{6, 0, 0}));
}

TEST_F(ItCli, UpgradesFitByTypeAndFlags) {
    struct Case {
        uint32_t type, flags, upgradeFlags, wanted;
        bool fits;
    };
    for (auto [type, flags, upgradeFlags, wanted, fits] : {
             Case{27, 0, 0x10000, 27, true},
             Case{27, 0, 0x10000, 38, true},
             Case{27, 0, 0x10000, 41, false},
             Case{22, 0, 0x10000, 22, false},
             Case{27, 0x42, 0x10000, 27, false},
             Case{27, 0, 0x110000, 27, false},
             Case{22, 0, 0x100000, 22, false},
             Case{22, 0x400, 0x100000, 41, true},
             Case{27, 0, 0x4000000, 40, false},
             Case{27, 0x8000000, 0x4000000, 40, true},
         }) {
        Tell({ItemSpec{1, type, flags}.Whole(),
              ItemSpec{2, kItemTypeUpgrade, upgradeFlags, {Line(603, wanted)}}.Whole()});
        EXPECT_EQ(ItCliUpgradeFits(1, 2), fits) << type << " " << flags << " " << upgradeFlags << " " << wanted;
    }
    Tell({Message(kItemProfession).U32(2).U8(3)});
    EXPECT_FALSE(ItCliUpgradeFits(1, 2));
}

TEST_F(ItCli, RequestsNameBagsByTheirIds) {
    Put({.id = 100, .type = kItemTypeBag, .quantity = 5}, kPack, 3);
    EXPECT_FALSE(ItCliItemMove(100, 0, 3) || ItCliItemMove(100, 1, 0) || ItCliItemMoveQuantity(100, 6, 0, 4));
    EXPECT_EQ(m_world.Sent(), "");
    EXPECT_TRUE(ItCliItemMove(100, kBagEquipment, 0) && ItCliItemMoveQuantity(100, 5, kBagAny, 4));
    ItCliBagEquip(100, 0);
    ItCliBookTakeItem(100, 17, kBagAny, 0);
    ItCliRequestPvpItem(kOwner, 339, Numbers{1, 389}, 2, 3, 4);
    EXPECT_EQ(m_world.Sent(), ToHex(FromHex("7500 64000000 0100 00  7800 64000000 05000000 0200 04  6e00 64000000 01"
                                            "6a00 64000000 11 0000 00  8900 0500 5301 0200 0100 8501 02 03 04")));
}

TEST_F(ItCli, AnItemOnTheGroundIsReservedUntilItsTimeIsUp) {
    struct Spy : AgentViews {
        void AvCreateItem(AgentId, uint32_t item) override { seen += "show " + std::to_string(item) + ", "; }
        void AvItemSetReservedFor(AgentId, AgentId owner) override { seen += "for " + std::to_string(owner) + ", "; }
        void AvItemPickUp(AgentId, AgentId picker) override { seen += "to " + std::to_string(picker) + ", "; }
        void AvDestroyItem(AgentId) override { seen += "gone"; }
        std::string seen;
    } views;
    SetViews(&views);
    AgSetWorldBounds({-1000, -1000, 1000, 1000});
    auto reserve = [](float seconds) { return Message(kItemReserved).U32(100).U16(9).Float(seconds); };
    auto pass = [&](uint32_t ms) {
        Tell({Message(kTick).U32(ms)});
        AgWorldAdvance(ms);
        return std::exchange(views.seen, {});
    };
    Bytes spawn =
        Message(kAgentSpawned).U32(40).U32(100).U8(4).U8(0).Zeros(10).Float(1).Float(0).U8(0).Float(100).Float(1);
    spawn.Float(10).U32(0).Float(10).Zeros(8).U32(AgGetServerTime()).Zeros(36);

    Tell({ItemSpec{100}.Whole(), reserve(5), spawn});
    EXPECT_EQ(pass(4999), "show 100, for 9, ");
    EXPECT_EQ(pass(1), "for 0, ");
    Tell({reserve(5000), Message(kItemPickedUp).U32(100).U16(3), Message(kItemExchanged).U32(0).U32(100),
          Message(kAgentRemoved).U32(40)});
    EXPECT_EQ(pass(1000), "for 0, to 3, gone");
    SetViews(nullptr);
}

}  // namespace
