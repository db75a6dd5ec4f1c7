// The records that a map's layers are made of: a tag, in most forms a length, then the payload.
//
//     MsReader in(data, MsForm::kBloated);            MsWriter out(bytes, MsForm::kBloated);
//     MsReader lamps = in.Record(kTagLamps);          out.Record(kTagLamps, [&] {
//     auto places = lamps.Many<Vec3>(lamps.U16());        out.U16(places.size()).PutEach(places);
//     in.ExpectTag(kMsTagEnd);                        });
//     if (!lamps.Ok() || !in.Ok()) return nullptr;    out.EmptyRecord(kMsTagEnd);
#pragma once

#include <cmath>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/RtlMath.h"

// Editors save layers in the raw form. Servers deliver the stripped one, whose records have no length. The client
// converts it to the bloated one, which has lengths again.
enum class MsForm : uint32_t { kRaw, kStripped, kBloated };
constexpr uint8_t kMsTagEnd = 255;

// These advance past a record's header, even if they return false because the tag differs or the payload doesn't fit.
bool MsChunkReadTag(MsForm form, ByteCursor& cursor, uint8_t tag, uint32_t* length = nullptr);
bool MsChunkReadAnyTag(MsForm form, ByteCursor& cursor, uint8_t& tag, uint32_t* length = nullptr);
bool MsChunkSkip(MsForm form, ByteCursor& cursor);  // skips the whole record, which must have a length

// Returns where the record's length is. MsChunkWriteEnd replaces that length by the actual one.
uint32_t MsChunkWriteBegin(MsForm form, uint8_t tag, uint32_t length, Array<uint8_t>& out);
void MsChunkWriteEnd(MsForm form, uint32_t lengthAt, Array<uint8_t>& out);

// Reads data that can't be trusted. After a failure, everything that is read is 0 or empty. Check Ok() at the end, and
// in every loop whose count came from the data.
class MsReader {
public:
    explicit MsReader(ByteCursor data, MsForm form = MsForm::kStripped) : m_rest(data), m_form(form) {}

    bool Ok() const { return m_ok; }
    bool Require(bool holds);  // fails unless `holds`; returns Ok()
    ByteCursor Rest() const { return m_rest; }
    // Returns the data that was read since Rest() returned `earlierRest`.
    ByteCursor Since(ByteCursor earlierRest) const { return earlierRest.first(earlierRest.size() - m_rest.size()); }

    template <class T>
    T Get() {
        T value{};
        Require(ByteCursorTake(m_rest, value));
        return value;
    }
    uint8_t U8() { return Get<uint8_t>(); }
    uint16_t U16() { return Get<uint16_t>(); }
    uint32_t U32() { return Get<uint32_t>(); }
    int16_t I16() { return Get<int16_t>(); }
    int32_t I32() { return Get<int32_t>(); }
    // Numbers that aren't finite count as a failure.
    float F32();
    Vec2 Point2() { return {F32(), F32()}; }
    Vec3 Point3() { return {F32(), F32(), F32()}; }

    // Fails unless there is enough data left for `count` values. Call this before you allocate memory for them.
    bool RequireRest(uint64_t count, size_t sizeOfOne) { return Require(count <= m_rest.size() / sizeOfOne); }
    ByteCursor Take(uint64_t size);
    template <class T>
    std::vector<T> Many(uint64_t count) {
        std::vector<T> values(RequireRest(count, sizeof(T)) ? count : 0);
        for (T& value : values) ByteCursorTake(m_rest, value);
        return values;
    }

    bool ExpectTag(uint8_t tag);  // reads the header of the next record, which must have this tag; returns Ok()
    bool NextIs(uint8_t tag) const { return !m_rest.empty() && m_rest[0] == tag; }
    MsReader Record(uint8_t tag);  // skips a whole record with a length, and returns a reader of its payload

private:
    ByteCursor m_rest;
    MsForm m_form;
    bool m_ok = true;
};

// Appends values and records to an array.
class MsWriter {
public:
    explicit MsWriter(Array<uint8_t>& out, MsForm form = MsForm::kStripped) : m_out(out), m_form(form) {}

    MsWriter& Bytes(ByteCursor bytes) {
        m_out.Append(bytes);
        return *this;
    }
    template <class T>
    MsWriter& Put(const T& value) {
        return Bytes(ByteCursorOf(value));
    }
    MsWriter& U8(size_t value) { return Put(uint8_t(value)); }
    MsWriter& U16(size_t value) { return Put(uint16_t(value)); }
    MsWriter& U32(size_t value) { return Put(uint32_t(value)); }
    MsWriter& F32(float value) { return Put(value); }
    template <class Range>
    MsWriter& PutEach(const Range& values) {
        for (const auto& value : values) Put(value);
        return *this;
    }

    template <class WritePayload>
    MsWriter& Record(uint8_t tag, WritePayload writePayload) {
        uint32_t lengthAt = MsChunkWriteBegin(m_form, tag, 0, m_out);
        writePayload();
        if (m_form != MsForm::kStripped) MsChunkWriteEnd(m_form, lengthAt, m_out);
        return *this;
    }
    MsWriter& EmptyRecord(uint8_t tag) {
        return Record(tag, [] {});
    }

private:
    Array<uint8_t>& m_out;
    MsForm m_form;
};
