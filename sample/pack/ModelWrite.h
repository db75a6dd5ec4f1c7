// Shared by the writers for the two forms of a model file.
#pragma once

#include "Base/rtl/Riff.h"
#include "Engine/Model/Format/MdlSource.h"
#include "sample/pack/ModelFile.h"

class ModelBytes {
public:
    template <class T>
    void Add(const T& record) {
        static_assert(std::is_trivially_copyable_v<T>);
        m_bytes.append(reinterpret_cast<const char*>(&record), sizeof record);
    }
    template <class Range>
    void AddAll(const Range& range) {
        for (const auto& value : range) Add(value);
    }
    template <class T>
    void AddTimesAndValues(const MdlTrack<T>& track) {
        AddAll(track.times);
        AddAll(track.values);
    }
    size_t Size() const { return m_bytes.size(); }
    const std::string& All() const { return m_bytes; }

private:
    std::string m_bytes;
};

template <class Range>
uint32_t CountOf(const Range& range) {
    return uint32_t(std::size(range));
}

template <class T>
void ModelWriteTracks(const std::vector<MdlNamedTrack<T>>& tracks, ModelBytes& out) {
    for (const MdlNamedTrack<T>& track : tracks) {
        out.Add(MdlNamedTrackRecord{track.id, CountOf(track.times)});
        out.AddTimesAndValues(track);
    }
}

std::string ModelWriteChunks(RiffType type, std::initializer_list<std::pair<MdlChunk, std::string>> chunks);
std::string ModelWriteNames(const std::vector<std::u16string>& names);

MdlAnimHeader ModelMakeAnimHeader(const ModelFileAnim& anim);
MdlBoneRecord ModelMakeBoneRecord(const ModelFileAnim& anim, const MdlBone& bone);
void ModelWriteBounds(const ModelFileAnim& anim, ModelBytes& out);
void ModelWriteLinkPoints(const ModelFileAnim& anim, ModelBytes& out);
void ModelWriteVisibility(const ModelFileAnim& anim, ModelBytes& out);
void ModelWriteSequenceBoneSets(const ModelFileAnim& anim, ModelBytes& out);
// Writes the cues. Returns the records of the sequences, which refer to them.
std::vector<MdlSequenceRecord> ModelWriteCuesAndMakeSequences(const ModelFileAnim& anim, ModelBytes& out);
// Writes the groups, particles, triangles and colliders.
void ModelWriteClothShape(const MdlCloth& cloth, ModelBytes& out);

enum class ModelForm { kCompact, kExpanded };  // as servers deliver models, and as the game loads them
std::string ModelWriteGeometry(const ModelRecords& model, ModelForm form);
void ModelWriteCompactMeshes(const ModelFileGeometry& geometry, ModelBytes& out);
void ModelWriteCompactCloth(const ModelFileGeometry& geometry, ModelBytes& out);
