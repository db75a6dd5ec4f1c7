#include <random>

#include "Client/ChatLine.h"
#include "Client/Trade/TrdCli.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/DlgMsg.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmSplit.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "test/Ui/Game/Windows.h"

namespace {

using Items = std::vector<TrdOffer::Item>;

class Trade : public Windows {
protected:
    enum Child : int32_t {
        kModify,
        kCancel,
        kAccept,
        kWarning = 5,
        kTheirs = 7,
        kOurs,
        kGold = 10,
        kQuestion,
        kDecline = 13,
        kView
    };
    enum Result { kDone, kRefused, kEnded, kLocked };
    static constexpr uint32_t kPartner = 7, kFirstSlot = 3, kSplit = 2;

    void Open(bool partnerAsks = false) {
        EnterWithBags(kField, 1000);
        world.AddPlayer(kPartner, 9, home, InMap::kOwnSide);
        Live(kFrameMs);
        AvSelectSetTarget(9);
        for (uint32_t item : {100, 101, 102}) Give({item});
        Give({.id = 103, .quantity = 5});
        for (uint32_t item : {200, 201}) world.Tell(ItemSpec{item}.Whole());
        world.Tell(ItemSpec{.id = 202, .flags = kItemHasRemark}.Whole());
        Say(partnerAsks ? kTradeOpenedByOther : kTradeOpened, {kPartner});
        Live(kFrameMs);
        Sent();
    }
    HFrame Part(int32_t id) const { return At({kGmTrade, id}); }
    bool Offer(uint32_t item) { return Drop(At(Part(kOurs), {kFirstSlot}), GmItemDrag{item}); }
    void Answer(Result result) { Say(kTradeResult, {result}); }
    void PartnerOffers(const Items& items, uint32_t gold = 0) {
        for (const TrdOffer::Item& item : items) Say(kPartnerItem, {item.id, item.count});
        Say(kPartnerSubmitted, {gold});
    }
    void Submit() {
        Push(Part(kModify));
        Answer(kDone);
        Sent();
    }
    Items Cart(Child cart) const {
        Items items;
        for (int32_t slot = kFirstSlot; HFrame image = At(Part(cart), {slot}); ++slot)
            if (const uint32_t item = ItemImageMsgGetItem(image))
                items.push_back({item, ItemImageMsgGetQuantity(image)});
        return items;
    }
};

TEST_F(Trade, ATradeWithAMissingPlayerDoesntBlockTheNext) {
    EnterWithBags(kField);
    Say(kTradeOpened, {kPartner});
    EXPECT_EQ(Requests(), Request(kCancelTrade));
    Answer(kDone);
    world.AddPlayer(kPartner, 9, home, InMap::kOwnSide);
    Say(kTradeOpened, {kPartner});
    EXPECT_TRUE(GmViewGet(kGmTrade));
}

TEST_F(Trade, ATradeThatOpensBeforeTheViewDoesntBlockTheNext) {
    Arrive(kField);
    world.AddPlayer(kPartner, 9, home, InMap::kOwnSide);
    Say(kTradeOpened, {kPartner});
    ShowView();
    Answer(kDone);
    Say(kTradeOpened, {kPartner});
    EXPECT_TRUE(GmViewGet(kGmTrade));
}

TEST_F(Trade, GoesFromOfferToAcceptanceAndWarnsOfAChangedOffer) {
    Open();
    EXPECT_FALSE(FrameIsVisible(GmViewGet(kGmTradeButton)));
    Offer(100);
    EXPECT_EQ(Requests(), Request(kOfferItem, 100, 1));
    Answer(kDone);
    Type(At(Part(kGold), {0}), u"250");
    Push(Part(kModify));
    EXPECT_EQ(Requests(), Request(kSubmitOffer, 250));
    Answer(kDone);
    EXPECT_FALSE(FrameIsEnabled(Part(kAccept)));
    PartnerOffers({{200, 1}}, 40);
    EXPECT_FALSE(FrameIsVisible(Part(kWarning)));
    Push(Part(kAccept));
    EXPECT_EQ(Requests(), Request(kAcceptOffer));
    Answer(kDone);

    Say(kPartnerRetracted);
    EXPECT_FALSE(FrameIsEnabled(Part(kAccept)));
    EXPECT_FALSE(FrameIsVisible(Part(kTheirs)));
    PartnerOffers({{200, 1}, {201, 1}, {202, 1}});
    EXPECT_TRUE(FrameIsVisible(Part(kWarning)));
    EXPECT_EQ(Cart(kTheirs).size(), 3u);

    std::vector<std::string> lines;
    NoticeListener chat;
    chat.Listen(kChatLine, [&](const ChatLine& line) { lines.push_back(ReadCoded(line.text).substr(0, 5)); });
    Say(kTradeCompleted);
    EXPECT_EQ(lines, (std::vector<std::string>{"(1100", "(1101"}));
    EXPECT_FALSE(GmViewGet(kGmTrade));
}

TEST_F(Trade, ADoubleClickSubmitsTheOfferWithoutTakingItBack) {
    Open();
    for (const bool isDouble : {false, true}) {
        Tap(Part(kModify), isDouble);
        Answer(kDone);
    }
    EXPECT_EQ(Requests(), Request(kSubmitOffer, 0));
    Tap(Part(kModify));
    EXPECT_EQ(Requests(), Request(kRetractOffer));
}

TEST_F(Trade, TextsAboutThePartnerDontWidenTheWindow) {
    constexpr int32_t kPartnerComposes = 4;
    Open();
    const float width = FrameGetPlacement(GmViewGet(kGmTrade)).size.x;
    CtlTextSetText(Part(kPartnerComposes),
                   Literal(u"Theodora Wrenfields is putting an offer together: 0 items so far.").c_str());
    Live(100);
    EXPECT_EQ(FrameGetPlacement(GmViewGet(kGmTrade)).size.x, width);
}

TEST_F(Trade, KeepsItsPlaceBesideTheBagsWhenAnotherWindowOpens) {
    for (const bool partnerAsks : {false, true}) {
        Open(partnerAsks);
        Event(EvtType::kWindowSize, EvtWindowSize{800, 600});  // this size has a layout of its own
        Live(2 * kFrameMs);
        auto placeOf = [](GmChild window) { return FrameGetPlacement(GmViewGet(window)).position; };
        const Vec2 trade = placeOf(kGmTrade), bags = placeOf(kGmInventory);
        GmViewOpenWindow(kGmTemplateManage);
        Live(kFrameMs);
        EXPECT_EQ(placeOf(kGmTrade), trade) << partnerAsks;
        EXPECT_EQ(placeOf(kGmInventory), bags) << partnerAsks;
    }
}

TEST_F(Trade, TheQuestionAboutAnOfferClosesWithIt) {
    Open();
    Submit();
    PartnerOffers({{202, 1}});
    Push(Part(kAccept));
    ASSERT_TRUE(Part(kQuestion));
    Say(kPartnerRetracted);
    PartnerOffers({{201, 1}});
    EXPECT_FALSE(Part(kQuestion));
    EXPECT_EQ(Requests(), "");
}

TEST_F(Trade, AnAcceptanceThatCrossesAChangeIsTakenBack) {
    Open();
    Submit();
    PartnerOffers({{200, 1}});
    Push(Part(kAccept));
    Say(kPartnerRetracted);
    PartnerOffers({{201, 1}});
    Answer(kDone);
    EXPECT_EQ(Requests(), Request(kAcceptOffer) + Request(kRetractOffer));
}

TEST_F(Trade, OnceLockedItCanOnlyBeCancelled) {
    Open();
    Offer(100);
    Answer(kDone);
    Submit();
    PartnerOffers({});
    Push(Part(kAccept));
    Answer(kLocked);
    Answer(kDone);
    Sent();
    Say(kItemTakenOut, {kInventory, 100});
    for (Child button : {kModify, kAccept, kCancel}) Push(Part(button));
    EXPECT_EQ(Requests(), Request(kCancelTrade));
    EXPECT_EQ(Cart(kOurs), (Items{{100, 1}}));
}

TEST_F(Trade, ARefusalPutsBackWhatIsStillOffered) {
    Open();
    for (uint32_t item : {100, 101}) {
        Offer(item);
        Answer(kDone);
    }
    Sent();
    Tap(At(Part(kOurs), {kFirstSlot}), true);
    EXPECT_EQ(Cart(kOurs), (Items{{101, 1}}));
    Answer(kRefused);
    EXPECT_EQ(Cart(kOurs), (Items{{100, 1}, {101, 1}}));
    EXPECT_EQ(Requests(), Request(kRemoveOfferedItem, 100, 1));

    Submit();
    Say(kItemTakenOut, {kInventory, 101});  // the item leaves the bags, but the server refuses to withdraw the offer
    Answer(kRefused);
    EXPECT_EQ(Requests(), Request(kRetractOffer));
}

TEST_F(Trade, ARefusedItemThatIsGoneDoesntWithdrawOthers) {
    Open();
    for (uint32_t item : {100, 101}) {
        Offer(item);
        Answer(kDone);
    }
    Offer(102);
    Sent();
    Say(kItemTakenOut, {kInventory, 102});
    Answer(kRefused);
    FrameBroadcast(kUiItemIconChanged, 100);
    EXPECT_EQ(Cart(kOurs), (Items{{100, 1}, {101, 1}}));
    EXPECT_EQ(Requests(), "");
}

TEST_F(Trade, AnOfferOfMissingGoldIsWithdrawn) {
    Open();
    Type(At(Part(kGold), {0}), u"900");
    Submit();
    Say(kGoldSpent, {kInventory, 50});
    EXPECT_EQ(Requests(), "");
    Say(kGoldSpent, {kInventory, 100});
    Answer(kDone);
    EXPECT_EQ(Requests(), Request(kRetractOffer));
    EXPECT_EQ(GmGoldEditGetValue(Part(kGold)), 850u);
}

TEST_F(Trade, AStackAsksHowMany) {
    Open();
    Offer(103);
    const HFrame split = At(Part(kOurs), {kSplit}), box = At(split, {1}), ok = At(split, {3});
    Type(box, u"0");
    EXPECT_FALSE(FrameIsEnabled(ok));
    Type(box, u"4");
    Type(box, u"46");
    EXPECT_EQ(CtlEditGetText(box), u"4");
    Say(kItemQuantity, {103, 3});
    Push(ok);
    EXPECT_EQ(Requests(), Request(kOfferItem, 103, 3));
}

TEST_F(Trade, APromptWaitsForTheServer) {
    Open(true);
    for (Result result : {kRefused, kDone}) {
        Push(Part(kDecline));
        EXPECT_EQ(Requests(), Request(kCancelTrade));
        EXPECT_TRUE(GmViewGet(kGmTrade));
        Answer(result);
    }
    EXPECT_FALSE(GmViewGet(kGmTrade));
}

TEST_F(Trade, ItemsThatBreakTheRulesAreDropped) {
    Open(true);
    PartnerOffers({{999, 1}, {200, 0}, {201, 2}});
    Push(Part(kView));
    EXPECT_EQ(Cart(kTheirs), (Items{{201, 2}}));
}

TEST_F(Trade, InAnyOrderThePlayerAcceptsAndOffersOnlyWhatIsShown) {
    std::mt19937 random(7);
    uint32_t acceptances = 0;
    for (int round = 0; round < 25; ++round) {
        Open();
        const std::function<void()> steps[] = {
            [&] { Offer(100 + random() % 3); },
            [&] { Tap(At(Part(kOurs), {int32_t(kFirstSlot + random() % 2)}), true); },
            [&] { Push(Part(kModify)); },
            [&] { Push(Part(kAccept)); },
            [&] { Push(Part(kAccept)); },
            [&] {
                if (Part(kQuestion)) FrameNotifyParent(Part(kQuestion), kDlgMsgYes);
            },
            [&] { Answer(kDone); },
            [&] { Answer(random() % 3 ? kDone : kRefused); },
            [&] {
                Say(kPartnerItem, {uint32_t(200 + random() % 3), 1});
            },
            [&] { Say(kPartnerSubmitted, {uint32_t(random() % 50)}); },
            [&] {
                if (random() % 2)
                    Say(7 + random() % 2);
                else if (random() % 30)
                    Say(kItemQuantity, {uint32_t(100 + random() % 3), 1});
                else
                    Answer(kLocked);
            },
        };
        for (int step = 0; step < 150; ++step) {
            steps[random() % std::size(steps)]();
            for (const ClientMessage& request : Sent()) {
                if (request.id != kAcceptOffer) continue;
                ++acceptances;
                ASSERT_TRUE(FrameIsVisible(Part(kTheirs)));
                ASSERT_EQ(Cart(kTheirs), TrdCliGetPartnerOffer().items);
            }
            if (TrdCliIsRequestPending()) continue;
            ASSERT_EQ(Cart(kOurs), TrdCliGetOwnOffer().items) << round << ", " << step;
        }
    }
    EXPECT_GT(acceptances, 10u);  // fewer would mean that the windows were empty
}

using Goods = Windows;

TEST_F(Goods, TheKeysAnswerAQuestionAndThenBelongToTheGameAgain) {
    EnterWithBags(kField, 30);
    for (uint32_t key : {kKeyEscape, kKeyEnter}) {
        Drop(view, GmCarriedGoldDrag());
        Live(kFrameMs);
        Type(FrameGetFocus(), u"12");
        Press(key);
        EXPECT_FALSE(GmViewGet(kGmDropGold));
        EXPECT_EQ(Requests(), key == kKeyEnter ? Request(kDropGold, 12) : "");
        Press('N');
        EXPECT_EQ(GmViewGet(kGmFriends) != 0, key == kKeyEscape);
    }
}

TEST_F(Goods, GoldStaysWithinItsLimits) {
    const struct {
        uint32_t carried, stored;
        GmGoldMode mode;
        uint32_t limit;
    } cases[] = {{5000, 999'500, kGmGoldDeposit, 500},
                 {5000, 1'000'001, kGmGoldDeposit, 0},
                 {99'999, 50, kGmGoldWithdraw, 1},
                 {100'000, 50, kGmGoldWithdraw, 0},
                 {5000, 50, kGmGoldCarried, 5000}};
    for (const auto& [carried, stored, mode, limit] : cases) {
        EnterWithBags(kTown, carried);
        Say(kStoredGoldGained, {kInventory, stored});
        EXPECT_EQ(GmGoldEditGetMaximum(FrameCreate(view, mode, 500, GmGoldEditProc)), limit);
    }

    const HFrame entry = At({500});
    GmGoldEditSetValue(entry, 3000);
    Type(At(entry, {0}), u"02");  // typed behind the 0 that was there
    EXPECT_EQ(CtlEditGetText(At(entry, {0})), u"2");
    Type(At(entry, {0}), u"250");
    EXPECT_EQ(GmGoldEditGetValue(entry), 3250u);
    Type(At(entry, {0}), u"050");  // the player has deleted the 2 of 250, to type another digit
    EXPECT_EQ(CtlEditGetText(At(entry, {0})), u"050");
    Type(At(entry, {1}), u"9");
    EXPECT_EQ(CtlEditGetText(At(entry, {1})), u"3");
    GmGoldEditSetValue(entry, 400);
    FrameNotifyParent(At(entry, {5}), kCtlScrollStepForward);
    EXPECT_EQ(GmGoldEditGetValue(entry), 400u);
    for (int i = 0; i < 6; ++i) FrameNotifyParent(At(entry, {5}), kCtlScrollStepBack);
    EXPECT_EQ(GmGoldEditGetValue(entry), 5000u);
}

TEST_F(Goods, ATooltipCountsPortionsAsItsStackChanges) {
    EnterWithBags(kTown);
    Give({.id = 100, .quantity = 7});
    const GmTipItem record = {100, kItTextsAll, 3};
    const HFrame tip = FrameCreate(view, 0, 500, GmTipItemPortionsProc, UserWord(&record));
    auto line = [&] { return ReadCoded(CtlTextMlGetTextBeforeMark(At(tip, {2})).c_str()); };
    EXPECT_TRUE(line().starts_with("(1060 2(")) << line();
    Say(kItemQuantity, {100, 2});
    EXPECT_TRUE(line().starts_with("(1061 (")) << line();
}

TEST_F(Goods, AMoveSendsTheRequestThatFitsTheItem) {
    EnterWithBags(kTown);
    Give({.id = 100, .quantity = 5});
    Wear({.id = 101, .quantity = 2}, kEquipMainHand);  // items that are worn only move as a whole stack
    FrameBroadcast(kGmMoveItem, {100, 0, 7, false});
    FrameBroadcast(kGmMoveItem, {101, 0, 8, true});
    FrameBroadcast(kGmMoveItem, {100, 0, 9, true});
    Type(At({kGmMoveCount, 1}), u"2");
    Push(At({kGmMoveCount, 3}));
    // The agents 0 and 99 don't exist.
    for (AgentId wearer : {kOwn, 0u, 99u}) FrameBroadcast(kGmUseItem, {100, wearer});
    EXPECT_EQ(Requests(), Request(kMoveItem, 100, kPack, 7) + Request(kUnequipItem, kEquipMainHand, kPack, 8) +
                              Request(kSplitItem, 100, 2, kPack, 9) + Request(kEquipItem, 100));
}

// The server may do something else with the stack while the player is asked for a number.
TEST_F(Goods, APartOfAStackMovesAsLongAsItCan) {
    struct Message {
        uint32_t id;
        std::vector<MessageValue> values;
    };
    const struct {
        std::vector<Message> meanwhile;
        std::string request;
    } cases[] = {
        {{}, Request(kSplitItem, 100, 3, kPack, 9)},
        {{{kItemQuantity, {100, 2}}}, Request(kMoveItem, 100, kPack, 9)},
        {{{kItemQuantity, {100, 0}}}, ""},
        {{{kItemTakenOut, {kInventory, 100}}}, ""},
        {{{kItemMoved, {kInventory, 100, kWorn, kEquipMainHand}}}, ""},
        {{{kBagAdded, {kInventory, 1, 0, kPack, 20, 0}}, {kItemPlaced, {kInventory, 100, kWorn, kEquipMainHand}}}, ""},
        {{{kInventoryGone, {kInventory}}, {kItemExchanged, {0, 100}}}, ""},
    };
    for (const auto& [meanwhile, request] : cases) {
        EnterWithBags(kTown);
        Give({.id = 100, .quantity = 5});
        FrameBroadcast(kGmMoveItem, {100, 0, 9, true});
        Type(At({kGmMoveCount, 1}), u"3");
        for (const Message& message : meanwhile) Say(message.id, message.values);
        Push(At({kGmMoveCount, 3}));
        EXPECT_EQ(Requests(), request) << &request - &cases[0].request;
    }
}

TEST_F(Goods, ItemsAreDroppedOnlyInTheFieldAndConfirmedAfterATrade) {
    EnterWithBags(kTown);
    Give({100});
    EXPECT_FALSE(Drop(view, GmItemDrag{100}));

    EnterWithBags(kField, 30);
    Give({100});
    Give({.id = 101, .flags = kItemUntradable});
    EXPECT_FALSE(Drop(view, GmItemDrag{101}));
    Drop(view, GmItemDrag{100});
    Drop(view, GmCarriedGoldDrag());
    Push(At({kGmDropGold, 4}));
    Push(At({kGmDropGold, 3}));
    EXPECT_EQ(Requests(), Request(kDropItem, 100, 1) + Request(kDropGold, 30));

    world.AddPlayer(7, 9, home, InMap::kOwnSide);
    Say(kTradeOpened, {7});
    Say(kTradeResult, {2});
    Drop(view, GmItemDrag{100});
    EXPECT_EQ(Requests(), "");
    FrameNotifyParent(GmViewGet(kGmDropQuestion), kDlgMsgYes);
    EXPECT_EQ(Requests(), Request(kDropItem, 100, 1));
}

TEST_F(Goods, TheBundlesButtonFitsACharacterThatComesBack) {
    constexpr AgentId kNew = 40;
    constexpr uint32_t kBundle = 102;
    Enter(kField);
    world.Tell(ItemSpec{kBundle, kItemTypeBundle}.Whole());
    Say(kWornItem, {kOwn, kEquipMainHand, kBundle});
    EXPECT_TRUE(FrameIsEnabled(At({kGmBundle, 0})));
    for (auto [before, hasBundle] : {std::pair(kOwn, false), {kNew, true}}) {
        Say(kAbilitiesForgotten, {before});
        Say(kAgentRemoved, {before});
        Live(100);
        world.AddPlayer(InMap::kOwnPlayer, kNew, home, InMap::kOwnSide, u"Ada");
        if (hasBundle) Say(kWornItem, {kNew, kEquipMainHand, kBundle});
        Say(kAgentAnnounced, {kNew, 1});
        EXPECT_EQ(FrameIsEnabled(At({kGmBundle, 0})), hasBundle);
    }
}

}  // namespace
