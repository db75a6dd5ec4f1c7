// The user's language and country, as the numbers that the program uses.
#pragma once

#include "Base/rtl/Types.h"

// The languages of texts, web pages and content files.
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
OsLanguage OsLocaleLanguage();  // English if there are no texts in the user's language

// The groups of languages that share a character set in programs without Unicode.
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

int32_t OsLocaleCountry();  // 0: North America, 1: Korea, -1: any other
