// Expands the animation side of a model file: decodes the keys, and puts the sections into the order of the expanded
// form.
#include <array>
#include <cmath>
#include <limits>
#include <numbers>

#include "Base/rtl/Log.h"
#include "Engine/Model/Expand/MdlDecomp.h"

namespace {

// Flags in the bytes of an encoded number.
constexpr uint8_t kGoesOn = 0x80;  // another byte follows
constexpr uint8_t kSign = 0x40;    // only in the first byte: an angle decreases, or a time increases more than before

// Rotates about x, then y, then z.
Vec4 ToRotation(const std::array<uint16_t, 3>& angles) {
    constexpr float kPi = std::numbers::pi_v<float>;
    float s[3], c[3];
    for (size_t axis = 0; axis < 3; ++axis) {
        const float half = (float(angles[axis]) * (2 * kPi / 65535) - kPi) / 2;
        s[axis] = std::sin(half);
        c[axis] = std::cos(half);
    }
    return {s[0] * c[1] * c[2] - c[0] * s[1] * s[2], c[0] * s[1] * c[2] + s[0] * c[1] * s[2],
            c[0] * c[1] * s[2] - s[0] * s[1] * c[2], c[0] * c[1] * c[2] + s[0] * s[1] * s[2]};
}

void ExpandTimes(MsReader& in, uint32_t keys, MsWriter& out) {
    uint32_t last = 0, beforeLast = 0;
    for (uint32_t i = 0; i < keys && in.Ok(); ++i) {
        const uint32_t time = ExpandUnsignedDeltaDeltaVLEToDword(in, last, beforeLast);
        out.U32(time);
        beforeLast = last;
        last = time;
    }
}

void ExpandVectors(MsReader& in, uint32_t keys, MsWriter& out) {
    ExpandTimes(in, keys, out);
    out.Bytes(in.Take(keys * sizeof(Vec3)));
}

// Two quaternions stand for each rotation. Each key gets the one that is nearer to the previous key.
void ExpandRotations(MsReader& in, uint32_t keys, MsWriter& out) {
    ExpandTimes(in, keys, out);
    std::array<uint16_t, 3> angles = {};
    Vec4 last = {0, 0, 0, 1};
    for (uint32_t i = 0; i < keys && in.Ok(); ++i) {
        for (uint16_t& angle : angles) angle = ExpandSignedDeltaVLEToWord(in, angle);
        const Vec4 q = ToRotation(angles);
        const float dot = q.x * last.x + q.y * last.y + q.z * last.z + q.w * last.w;
        last = dot < 0 ? Vec4{-q.x, -q.y, -q.z, -q.w} : q;
        out.Put(last);
    }
}

class AnimExpander {
public:
    AnimExpander(MsReader& in, MdlSequenceMerge& merge)
        : m_in(in), m_merge(merge), m_header(MdlTakePartialHeader<MdlAnimHeader>(in, kMdlSourceAnimHeaderSize)) {}

    void Expand(MsWriter out) {
        const ByteCursor bounds = m_in.Take(m_header.bounds * sizeof(MdlBoundsRecord));
        const ByteCursor links = m_in.Take(TakeCount(kMdlLinkPoints, m_header.linkPoints) * sizeof(MdlLinkRecord));
        const Array<uint8_t> bones = TakeBones();
        TakeSequences();
        const ByteCursor boneSets = TakeBoneSets();
        TakeSounds();
        const ByteCursor colors = TakeTracks<uint32_t>(kMdlColorTracks, m_header.colorTracks);
        const Array<uint8_t> textureAnims = TakeTextureAnims();
        const ByteCursor floats = TakeTracks<float>(kMdlFloatTracks, m_header.floatTracks);
        const ByteCursor bytes = TakeTracks<uint8_t>(kMdlByteTracks, m_header.byteTracks);
        const ByteCursor vectors = TakeTracks<Vec4>(kMdlVectorTracks, m_header.vectorTracks);
        const Array<uint8_t> events = TakeEvents();
        const ByteCursor visibility = TakeVisibility();
        const ByteCursor sizes = TakeTracks<float>(kMdlSizeTracks, m_header.sizeTracks);
        if (!m_in.Require(m_in.Rest().empty()) || !m_in.Require(MdlAddMergedSequences(m_header, m_merge, m_table)))
            return;

        const Array<uint8_t> soundKeys = PlaceSoundKeys();
        m_header.sequences = uint32_t(m_table.sequences.size());
        m_header.cues = uint16_t(m_table.cueTimes.size());
        out.Put(m_header).Bytes(bounds).Bytes(links).Bytes(bones).Bytes(visibility);
        out.PutEach(m_table.cueTimes).PutEach(m_table.cueValues).PutEach(m_table.sequences);
        out.Bytes(boneSets).Bytes(soundKeys).Bytes(m_keyedSounds).Bytes(textureAnims);
        out.Bytes(colors).Bytes(sizes).Bytes(floats).Bytes(bytes).Bytes(vectors).Bytes(events);
    }

private:
    bool Has(MdlAnimSection section) const { return m_header.flags & section; }

    // Reads the count at the beginning of a section into `field`. The count has to fit there.
    template <class Field>
    uint32_t TakeCount(MdlAnimSection section, Field& field, uint32_t least = 0) {
        constexpr uint32_t kMost = std::numeric_limits<Field>::max();
        field = Field(Has(section) ? MdlTakeCount(m_in, least, kMost) : 0);
        return field;
    }
    // Returns `count` records as they are stored. `skip` has to read a single record.
    ByteCursor TakeEach(uint32_t count, auto skip) {
        const ByteCursor start = m_in.Rest();
        for (uint32_t i = 0; i < count && m_in.Ok(); ++i) skip();
        return m_in.Since(start);
    }
    // The compact form stores each record with its keys. The expanded form has all records first, then all keys.
    template <class Record, class Keys>
    Array<uint8_t> TakeAnimated(uint32_t count, auto expand) {
        Array<uint8_t> records, keys;
        MsWriter out(keys);
        for (uint32_t i = 0; i < count && m_in.Ok(); ++i) {
            MsWriter(records).Put(m_in.Get<Record>());
            const auto counts = m_in.Get<Keys>();
            out.Put(counts);
            expand(counts, out);
        }
        MsWriter(records).Bytes(keys);
        return records;
    }

    Array<uint8_t> TakeBones() {
        TakeCount(kMdlBones, m_header.bones);
        if (Has(kMdlBones)) m_header.lastBoneDepth = m_in.I32();
        return TakeAnimated<MdlBoneRecord, MdlBoneKeys>(m_header.bones, [&](MdlBoneKeys keys, MsWriter& out) {
            ExpandVectors(m_in, keys.translation, out);
            ExpandRotations(m_in, keys.rotation, out);
            ExpandVectors(m_in, keys.scale, out);
        });
    }
    Array<uint8_t> TakeTextureAnims() {
        const uint32_t count = TakeCount(kMdlTextureAnims, m_header.textureAnims);
        if (Has(kMdlTextureAnims)) m_header.reserved2 = m_in.U32();
        return TakeAnimated<MdlTextureAnimRecord, MdlTextureAnimKeys>(count,
                                                                      [&](MdlTextureAnimKeys keys, MsWriter& out) {
                                                                          ExpandVectors(m_in, keys.translation, out);
                                                                          ExpandVectors(m_in, keys.scale, out);
                                                                      });
    }
    ByteCursor TakeBoneSets() {
        constexpr uint32_t kLeast = 1;  // files without bone sets lack the section
        return TakeEach(TakeCount(kMdlBoneSets, m_header.boneSets, kLeast),
                        [&] { m_in.Take(m_in.Get<MdlBoneSetRecord>().bones * sizeof(uint32_t)); });
    }
    ByteCursor TakeVisibility() {
        return TakeEach(TakeCount(kMdlVisibilityTracks, m_header.visibilityTracks),
                        [&] { m_in.Take(m_in.Get<MdlVisibilityRecord>().keys * sizeof(int32_t)); });
    }
    template <class Value, class Field>
    ByteCursor TakeTracks(MdlAnimSection section, Field& field) {
        return TakeEach(TakeCount(section, field),
                        [&] { m_in.Take(m_in.Get<MdlNamedTrackRecord>().keys * (sizeof(int32_t) + sizeof(Value))); });
    }

    void TakeSequences() {
        m_table.cueTimes = m_in.Many<int32_t>(TakeCount(kMdlCues, m_header.cues));
        m_table.cueValues = m_in.Many<uint8_t>(m_header.cues);
        for (uint32_t i = 0; i < m_header.sequences && m_in.Ok(); ++i)
            m_table.sequences.push_back({.file = 0,
                                         .id = m_in.U32(),
                                         .start = m_in.I32(),
                                         .end = m_in.I32(),
                                         .firstCue = m_in.U8(),
                                         .endCue = m_in.U8(),
                                         .loopOffset = m_in.I32(),
                                         .tag = m_in.U32()});
    }

    Array<uint8_t> TakeEvents() {
        const uint32_t count = TakeCount(kMdlEvents, m_header.events);
        const ByteCursor times = m_in.Take(count * sizeof(int32_t)), kinds = m_in.Take(count),
                         values = m_in.Take(count);
        Array<uint8_t> events;
        MsWriter(events).Bytes(times);
        for (size_t i = 0; i < values.size(); ++i) MsWriter(events).Put(MdlEventRecord{kinds[i], values[i]});
        return events;
    }

    void TakeSounds() {
        if (!Has(kMdlSounds)) return;
        const uint32_t countAndFlags = m_in.U32(), count = countAndFlags & 0xFFFF;
        m_header.keyedSounds = m_in.U32();
        if (countAndFlags & kMdlWideSoundKeys)
            m_soundKeys = m_in.Many<MdlSourceSoundKey<uint16_t>>(count);
        else
            for (const auto& k : m_in.Many<MdlSourceSoundKey<uint8_t>>(count))
                m_soundKeys.push_back({k.time,
                                       k.sequence,
                                       k.sequenceVariant,
                                       k.sound,
                                       k.radius,
                                       {k.offset[0], k.offset[1], k.offset[2]}});
        m_keyedSounds = m_in.Take(m_header.keyedSounds * sizeof(MdlKeyedSoundRecord));
    }

    // Sound keys name their sequences by id. This replaces the ids with indices, which are known only after other files
    // have been merged.
    Array<uint8_t> PlaceSoundKeys() {
        const std::vector<MdlSequenceRecord>& sequences = m_table.sequences;
        std::vector<std::pair<uint32_t, MdlSoundKeyRecord>> keys;
        for (const auto& key : m_soundKeys) {
            const uint32_t id = key.sequence, variant = key.sequenceVariant;
            const auto first = std::ranges::partition_point(sequences, [&](const auto& s) { return s.id < id; });
            const size_t index = size_t(first - sequences.begin()) + variant;
            MdlSoundKeyRecord record = {key.time, key.sound, key.radius, {key.offset[0], key.offset[1], key.offset[2]}};
            if (index < sequences.size() && sequences[index].id == id) {
                keys.emplace_back(index, record);
            } else if (id == kMdlAmbientSequence) {
                record.time = 0;
                keys.emplace_back(kMdlNoSequenceIndex, record);
            } else {
                LogPrintf(kLogProblem, "Model (%#08x): Sound effect missing sequence %u:%u", m_merge.chain.back(), id,
                          variant);
            }
        }
        std::ranges::stable_sort(keys, {},
                                 [](const auto& key) { return std::pair(key.first, int32_t(key.second.time)); });
        m_header.soundKeys = uint32_t(keys.size());
        Array<uint8_t> bytes;
        for (const auto& key : keys) MsWriter(bytes).Put(key.first);
        for (const auto& key : keys) MsWriter(bytes).Put(key.second);
        return bytes;
    }

    MsReader& m_in;
    MdlSequenceMerge& m_merge;
    MdlAnimHeader m_header;
    MdlSequenceTable m_table;
    std::vector<MdlSourceSoundKey<uint16_t>> m_soundKeys;
    ByteCursor m_keyedSounds;
};

// Reads the bytes that follow the first byte of an encoded number. The first byte holds 6 bits of the number, and each
// further byte 7. At most `furtherBytes` may follow, and the last of these can't be above `highestLast`, because the
// result has no room for more bits. Returns nothing, or the number of an error for the log: how many further bytes
// there were before the missing one, or `furtherBytes` if the last one is too high.
std::optional<int> TakeRestOfCode(MsReader& in, uint8_t first, int furtherBytes, uint8_t highestLast, uint32_t& value) {
    value = first & 0x3F;
    uint8_t byte = first;
    for (int taken = 0; byte & kGoesOn; ++taken) {
        byte = in.U8();
        if (!in.Ok()) return taken;
        const bool canGoOn = taken + 1 < furtherBytes;
        if (!in.Require(canGoOn || byte <= highestLast)) return furtherBytes;
        value |= uint32_t(byte & 0x7F) << (6 + 7 * taken);
    }
    return {};
}

}  // namespace

void MdlExpandAnim(MsReader& in, MdlSequenceMerge& merge, Array<uint8_t>& out) {
    AnimExpander(in, merge).Expand(MsWriter(out));
}

uint32_t ExpandUnsignedDeltaDeltaVLEToDword(MsReader& in, uint32_t last, uint32_t beforeLast) {
    constexpr int kGoesBack = 5;
    const uint8_t first = in.U8();
    if (!in.Ok()) return last;  // a missing first byte isn't logged
    uint32_t value;
    std::optional<int> error = TakeRestOfCode(in, first, 4, 0x1F, value);
    const uint32_t expected = last + (last - beforeLast);  // with the same distance as between the previous two
    const uint32_t result = first & kSign ? expected + value : expected - value;
    if (!error && !in.Require(result >= last)) {
        LogPrintf(kLogProblem, "ExpandUnsignedDeltaDeltaVLEToDword() decomp error %u %u %u %u", result, last,
                  beforeLast, value);
        error = kGoesBack;
    }
    if (error) LogPrintf(kLogProblem, "ExpandUnsignedDeltaDeltaVLEToDword() parse error lvl(%d)", *error);
    return result;
}

uint16_t ExpandSignedDeltaVLEToWord(MsReader& in, uint16_t last) {
    if (!in.Ok()) return last;  // an earlier error has been logged
    const uint8_t first = in.U8();
    uint32_t value = 0;
    // Here, a missing first byte is error 0 in the log, and the others are numbered from 1.
    const std::optional<int> error = in.Ok() ? TakeRestOfCode(in, first, 2, 0x7, value) : -1;
    if (error) LogPrintf(kLogProblem, "ExpandSignedDeltaVLEToWord() parse error lvl(%d)", *error + 1);
    return uint16_t(first & kSign ? last - value : last + value);
}
