#include "Net/Msg/MsgDecoder.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/Log.h"
#include "Net/Msg/MsgTable.h"

inline bool MsgDecoder::Take(void* to, uint32_t size) {
    if (m_partialValueBytes == 0 && m_input.size() >= size) {
        memcpy(to, m_input.data(), size);
        m_input = m_input.subspan(size);
        return true;
    }
    uint32_t part = std::min(size - m_partialValueBytes, uint32_t(m_input.size()));
    std::copy_n(m_input.data(), part, static_cast<uint8_t*>(to) + m_partialValueBytes);
    m_input = m_input.subspan(part);
    m_partialValueBytes += part;
    if (m_partialValueBytes < size) return false;
    m_partialValueBytes = 0;
    return true;
}

// m_record consists of 32-bit numbers, so that its fields are aligned. One more makes up for the division.
MsgDecoder::MsgDecoder(std::shared_ptr<const MsgChannel> channel)
    : m_channel(std::move(channel)), m_record(new uint32_t[m_channel->largestReceived / 4 + 1]()) {}

bool MsgDecoder::Decode(std::span<const uint8_t> input, UserWord user) {
    m_input = input;
    auto* record = reinterpret_cast<uint8_t*>(m_record.get());
    while (true) {
        if (!m_message) {
            if (!Take(&m_id, 2)) return true;
            m_message = MsgChannelGetRecvDef(*m_channel, m_id);
            if (!m_message) {
                LogPrintf(kLogProblem, "Unknown message %u on channel %u, after message %u", m_id, m_channel->id,
                          m_record[0]);
                return false;
            }
            m_record[0] = m_id;
            m_slot = record + 4;
            m_field = 0;
        }
        switch (ReadFields()) {
            case Result::kNeedsInput: return true;
            case Result::kBroken:
                LogPrintf(kLogProblem, "Broken message %u on channel %u", m_id, m_channel->id);
                return false;
            case Result::kComplete: break;
        }
        if (!m_message->handler(record, user)) return false;
        m_message = nullptr;
    }
}

MsgDecoder::Result MsgDecoder::ReadFields() {
    const std::vector<MsgField>& fields = m_message->fields;
    while (true) {
        if (m_field == fields.size()) {
            if (m_repeatsLeft == 0) return Result::kComplete;
            --m_repeatsLeft;
            m_field = m_repeatStart;
        }
        if (m_partialValueBytes == 0) ReadNumberFields();  // otherwise, part of the current field has already been read
        if (m_field == fields.size()) continue;

        const MsgField& field = fields[m_field];
        uint32_t size = field.wireSize;
        if (field.kind == MsgField::kList) size *= MsgReadU32(m_slot - 4);  // the count in the previous slot
        if (field.kind == MsgField::kText) {
            if (!m_hasLength && !Take(&m_length, 2)) return Result::kNeedsInput;
            if (m_length >= field.limit) return Result::kBroken;
            m_hasLength = true;
            size *= m_length;
        }
        // A value that is shorter than its slot is followed by zeros.
        if (m_partialValueBytes == 0) memset(m_slot, 0, field.slotSize);
        if (!Take(m_slot, size)) return Result::kNeedsInput;

        m_hasLength = false;
        ++m_field;
        if (field.kind == MsgField::kCount || field.kind == MsgField::kRepeat) {
            uint32_t count = MsgReadU32(m_slot);
            if (count > field.limit) return Result::kBroken;
            if (field.kind == MsgField::kRepeat) {
                m_repeatStart = m_field;
                m_repeatsLeft = count;
                m_field = uint32_t(fields.size());  // so that the first repetition begins, if there is one
            }
        }
        m_slot += field.slotSize;
    }
}

// A fast path for consecutive numbers, as far as they have arrived: most fields are numbers.
void MsgDecoder::ReadNumberFields() {
    const MsgField* field = m_message->fields.data() + m_field;
    const MsgField* end = m_message->fields.data() + m_message->fields.size();
    std::span<const uint8_t> input = m_input;
    uint8_t* slot = m_slot;
    for (; field != end && field->kind == MsgField::kNumber && input.size() >= 4; ++field, slot += 4) {
        uint32_t number = MsgReadU32(input.data()) & field->limit;  // removes the bytes of the next field
        memcpy(slot, &number, 4);
        input = input.subspan(field->wireSize);
    }
    m_field = uint32_t(field - m_message->fields.data());
    m_input = input;
    m_slot = slot;
}

void MsgTable::LogOutOfRange(const uint8_t* record) {
    LogPrintf(kLogProblem, "Message %u ignored: one of its numbers is out of range", MsgReadU32(record));
}
