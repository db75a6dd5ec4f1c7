// Encrypted connections to the servers, and the messages that travel on them.
//
// A channel is the protocol of one kind of server: tables of the messages that are sent and received, each a list of
// fields (MsgTable.h shows how to write them). A connection opens on a channel, over a socket that its owner has
// connected. It agrees on a key with the server, notifies its owner, and from then on encrypts both directions. The
// owner passes it every chunk of bytes that arrives. The connection then calls the handler of each complete message.
#pragma once

#include <array>
#include <span>

#include "Base/rtl/Types.h"

struct ExeSocket;
struct MsgConn;
struct MsgFlushList;

// A message's id, followed by a code for each field, in the order in which the fields are sent.
using MsgFieldList = std::span<const uint32_t>;

// The kind of a field, which is in the low 4 bits of its code. MsgParseFields explains the other bits.
enum MsgCodeKind : uint32_t {
    kMsgCodeDword = 0,   // 4 bytes
    kMsgCodeWords1 = 1,  // 4 bytes, too
    kMsgCodeWords2 = 2,  // 8 bytes
    kMsgCodeWords3 = 3,  // 12 bytes
    kMsgCodeInt = 4,     // a whole number of 1 to 4 bytes
    kMsgCodeBlob = 5,    // a fixed number of bytes
    kMsgCodeArray = 6,   // always follows kMsgCodeCount
    kMsgCodeString = 7,
    kMsgCodeIntAlt = 8,  // the Alt kinds are read and written like those without Alt
    kMsgCodeBlobAlt = 9,
    kMsgCodeArrayAlt = 10,
    kMsgCodeCount = 11,   // how many elements the following array has
    kMsgCodeRepeat = 12,  // how many times all fields after this one are repeated
};

// Gets the unpacked record, and the `user` of MsgConnReceive. If a handler returns false, the connection receives
// nothing more.
using MsgHandler = bool (*)(const uint8_t* record, UserWord user);

struct MsgRecvDef {
    MsgFieldList list;
    MsgHandler handler;
};

// Several modules can add to one channel, before its first connection opens.
void MsgChannelRegister(uint32_t channel, std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives);
void MsgChannelUnregister(uint32_t channel);  // open connections keep it

// Reports the end of the handshake. `result` is 0 if the connection is ready, and otherwise the server's reason to
// refuse it. Returning false rejects the connection.
using MsgConnCallback = bool (*)(UserWord user, uint32_t result);

// The public half of the servers' key, which is built into the program, and the numbers that belong to it.
struct MsgKeyParams;
const MsgKeyParams& MsgServerKeyParams();
void MsgSetServerKey(const std::array<uint8_t, 64>& publicKey);  // replaces kServerKey, before the first connection

// Starts the handshake. The seed must be random. Returns null, and sends nothing, if there is no such channel or the
// server key can't be used.
MsgConn* MsgConnOpen(ExeSocket* socket, uint32_t channel, MsgConnCallback callback, std::span<const uint8_t, 20> seed,
                     const MsgKeyParams& serverKey = MsgServerKeyParams());
void MsgConnDestroy(MsgConn* conn);  // leaves the socket alone

// Returns false if the server broke the protocol or a handler returned false. Then close the socket: nothing more is
// read.
bool MsgConnReceive(MsgConn* conn, std::span<const uint8_t> data, UserWord user = 0);

// Sends a record in the form in which handlers get it; MsgSend builds one from its fields. The message waits in a
// buffer until that is full or flushed. If the connection isn't ready yet, the message is dropped.
void MsgConnSend(MsgConn* conn, std::span<const uint8_t> record);
void MsgConnFlushPending(MsgConn* conn);
void MsgConnSetDelay(MsgConn* conn, bool on);  // whether the system may hold back small packets (Nagle's algorithm)

// A flush list collects the connections that have messages to send. Run it when MsgFlushListTimeLeft reaches 0. It
// skips connections that were flushed too often lately, unless `all` is true.
MsgFlushList* MsgFlushListCreate(uint32_t delayMs);
void MsgFlushListDestroy(MsgFlushList* list);
float MsgFlushListTimeLeft(const MsgFlushList* list);  // in seconds; infinity: there is nothing to flush
void MsgFlushListRun(MsgFlushList* list, bool all = false);
void MsgConnSetFlushList(MsgConn* conn, MsgFlushList* list);
void MsgConnSetFlushLimit(MsgConn* conn, uint32_t windowMs, uint32_t mostFlushes);

// Traffic of all connections, in bytes per second.
enum class MsgTraffic : uint32_t { kReceived, kSent };
uint32_t MsgPerfGetRate(MsgTraffic direction);
