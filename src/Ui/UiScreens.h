// The screens' procedures, from the root down, and what they can be asked.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Net/Client/GcCharacter.h"
#include "Ui/Ui.h"

UserWord UiRootProc(const FrameMsg& msg, void* data, void* result);  // what belongs to no screen alone
UserWord UiGameProc(const FrameMsg& msg, void* data, void* result);  // decides which screen is on view

// The screens before the game.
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

UserWord UiLoginFrameProc(const FrameMsg& msg, void* data, void* result);
enum UiLoginFrameNotify : uint32_t {
    kUiLoginFrameLoggedIn = 6,  // data: GcLoginResult*
    kUiLoginFrameCreateAccount = 7,
};
constexpr CtlMessage<void(const char16_t*)> UiLoginFrameLogIn{64};  // see UiPregameLogIn

UserWord UiChSelectProc(const FrameMsg& msg, void* data, void* result);
enum UiChSelectNotify : uint32_t {
    kUiChSelectLogOut = 11,
    kUiChSelectPlay = 14,  // data: GcCharacterInfo*
};
