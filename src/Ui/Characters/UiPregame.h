// The screens before the game: the login, the choice of a character and that of a new one's kind, in front of one scene
// in which the characters stand.
#pragma once

#include "Client/Account/Friend.h"
#include "Ui/Characters/UiPregameCamera.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Login/UiLogin.h"

enum class UiPregamePage : uint32_t { kLogin, kCharacters };
FrameProcedure UiPregameProc;  // create parameter: its first page

struct UiPlayRecord {
    GcCharacterInfo character;
    FriendStatus status;  // that others are to see
};
enum UiPregameNotify : uint32_t {
    kUiPregameCreateAccount = 6,
    kUiPregameEditAccount = 7,
    kUiPregameLoggedIn = 11,  // data: GcLoginResult*
    kUiPregamePlay = 12,      // data: UiPlayRecord*
    kUiPregameCreate = 14,    // data: whether the character is for the arenas
};

constexpr CtlMessage<UiState()> UiPregameGetState{72};
constexpr CtlMessage<void(const UiCredentials*)> UiPregameLogIn{73};
constexpr CtlMessage<void()> UiPregameShowCharacters{74};
constexpr CtlMessage<void(bool)> UiPregameShowPage{77};  // false: another screen lies over the scene

// While a character is made, the scene shows it.
struct UiNewItem {
    uint32_t item;  // 0: none
    uint32_t slot;
};
constexpr CtlMessage<void()> UiPregameBeginCreation{65};
constexpr CtlMessage<void()> UiPregameEndCreation{64};
constexpr CtlMessage<float()> UiPregameGetNewHeight{66};
// Where on the screen, from -1 to 1, the heads of the smallest and of the tallest would be. Zeros: it isn't drawn yet.
constexpr CtlMessage<Vec2()> UiPregameGetNewExtent{67};
constexpr CtlMessage<void(AppearanceWord)> UiPregameSetNewLooks{68};
constexpr CtlMessage<void(UiNewItem)> UiPregameSetNewItem{69};
constexpr CtlMessage<void(bool)> UiPregameShowNew{70};
constexpr CtlMessage<uint32_t()> UiPregameGetNewCard{71};  // that it will have
constexpr CtlMessage<void(UiCameraMode)> UiPregameSetCamera{75};
