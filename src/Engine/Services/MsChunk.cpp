#include "Engine/Services/MsChunk.h"

bool MsChunkReadAnyTag(MsForm form, ByteCursor& cursor, uint8_t& tag, uint32_t* length) {
    if (form == MsForm::kStripped) {
        EdCheck(!length);
        return ByteCursorTake(cursor, tag);
    }
    uint32_t size = 0;
    if (cursor.size() < sizeof(tag) + sizeof(size)) return false;
    ByteCursorTake(cursor, tag);
    ByteCursorTake(cursor, size);
    if (length) *length = size;
    return size <= cursor.size();
}

bool MsChunkReadTag(MsForm form, ByteCursor& cursor, uint8_t tag, uint32_t* length) {
    uint8_t found;
    return MsChunkReadAnyTag(form, cursor, found, length) && found == tag;
}

bool MsChunkSkip(MsForm form, ByteCursor& cursor) {
    uint8_t tag;
    uint32_t length;
    if (!MsChunkReadAnyTag(form, cursor, tag, &length)) return false;
    cursor = cursor.subspan(length);
    return true;
}

uint32_t MsChunkWriteBegin(MsForm form, uint8_t tag, uint32_t length, Array<uint8_t>& out) {
    out.Add(tag);
    uint32_t lengthAt = out.Count();
    if (form != MsForm::kStripped) MsWriter(out).U32(length);
    return lengthAt;
}

void MsChunkWriteEnd(MsForm form, uint32_t lengthAt, Array<uint8_t>& out) {
    EdCheck(form != MsForm::kStripped && lengthAt + sizeof(uint32_t) <= out.Count());
    uint32_t length = out.Count() - lengthAt - uint32_t(sizeof(uint32_t));
    std::memcpy(&out[lengthAt], &length, sizeof(length));
}

bool MsReader::Require(bool holds) {
    if (!holds) {
        m_ok = false;
        m_rest = {};
    }
    return m_ok;
}

float MsReader::F32() {
    float value = Get<float>();
    return Require(std::isfinite(value)) ? value : 0;
}

ByteCursor MsReader::Take(uint64_t size) {
    ByteCursor bytes;
    Require(ByteCursorTakeBytes(m_rest, size, bytes));
    return bytes;
}

bool MsReader::ExpectTag(uint8_t tag) { return Require(MsChunkReadTag(m_form, m_rest, tag)); }

MsReader MsReader::Record(uint8_t tag) {
    uint32_t length = 0;
    Require(MsChunkReadTag(m_form, m_rest, tag, &length));
    MsReader payload(Take(length), m_form);
    payload.Require(m_ok);
    return payload;
}
