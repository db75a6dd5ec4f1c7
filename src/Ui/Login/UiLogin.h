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
    std::u16string character;  // typed as a second proof of identity; not the character to play
};

// The login screen.
FrameProcedure UiLoginFrameProc;
enum UiLoginFrameNotify : uint32_t {
    kUiLoginFrameLoggedIn = 6,  // data: GcLoginResult*
    kUiLoginFrameCreateAccount = 7,
};
// Logs in with these credentials, as if the player had typed them.
constexpr CtlMessage<void(const UiCredentials*)> UiLoginFrameLogIn{64};

// The boxes for the account and the password, and for a character's name if the servers ask for it.
FrameProcedure UiCredentialsProc;  // creation parameter: UiKnownNames*
enum UiCredentialsStyle : uint32_t {
    kUiAccountIsFixed = 0x400,
    kUiCharacterIsFixed = 0x800,
    kUiCantRemember = 0x1000,  // without the check box that remembers the account
};
struct UiKnownNames {
    const char16_t* account;
    const char16_t* character;
};
enum UiCredentialsNotify : uint32_t { kUiCredentialsChanged = 6 };
// The codes of these messages have no gaps, because UiCredentials.cpp passes on the whole range.
constexpr CtlMessage<UiCredentials()> UiCredentialsGet{1064};
constexpr CtlMessage<void()> UiCredentialsClear{1065};
constexpr CtlMessage<void()> UiCredentialsClearPassword{1066};
constexpr CtlMessage<bool()> UiCredentialsAreComplete{1067};
constexpr CtlMessage<void()> UiCredentialsFocusAccount{1068};  // the password's box if the account is fixed
constexpr CtlMessage<void()> UiCredentialsFocus{1069};  // the account's box if it is empty, otherwise the password's
constexpr CtlMessage<void(UiTerritory)> UiCredentialsSetTerritory{1070};

// The box for the account's name. It marks invalid characters, and shows the service that completes the name.
FrameProcedure UiAccountNameBoxProc;
constexpr CtlMessage<std::u16string()> UiAccountNameBoxGet{76};  // the name, including the service
constexpr CtlMessage<void(UiTerritory)> UiAccountNameBoxSetTerritory{77};

// Logs in, and selects a character. Empty: the character that was played last.
void UiLogIn(UiCredentials&& credentials, const char16_t* characterToSelect = u"");

void UiSavePrefsAndLogOut();  // the caller opens the login screen

// Why the login server refuses the login, or the character.
UiError UiErrorOf(const GcLoginResult& result);
UiError UiErrorOf(const GcSelectResult& result);

// The dialog around the credentials. It logs in, and reports errors to the player.
FrameProcedure UiLoginDialogProc;
enum UiLoginDialogNotify : uint32_t {
    kUiLoginDialogDone = 6,  // data: GcLoginResult*
    kUiLoginDialogCreateAccount = 7,
    kUiLoginDialogChooseAccount = 9,  // the player has to choose one of GcPortalGameAccounts
};
constexpr CtlMessage<void(const UiCredentials*)> UiLoginDialogLogIn{64};  // see UiLoginFrameLogIn
constexpr CtlMessage<void()> UiLoginDialogClear{65};
constexpr CtlMessage<void()> UiLoginDialogClearPassword{66};
constexpr CtlMessage<void()> UiLoginDialogReturn{68};  // lets the player type again, unless a login is running
constexpr CtlMessage<void()> UiLoginDialogWait{69};    // waits for the login with the chosen account

FrameProcedure UiReauthScreenProc;  // see UiReauthDialogCreate

// The steps of a login are separate dialogs. Each notifies its parent with this code if the player cancels.
constexpr uint32_t kUiLoginStepCancelled = 7;

// Lets the player choose one of several accounts. Creation parameter: std::span<const char16_t* const>*.
FrameProcedure UiChooseAccountProc;
enum UiChooseAccountNotify : uint32_t { kUiChooseAccountDone = 6 };  // data: const char16_t*

// Asks for three numbers from the player's security card. Creation parameter: const uint32_t*, the indices of their
// cells.
FrameProcedure UiMatrixCardProc;
enum UiMatrixCardNotify : uint32_t { kUiMatrixCardDone = 6 };

// Asks the player to confirm the login on another device. Counts as cancelled if that is refused or takes too long.
FrameProcedure UiConfirmOnOtherDeviceProc;

// Says that the account's e-mail address isn't confirmed yet. Creation parameter: const char16_t*, the address.
FrameProcedure UiUnconfirmedEmailProc;
enum UiUnconfirmedEmailNotify : uint32_t {
    kUiUnconfirmedEmailChange = 6,
    kUiUnconfirmedEmailSkipped = 8,
    kUiUnconfirmedEmailSentAgain = 9,
};

// Changes the account's e-mail address.
FrameProcedure UiChangeEmailProc;
enum UiChangeEmailNotify : uint32_t { kUiChangeEmailDone = 6 };  // data: GcAccountNameResult*

// Shows the licence for an account's region, which has to be accepted before the game. Creation parameter: the region.
FrameProcedure UiEulaProc;
enum UiEulaNotify : uint32_t { kUiEulaAccepted = 6 };  // data: the licence's version

// The panel with the news. It appears by itself as soon as there is any news.
FrameProcedure UiMotdProc;

// A check box that hides the interface and the cursor while the player does nothing. A new one destroys the old.
FrameProcedure UiHideUiWhenIdleCheckBoxProc;
