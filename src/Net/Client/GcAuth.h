// The connection to the login server. There is only one at a time. It is ready when the server has said hello, and
// stays open while the player is in a game.
#pragma once

#include "Net/Client/GcAuthMsg.h"

// Each registers some messages of the login server. GcAuthRegister calls all the others.
void GcAuthRegister();
void GcLoginRegister();
void GcAccountRegister();
void GcCharacterRegister();
void GcTravelRegister();
void GcFriendRegister();
void GcStoreRegister();

int32_t GcAuthStatus(uint32_t& connection);  // 0: ready, and `connection` gets its id; -1: connecting; or a GcError
void GcAuthDrop();                           // closes the connection at once; the next request makes a new one

uint32_t GcAuthGetNonce();           // a number from the server, for the proof of a password
bool GcAuthWantsPlainPassword();     // whether the server wants the password itself, not only the proof
uint32_t GcAuthGetClientLanguage();  // see GcAuthSetLanguage
void GcAuthSendSystemInfoOnce();     // describes this computer to the server, unless this connection has done so
void GcAuthSetLoggedIn(bool isLoggedIn);

MsgConn* GcAuthGetConn();
template <uint16_t Id, class... Values>
void AuthSend(const Values&... values) {
    MsgSend<MsgTable::LoginSends, Id>(GcAuthGetConn(), values...);
}
