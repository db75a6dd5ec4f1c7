// The languages that a player can choose.

#include <algorithm>
#include <array>

#include "Engine/Text/Text.h"
#include "Platform/OsLocale.h"

namespace {

constexpr std::array<uint32_t, 12> kLanguages = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, kLanguageLast};

struct Names {
    uint32_t language;
    TextId name, name2;
};
constexpr Names kNames[] = {{0, 2563, 57796},  {1, 2564, 57797},  {2, 2565, 57798},   {3, 2566, 57799},
                            {4, 2567, 57800},  {5, 2568, 57801},  {6, 2569, 57802},   {7, 2570, 57803},
                            {8, 57795, 57804}, {9, 44179, 57805}, {10, 58781, 58782}, {kLanguageLast, 2572, 57806}};

const Names& FindNames(uint32_t language) {
    static constexpr Names kNone = {0, kTextNone, kTextNone};
    const Names* names = std::ranges::find(kNames, language, &Names::language);
    return names == std::end(kNames) ? kNone : *names;
}

uint32_t SystemLanguage() { return uint32_t(OsLocaleLanguage()); }

}  // namespace

uint32_t LangGetCount() { return uint32_t(kLanguages.size()); }

uint32_t LangGetPreferred(uint32_t index) {
    static const std::array<uint32_t, 12> s_preferred = [] {
        std::array<uint32_t, 12> languages = kLanguages;
        auto first = std::ranges::find(languages, SystemLanguage());
        if (first != languages.end()) std::rotate(languages.begin(), first, first + 1);
        return languages;
    }();
    EdCheck(index < s_preferred.size());
    return s_preferred[index];
}

bool LangIsValid(uint32_t language) {
    // The languages from English (0) to Spanish, and simplified Chinese.
    return language <= uint32_t(OsLanguage::kSpanish) || language == uint32_t(OsLanguage::kSimplifiedChinese);
}

uint32_t LangPickValid(uint32_t language) {
    if (LangIsValid(language)) return language;
    return LangIsValid(SystemLanguage()) ? SystemLanguage() : 0;
}

TextId LangGetNameId(uint32_t language) { return FindNames(language).name; }
TextId LangGetNameId2(uint32_t language) { return FindNames(language).name2; }
