// The registered protocols, and what the codes of a field list mean.
#pragma once

#include <cstring>
#include <memory>
#include <vector>

#include "Net/Msg/Msg.h"

// A field code: its kind in the low 4 bits, the size of a list's elements as a shift in the next 4, and above them its
// limit N: bytes, characters, elements or repeats.
enum class MsgFieldKind : uint32_t {
    kDword = 0,
    kWords1 = 1,
    kWords2 = 2,
    kWords3 = 3,
    kInt = 4,     // N bytes on the wire, 4 in the record
    kBlob = 5,    // N bytes
    kArray = 6,   // the elements that the count before it tells
    kString = 7,  // a 16-bit length and so many characters; N of them in the record, with a terminator
    kIntAlt = 8,
    kBlobAlt = 9,
    kArrayAlt = 10,
    kCount = 11,   // 2 bytes on the wire, 4 in the record
    kRepeat = 12,  // 1 byte on the wire, 4 in the record; all fields behind it come so many times
};
constexpr MsgFieldKind MsgKindOf(uint32_t code) { return MsgFieldKind(code & 15); }
constexpr uint32_t MsgLimitOf(uint32_t code) { return code >> 8; }
constexpr uint32_t MsgBytesOf(uint32_t code, uint32_t elements) { return elements << (code >> 4 & 15); }

// What a field of a fixed size takes on the wire and in the record; 0 for the others.
struct MsgFieldSize {
    uint32_t wire;
    uint32_t record;
};
constexpr MsgFieldSize MsgFixedSizeOf(uint32_t code) {
    uint32_t limit = MsgLimitOf(code);
    switch (MsgKindOf(code)) {
        case MsgFieldKind::kDword:
        case MsgFieldKind::kWords1: return {4, 4};
        case MsgFieldKind::kWords2: return {8, 8};
        case MsgFieldKind::kWords3: return {12, 12};
        case MsgFieldKind::kInt:
        case MsgFieldKind::kIntAlt: return {limit, 4};
        case MsgFieldKind::kBlob:
        case MsgFieldKind::kBlobAlt: return {limit, limit};
        case MsgFieldKind::kCount: return {2, 4};
        case MsgFieldKind::kRepeat: return {1, 4};
        default: return {0, 0};
    }
}

inline uint32_t MsgNumberAt(const uint8_t* slot) {
    uint32_t number;
    memcpy(&number, slot, sizeof number);
    return number;
}

// The size of the record of a message. Fatal when the list breaks a rule or a field takes more than `fieldLimit` bytes.
uint32_t MsgDefUnpackedSize(MsgFieldList fields, uint32_t fieldLimit);

struct MsgMessage {
    MsgFieldList fields;  // empty: not defined
    MsgHandler handler = nullptr;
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
const MsgMessage* MsgChannelGetRecvDef(const MsgChannel& channel, uint32_t messageId);  // null: not defined
