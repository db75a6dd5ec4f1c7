#include "sample/pack/Texts.h"

#include <algorithm>
#include <map>
#include <memory>
#include <sstream>
#include <stdexcept>

#include "Engine/Text/Text.h"
#include "Engine/Text/TextRecord.h"
#include "sample/pack/Content.h"

namespace {

namespace fs = std::filesystem;

std::u16string Unescape(std::string text) {
    for (size_t at; (at = text.find("\\n")) != text.npos;) text.replace(at, 2, "\n");
    return fs::path(text).u16string();
}

class Texts {
public:
    explicit Texts(const fs::path& path) : m_path(path), m_source(ContentRead(path)) {
        std::istringstream lines(m_source);
        uint32_t number = 0;
        for (std::string line; std::getline(lines, line);) {
            ++number;
            if (!line.empty() && line[0] != '#' && !Read(line))
                throw std::runtime_error(path.string() + ": line " + std::to_string(number) +
                                         " is no text with a new number: " + line);
        }
    }

    // Returns whether the source at `path`, and the sources that it names with "else", are unchanged. Reading all these
    // sources again also tells the cache that this result depends on them.
    bool IsCurrent(const fs::path& path) const {
        return path == m_path && ContentRead(path) == m_source &&
               std::ranges::all_of(m_else, [](const Texts& other) { return other.IsCurrent(other.m_path); });
    }

    std::u16string Get(TextId id) const {
        if (auto own = m_own.find(id); own != m_own.end()) return own->second;
        // Ranges can overlap, so the first one that ends behind the id needn't contain it.
        for (auto range = m_ranges.lower_bound(id); range != m_ranges.end(); ++range)
            if (id >= range->second.first) return range->second.text;
        for (const Texts& other : m_else)
            if (std::u16string text = other.Get(id); !text.empty()) return text;
        return u"";
    }

private:
    struct Range {
        TextId first;
        std::u16string text;
    };

    // Returns false if the line is wrong, or if its number has a text already.
    bool Read(const std::string& line) {
        size_t blank = line.find(' ');
        if (blank == line.npos) return false;
        std::string head = line.substr(0, blank), text = line.substr(blank + 1);
        if (head == "else") {
            m_else.emplace_back(m_path.parent_path() / text);
            return true;
        }
        std::istringstream numbers(head);
        TextId first, last;
        if (!(numbers >> first)) return false;
        if (numbers.eof()) return m_own.emplace(first, Unescape(text)).second;
        char dots[2];
        const bool isRange =
            numbers.read(dots, 2) && dots[0] == '.' && dots[1] == '.' && numbers >> last && numbers.eof();
        return isRange && m_ranges.emplace(last, Range{first, Unescape(text)}).second;
    }

    fs::path m_path;
    std::string m_source;
    std::map<TextId, std::u16string> m_own;
    std::map<TextId, Range> m_ranges;  // by the last number of the range
    std::vector<Texts> m_else;
};

// Keeps the latest source, because a language has many files, and each needs the whole source.
const Texts& Open(const fs::path& path) {
    static std::unique_ptr<Texts> s_texts;
    if (!s_texts || !s_texts->IsCurrent(path)) s_texts = std::make_unique<Texts>(path);
    return *s_texts;
}

}  // namespace

std::string TextsCompile(const fs::path& path, uint32_t fileIndex) {
    const Texts& texts = Open(path);
    std::string file;
    for (TextId id = fileIndex * kTextsPerFile; id < (fileIndex + 1) * kTextsPerFile; ++id) {
        const std::u16string text = texts.Get(id);
        const size_t size = sizeof(TextRecordHeader) + 2 * text.size();
        if (size > 0xFFFF) throw std::runtime_error(path.string() + ": too long: text " + std::to_string(id));
        const TextRecordHeader header = {.size = uint16_t(size), .base = 0, .bits = 16, .reserved = 0};
        file.append(reinterpret_cast<const char*>(&header), sizeof header);
        file.append(reinterpret_cast<const char*>(text.data()), 2 * text.size());
    }
    return file;
}
