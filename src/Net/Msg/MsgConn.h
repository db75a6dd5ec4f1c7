// The inside of a connection.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "Base/rtl/List.h"
#include "Net/Msg/MsgDecoder.h"
#include "Net/Msg/MsgKey.h"
#include "Platform/ExeSocket.h"

// Tells when a connection was flushed too often lately.
class MsgFlushLimit {
public:
    void Set(uint32_t windowMs, uint32_t mostFlushes);
    void Record(uint32_t now);
    bool IsReached(uint32_t now);

private:
    void Prune(uint32_t now);

    uint32_t m_window = 0;  // ms; 0: no limit
    uint32_t m_most = 0;
    std::deque<uint32_t> m_times;
};

// Traffic in one direction: a ring of the running totals at the end of the latest intervals in which there was some. A
// rate is the difference of two totals over that of their times.
class MsgRate {
public:
    void Add(uint32_t now, uint32_t bytes);
    uint32_t Get(uint32_t now) const;  // bytes a second

private:
    struct Bucket {
        uint32_t start;
        uint32_t total;
        bool isFilled;
    };
    std::array<Bucket, 8> m_buckets{};
    uint32_t m_current = 0;
};

struct MsgConn {
    MsgConn(ExeSocket* connectedSocket, std::shared_ptr<const MsgChannel> itsChannel, MsgConnCallback itsCallback)
        : socket(connectedSocket), channel(itsChannel), callback(itsCallback), decoder(std::move(itsChannel)) {}

    ExeSocket* socket;
    std::shared_ptr<const MsgChannel> channel;
    MsgConnCallback callback;
    MsgSecret secret;

    bool isReceiving = true;
    std::array<uint8_t, 255> handshake;  // what has come of the server's handshake message
    uint32_t handshakeSize = 0;
    std::optional<CptRc4> receiveCipher;  // from the end of the handshake
    MsgDecoder decoder;

    std::array<uint8_t, kSocketPacketBytes> pending;  // to be sent
    uint32_t pendingSize = 0;
    std::optional<CptRc4> sendCipher;
    MsgFlushLimit flushLimit;
    MsgFlushList* flushList = nullptr;
    Link<MsgConn> flushLink;
};

// How bytes leave. Tests listen here.
extern bool (*g_msgOutput)(ExeSocket* socket, const void* data, uint32_t size);

void MsgFlushListAdd(MsgConn& conn);  // last; to its own list, if it has one
void MsgPerfAdd(MsgTraffic direction, uint32_t bytes);
