#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/TokenTable.h"

namespace {

constexpr Token kTokens[] = {{u"<=", 1}, {u"<", 2}, {u"Color=", 3}, {u"Colorful", 4}};

TEST(TokenTable, MatchesTheFirstInTheList) {
    const char16_t* cursor = u"<=<cOLOR=x";
    EXPECT_EQ(TokenTableMatch(kTokens, cursor), 1u);
    EXPECT_EQ(TokenTableMatch(kTokens, cursor), 2u);
    EXPECT_EQ(TokenTableMatch(kTokens, cursor), 3u);
    EXPECT_EQ(TokenTableMatch(kTokens, cursor), kNoToken);
    EXPECT_EQ(std::u16string(cursor), u"x");
}

TEST(TokenTable, FindsWholeTextsOnly) {
    EXPECT_EQ(TokenTableFind(kTokens, u"COLORFUL"), 4u);
    EXPECT_EQ(TokenTableFind(kTokens, u"color"), kNoToken);
    EXPECT_EQ(TokenTableFind(kTokens, u"<=5"), kNoToken);
}

}  // namespace
