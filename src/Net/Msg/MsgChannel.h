// The registered protocols, and what the codes of a field list mean.
#pragma once

#include <cstring>
#include <memory>
#include <vector>

#include "Net/Msg/Msg.h"

// A field of a message, decoded from its code.
struct MsgField {
    enum Kind : uint8_t {
        kNumber,
        kBytes,
        kCount,  // the number of elements in the following list
        kList,
        kText,    // the length of the text comes first, in 16 bits
        kRepeat,  // the number of times that all following fields are repeated
    };

    Kind kind;
    // The highest value of the number, count or repeat; for texts, the highest length with the terminator.
    uint32_t limit;
    uint32_t wireSize;  // the size in bytes on the wire; for lists and texts, the size of one element
    uint32_t slotSize;  // the size in bytes in the record, which has room for the longest value
};

// Decodes a field list. A list that breaks a rule is fatal, and so is a field that takes more than `sizeLimit` bytes.
std::vector<MsgField> MsgParseFields(MsgFieldList list, uint32_t sizeLimit);
uint32_t MsgDefUnpackedSize(std::span<const MsgField> fields);  // returns the size of the record

inline uint32_t MsgNumberAt(const uint8_t* slot) {
    uint32_t number;
    memcpy(&number, slot, sizeof number);
    return number;
}

struct MsgMessage {
    MsgFieldList list;  // empty: there is no message with this id
    MsgHandler handler = nullptr;
    std::vector<MsgField> fields;
    uint32_t recordSize = 0;
};

// A channel is complete before its first connection opens, and doesn't change from then on, so look-ups need no lock.
struct MsgChannel {
    uint32_t id;
    uint32_t largestReceived = 0;
    std::vector<MsgMessage> sends;  // indexed by message id
    std::vector<MsgMessage> receives;
};
std::shared_ptr<const MsgChannel> MsgChannelOpen(uint32_t id);  // null: the channel isn't registered
const MsgMessage& MsgChannelGetSendDef(const MsgChannel& channel, uint32_t messageId);
// Returns null if there is no such message.
inline const MsgMessage* MsgChannelGetRecvDef(const MsgChannel& channel, uint32_t messageId) {
    bool isDefined = messageId < channel.receives.size() && !channel.receives[messageId].list.empty();
    return isDefined ? &channel.receives[messageId] : nullptr;
}
