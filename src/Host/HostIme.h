// The desktop's input methods. If they run on IBus, the program talks to them directly, and can show their candidates
// itself. Their text and candidates arrive as input (HostInput.h). Without IBus, SDL talks to the input methods, the
// desktop shows everything, and all functions here do nothing. Only the thread that owns the windows may call these
// functions.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

struct HostCandidates {
    std::vector<std::u16string> texts;  // the candidates of all pages
    uint32_t selected = 0;
    uint32_t pageSize = 1;  // Never 0. Number keys choose from the page that has the selected candidate.
};

// Who shows the candidates and hints.
enum class HostImeUiOwner {
    kDesktop,  // the default
    kImeOff,   // nobody: the input method gets no keys
    kProgram,
};
void HostImeSetUiOwner(HostImeUiOwner owner);

// Tells the input method the text around the caret, which some methods can convert. `caret` and `anchor` are indices
// into this text.
void HostImeSetText(std::u16string_view text, uint32_t caret, uint32_t anchor);

void HostImeTurnPage(bool isForward);
void HostImeShowPageOf(uint32_t candidate);
void HostImeChoose(uint32_t candidate);
void HostImeCloseUnlessChosen();  // closes the candidates, unless the player has chosen one
