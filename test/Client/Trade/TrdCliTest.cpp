#include <gtest/gtest.h>

#include "Client/Trade/TrdCli.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Item/ItemMessages.h"

namespace {

using namespace GameMessages;

class TrdCli : public ::testing::Test {
protected:
    enum Result { kDone, kRefused, kEnded };
    void Answer(Result result) { m_world.Tell(Message(kTradeResult).U8(result)); }
    void OpenAndOffer() {
        m_world.Tell(Message(kTradeOpened).U32(2));
        ASSERT_TRUE(TrdCliAddItem(100, 3));
        Answer(kDone);
        ASSERT_TRUE(TrdCliSubmitOffer(50));
        Answer(kDone);
    }

    GameWorld m_world;
    Heard<uint32_t> m_released{kTrdItemReleased};
};

TEST_F(TrdCli, GoesFromOfferToExchange) {
    uint32_t goldAtTheEnd = 0;
    NoticeListener listener;
    listener.Listen(kTrdCompleted, [&] { goldAtTheEnd = TrdCliGetPartnerOffer().gold; });
    OpenAndOffer();
    EXPECT_EQ(TrdCliGetOwnOffer().gold, 50u);
    m_world.Tell(ItemSpec{200}.Whole());
    m_world.Tell(Message(kPartnerItem).U32(200).U8(1).U16(kPartnerSubmitted).U32(70));
    EXPECT_EQ(TrdCliGetPartnerOffer().items, (std::vector<TrdOffer::Item>{{200, 1}}));
    EXPECT_TRUE(TrdCliAccept());
    EXPECT_FALSE(TrdCliCancel());  // TrdCliAccept still waits for its answer
    Answer(kDone);
    EXPECT_EQ(m_world.Sent(), ToHex(FromHex("0200 64000000 03  0300 32000000  0700")));
    m_world.Tell(Message(kTradeCompleted));
    EXPECT_EQ(goldAtTheEnd, 70u);
    EXPECT_EQ(m_released.records, std::vector{100u});
    EXPECT_TRUE(TrdCliGetOwnOffer().items.empty() && TrdCliGetPartnerOffer().items.empty());
}

TEST_F(TrdCli, AfterACancelTheNextTradeBeginsEmpty) {
    Heard cancelled(kTrdCancelled);
    OpenAndOffer();
    EXPECT_TRUE(TrdCliCancel());
    Answer(kDone);
    Answer(kEnded);
    EXPECT_EQ(m_released.records, std::vector{100u});
    EXPECT_EQ(cancelled.count, 0u);
    m_world.Sent();
    EXPECT_TRUE(TrdCliCancel());
    m_world.Tell(Message(kTradeOpenedByOther).U32(3));
    EXPECT_TRUE(TrdCliGetOwnOffer().items.empty());
    EXPECT_TRUE(TrdCliSubmitOffer(1));
    EXPECT_EQ(m_world.Sent(), ToHex(FromHex("0000 03000000  0300 01000000")));
}

TEST_F(TrdCli, NoOtherTradeOpensDuringOne) {
    OpenAndOffer();
    m_world.Sent();
    Heard opened(kTrdOpened);
    for (uint32_t message : {0, 5}) m_world.Tell(Bytes().U16(message).U32(3));
    EXPECT_TRUE(opened.records.empty());
    EXPECT_EQ(m_world.Sent(), "");
    EXPECT_TRUE(TrdCliRetractOffer());
}

TEST_F(TrdCli, ARefusedOrWithdrawnOfferIsUndone) {
    OpenAndOffer();
    EXPECT_FALSE(TrdCliSubmitOffer(1) || TrdCliUnaccept() || TrdCliRemoveItem(7));
    TrdCliAccept();
    Answer(kRefused);
    EXPECT_FALSE(TrdCliUnaccept());
    TrdCliAccept();
    Answer(kDone);
    m_world.Tell(Message(kPartnerRetracted));  // the partner retracts the offer
    EXPECT_FALSE(TrdCliUnaccept());
    EXPECT_TRUE(TrdCliRetractOffer());
    Answer(kDone);
    EXPECT_TRUE(TrdCliRemoveItem(100));
    Answer(kDone);
    EXPECT_EQ(m_released.records, std::vector{100u});
    EXPECT_TRUE(TrdCliSubmitOffer(1));
    Answer(kRefused);
    EXPECT_TRUE(TrdCliSubmitOffer(2));
}

}  // namespace
