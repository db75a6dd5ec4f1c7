// A session is the game thread's part of a connection, from its start to its end.
#pragma once

#include <memory>

#include "Net/Client/GcConn.h"

class GcSession {
public:
    virtual ~GcSession() = default;  // runs after the game has handled the events that OnClosed posted
    virtual bool OnData(std::span<const uint8_t> data) = 0;  // false: close the connection
    virtual void OnClosed() = 0;
};

// Open the session of a new connection, or close the connection if the game no longer wants it. In a replay, `socket`
// is null.
std::unique_ptr<GcSession> GcAuthOpen(const GcConnected& connected, ExeSocket* socket);
std::unique_ptr<GcSession> GcGameOpen(const GcConnected& connected, ExeSocket* socket);

// Called when all attempts to connect have failed.
void GcAuthOnFailed();
void GcGameOnFailed();

struct MsgConn;
void GcAttachToFlushList(MsgConn* conn);  // from now on, GcFlushSends sends the messages of `conn`
