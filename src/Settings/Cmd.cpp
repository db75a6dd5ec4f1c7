#include "Settings/Cmd.h"

#include <algorithm>
#include <bit>
#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Secret.h"
#include "Base/rtl/Str.h"
#include "Engine/Archive/File.h"
#include "Platform/OsCmd.h"

namespace {

constexpr uint32_t kKey = HandleKey("cmd ");
constexpr int kMaxFileDepth = 8;  // response files can name one another, even in a circle
// \x1A ends the text files of some old programs.
constexpr std::u16string_view kWordBreaks = u" \t\r\n\x1A\"";
constexpr std::u16string_view kPartBreaks = u" \"\t\r\n\x1A-/=:+";

bool IsIn(std::u16string_view set, char16_t c) { return set.find(c) != set.npos; }

struct Entry {
    CmdRow row;
    std::u16string_view name;
    UserWord value = 0;
    std::u16string text;
};

class CmdParser : public HandleObject {
public:
    explicit CmdParser(std::span<const CmdRow> table) {
        for (const CmdRow& row : table) {
            EdCheck((row.name != nullptr) == (row.kind == CmdKind::kOption));
            entries.push_back({row, row.name ? row.name : std::u16string_view()});
        }
        for (Entry& entry : entries) {  // not in the first loop, because texts move while the vector grows
            if (entry.row.type == CmdType::kString) entry.value = UserWord(entry.text.c_str());
            if (entry.row.type == CmdType::kFlag) entry.value = entry.row.isOnByDefault;
        }
        for (CmdKind kind : {CmdKind::kRequired, CmdKind::kOptional})
            for (Entry& entry : entries)
                if (entry.row.kind == kind) positionals.push_back(&entry);
        requiredCount = std::count_if(entries.begin(), entries.end(),
                                      [](const Entry& entry) { return entry.row.kind == CmdKind::kRequired; });
    }

    ~CmdParser() override {
        for (Entry& entry : entries) SecretOverwrite(entry.text);  // one of the texts may be the password
    }

    std::vector<Entry> entries;
    std::vector<Entry*> positionals;  // the required ones first
    size_t requiredCount;
};

// The state of one parse: the option that waits for its value, and the positional arguments taken so far.
class Parse {
public:
    Parse(CmdParser& parser, CmdErrorHandler onError, CmdExtraWordHandler onExtraWord, UserWord user)
        : m_parser(parser), m_onError(onError), m_onExtraWord(onExtraWord), m_user(user) {}

    bool Run(std::u16string_view text) {
        if (!Words(text, 0)) return false;
        if (m_taken >= m_parser.requiredCount) return true;
        return Fail(CmdError::kTooFew);
    }

private:
    bool Fail(CmdError error, std::u16string argument = {}, std::u16string value = {}) {
        static constexpr const char16_t* kMessages[] = {
            u"Invalid argument: %s", u"Invalid file: %s",       u"Argument %s invalid value: %s",
            u"Too few arguments",    u"Too many arguments: %s",
        };
        if (!m_onError) return false;
        std::u16string message(argument.size() + value.size() + 256, u'\0');
        StrPrintfW(message.data(), message.size(), kMessages[uint32_t(error)], argument.c_str(), value.c_str());
        m_onError(message.c_str(), error, argument.c_str(), value.c_str(), m_user);
        return false;
    }

    bool Words(std::u16string_view text, int depth) {
        for (;;) {
            while (!text.empty() && text[0] != u'"' && IsIn(kWordBreaks, text[0])) text.remove_prefix(1);
            if (text.empty()) return true;
            bool isQuoted = text[0] == u'"';
            if (isQuoted) text.remove_prefix(1);
            std::u16string_view word = text.substr(0, isQuoted ? text.find(u'"') : text.find_first_of(kWordBreaks));
            text.remove_prefix(word.size());
            if (isQuoted && !text.empty()) text.remove_prefix(1);  // the closing quote
            if (!Word(word, depth)) return false;
        }
    }

    bool Word(std::u16string_view word, int depth) {
        if (m_waiting) {
            SetValue(*m_waiting, word);
            m_waiting = nullptr;
            return true;
        }
        const bool looksLikeOption = word.starts_with(u'-') || word.starts_with(u'/');
        if (looksLikeOption && Options(word)) return true;  // after an error, the word still counts as an argument
        if (word.starts_with(u'@')) return ResponseFile(std::u16string(word.substr(1)), depth + 1);
        if (m_taken < m_parser.positionals.size()) {
            SetValue(*m_parser.positionals[m_taken++], word);
            return true;
        }
        std::u16string copy(word);
        const bool isAccepted = m_onExtraWord && m_onExtraWord(copy.c_str(), m_user);
        return isAccepted || Fail(CmdError::kTooMany, copy);
    }

    bool ResponseFile(const std::u16string& name, int depth) {
        HFile file = depth <= kMaxFileDepth ? FileOpen(name.c_str(), kFileRead) : nullptr;
        if (!file) return Fail(CmdError::kInvalidFile, name);
        uint32_t length;
        const char16_t* text = FileGetText(file, length);
        std::u16string_view words(text, length);
        if (words.starts_with(u'\uFEFF')) words.remove_prefix(1);
        bool isRead = Words(words.substr(0, words.find(u'\0')), depth);
        FileReleaseData(file, text);
        HandleClose(file);
        return isRead;
    }

    // Reads the options in one word: names, several flags in a row, and at most one value at the end.
    bool Options(std::u16string_view word) {
        for (;;) {
            size_t start = word.find_first_not_of(kPartBreaks);
            if (start == word.npos) return true;
            word.remove_prefix(start);
            std::u16string_view part = word.substr(0, word.find_first_of(kPartBreaks));
            word.remove_prefix(part.size());

            Entry* option = MatchName(part);
            if (!option) return Fail(CmdError::kInvalidArgument, std::u16string(part));
            while (!part.empty() && option->row.type == CmdType::kFlag) {  // -mutenoui
                SetValue(*option, {});
                option = MatchContinuation(part, *option);
                if (!option) return Fail(CmdError::kInvalidArgument, std::u16string(part));
            }
            if (word.starts_with(u'=') || word.starts_with(u':')) {  // -fps=60
                SetValue(*option, word.substr(1));
                return true;
            }
            if (option->row.type != CmdType::kFlag) {
                if (part.empty())
                    m_waiting = option;  // -fps 60
                else
                    SetValue(*option, part);  // -fps60
                return true;
            }
            const size_t signSize = word.starts_with(u'+') || word.starts_with(u'-') ? 1 : 0;  // -mute+
            SetValue(*option, word.substr(0, signSize));
            word.remove_prefix(signSize);
        }
    }

    // Whether `text` begins with the option's name, or with the rest of it from index `from` on.
    static bool Fits(const Entry& entry, size_t from, std::u16string_view text) {
        std::u16string_view rest = entry.name.substr(from);
        if (rest.size() > text.size()) return false;
        auto compare = entry.row.isCaseSensitive ? StrCmpW : StrCmpIW;
        return compare(rest.data(), text.data(), rest.size()) == 0;
    }

    // Of two equal names, the later one wins.
    static bool IsBetter(const Entry& entry, const Entry* best) {
        return !best || entry.name.size() >= best->name.size();
    }

    // Finds the option with the longest name that `text` begins with, and removes this name from `text`.
    Entry* MatchName(std::u16string_view& text) {
        Entry* best = nullptr;
        for (Entry& entry : m_parser.entries)
            if (!entry.name.empty() && Fits(entry, 0, text) && IsBetter(entry, best)) best = &entry;
        if (best) text.remove_prefix(best->name.size());
        return best;
    }

    // "sndasiofastbuf" means sndasio and sndfastbuf: a name may leave out the beginning that it shares with the one
    // before. Tries the longest shared beginning first.
    Entry* MatchContinuation(std::u16string_view& text, const Entry& before) {
        for (size_t shared = before.name.size() + 1; shared--;) {  // from the name's length down to 0
            Entry* best = nullptr;
            for (Entry& entry : m_parser.entries) {
                const bool sharesBeginning =
                    entry.name.size() > shared && entry.name.substr(0, shared) == before.name.substr(0, shared);
                if (sharesBeginning && Fits(entry, shared, text) && IsBetter(entry, best)) best = &entry;
            }
            if (!best) continue;
            text.remove_prefix(best->name.size() - shared);
            return best;
        }
        return nullptr;
    }

    // A value that can't be read is reported, but doesn't end the parse.
    void SetValue(Entry& entry, std::u16string_view view) {
        const bool isText = entry.row.type == CmdType::kString;  // texts aren't copied here, as one may be the password
        const std::u16string text(isText ? std::u16string_view() : view);
        const char16_t* end = nullptr;
        switch (entry.row.type) {
            case CmdType::kFlag:
                if (text.empty())
                    entry.value = !entry.row.isOnByDefault;
                else if (text[0] == u'+' || text[0] == u'-')
                    entry.value = text[0] == u'+';
                else
                    Fail(CmdError::kInvalidValue, std::u16string(entry.name), text);
                return;
            case CmdType::kString:
                entry.text = view;
                entry.value = UserWord(entry.text.c_str());
                return;
            case CmdType::kFloat: entry.value = std::bit_cast<uint32_t>(float(StrToFloatW(text.c_str(), &end))); break;
            case CmdType::kInt: entry.value = uint32_t(StrToIntW(text.c_str(), &end)); break;
            case CmdType::kUInt: entry.value = StrToUIntW(text.c_str(), &end); break;
        }
        if (*end) Fail(CmdError::kInvalidValue, std::u16string(entry.name), text);
    }

    CmdParser& m_parser;
    CmdErrorHandler m_onError;
    CmdExtraWordHandler m_onExtraWord;
    UserWord m_user;
    Entry* m_waiting = nullptr;
    size_t m_taken = 0;
};

// Returns what follows the program's own path.
std::u16string_view SkipProgram(std::u16string_view line) {
    bool isQuoted = line.starts_with(u'"');
    size_t end = isQuoted ? line.find(u'"', 1) : line.find_first_of(kWordBreaks);
    if (end == line.npos) return {};
    return line.substr(isQuoted ? end + 1 : end);
}

}  // namespace

HCmdParser CmdParserCreate(std::span<const CmdRow> table) {
    return HandleCreate<HCmdParser>(new CmdParser(table), "HCmdParser", kKey);
}

bool CmdParse(HCmdParser handle, const char16_t* text, CmdErrorHandler onError, CmdExtraWordHandler onExtraWord,
              UserWord user) {
    auto* parser = HandleGet<CmdParser>(handle, kKey);
    EdCheck(parser);
    return Parse(*parser, onError, onExtraWord, user).Run(text ? text : SkipProgram(OsCmdGetLine()));
}

UserWord CmdGetValue(HCmdParser handle, uint32_t id) {
    auto* parser = HandleGet<CmdParser>(handle, kKey);
    EdCheck(parser);
    for (const Entry& entry : parser->entries)
        if (entry.row.id == id) return entry.value;
    EdAssert("");
}
