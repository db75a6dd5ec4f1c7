#include <cstring>

#include "Ui/Characters/UiChOrder.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/UiTravel.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Settings/Preferences.h"

namespace {

// Each character's name is a letter, and a card without one is a dash.
class UiChOrder : public ControlTest {
protected:
    UiChOrder() { LoadPreferences(); }

    static std::vector<GcCharacterInfo> Characters(std::string_view names) {
        std::vector<GcCharacterInfo> characters;
        for (char name : names) characters.push_back({.name = std::u16string(1, name).c_str()});
        return characters;
    }
    static std::string Deal(std::string_view names, UiChSort sort = UiChSort::kSaved) {
        std::string cards;
        for (const auto& card : UiChDeal(Characters(names), kSlots, sort))
            cards += card ? char(card->name.text[0]) : '-';
        return cards;
    }
    static constexpr uint32_t kSlots = 4;
};

TEST_F(UiChOrder, GivesEverybodyACardWhateverWasSaved) {
    const struct {
        const char16_t* saved;
        const char *names, *cards;
    } cases[] = {
        {u"", "CAB", "ABC-"},   {u"\4\1\2", "CAB", "BC-A"}, {u"\2\2\2", "ABC", "BAC-"}, {u"\11\1", "AB", "BA--"},
        {u"\3", "ABC", "BCA-"}, {u"\2\1\3\4", "A", "-A--"}, {u"\5", "ABCDE", "BCDEA"},
    };
    for (const auto& [saved, names, cards] : cases) {
        PrefSetString(kPrefSlotOrder, saved);
        EXPECT_EQ(Deal(names), cards);
        EXPECT_EQ(Deal(names), cards) << "after the repair";
    }
}

TEST_F(UiChOrder, LeavesTheOthersTheirCards) {
    PrefSetString(kPrefSlotOrder, u"\4\1");
    UiChUpdateOrder(Characters("BD"), kSlots, {.after = u"A", .cardIfNew = 2});
    EXPECT_EQ(Deal("ABD"), "D-AB");
    UiChUpdateOrder(Characters("BDZ"), kSlots, {u"A", u"Z"});
    EXPECT_EQ(Deal("BDZ"), "D-ZB");
    UiChUpdateOrder(Characters("DZ"), kSlots, {.before = u"B"});
    EXPECT_EQ(Deal("DZ"), "D-Z-");
    UiChUpdateOrder(Characters("DZ"), kSlots, {.after = u"C", .cardIfNew = 0});
    EXPECT_EQ(Deal("CDZ"), "DCZ-");
    EXPECT_EQ(Deal("ZDC", UiChSort::kByName), "CDZ-");
}

TEST(UiChSummary, KeepsTheLastTownAndReportsOnlyChanges) {
    UiChSummary summary = {{.map = 55}};
    EXPECT_FALSE(UiChSummaryUpdate(summary, {.map = 55}, true));
    EXPECT_FALSE(UiChSummaryUpdate(summary, {.map = 2}, false));
    EXPECT_TRUE(UiChSummaryUpdate(summary, {.map = 2, .appearance = 1}, false));
    EXPECT_EQ(summary.map, 55u);
    summary.isIncomplete = true;
    EXPECT_TRUE(UiChSummaryUpdate(summary, {.map = 55, .appearance = 1}, true));
    EXPECT_FALSE(summary.isIncomplete);
}

TEST(UiChSummary, LetsTheServerChooseThePlaceUnlessItIsKnown) {
    EXPECT_EQ(UiTravelForCharacter({}), UiTravelRequest{});
    EXPECT_EQ(UiTravelForCharacter(MsCharacterSummary{.map = 0xFFFF}), UiTravelRequest{});
    MsCharacterSummary inHall = {.map = 55};
    std::memset(&inHall.guild, 1, sizeof inHall.guild);
    EXPECT_EQ(UiTravelForCharacter(inHall).kind, UiTravelRequest::kToHall);
}

// After a failed login, the account's further slots aren't known.
TEST_F(UiChOrder, IsKeptWhileSlotsAreMissing) {
    PrefSetString(kPrefSlotOrder, u"\4\1");
    UiChDeal(Characters("AB"), 2, UiChSort::kSaved);
    EXPECT_EQ(Deal("AB"), "B--A");
}

}  // namespace
