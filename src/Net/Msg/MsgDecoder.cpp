#include "Net/Msg/MsgDecoder.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/Log.h"
#include "Net/Msg/MsgTable.h"

MsgDecoder::MsgDecoder(std::shared_ptr<const MsgChannel> channel)
    : m_channel(std::move(channel)), m_record(new uint32_t[m_channel->largestReceived / 4 + 1]) {}

bool MsgDecoder::Decode(std::span<const uint8_t> input, UserWord user) {
    m_input = input;
    auto* record = reinterpret_cast<uint8_t*>(m_record.get());
    while (true) {
        if (!m_message) {
            if (!Take(&m_id, 2)) return true;
            m_message = MsgChannelGetRecvDef(*m_channel, m_id);
            if (!m_message) {
                LogPrintf(2, "Unknown message %u on channel %u", m_id, m_channel->id);
                return false;
            }
            // Handlers may rely on zeros behind a text, in the rest of a list and in missing groups.
            memset(record, 0, m_message->recordSize);
            m_record[0] = m_id;
            m_slot = record + 4;
            m_field = 1;
        }
        switch (ReadFields()) {
            case Result::kNeedsInput: return true;
            case Result::kBroken: LogPrintf(2, "Broken message %u on channel %u", m_id, m_channel->id); return false;
            case Result::kComplete: break;
        }
        if (!m_message->handler(record, user)) return false;
        m_message = nullptr;
    }
}

MsgDecoder::Result MsgDecoder::ReadFields() {
    MsgFieldList fields = m_message->fields;
    while (true) {
        if (m_field == fields.size()) {
            if (m_repeatsLeft == 0) return Result::kComplete;
            --m_repeatsLeft;
            m_field = m_repeatStart;
        }
        uint32_t code = fields[m_field];
        uint32_t limit = MsgLimitOf(code);
        MsgFieldKind kind = MsgKindOf(code);
        MsgFieldSize size = MsgFixedSizeOf(code);
        if (kind == MsgFieldKind::kString) {
            if (!m_hasLength && !Take(&m_length, 2)) return Result::kNeedsInput;
            if (m_length >= limit) return Result::kBroken;
            m_hasLength = true;
            size = {2u * m_length, 2 * limit};
        } else if (kind == MsgFieldKind::kArray || kind == MsgFieldKind::kArrayAlt) {
            uint32_t countCode = fields[m_field - 1];
            size = {MsgBytesOf(countCode, MsgNumberAt(m_slot - 4)), MsgBytesOf(countCode, MsgLimitOf(countCode))};
        }
        if (!Take(m_slot, size.wire)) return Result::kNeedsInput;

        m_hasLength = false;
        ++m_field;
        if (kind == MsgFieldKind::kCount || kind == MsgFieldKind::kRepeat) {
            uint32_t count = MsgNumberAt(m_slot);
            if (count > limit) return Result::kBroken;
            if (kind == MsgFieldKind::kRepeat) {
                m_repeatStart = m_field;
                m_repeatsLeft = count;
                m_field = uint32_t(fields.size());
            }
        }
        m_slot += size.record;
    }
}

bool MsgDecoder::Take(void* to, uint32_t size) {
    uint32_t part = std::min(size - m_taken, uint32_t(m_input.size()));
    std::copy_n(m_input.data(), part, static_cast<uint8_t*>(to) + m_taken);
    m_input = m_input.subspan(part);
    m_taken += part;
    if (m_taken < size) return false;
    m_taken = 0;
    return true;
}

void MsgTable::LogOutOfRange(const uint8_t* record) {
    LogPrintf(2, "Message %u ignored: one of its numbers is out of range", MsgNumberAt(record));
}
