// The parts of the login screen.
#pragma once

#include <span>
#include <string>

#include "Engine/Controls/CtlApi.h"
#include "Net/Client/GcLogin.h"
#include "Ui/Kit/UiError.h"
#include "Ui/Login/UiAccountName.h"

struct UiCredentials {
    std::u16string account;
    std::u16string password;
    std::u16string character;
};

// The whole of it.
FrameProcedure UiLoginFrameProc;
enum UiLoginFrameNotify : uint32_t {
    kUiLoginFrameLoggedIn = 6,  // data: GcLoginResult*
    kUiLoginFrameCreateAccount = 7,
};
constexpr CtlMessage<void(const UiCredentials*)> UiLoginFrameLogIn{64};  // see UiPregameLogIn

// Where the player types account, password and a character's name, which the servers may ask for.
FrameProcedure UiCredentialsProc;  // create parameter: UiKnownCredentials*
enum UiCredentialsStyle : uint32_t {
    kUiAccountIsFixed = 0x400,
    kUiCharacterIsFixed = 0x800,
    kUiCantRemember = 0x1000,
};
struct UiKnownCredentials {
    const char16_t* account;
    const char16_t* character;
};
enum UiCredentialsNotify : uint32_t { kUiCredentialsChanged = 6 };
constexpr CtlMessage<UiCredentials()> UiCredentialsGet{1064};
constexpr CtlMessage<void()> UiCredentialsClear{1065};
constexpr CtlMessage<void()> UiCredentialsClearPassword{1066};
constexpr CtlMessage<bool()> UiCredentialsAreComplete{1067};
constexpr CtlMessage<void()> UiCredentialsFocusAccount{1068};
constexpr CtlMessage<void()> UiCredentialsFocus{1069};  // the first box that is empty
constexpr CtlMessage<void(UiTerritory)> UiCredentialsSetTerritory{1070};

// The box for the account in it. It marks wrong letters, and shows which service the name is completed with.
FrameProcedure UiAccountBoxProc;
constexpr CtlMessage<std::u16string()> UiAccountBoxGetName{76};  // complete
constexpr CtlMessage<void(UiTerritory)> UiAccountBoxSetTerritory{77};

void UiLogIn(UiCredentials&& credentials, const char16_t* character = u"");  // to play; empty: as before

void UiLogOut();  // after what the player has changed was saved

// Why the login server lets nobody in, or not with this character.
UiError UiErrorOf(const GcLoginResult& result);
UiError UiErrorOf(const GcSelectResult& result);

// The window around them. It logs in, and tells the player what went wrong.
FrameProcedure UiLoginDialogProc;
enum UiLoginDialogNotify : uint32_t {
    kUiLoginDialogDone = 6,  // data: GcLoginResult*
    kUiLoginDialogCreateAccount = 7,
    kUiLoginDialogChooseAccount = 9,  // of GcPortalGameAccounts
};
constexpr CtlMessage<void(const UiCredentials*)> UiLoginDialogLogIn{64};  // see UiPregameLogIn
constexpr CtlMessage<void()> UiLoginDialogClear{65};
constexpr CtlMessage<void()> UiLoginDialogClearPassword{66};
constexpr CtlMessage<void()> UiLoginDialogReturn{68};  // the player can type again, unless a login runs
constexpr CtlMessage<void()> UiLoginDialogWait{69};    // for the login with the account that was chosen

FrameProcedure UiReauthScreenProc;  // see UiReauthDialogCreate

// The windows that follow one another until the player is in. They all can be cancelled.
constexpr uint32_t kUiLoginStepCancelled = 7;

// One of several accounts. Create parameter: std::span<const char16_t* const>*.
FrameProcedure UiChooseAccountProc;
enum UiChooseAccountNotify : uint32_t { kUiChooseAccountDone = 6 };  // data: const char16_t*

// Numbers from the player's security card. Create parameter: const uint32_t*, the three cells.
FrameProcedure UiMatrixCardProc;
enum UiMatrixCardNotify : uint32_t { kUiMatrixCardDone = 6 };

// Another device has to confirm the login. It goes when the login ends without that.
FrameProcedure UiSecondDeviceProc;

// The account's address isn't confirmed yet. Create parameter: const char16_t*, the address.
FrameProcedure UiValidationProc;
enum UiValidationNotify : uint32_t {
    kUiValidationChangeEmail = 6,
    kUiValidationSkipped = 8,
    kUiValidationMailSent = 9,
};

// Another address for the account.
FrameProcedure UiChangeEmailProc;
enum UiChangeEmailNotify : uint32_t { kUiChangeEmailDone = 6 };  // data: GcAccountNameResult*

// The licence of an account's region, to be accepted before the game. Create parameter: the region.
FrameProcedure UiEulaProc;
enum UiEulaNotify : uint32_t { kUiEulaAccepted = 6 };  // data: the licence's version

// What is new in the game. The panel shows itself when there is something, now or later.
FrameProcedure UiMotdProc;

// A check box that hides the interface, and the cursor, while the player does nothing. There is one at a time.
FrameProcedure UiHideButtonProc;
