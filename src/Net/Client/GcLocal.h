// What the login client keeps on this computer: the login server that answered last, and who we are.
#pragma once

#include "Net/Client/Gc.h"
#include "Platform/ExeSocket.h"

SocketAddress GcRememberedLoginServer();  // zeros: none, or too long ago
void GcRememberLoginServer(const SocketAddress& address);

// Stays the same for a few changes of the computer's name, and then for good.
const GcId& GcClientIdentity();
