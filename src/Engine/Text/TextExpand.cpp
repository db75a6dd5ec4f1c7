#include "Engine/Text/TextExpand.h"

#include <algorithm>
#include <array>
#include <optional>

#include "Base/rtl/Str.h"
#include "Base/rtl/TokenTable.h"

namespace {

constexpr uint32_t kSlots = 10;       // slot 0 isn't used
constexpr uint32_t kPercentSign = 0;  // "%%", which isn't a slot
constexpr Token kSlotNames[] = {
    {u"%num1%", 1}, {u"%num2%", 2}, {u"%num3%", 3}, {u"%num4%", 4}, {u"%num5%", 5},
    {u"%num6%", 6}, {u"%str1%", 7}, {u"%str2%", 8}, {u"%str3%", 9}, {u"%%", kPercentSign},
};

// Limits the characters that are copied. Other players may send strings that repeat their parameters again and again.
constexpr size_t kMostWork = 1 << 18;

// Puts tags between and after the digits, so that each language can apply its own rules.
std::u16string FormatNumber(uint32_t number) {
    std::u16string text;
    char digits[12];
    size_t count = StrPrintfA(digits, sizeof digits, "%u", number);
    for (size_t i = 0; i < count; ++i) {
        if (i && (count - i) % 3 == 0) text += u"[sep]";
        text += char16_t(digits[i]);
    }
    return text += number == 1 ? u"[sing]" : u"[plur]";
}

class Expander {
public:
    Expander(CodedString coded, const TextGetTemplateFn& getTemplate) : m_scanner(coded), m_getTemplate(getTemplate) {}

    bool Run(std::u16string& text) {
        Expand(text, kOuterStrings);
        return !m_isRefused;
    }

private:
    enum Level { kOuterStrings, kStringsInParam };
    using Slots = std::array<std::optional<std::u16string>, kSlots>;

    // Expands up to the end of the current string.
    void Expand(std::u16string& to, Level level) {
        while (m_scanner.piece == CodedStringScanner::kLiteral || m_scanner.piece == CodedStringScanner::kReference) {
            if (m_scanner.piece == CodedStringScanner::kLiteral) {
                Add(to, m_scanner.PieceText());
                m_scanner.Next();
            } else {
                ExpandReference(to);
            }
            if (level == kOuterStrings) to += kTextClose;
        }
    }

    void ExpandReference(std::u16string& to) {
        std::u16string text = m_getTemplate(TextId(m_scanner.number), m_scanner.key);
        Slots slots;
        for (m_scanner.Next(); m_scanner.IsParam(); m_scanner.Next()) {
            uint32_t slot = m_scanner.kind;
            if (TextParamIsCoded(slot)) slot -= kCoded1 - kStr1;  // coded strings and plain texts share their slots
            std::u16string value;
            if (m_scanner.piece == CodedStringScanner::kNumber) {
                value = FormatNumber(uint32_t(m_scanner.number));
            } else if (m_scanner.piece == CodedStringScanner::kPlain) {
                value = m_scanner.PieceText();
            } else {
                m_scanner.Next();
                Expand(value, kStringsInParam);
            }
            // The first value for a slot counts. Players' numbers have no slot: TextReplaceParams should
            // have replaced them by names.
            if (slot < kSlots && !slots[slot]) slots[slot] = std::move(value);
        }
        if (std::ranges::any_of(text, [](char16_t c) { return c < kTextFirstChar; })) {
            TextLogWords("Invalid string:", text);
            m_isRefused = true;
            return;
        }
        Substitute(to, text.c_str(), slots);
    }

    void Substitute(std::u16string& to, const char16_t* text, const Slots& slots) {
        while (const char16_t* mark = StrFindCharW(text, u'%')) {
            Add(to, {text, size_t(mark - text)});
            text = mark;
            uint32_t slot = TokenTableMatch(kSlotNames, text);  // moves `text` past the slot's name
            if (slot == kPercentSign) {
                Add(to, u"%");
            } else if (slot != kNoToken) {
                if (slots[slot]) Add(to, *slots[slot]);
            } else {
                // Leave out a slot that doesn't exist.
                const char16_t* end = StrFindCharW(mark + 1, u'%');
                if (!end) return;
                text = end + 1;
            }
        }
        Add(to, text);
    }

    void Add(std::u16string& to, std::u16string_view text) {
        m_work += text.size() + 1;  // an empty text takes time, too
        if (m_work > kMostWork) m_isRefused = true;
        if (!m_isRefused) to += text;
    }

    CodedStringScanner m_scanner;
    const TextGetTemplateFn& m_getTemplate;
    size_t m_work = 0;
    bool m_isRefused = false;
};

}  // namespace

bool TextExpandIfValid(CodedString coded, const TextGetTemplateFn& getTemplate, std::u16string& text) {
    return Expander(coded, getTemplate).Run(text);
}
