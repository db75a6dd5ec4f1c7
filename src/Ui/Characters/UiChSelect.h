// The choice of a character, and its parts.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Characters/UiChModel.h"

struct UiChCard {
    const GcCharacterInfo* character = nullptr;  // null: it is empty
    UiChModelRef model;
};

FrameProcedure UiChSelectProc;
enum UiChSelectNotify : uint32_t {
    kUiChSelectEditAccount = 6,
    kUiChSelectAdded = 7,     // data: UiChCard*, of a character
    kUiChSelectCreate = 8,    // data: the card that it is to have
    kUiChSelectCleared = 9,   // all are added anew
    kUiChSelectDeleted = 10,  // data: its name
    kUiChSelectLogOut = 11,
    kUiChSelectRenamed = 13,  // data: GcRenameResult*
    kUiChSelectPlay = 14,     // data: UiPlayRecord*
    kUiChSelectChanged = 15,  // data: the name of the chosen one; empty: none
};
constexpr CtlMessage<int32_t()> UiChSelectGetCard{64};
constexpr CtlMessage<void(const char16_t*)> UiChSelectPlay{65};
constexpr CtlMessage<void(const char16_t*)> UiChSelectChoose{66};

// The cards, with portraits.
FrameProcedure UiChSelectorProc;
constexpr uint32_t kUiChSelectorChosen = 7;  // data: this
struct UiChChoice {
    const char16_t* name;  // empty: so is the card
    bool isDoubleClick;
};
constexpr CtlMessage<void(UiChCard)> UiChSelectorAdd{64};
constexpr CtlMessage<void()> UiChSelectorClear{65};
constexpr CtlMessage<void(const char16_t*)> UiChSelectorSelect{66};  // empty: none
constexpr CtlMessage<int32_t()> UiChSelectorGetCard{67};             // -1: none
constexpr CtlMessage<void(GcRenameResult)> UiChSelectorRename{69};

// What is known of one character.
FrameProcedure UiChInfoProc;
constexpr CtlMessage<std::optional<UiChSummary>()> UiChInfoGetSummary{68};
constexpr CtlMessage<void(GcCharacterInfo)> UiChInfoShow{69};

// Dialogs. Their create parameter is the character's name. They notify their parent, and go.
FrameProcedure UiChDeleteProc;      // it only asks
FrameProcedure UiChRenameProc;      // since the server wants it
FrameProcedure UiChPaidRenameProc;  // since the player does
enum UiChDialogNotify : uint32_t {
    kUiChDialogDone = 6,  // data: of a rename, GcRenameResult*
    kUiChDialogCancelled = 7,
};
uint32_t UiChGetRenameCredits();

// Whether a new character goes on adventures, or into the arenas.
FrameProcedure UiPlayModeProc;
enum UiPlayModeNotify : uint32_t { kUiPlayModeBack = 6, kUiPlayModeChosen = 7 };  // data: 1 for the arenas
