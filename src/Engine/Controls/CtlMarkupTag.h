// The tags of marked-up text and their parameters.
#pragma once

#include "Base/rtl/Log.h"
#include "Engine/Frame/FrTypes.h"

struct CtlMarkupParams {
    enum Code : uint32_t {
        kAlign,
        kArtSize,
        kConsumesHeight,
        kFileId,
        kColor,
        kSize,
        kHoverColor,
        kTextFlow,
        kViewPlace,
        kViewSize,
        kValue,  // the value behind the tag's name, such as 7 in "<a=7>"
    };
    bool Has(Code code) const { return mask >> code & 1; }
    uint32_t Get(Code code, uint32_t fallback) const { return Has(code) ? numbers[code] : fallback; }
    Vec2 Get(Code code, Vec2 fallback) const { return Has(code) ? pairs[code] : fallback; }

    uint32_t mask = 0;  // a bit for each parameter that is present
    uint32_t numbers[kValue + 1] = {};
    Vec2 pairs[kValue + 1] = {};
};
enum CtlMarkupAlign : uint32_t { kCtlMarkupCenter = 1, kCtlMarkupLeft, kCtlMarkupRight };

struct CtlMarkupTag {
    enum Code : uint32_t {
        kBreak,
        kBreakAndHalf,
        kImage,
        kParagraph,
        kQuote,
        kLink,  // this tag and all tags below it apply until they are closed
        kBold,
        kColor,
        kFont,
        kIndent,
        kListItem,
        kUnderline,
        kStrike,
        kInvalid,
    };
    Code code;
    bool isClosing;
    CtlMarkupParams params;
};
CtlMarkupTag CtlMarkupReadTag(const char16_t*& text);  // moves `text` from the tag's "<" to after its ">"

// Logs a message about a faulty tag. The last argument is the markup from this tag on. The message ends with the tag.
template <class... Args>
void CtlMarkupLog(const char16_t* format, const Args&... args) {
    char16_t message[1024];
    StrPrintfW(message, std::size(message), format, args...);
    if (const char16_t* end = StrFindCharW(message, u'>')) message[end - message + 1] = 0;
    LogPrintfW(kLogProblem, u"%s", message);
}
