// The login, and the account as the login server keeps it.
#pragma once

#include "Net/Client/Gc.h"
#include "Platform/ExeSocket.h"

struct GcLoginInput {
    const char16_t* account = u"";
    const char16_t* password = u"";
    const char16_t* character = u"";       // the character to play; empty: the one that was played last
    const char16_t* typedCharacter = u"";  // what the player typed as the character's name; the result repeats it
};
void GcLoginStart(const GcLoginInput& input);  // an empty `input` repeats the last login
void GcLoginFallback();   // repeats a login that the account portal has refused, without the portal
void GcLogout();          // cancels all requests and leaves the game
void GcAuthSendLogout();  // only ends the login: the game and the requests go on

// The account portal may know several game accounts of the player. If it does, the login ends with kGcChooseAccount,
// and continues with the account that the player chooses.
std::span<const char16_t* const> GcPortalGameAccounts();
void GcPortalChooseAccount(const char16_t* name);

// Whether the account's mail address still has to be confirmed.
constexpr bool GcIsUnconfirmed(uint32_t accountStatus) { return accountStatus == 2 || accountStatus == 3; }

// The comment on each result names the GcPosted event that carries it.
struct GcLoginResult {  // kLogin
    uint32_t result;
    GcText<64> account;
    GcText<20> character;
    GcText<20> typedCharacter;
    SocketAddress address;
    int32_t region;
    uint32_t isPortalError;  // whether `result` is an error of the account portal
    uint32_t accountStatus;
    uint32_t value;  // not used
    uint32_t accountKind;
    GcId accountId;
    GcId characterId;  // the character that was played last
    uint64_t bitsA;    // bitsA and bitsB: flags for the account's features
    uint64_t bitsB;
    uint32_t acceptedEulaVersion;  // the version of the licence that the player has accepted
    uint32_t usedRenames;          // how many paid name changes are used up
    uint32_t values[2];            // of a closed account: for how many more minutes, and the reason's number
    // A matrix card is a printed table of numbers. The player has to answer with the numbers in these cells.
    uint32_t needsMatrixCard;
    uint32_t matrixCells[3];
};
static_assert(sizeof(GcLoginResult) == 336);

// Connects to a login server, unless there is already a connection or an attempt. Requests call this themselves.
void GcConnSelectAuth();

// The state of the login. A status is 0, -1 while a connection is being made, or a GcError.
int32_t GcLoginStatus();  // 0: there is a connection, with or without a login
// Returns GcLoginStatus; `region` gets the server's region, 0 to 6, or -1 if it isn't known.
int32_t GcGetLoginServerState(int32_t& region);
inline int32_t GcGetLoginServerRegion() {
    int32_t region;
    GcGetLoginServerState(region);
    return region;
}
int32_t GcGetMotdState();  // 0: the message of the day has arrived; -1: not yet
bool GcIsLoggedIn();       // whether an account is logged in and has a current character
bool GcAuthLoggedIn();     // whether an account is logged in
bool GcUsesPortal();       // whether logins go through the account portal
void GcGetLoginName(char16_t* out, size_t size);

// The account.
int32_t GcGetHomeRegion();  // 0 to 6
constexpr int32_t kGcRegionKorea = 1;
uint32_t GcGetAccountKind();  // decides what the screen that edits the account offers
uint64_t GcGetAccountBitsA();
uint64_t GcGetAccountBitsB();
uint32_t GcGetAccountFeature(uint32_t key);  // 0 when the account doesn't have it
uint32_t GcGetPaidRenames();                 // how many paid name changes are used up
void GcAddPaidRename();

// The account's preferences. If the last changes couldn't be uploaded, these are newer than the login server's. Fatal
// before a login, and after GcLogout.
std::span<const uint8_t> GcGetPreferences();
// Takes at most 1024 bytes. Returns false before a login, and after GcLogout.
bool GcUploadPreferences(std::span<const uint8_t> preferences);

// Requests that change the account. Texts that are too long are cut.
void GcCreateAccount(const char16_t* account, const char16_t* password);
void GcChangeAccountName(const char16_t* name, const char16_t* password);
void GcChangePassword(const char16_t* oldPassword, const char16_t* newPassword);
void GcValidationRequest();  // sends the confirmation mail again
void GcResetPassword(const char16_t* account);
void GcSubmitCode(const char16_t* code);    // sends the player's answer to a matrix card
int32_t GcSendEulaVersion(uint32_t value);  // sends the version of the accepted licence, and returns GcLoginStatus
bool GcPasswordLongEnough(const char16_t* password);

struct GcAccountNameResult {  // kAccountName
    uint32_t result;
    GcText<64> oldName;
    GcText<64> newName;
};
struct GcPasswordResult {  // kPassword
    uint32_t result;
    GcText<64> account;
};
using GcPasswordResetResult = GcPasswordResult;  // kPasswordReset

struct GcPostalAddress {
    GcText<28> firstName;
    GcText<28> lastName;
    GcText<32> line1;
    GcText<32> line2;
    GcText<12> postalCode;
    GcText<28> city;
    GcText<28> country;
};
struct GcAddressResult {  // kAddress
    uint32_t result;
    GcPostalAddress address;
};
void GcSubmitAddress(const GcPostalAddress& address);
void GcReadAddress();

// Data that is sent to the login server.
void GcAuthSetLanguage(uint32_t language);  // one of OsLanguage
void GcSetPasswordLength(uint32_t value);   // the length of the typed password
