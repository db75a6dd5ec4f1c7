#include "Net/Msg/MsgConn.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Time.h"
#include "Platform/ExeSocket.h"

bool (*g_msgOutput)(ExeSocket* socket, const void* data, uint32_t size) = SocketSend;

namespace {

constexpr uint32_t kPacketOverhead = 52;  // bytes that a packet's headers add to the traffic

// Before the cipher starts, a message consists of its type, its whole size and its contents.
enum HandshakeType : uint8_t { kClientKey = 0, kKeyReply = 1, kRefusal = 2 };
constexpr uint32_t kKeyReplySize = 2 + sizeof(MsgSecret);
constexpr uint32_t kRefusalSize = 2 + sizeof(uint32_t);  // more may follow, which the client doesn't read

// Only the context with the window counts its traffic, for the performance display.
void CountTraffic(MsgTraffic direction, size_t bytes) {
    if (PropIsInteractive()) MsgPerfAdd(direction, uint32_t(bytes) + kPacketOverhead);
}

bool OnHandshake(MsgConn& conn, UserWord user) {
    const uint8_t* contents = &conn.handshake[2];
    if (conn.handshake[0] == kRefusal) {
        uint32_t reason;
        memcpy(&reason, contents, sizeof reason);
        if (reason != 0) conn.callback(user, reason);  // 0 would mean that the connection is ready
        return false;
    }
    // The server's random bytes make each connection's key different.
    MsgSecret key = conn.secret;
    for (size_t i = 0; i < key.size(); ++i) key[i] ^= contents[i];
    conn.receiveCipher = conn.sendCipher = MsgCipherInit(key);
    return conn.callback(user, 0);
}

bool IsExpected(std::span<const uint8_t> handshake) {
    uint8_t type = handshake[0];
    if (handshake.size() == 1) return type == kKeyReply || type == kRefusal;
    return type == kKeyReply ? handshake[1] == kKeyReplySize : handshake[1] >= kRefusalSize;
}

// Reads the server's answer, which may arrive in pieces, and removes it from `data`.
bool ReceiveHandshake(MsgConn& conn, std::span<const uint8_t>& data, UserWord user) {
    while (!data.empty() && !conn.receiveCipher) {
        conn.handshake[conn.handshakeSize++] = data.front();
        data = data.subspan(1);
        if (!IsExpected({conn.handshake.data(), conn.handshakeSize})) {
            LogPrintf(kLogProblem, "Unexpected handshake message of type %u", conn.handshake[0]);
            return false;
        }
        const bool isComplete = conn.handshakeSize >= 2 && conn.handshakeSize == conn.handshake[1];
        if (isComplete && !OnHandshake(conn, user)) return false;
    }
    return true;
}

bool ReceiveMessages(MsgConn& conn, std::span<const uint8_t> data, UserWord user) {
    uint8_t plain[2048];
    while (!data.empty()) {
        auto chunk = data.first(std::min(data.size(), sizeof plain));
        conn.receiveCipher->Apply(chunk, plain);
        if (!conn.decoder.Decode({plain, chunk.size()}, user)) return false;
        data = data.subspan(chunk.size());
    }
    return true;
}

void Flush(MsgConn& conn) {
    EdCheck(conn.sendCipher.has_value());
    conn.flushLimit.Record(TimeGetMs());
    std::span<uint8_t> bytes(conn.unsent.data(), conn.unsentSize);
    conn.sendCipher->Apply(bytes, bytes.data());
    if (conn.socket) g_msgOutput(conn.socket, bytes.data(), conn.unsentSize);
    CountTraffic(MsgTraffic::kSent, bytes.size());
    conn.unsentSize = 0;
}

void Write(MsgConn& conn, const void* data, uint32_t size) {
    auto* from = static_cast<const uint8_t*>(data);
    while (size) {
        uint32_t part = std::min(size, uint32_t(conn.unsent.size()) - conn.unsentSize);
        std::copy_n(from, part, &conn.unsent[conn.unsentSize]);
        conn.unsentSize += part;
        if (conn.unsentSize == conn.unsent.size()) Flush(conn);
        from += part;
        size -= part;
    }
}

[[noreturn]] void MsgDefError(uint32_t messageId) {
    char text[32];
    StrPrintfA(text, sizeof text, "MsgDefErr: %u", messageId);
    EdAssert(text);
}

// Writes the fields from their slots in a record. Returns the end of the last slot.
const uint8_t* WriteFields(MsgConn& conn, std::span<const MsgField> fields, const uint8_t* slot) {
    for (size_t i = 0; i < fields.size(); ++i) {
        const MsgField& field = fields[i];
        uint32_t size = field.wireSize;
        if (field.kind == MsgField::kList) size *= MsgReadU32(slot - 4);  // the count in the previous slot
        if (field.kind == MsgField::kText) {
            auto* text = reinterpret_cast<const char16_t*>(slot);
            uint16_t length = uint16_t(std::find(text, text + field.limit, u'\0') - text);
            EdCheck(length < field.limit);
            Write(conn, &length, 2);
            size *= length;
        }
        bool isCount = field.kind == MsgField::kCount || field.kind == MsgField::kRepeat;
        if (isCount) EdCheck(MsgReadU32(slot) <= field.limit);
        Write(conn, slot, size);
        slot += field.slotSize;
        if (field.kind == MsgField::kRepeat) {
            for (uint32_t left = MsgReadU32(slot - 4); left; --left)
                slot = WriteFields(conn, fields.subspan(i + 1), slot);
            break;
        }
    }
    return slot;
}

}  // namespace

MsgConn* MsgConnOpen(ExeSocket* socket, uint32_t channelId, MsgConnCallback callback, std::span<const uint8_t, 20> seed,
                     const MsgKeyParams& serverKey) {
    // Without the server's key, anybody could read the passwords, so there is no connection then.
    if (serverKey.version != 1 || serverKey.serverPublic == std::array<uint8_t, 64>{}) {
        LogPrintf(kLogProblem, "MsgConn: no server key");
        return nullptr;
    }
    std::shared_ptr<const MsgChannel> channel = MsgChannelOpen(channelId);
    if (!channel) return nullptr;

    MsgKeyExchange exchange = MsgKeyExchangeCompute(serverKey, seed);
    auto* conn = new MsgConn(socket, std::move(channel), callback);
    conn->secret = exchange.secret;
    Array<uint8_t> hello = {kClientKey, uint8_t(2 + exchange.clientPublic.Count())};
    hello.Append(exchange.clientPublic);
    if (socket) g_msgOutput(socket, hello.Data(), hello.Count());
    return conn;
}

void MsgConnDestroy(MsgConn* conn) { delete conn; }

bool MsgConnReceive(MsgConn* conn, std::span<const uint8_t> data, UserWord user) {
    CountTraffic(MsgTraffic::kReceived, data.size());
    if (!conn->canReceive) return false;
    conn->canReceive = ReceiveHandshake(*conn, data, user) && ReceiveMessages(*conn, data, user);
    return conn->canReceive;
}

void MsgConnSend(MsgConn* conn, std::span<const uint8_t> record) {
    EdCheck(conn && record.size() >= 4);
    if (!conn->sendCipher) return;
    const MsgMessage& message = MsgChannelGetSendDef(*conn->channel, MsgReadU32(record.data()));
    if (record.size() != message.recordSize) MsgDefError(message.list[0]);
    Write(*conn, record.data(), 2);  // the id, which has 4 bytes in the record
    WriteFields(*conn, message.fields, record.data() + 4);
    MsgFlushListAdd(*conn);
}

void MsgConnFlushPending(MsgConn* conn) {
    if (conn->unsentSize) Flush(*conn);
}

void MsgConnSetDelay(MsgConn* conn, bool on) {
    if (conn->socket) SocketSetNagle(conn->socket, on);
}
