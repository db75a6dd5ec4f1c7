#include "Net/Msg/MsgChannel.h"

#include <algorithm>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Lock.h"

namespace {

constexpr uint32_t kSendFieldLimit = 512;
constexpr uint32_t kReceiveFieldLimit = 4096;
constexpr uint32_t kRecordLimit = 8192;

OsCriticalSection s_lock;
auto& s_channels = *new std::vector<std::shared_ptr<MsgChannel>>;

auto Find(uint32_t id) {
    return std::ranges::find_if(s_channels, [id](const auto& channel) { return channel->id == id; });
}

void Add(std::vector<MsgMessage>& table, MsgFieldList fields, MsgHandler handler, uint32_t fieldLimit) {
    uint32_t size = MsgDefUnpackedSize(fields, fieldLimit);
    EdCheck(size <= kRecordLimit);
    uint16_t id = uint16_t(fields[0]);
    if (id >= table.size()) table.resize(id + 1u);
    EdCheck(table[id].fields.empty());  // else two messages have the same id
    table[id] = {fields, handler, size};
}

}  // namespace

uint32_t MsgDefUnpackedSize(MsgFieldList fields, uint32_t fieldLimit) {
    EdCheck(!fields.empty());
    uint32_t size = 4;
    uint32_t groupStart = 0;
    uint32_t groups = 0;  // 0: no repeat yet
    for (size_t i = 1; i < fields.size(); ++i) {
        uint32_t code = fields[i];
        uint32_t limit = MsgLimitOf(code);
        bool isArray = MsgKindOf(code) == MsgFieldKind::kArray || MsgKindOf(code) == MsgFieldKind::kArrayAlt;
        EdCheck(isArray == (MsgKindOf(fields[i - 1]) == MsgFieldKind::kCount && i > 1));
        switch (MsgKindOf(code)) {
            case MsgFieldKind::kDword:
            case MsgFieldKind::kWords1:
            case MsgFieldKind::kWords2:
            case MsgFieldKind::kWords3: break;
            case MsgFieldKind::kInt:
            case MsgFieldKind::kIntAlt: EdCheck(limit >= 1 && limit <= 4); break;
            case MsgFieldKind::kBlob:
            case MsgFieldKind::kBlobAlt: EdCheck(limit >= 1 && limit <= fieldLimit); break;
            case MsgFieldKind::kCount:
                EdCheck(limit >= 1 && MsgBytesOf(code, limit) <= fieldLimit && i + 1 < fields.size());
                break;
            case MsgFieldKind::kArray:
            case MsgFieldKind::kArrayAlt: size += MsgBytesOf(fields[i - 1], MsgLimitOf(fields[i - 1])); break;
            case MsgFieldKind::kString:
                EdCheck(limit >= 1 && limit <= fieldLimit / 2 && limit % 2 == 0 && MsgBytesOf(code, 1) == 2);
                size += 2 * limit;
                break;
            case MsgFieldKind::kRepeat:
                EdCheck(groups == 0 && limit >= 1 && limit <= 128 && i + 1 < fields.size());
                groups = limit;
                groupStart = size + 4;
                break;
            default: EdCheck(false);
        }
        size += MsgFixedSizeOf(code).record;
    }
    return groups ? groupStart + groups * (size - groupStart) : size;
}

void MsgChannelRegister(uint32_t id, std::span<const MsgFieldList> sends, std::span<const MsgRecvDef> receives) {
    OsLockGuard hold(s_lock);
    if (Find(id) == s_channels.end()) s_channels.push_back(std::make_shared<MsgChannel>(MsgChannel{.id = id}));
    std::shared_ptr<MsgChannel>& channel = *Find(id);
    EdCheck(channel.use_count() == 1);  // else a connection is open on it

    for (MsgFieldList fields : sends) Add(channel->sends, fields, nullptr, kSendFieldLimit);
    for (const MsgRecvDef& def : receives) {
        EdCheck(def.handler);
        Add(channel->receives, def.fields, def.handler, kReceiveFieldLimit);
        channel->largestReceived = std::max(channel->largestReceived, channel->receives[def.fields[0]].recordSize);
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
    EdCheck(messageId < channel.sends.size() && !channel.sends[messageId].fields.empty());
    return channel.sends[messageId];
}

const MsgMessage* MsgChannelGetRecvDef(const MsgChannel& channel, uint32_t messageId) {
    bool isDefined = messageId < channel.receives.size() && !channel.receives[messageId].fields.empty();
    return isDefined ? &channel.receives[messageId] : nullptr;
}
