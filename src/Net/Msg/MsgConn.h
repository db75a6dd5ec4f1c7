// Internals of a connection.
#pragma once

#include <array>
#include <deque>
#include <optional>

#include "Base/rtl/List.h"
#include "Net/Msg/MsgDecoder.h"
#include "Net/Msg/MsgKey.h"
#include "Platform/ExeSocket.h"

// Checks whether a connection was flushed too often lately.
class MsgFlushLimit {
public:
    void Set(uint32_t windowMs, uint32_t mostFlushes);
    void Record(uint32_t now);
    bool IsReached(uint32_t now);

private:
    void Prune(uint32_t now);

    uint32_t m_window = 0;         // in ms; 0: no limit
    uint32_t m_mostFlushes = 0;    // how many flushes are allowed within m_window
    std::deque<uint32_t> m_times;  // of the latest flushes
};

// Traffic in one direction. The ring has the running total at the end of each recent interval with any traffic. The
// rate is the difference between two totals, divided by the time between them.
class MsgRate {
public:
    void Add(uint32_t now, uint32_t bytes);
    uint32_t Get(uint32_t now) const;  // bytes per second

private:
    struct Bucket {
        uint32_t start;
        uint32_t total;
        bool isUsed;
    };
    std::array<Bucket, 8> m_buckets{};
    uint32_t m_current = 0;
};

struct MsgConn {
    MsgConn(ExeSocket* connectedSocket, std::shared_ptr<const MsgChannel> itsChannel, MsgConnCallback itsCallback)
        : socket(connectedSocket), channel(itsChannel), callback(itsCallback), decoder(std::move(itsChannel)) {}

    ExeSocket* socket;  // null: nothing is sent
    std::shared_ptr<const MsgChannel> channel;
    MsgConnCallback callback;
    MsgSecret secret;

    bool canReceive = true;
    std::array<uint8_t, 255> handshake;  // the received part of the server's handshake message
    uint32_t handshakeSize = 0;
    std::optional<CptRc4> receiveCipher;  // set at the end of the handshake
    MsgDecoder decoder;

    std::array<uint8_t, kSocketPacketBytes> unsent;  // messages that wait to be sent
    uint32_t unsentSize = 0;
    std::optional<CptRc4> sendCipher;  // set together with receiveCipher
    MsgFlushLimit flushLimit;
    MsgFlushList* flushList = nullptr;
    Link<MsgConn> flushLink;
};

// Sends the bytes. Tests replace this function to see them.
extern bool (*g_msgOutput)(ExeSocket* socket, const void* data, uint32_t size);

void MsgFlushListAdd(MsgConn& conn);  // moves the connection to the end of its flush list, if it has one
void MsgPerfAdd(MsgTraffic direction, uint32_t bytes);
