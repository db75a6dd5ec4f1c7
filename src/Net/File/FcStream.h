// Reads what a file server sends: messages, which contain one file after the other.
#pragma once

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"

// Every message begins with this header, in both directions.
struct FcMessageHeader {
    uint8_t sequence;  // our sequence number, which the server repeats; this shows how long its answers take
    uint8_t type;
    uint16_t size;  // including this header
};
constexpr uint8_t kFcFirstSequence = 0xF1;

struct FcMessage {
    uint8_t type;
    ByteCursor body;  // valid until the next call of FcStream::Next
};

// Cuts the bytes of one connection into messages.
class FcStream {
public:
    enum class Event {
        kNeedsMore,         // pass the remaining bytes again, followed by newer ones
        kSequenceAnswered,  // the server has answered our latest sequence number
        kMessage,
        kBroken,
    };
    Event Next(ByteCursor& data, FcMessage& message);
    uint8_t AnsweredSequence() const { return m_sequence; }  // the latest sequence number that the server has returned

private:
    uint8_t m_sequence = kFcFirstSequence;
    Array<uint8_t> m_large;           // the received part of a message that doesn't fit into the socket's buffer
    uint32_t m_largeMessageSize = 0;  // 0: there is none
};

// A file that is being received. The checksum covers the unpacked bytes, followed by the file id.
struct FcDownload {
    bool IsPlausible() const;
    bool Start(ByteCursor body);  // false: no honest server sends such values
    bool Add(ByteCursor body);
    bool IsComplete() const { return data.Count() == packedSize; }

    uint32_t fileId = 0;
    uint32_t size = 0;
    uint32_t packedSize = 0;  // equal to `size` if the file isn't packed
    uint32_t checksum = 0;
    Array<uint8_t> data;
};
