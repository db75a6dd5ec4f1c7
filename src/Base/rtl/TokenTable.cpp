#include "Base/rtl/TokenTable.h"

#include "Base/rtl/Str.h"

uint32_t TokenTableFind(TokenTable table, const char16_t* text) {
    for (const Token& token : table)
        if (StrCmpIW(token.text, text) == 0) return token.id;
    return kNoToken;
}

uint32_t TokenTableMatch(TokenTable table, const char16_t*& cursor) {
    for (const Token& token : table) {
        size_t length = StrLenW(token.text);
        if (StrCmpIW(token.text, cursor, length) != 0) continue;
        cursor += length;
        return token.id;
    }
    return kNoToken;
}
