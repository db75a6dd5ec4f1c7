#include "Engine/Text/TextTag.h"

#include "Base/rtl/Str.h"

namespace {

using enum TextTag::Role;
using enum TextTag::Place;
using enum TextTag::Gender;
using enum TextTag::Count;

constexpr const char16_t* kItalianVowels = u"aeiouàèìòù";

constexpr TextTag Article(uint32_t language, const char16_t* name, bool isDefinite, uint8_t germanCase = 0) {
    return {.name = name, .role = kArticle, .language = language, .isDefinite = isDefinite, .germanCase = germanCase};
}
constexpr TextTag Ending(uint32_t language, const char16_t* name, const char16_t* text,
                         const char16_t* replacesAnyOf = u"") {
    return {name, kEnding, kAfterWord, language, text, replacesAnyOf};
}
constexpr TextTag Noun(const char16_t* name, TextTag::Gender gender, TextTag::Count count = kNoCount) {
    return {.name = name, .role = kNoun, .place = kNotAfterWord, .gender = gender, .count = count};
}

constexpr TextTag kTags[] = {
    {u"end", kEnd},
    {u"", kWrite},  // "[]" writes nothing
    {u"(", kWrite, kAnywhere, kTextAnyLanguage, u"["},
    {u")", kWrite, kAnywhere, kTextAnyLanguage, u"]"},

    // TextExpandIfValid puts "plur" or "sing" after each number, and "sep" between its digits.
    {u"sep", kSeparator},
    {.name = u"plur", .role = kNumber, .count = kPlural},
    {.name = u"sing", .role = kNumber, .count = kSingular},
    {u"nosep", kNoSeparator, kNotAfterWord},

    // The gender of the person that the text is about.
    {.name = u"male", .role = kPerson, .place = kNotAfterWord, .gender = kMasculine},
    {.name = u"female", .role = kPerson, .place = kNotAfterWord, .gender = kFeminine},
    {u"f\"", kFemaleForm, kAfterWord},

    // In front of a noun: [m]Apfel. [mp] is for nouns without a singular.
    Noun(u"m", kMasculine),
    Noun(u"f", kFeminine),
    Noun(u"n", kNeuter),
    Noun(u"mp", kMasculine, kPlural),
    Noun(u"fp", kFeminine, kPlural),
    Noun(u"np", kNeuter, kPlural),
    Noun(u"p", kNoGender, kPlural),
    {u"def", kDefinite, kNotAfterWord},
    {u"bare", kBare, kNotAfterWord},

    // After a noun, its plural: apple[s], goose["geese"].
    {u"\"", kPluralForm, kAfterWord},
    {u"pl\"", kPluralForm, kAfterWord},
    Ending(kEnglish, u"s", u"s"),
    Ending(kFrench, u"s", u"s"),
    Ending(kFrench, u"x", u"x"),
    Ending(kFrench, u"ux", u"ux", u"l"),
    Ending(kGerman, u"s", u"s"),
    Ending(kGerman, u"e", u"e"),
    Ending(kGerman, u"en", u"en"),
    Ending(kGerman, u"er", u"er"),
    Ending(kGerman, u"n", u"n"),
    Ending(kItalian, u"e", u"e", kItalianVowels),
    Ending(kItalian, u"a", u"a", kItalianVowels),
    Ending(kItalian, u"i", u"i", kItalianVowels),
    Ending(kItalian, u"hi", u"hi", kItalianVowels),
    Ending(kItalian, u"-", u"", kItalianVowels),
    Ending(kSpanish, u"s", u"s"),
    Ending(kSpanish, u"es", u"es"),

    Article(kEnglish, u"a", false),
    Article(kEnglish, u"the", true),
    Article(kFrench, u"un", false),
    Article(kFrench, u"le", true),
    Article(kGerman, u"ein", false, 0),
    Article(kGerman, u"einen", false, 1),
    Article(kGerman, u"einem", false, 2),
    Article(kGerman, u"eines", false, 3),
    Article(kGerman, u"der", true, 0),
    Article(kGerman, u"den", true, 1),
    Article(kGerman, u"dem", true, 2),
    Article(kGerman, u"des", true, 3),
    Article(kItalian, u"un", false),
    Article(kItalian, u"il", true),
    Article(kSpanish, u"un", false),
    Article(kSpanish, u"el", true),

    // Korean particles, named by the form that follows a consonant.
    {u"이", kParticle, kAnywhere, kKorean, u"이"},
    {u"은", kParticle, kAnywhere, kKorean, u"은"},
    {u"을", kParticle, kAnywhere, kKorean, u"을"},
    {u"과", kParticle, kAnywhere, kKorean, u"과"},
    {u"으로", kParticle, kAnywhere, kKorean, u"으로"},
};

const TextTag* Find(const char16_t* name, uint32_t language, TextTag::Place place) {
    for (const TextTag& tag : kTags) {
        if (StrCmpIW(tag.name, name) == 0 && (tag.language == language || tag.language == kTextAnyLanguage) &&
            (tag.place == place || tag.place == kAnywhere))
            return &tag;
    }
    return nullptr;
}

}  // namespace

const TextTag* TextFindTag(std::u16string_view name, uint32_t language, TextTag::Place place) {
    std::u16string whole(name);
    const TextTag* tag = Find(whole.c_str(), language, place);
    return tag ? tag : Find(whole.c_str(), kEnglish, place);
}
