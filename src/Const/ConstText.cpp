#include "Const/ConstText.h"

#include "Base/rtl/EdAssert.h"
#include "Engine/Text/Text.h"

uint32_t ConstTextGetFirstFile(uint32_t language) {
    constexpr uint32_t kFirst = 1'000'000, kPerLanguage = 100;
    constexpr uint32_t kUnusedFrom = 11;  // the languages from here to kLanguageLast don't exist
    EdCheck(language <= kLanguageLast);
    const bool exists = language < kUnusedFrom || language == kLanguageLast;
    return exists ? kFirst + language * kPerLanguage : 0;
}

std::span<const uint32_t> ConstTextGetKeyedBits() {
    static constexpr uint32_t kBits[(kTextNone + 31) / 32] = {};  // no text is secret yet
    return kBits;
}
