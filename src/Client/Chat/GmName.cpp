#include "Client/Chat/GmName.h"

#include <algorithm>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/EdAssert.h"

namespace {

using enum GmNameScript;

// Classes of characters, as bits.
enum : uint32_t {
    kOther = 0x001,
    kSpace = 0x002,
    kLower = 0x004,
    kUpper = 0x008,
    kDigit = 0x010,
    kHangul = 0x020,
    kIdeograph = 0x040,
    kKana = 0x080,
    kMiddleDot = 0x100,
    kLongVowel = 0x200,

    kAny = 0x3FF,
    // The class that is assumed before the first letter of a tag. Before the first letter of a name, it is kSpace.
    kTagStart = kOther,
    kWide = kIdeograph | kKana | kMiddleDot | kLongVowel,
};

struct Script {
    uint32_t own;        // the classes of the script's own letters
    uint8_t ideographs;  // which kinds of ideographs belong to the script
    uint32_t faults;
    uint32_t minimum, characterMaximum, guildMaximum;
};
constexpr uint32_t kCommonFaults = kGmNameTooLong | kGmNameTooShort | kGmNameWrongCharacter;
constexpr uint32_t kLettersOnlyFaults = kCommonFaults | kGmNameHasDigits | kGmNameHasSpaces;
// In the order of GmNameScript. The three numbers are the lengths.
constexpr Script kScripts[kGmNameScripts] = {
    {kIdeograph, kCjkSimplified, kLettersOnlyFaults | kGmNameLacksScript, 4, 16, 16},
    {kIdeograph, kCjkTraditional, kLettersOnlyFaults | kGmNameLacksScript, 3, 16, 16},
    {0, 0, kCommonFaults | kGmNameOneWord | kGmNameHasDigits, 3, 19, 31},
    {kIdeograph | kKana, kCjkJapaneseCommon, kLettersOnlyFaults | kGmNameLacksScript, 4, 16, 16},
    {kHangul, 0, kCommonFaults | kGmNameLacksScript, 3, 19, 31},
};

uint32_t ClassOf(char16_t c, const Script& script) {
    auto isIn = [c](char16_t first, char16_t last) { return c >= first && c <= last; };
    if (c == ' ') return kSpace;
    if (isIn('a', 'z')) return kLower;
    if (isIn('A', 'Z')) return kUpper;
    if (isIn('0', '9')) return kDigit;
    if (CjkIdeographFlags(c) & script.ideographs) return kIdeograph;
    if (script.own & kHangul && isIn(0xAC00, 0xD7A3)) return kHangul;
    if (script.own & kKana) {
        if (c == u'・') return kMiddleDot;
        if (c == u'ー') return kLongVowel;
        if (isIn(0x3041, 0x3094) || isIn(0x30A1, 0x30FA)) return kKana;
    }
    return kOther;
}

// Returns the classes that are allowed before a character of class `itsClass`.
uint32_t Predecessors(uint32_t itsClass, const Script& script, uint32_t forbidden, bool isTag) {
    const uint32_t letters = kLower | kUpper | script.own;
    const bool hasDigits = script.own & kHangul;  // only Korean names may have digits
    switch (itsClass) {
        case kUpper: return kTagStart | kSpace | (isTag ? letters : 0);
        case kLower: return kTagStart | letters | (hasDigits ? uint32_t(kDigit) : 0);
        case kSpace: return forbidden & kGmNameHasSpaces ? 0 : kAny & ~kSpace;
        case kDigit: return hasDigits ? uint32_t(kAny) : 0;
        case kMiddleDot: return letters | kDigit;
        case kLongVowel: return script.own;
        case kOther: return 0;
        default: return kAny;
    }
}

bool IsWhiteSpace(char16_t c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// Returns the region's own script, followed by Latin.
std::span<const GmNameScript> ScriptsOf(uint32_t region) {
    static constexpr GmNameScript kRegions[][2] = {
        {kLatin, kLatin},
        {kKorean, kLatin},
        {kLatin, kLatin},
        {kTraditionalChinese, kLatin},
        {kJapanese, kLatin},
        {kSimplifiedChinese, kLatin},
        {kSimplifiedChinese, kLatin},
    };
    const uint32_t row = region < std::size(kRegions) ? region : 0;
    return kRegions[row];
}

}  // namespace

bool GmNameCollapseSpace(std::u16string& text) {
    std::u16string collapsed;
    size_t characters = 0;
    bool startsWord = true;
    for (char16_t c : text) {
        if (!IsWhiteSpace(c)) {
            if (startsWord && characters > 0) collapsed += u' ';
            collapsed += startsWord ? CharToUpper(c) : CharToLower(c);
            ++characters;
        }
        startsWord = IsWhiteSpace(c);
    }
    text = std::move(collapsed);
    return characters >= 2;
}

std::span<const GmNameScript> GmNameGetRegionScripts(uint32_t region) {
    std::span scripts = ScriptsOf(region);
    return scripts[0] == kLatin ? scripts.first(1) : scripts;
}

std::span<const GmNameScript> GmNameGetRegionTagScripts(uint32_t region) { return ScriptsOf(region).first(1); }

GmNameRules GmNameGetRules(GmNameKind kind, GmNameScript script) {
    if (uint32_t(script) >= kGmNameScripts) return {};
    if (kind == GmNameKind::kTag) return {kLettersOnlyFaults, 2, 4};
    const Script& row = kScripts[uint32_t(script)];
    return {row.faults, row.minimum, kind == GmNameKind::kGuild ? row.guildMaximum : row.characterMaximum};
}

GmNameVerdict GmNameCheck(GmNameKind kind, GmNameScript scriptId, std::u16string_view text, size_t size) {
    EdCheck(uint32_t(scriptId) < kGmNameScripts && size > 0);
    const Script& script = kScripts[uint32_t(scriptId)];
    const GmNameRules rules = GmNameGetRules(kind, scriptId);
    const bool isTag = kind == GmNameKind::kTag;
    if (text.empty()) {
        // Windows only show the faults that are in the rules for this kind of name.
        const uint32_t lack = scriptId == kLatin ? kGmNameOneWord : kGmNameLacksScript;
        return {{}, kGmNameTooShort | lack, rules.maximum};
    }

    GmNameVerdict verdict = {std::u16string(text.substr(0, size - 1)), text.size() >= size ? kGmNameTooLong : 0u};
    uint32_t previous = isTag ? kTagStart : kSpace, seen = 0, width = 0;
    for (char16_t& c : verdict.marked) {
        const uint32_t itsClass = ClassOf(c, script);
        const bool isLast = &c == &verdict.marked.back();
        const bool endsBadly = isLast && itsClass & (kSpace | kMiddleDot);
        width += itsClass & kWide ? 2 : 1;

        uint32_t faults = width > rules.maximum ? kGmNameTooLong : 0u;
        if (endsBadly || !(previous & Predecessors(itsClass, script, rules.faults, isTag)))
            faults |= kGmNameWrongCharacter;
        if (itsClass == kDigit) faults |= rules.faults & kGmNameHasDigits;
        if (itsClass == kSpace) faults |= rules.faults & kGmNameHasSpaces;
        if (faults) c = u'#';
        verdict.faults |= faults;
        seen |= itsClass;
        previous = itsClass;
    }
    // The minimum for tags counts characters, but the maximum above counts wide ones twice.
    const size_t length = isTag ? verdict.marked.size() : width;
    if (length < rules.minimum) verdict.faults |= kGmNameTooShort;
    if (!(seen & script.own)) verdict.faults |= rules.faults & kGmNameLacksScript;
    if (!(seen & kSpace)) verdict.faults |= rules.faults & kGmNameOneWord;
    verdict.remaining = rules.maximum - std::min(width, rules.maximum);
    return verdict;
}

GmChatTextVerdict GmChatTextCheck(std::u16string_view text, size_t size, uint32_t region, bool allowsAll) {
    struct Repertoire {
        uint32_t blocks;  // one bit for each UnicodeBlockIndex
        uint8_t ideographs;
    };
    // The western blocks are Latin, Greek, Cyrillic and common signs. The others include ideographs, full-width signs
    // and the letters of the region.
    constexpr Repertoire kWestern = {0x1E, 0}, kMainland = {0x16856, kCjkSimplified | kCjkNotSimplified};
    constexpr Repertoire kAll = {0xFFFFFFFF, 0xFF};
    constexpr Repertoire kRegions[] = {
        kWestern,
        {0x17C76, kCjkKorean},
        kWestern,
        {0x16A76, kCjkTraditional},
        {0x1E9FE, kCjkJapaneseCommon | kCjkJapaneseRare},
        kMainland,
        kMainland,
        kAll,
    };
    constexpr int kControlBlock = 0, kIdeographBlock = 11;
    EdCheck(size > 0);
    const uint32_t row = region < std::size(kRegions) ? region : 0;
    const Repertoire allowed = allowsAll ? kAll : kRegions[row];
    auto isAllowed = [&](char16_t c, int block) {
        if (block == kIdeographBlock) return (CjkIdeographFlags(c) & allowed.ideographs) != 0;
        return (allowed.blocks >> block & 1) != 0;
    };

    GmChatTextVerdict verdict = {std::u16string(text.substr(0, size - 1)), text.size() >= size ? kGmChatTextCut : 0u};
    for (char16_t& c : verdict.marked) {
        const int block = UnicodeBlockIndex(c);
        if (block <= kControlBlock)  // or -1, for a character outside all blocks
            verdict.faults |= kGmChatTextUnknownScript;
        else if (!isAllowed(c, block))
            verdict.faults |= kGmChatTextForeignScript;
        else
            continue;
        c = u'#';
    }
    return verdict;
}
