#include "Const/ConstChar.h"

#include <iterator>

#include "Base/rtl/EdAssert.h"

uint32_t ConstCharGetProfessionName(uint32_t profession) {
    constexpr uint32_t kNames[] = {2040, 2041, 2042, 2043, 2044, 2045, 2046, 2047, 2048, 31548, 31549};
    static_assert(std::size(kNames) == kConstProfessions);
    EdCheck(profession < std::size(kNames));
    return kNames[profession];
}

uint32_t ConstChapterGetNameText(uint32_t chapter) {
    constexpr uint32_t kNames[] = {2154, 40923, 40925, 40927, 57898, 72579};
    EdCheck(chapter < std::size(kNames));
    return kNames[chapter];
}
