// Turns the stream of received bytes back into messages. A chunk may end anywhere, even inside a number; the next one
// continues from there.
#pragma once

#include <memory>

#include "Net/Msg/MsgChannel.h"

class MsgDecoder {
public:
    explicit MsgDecoder(std::shared_ptr<const MsgChannel> channel);

    // Calls the handler of each message that is complete. Returns false if the data can't be read, or a handler
    // returned false.
    bool Decode(std::span<const uint8_t> input, UserWord user);

private:
    enum class Result { kComplete, kNeedsInput, kBroken };
    Result ReadFields();
    void ReadNumberFields();
    bool Take(void* to, uint32_t size);  // false: some of it hasn't arrived yet

    std::shared_ptr<const MsgChannel> m_channel;
    std::span<const uint8_t> m_input;
    uint32_t m_partialValueBytes = 0;  // how many bytes the unfinished Take has already read

    const MsgMessage* m_message = nullptr;  // the one being read, if any
    uint32_t m_field = 0;                   // index of the current field
    uint32_t m_repeatStart = 0;             // index of the first repeated field
    uint32_t m_repeatsLeft = 0;
    bool m_hasLength = false;  // m_length is that of the text being read
    uint16_t m_length = 0;
    uint16_t m_id = 0;
    std::unique_ptr<uint32_t[]> m_record;
    uint8_t* m_slot = nullptr;  // the place of the current field in the record
};
