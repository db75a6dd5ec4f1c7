// The connection to the login server. There is only one such connection at a time. It is ready when the server has said
// hello, and stays open while the player is in a game.
#pragma once

#include "Net/Client/GcAuthMsg.h"

// Register the messages of the login server. GcAuthRegister calls the other functions, which register the messages for
// the requests.
void GcAuthRegister();
void GcLoginRegister();
void GcAccountRegister();
void GcCharacterRegister();
void GcTravelRegister();
void GcFriendRegister();
void GcStoreRegister();

// Returns 0 if the connection is ready, and its id in `connection`. Returns -1 while the connection isn't ready yet,
// and otherwise a GcError.
int32_t GcAuthStatus(uint32_t& connection);
void GcAuthDrop();  // closes the connection at once; the next request makes a new one

uint32_t GcAuthGetNonce();   // returns the server's nonce, which the proof of a password needs
bool GcAuthWantsPassword();  // returns whether the server wants the password itself, not only the proof
uint32_t GcAuthGetLanguage();
void GcAuthOnLogin();  // call this when the server has accepted a login
void GcAuthOnLogout();

MsgConn* GcAuthGetConn();
template <uint16_t Id, class... Values>
void AuthSend(const Values&... values) {
    MsgSend<MsgTable::LoginSends, Id>(GcAuthGetConn(), values...);
}
