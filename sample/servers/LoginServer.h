// The stand-in login server. The settings' section "Login" may have:
//     region   the server's region, 0 to 6
//     form     1: clients send the password too, not only a proof of it
//     motd     a file with the message of the day
//     fault    what to do wrong: silent, mute, refuse or cut (SecureSession.h)
//     omit     22: the server doesn't send the preferences at the login
//     refusal  ends each login with this result, after the account was described; 8: the servers are full
#pragma once

#include "sample/servers/Common/SecureSession.h"
#include "sample/servers/Common/World.h"

std::unique_ptr<Session> OpenLogin(World& world, Connection& connection);
