// Encrypted connections to the servers, and the messages that travel on them.
//
// A channel is the protocol of one kind of server. It consists of tables of the messages that are sent and received,
// and each message is a list of fields (MsgTable.h shows how to write them).
//
// A connection opens on a channel, over a socket that its owner has connected. The connection agrees on a key with the
// server, notifies its owner, and from then on encrypts both directions. The owner passes every chunk of bytes that
// arrives to the connection, which then calls the handler of each complete message.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

struct ExeSocket;
struct MsgConn;
struct MsgFlushList;

// The id of a message, followed by a code for each field, in the order in which the fields are sent.
using MsgFieldList = std::span<const uint32_t>;

// Gets the unpacked record, and the `user` of MsgConnReceive. If a handler returns false, the connection receives
// nothing more.
using MsgHandler = bool (*)(const uint8_t* record, UserWord user);

struct MsgRecvDef {
    MsgFieldList list;
    MsgHandler handler;
};

// Adds messages to a channel. Several modules can do this, until the first connection opens.
void MsgChannelRegister(uint32_t channel, std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives);
void MsgChannelUnregister(uint32_t channel);  // open connections keep the channel

// Reports the end of the handshake. `result` is 0 if the connection is ready, and otherwise the server's reason for
// refusing it. Returns false to reject the connection.
using MsgConnCallback = bool (*)(UserWord user, uint32_t result);

// The public half of the servers' key.
struct MsgKeyParams;
const MsgKeyParams& MsgServerKeyParams();

// Starts the handshake. The seed must be random. If there is no such channel, or the server's key can't be used,
// returns null and sends nothing.
MsgConn* MsgConnOpen(ExeSocket* socket, uint32_t channel, MsgConnCallback callback, std::span<const uint8_t, 20> seed,
                     const MsgKeyParams& serverKey = MsgServerKeyParams());
void MsgConnDestroy(MsgConn* conn);  // doesn't close the socket

// Returns false if the server broke the protocol or a handler returned false. The caller then has to close the socket,
// because nothing more is read.
bool MsgConnReceive(MsgConn* conn, std::span<const uint8_t> data, UserWord user);

// Sends a record, which has the same form as the records for handlers. MsgSend makes such a record from the fields. The
// message waits in a buffer until the buffer is full or flushed. If the connection isn't ready yet, the message is
// dropped.
void MsgConnSend(MsgConn* conn, std::span<const uint8_t> record);
void MsgConnFlushPending(MsgConn* conn);
// Sets whether the system may hold back small packets (Nagle's algorithm).
void MsgConnSetDelay(MsgConn* conn, bool on);

// A flush list collects the connections that have messages to send. Run the list when its time is up. This skips
// connections that were flushed too often lately, unless `all` is true.
MsgFlushList* MsgFlushListCreate(uint32_t delayMs);
void MsgFlushListDestroy(MsgFlushList* list);
float MsgFlushListTimeLeft(const MsgFlushList* list);  // returns seconds; infinity: there is nothing to flush
void MsgFlushListRun(MsgFlushList* list, bool all = false);
void MsgConnSetFlushList(MsgConn* conn, MsgFlushList* list);
void MsgConnSetFlushLimit(MsgConn* conn, uint32_t windowMs, uint32_t mostFlushes);

// The traffic of all connections, in bytes per second.
enum class MsgTraffic : uint32_t { kReceived, kSent };
uint32_t MsgPerfGetRate(MsgTraffic direction);
