// The base of the parsers for the content's text files. Each line holds a keyword and its values; '#' begins a comment.
#pragma once

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <sstream>
#include <stdexcept>
#include <string>

[[noreturn]] inline void Refuse(const std::string& reason) { throw std::runtime_error(reason); }

constexpr uint32_t kHighestFileId = 0x7FFFFFFF;
inline uint32_t CheckFileId(uint32_t id) {
    if (id == 0 || id > kHighestFileId) Refuse("no file can have the number " + std::to_string(id));
    return id;
}

class LineReader {
protected:
    ~LineReader() = default;

    // Calls ParseLine for each line that isn't empty. Error messages begin with the line's number.
    void ParseLines(const std::string& source) {
        std::istringstream lines(source);
        uint32_t number = 0;  // an included file changes m_lineNumber, but not this
        for (std::string line; std::getline(lines, line);) try {
                m_lineNumber = ++number;
                line.erase(std::min(line.find('#'), line.size()));
                m_words = std::istringstream(line);
                std::string word;
                if (!(m_words >> word)) continue;
                ParseLine(word, line);
                if (m_words >> word) Refuse("too much on this line: " + word);
            } catch (const std::logic_error&) {  // from std::stoul and similar functions, which don't say what is wrong
                Refuse("line " + std::to_string(number) + ": no such number");
            } catch (const std::exception& error) {
                Refuse("line " + std::to_string(number) + ": " + error.what());
            }
    }
    // Reads the lines of another file. Error messages name it.
    void IncludeLines(const std::string& name, const std::string& source) {
        constexpr uint32_t kMostIncludes = 8;
        if (m_includes == kMostIncludes) Refuse("too many files include each other, or one includes itself");
        ++m_includes;
        try {
            ParseLines(source);
        } catch (const std::exception& error) {
            Refuse(name + ", " + error.what());
        }
        --m_includes;
        SkipRest();  // left over from the included lines
    }
    virtual void ParseLine(const std::string& word, const std::string& line) = 0;

    template <class T = float>
    T Read() {
        T value;
        if (!(m_words >> value)) Refuse("something is missing on this line");
        return value;
    }
    bool HasMoreWords() {
        m_words >> std::ws;
        return m_words.good();
    }
    bool HasNumber() { return HasMoreWords() && !std::isalpha(m_words.peek()); }
    void SkipRest() { m_words = {}; }

    uint32_t m_lineNumber = 0;
    uint32_t m_includes = 0;     // how many included files are being read, one inside the other
    std::istringstream m_words;  // the rest of the line
};
