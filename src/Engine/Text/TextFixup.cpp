#include "Engine/Text/TextFixup.h"

#include "Base/rtl/Log.h"
#include "Engine/Text/TextScan.h"
#include "Engine/Text/TextTag.h"

namespace {

class Fixup {
public:
    Fixup(std::u16string& out, const std::u16string& text, uint32_t language, uint32_t gender)
        : m_out(out), m_text(text), m_language(language), m_isFemale(gender == 1) {}

    void Apply() {
        m_out.clear();
        Split();
        FindTags();
        for (size_t i = 0; i < m_runs.size(); ++i)
            if (m_runs[i].tag)
                WriteTag(i);
            else
                Write(m_runs[i]);
    }

private:
    // Finds the bracket that closes the one at `from`. `ends` begins with this closing bracket, followed by characters
    // at which the search gives up, such as kTextClose ("\1") at the end of a string. Returns npos if the bracket isn't
    // closed; the one at `from` is then an ordinary character.
    size_t FindClosing(size_t from, std::u16string_view ends) const {
        size_t end = m_text.find_first_of(ends, from + 1);
        return end != m_text.npos && m_text[end] == ends[0] ? end : m_text.npos;
    }

    void Split() {
        size_t markupEnd = 0;  // where the latest markup ends
        size_t plainEnd = 0;   // up to here, no "<" is closed; without this, a text full of them would take seconds
        for (size_t at = 0; at < m_text.size();) {
            char16_t c = m_text[at];
            size_t tagEnd = c == u'[' ? FindClosing(at, u"][\1") : m_text.npos;
            if (tagEnd != m_text.npos) {
                m_runs.push_back({TextRun::kTag, {&m_text[at], tagEnd + 1 - at}});
                at = tagEnd + 1;
                continue;
            }
            if (c == u'<' && at >= markupEnd && at >= plainEnd) {
                size_t end = FindClosing(at, u">\1");
                if (end != m_text.npos)
                    markupEnd = end + 1;
                else
                    plainEnd = m_text.find(kTextClose, at);
            }
            bool isEscape = c == u'\\' && at + 1 < m_text.size() && m_text[at + 1] >= kTextFirstChar;
            TextRun::Class type = at < markupEnd                   ? TextRun::kMarkup
                                  : !isEscape && TextIsWordChar(c) ? TextRun::kWord
                                                                   : TextRun::kOther;
            size_t length = isEscape ? 2 : 1;
            if (!m_runs.empty() && m_runs.back().type == type)
                m_runs.back().text = {m_runs.back().text.data(), m_runs.back().text.size() + length};
            else
                m_runs.push_back({type, {&m_text[at], length}});
            at += length;
        }
    }

    void FindTags() {
        TextTag::Place place = TextTag::kNotAfterWord;
        for (TextRun& run : m_runs) {
            if (run.type == TextRun::kTag) FindTag(run, place);
            // Tags leave the place as it is, because several of them may belong to the same word.
            if (!run.tag) place = run.type == TextRun::kWord ? TextTag::kAfterWord : TextTag::kNotAfterWord;
        }
        for (const TextRun& run : m_runs)
            if (run.tag && run.tag->role == TextTag::kPerson) {
                m_isFemale = run.tag->gender == TextTag::kFeminine;
                break;
            }
    }

    void FindTag(TextRun& run, TextTag::Place place) {
        std::u16string_view name = run.text.substr(1, run.text.size() - 2);
        size_t quote = name.find(u'"');
        if (quote != name.npos && quote + 1 < name.size() && name.back() == u'"') {
            run.argument = name.substr(quote + 1, name.size() - quote - 2);
            name = name.substr(0, quote + 1);
        }
        run.tag = TextFindTag(name, m_language, place);
        if (run.tag) return;
        run.type = TextRun::kOther;
        constexpr uint32_t kMostLogged = 10;  // other players may send thousands
        if (++m_invalidTags > kMostLogged) return;
        LogPrintfW(kLogProblem, u"Invalid text fixup %S hash %u language %u position %u",
                   std::u16string(run.text.substr(0, 16)).c_str(), StrHashIW(std::u16string(name).c_str()), m_language,
                   uint32_t(place));
        LogPrintfW(kLogProblem, u"in text string \"%S\"", m_text.c_str());
    }

    void Write(const TextRun& run) {
        if (run.type == TextRun::kWord) m_wordStart = m_out.size();
        std::u16string_view text = run.text;
        for (size_t i = 0; i < text.size(); ++i) {
            if (text[i] == u'\\') ++i;  // the next character is escaped
            if (i < text.size() && text[i] != kTextClose) m_out += text[i];
        }
    }

    void WriteTag(size_t index) {
        const TextTag& tag = *m_runs[index].tag;
        switch (tag.role) {
            case TextTag::kWrite: m_out += tag.text; break;
            case TextTag::kSeparator:
                if (HasSeparators(index)) m_out += UsesPoints() ? u'.' : u',';
                break;
            case TextTag::kFemaleForm:
                if (m_isFemale) ReplaceWord(m_runs[index].argument);
                break;
            case TextTag::kPluralForm:
                if (IsPluralBefore(index)) ReplaceWord(m_runs[index].argument);
                break;
            case TextTag::kEnding:
                if (IsPluralBefore(index)) WriteEnding(tag);
                break;
            case TextTag::kArticle: {
                std::u16string_view article = TextChooseArticle(
                    tag, TextFindNoun(std::span<const TextRun>(m_runs).subspan(index + 1), tag.language));
                m_out += article;
                if (article.empty() || article.back() == u'\'') SkipBlank(index + 1);
                break;
            }
            case TextTag::kParticle: m_out += TextChooseParticle(tag, LastLetterBefore(index)); break;
            default: break;
        }
    }

    // Whether the language groups the digits of a number by points, not by commas.
    bool UsesPoints() const {
        return m_language == kFrench || m_language == kGerman || m_language == kItalian || m_language == kSpanish;
    }

    // Whether the number around the tag at `index` has separators: not if [nosep] comes directly before the number.
    bool HasSeparators(size_t index) const {
        while (index--) {
            const TextRun& run = m_runs[index];
            if (run.type == TextRun::kOther) return true;
            if (!run.tag) continue;
            if (run.tag->role == TextTag::kEnd) return true;
            if (run.tag->role == TextTag::kNoSeparator) return false;
        }
        return true;
    }

    bool IsPluralBefore(size_t index) const {
        while (index--) {
            const TextTag* tag = m_runs[index].tag;
            if (!tag) continue;
            if (tag->role == TextTag::kEnd || tag->role == TextTag::kArticle) return false;
            if (tag->count != TextTag::kNoCount) return tag->count == TextTag::kPlural;
        }
        return false;
    }

    char16_t LastLetterBefore(size_t index) const {
        while (index--)
            if (m_runs[index].type == TextRun::kWord) return m_runs[index].text.back();
        return 0;
    }

    void ReplaceWord(std::u16string_view word) {
        m_out.resize(m_wordStart);
        m_out += word;
    }

    void WriteEnding(const TextTag& ending) {
        if (*ending.replacesAnyOf) {
            if (m_out.empty() || !StrFindCharW(ending.replacesAnyOf, m_out.back())) return;
            m_out.pop_back();
        }
        m_out += ending.text;
    }

    void SkipBlank(size_t index) {
        if (index >= m_runs.size() || m_runs[index].type != TextRun::kOther) return;
        std::u16string_view& text = m_runs[index].text;
        if (text.starts_with(u' ')) text.remove_prefix(1);
    }

    std::u16string& m_out;
    const std::u16string& m_text;
    uint32_t m_language;
    bool m_isFemale;
    std::vector<TextRun> m_runs;
    size_t m_wordStart = 0;  // where the latest word begins in `m_out`
    uint32_t m_invalidTags = 0;
};

}  // namespace

void TextFixupApply(std::u16string& out, const std::u16string& text, uint32_t language, uint32_t gender) {
    Fixup(out, text, language, gender).Apply();
}
