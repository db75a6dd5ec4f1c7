#include "Net/Msg/MsgChannel.h"

#include <algorithm>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Lock.h"

namespace {

// The largest fields and records, in bytes.
constexpr uint32_t kMaxSentFieldBytes = 512;
constexpr uint32_t kMaxReceivedFieldBytes = 4096;
constexpr uint32_t kMaxRecordBytes = 8192;

OsCriticalSection s_lock;
auto& s_channels = *new std::vector<std::shared_ptr<MsgChannel>>;

auto Find(uint32_t id) {
    return std::ranges::find_if(s_channels, [id](const auto& channel) { return channel->id == id; });
}

void Add(std::vector<MsgMessage>& table, MsgFieldList list, MsgHandler handler, uint32_t fieldLimit) {
    std::vector<MsgField> fields = MsgParseFields(list, fieldLimit);
    uint32_t size = MsgDefUnpackedSize(fields);
    EdCheck(size <= kMaxRecordBytes);
    uint16_t id = uint16_t(list[0]);
    if (id >= table.size()) table.resize(id + 1u);
    EdCheck(table[id].list.empty());  // each message needs an id of its own
    table[id] = {list, handler, std::move(fields), size};
}

}  // namespace

std::vector<MsgField> MsgParseFields(MsgFieldList list, uint32_t sizeLimit) {
    EdCheck(!list.empty());
    std::vector<MsgField> fields;
    bool hasRepeat = false;
    for (size_t i = 1; i < list.size(); ++i) {
        // A code has the kind in its low 4 bits, and a limit from bit 8 up. For numbers and bytes, this is their size.
        // For texts and lists, the 4 bits in between hold the size of an element, as a power of 2.
        uint32_t limit = list[i] >> 8;
        uint32_t elementSize = 1u << (list[i] >> 4 & 15);
        switch (list[i] & 15) {
            case kMsgCodeDword:
            case kMsgCodeWords1: fields.push_back({MsgField::kNumber, 0xFFFFFFFF, 4, 4}); break;
            case kMsgCodeWords2: fields.push_back({MsgField::kBytes, 0, 8, 8}); break;
            case kMsgCodeWords3: fields.push_back({MsgField::kBytes, 0, 12, 12}); break;
            case kMsgCodeInt:
            case kMsgCodeIntAlt:
                EdCheck(limit >= 1 && limit <= 4);
                fields.push_back({MsgField::kNumber, 0xFFFFFFFF >> (32 - 8 * limit), limit, 4});
                break;
            case kMsgCodeBlob:
            case kMsgCodeBlobAlt: fields.push_back({MsgField::kBytes, 0, limit, limit}); break;
            case kMsgCodeString:
                EdCheck(limit % 2 == 0 && elementSize == 2);  // even, so that the next slot is aligned
                fields.push_back({MsgField::kText, limit, 2, 2 * limit});
                break;
            case kMsgCodeCount: {
                ++i;  // the next code is the list's own, and says nothing new
                EdCheck(i < list.size());
                const uint32_t kind = list[i] & 15;
                EdCheck(kind == kMsgCodeArray || kind == kMsgCodeArrayAlt);
                fields.push_back({MsgField::kCount, limit, 2, 4});
                fields.push_back({MsgField::kList, limit, elementSize, limit * elementSize});
                break;
            }
            case kMsgCodeRepeat:
                EdCheck(!hasRepeat && limit >= 1 && limit <= 128 && i + 1 < list.size());
                hasRepeat = true;
                fields.push_back({MsgField::kRepeat, limit, 1, 4});
                break;
            default: EdCheck(false);
        }
        EdCheck(fields.back().slotSize >= 1 && fields.back().slotSize <= sizeLimit);
    }
    return fields;
}

uint32_t MsgDefUnpackedSize(std::span<const MsgField> fields) {
    constexpr uint32_t kIdSize = 4;
    uint32_t size = kIdSize;
    for (size_t i = 0; i < fields.size(); ++i) {
        size += fields[i].slotSize;
        if (fields[i].kind == MsgField::kRepeat)
            return size + fields[i].limit * (MsgDefUnpackedSize(fields.subspan(i + 1)) - kIdSize);
    }
    return size;
}

void MsgChannelRegister(uint32_t id, std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives) {
    OsLockGuard hold(s_lock);
    if (Find(id) == s_channels.end()) s_channels.push_back(std::make_shared<MsgChannel>(MsgChannel{.id = id}));
    std::shared_ptr<MsgChannel>& channel = *Find(id);
    EdCheck(channel.use_count() == 1);  // no connection may be open on the channel

    for (MsgFieldList list : sends) Add(channel->sends, list, nullptr, kMaxSentFieldBytes);
    for (const MsgRecvDef& def : receives) {
        EdCheck(def.handler);
        Add(channel->receives, def.list, def.handler, kMaxReceivedFieldBytes);
        channel->largestReceived = std::max(channel->largestReceived, channel->receives[def.list[0]].recordSize);
    }
}

void MsgChannelUnregister(uint32_t id) {
    OsLockGuard hold(s_lock);
    if (auto channel = Find(id); channel != s_channels.end()) s_channels.erase(channel);
}

std::shared_ptr<const MsgChannel> MsgChannelOpen(uint32_t id) {
    OsLockGuard hold(s_lock);
    auto channel = Find(id);
    return channel == s_channels.end() ? nullptr : *channel;
}

const MsgMessage& MsgChannelGetSendDef(const MsgChannel& channel, uint32_t messageId) {
    EdCheck(messageId < channel.sends.size() && !channel.sends[messageId].list.empty());
    return channel.sends[messageId];
}
