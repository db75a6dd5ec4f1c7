// The client's side of the login server and the game servers, for the game thread. A request returns immediately, and
// later gets exactly one result. Results and other news from the servers arrive as events of type kMessage. Such an
// event has the tag 0, a GcPosted as its id, and a record as its data.
//
// This header starts and ends the network. GcLogin.h has the login and the account, GcCharacter.h the account's
// characters, GcTravel.h the way into a map, GcFriend.h friends and chat, and GcStore.h the store.
#pragma once

#include <array>

#include "Base/rtl/Str.h"

struct SocketAddress;

struct GcOptions {
    bool absoluteNames = true;            // looks the login servers up by names that end in a dot
    bool refusesPortal = false;           // the player wants to log in without the account portal
    bool wantsPortal = false;             // the player wants to log in through the account portal
    const char16_t* portalAddress = u"";  // empty: the default of the portal's library
};
// `port` is used for all servers; see FcGetClientPort.
void GcNetworkStart(uint32_t port, const GcOptions& options = {});
void GcNetworkShutdown();                            // call this when the game thread's context quits
void GcSetAuthServer(const SocketAddress& address);  // uses only this login server; call it before the network starts
void GcFlushSends();                                 // sends the waiting messages; call it once per frame

// The events, and their records. They are grouped by topic.
enum class GcPosted : uint32_t {
    kLoginServerKnown = 10,  // uint32_t: its region
    kMotdChanged = 51,       // the message of the day (file 10) has arrived
    kLogin = 14,             // GcLoginResult
    kAccountStatus = 15,     // uint32_t; see GcIsUnconfirmed
    kLoginState = 43,        // uint32_t: whether the player is logged in
    kPortal = 205,           // uint32_t: a number from the account portal
    kFeatures = 26,          // the account's features have changed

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
    kGameLost = 31,        // uint32_t: a GcError, or the server's reason
    kLatency = 162,        // the latency was measured again

    kFriend = 38,           // GcFriendResult: an answer, or an entry of the list
    kFriendValue = 40,      // GcFriendValue
    kFriendValue2 = 41,     // GcFriendValue
    kFriendStatus = 44,     // GcFriendStatus
    kWhisper = 45,          // GcWhisper
    kChatResult = 46,       // GcChatResult
    kTextRecord = 48,       // GcId: of the new record
    kTextRecordsLeft = 50,  // uint32_t: how many records were left for the player

    kStoreValue = 55,        // GcStoreValue
    kStoreList = 56,         // GcStoreList
    kStorePayment = 59,      // GcStorePrice
    kStoreCheckout = 60,     // GcStoreCheckoutResult
    kStoreStatus = 62,       // GcResult
    kStorePhone = 190,       // GcStorePhone
    kStorePhonePrice = 201,  // GcStorePrice
};

// Every result begins with a code: 0 for success, one of these, or an error of the server.
enum GcError : uint32_t {
    kGcCancelled = 1,
    kGcNotOffered = 2,
    kGcUnreachable = 5,  // the game server can't be reached
    kGcConnectionLost = 7,
    kGcListTooLong = 10,
    kGcNoLoginServer = 26,
    kGcLoginServerUnreachable = 58,
    kGcChooseAccount = 245,
};
struct GcResult {
    uint32_t result;
};

// The kinds of requests. GcCancelPending ends all unanswered requests of a kind with kGcCancelled.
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

// The servers' id of an account, a character or a record.
using GcId = std::array<uint8_t, 16>;

// Text in a record, terminated and filled up with zeros. Text that is too long is cut.
template <size_t N>
struct GcText {
    GcText(const char16_t* from = u"") { StrCopyW(text, from, N); }
    operator const char16_t*() const { return text; }

    char16_t text[N] = {};
};
