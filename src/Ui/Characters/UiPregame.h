// The screens before the game: the login, the choice of a character and the making of one, in front of one scene.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Net/Client/GcCharacter.h"
#include "Ui/Kit/UiEvents.h"

UserWord UiPregameProc(const FrameMsg& msg, void* data, void* result);
enum UiPregameNotify : uint32_t {
    kUiPregameCreateAccount = 6,
    kUiPregameLoggedIn = 11,  // data: GcLoginResult*
    kUiPregamePlay = 12,      // data: GcCharacterInfo*
};
constexpr CtlMessage<UiState()> UiPregameGetState{72};
// With this password, if account and character are known.
constexpr CtlMessage<void(const char16_t*)> UiPregameLogIn{73};
constexpr CtlMessage<void()> UiPregameShowCharacters{74};

UserWord UiChSelectProc(const FrameMsg& msg, void* data, void* result);
enum UiChSelectNotify : uint32_t {
    kUiChSelectLogOut = 11,
    kUiChSelectPlay = 14,  // data: GcCharacterInfo*
};
