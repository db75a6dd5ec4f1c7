// Turns the stream of received bytes back into messages. A chunk may end anywhere, even inside a number: the next one
// goes on from there.
#pragma once

#include <memory>

#include "Net/Msg/MsgChannel.h"

class MsgDecoder {
public:
    explicit MsgDecoder(std::shared_ptr<const MsgChannel> channel);

    // Calls the handler of each message that becomes complete. False: the rest can't be read, or a handler said so.
    bool Decode(std::span<const uint8_t> input, UserWord user);

private:
    enum class Result { kComplete, kNeedsInput, kBroken };
    Result ReadFields();
    void ReadNumbers();
    bool Take(void* to, uint32_t size);  // false: not all of it is here yet

    std::shared_ptr<const MsgChannel> m_channel;
    std::span<const uint8_t> m_input;
    uint32_t m_taken = 0;  // bytes already read of what Take is asked for

    const MsgMessage* m_message = nullptr;  // the one being read, if any
    uint32_t m_field = 0;
    uint32_t m_repeatStart = 0;
    uint32_t m_repeatsLeft = 0;
    bool m_hasLength = false;  // of the text being read
    uint16_t m_length = 0;
    uint16_t m_id = 0;
    std::unique_ptr<uint32_t[]> m_record;
    uint8_t* m_slot = nullptr;  // where the field goes in the record
};
