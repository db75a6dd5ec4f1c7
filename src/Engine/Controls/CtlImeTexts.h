// Reads the texts that follow the record of an input method's event, each ending with a 0.
// The record's `size` is the number of their bytes.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

template <class Event>
std::vector<std::u16string> CtlImeGetTexts(const Event& event, uint32_t count) {
    std::u16string_view rest(reinterpret_cast<const char16_t*>(&event + 1), event.size / sizeof(char16_t));
    std::vector<std::u16string> texts;
    while (texts.size() < count && !rest.empty()) {
        texts.emplace_back(rest.substr(0, rest.find(u'\0')));
        rest.remove_prefix(std::min(texts.back().size() + 1, rest.size()));
    }
    return texts;
}
