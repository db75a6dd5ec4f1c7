#include "sample/servers/Common/Quotes.h"

#include <algorithm>
#include <filesystem>
#include <stdexcept>

#include "Base/rtl/CharClass.h"
#include "Engine/Archive/File.h"

namespace {

// Returns whether a quotation is open at the end of the line. Marks count only in values, not in names and comments.
bool HasOpenQuotation(std::u16string_view line) {
    bool isInValue = false, isQuoted = false, isAfterBlank = true;
    for (const char16_t c : line) {
        const bool isComment = c == u';' && isAfterBlank && !isQuoted;
        if (isComment) return false;
        if (c == u'=') isInValue = true;
        if (c == u'"' && isInValue) isQuoted = !isQuoted;
        isAfterBlank = CharIsWhitespace(c);
    }
    return isQuoted;
}

std::u16string ReadText(const std::u16string& path) {
    const HFile file = path.empty() ? nullptr : FileOpen(path.c_str(), kFileRead | kFileReadOnly);
    if (!file) return {};
    uint32_t length;
    const char16_t* text = FileGetText(file, length);
    std::u16string copy(text, length);
    FileReleaseData(file, text);
    HandleClose(file);
    return copy;
}

}  // namespace

void CheckQuotes(const std::u16string& path) {
    const std::u16string text = ReadText(path);
    uint32_t number = 1;
    for (size_t start = 0, end; start < text.size(); start = end + 1, ++number) {
        end = std::min(text.find(u'\n', start), text.size());
        if (HasOpenQuotation({&text[start], end - start}))
            throw std::runtime_error(std::filesystem::path(path).string() + ": line " + std::to_string(number) +
                                     ": a quotation mark has no partner in this line");
    }
}
