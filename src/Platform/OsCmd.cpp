#include "Platform/OsCmd.h"

#include <cstring>
#include <vector>

#include "Base/rtl/Secret.h"
#include "Base/rtl/Str.h"

namespace {

// Never destroyed: threads may still read the command line when the process exits.
std::vector<std::string>& s_words = *new std::vector<std::string>;
std::u16string& s_line = *new std::u16string;

// Erases the value of the option "password" from argv: the rest of its word, or the next word. Other options can stand
// before it in the same word, as in "/mute/passwordVALUE".
void HidePassword(int argc, char** argv) {
    constexpr char kName[] = "password";
    for (int i = 1; i < argc; ++i) {
        const bool isOption = argv[i][0] == '-' || argv[i][0] == '/';
        const char* name = isOption ? StrFindIA(argv[i], kName) : nullptr;
        if (!name) continue;
        char* value = const_cast<char*>(name) + StrLenA(kName);
        if (!*value && i + 1 < argc) value = argv[++i];
        std::memset(value, 0, StrLenA(value));
    }
}

}  // namespace

void OsCmdStoreAndHidePassword(int argc, char** argv) {
    s_words.assign(argv, argv + argc);
    HidePassword(argc, argv);
    s_line.clear();
    // Reserve the full length: if the line had to grow, its old memory would still contain the password.
    size_t length = 0;
    for (const std::string& word : s_words) length += word.size() + 3;  // two quotes and a space
    s_line.reserve(length);
    for (const std::string& word : s_words) {
        bool isQuoted = word.empty() || word.find_first_of(" \t") != word.npos;
        if (!s_line.empty()) s_line += u' ';
        if (isQuoted) s_line += u'"';
        const size_t start = s_line.size();
        s_line.resize(start + word.size());  // the most that the word can need
        const size_t count = OsStrAnsiToWide(&s_line[start], word.c_str(), word.size() + 1);  // + 1: the terminator
        s_line.resize(start + count);
        if (isQuoted) s_line += u'"';
    }
}

void OsCmdForget() {
    for (std::string& word : s_words) SecretOverwrite(word);
    SecretOverwrite(s_line);
    s_words.clear();
    s_line.clear();
}

const char16_t* OsCmdGetLine() { return s_line.c_str(); }
std::span<const std::string> OsCmdGetWords() { return s_words; }
