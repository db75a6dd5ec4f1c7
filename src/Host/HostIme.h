// The desktop's input methods, spoken to directly where their bus is IBus: then they hand over the candidates that they
// offer, for the program to show. What they write and offer comes as input (HostInput.h). Without that bus SDL knows
// them, and the desktop shows everything by itself; then all calls here do nothing.
//
// For the thread of the windows.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "Base/rtl/Types.h"

struct HostCandidates {
    std::vector<std::u16string> texts;  // of all pages
    uint32_t selected = 0;
    uint32_t pageSize = 1;  // never 0. Number keys choose from the page with the selected one
};

enum class HostImeMode {
    kDesktop,  // at first: it shows its windows, and sends finished text
    kOff,      // keys go past it
    kProgram,  // the program shows everything
};
void HostImeSetMode(HostImeMode mode);

// The text around the caret, which some methods convert. The places count in it.
void HostImeSetText(std::u16string_view text, uint32_t caret, uint32_t anchor);

void HostImeTurnPage(bool isForward);
void HostImeGoTo(uint32_t candidate);  // to the page with it
void HostImeChoose(uint32_t candidate);
void HostImeCloseCandidates();
