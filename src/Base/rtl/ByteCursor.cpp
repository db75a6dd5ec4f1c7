#include "Base/rtl/ByteCursor.h"

namespace {

template <class C>
std::optional<std::basic_string<C>> Next(ByteCursor& cursor) {
    ByteCursor rest = cursor;
    std::basic_string<C> text;
    for (C c; ByteCursorTake(rest, c); text += c) {
        if (c == 0) {
            cursor = rest;
            return text;
        }
    }
    return std::nullopt;
}

}  // namespace

std::optional<std::u16string> StrListNext(ByteCursor& cursor) { return Next<char16_t>(cursor); }
std::optional<std::string> StrListNextA(ByteCursor& cursor) { return Next<char>(cursor); }
