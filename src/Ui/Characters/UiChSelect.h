// The parts of the character selection.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Net/Client/GcCharacter.h"

// What is known of one character.
UserWord UiChInfoProc(const FrameMsg& msg, void* data, void* result);
constexpr CtlMessage<void(GcCharacterInfo)> UiChInfoShow{69};

// The characters to choose from.
UserWord UiChSelectorProc(const FrameMsg& msg, void* data, void* result);
enum UiChSelectorNotify : uint32_t { kUiChSelectorChosen = 7 };  // data: its name
constexpr CtlMessage<void()> UiChSelectorClear{65};
constexpr CtlMessage<void(GcCharacterInfo)> UiChSelectorAdd{64};
constexpr CtlMessage<void(const char16_t*)> UiChSelectorSelect{66};
