// The words that the chat masks. The filter ignores case and the width of characters. Some words are found even with
// punctuation between their letters.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

constexpr uint32_t kChatFilterLevels = 3;  // 1 to 3; at any other level, nothing is filtered

// Masks the words: each of their characters becomes a dash.
void ConstFilterChatApply(std::u16string& text, uint32_t level);

// Returns the text as the filter reads it, at the same length: in lower case, with hiragana for katakana, and a space
// for each punctuation mark.
std::u16string ConstFilterChatNormalize(std::u16string_view text);

// Where a word of the filter is found.
enum class ChatWordMatch : uint8_t {
    kNever,
    kUnbroken,   // anywhere, if nothing separates its letters
    kAlways,     // anywhere, even if punctuation separates its letters
    kWordStart,  // like kUnbroken, but only at the start of a word
    kWholeWord,  // like kUnbroken, but not as a part of a longer word
};
struct ChatWord {
    std::u16string_view letters;                           // normalized, 16 at most
    std::array<ChatWordMatch, kChatFilterLevels> matches;  // one for each level
};
// A filter for any list of words.
class ChatWordFilter {
public:
    explicit ChatWordFilter(std::span<const ChatWord> words);
    void Apply(std::u16string& text, uint32_t level) const;

private:
    // The words as a trie. The transitions that leave a node are adjacent, and sorted by letter.
    struct Node {
        uint16_t first = 0, count = 0;
    };
    struct Transition {
        char16_t letter;
        Node next;
        std::array<ChatWordMatch, kChatFilterLevels> matches;
    };
    Node AddNode(std::span<const ChatWord> sortedWords, size_t depth);
    const Transition* Find(Node node, char16_t letter) const;

    std::vector<Transition> m_transitions;
    Node m_root;
};
