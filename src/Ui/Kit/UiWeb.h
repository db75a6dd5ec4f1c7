// Web pages open in the player's browser, after a question that can be switched off.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"

void UiOpenWebLink(uint32_t page);  // of the game's own pages, which OsUrl.h numbers
void UiOpenUrl(const std::string& address);
void UiOpenUrlW(const char16_t* address);

// A text that opens a page when it is clicked, on CtlTextBtnProc. Create parameter: one of its 26 links.
FrameProcedure UiCtlUrlProc;
constexpr CtlMessage<void(uint32_t)> UiCtlUrlSetLink{75};

void UiWebAsk(HFrame root, const char* address);  // how the root frame answers kUiOpenUrl
