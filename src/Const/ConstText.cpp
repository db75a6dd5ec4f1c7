#include "Const/ConstText.h"

#include "Base/rtl/EdAssert.h"
#include "Engine/Text/Text.h"

uint32_t ConstTextGetFirstFile(uint32_t language) {
    constexpr uint32_t kFirst = 1'000'000;
    constexpr uint32_t kPerLanguage = 100;  // kConstTextFiles, and one number that isn't used
    constexpr uint32_t kLanguages = 11;     // without kLanguageLast; the numbers in between stand for no language
    EdCheck(language <= kLanguageLast);
    const bool exists = language < kLanguages || language == kLanguageLast;
    return exists ? kFirst + language * kPerLanguage : 0;
}

std::span<const uint32_t> ConstTextGetKeyedBits() {
    static constexpr uint32_t kBits[(kTextNone + 31) / 32] = {};  // no text is secret yet
    return kBits;
}
