// Tags in the wording of string files. A template can't know the grammar of the names and numbers that it will hold, so
// it says in brackets what depends on them, and the noun says in brackets what it is:
//
//     "[a] %str1%" with "[m]Apfel[pl"Äpfel"]"
//
// The tags are looked up in the text's language and then in English.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Text/Text.h"

enum : uint32_t { kEnglish, kKorean, kFrench, kGerman, kItalian, kSpanish, kTextAnyLanguage = kLanguageCount };

struct TextTag {
    enum Role : uint8_t {
        kEnd,  // of a phrase: what stands on its other side doesn't matter
        kWrite,
        kSeparator,  // between the digits of a number
        kNoSeparator,
        kFemaleForm,  // these two write their argument in place of the word before them
        kPluralForm,
        kEnding,
        kSpeaker,
        kNumber,  // says how many there are
        kNoun,
        kDefinite,  // the noun takes this article in any case,
        kBare,      // or none
        kArticle,
        kParticle,
    };
    enum Place : uint8_t { kAfterWord, kNotAfterWord, kAnywhere };
    enum Gender : uint8_t { kNeuter, kMasculine, kFeminine, kNoGender };
    enum Count : uint8_t { kNoCount, kSingular, kPlural };

    const char16_t* name;
    Role role;
    Place place = kAnywhere;
    uint32_t language = kTextAnyLanguage;
    const char16_t* text = u"";      // to write
    const char16_t* replaces = u"";  // an ending: any of these letters, without which it isn't written
    Gender gender = kNoGender;
    Count count = kNoCount;
    bool isDefinite = false;  // of articles
    uint8_t germanCase = 0;
};
const TextTag* TextFindTag(std::u16string_view name, uint32_t language, TextTag::Place place);  // null: there is none

// A run of the text.
struct TextRun {
    enum Class : uint8_t { kTag, kMarkup, kWord, kOther };
    Class type;
    std::u16string_view text;
    const TextTag* tag = nullptr;
    std::u16string_view argument = {};
};
inline bool TextIsWordChar(char16_t c) {
    return !(c < u'0' || (c > u'9' && c < u'A') || (c > u'Z' && c < u'a') || (c > u'z' && c < 0xC0));
}

// The noun that an article belongs to, as its tags tell it.
struct TextNoun {
    std::u16string_view word;  // the next one, which may be an adjective
    TextTag::Gender gender = TextTag::kNeuter;
    bool isPlural = false;
    bool isDefinite = false;
    bool isBare = false;
};
TextNoun TextFindNoun(std::span<const TextRun> runs, uint32_t language);  // in what follows the article

// After an empty one, and one that ends in an apostrophe, there is no blank.
std::u16string_view TextChooseArticle(const TextTag& article, const TextNoun& noun);
std::u16string_view TextChooseParticle(const TextTag& particle, char16_t last);  // by the last letter before it
