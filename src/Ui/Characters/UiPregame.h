// The screens before the game: the login, the choice of a character and the making of one, in front of one scene.
#pragma once

#include "Client/Account/Friend.h"
#include "Engine/Controls/CtlApi.h"
#include "Net/Client/GcCharacter.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Login/UiLogin.h"

struct UiPlayRecord {
    GcCharacterInfo character;
    FriendStatus status;  // that others are to see
};

enum class UiPregamePage : uint32_t { kLogin, kCharacters };
UserWord UiPregameProc(const FrameMsg& msg, void* data, void* result);  // create parameter: its first page
enum UiPregameNotify : uint32_t {
    kUiPregameCreateAccount = 6,
    kUiPregameLoggedIn = 11,  // data: GcLoginResult*
    kUiPregamePlay = 12,      // data: UiPlayRecord*
    kUiPregameCreate = 14,    // data: whether the character is for the arenas
};
constexpr CtlMessage<UiState()> UiPregameGetState{72};
constexpr CtlMessage<void()> UiPregameEndCreation{64};
constexpr CtlMessage<void(const UiCredentials*)> UiPregameLogIn{73};
constexpr CtlMessage<void()> UiPregameShowCharacters{74};

UserWord UiChSelectProc(const FrameMsg& msg, void* data, void* result);
enum UiChSelectNotify : uint32_t {
    kUiChSelectLogOut = 11,
    kUiChSelectPlay = 14,  // data: GcCharacterInfo*
};
