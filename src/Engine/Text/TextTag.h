// Tags in the wording of string files. A template can't know the grammar of the names and numbers that will fill its
// slots. So it has tags, in brackets, for the words that depend on them, and each noun has tags for its gender and its
// plural:
//
//     "[a] %str1%" with "[m]Apfel[pl"Äpfel"]"
//
// A tag is looked up in the text's language first, and then in English.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Text/Text.h"

// The languages have the same numbers as in OsLanguage.
enum : uint32_t { kEnglish, kKorean, kFrench, kGerman, kItalian, kSpanish, kTextAnyLanguage = kLanguageCount };

struct TextTag {
    enum Role : uint8_t {
        kEnd,  // ends a phrase: tags on one side don't affect the words on the other
        kWrite,
        kSeparator,  // between the digits of a number
        kNoSeparator,
        kFemaleForm,  // kFemaleForm and kPluralForm replace the word before them by their argument
        kPluralForm,
        kEnding,
        kPerson,  // sets the gender of the person that the text is about
        kNumber,  // after a number: singular or plural
        kNoun,
        kDefinite,  // the noun always takes the definite article or, in English, none
        kBare,      // the noun never takes an article
        kArticle,
        kParticle,
    };
    enum Place : uint8_t { kAfterWord, kNotAfterWord, kAnywhere };
    enum Gender : uint8_t { kNeuter, kMasculine, kFeminine, kNoGender };
    enum Count : uint8_t { kNoCount, kSingular, kPlural };

    const char16_t* name;  // ends in a quotation mark if the tag has an argument, as in [f"queen"]
    Role role;
    Place place = kAnywhere;
    uint32_t language = kTextAnyLanguage;
    const char16_t* text = u"";  // what the tag writes
    // An ending is only written after one of these letters, and replaces it. Empty: it is always written.
    const char16_t* replacesAnyOf = u"";
    Gender gender = kNoGender;
    Count count = kNoCount;
    bool isDefinite = false;  // for articles
    uint8_t germanCase = 0;   // 0 to 3: nominative, accusative, dative, genitive
};
const TextTag* TextFindTag(std::u16string_view name, uint32_t language, TextTag::Place place);  // null: there is none

// A part of the text: a tag, markup, a word, or what is between them.
struct TextRun {
    enum Class : uint8_t { kTag, kMarkup, kWord, kOther };
    Class type;
    std::u16string_view text;
    const TextTag* tag = nullptr;
    std::u16string_view argument = {};
};
inline bool TextIsWordChar(char16_t c) {
    return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z') || c >= 0xC0;
}

// The noun that an article belongs to, as its tags describe it.
struct TextNoun {
    std::u16string_view word;  // the word after the article, which may be an adjective
    TextTag::Gender gender = TextTag::kNeuter;
    bool isPlural = false;
    bool isDefinite = false;
    bool isBare = false;
};
TextNoun TextFindNoun(std::span<const TextRun> runs, uint32_t language);  // `runs` begins after the article

// If the article is empty or ends in an apostrophe, the caller has to drop the space after it.
std::u16string_view TextChooseArticle(const TextTag& article, const TextNoun& noun);
// `last` is the last letter before the particle.
std::u16string_view TextChooseParticle(const TextTag& particle, char16_t last);
