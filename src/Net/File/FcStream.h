// What a file server sends: messages, and in them one file after the other.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

// All messages, ours and theirs, begin like this.
struct FcMessageHeader {
    uint8_t sequence;  // ours counts up; the server sends back the latest, which tells how long its answers take
    uint8_t type;
    uint16_t size;  // with this header
};
constexpr uint8_t kFcFirstSequence = 0xF1;

struct FcMessage {
    uint8_t type;
    ByteCursor body;  // good until the stream is asked for the next one
};

// Cuts the bytes of one connection into messages.
class FcStream {
public:
    enum class Event {
        kNeedsMore,  // the rest comes again, with more behind it
        kNewSequence,
        kMessage,
        kBroken,
    };
    Event Next(ByteCursor& data, FcMessage& message);
    uint8_t Sequence() const { return m_sequence; }  // the latest that came back

private:
    uint8_t m_sequence = kFcFirstSequence;
    Array<uint8_t> m_large;    // a message that doesn't fit into the socket's buffer, as far as it is here
    uint32_t m_largeSize = 0;  // 0: there is none
};

// A file as it comes. Its checksum is that of the unpacked bytes and of the file id behind them.
struct FcDownload {
    bool IsPossible() const;
    bool Start(ByteCursor body);  // false: no server can mean this
    bool Add(ByteCursor body);
    bool IsComplete() const { return data.Count() == packedSize; }

    uint32_t fileId = 0;
    uint32_t size = 0;
    uint32_t packedSize = 0;  // the same when the file isn't packed
    uint32_t checksum = 0;
    Array<uint8_t> data;
};
