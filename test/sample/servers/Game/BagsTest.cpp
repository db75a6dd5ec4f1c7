#include <gtest/gtest.h>

#include "Client/Char/ChCli.h"
#include "Client/Item/ItCli.h"
#include "Client/Item/ItCliNotices.h"
#include "Client/Mission/MsCliSummary.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Moving.h"
#include "test/Client/Heard.h"
#include "test/Client/LocalGame.h"

namespace {

using namespace GameMessages;

TEST(Bags, FillAStackBeforeTheyStartAnother) {
    constexpr uint32_t kBackpack = 2, kIron = 4, kLastSlot = 19;  // there are 25 pieces of iron
    LocalGame game(2);
    game.Settle();
    Bags& bags = game.Own().Get<Bags>();
    const uint32_t free = bags.FreeSlots();
    const auto itemIn = [](uint32_t slot) { return ItCliInventoryBagQuery(0)[slot]; };
    game.Own().Ask(Message(kSplitItem).U32(itemIn(kIron)).U32(10).U16(kBackpack).U8(kLastSlot));
    game.Settle();
    EXPECT_EQ(bags.FreeSlots(), free - 1);
    game.Own().Ask(Message(kMoveItem).U32(itemIn(kLastSlot)).U16(kBackpack).U8(kIron));
    EXPECT_EQ(bags.FreeSlots(), free);
    bags.Give(Item::Make("iron", 225));
    EXPECT_EQ(bags.FreeSlots(), free);
    bags.Give(Item::Make("iron"));
    EXPECT_EQ(bags.FreeSlots(), free - 1) << "a stack holds 250";

    while (bags.FreeSlots()) bags.Give(Item::Make("staff"));
    game.Settle();
    game.Own().Ask(Message(kSalvage).U16(0).U32(0).U32(itemIn(kLastSlot)));
    game.Own().Ask(Message(kSalvageMaterials));
    EXPECT_EQ(bags.FreeSlots(), 1u) << "the staff's wood finds room in full bags";
}

TEST(Bags, AnswerACommandThatNamesNoItem) {
    LocalServer server(55);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.Command(u"give nonsense");
    EXPECT_EQ(ada.CountTold(Message(kLinePiece).CountedText(EncodeText(100358))), 1);
}

TEST(Bags, HideTheShieldBesideABow) {
    constexpr uint32_t kBow = 1;
    LocalGame game(2);
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    game.Settle();
    const uint32_t bow = ItCliInventoryBagQuery(0)[kBow];
    game.Own().Ask(Message(kUseItem).U32(bow));
    game.Tick();
    const std::string shown = Message(kWornItems).U32(1).U32(bow).U32(0).ToString();
    EXPECT_TRUE(std::ranges::any_of(mira.told, [&](const Bytes& news) { return news.ToString().starts_with(shown); }));
}

TEST(Bags, HideTheHeadgearIfThePlayerWantsIt) {
    constexpr uint32_t kHelm = 3, kBitInField = 1 << 2, kBitInTown = 1 << 3;
    LocalGame game(2);
    game.Settle();
    const uint32_t helm = ItCliInventoryBagQuery(0)[kHelm];
    const auto isSeen = [&] {
        game.Tick();
        return ChCliAgentGetViewSlotItem(ChCliGetOwnAgentId(), kEquipHead) == helm;
    };
    game.Own().Ask(Message(kUseItem).U32(helm));
    EXPECT_TRUE(isSeen());
    game.Own().Ask(Message(kShowPieces).U32(0).U32(kBitInTown));
    EXPECT_TRUE(isSeen());
    game.Own().Ask(Message(kShowPieces).U32(0).U32(kBitInField));
    EXPECT_FALSE(isSeen());
}

TEST(Bags, ShowAllWeaponSetsOfANewCharacter) {
    LocalGame game(2);
    PrefSetFlag(kPrefShowWeaponSet0 + 1, false);
    game.Settle();
    EXPECT_TRUE(PrefGetFlag(kPrefShowWeaponSet0 + 1));
}

class NewCharacter : public testing::Test {
protected:
    NewCharacter() {
        player.account = &account;
        StartServices(server.world, player);
        player.Ask(Message(kReadyToCreate));
    }
    void Create(const char16_t* name) {
        constexpr uint32_t kLooks = 0x01100000;
        player.Ask(Message(kCreateCharacter).CountedText(name).U32(kLooks).U32(0));
    }

    LocalServer server{55};
    Account account;
    LocalServer::Guest player;
};

TEST_F(NewCharacter, IsSavedAtOnceWithTheChosenDyes) {
    constexpr uint32_t kFirstDye = 5;
    constexpr std::array kArmour = {kChest, kHands, kLegs, kFeet};
    for (uint32_t dye = kFirstDye; const uint32_t slot : kArmour) player.Ask(Message(kPreviewDye).U8(slot).U8(dye++));
    Create(u"Ada Lovelock");

    ASSERT_EQ(account.characters.size(), 1u);
    const Character& ada = account.characters[0];
    const std::optional<MsCharacterSummary> summary = MsCliSummaryRead(ada.Summary());
    ASSERT_TRUE(summary && summary->items.size() == kArmour.size());
    for (uint32_t piece = 0; piece < kArmour.size(); ++piece)
        EXPECT_EQ(summary->items[piece].dye, kFirstDye + piece) << piece;
    EXPECT_TRUE(std::ranges::any_of(ada.belongings,
                                    [](const std::u16string& line) { return line.starts_with(u"cuirass 1 2 1 5 "); }));
}

TEST_F(NewCharacter, NeedsANameThatTheFileAndClientsCanTake) {
    for (const char16_t* name : {u"", u"Eve ", u"Eve]", u"Eve\r\n[Account player@example.com", u"Twenty letters long.",
                                 u"Nineteen letters on"})
        Create(name);
    ASSERT_EQ(account.characters.size(), 1u);
    EXPECT_EQ(account.characters[0].name, u"Nineteen letters on");
}

TEST(Bags, AreSavedEveryMinuteAndTogetherWithThoseOfOthers) {
    LocalServer server(55);
    LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &mira = server.Join(u"Mira Thorn");
    Account account;
    account.characters = {{.name = ada.character.name}, {.name = mira.character.name}};
    ada.account = mira.account = &account;
    const auto savedClaws = [&](size_t character) {
        return std::ranges::count_if(account.characters[character].belongings,
                                     [](const std::u16string& line) { return line.starts_with(u"claw "); });
    };
    const Item claw = Item::Make("claw");
    ada.Get<Bags>().Give(claw);
    server.Pass(60'000);
    EXPECT_EQ(savedClaws(0), 1);
    mira.Get<Bags>().Give(ada.Get<Bags>().Take(claw.id, 1));
    ada.Get<Bags>().OnLeave();
    EXPECT_EQ(savedClaws(0), 0);
    EXPECT_EQ(savedClaws(1), 1) << "the servers may be killed before Mira leaves";
}

TEST(Bags, KeepTheirGoldWhenTheirOwnerIsRenamed) {
    LocalServer server(55);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    const auto comeBackAs = [&](const char16_t* name) {
        ada.character.Rename(name);
        ada.Get<Bags>().OnEnter();
    };
    comeBackAs(u"Zoe Lovelock");
    ada.Get<Bags>().AddGold(-400);
    comeBackAs(u"Ada Lovelock");
    EXPECT_EQ(ada.Get<Bags>().Gold(), 1100u);
}

TEST(Bags, KeepTheBreadOfAPlayerWhoIsUnhurt) {
    constexpr uint32_t kBread = 8, kWolf = Fight::kFirstFoe;
    LocalGame game(2);
    game.Settle();
    const uint32_t bread = ItCliInventoryBagQuery(0)[kBread];
    const auto eat = [&] {
        game.Own().Ask(Message(kUseItem).U32(bread));
        return game.Own().Get<Bags>().Find(bread)->quantity;
    };
    EXPECT_EQ(eat(), 5u);
    Moving& moving = game.Own().Get<Moving>();
    ASSERT_TRUE(game.Within(60, [&] {
        moving.PutAt(*moving.PlaceOf(kWolf));
        return game.Own().Get<Fight>().CanBeHealed();
    }));
    EXPECT_EQ(eat(), 4u);
}

TEST(Bags, AShieldGivesNoHealthWhileABowTakesBothHands) {
    constexpr uint32_t kBow = 1, kFirstFree = 16;
    LocalGame game(55);
    game.Settle();
    game.Own().Command(u"give shell");
    game.Tick();
    const std::vector<uint32_t> carried = ItCliInventoryBagQuery(0);
    for (const auto& [item, health] : {std::pair{carried[kFirstFree], 40u}, {carried[kBow], 0u}}) {
        game.Own().Ask(Message(kEquipItem).U32(item));
        EXPECT_EQ(game.Own().Get<Bags>().HealthOfHeldItems(), health);
    }
}

TEST(Workshop, SalvagesAnUnidentifiedItemOnlyAfterAConfirmation) {
    constexpr uint32_t kWand = 2, kTools = 10;
    LocalGame game(2);
    game.Settle();
    const std::vector<uint32_t> carried = ItCliInventoryBagQuery(0);
    const uint32_t wand = carried[kWand];
    game.Own().Ask(Message(kSalvage).U16(1).U32(carried[kTools]).U32(wand));
    EXPECT_TRUE(game.Own().Get<Bags>().Find(wand));
    game.Own().Ask(Message(kFinishSalvage));
    EXPECT_FALSE(game.Own().Get<Bags>().Find(wand));
}

// The client ends every successful salvage with kFinishSalvage, too. By then, the player may have chosen another item.
TEST(Workshop, TakesTheEndOfASalvageForNoConfirmation) {
    LocalServer server(2);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    const auto choose = [&](const Item& item) { ada.Ask(Message(kSalvage).U16(1).U32(0).U32(item.id)); };
    const Item wand = Item::Make("wand"), sword = Item::Make("keen-sword"), other = Item::Make("keen-sword");
    for (const Item& item : {wand, sword, other}) ada.Get<Bags>().Give(item);
    choose(sword);
    ada.Ask(Message(kSalvageMaterials));
    choose(other);
    ada.Ask(Message(kFinishSalvage));
    EXPECT_TRUE(ada.Get<Bags>().Find(other.id));
    ada.Ask(Message(kSalvageUpgrade).U8(0));
    choose(wand);
    ada.Ask(Message(kFinishSalvage));
    EXPECT_TRUE(ada.Get<Bags>().Find(wand.id));
}

TEST(Workshop, KeepsASalvageAndAnUpgradeApart) {
    LocalServer server(2);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    Bags& bags = ada.Get<Bags>();
    const Item axe = Item::Make("axe"), sword = Item::Make("sword"), hilt = Item::Make("hilt");
    for (const Item& item : {axe, sword, hilt}) bags.Give(item);
    ada.Ask(Message(kUpgrade).U16(1).U32(sword.id));
    ada.Ask(Message(kSalvage).U16(1).U32(0).U32(axe.id));
    ada.Ask(Message(kApplyUpgrade).U8(0).U32(hilt.id));
    ada.Ask(Message(kSalvageMaterials));
    EXPECT_FALSE(bags.Find(axe.id));
    ASSERT_TRUE(bags.Find(sword.id));
    EXPECT_TRUE(bags.Find(sword.id)->upgrade);
}

TEST(Workshop, PutsAHiltOnASwordAndAsksBeforeItReplacesOne) {
    constexpr TextId kSturdy = 98703, kKeen = 98701;
    constexpr uint32_t kHilt = 11;
    LocalGame game(2);
    game.Settle();
    Bags& bags = game.Own().Get<Bags>();
    const uint32_t sword = bags.Wielded()->id;
    const auto is = [&](TextId part) {
        return std::u16string(ItCliItemComposeText(sword)).find(TextEncodeId(part)) != std::u16string::npos;
    };
    const auto put = [&](uint32_t hilt) {
        game.Own().Ask(Message(kUpgrade).U16(1).U32(sword));
        game.Own().Ask(Message(kApplyUpgrade).U8(0).U32(hilt));
        game.Settle();
    };
    Heard asked(kUpgradeReplaceAsked);
    put(ItCliInventoryBagQuery(0)[kHilt]);
    EXPECT_TRUE(is(kSturdy) && asked.records.empty());
    EXPECT_FALSE(ItCliInventoryBagQuery(0)[kHilt]);
    bags.Give(Item::Make("keen-hilt"));
    game.Settle();
    put(ItCliInventoryBagQuery(0)[kHilt]);
    EXPECT_TRUE(is(kSturdy) && asked.records.size() == 1);
    game.Own().Ask(Message(kConfirmUpgrade));
    game.Settle();
    EXPECT_TRUE(is(kKeen));
}

TEST(Workshop, PutsOnlyTheRightItemIntoABook) {
    constexpr uint32_t kIron = 4, kSamples = 13, kIronsPage = 0, kAmbersPage = 3;
    LocalGame game(2);
    game.Settle();
    const std::vector<uint32_t> carried = ItCliInventoryBagQuery(0);
    const Bags& bags = game.Own().Get<Bags>();
    const auto put = [&](uint32_t slot, uint32_t page) {
        game.Own().Ask(Message(kPutInBook).U32(carried[kSamples]).U32(carried[slot]).U8(page));
        return bags.Find(carried[kSamples])->pages;
    };
    EXPECT_EQ(put(kIron, kAmbersPage), 0u);
    EXPECT_EQ(put(kSamples, kAmbersPage), 0u);
    EXPECT_EQ(put(kIron, kIronsPage), 1u << kIronsPage);
    EXPECT_EQ(bags.Find(carried[kIron])->quantity, 24u);
}

TEST(Workshop, PutsNoItemIntoItself) {
    constexpr uint32_t kBackpack = 2, kIron = 4, kLastSlot = 19;
    LocalGame game(2);
    game.Settle();
    const auto itemIn = [](uint32_t slot) { return ItCliInventoryBagQuery(0)[slot]; };
    game.Own().Ask(Message(kSplitItem).U32(itemIn(kIron)).U32(1).U16(kBackpack).U8(kLastSlot));
    game.Settle();
    const uint32_t piece = itemIn(kLastSlot);
    game.Own().Ask(Message(kPutInBook).U32(piece).U32(piece).U8(0));
    EXPECT_TRUE(game.Own().Get<Bags>().Find(piece));
}

}  // namespace
