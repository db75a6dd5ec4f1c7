// What went wrong, in words for the player.
#pragma once

#include "Engine/Text/Text.h"
#include "Net/Client/GcCharacter.h"

struct UiError {
    GcPosted request;               // the request that failed
    uint32_t code;                  // a GcError, or a code of the server's own
    const char16_t* subject = u"";  // what the request was about, such as an account or a character's new name
    SocketAddress server = {};      // all zeros: the message doesn't name a server
    SocketAddress lastGame = {};    // the game server that the player was on before the connection was lost
    int32_t region = -1;            // the region of a server that is full
    uint32_t minutes = 0;           // how long the account stays closed; 0: unknown
    uint32_t reason = 0;            // why the account is closed
    uint32_t storeCode = 0;         // the store's own error code
    bool isReturning = false;       // the player was on the way back to an earlier map
};

// Returns the message for the player. `code` gets the number that the player can quote to the support.
CodedString UiErrorText(const UiError& error, uint32_t& code);
CodedString UiErrorCodeText(uint32_t code);  // the message for this code, whichever request failed
CodedString UiErrorWithCode(uint32_t code, CodedString text);
