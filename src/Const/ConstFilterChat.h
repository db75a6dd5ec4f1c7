// The words that the chat doesn't show. They are found whatever their case or width, and some also when they are
// spelled with signs between their letters.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

constexpr uint32_t kChatFilterLevels = 3;  // 1 to 3; with any other nothing is filtered

// Each character of such a word becomes a dash.
void ConstFilterChatApply(std::u16string& text, uint32_t level);

// The text as the filter reads it, character for character: small letters and hiragana, and a space for each sign.
std::u16string ConstFilterChatNormalize(std::u16string_view text);

// The filter itself, for any list of words.
enum class ChatWordMatch : uint8_t {
    kNever,
    kUnbroken,   // anywhere, as long as nothing stands between its letters
    kAlways,     // even then
    kWordStart,  // unbroken, at the start of a word
    kWholeWord,
};
struct ChatWord {
    std::u16string_view letters;                           // normalized, 16 at most
    std::array<ChatWordMatch, kChatFilterLevels> matches;  // by level
};
class ChatWordFilter {
public:
    explicit ChatWordFilter(std::span<const ChatWord> words);
    void Apply(std::u16string& text, uint32_t level) const;

private:
    // The words as a tree of their letters. The transitions that leave a node lie side by side, sorted by letter.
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
