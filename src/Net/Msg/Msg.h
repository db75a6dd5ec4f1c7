// Encrypted connections to the servers, and the messages that travel on them.
//
// A channel is the protocol of one kind of server: tables of the messages that go out and come in, each a list of
// fields (MsgTable.h tells how to write them). A connection opens on a channel over a socket that its owner has
// connected. It agrees on a key with the server, tells its owner, and from then on enciphers both directions. The
// owner hands it every chunk of bytes that arrives; each complete message goes to the handler in its row.
#pragma once

#include <span>

#include "Base/rtl/Types.h"

struct ExeSocket;
struct MsgConn;
struct MsgFlushList;

// A message's fields: its id, then one code a field, in the order of the wire.
using MsgFieldList = std::span<const uint32_t>;

// Gets the unpacked record, and the word that came with the received bytes. False ends receiving on the connection.
using MsgHandler = bool (*)(const uint8_t* record, UserWord user);

struct MsgRecvDef {
    MsgFieldList list;
    MsgHandler handler;
};

// Several modules can add to one channel, before its first connection opens.
void MsgChannelRegister(uint32_t channel, std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives);
void MsgChannelUnregister(uint32_t channel);  // open connections keep it

// How the handshake ended: 0, the connection is ready; else the server's reason to refuse. False turns it down.
using MsgConnCallback = bool (*)(UserWord user, uint32_t result);

// The public half of the servers' key.
struct MsgKeyParams;
const MsgKeyParams& MsgServerKeyParams();

// Starts the handshake. The seed must be random. Null: no such channel, or an unusable server key; nothing was sent.
MsgConn* MsgConnOpen(ExeSocket* socket, uint32_t channel, MsgConnCallback callback, std::span<const uint8_t, 20> seed,
                     const MsgKeyParams& serverKey = MsgServerKeyParams());
void MsgConnDestroy(MsgConn* conn);  // leaves the socket alone

// False: the server broke the protocol or a handler wants no more. Close the socket; nothing more is read.
bool MsgConnReceive(MsgConn* conn, std::span<const uint8_t> data, UserWord user);

// Sends a record as a handler would get it; MsgSend builds one from its fields. Before the connection is ready the
// message is dropped. It waits in a buffer until that is full or flushed.
void MsgConnSend(MsgConn* conn, std::span<const uint8_t> record);
void MsgConnFlushPending(MsgConn* conn);
void MsgConnSetDelay(MsgConn* conn, bool on);  // whether the system may hold small packets back

// A flush list collects the connections that have sent something. Run it when its time is up. It passes over those
// that were flushed too often lately, unless all have to go.
MsgFlushList* MsgFlushListCreate(uint32_t delayMs);
void MsgFlushListDestroy(MsgFlushList* list);
float MsgFlushListTimeLeft(const MsgFlushList* list);  // seconds
void MsgFlushListRun(MsgFlushList* list, bool all = false);
void MsgConnSetFlushList(MsgConn* conn, MsgFlushList* list);
void MsgConnSetFlushLimit(MsgConn* conn, uint32_t windowMs, uint32_t mostFlushes);

// Traffic of all connections, in bytes a second.
enum class MsgTraffic : uint32_t { kReceived, kSent };
uint32_t MsgPerfGetRate(MsgTraffic direction);
