// The registered protocols, and what the codes of a field list mean.
#pragma once

#include <cstring>
#include <memory>
#include <vector>

#include "Net/Msg/Msg.h"

// A field of a message, as its code tells it.
struct MsgField {
    enum Kind : uint8_t {
        kNumber,
        kBytes,
        kCount,  // of the elements of the list that follows
        kList,
        kText,    // its length comes first, in 16 bits
        kRepeat,  // how often all fields behind it come
    };

    Kind kind;
    uint32_t limit;     // of the number, the count, the length or the repeats
    uint32_t wireSize;  // of one element, for lists and texts
    uint32_t slotSize;  // in the record, where it has room for all it may hold
};

// Fatal when the list breaks a rule or a field takes more than `sizeLimit` bytes.
std::vector<MsgField> MsgParseFields(MsgFieldList list, uint32_t sizeLimit);
uint32_t MsgDefUnpackedSize(std::span<const MsgField> fields);  // of the record

inline uint32_t MsgNumberAt(const uint8_t* slot) {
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
