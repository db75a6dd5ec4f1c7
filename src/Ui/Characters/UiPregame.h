// The screens before the game: the login, the character selection, and the choice between adventures and arenas for a
// new character. Behind them is one scene, in which the characters stand.
#pragma once

#include "Client/Account/Friend.h"
#include "Ui/Characters/UiPregameCamera.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Login/UiLogin.h"

enum class UiPregamePage : uint32_t { kLogin, kCharacters };
FrameProcedure UiPregameProc;  // creation parameter: the UiPregamePage to show first

struct UiPlayRequest {
    GcCharacterInfo character;
    FriendStatus status;  // what other players see
};
enum UiPregameNotify : uint32_t {
    kUiPregameCreateAccount = 6,
    kUiPregameEditAccount = 7,
    kUiPregameLoggedIn = 11,  // data: GcLoginResult*
    kUiPregamePlay = 12,      // data: UiPlayRequest*
    kUiPregameCreate = 14,    // data: whether the character is for the arenas
};

constexpr CtlMessage<UiState()> UiPregameGetState{72};
constexpr CtlMessage<void(const UiCredentials*)> UiPregameLogIn{73};  // see UiLoginFrameLogIn
constexpr CtlMessage<void()> UiPregameShowCharacters{74};
constexpr CtlMessage<void(bool)> UiPregameSetPageShown{77};  // false: hides the page, because another screen covers it

// For the screen that creates a character. While that screen is open, the scene shows the new character.
struct UiWornItem {
    uint32_t item;  // 0: none
    uint32_t slot;
};
constexpr CtlMessage<void()> UiPregameBeginCreation{65};
constexpr CtlMessage<void()> UiPregameEndCreation{64};
constexpr CtlMessage<float()> UiPregameGetNewHeight{66};  // 0: not drawn yet
// Returns where the heads of the smallest and the tallest possible character would be on the screen, from -1 to 1.
// Zeros: the character hasn't been drawn yet.
constexpr CtlMessage<Vec2()> UiPregameGetNewExtent{67};
constexpr CtlMessage<void(AppearanceWord)> UiPregameSetNewLooks{68};
constexpr CtlMessage<void(UiWornItem)> UiPregameSetNewItem{69};
constexpr CtlMessage<void(bool)> UiPregameShowNew{70};
constexpr CtlMessage<uint32_t()> UiPregameGetNewCard{71};  // the index of the card for the new character
constexpr CtlMessage<void(UiCameraMode)> UiPregameSetCamera{75};
