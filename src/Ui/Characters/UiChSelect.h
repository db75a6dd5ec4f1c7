// The character selection, and its parts.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Ui/Characters/UiChModel.h"

struct UiChCard {
    const GcCharacterInfo* character = nullptr;  // null: an empty card
    UiChModelRef model;
};

FrameProcedure UiChSelectProc;
enum UiChSelectNotify : uint32_t {
    kUiChSelectEditAccount = 6,
    kUiChSelectAdded = 7,     // data: UiChCard*; empty cards aren't reported
    kUiChSelectCreate = 8,    // data: the index of the card for the new character
    kUiChSelectCleared = 9,   // all cards have been removed, and will be added again
    kUiChSelectDeleted = 10,  // data: the character's name
    kUiChSelectLogOut = 11,
    kUiChSelectRenamed = 13,  // data: GcRenameResult*
    kUiChSelectPlay = 14,     // data: UiPlayRequest*
    kUiChSelectChanged = 15,  // data: the chosen character's name; empty: none
};
constexpr CtlMessage<int32_t()> UiChSelectGetCard{64};             // the chosen card, or 0 if none is chosen
constexpr CtlMessage<void(const char16_t*)> UiChSelectPlay{65};    // chooses this character, and enters the game
constexpr CtlMessage<void(const char16_t*)> UiChSelectChoose{66};  // only chooses

// The cards, with portraits.
FrameProcedure UiChSelectorProc;
constexpr uint32_t kUiChSelectorChosen = 7;  // data: UiChChoice*
struct UiChChoice {
    const char16_t* name;  // empty: an empty card
    bool isDoubleClick;
};
constexpr CtlMessage<void(UiChCard)> UiChSelectorAdd{64};
constexpr CtlMessage<void()> UiChSelectorClear{65};
constexpr CtlMessage<void(const char16_t*)> UiChSelectorSelect{66};  // a character's name; empty: none
constexpr CtlMessage<int32_t()> UiChSelectorGetCard{67};             // -1: none
constexpr CtlMessage<void(GcRenameResult)> UiChSelectorRename{69};

// The panel that describes a character.
FrameProcedure UiChInfoProc;
constexpr CtlMessage<std::optional<UiChSummary>()> UiChInfoGetSummary{68};
constexpr CtlMessage<void(GcCharacterInfo)> UiChInfoShow{69};

// Dialogs about a character. Their creation parameter is the character's name. They notify their parent, and close.
FrameProcedure UiChDeleteProc;      // only asks; the parent deletes the character
FrameProcedure UiChRenameProc;      // when the server demands a new name
FrameProcedure UiChPaidRenameProc;  // when the player has bought a new name
enum UiChDialogNotify : uint32_t {
    kUiChDialogDone = 6,  // data: GcRenameResult*, after a rename
    kUiChDialogCancelled = 7,
};
uint32_t UiChGetRenameCreditsLeft();

// Asks whether a new character is for adventures or for the arenas.
FrameProcedure UiPlayModeProc;
enum UiPlayModeNotify : uint32_t { kUiPlayModeBack = 6, kUiPlayModeChosen = 7 };  // data: 1 for the arenas
