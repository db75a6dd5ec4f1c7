#include "Engine/Controls/CtlMarkupTag.h"

#include <optional>
#include <string>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/TokenTable.h"
#include "Engine/Frame/FrText.h"

namespace {

using Params = CtlMarkupParams;
using Tag = CtlMarkupTag;

constexpr uint32_t kClosing = 0x80000000;
constexpr Token kTags[] = {
    // The first match counts, so <brx comes before <br, and <br before <b.
    {u"<brx", Tag::kBreakAndHalf},
    {u"<br", Tag::kBreak},
    {u"<img", Tag::kImage},
    {u"<p", Tag::kParagraph},
    {u"<quote", Tag::kQuote},
    {u"<a", Tag::kLink},
    {u"</a", Tag::kLink | kClosing},
    {u"<b", Tag::kBold},
    {u"</b", Tag::kBold | kClosing},
    {u"<c", Tag::kColor},
    {u"</c", Tag::kColor | kClosing},
    {u"<font", Tag::kFont},
    {u"</font", Tag::kFont | kClosing},
    {u"<indent", Tag::kIndent},
    {u"</indent", Tag::kIndent | kClosing},
    {u"<li", Tag::kListItem},
    {u"</li", Tag::kListItem | kClosing},
    {u"<u", Tag::kUnderline},
    {u"</u", Tag::kUnderline | kClosing},
    {u"<s", Tag::kStrike},
    {u"</s", Tag::kStrike | kClosing},
};
constexpr Token kParams[] = {
    {u"halign=", Params::kAlign},
    {u"artSize=", Params::kArtSize},
    {u"consumeV=", Params::kConsumesHeight},
    {u"fileId=", Params::kFileId},
    {u"color=", Params::kColor},
    {u"size=", Params::kSize},
    {u"hoverColor=", Params::kHoverColor},
    {u"textFlow=", Params::kTextFlow},
    {u"viewPos=", Params::kViewPlace},
    {u"viewSize=", Params::kViewSize},
    {u"=", Params::kValue},
};
constexpr Token kAlignments[] = {{u"center", kCtlMarkupCenter}, {u"left", kCtlMarkupLeft}, {u"right", kCtlMarkupRight}};
constexpr Token kColors[] = {
    {u"CinName", 0xFFFFD373},       {u"ItemBonus", 0xFFA0F5F8},    {u"ItemCommon", 0xFFFFFFFF},
    {u"ItemAssign", 0xFF6CC16D},    {u"ItemEnhance", 0xFFA0F5F8},  {u"ItemCustom", 0xFFA0A0A0},
    {u"ItemUncommon", 0xFFB38AEC},  {u"ItemRestrict", 0xFFF67D4D}, {u"ItemRare", 0xFFFFD24F},
    {u"ItemSell", 0xFFFFFF00},      {u"ItemUnique", 0xFF00FF00},   {u"Label", 0xFFFFEAB8},
    {u"ItemUniquePvp", 0xFFED1C24}, {u"Quest", 0xFF00FF00},        {u"ItemDull", 0xFFA0A0A0},
    {u"SkillDull", 0xFFA0A0A0},     {u"ItemBasic", 0xFFFFFFFF},    {u"Warning", 0xFFED0002},
};

bool IsTagEnd(char16_t c) { return !c || c == u'>'; }
void SkipBlanks(const char16_t*& text) {
    while (CharIsWhitespace(*text)) ++text;
}
std::u16string ReadWord(const char16_t*& text) {
    const char16_t* start = text;
    while (!IsTagEnd(*text) && !CharIsWhitespace(*text)) ++text;
    return {start, text};
}

char16_t ToLowerAscii(char16_t letter) { return letter | 0x20; }  // only for comparisons with letters

using Number = std::optional<uint32_t>;

Number HexDigit(char16_t c) {
    if (CharIsDigit(c)) return c - u'0';
    const char16_t lower = ToLowerAscii(c);
    if (lower >= u'a' && lower <= u'f') return lower - u'a' + 10;
    return {};
}

// Reads up to `most` hexadecimal digits, and sets `count` to the number of digits that it has read.
uint32_t ReadHex(const char16_t*& text, uint32_t most, uint32_t& count) {
    uint32_t value = 0;
    for (count = 0; count < most; ++count) {
        Number digit = HexDigit(*text);
        if (!digit) break;
        value = value << 4 | *digit;
        ++text;
    }
    return value;
}

Number ReadNamed(TokenTable names, const std::u16string& name) {
    for (const auto& [text, value] : names)  // TokenTableFind couldn't tell white from a missing name
        if (StrCmpIW(text, name.c_str()) == 0) return value;
    return {};
}

enum class NumberKind {
    kPlain,
    kColor,       // hexadecimal numbers without an alpha become opaque
    kCoordinate,  // a comma may follow
};
Number ReadNumber(const char16_t*& text, NumberKind kind) {
    constexpr uint32_t kOpaque = 0xFF000000, kColorDigits = 6;
    const char16_t* const start = text;
    uint32_t count;
    if (*text == u'#') {
        const uint32_t color = ReadHex(++text, kColorDigits, count);
        if (count == kColorDigits) return color | kOpaque;
        CtlMarkupLog(
            u"CtlTextMl::ConvertParamUnsigned() ERROR: A non-hex character was found in some text that should be a "
            u"set of six hex digits. Both upper and lower case letters are accepted. Example of a correct number: "
            u"\"#32F00d\". Context: \"%s\".",
            start);
        return {};
    }
    if (*text == u'@') return ReadNamed(kColors, ReadWord(++text));
    if (*text == u'$') {
        const int32_t font = FrameTextStyleFind(ReadWord(++text).c_str());
        return font < 0 ? Number() : uint32_t(font);
    }
    if (*text == u'0' && ToLowerAscii(text[1]) == u'x') {
        text += 2;
        const uint32_t value = ReadHex(text, 8, count);
        return kind == NumberKind::kColor && count <= kColorDigits ? value | kOpaque : value;
    }
    if (!CharIsDigit(*text)) return {};
    uint32_t value = 0;
    for (; CharIsDigit(*text); ++text) value = value * 10 + *text - u'0';
    if (kind != NumberKind::kCoordinate && (*text == u',' || *text == u'.'))
        CtlMarkupLog(
            u"CtlTextMl::ConvertParamUnsigned() WARNING: An unexpected digit separator was found inside of text for an "
            u"unsigned integer. If this is because of a numerical substitution being made during text decoding, please "
            u"use \"[nosep]\" to remove these digit serperators. Context: \"%s\".",
            start);
    return value;
}

std::optional<Vec2> ReadPair(const char16_t*& text) {
    constexpr uint32_t kCount = 2;
    const char16_t* const start = text;
    if (*text != u'(') {
        CtlMarkupLog(
            u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: Coordinates must begin with a left parenthesis. Example: "
            u"\"(200, 100)\" Context: \"%s\".",
            start);
        return {};
    }
    float values[kCount] = {};
    for (uint32_t i = 0;; ++i) {
        if (i == 0 || *text == u',') ++text;  // skips the parenthesis or the comma
        SkipBlanks(text);
        if (IsTagEnd(*text) || *text == u')') {
            CtlMarkupLog(
                u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: %u dimensions were expected, but only %u "
                u"dimension(s) could be parsed out. Context: \"%s\".",
                kCount, i, start);
            return {};
        }
        const Number value = ReadNumber(text, NumberKind::kCoordinate);
        if (!value) return {};
        values[i] = float(*value);
        SkipBlanks(text);
        if (i + 1 == kCount) break;
        if (*text != u',' && *text != u')' && !IsTagEnd(*text)) {
            CtlMarkupLog(
                u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: A dimension delimeter was expected, but could not be "
                u"found. Context: \"%s\".",
                text);
            return {};
        }
    }
    if (*text == u')')
        ++text;
    else if (!IsTagEnd(*text)) {  // at the end of the tag, the parenthesis can be left out
        CtlMarkupLog(
            u"CtlTextMl::ConvertParamCoordinateFloat() ERROR: %u dimensions were expected, but the coordinate's end "
            u"was not found after %u dimensions were parsed out. Context: \"%s\".",
            kCount, kCount, start);
        return {};
    }
    return Vec2{values[0], values[1]};
}

// Returns false if the value is invalid; `error` says what is wrong.
bool ReadValue(const char16_t*& text, Params& params, uint32_t code, const char16_t*& error) {
    Number number;
    switch (code) {
        case Params::kArtSize:
        case Params::kSize:
        case Params::kViewPlace:
        case Params::kViewSize: {
            error = u"CtlTextMl::ConvertParamSeries() ERROR: Invalid coordinate format detected. Context: \"%s\".";
            const std::optional<Vec2> pair = ReadPair(text);
            if (pair) params.pairs[code] = *pair;
            return pair.has_value();
        }
        case Params::kAlign:
            error = u"CtlTextMl::ConvertParamSeries() ERROR: Unknown alignment name detected. Context: \"%s\".";
            number = ReadNamed(kAlignments, ReadWord(text));
            break;
        case Params::kColor:
        case Params::kHoverColor:
            error = u"CtlTextMl::ConvertParamSeries() ERROR: Invalid color detected. Context: \"%s\".";
            number = ReadNumber(text, NumberKind::kColor);
            break;
        default:
            error = u"CtlTextMl::ConvertParamSeries() ERROR: Invalid unsigned integer detected. Context: \"%s\".";
            number = ReadNumber(text, NumberKind::kPlain);
    }
    if (number) params.numbers[code] = *number;
    return number.has_value();
}

Params ReadParams(const char16_t*& text) {
    Params params;
    const char16_t* const series = text;
    for (SkipBlanks(text); !IsTagEnd(*text); SkipBlanks(text)) {
        const char16_t* const start = text;
        const uint32_t code = TokenTableMatch(kParams, text);
        const char16_t* error =
            u"CtlTextMl::ConvertParamSeries() ERROR: Invalid parameter name detected. Context: \"%s\".";
        if (code != kNoToken && params.Has(Params::Code(code))) {
            CtlMarkupLog(
                u"CtlTextMl::ConvertParamSeries() WARNING: Redundant tag parameter found and ignored. Full Context: "
                u"\"%s\".",
                series);
            continue;  // the value is then logged, too, as an invalid name
        }
        if (code != kNoToken && ReadValue(text, params, code, error)) {
            params.mask |= 1u << code;
            continue;
        }
        CtlMarkupLog(error, start);
        ReadWord(text);  // skips the rest of the parameter
    }
    return params;
}

}  // namespace

CtlMarkupTag CtlMarkupReadTag(const char16_t*& text) {
    const char16_t* const start = text;
    const uint32_t id = TokenTableMatch(kTags, text);
    Tag tag = {Tag::kInvalid, false, {}};
    if (id != kNoToken) {
        tag = {Tag::Code(id & ~kClosing), (id & kClosing) != 0, ReadParams(text)};
    } else {
        CtlMarkupLog(u"CtlTextMl::Markup() ERROR: Invalid tag name detected. Context: \"%s\".", start);
        while (!IsTagEnd(*text)) ++text;
    }
    if (*text) ++text;
    return tag;
}
