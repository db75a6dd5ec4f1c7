#include "Net/Client/GcAuth.h"
#include "Net/Client/GcStore.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/Msg/MsgConn.h"
#include "test/Net/Client/GcClient.h"

namespace {

// The stand-in servers have no store. Before their answer arrives, the test delivers that of a real store.
class GcStore : public GcClient {
protected:
    GcStore() : m_servers({WriteAccounts()}) {
        Start(m_servers);
        LogIn();
        GcStoreRequestValue(0);
        while (!GcTransactionFind(m_sequence)) ++m_sequence;
        Await<GcStoreValue>(GcPosted::kStoreValue);
        ++m_sequence;
    }
    // Delivers a message that belongs to the latest request.
    bool Receive(uint32_t id, std::vector<uint32_t> words) {
        words.insert(words.begin(), {id, m_sequence});
        return MsgChannelOpen(kLoginChannel)->receives[id].handler(reinterpret_cast<uint8_t*>(words.data()), 0);
    }

private:
    QmServers m_servers;
    uint32_t m_sequence = 1;
};

TEST_F(GcStore, ListEndsBeforeItOverflows) {
    GcStoreListA();
    for (uint32_t i = 0; i < 129; ++i) {
        std::vector<uint32_t> item(1 + 12 + 8);
        item[0] = i;             // the item's value
        item[12] = 1000 + i;     // the last word of its last block
        item[13] = 'a' + i % 8;  // its text
        Receive(35, item);
    }
    GcRunTransactions();
    auto list = Await<GcStoreList>(GcPosted::kStoreList);
    EXPECT_EQ(list.result, kGcListTooLong);
    EXPECT_EQ(list.count, 128u);
    EXPECT_EQ(list.values[127], 127u);
    EXPECT_EQ(list.blocks[2][3][5], 1005u);
    EXPECT_EQ(std::u16string(list.texts[127]), u"h");
}

TEST_F(GcStore, PricesComeInAnOrderOfTheirOwn) {
    std::vector<uint32_t> price = {1, 2, 3, 4, 5, std::bit_cast<uint32_t>(2.5f), 7, 8};
    uint32_t items[] = {6};
    GcStoreCheckout(items, items);
    EXPECT_TRUE(Receive(30, price));
    std::vector<uint32_t> lists(1 + 16 + 1 + 16);
    lists[0] = lists[17] = 2;
    lists[2] = 12;
    lists[19] = 22;
    EXPECT_TRUE(Receive(31, lists));
    auto checkout = Await<GcStoreCheckoutResult>(GcPosted::kStoreCheckout);
    EXPECT_EQ(checkout.value2, 3u);
    EXPECT_EQ(checkout.value3, 0u);
    EXPECT_EQ(checkout.amount, -2.5f);
    EXPECT_EQ(checkout.count, 2u);
    EXPECT_EQ(checkout.values1[1], 12u);
    EXPECT_EQ(checkout.values2[1], 22u);
    lists[0] = 1;
    EXPECT_FALSE(Receive(31, lists));
}

TEST_F(GcStore, PaymentsHideTheCard) {
    MsgConn& conn = *GcAuthGetConn();
    MsgConnFlushPending(&conn);
    GcStorePayment({.number = u"1234567812345678", .expiry = u"7/26", .securityCode = u"987"}, {}, {});
    std::u16string sent(reinterpret_cast<char16_t*>(conn.unsent.data()), conn.unsentSize / 2);
    EXPECT_EQ(sent[0], 54);
    EXPECT_NE(sent.find(u"\0045678"), sent.npos);
    EXPECT_NE(sent.find(u"\00507/26"), sent.npos);
    EXPECT_EQ(sent.find(u"345678"), sent.npos);
    EXPECT_EQ(sent.find(u"987"), sent.npos);
}

}  // namespace
