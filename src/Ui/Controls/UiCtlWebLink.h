// A text that opens a page about something in the game when it is clicked. Its tooltip tells where it leads.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure UiCtlWebLinkProc;
constexpr uint32_t kUiWebLinkIsSpaced = 0x400;  // a style: it wants to be a little higher than its text
constexpr uint32_t kUiWebLinkTextArrived = 7;   // what it notifies its parent of

struct UiWebLinkMap {
    uint32_t map;
    bool isInField;  // its explorable area or mission; if not, its outpost
};
// Quests and maps that don't exist lead to the general page, as it does at first.
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetPage{64};  // as OsUrl.h numbers them
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetQuest{65};
constexpr CtlMessage<void(const char16_t*)> UiWebLinkSetGuild{66};
constexpr CtlMessage<void(UiWebLinkMap)> UiWebLinkSetMap{67};
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetSkill{68};
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetProfession{69};
constexpr CtlMessage<std::u16string()> UiWebLinkGetText{70};
constexpr CtlMessage<bool()> UiWebLinkIsSet{71};
constexpr CtlMessage<void(CodedString)> UiWebLinkSetText{72};
