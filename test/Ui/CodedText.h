#pragma once

#include <gtest/gtest.h>

#include <regex>

#include "Engine/Text/TextExpand.h"

// Makes a coded text readable: the ids of its texts in parentheses, with their parameters.
inline std::string ReadCoded(CodedString coded) {
    std::u16string text;
    const auto showNumber = [](TextId id, uint64_t) {
        std::u16string shown = u"(";
        for (char digit : std::to_string(id)) shown += char16_t(digit);
        return shown + u" %num1%%str1% %str2% %str3%)";
    };
    EXPECT_TRUE(TextExpandIfValid(coded, showNumber, text));
    std::string plain;
    for (char16_t c : text)
        if (c > kTextClose) plain += char(c);
    return std::regex_replace(plain, std::regex(R"(\[\w+\]| +(?=[ )]))"), "");  // drops grammar marks, too
}
