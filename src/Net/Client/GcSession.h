// The game thread's part of a connection, from its start to its end.
#pragma once

#include <memory>

#include "Net/Client/GcConn.h"

class GcSession {
public:
    virtual ~GcSession() = default;  // called after the game has handled what OnClosed posted
    virtual bool OnData(std::span<const uint8_t> received) = 0;  // false: close the connection
    virtual void OnClosed() = 0;
};

// Open the session of a new connection, or close the connection if it is no longer wanted. In a replay, the socket is
// null.
std::unique_ptr<GcSession> GcAuthOpen(const GcConnected& connected, ExeSocket* socket);
std::unique_ptr<GcSession> GcGameOpen(const GcConnected& connected, ExeSocket* socket);

// Called when all attempts to connect have failed.
void GcAuthOnConnectFailed();
void GcGameOnConnectFailed();

struct MsgConn;
void GcAttachToFlushList(MsgConn* conn);  // GcFlushSends sends its messages from now on
