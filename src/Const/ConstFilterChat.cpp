#include "Const/ConstFilterChat.h"

#include <algorithm>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/EdAssert.h"

namespace {

using enum ChatWordMatch;

constexpr size_t kLongestWord = 16;

constexpr ChatWord kWords[] = {
    {u"arschloch", {kUnbroken, kAlways, kAlways}},  {u"asshole", {kUnbroken, kUnbroken, kAlways}},
    {u"bastard", {kNever, kWordStart, kWordStart}}, {u"bitch", {kWordStart, kUnbroken, kUnbroken}},
    {u"crap", {kNever, kWholeWord, kWordStart}},    {u"damn", {kNever, kWordStart, kUnbroken}},
    {u"fuck", {kUnbroken, kAlways, kAlways}},       {u"merde", {kNever, kWordStart, kWordStart}},
    {u"mierda", {kNever, kWordStart, kWordStart}},  {u"shit", {kWordStart, kWordStart, kUnbroken}},
    {u"くそ", {kNever, kWordStart, kUnbroken}},
};

char16_t Normalize(char16_t c) {
    constexpr char16_t kHalfWidthKana[] =
        u"をぁぃぅぇぉゃゅょっーあいうえおかきくけこさしすせそたちつ"
        u"てとなにぬねのはひふへほまみむめもやゆよらりるれろわん゛゜";
    auto isIn = [&c](char16_t first, char16_t last) { return c >= first && c <= last; };
    if (isIn(0xFF01, 0xFF5E)) c = char16_t(c - 0xFF01 + '!');  // full width
    // Punctuation and signs: first those of the Latin alphabets, then general, East Asian and half-width ones.
    if (isIn(' ', '/') || isIn(':', '@') || isIn('[', '`') || isIn('{', 0xBF)) return ' ';
    if (isIn(0x2010, 0x2670) || isIn(0x3000, 0x301F) || isIn(0xFF61, 0xFF65)) return ' ';
    if (isIn(u'ァ', u'ヶ')) return char16_t(c - u'ァ' + u'ぁ');
    if (isIn(0xFF66, 0xFF9F)) return kHalfWidthKana[c - 0xFF66];
    return CharToLower(c);
}

}  // namespace

void ConstFilterChatApply(std::u16string& text, uint32_t level) {
    static const ChatWordFilter s_filter(kWords);
    s_filter.Apply(text, level);
}

std::u16string ConstFilterChatNormalize(std::u16string_view text) {
    std::u16string normal(text);
    std::ranges::transform(normal, normal.begin(), Normalize);
    return normal;
}

ChatWordFilter::ChatWordFilter(std::span<const ChatWord> words) {
    std::vector sorted(words.begin(), words.end());
    std::ranges::sort(sorted, {}, &ChatWord::letters);
    m_root = AddNode(sorted, 0);
}

// Adds a node for `sortedWords`. These all begin with the same `depth` letters, and are longer than that.
ChatWordFilter::Node ChatWordFilter::AddNode(std::span<const ChatWord> sortedWords, size_t depth) {
    EdCheck(sortedWords.empty() || depth < kLongestWord);
    Node node = {uint16_t(m_transitions.size())};
    std::vector<std::span<const ChatWord>> branches;
    for (auto word = sortedWords.begin(); word != sortedWords.end();) {
        Transition& transition = m_transitions.emplace_back(Transition{word->letters[depth]});
        ++node.count;
        const bool endsHere = word->letters.size() == depth + 1;  // such a word comes before the longer ones
        if (endsHere) {
            transition.matches = word->matches;
            ++word;
        }
        auto end = std::find_if(word, sortedWords.end(),
                                [&](const ChatWord& other) { return other.letters[depth] != transition.letter; });
        branches.emplace_back(word, end);
        word = end;
    }
    for (size_t i = 0; i < branches.size(); ++i) {
        const Node next = AddNode(branches[i], depth + 1);  // can move the transitions
        m_transitions[node.first + i].next = next;
    }
    return node;
}

const ChatWordFilter::Transition* ChatWordFilter::Find(Node node, char16_t letter) const {
    const std::span transitions = std::span(m_transitions).subspan(node.first, node.count);
    auto found = std::ranges::lower_bound(transitions, letter, {}, &Transition::letter);
    return found != transitions.end() && found->letter == letter ? &*found : nullptr;
}

// At each letter, masks the longest listed word that begins there.
void ChatWordFilter::Apply(std::u16string& text, uint32_t level) const {
    if (level == 0 || level > kChatFilterLevels) return;
    const std::u16string normal = ConstFilterChatNormalize(text);
    for (size_t start = 0; start < normal.size(); ++start) {
        if (normal[start] == ' ') continue;
        const bool startsWord = start == 0 || normal[start - 1] == ' ';
        bool isBroken = false;
        size_t end = start;
        Node node = m_root;
        for (size_t i = start; i < normal.size() && node.count > 0; ++i) {
            if (normal[i] == ' ') {
                isBroken = true;
                continue;
            }
            const Transition* transition = Find(node, normal[i]);
            if (!transition) break;
            node = transition->next;
            const ChatWordMatch match = transition->matches[level - 1];
            const bool endsWord = i + 1 == normal.size() || normal[i + 1] == ' ';
            const bool isFound = match == kAlways      ? true
                                 : isBroken            ? false
                                 : match == kUnbroken  ? true
                                 : match == kWordStart ? startsWord
                                 : match == kWholeWord ? startsWord && endsWord
                                                       : false;
            if (isFound) end = i + 1;
        }
        std::replace_if(
            &text[start], &text[end], [](char16_t c) { return c != ' '; }, u'-');
    }
}
