// Items as the sample's game server handles them.

#include <gtest/gtest.h>

#include "Client/Item/ItCli.h"
#include "Client/Trade/TrdCli.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Trade.h"
#include "test/Client/LocalGame.h"

namespace {

using namespace GameMessages;

class SampleItems : public ::testing::Test {
protected:
    enum Slot { kBow = 1, kIron = 4, kBlueDye = 6, kYellowDye, kFirstFree = 16 };
    static constexpr uint32_t kSlots = 25;  // in the backpack and the pouch together
    SampleItems() { m_game.Tick(); }
    static uint32_t Carried(uint32_t slot) { return ItCliInventoryBagQuery(0)[slot]; }
    static uint32_t Worn(uint32_t slot) { return ItCliInventoryBagQuery(kBagEquipment)[slot]; }
    void Ask(const Bytes& message) {
        m_game.Own().Ask(message);
        m_game.Tick();
    }

    LocalGame m_game{2};
};

TEST_F(SampleItems, WeaponSetsChangeTheHands) {
    using Hands = std::array<uint32_t, 2>;
    const Hands first = {Worn(kEquipMainHand), Worn(kEquipOffHand)}, second = {Carried(kBow), 0};
    for (uint32_t set : {1, 0}) {
        Ask(Message(kChooseWeaponSet).U8(set));
        EXPECT_EQ((Hands{Worn(kEquipMainHand), Worn(kEquipOffHand)}), set ? second : first);
        EXPECT_EQ(std::pair(ItCliInventoryGetWeaponSetItems(0), ItCliInventoryGetWeaponSetItems(1)),
                  std::pair(first, second));
    }
}

TEST_F(SampleItems, DyesAreUsedUpAndMixed) {
    ItCliItemApplyDyes(Worn(kEquipChest), std::array{Carried(kBlueDye), Carried(kYellowDye)});
    m_game.Tick();
    EXPECT_EQ(ItCliItemGetInfo(Worn(kEquipChest)).dye, 0x26u);
    EXPECT_EQ(ItCliItemGetQuantity(Carried(kBlueDye)), 1u);
}

TEST_F(SampleItems, WhatIsDroppedCanBePickedUp) {
    const uint32_t bow = Carried(kBow), agent = 0x8000;
    Ask(Message(kDropItem).U32(bow).U8(1));
    EXPECT_TRUE(!ItCliItemIsInBag(bow) && AgGetAgentInfo(agent).kind == AgKind::kItem);
    m_game.Own().Ask(Message(kPickUpItem).U32(agent).U8(0));
    Ask(Message(kCancelAction));
    EXPECT_FALSE(ItCliItemIsInBag(bow)) << "the player has cancelled picking it up";
    Ask(Message(kPickUpItem).U32(agent).U8(0));
    m_game.Tick();
    EXPECT_TRUE(Carried(kBow) == bow && AgGetAgentInfo(agent).kind == AgKind::kNone);
}

TEST_F(SampleItems, TwoPlayersTradeIronForGold) {
    LocalGame::Guest& partner = m_game.Join(u"Jory Fenn");
    partner.Get<Bags>().Give(Item::Make("iron", 225));  // fills the stack, so that more iron needs another slot
    const uint32_t iron = Carried(kIron);
    Heard completed(kTrdCompleted);
    for (bool cancels : {true, false}) {
        partner.Ask(Message(kAskForTrade).U32(m_game.Own().number));
        m_game.Settle();
        ASSERT_TRUE(TrdCliAddItem(iron, 10));
        m_game.Settle();
        ASSERT_TRUE(TrdCliSubmitOffer(0));
        partner.Ask(Message(kSubmitOffer).U32(200));
        m_game.Settle();
        EXPECT_EQ(TrdCliGetPartnerOffer().gold, 200u);
        partner.Ask(Message(kAcceptOffer));
        ASSERT_TRUE(cancels ? TrdCliCancel() : TrdCliAccept());
        m_game.Settle();
    }
    EXPECT_EQ(completed.count, 1u);
    EXPECT_EQ(std::pair(ItCliItemGetQuantity(iron), ItCliInventoryGetGold()), std::pair(15u, 1700u));
    EXPECT_EQ(std::pair(partner.Get<Bags>().FreeSlots(), partner.Get<Bags>().Gold()),
              std::pair(kSlots - kFirstFree - 1, 1300u));
}

TEST_F(SampleItems, ATradeEndsWhenAnOfferIsUsedUpBeforeItIsAccepted) {
    LocalGame::Guest& partner = m_game.Join(u"Jory Fenn");
    partner.Ask(Message(kAskForTrade).U32(m_game.Own().number));
    m_game.Settle();
    ASSERT_TRUE(TrdCliAddItem(Carried(kBlueDye), 2));
    m_game.Settle();
    ASSERT_TRUE(TrdCliSubmitOffer(0));
    ItCliItemApplyDyes(Worn(kEquipChest), std::array{Carried(kBlueDye)});
    partner.Ask(Message(kSubmitOffer).U32(200));
    m_game.Settle();
    Heard cancelled(kTrdCancelled);
    ASSERT_TRUE(TrdCliAccept());
    m_game.Settle();
    EXPECT_EQ(cancelled.count, 1u);
    EXPECT_TRUE(partner.CountTold(Message(kTradeResult).U8(2)));
}

// On a slow line, the partner may cancel and ask again while a request for the old trade is on its way.
TEST_F(SampleItems, ALateRequestForTheLastTradeChangesNothingInTheNext) {
    LocalGame::Guest& partner = m_game.Join(u"Jory Fenn");
    const uint32_t iron = Carried(kIron);
    const auto ask = [&] { partner.Ask(Message(kAskForTrade).U32(m_game.Own().number)); };
    for (const bool cancelsToo : {false, true}) {
        SCOPED_TRACE(cancelsToo);
        ask();
        m_game.Settle();
        ASSERT_TRUE(cancelsToo ? TrdCliCancel() : TrdCliAddItem(iron, 10));
        partner.Ask(Message(kCancelTrade));
        ask();
        m_game.Settle();
        partner.told.clear();
        ASSERT_TRUE(TrdCliSubmitOffer(0));
        m_game.Settle();
        EXPECT_TRUE(partner.CountTold(Message(kPartnerSubmitted).U32(0)));
        EXPECT_FALSE(partner.CountTold(Message(kPartnerItem).U32(iron).U8(10))) << "the player doesn't see this offer";
        partner.Ask(Message(kCancelTrade));
        m_game.Settle();
    }
}

TEST_F(SampleItems, FullBagsTakeWhatFitsOrBothPlayersLearnWhyNot) {
    LocalGame::Guest& partner = m_game.Join(u"Jory Fenn");
    Bags &own = m_game.Own().Get<Bags>(), &theirs = partner.Get<Bags>();
    while (own.FreeSlots()) own.Give(Item::Make("staff"));
    m_game.Settle();
    const uint32_t staff = Carried(kFirstFree), bow = theirs.Wielded()->id;
    const auto trade = [&](bool offersStaff) {
        partner.Ask(Message(kAskForTrade).U32(m_game.Own().number));
        m_game.Own().Ask(Message(kJoinTrade).U32(partner.number));
        if (offersStaff) m_game.Own().Ask(Message(kOfferItem).U32(staff).U8(1));
        partner.Ask(Message(kOfferItem).U32(bow).U8(1));
        for (LocalGame::Guest* side : {&partner, &m_game.Own()}) side->Ask(Message(kSubmitOffer).U32(0));
        for (LocalGame::Guest* side : {&partner, &m_game.Own()}) side->Ask(Message(kAcceptOffer));
        const bool isDone = own.Find(bow);
        partner.Ask(Message(kCancelTrade));
        return isDone;
    };
    const Bytes reason = Message(kLinePiece).CountedText(EncodeText(100298, u"Ada Lovelock"));
    EXPECT_FALSE(trade(false));
    EXPECT_TRUE(partner.CountTold(reason));
    partner.told.clear();
    EXPECT_TRUE(trade(true));
    EXPECT_TRUE(theirs.Find(staff));
    EXPECT_FALSE(partner.CountTold(reason));
}

TEST_F(SampleItems, ATradeCanEndAtAnyStageWithoutLoss) {
    LocalGame::Guest& partner = m_game.Join(u"Jory Fenn");
    const uint32_t iron = Carried(kIron);
    const std::function<void()> steps[] = {
        [&] { partner.Ask(Message(kAskForTrade).U32(m_game.Own().number)); },
        [&] { TrdCliAddItem(iron, 10); },
        [&] { TrdCliSubmitOffer(300); },
        [&] { partner.Ask(Message(kSubmitOffer).U32(200)); },
        [&] { partner.Ask(Message(kAcceptOffer)); },
    };
    const std::function<void()> ends[] = {
        [] { TrdCliCancel(); },
        [&] { partner.Ask(Message(kCancelTrade)); },
        [&] { partner.Get<Trade>().OnLeave(); },
        [&] {  // the partner retracts the offer while the player accepts it
            partner.Ask(Message(kRetractOffer));
            TrdCliAccept();
            m_game.Settle();
            TrdCliCancel();
        },
    };
    Heard completed(kTrdCompleted);
    for (const auto& end : ends) {
        for (size_t count = 1; count <= std::size(steps); ++count) {
            for (const auto& step : std::span(steps).first(count)) {
                step();
                m_game.Settle();
            }
            end();
            m_game.Settle();
            ASSERT_EQ(std::tuple(ItCliItemGetQuantity(iron), ItCliInventoryGetGold(), partner.Get<Bags>().Gold(),
                                 partner.Get<Bags>().FreeSlots()),
                      std::tuple(25u, 1500u, 1500u, kSlots - kFirstFree));
            ASSERT_TRUE(TrdCliGetOwnOffer().items.empty() && !TrdCliIsRequestPending());
        }
    }
    EXPECT_EQ(completed.count, 0u);
}

// The partner may have changed the offer while the player's request was on its way.
TEST(SampleTrade, LetsNobodyAcceptAChangedOfferBeforeSeeingIt) {
    constexpr uint32_t kPingMs = 300;
    LocalServer server(2);
    LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &jory = server.Join(u"Jory Fenn");
    ada.pingMs = kPingMs;
    jory.Ask(Message(kAskForTrade).U32(ada.number));
    ada.Ask(Message(kSubmitOffer).U32(500));
    jory.Ask(Message(kSubmitOffer).U32(400));
    ada.Ask(Message(kAcceptOffer));
    EXPECT_TRUE(jory.CountTold(Message(kPartnerAccepted))) << "the first offer can be accepted at once";
    jory.Ask(Message(kRetractOffer));
    jory.Ask(Message(kSubmitOffer).U32(1));
    jory.Ask(Message(kAcceptOffer));
    ServerAddToClock(kPingMs - 1);
    ada.Ask(Message(kAcceptOffer));
    EXPECT_EQ(ada.Get<Bags>().Gold(), 1500u);
    ServerAddToClock(1);
    ada.Ask(Message(kAcceptOffer));
    EXPECT_EQ(ada.Get<Bags>().Gold(), 1001u);
}

// Players can use tools on an item while they offer it, for example to keep its hilt.
TEST(SampleTrade, EndsIfAnItemHasChangedSinceThePartnerSawIt) {
    LocalServer server(2);
    LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &jory = server.Join(u"Jory Fenn");
    const Item sword = Item::Make("keen-sword");
    jory.Get<Bags>().Give(sword);
    jory.Ask(Message(kAskForTrade).U32(ada.number));
    jory.Ask(Message(kOfferItem).U32(sword.id).U8(1));
    jory.Ask(Message(kSubmitOffer).U32(0));
    ada.Ask(Message(kSubmitOffer).U32(500));
    ada.Ask(Message(kAcceptOffer));
    jory.Get<Bags>().SetUpgrade(sword.id, nullptr);
    jory.Ask(Message(kAcceptOffer));
    EXPECT_EQ(ada.Get<Bags>().Gold(), 1500u);
}

}  // namespace
