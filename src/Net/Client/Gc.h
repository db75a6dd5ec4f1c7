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
    const char16_t* portalAddress = u"";  // empty: the library of the portal uses its default address
};
// `port` is used for all servers. FcGetClientPort returns a port that has worked.
void GcNetworkStart(uint32_t port, const GcOptions& options = {});
void GcNetworkShutdown();                            // call this when the game thread's context quits
void GcSetAuthServer(const SocketAddress& address);  // uses only this login server; call it before the network starts
void GcFlushSends();                                 // sends the waiting messages; call it once per frame

// The ids of the events, grouped by topic.
enum class GcPosted : uint32_t {
    kLoginServerKnown = 10,  // carries a uint32_t: the region of the login server
    kMotdChanged = 51,       // the message of the day (file 10) has arrived
    kLogin = 14,             // carries a GcLoginResult
    kAccountStatus = 15,     // carries a uint32_t, which GcIsUnconfirmed can check
    kLoginState = 43,        // carries a uint32_t: whether the player is logged in
    kPortal = 205,           // carries a uint32_t: a number from the account portal
    kFeatures = 26,          // the account's features have changed

    kAccountCreated = 13,  // carries a GcResult
    kAccountName = 16,     // carries a GcAccountNameResult
    kValidation = 17,      // carries a GcResult
    kPasswordReset = 18,   // carries a GcPasswordResetResult
    kPassword = 19,        // carries a GcPasswordResult
    kPreferences = 21,     // carries a GcResult
    kAddressSent = 23,     // carries a GcResult
    kAddress = 24,         // carries a GcAddressResult
    kCodeSubmitted = 191,  // carries a GcResult

    kCharacterDeleted = 33,       // carries a GcDeleteResult
    kCharacterSelected = 35,      // carries a GcSelectResult
    kCharacterData = 36,          // carries a GcCharacterDataResult
    kCharacterRenamed = 37,       // carries a GcRenameResult
    kCharacterPaidRename = 203,   // carries a GcRenameResult
    kCharacterScreenValue = 193,  // carries a GcValueResult

    kDistrictCounts = 27,  // carries a GcDistrictCountsResult
    kTicket = 29,          // carries a GcTicket
    kGameConnected = 30,   // carries a GcGameConnection
    kGameLost = 31,        // carries a uint32_t: the reason for the loss
    kLatency = 162,        // the latency was measured again

    kFriend = 38,           // carries a GcFriendResult: an answer, or an entry of the friend list
    kFriendValue = 40,      // carries a GcFriendValue
    kFriendValue2 = 41,     // carries a GcFriendValue
    kFriendStatus = 44,     // carries a GcFriendStatus
    kWhisper = 45,          // carries a GcWhisper
    kChatResult = 46,       // carries a GcChatResult
    kTextRecord = 48,       // carries a GcId: the id of the new text record
    kTextRecordsLeft = 50,  // carries a uint32_t: the number of text records

    kStoreValue = 55,        // carries a GcStoreValue
    kStoreList = 56,         // carries a GcStoreList
    kStorePayment = 59,      // carries a GcStorePrice
    kStoreCheckout = 60,     // carries a GcStoreCheckoutResult
    kStoreStatus = 62,       // carries a GcResult
    kStorePhone = 190,       // carries a GcStorePhone
    kStorePhonePrice = 201,  // carries a GcStorePrice
};

// Every result begins with a code: 0 for success, one of these errors, or an error of the server.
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

// The kinds of requests. GcCancelPending ends all requests of one kind, and their result is kGcCancelled.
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
