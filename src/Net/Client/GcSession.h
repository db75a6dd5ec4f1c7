// What the game thread does with one connection, from its start to its end.
#pragma once

#include <memory>

#include "Net/Client/GcConn.h"

class GcSession {
public:
    virtual ~GcSession() = default;                          // by now the game has heard that the connection is closed
    virtual bool OnData(std::span<const uint8_t> data) = 0;  // false: close it
    virtual void OnClosed() = 0;
};

// Each opens the session of a connection, or closes what nobody wants any more. The socket is null in a replay.
std::unique_ptr<GcSession> GcAuthOpen(const GcConnected& connected, ExeSocket* socket);
std::unique_ptr<GcSession> GcGameOpen(const GcConnected& connected, ExeSocket* socket);

// After the last attempt to connect.
void GcAuthOnFailed();
void GcGameOnFailed();

struct MsgConn;
void GcAttachToFlushList(MsgConn* conn);  // from now on its messages leave with GcFlushSends
