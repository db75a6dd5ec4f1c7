// The parts of the login screen.
#pragma once

#include <string>

#include "Engine/Controls/CtlApi.h"

// Where the player types account and password.
UserWord UiCredentialsProc(const FrameMsg& msg, void* data, void* result);
enum UiCredentialsNotify : uint32_t { kUiCredentialsChanged = 6 };
struct UiCredentials {
    std::u16string account;
    std::u16string password;
};
constexpr CtlMessage<UiCredentials()> UiCredentialsGet{1064};
constexpr CtlMessage<void()> UiCredentialsClearPassword{1066};
constexpr CtlMessage<bool()> UiCredentialsAreComplete{1067};
constexpr CtlMessage<void()> UiCredentialsFocus{1069};  // the first box that is empty

// The window around it. It logs in, and tells the player what went wrong.
UserWord UiLoginDialogProc(const FrameMsg& msg, void* data, void* result);
constexpr CtlMessage<void()> UiLoginDialogFocus{68};
enum UiLoginDialogNotify : uint32_t { kUiLoginDialogDone = 6 };  // data: GcLoginResult*

// The licence of an account's region, to be accepted before the game. Create parameter: the region.
UserWord UiEulaProc(const FrameMsg& msg, void* data, void* result);
enum UiEulaNotify : uint32_t {
    kUiEulaAccepted = 6,  // data: the licence's version
    kUiEulaDeclined = 7,
};

// What is new in the game. The panel shows itself when there is something, now or later.
UserWord UiMotdProc(const FrameMsg& msg, void* data, void* result);
