// What the login client stores on this computer: the login server that answered last, and the client's identity.
#pragma once

#include "Net/Client/Gc.h"
#include "Platform/ExeSocket.h"

SocketAddress GcRememberedLoginServer();  // zeros: none has answered lately
void GcRememberLoginServer(const SocketAddress& address);

// A random id. It changes with the computer's name, but only twice; then it stays the same for good.
const GcId& GcClientIdentity();
