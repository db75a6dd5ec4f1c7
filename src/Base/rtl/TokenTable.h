// Keywords of a text, found without the case of ASCII letters. A table is a constant list:
//
//     constexpr Token kTags[] = {{u"<br", 1}, {u"<b", 2}};
//
// Of the tokens that fit, the first in the list is taken: a longer one stands before a shorter that begins it.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

struct Token {
    const char16_t* text;
    uint32_t id;
};
using TokenTable = std::span<const Token>;
constexpr uint32_t kNoToken = 0xFFFFFFFF;

// The id of the token, or kNoToken.
uint32_t TokenTableFind(TokenTable table, const char16_t* text);      // that is the whole text
uint32_t TokenTableMatch(TokenTable table, const char16_t*& cursor);  // that begins at the cursor, which moves past it
