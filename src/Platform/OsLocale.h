// The user's language and country in the program's own numbers.
#pragma once

#include "Base/rtl/Types.h"

// Of texts, of web pages and of the content's files.
enum class OsLanguage : uint32_t {
    kEnglish,
    kKorean,
    kFrench,
    kGerman,
    kItalian,
    kSpanish,
    kTraditionalChinese,
    kSimplifiedChinese,
    kJapanese,
    kPolish,
    kRussian,
    kCount,
};
OsLanguage OsLocaleLanguage();  // English for all that we have no texts for

// The scripts that programs from before Unicode could show together.
enum class OsCodePage : uint32_t {
    kOther,
    kWestern,
    kKorean,
    kTraditionalChinese,
    kSimplifiedChinese,
    kJapanese,
    kCentralEuropean,
    kCyrillic,
};
OsCodePage OsLocaleCodePage();

int32_t OsLocaleCountry();  // 0: North America, 1: Korea, -1: another one
