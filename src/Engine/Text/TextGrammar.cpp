// The rules for articles and particles in each language.

#include "Base/rtl/Str.h"
#include "Engine/Text/TextTag.h"

namespace {

using Text = std::u16string_view;

struct Forms {  // the forms of an article, by gender
    Text neuter, masculine, feminine;
    Text Of(TextTag::Gender gender) const {
        return gender == TextTag::kMasculine ? masculine : gender == TextTag::kFeminine ? feminine : neuter;
    }
};

bool Has(Text letters, char16_t c) { return letters.find(c) != letters.npos; }

char16_t Letter(Text word, size_t index) {
    if (index >= word.size()) return 0;
    constexpr char16_t kCapitalOe = u'Œ', kOe = u'œ';
    return word[index] == kCapitalOe ? kOe : CharToLowerLatin1(word[index]);
}

Text English(const TextTag& article, const TextNoun& noun) {
    if (noun.isDefinite) return u"";
    if (article.isDefinite) return u"the";
    if (noun.word.empty()) return u"a(n)";
    return Has(u"aeiou8", Letter(noun.word, 0)) ? u"an" : u"a";  // "an 8-slot bag"
}

Text French(bool isDefinite, const TextNoun& noun) {
    if (noun.isPlural) return isDefinite ? u"les" : u"des";
    if (!isDefinite) return Forms{u"un(e)", u"un", u"une"}.Of(noun.gender);
    if (!noun.word.empty() && Has(u"aeiouyàâäéèêëîïôöùûüÿœæ", Letter(noun.word, 0))) return u"l'";
    return Forms{u"le(la)", u"le", u"la"}.Of(noun.gender);
}

Text German(bool isDefinite, uint8_t germanCase, const TextNoun& noun) {
    // All tables are indexed by the case.
    static constexpr Forms kIndefinite[] = {{u"ein", u"ein", u"eine"},
                                            {u"ein", u"einen", u"eine"},
                                            {u"einem", u"einem", u"einer"},
                                            {u"eines", u"eines", u"einer"}};
    static constexpr Forms kDefinite[] = {
        {u"das", u"der", u"die"}, {u"das", u"den", u"die"}, {u"dem", u"dem", u"der"}, {u"des", u"des", u"der"}};
    static constexpr Text kPlural[] = {u"die", u"die", u"den", u"der"};
    if (noun.isPlural) return isDefinite ? kPlural[germanCase] : u"";
    return (isDefinite ? kDefinite : kIndefinite)[germanCase].Of(noun.gender);
}

// The beginning of a word decides between un and uno, and between il and lo.
enum ItalianSound { kPlain, kVowel, kImpure };

ItalianSound SoundOf(Text word) {
    constexpr Text kVowels = u"aeiouàèìòùäëïöü";
    char16_t first = Letter(word, 0), second = Letter(word, 1);
    bool isBeforeVowel = Has(kVowels, second);
    if (Has(u"iìï", first)) return isBeforeVowel ? kImpure : kVowel;
    if (Has(kVowels, first) || first == u'h' || first == u'y') return kVowel;
    bool isImpure = first == u'x' || first == u'z' || (first == u'g' && second == u'n') ||
                    (first == u'p' && Has(u"ns", second)) || (first == u's' && second && !isBeforeVowel);
    return isImpure ? kImpure : kPlain;
}

Text Italian(bool isDefinite, const TextNoun& noun) {
    // Both tables are indexed by ItalianSound.
    static constexpr Forms kIndefinite[] = {{u"un", u"un", u"una"}, {u"un", u"un", u"un'"}, {u"uno", u"uno", u"una"}};
    static constexpr Forms kDefinite[] = {{u"il", u"il", u"la"}, {u"l'", u"l'", u"l'"}, {u"lo", u"lo", u"la"}};
    if (noun.word.empty()) return u"";
    ItalianSound sound = SoundOf(noun.word);
    if (!noun.isPlural) return (isDefinite ? kDefinite : kIndefinite)[sound].Of(noun.gender);
    if (noun.gender == TextTag::kFeminine) return isDefinite ? u"le" : u"delle";
    if (sound == kPlain) return isDefinite ? u"i" : u"dei";
    return isDefinite ? u"gli" : u"degli";
}

Text Spanish(bool isDefinite, const TextNoun& noun) {
    if (!noun.isPlural) return (isDefinite ? Forms{u"el", u"el", u"la"} : Forms{u"un", u"un", u"una"}).Of(noun.gender);
    return (isDefinite ? Forms{u"los", u"los", u"las"} : Forms{u"unos", u"unos", u"unas"}).Of(noun.gender);
}

}  // namespace

TextNoun TextFindNoun(std::span<const TextRun> runs, uint32_t language) {
    TextNoun noun;
    for (const TextRun& run : runs)
        if (run.type == TextRun::kWord) {
            noun.word = run.text;
            break;
        }

    // If several tags say whether the noun is singular or plural, the first one counts in French and German, and the
    // last one in Italian and Spanish.
    bool firstTagCounts = language == kFrench || language == kGerman;
    bool hasCount = false, isAfterWord = false, hasGender = false;
    for (const TextRun& run : runs) {
        if (run.type == TextRun::kWord && run.text[0] > u'9') isAfterWord = true;  // digits aren't words here
        if (!run.tag) continue;
        const TextTag& tag = *run.tag;
        if (tag.role == TextTag::kEnd || tag.role == TextTag::kArticle) break;
        if (tag.role == TextTag::kDefinite) noun.isDefinite = true;
        if (tag.role == TextTag::kBare) noun.isBare = true;
        if (tag.role == TextTag::kNoun && tag.gender != TextTag::kNoGender && !hasGender) {
            noun.gender = tag.gender;
            hasGender = true;
        }
        // A number other than 1 only makes the noun plural if it comes before the noun.
        bool isPluralNumber = tag.role == TextTag::kNumber && tag.count == TextTag::kPlural;
        if (tag.count == TextTag::kNoCount || (isPluralNumber && isAfterWord)) continue;
        if (!hasCount || !firstTagCounts) noun.isPlural = tag.count == TextTag::kPlural;
        hasCount = true;
    }
    return noun;
}

Text TextChooseArticle(const TextTag& article, const TextNoun& noun) {
    if (noun.isBare) return u"";
    bool isDefinite = article.isDefinite || noun.isDefinite;
    switch (article.language) {
        case kFrench: return French(isDefinite, noun);
        case kGerman: return German(isDefinite, article.germanCase, noun);
        case kItalian: return Italian(isDefinite, noun);
        case kSpanish: return Spanish(isDefinite, noun);
        default: return English(article, noun);
    }
}

Text TextChooseParticle(const TextTag& particle, char16_t last) {
    struct Row {
        Text afterConsonant, afterVowel, afterOther;
    };
    static constexpr Row kRows[] = {{u"이", u"가", u"이(가)"},
                                    {u"은", u"는", u"은(는)"},
                                    {u"을", u"를", u"을(를)"},
                                    {u"과", u"와", u"과(와)"},
                                    {u"으로", u"로", u"(으)로"}};
    constexpr char16_t kFirstSyllable = 0xAC00, kLastSyllable = 0xD7A3;
    constexpr uint32_t kFinals = 28, kFinalL = 8;

    const Row* row = kRows;
    while (row->afterConsonant != particle.text) ++row;
    bool isTowards = row->afterVowel == u"로";  // this particle has the same form after an L as after a vowel
    bool endsInVowel;
    if (last >= kFirstSyllable && last <= kLastSyllable) {
        uint32_t final = (last - kFirstSyllable) % kFinals;
        endsInVowel = final == 0 || (isTowards && final == kFinalL);
    } else if (last >= u'0' && last <= u'9') {
        // Read aloud in Korean, 2, 4, 5 and 9 end in a vowel, and 1, 7 and 8 in an L.
        endsInVowel = Has(isTowards ? u"2459178" : u"2459", last);
    } else {
        return row->afterOther;
    }
    return endsInVowel ? row->afterVowel : row->afterConsonant;
}
