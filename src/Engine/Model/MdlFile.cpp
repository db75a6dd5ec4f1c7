#include "Engine/Model/MdlFile.h"

#include <algorithm>
#include <optional>

#include "Base/rtl/Log.h"
#include "Engine/Model/Expand/MdlBloat.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/Format/MdlFormat.h"
#include "Engine/Model/Format/MdlRead.h"
#include "Engine/Model/MdlCache.h"

namespace {

MdlCache<ModelFileAnim>& Anims() {
    static auto& s_cache = *new MdlCache<ModelFileAnim>;
    return s_cache;
}
MdlCache<ModelFileGeometry>& Geometries() {
    static auto& s_cache = *new MdlCache<ModelFileGeometry>;
    return s_cache;
}

// Expands the file again from its source in the archive.
bool Expand(uint32_t id, uint32_t flags) {
    HFile source = FileOpenId(id, flags);
    if (!source) return false;
    {  // the contents are released before the file is closed
        MdlFileContents contents(source);
        if (!contents.Bytes().empty()) MdlBloat(id, contents.Bytes());
    }
    HandleClose(source);
    return true;
}

void LogFailure(const std::u16string& name, MdlFailure failure) {
    LogPrintf(kLogProblem, "Model: load failed on '%s' (%u)", FileNameForLog(name.c_str()).c_str(), uint32_t(failure));
}

// Returns whether `anim` has the sequences of a merged file as they are now. When `anim` was expanded, the merged file
// may have been missing, or older. `file` is its number in MdlSequence::file.
bool HasSequencesOf(const ModelFileAnim& merged, uint32_t file, const ModelFileAnim& anim) {
    auto isSame = [](const MdlSequence& a, const MdlSequence& b) {
        return a.id == b.id && a.start == b.start && a.end == b.end;
    };
    for (const MdlSequence& own : merged.sequences) {
        if (own.file) continue;
        // Finds the sequence itself, or one with the same id from another file, which replaces it.
        auto isItOrReplacesIt = [&](const MdlSequence& taken) {
            return taken.file == file ? isSame(taken, own) : taken.id == own.id;
        };
        if (std::ranges::none_of(anim.sequences, isItOrReplacesIt)) return false;
    }
    for (const MdlSequence& taken : anim.sequences) {
        if (taken.file != file) continue;
        auto isIt = [&](const MdlSequence& own) { return !own.file && isSame(own, taken); };
        if (std::ranges::none_of(merged.sequences, isIt)) return false;
    }
    return true;
}

bool IsUpToDate(const ModelFileAnim& anim) {
    for (uint32_t i = 0; i < anim.mergedFiles.size(); ++i)
        if (!HasSequencesOf(*anim.mergedFiles[i], i + 1, anim)) return false;
    return true;
}

// Loads the files from which this one takes sequences. Returns nothing if one of them doesn't fit, unless it is missing
// and no sequence comes from it.
std::optional<std::vector<std::shared_ptr<ModelFileAnim>>> LoadMerged(const ModelFileAnim& anim,
                                                                      const std::vector<std::u16string>& names) {
    std::vector<std::shared_ptr<ModelFileAnim>> files;
    for (const std::u16string& name : names) {
        const std::shared_ptr<ModelFileAnim> file =
            ModelFileLoad(MdlPathFrom(anim.name, name).c_str(), kModelAnim).anim;
        // The other file must have sequences, and as many bones as this one. A file that names itself has no sequences
        // yet, and is refused, too.
        const bool isFit = !file->sequences.empty() && file->bones.size() == anim.bones.size();
        const bool isMissing = !ModelFileIsCached(kModelAnim, file->name.c_str());  // only files that exist are cached
        const bool isNeeded = std::ranges::count(anim.sequences, files.size() + 1, &MdlSequence::file);
        const bool mayStayMissing = isMissing && !isNeeded;
        if (!isFit && !mayStayMissing) return {};
        files.push_back(file);
    }
    return files;
}

// Adds the cues of merged sequences that were left in the other files, because one file can't hold so many.
void CopyMergedCues(ModelFileAnim& anim) {
    for (MdlSequence& sequence : anim.sequences) {
        if (!sequence.file || !sequence.cues.empty()) continue;
        for (const MdlSequence& own : anim.mergedFiles[sequence.file - 1]->sequences)
            if (!own.file && own.id == sequence.id && own.start == sequence.start) sequence.cues = own.cues;
    }
}

// Fills the record only if everything can be read. If not, notes which merged files are missing.
bool ReadAnim(const MdlChunks& chunks, ModelFileAnim& record) {
    ModelFileAnim anim;
    anim.name = record.name;
    anim.soundNames = MdlReadNames(chunks[kMdlSoundNamesChunk]);
    anim.modelNames = MdlReadNames(chunks[kMdlModelNamesChunk]);
    const std::vector<std::u16string> merged = MdlReadNames(chunks[kMdlMergedNamesChunk]);
    auto fail = [&](MdlFailure failure) {
        LogFailure(record.name, failure);
        for (const std::u16string& name : merged) MdlNoteIfMissing(name.c_str(), record.missingFiles);
        return false;
    };
    record.missingFiles.clear();
    const MdlFailure failure = MdlReadAnim(chunks[kMdlAnimChunk], uint32_t(merged.size()), anim);
    if (failure != MdlFailure::kNone) return fail(failure);
    std::optional<std::vector<std::shared_ptr<ModelFileAnim>>> files = LoadMerged(anim, merged);
    if (!files) return fail(MdlFailure::kNoSequences);
    anim.mergedFiles = std::move(*files);
    CopyMergedCues(anim);
    record = std::move(anim);
    return true;
}

void ReadGeometry(const MdlChunks& chunks, ModelFileGeometry& record) {
    ModelFileGeometry geometry;
    geometry.name = record.name;
    geometry.textureNames = MdlReadNames(chunks[kMdlTextureNamesChunk]);
    geometry.materialNames = MdlReadNames(chunks[kMdlMaterialNamesChunk]);
    const MdlFailure failure = MdlReadGeometry(chunks[kMdlGeometryChunk], geometry);
    if (failure == MdlFailure::kNone)
        record = std::move(geometry);
    else
        LogFailure(record.name, failure);
    if (!FileNameGetId(record.name.c_str())) record.flags |= kMdlIsLocal;
}

// Returns true if the model should have an impostor. Small models are drawn faster without one. Flat models have
// nothing to show in the pictures, which are taken from the side.
bool IsWorthAnImpostor(const ModelFileAnim& anim, const ModelFileGeometry& geometry) {
    constexpr float kLowest = 2;
    constexpr size_t kManyIndices = 3 * 100;  // 100 triangles
    size_t indices = 0;
    for (const MdlMesh& mesh : geometry.meshes) indices += mesh.levels[2].size();
    // Emitters stand for their clouds. Collision meshes count, too.
    const size_t elements = geometry.meshes.size() + geometry.streaks.size() + geometry.lightning.size() +
                            geometry.collisions.size() + geometry.emitters.size();
    return std::abs(anim.bounds[0].top - anim.bounds[0].bottom) >= kLowest && (indices >= kManyIndices || elements > 1);
}

// Reads a model file into `anim` and `geometry`, each of which may be null. Returns false if there is no such file.
bool Load(const char16_t* name, ModelFileAnim* anim, ModelFileGeometry* geometry) {
    HFile file = ModelFileOpen(name, kFileRead | kFileReadOnly);
    if (!file) return false;
    std::optional<MdlChunks> chunks(std::in_place, file);
    const uint32_t id = FileNameGetId(name);
    bool isOutdated = false;
    if (anim && chunks->IsModelFile()) isOutdated = !ReadAnim(*chunks, *anim) || !IsUpToDate(*anim);
    if (isOutdated && id) {
        // Makes the expanded form in the archive again. It may come from an older program, or from a time when a merged
        // file was missing or different.
        LogPrintf(kLogNotice, "Model: rebloating '%s'", FileNameForLog(name).c_str());
        chunks.reset();
        Expand(id, kFileRead);
        chunks.emplace(file);
        if (chunks->IsModelFile()) ReadAnim(*chunks, *anim);
    }
    if (!chunks->IsModelFile())
        LogPrintf(kLogProblem, "Model: invalid model file '%s'", FileNameForLog(name).c_str());
    else if (geometry)
        ReadGeometry(*chunks, *geometry);
    // If one side was loaded earlier, the file alone decides about the impostor.
    if (anim && geometry && !geometry->meshes.empty() && !IsWorthAnImpostor(*anim, *geometry))
        anim->flags &= ~uint32_t(kMdlAnimHasImpostor);
    chunks.reset();
    HandleClose(file);
    return true;
}

}  // namespace

ModelFiles ModelFileLoad(const char16_t* name, uint32_t sides) {
    ModelFiles files;
    bool isNewAnim = false, isNewGeometry = false;
    if (sides & kModelAnim) files.anim = Anims().Get(name, isNewAnim);
    const bool isOutdated = files.anim && MdlHaveArrived(files.anim->missingFiles);
    if (isOutdated) {  // the record is empty, but can be read now
        Anims().Forget(name);
        Geometries().Forget(name);
        files.anim = Anims().Get(name, isNewAnim);
    }
    if (sides & kModelGeometry) files.geometry = Geometries().Get(name, isNewGeometry);
    if (!isNewAnim && !isNewGeometry) return files;
    if (!Load(name, isNewAnim ? files.anim.get() : nullptr, isNewGeometry ? files.geometry.get() : nullptr)) {
        // The file may still arrive, so an empty record isn't kept.
        if (isNewAnim) {
            MdlNoteIfMissing(name, files.anim->missingFiles);
            Anims().Forget(name);
        }
        if (isNewGeometry) Geometries().Forget(name);
    }
    return files;
}

void MdlNoteIfMissing(const char16_t* name, std::vector<uint32_t>& missingFiles) {
    if (const uint32_t id = FileNameGetId(name); id && !FileExists(id)) missingFiles.push_back(id);
}
bool MdlHaveArrived(std::span<const uint32_t> missingFiles) {
    return !missingFiles.empty() && std::ranges::all_of(missingFiles, FileExists);
}

bool ModelFileIsCached(ModelFileSides side, const char16_t* name) {
    return side == kModelAnim ? Anims().Has(name) : Geometries().Has(name);
}

void ModelFileSweep() {
    Geometries().Sweep();
    Anims().Sweep();
}

void ModelFileFlush() {
    Geometries().Flush();
    Anims().Flush();
}

HFile MdlOpenStream(const char16_t* name, MdlStream stream, uint32_t flags, int& error) {
    const uint32_t id = FileNameGetId(name);
    if (!id) return FileOpen(name, flags, &error);
    HFile file = FileArchiveOpenFile(nullptr, id, stream, flags, &error);
    if (file || flags & kFileWrite) return file;
    const bool hasSource = Expand(id, flags);
    return hasSource ? FileArchiveOpenFile(nullptr, id, stream, flags, &error) : nullptr;
}

HFile ModelFileOpen(const char16_t* name, uint32_t flags) {
    int error = 0;
    HFile file = MdlOpenStream(name, kMdlStreamModel, flags, error);
    if (!file && !(flags & kFileWrite))
        LogPrintf(kLogProblem, "Model: file '%s' could not be opened (%u)", FileNameForLog(name).c_str(), error);
    return file;
}
