// The connection to the login server. There is one at a time: it is ready when the server has said hello, and stays
// while the player is in a game.
#pragma once

#include "Net/Client/GcAuthMsg.h"

// The protocol: the messages of the connection itself, and those that belong to the requests.
void GcAuthRegister();
void GcLoginRegister();
void GcAccountRegister();
void GcCharacterRegister();
void GcTravelRegister();
void GcFriendRegister();
void GcStoreRegister();

int32_t GcAuthStatus(uint32_t& connection);  // 0 and its id: ready; -1: on its way; or a GcError
void GcAuthDrop();                           // at once: whoever asks next connects anew

uint32_t GcAuthGetNonce();   // the server's, for the proof of a password
bool GcAuthWantsPassword();  // and not the proof alone
uint32_t GcAuthGetLanguage();
void GcAuthOnLogin();  // the server has let somebody in
void GcAuthOnLogout();

MsgConn* GcAuthGetConn();
template <uint16_t Id, class... Values>
void AuthSend(const Values&... values) {
    MsgSend<MsgTable::LoginSends, Id>(GcAuthGetConn(), values...);
}
