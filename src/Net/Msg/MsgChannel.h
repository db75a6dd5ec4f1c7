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
        kCount,  // how many elements the following list has
        kList,
        kText,    // its length comes first, in 16 bits
        kRepeat,  // how many times all fields after this one are repeated
    };

    Kind kind;
    uint32_t limit;     // the highest value of the number, count or repeat; for texts, the length with the terminator
    uint32_t wireSize;  // in bytes; for lists and texts, of one element
    uint32_t slotSize;  // bytes in the record, which has room for the longest value
};

// Decodes a field list. It is fatal if the list breaks a rule, or a field takes more than `sizeLimit` bytes.
std::vector<MsgField> MsgParseFields(MsgFieldList list, uint32_t sizeLimit);
uint32_t MsgDefUnpackedSize(std::span<const MsgField> fields);  // the size of the record

inline uint32_t MsgReadU32(const uint8_t* slot) {
    uint32_t number;
    memcpy(&number, slot, sizeof number);
    return number;
}

struct MsgMessage {
    MsgFieldList list;  // empty: not defined
    MsgHandler handler = nullptr;
    std::vector<MsgField> fields;
    uint32_t recordSize = 0;
};

// Complete before the first connection opens and unchanged from then on, so that look-ups need no lock.
struct MsgChannel {
    uint32_t id;
    uint32_t largestReceived = 0;
    std::vector<MsgMessage> sends;  // by message id
    std::vector<MsgMessage> receives;
};
std::shared_ptr<const MsgChannel> MsgChannelOpen(uint32_t id);  // null: not registered
const MsgMessage& MsgChannelGetSendDef(const MsgChannel& channel, uint32_t messageId);
inline const MsgMessage* MsgChannelGetRecvDef(const MsgChannel& channel, uint32_t messageId) {  // null: not defined
    bool isDefined = messageId < channel.receives.size() && !channel.receives[messageId].list.empty();
    return isDefined ? &channel.receives[messageId] : nullptr;
}
