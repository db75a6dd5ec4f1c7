// The client's side of the login server and the game servers, for the game thread. A request returns at once and ends
// with exactly one result; results, and whatever else the servers tell, arrive as events of type kMessage with tag 0,
// an id of GcPosted and its record as data.
//
// Here are the network's start and end. GcLogin.h has the login and the account, GcCharacter.h the characters of the
// account, GcTravel.h the way into a map, GcFriend.h friends and chat, GcStore.h the store.
#pragma once

#include <array>

#include "Base/rtl/Str.h"

struct SocketAddress;

struct GcOptions {
    bool absoluteNames = true;            // look the login servers up by names that end in a dot
    bool refusesPortal = false;           // the player wants the login server's own login
    bool wantsPortal = false;             // or that of the account portal
    const char16_t* portalAddress = u"";  // empty: the portal library knows it
};
void GcNetworkStart(uint32_t port, const GcOptions& options = {});  // of all servers; see FcGetClientPort
void GcNetworkShutdown();                                           // when the game thread's context quits
void GcSetAuthServer(const SocketAddress& address);                 // in place of all others; before the network starts
void GcFlushSends();                                                // once a frame: messages leave with it

// In the order in which they are mostly met.
enum class GcPosted : uint32_t {
    kLoginServerKnown = 10,  // uint32_t: its region
    kMotdChanged = 51,       // the message of the day, file 10, is here
    kLogin = 14,             // GcLoginResult
    kAccountStatus = 15,     // uint32_t: 2 and 3, the mail address isn't confirmed
    kLoginState = 43,        // uint32_t: whether the player is logged in
    kPortal = 205,           // uint32_t, from the account portal
    kFeatures = 26,          // the account's features are others now

    kAccountCreated = 13,  // GcResult
    kAccountName = 16,     // GcAccountNameResult
    kValidation = 17,      // GcResult
    kPasswordReset = 18,   // GcPasswordResetResult
    kPassword = 19,        // GcPasswordResult
    kPreferences = 21,     // GcResult
    kAddressSent = 23,     // GcResult
    kAddress = 24,         // GcAddressResult
    kCodeSubmitted = 191,  // GcResult

    kCharacterDeleted = 33,       // GcDeleteResult
    kCharacterSelected = 35,      // GcSelectResult
    kCharacterData = 36,          // GcCharacterDataResult
    kCharacterRenamed = 37,       // GcRenameResult
    kCharacterPaidRename = 203,   // GcRenameResult
    kCharacterScreenValue = 193,  // GcValueResult

    kDistrictCounts = 27,  // GcDistrictCountsResult
    kTicket = 29,          // GcTicket
    kGameConnected = 30,   // GcGameConnection
    kGameLost = 31,        // uint32_t: why
    kLatency = 162,        // there is a new sample

    kFriend = 38,           // GcFriendResult: an answer, or an entry of the list
    kFriendValue = 40,      // GcFriendValue
    kFriendValue2 = 41,     // GcFriendValue
    kFriendStatus = 44,     // GcFriendStatus
    kWhisper = 45,          // GcWhisper
    kChatResult = 46,       // GcChatResult
    kTextRecord = 48,       // GcId: of the new record
    kTextRecordsLeft = 50,  // uint32_t: how many there are

    kStoreValue = 55,        // GcStoreValue
    kStoreList = 56,         // GcStoreList
    kStorePayment = 59,      // GcStorePrice
    kStoreCheckout = 60,     // GcStoreCheckoutResult
    kStoreStatus = 62,       // GcResult
    kStorePhone = 190,       // GcStorePhone
    kStorePhonePrice = 201,  // GcStorePrice
};

// All results begin with such a code: 0, one of these, or what the server says.
enum GcError : uint32_t {
    kGcCancelled = 1,
    kGcNotOffered = 2,
    kGcUnreachable = 5,  // the game server
    kGcConnectionLost = 7,
    kGcListTooLong = 10,
    kGcNoLoginServer = 26,
    kGcLoginServerUnreachable = 58,
    kGcChooseAccount = 245,
};
struct GcResult {
    uint32_t result;
};

// The kinds of requests, for GcCancelPending: those that run or wait end with kGcCancelled.
enum class GcRequest : uint32_t {
    kLogin = 0x01,
    kChangeAccountName = 0x02,
    kValidation = 0x03,
    kResetPassword = 0x04,
    kChangePassword = 0x05,
    kUploadPreferences = 0x07,
    kSubmitAddress = 0x09,
    kReadAddress = 0x0A,
    kDeleteCharacter = 0x0C,
    kDistrictCounts = 0x0E,
    kTicket = 0x0F,
    kGameConnection = 0x10,
    kSelectCharacter = 0x11,
    kCharacterData = 0x12,
    kRenameCharacter = 0x13,
    kFriend = 0x16,
    kStoreValue = 0x1C,
    kStoreList = 0x1D,
    kStoreForm = 0x1E,
    kStorePair = 0x1F,
    kStorePayment = 0x20,
    kStorePhonePrice = 0x21,
    kStorePhone = 0x22,
    kStoreCheckout = 0x23,
    kStoreStatus = 0x24,
    kCharacterScreen = 0x25,
    kSubmitCode = 0x26,
};
void GcCancelPending(GcRequest request);

// What names an account, a character or a record for the servers.
using GcId = std::array<uint8_t, 16>;

// Text in a record, with its terminator and zeros behind it. What is too long is cut.
template <size_t N>
struct GcText {
    GcText(const char16_t* from = u"") { StrCopyW(text, from, N); }
    operator const char16_t*() const { return text; }

    char16_t text[N] = {};
};
