// Reads the animation side of model files.
#include <algorithm>
#include <cmath>

#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Format/MdlRead.h"

namespace {

constexpr float kSecondsPerTick = 0.00001f;     // as a factor, it rounds differently from MdlToSeconds
constexpr uint32_t kMostVisibilityTracks = 32;  // a model has a bit for each
constexpr uint32_t kDeepestBone = 25;

class AnimReader {
public:
    AnimReader(const MdlAnimHeader& header, ByteCursor rest, uint32_t mergedFiles, ModelFileAnim& anim)
        : m_header(header), m_in(rest, anim.memory), m_mergedFiles(mergedFiles), m_anim(anim) {}

    MdlFailure Read() {
        struct Section {
            bool (AnimReader::*read)();
            MdlFailure failure;
        };
        static constexpr Section kSections[] = {
            {&AnimReader::ReadBounds, MdlFailure::kBounds},
            {&AnimReader::ReadLinkPoints, MdlFailure::kLinkPoints},
            {&AnimReader::ReadBones, MdlFailure::kBones},
            {&AnimReader::ReadVisibility, MdlFailure::kVisibility},
            {&AnimReader::ReadCues, MdlFailure::kCues},
            {&AnimReader::ReadSequences, MdlFailure::kSequences},
            {&AnimReader::ReadBoneSets, MdlFailure::kBoneSets},
            {&AnimReader::ReadSounds, MdlFailure::kSounds},
            {&AnimReader::ReadTextureAnims, MdlFailure::kTextureAnims},
            {&AnimReader::ReadColorTracks, MdlFailure::kColorTracks},
            {&AnimReader::ReadSizeTracks, MdlFailure::kParticles},
            {&AnimReader::ReadFloatTracks, MdlFailure::kFloatTracks},
            {&AnimReader::ReadByteTracks, MdlFailure::kByteTracks},
            {&AnimReader::ReadVectorTracks, MdlFailure::kVectorTracks},
            {&AnimReader::ReadEvents, MdlFailure::kEvents},
        };
        for (const Section& section : kSections)
            if (!(this->*section.read)()) return section.failure;
        ReadHeader();  // comes last, because some of its values depend on the sections
        return MdlFailure::kNone;
    }

private:
    void ReadHeader();
    bool ReadBounds();
    bool ReadLinkPoints();
    bool ReadBones();
    bool PlaceBone(uint32_t index, std::vector<uint32_t>& chain);
    bool ReadVisibility();
    bool ReadCues();
    bool ReadSequences();
    bool ReadBoneSets();
    bool ReadSounds();
    bool ReadTextureAnims();
    bool ReadColorTracks() { return ReadTracks(m_header.colorTracks, m_anim.colorTracks); }
    bool ReadSizeTracks() { return ReadTracks(m_header.sizeTracks, m_anim.sizeTracks); }
    bool ReadFloatTracks() { return ReadTracks(m_header.floatTracks, m_anim.floatTracks); }
    bool ReadByteTracks() { return ReadTracks(m_header.byteTracks, m_anim.byteTracks); }
    bool ReadVectorTracks() { return ReadTracks(m_header.vectorTracks, m_anim.vectorTracks); }
    template <class T>
    bool ReadTracks(uint32_t count, std::vector<MdlNamedTrack<T>>& tracks);
    bool ReadEvents();

    bool Combines() const { return m_header.flags & kMdlHeaderCombines; }

    const MdlAnimHeader& m_header;
    MdlReader m_in;
    const uint32_t m_mergedFiles;
    ModelFileAnim& m_anim;
    std::span<const ModelCue> m_cues;
};

void AnimReader::ReadHeader() {
    m_anim.infoFlags = m_header.infoFlags;
    m_anim.signature = m_header.signature;
    m_anim.visibilitySignature = m_header.visibilitySignature;
    m_anim.attachKey = m_header.attachKey;
    constexpr float kLargest = 10000;  // the largest that ModelSetScale accepts
    m_anim.scale = m_header.scale > 0 && m_header.scale < kLargest ? m_header.scale : 0;

    // By default, the impostor appears where the model fills only about a tenth of the view, and looks no better than
    // its picture.
    const ModelBounds& bounds = m_anim.bounds[0];
    m_anim.impostorDistance = m_header.impostorDistance;
    if (!(m_anim.impostorDistance > 0)) {
        constexpr float kModelsInHalfView = 500.0f / 96;    // how many times the model fits between middle and edge
        constexpr float kCotangentOfHalfView = 1.3032253f;  // for a field of view of 75 degrees
        constexpr float kNearest = 3000, kFarthest = 16000;
        const float size = std::fmax(2 * bounds.radius, bounds.top);
        const float wanted = size * kModelsInHalfView * kCotangentOfHalfView;
        m_anim.impostorDistance = std::fmin(std::fmax(wanted, kNearest), kFarthest);
    }

    const MdlBone& bone = m_anim.bones[0];
    const bool isStill = m_anim.sequences.size() == 1 && m_anim.visibilityTracks.empty() && m_anim.bones.size() == 1 &&
                         bone.translation.IsEmpty() && bone.rotation.IsEmpty() && bone.scale.IsEmpty() &&
                         m_header.lastBoneDepth >= 0 && m_anim.colorTracks.empty() && m_anim.textureAnims.empty();
    m_anim.flags = 0;
    if (m_header.flags & kMdlHeaderImpostor) m_anim.flags |= kMdlAnimHasImpostor;
    if (!isStill) m_anim.flags |= kMdlAnimIsAnimated;
    if (Combines()) m_anim.flags |= kMdlAnimCombines;
}

// Bounds are stored in the order of their kinds. If the file lacks a kind, the first one that it has is used instead.
// Figures stand on the ground by their radius, and the camera follows their top, so these values must be usable.
bool AnimReader::ReadBounds() {
    constexpr float kLargest = 1e30f;  // still finite after scaling
    // NaN becomes `least`.
    auto limit = [](float length, float least) { return std::fmin(std::fmax(length, least), kLargest); };
    std::vector<MdlBoundsRecord> records;
    if (!m_in.Take(m_header.bounds, records)) return false;
    if (records.empty()) return true;
    size_t next = 0;
    for (uint32_t kind = 0; kind < std::size(m_anim.bounds); ++kind) {
        const bool hasOwn = next < records.size() && records[next].kind == kind;
        const auto& [radius, top, bottom] = hasOwn ? records[next].values : records[0].values;
        m_anim.bounds[kind] = {limit(radius, 0), limit(top, -kLargest), limit(bottom, -kLargest)};
        if (hasOwn) ++next;
    }
    return true;
}

bool AnimReader::ReadLinkPoints() {
    std::vector<MdlLinkRecord> records;
    if (!m_in.Take(m_header.linkPoints, records)) return false;
    for (const MdlLinkRecord& record : records)
        m_anim.linkPoints.push_back({record.key, record.position, record.bone, record.visibilityList});
    return true;
}

bool AnimReader::ReadBones() {
    std::vector<MdlBoneRecord> records;
    if (m_header.bones == 0 || !m_in.Take(m_header.bones, records)) return false;
    std::vector<uint32_t> chain;
    uint32_t linkPoints = 0;
    for (const MdlBoneRecord& record : records) {
        MdlBoneKeys keys;
        MdlBone& bone = m_anim.bones.emplace_back();
        bone.pivot = record.pivot;
        bone.flags = record.flags;
        if (!PlaceBone(uint32_t(m_anim.bones.size() - 1), chain)) return false;
        linkPoints += bone.linkPoints;
        if (!m_in.Take(keys) || !m_in.TakeTrack(keys.translation, bone.translation) ||
            !m_in.TakeTrack(keys.rotation, bone.rotation) || !m_in.TakeTrack(keys.scale, bone.scale))
            return false;
    }
    m_anim.lastBoneDepth = uint32_t(chain.size());
    return linkPoints <= m_anim.linkPoints.size();
}

// Finds the parent of a bone. `chain` leads from a root to the previous bone. The file says how many levels above that
// bone the parent is. A file for combined models has the parent's index instead.
bool AnimReader::PlaceBone(uint32_t index, std::vector<uint32_t>& chain) {
    MdlBone& bone = m_anim.bones[index];
    const uint32_t parentCode = bone.flags & 0xFF;
    size_t above;  // the number of bones in the chain that are above the new bone
    if (Combines()) {
        // `parentCode` is the parent's index, counted from 1.
        above = parentCode ? size_t(std::ranges::find(chain, parentCode - 1) - chain.begin()) + 1 : 0;
        bone.linkPoints = 0;  // counted when files are combined
    } else {
        above = chain.size() - parentCode;
        bone.linkPoints = bone.flags >> 8 & 31;
    }
    // `above` is also too large if the parent isn't in the chain, or if the subtraction has wrapped below 0.
    if (above > chain.size() || above >= kDeepestBone) return false;
    bone.levelsUp = uint32_t(chain.size() - above);
    bone.parent = above ? chain[above - 1] + 1 : 0;
    bone.flags &= ~0x1FFFu;  // the bits that were read above
    chain.resize(above);
    chain.push_back(index);
    return true;
}

bool AnimReader::ReadVisibility() {
    if (m_header.visibilityTracks > kMostVisibilityTracks) return false;
    for (uint32_t i = 0; i < m_header.visibilityTracks; ++i) {
        MdlVisibilityRecord record;
        MdlVisibilityTrack& track = m_anim.visibilityTracks.emplace_back();
        if (!m_in.Take(record) || !m_in.Take(record.keys, track.times)) return false;
        if (record.keys == 1) return false;  // unlike other tracks, these need two keys
        if (!std::ranges::is_sorted(track.times)) return false;
        track.requiredTrack = record.requiredTrack & 31;
        track.isOnAtFirst = record.initialState != 0;
    }
    return true;
}

bool AnimReader::ReadCues() {
    std::vector<int32_t> times;
    std::vector<uint8_t> values;
    if (!m_in.Take(m_header.cues, times) || !m_in.Take(m_header.cues, values)) return false;
    std::span<ModelCue> cues = m_anim.memory.Make<ModelCue>(times.size());
    for (size_t i = 0; i < cues.size(); ++i) cues[i] = {values[i], float(times[i]) * kSecondsPerTick};
    m_cues = cues;
    return true;
}

bool AnimReader::ReadSequences() {
    std::vector<MdlSequenceRecord> records;
    if (m_header.sequences == 0 || !m_in.Take(m_header.sequences, records)) return false;
    for (const MdlSequenceRecord& record : records) {
        const int64_t length = int64_t(record.end) - record.start;
        if (record.file > m_mergedFiles || length < 0 || length > std::numeric_limits<int32_t>::max()) return false;
        if (record.firstCue > record.endCue || record.endCue > m_cues.size()) return false;
        // A loop needs some length. If a sequence should stop at its end, the loop is its last tick.
        const int32_t loopOffset = std::clamp(int32_t(record.loopOffset), 0, std::max(int32_t(length) - 1, 0));
        m_anim.sequences.push_back({record.id, record.file, record.start, record.end, loopOffset, record.tag,
                                    m_cues.subspan(record.firstCue, record.endCue - record.firstCue)});
    }
    return true;
}

bool AnimReader::ReadBoneSets() {
    for (uint32_t i = 0; i < m_header.boneSets; ++i) {
        MdlBoneSetRecord record;
        MdlBoneSet& set = m_anim.boneSets.emplace_back();
        if (!m_in.Take(record) || !m_in.Take(record.bones, set.bones)) return false;
        set.sequence = record.sequence;
        set.set = record.set;
        for (uint32_t& bone : set.bones) {
            if (bone < 1 || bone > m_anim.bones.size()) return false;
            --bone;  // the file counts from 1
        }
    }
    std::ranges::stable_sort(m_anim.boneSets, {}, [](const MdlBoneSet& s) { return std::pair(s.sequence, s.set); });
    return true;
}

bool AnimReader::ReadSounds() {
    std::vector<uint32_t> sequences;
    std::vector<MdlSoundKeyRecord> keys;
    std::vector<MdlKeyedSoundRecord> keyed;
    if (!m_in.Take(m_header.soundKeys, sequences) || !m_in.Take(m_header.soundKeys, keys) ||
        !m_in.Take(m_header.keyedSounds, keyed))
        return false;
    for (size_t i = 0; i < keys.size(); ++i) {
        const MdlSoundKeyRecord& key = keys[i];
        if (key.sound >= m_anim.soundNames.size()) return false;
        m_anim.soundKeys.push_back({sequences[i], key.time, key.sound, key.radius,
                                    Vec3{float(key.offset[0]), float(key.offset[1]), float(key.offset[2])}});
    }
    for (const MdlKeyedSoundRecord& record : keyed) {
        if (record.sound >= m_anim.soundNames.size()) return false;
        m_anim.keyedSounds.push_back({record.key, record.sound});
    }
    std::ranges::stable_sort(m_anim.soundKeys, {},
                             [](const MdlSoundKey& key) { return std::pair(key.sequence, key.time); });
    std::ranges::stable_sort(m_anim.keyedSounds, {}, &MdlKeyedSound::key);
    return true;
}

bool AnimReader::ReadTextureAnims() {
    std::vector<MdlTextureAnimRecord> records;
    if (!m_in.Take(m_header.textureAnims, records)) return false;
    for (const MdlTextureAnimRecord& record : records) {
        MdlTextureAnimKeys keys;
        MdlTextureAnim& anim = m_anim.textureAnims.emplace_back();
        anim = {record.id, record.pivot, record.flags, {}, {}};
        if (!m_in.Take(keys) || !m_in.TakeTrack(keys.translation, anim.translation) ||
            !m_in.TakeTrack(keys.scale, anim.scale))
            return false;
    }
    return true;
}

template <class T>
bool AnimReader::ReadTracks(uint32_t count, std::vector<MdlNamedTrack<T>>& tracks) {
    for (uint32_t i = 0; i < count; ++i) {
        MdlNamedTrackRecord record;
        MdlNamedTrack<T>& track = tracks.emplace_back();
        if (!m_in.Take(record) || !m_in.TakeTrack(record.keys, track)) return false;
        track.id = track.IsEmpty() ? 0 : record.id;  // a track without keys gets no id, so that nothing finds it
    }
    return true;
}

bool AnimReader::ReadEvents() {
    std::vector<int32_t> times;
    std::vector<MdlEventRecord> records;
    if (!m_in.Take(m_header.events, times) || !m_in.Take(m_header.events, records)) return false;
    for (size_t i = 0; i < records.size(); ++i) {
        if (records[i].kind == 0 && records[i].value >= m_anim.modelNames.size()) return false;
        m_anim.events.push_back({times[i], records[i].kind, records[i].value});
    }
    std::ranges::stable_sort(m_anim.events, {}, &MdlEvent::time);
    return true;
}

}  // namespace

MdlFailure MdlReadAnim(ByteCursor chunk, uint32_t mergedFiles, ModelFileAnim& anim) {
    if (chunk.empty()) return MdlFailure::kNone;  // a file may lack this side
    uint32_t version;
    MdlAnimHeader header;
    ByteCursor first = chunk;
    if (!ByteCursorTake(first, version) || version != kMdlVersion) return MdlFailure::kVersion;
    if (!ByteCursorTake(chunk, header)) return MdlFailure::kHeader;
    return AnimReader(header, chunk, mergedFiles, anim).Read();
}

std::vector<std::u16string> MdlReadNames(ByteCursor chunk) {
    uint32_t count;
    std::vector<std::u16string> names;
    if (!ByteCursorTake(chunk, count)) return {};
    for (uint32_t i = 0; i < count; ++i) {
        std::optional<std::u16string> name = StrListNext(chunk);
        if (!name) return {};
        names.push_back(std::move(*name));
    }
    return names;
}
