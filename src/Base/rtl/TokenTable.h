// Finds keywords in a text, ignoring the case of ASCII letters. A table is a constant list:
//
//     constexpr Token kTags[] = {{u"<br", 1}, {u"<b", 2}};
//
// The first token that fits is taken, so "<br" has to come before "<b".
#pragma once

#include <span>

#include "Base/rtl/Types.h"

struct Token {
    const char16_t* text;
    uint32_t id;
};
using TokenTable = std::span<const Token>;
constexpr uint32_t kNoToken = 0xFFFFFFFF;

// Return the id of a token, or kNoToken. TokenTableFind compares the whole text. TokenTableMatch looks for a token at
// the start of `cursor`, and moves the cursor past it.
uint32_t TokenTableFind(TokenTable table, const char16_t* text);
uint32_t TokenTableMatch(TokenTable table, const char16_t*& cursor);
