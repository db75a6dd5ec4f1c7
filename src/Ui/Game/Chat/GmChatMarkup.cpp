#include "Ui/Game/Chat/GmChatMarkup.h"

#include "Client/Chat/CtFilter.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Ui/Game/Common/GmChat.h"

namespace {

using View = std::u16string_view;
constexpr View kQuoteAllTag = u"<quote>", kQuoteLengthTag = u"<quote=", kParagraphTag = u"<p>";

View Take(View& text, size_t count) {
    const View taken = text.substr(0, count);
    text.remove_prefix(taken.size());
    return taken;
}

// Filters only the visible text, never the tags. Otherwise, if a player censors the word "quote", other people's markup
// would take effect.
class Writer {
public:
    Writer(uint32_t channel, const GmChatLinkLabels& labels, uint32_t level)
        : m_channel(channel), m_labels(labels), m_level(level) {}

    // Writes the game's own markup, up to "<quote>". Returns false if the line has no such tag.
    bool WriteHead(View& line) {
        for (;;) {
            m_out.text += Filter(Take(line, line.find(u'<')));
            const size_t end = line.find(u'>');
            if (end == View::npos) return false;
            const View tag = Take(line, end + 1);
            if (tag == kQuoteAllTag) return true;
            if (tag.starts_with(kQuoteLengthTag)) {
                const size_t length = StrToUIntW(tag.data() + kQuoteLengthTag.size(), nullptr, 10);
                Quote(Take(line, length));
            } else {
                m_out.text += tag;
            }
        }
    }
    void WriteWords(View words) {
        if (m_channel == kChatTeam) WriteParagraphs(words);  // for townsfolk, whose lines also use this channel
        const bool isPublic = m_channel == kChatNearby || m_channel == kChatTrade;
        if (!isPublic) WriteTemplates(words);
        Quote(words);
    }
    GmChatMarkup Finish() { return m_isSuppressed ? GmChatMarkup() : std::move(m_out); }

private:
    // Writes the words up to the last paragraph tag, without the tags. Stops at any other tag.
    void WriteParagraphs(View& words) {
        for (;;) {
            const size_t tag = words.find(u'<');
            if (tag == View::npos || !words.substr(tag).starts_with(kParagraphTag)) return;
            Quote(Take(words, tag));
            words.remove_prefix(kParagraphTag.size());
        }
    }
    void WriteTemplates(View& words) {
        for (size_t from = 0;;) {
            // If one of the signs is missing, the search for the next one fails, too. An empty name or code also ends
            // the search for templates.
            const size_t open = words.find(u'[', from), middle = words.find(u';', open),
                         close = words.find(u']', middle);
            if (close == View::npos || middle == open + 1 || close == middle + 1) return;
            const View name = words.substr(open + 1, middle - open - 1),
                       code = words.substr(middle + 1, close - middle - 1);
            const TemplateKind kind = AcctCliTemplateCheckCode(code);
            from = close + 1;
            if (kind == TemplateKind::kNone) continue;
            Quote(words.substr(0, open));
            WriteLink({kind, Filter(name), std::u16string(code)});
            words.remove_prefix(from);
            from = 0;
        }
    }
    void WriteLink(GmChatTemplateLink link) {
        const uint32_t id = kGmChatFirstTemplateLink + uint32_t(m_out.links.size());
        const std::u16string bracketTag = CtlFormatShort(u"<a=%u color=@Quest>", id);
        m_out.text += bracketTag + u'[' + m_labels[uint32_t(link.kind)] + u"</a>";
        m_out.text +=
            CtlFormatShort(u"<a=%u color=%u>", id, GmChatChannelColor(m_channel)) + CtlTextMlQuote(link.name) + u"</a>";
        m_out.text += bracketTag + u"]</a>";
        m_out.links.push_back(std::move(link));
    }
    void Quote(View words) {
        if (!words.empty()) m_out.text += CtlTextMlQuote(Filter(words));
    }
    std::u16string Filter(View words) {
        std::u16string text(words);
        CtFilterText(text, m_level);
        m_isSuppressed |= text.empty() && !words.empty();
        return text;
    }

    uint32_t m_channel;
    const GmChatLinkLabels& m_labels;
    uint32_t m_level;
    GmChatMarkup m_out;
    bool m_isSuppressed = false;
};

}  // namespace

GmChatMarkup GmChatMarkUp(View line, uint32_t channel, const GmChatLinkLabels& labels, uint32_t filterLevel) {
    Writer writer(channel, labels, filterLevel);
    View words = line;
    if (!writer.WriteHead(words)) return {std::u16string(line), {}};
    writer.WriteWords(words);
    return writer.Finish();
}
