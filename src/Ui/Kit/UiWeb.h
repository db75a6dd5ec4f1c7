// Web pages open in the player's browser, after a question that can be switched off.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"

void UiOpenWebLink(uint32_t page);  // one of the game's own pages, by its number in OsUrl.h
void UiOpenUrl(const std::string& address);
void UiOpenUrlW(const char16_t* address);

// A text that opens a web page when it is clicked, based on CtlTextBtnProc. Creation parameter: the link's index in
// kLinks of UiWeb.cpp, which isn't the page's number.
FrameProcedure UiCtlUrlProc;
constexpr CtlMessage<void(uint32_t)> UiCtlUrlSetLink{75};  // gets such an index

void UiWebOpenOrAsk(HFrame root, const char* address);  // the root frame calls this for kUiOpenUrl
