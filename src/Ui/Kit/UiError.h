// What went wrong, in words for the player.
#pragma once

#include "Engine/Text/Text.h"
#include "Net/Client/GcCharacter.h"

struct UiError {
    GcPosted request;               // what has failed
    uint32_t code;                  // GcError, or a server's own
    const char16_t* subject = u"";  // what the request was about: an account, a character's new name
    SocketAddress server = {};      // zeros: the player needn't know it
    SocketAddress lastGame = {};    // that the player was in before the connection was lost
    int32_t region = -1;            // of a server that is full
    uint32_t minutes = 0;           // for which the account stays closed; 0: nobody knows
    uint32_t reason = 0;            // why it is closed
    uint32_t detail = 0;            // the store's own code
    bool isReturning = false;       // to a map that the player was in before
};

// The code is what the player can tell the support.
CodedString UiErrorText(const UiError& error, uint32_t& code);
CodedString UiErrorCodeText(uint32_t code);  // whatever has failed
CodedString UiErrorWithCode(uint32_t code, CodedString text);
