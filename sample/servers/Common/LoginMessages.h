// The messages between the login server and its clients, as far as the sample uses them. Their fields are listed in the
// client's tables in src/Net/Client.
#pragma once

#include "sample/servers/Common/Bytes.h"

namespace LoginMessages {

// To the client.
enum News : uint32_t {
    kHello = 1,
    kResult = 3,  // the result of a request
    kFriendAccount = 4,
    kPostalAddress = 5,
    kCharacter = 7,
    kServerAddress = 8,  // the game server for the chosen character, or an error
    kTicket = 9,
    kFriendEntry = 10,
    kFriendStatus = 11,
    kWhisper = 12,
    kChatNotice = 13,  // the result of a whisper
    kAccount = 17,
    kAccountStatus = 20,
    kPreferences = 22,
    kMotd = 23,  // part of the message of the day
    kDistrictCounts = 26,
    kLoginRefused = 27,
    kFriendMap = 32,
    kMatrixCard = 34,
};

// From the client.
enum Request : uint32_t {
    kTellTime = 0,   // keeps the connection alive
    kTellNames = 1,  // the names of the user and the computer
    kTellBuild = 2,
    kLogIn = 4,
    kRenameAccount = 5,
    kDeleteCharacter = 7,
    kKeepSummary = 9,  // stores the summary of a character
    kSelectCharacter = 10,
    kCountPlayers = 11,
    kChangeFriend = 12,
    kLogOut = 13,
    kSetStatus = 14,
    kTellComputer = 15,
    kTellChatLine = 17,
    kLogInWithPassword = 18,
    kTellSystem = 19,
    kTellLanguage = 22,
    kChangePassword = 25,
    kAddFriend = 26,
    kKeepPreferences = 32,  // stores part of the preferences
    kPreferencesSize = 33,  // comes before the parts
    kReadAddress = 34,
    kReadMotd = 35,  // asks for the message of the day; contains the checksum of the client's copy
    kGetTicketToPlayer = 37,
    kAcceptLicence = 38,
    kGetTicket = 41,
    kRenameCharacter = 42,
    kAnswerMatrixCard = 50,
    kRenameForMoney = 55,  // uses up a name change that the player has paid for
    kLogInFromPortal = 56,
};

inline Bytes Message(News id) { return Bytes().U16(id); }

}  // namespace LoginMessages
