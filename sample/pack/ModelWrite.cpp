#include "sample/pack/ModelWrite.h"

std::string ModelWriteChunks(RiffType type, std::initializer_list<std::pair<MdlChunk, std::string>> chunks) {
    HRiff riff = RiffCreate(type);
    for (const auto& [id, bytes] : chunks) {
        RiffBeginChunk(riff, id).Append(reinterpret_cast<const uint8_t*>(bytes.data()), uint32_t(bytes.size()));
        RiffEndChunk(riff, id);
    }
    Array<uint8_t> file;
    RiffWrite(riff, file);
    HandleClose(riff);
    return {reinterpret_cast<const char*>(file.Data()), file.Count()};
}

std::string ModelWriteNames(const std::vector<std::u16string>& names) {
    ModelBytes out;
    if (names.empty()) return {};
    out.Add(CountOf(names));
    for (const std::u16string& name : names) {
        out.AddAll(name);
        out.Add(u'\0');
    }
    return out.All();
}

MdlAnimHeader ModelMakeAnimHeader(const ModelFileAnim& anim) {
    size_t cues = 0;
    for (const MdlSequence& sequence : anim.sequences) cues += sequence.cues.size();
    return {.version = kMdlVersion,
            .flags = (anim.flags & kMdlAnimCombines ? uint32_t(kMdlHeaderCombines) : 0) |
                     (anim.flags & kMdlAnimHasImpostor ? uint32_t(kMdlHeaderImpostor) : 0),
            .signature = anim.signature,
            .visibilitySignature = anim.visibilitySignature,
            .bounds = CountOf(anim.bounds),
            .sequences = CountOf(anim.sequences),
            .infoFlags = anim.infoFlags,
            .impostorDistance = anim.impostorDistance,
            .attachKey = anim.attachKey,
            .scale = anim.scale,
            .bones = CountOf(anim.bones),
            .lastBoneDepth = int32_t(anim.lastBoneDepth),
            .linkPoints = CountOf(anim.linkPoints),
            .visibilityTracks = CountOf(anim.visibilityTracks),
            .cues = uint16_t(cues),
            .events = uint16_t(anim.events.size()),
            .soundKeys = CountOf(anim.soundKeys),
            .keyedSounds = CountOf(anim.keyedSounds),
            .textureAnims = CountOf(anim.textureAnims),
            .colorTracks = uint16_t(anim.colorTracks.size()),
            .boneSets = uint16_t(anim.boneSets.size()),
            .sizeTracks = uint8_t(anim.sizeTracks.size()),
            .floatTracks = uint8_t(anim.floatTracks.size()),
            .byteTracks = uint8_t(anim.byteTracks.size()),
            .vectorTracks = uint8_t(anim.vectorTracks.size())};
}

MdlBoneRecord ModelMakeBoneRecord(const ModelFileAnim& anim, const MdlBone& bone) {
    // Skeletons for combined models name a bone's parent. In others, it is found by going up from the previous bone.
    const uint32_t place = anim.flags & kMdlAnimCombines ? bone.parent : bone.levelsUp;
    return {bone.pivot, bone.flags | place | bone.linkPoints << 8};
}

void ModelWriteBounds(const ModelFileAnim& anim, ModelBytes& out) {
    uint32_t kind = 0;  // the list has all kinds in their order
    for (const ModelBounds& bounds : anim.bounds) out.Add(ModelKindOfBounds{kind++, bounds});
}

void ModelWriteLinkPoints(const ModelFileAnim& anim, ModelBytes& out) {
    for (const MdlLinkPoint& link : anim.linkPoints)
        out.Add(MdlLinkRecord{link.key, link.position, link.bone, link.visibilityList});
}

void ModelWriteVisibility(const ModelFileAnim& anim, ModelBytes& out) {
    for (const MdlVisibilityTrack& track : anim.visibilityTracks) {
        out.Add(MdlVisibilityRecord{track.requiredTrack, CountOf(track.times), track.isOnAtFirst});
        out.AddAll(track.times);
    }
}

void ModelWriteSequenceBoneSets(const ModelFileAnim& anim, ModelBytes& out) {
    for (const MdlBoneSet& set : anim.boneSets) {
        out.Add(MdlBoneSetRecord{.reserved = 0, .sequence = set.sequence, .set = set.set, .bones = CountOf(set.bones)});
        for (uint32_t bone : set.bones) out.Add(bone + 1);  // the file counts from 1
    }
}

std::vector<MdlSequenceRecord> ModelWriteCuesAndMakeSequences(const ModelFileAnim& anim, ModelBytes& out) {
    std::vector<ModelCue> cues;
    std::vector<MdlSequenceRecord> records;
    for (const MdlSequence& sequence : anim.sequences) {
        const auto first = uint8_t(cues.size());
        cues.insert(cues.end(), sequence.cues.begin(), sequence.cues.end());
        records.push_back({uint8_t(sequence.file), sequence.id, sequence.start, sequence.end, first,
                           uint8_t(cues.size()), sequence.loopOffset, sequence.tag});
    }
    for (const ModelCue& cue : cues) out.Add(int32_t(cue.seconds * kMdlTicksPerSecond + 0.5f));
    for (const ModelCue& cue : cues) out.Add(uint8_t(cue.value));
    return records;
}

void ModelWriteClothShape(const MdlCloth& cloth, ModelBytes& out) {
    out.AddAll(cloth.groups.slotCounts);
    out.AddAll(cloth.groups.slots);
    out.AddAll(cloth.particleGroups);
    const size_t vertexSize = sizeof(Vec3) + cloth.textureSets * sizeof(Vec2);
    out.AddAll(std::span(static_cast<const uint8_t*>(cloth.particles), cloth.particleCount * vertexSize));
    out.AddAll(cloth.indices);
    out.AddAll(cloth.colliders);
}
