// A text that opens a page about something in the game when it is clicked. Its tooltip shows the address.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"

FrameProcedure UiCtlWebLinkProc;
constexpr uint32_t kUiWebLinkIsSpaced = 0x400;  // a style: asks for a little more height than its text
constexpr uint32_t kUiWebLinkTextArrived = 7;   // notifies the parent when the text has arrived

struct UiWebLinkMap {
    uint32_t map;
    bool isInField;  // the map's explorable area or mission; false: its outpost
};
// Until one of these is sent, the link leads to the general page. Quests, maps, skills and professions that don't exist
// lead there, too.
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetPage{64};  // one of the pages in OsUrl.h
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetQuest{65};
constexpr CtlMessage<void(const char16_t*)> UiWebLinkSetGuild{66};
constexpr CtlMessage<void(UiWebLinkMap)> UiWebLinkSetMap{67};
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetSkill{68};
constexpr CtlMessage<void(uint32_t)> UiWebLinkSetProfession{69};
constexpr CtlMessage<std::u16string()> UiWebLinkGetText{70};
constexpr CtlMessage<bool()> UiWebLinkIsSet{71};
constexpr CtlMessage<void(CodedString)> UiWebLinkSetText{72};
