#include "Const/ConstText.h"

#include "Base/rtl/EdAssert.h"

uint32_t ConstTextGetFirstFile(uint32_t language) {
    constexpr uint32_t kFirst = 1'000'000, kPerLanguage = 100;
    constexpr uint32_t kLastOfRow = 10, kLast = 17;
    EdCheck(language <= kLast);
    return language <= kLastOfRow || language == kLast ? kFirst + language * kPerLanguage : 0;
}
