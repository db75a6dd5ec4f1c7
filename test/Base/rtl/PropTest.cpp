#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/Prop.h"

namespace {

TEST(Prop, MakesSlotsInOrderAndDestroysThemInReverse) {
    static std::string s_events;
    PropRegisterSlot(kPropTrade, [] {
        s_events += "+trade";
        return UserWord(22);
    });
    PropRegisterSlot(kPropAgents, [] {
        s_events += PropGet(kPropTime) && !PropGet(kPropTrade) ? "+agents" : "?";
        return UserWord(2);
    });
    PropRegisterSlot(kPropMap, [] { return UserWord(0); });
    PropRegisterSlotDestroy(kPropTrade,
                            [](UserWord state) { s_events += state == PropGet(kPropTrade) ? "-trade" : "?"; });
    PropRegisterSlotDestroy(kPropAgents, [](UserWord) { s_events += "-agents"; });
    PropRegisterSlotDestroy(kPropMap, [](UserWord) { s_events += "-map"; });

    PropContext* context = PropContextCreate(0);
    EXPECT_EQ(PropContextCurrent(), nullptr);
    EXPECT_EQ(context->slots[kPropAgents], 2u);
    PropContextDestroy(context);
    EXPECT_EQ(s_events, "+agents+trade-trade-agents");
}

TEST(Prop, ThreadWithoutContextReadsTheDefaultOne) {
    EXPECT_TRUE(PropIsInteractive());
    EXPECT_EQ(PropGet(kPropEvents), 0u);
    PropContext* context = PropContextCreate(kPropEmpty);
    PropContextSetCurrent(context);
    EXPECT_FALSE(PropIsInteractive());
    EXPECT_EQ(PropGet(kPropTime), 0u);
    PropSet(kPropFileRequests, 5);
    EXPECT_EQ(PropGet(kPropFileRequests), 5u);
    PropContextDestroy(context);
    EXPECT_EQ(PropContextCurrent(), nullptr);
    EXPECT_EQ(PropGet(kPropFileRequests), 0u);
}

}  // namespace
