// What the login client stores on this computer: the login server that answered last, and the client's identity.
#pragma once

#include "Net/Client/Gc.h"
#include "Platform/ExeSocket.h"

SocketAddress GcRememberedLoginServer();  // zeros: no login server is stored, or it answered too long ago
void GcRememberLoginServer(const SocketAddress& address);

// Returns a random id for this client. The id changes with the computer's name, but only the first two times.
const GcId& GcClientIdentity();
