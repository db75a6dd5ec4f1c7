// Adds sequences of other files that have the same skeleton. Their keys stay in those files: the model only gets a
// table of all sequences, which says in which file each one is.
#include <map>

#include "Base/rtl/Log.h"
#include "Engine/Model/Expand/MdlDecomp.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/Format/MdlRead.h"

namespace {

constexpr size_t kMostFiles = 255, kMostCues = 255, kMostSequences = 65535, kMostVisibilityKeys = 65535;

// The parts of an expanded animation that are needed for merging.
struct PartialSkeleton {
    MdlAnimHeader header;
    MdlSequenceTable table;
};

std::optional<PartialSkeleton> ReadSkeleton(ByteCursor chunk) {
    constexpr size_t kTime = sizeof(int32_t), kVectorKey = kTime + sizeof(Vec3);
    MsReader in(chunk);
    const auto header = in.Get<MdlAnimHeader>();
    auto skip = [&](uint32_t count, auto sizeOfRest) {
        for (uint32_t i = 0; i < count && in.Ok(); ++i) in.Take(sizeOfRest());
    };
    auto skipTracks = [&](uint32_t count, size_t valueSize) {
        skip(count, [&] { return in.Get<MdlNamedTrackRecord>().keys * (kTime + valueSize); });
    };
    in.Take(header.bounds * sizeof(MdlBoundsRecord) + header.linkPoints * sizeof(MdlLinkRecord) +
            header.bones * sizeof(MdlBoneRecord));
    skip(header.bones, [&] {
        const auto keys = in.Get<MdlBoneKeys>();
        return (size_t(keys.translation) + keys.scale) * kVectorKey + keys.rotation * (kTime + sizeof(Vec4));
    });
    skip(header.visibilityTracks, [&] {
        const uint32_t keys = in.Get<MdlVisibilityRecord>().keys;
        const bool isValid = keys <= kMostVisibilityKeys;
        if (!isValid) LogPrintf(kLogProblem, "PartialSkeleton decomp error");
        in.Require(isValid);
        return keys * kTime;
    });
    MdlSequenceTable table;
    table.cueTimes = in.Many<int32_t>(header.cues);
    table.cueValues = in.Many<uint8_t>(header.cues);
    table.sequences = in.Many<MdlSequenceRecord>(header.sequences);
    skip(header.boneSets, [&] { return in.Get<MdlBoneSetRecord>().bones * sizeof(uint32_t); });
    in.Take(header.soundKeys * (sizeof(uint32_t) + sizeof(MdlSoundKeyRecord)) +
            header.keyedSounds * sizeof(MdlKeyedSoundRecord) + header.textureAnims * sizeof(MdlTextureAnimRecord));
    skip(header.textureAnims, [&] {
        const auto keys = in.Get<MdlTextureAnimKeys>();
        return (size_t(keys.translation) + keys.scale) * kVectorKey;
    });
    skipTracks(header.colorTracks, sizeof(GrArgb));
    skipTracks(uint32_t(header.sizeTracks) + header.floatTracks, sizeof(float));
    skipTracks(header.byteTracks, 1);
    skipTracks(header.vectorTracks, sizeof(Vec4));
    in.Take(header.events * (kTime + sizeof(MdlEventRecord)));
    if (!in.Require(header.version == kMdlVersion && in.Rest().empty())) return {};
    return PartialSkeleton{header, std::move(table)};
}

// Returns an empty chunk, and logs a message, if the stream is missing or isn't a model file.
std::vector<uint8_t> LoadChunk(uint32_t id, MdlStream stream, MdlChunk chunk) {
    HFile file = FileArchiveOpenFile(nullptr, id, stream, kFileRead);
    const MdlChunks chunks(file);
    if (!file)
        LogPrintf(kLogProblem, "MdlBloat: unable to find anim file 0x%x", id);
    else if (chunks.IsFileEmpty())
        LogPrintf(kLogProblem, "MdlBloat: unable to lock file %x", id);
    else if (!chunks.IsModelFile())
        LogPrintf(kLogProblem, "failed to create riff");
    HandleCloseSafe(file);
    const ByteCursor bytes = chunks[chunk];
    return {bytes.begin(), bytes.end()};
}

class Merger {
public:
    Merger(const MdlAnimHeader& header, MdlSequenceMerge& merge)
        : m_header(header), m_merge(merge), m_chain(merge.chain) {}

    // Visits the files in `list`, each followed by the files that it names in turn. Fails at a path: models are
    // expanded by number, so there is no folder in which a path could start.
    bool Walk(ByteCursor list) {
        uint32_t version;
        const bool isKnown = ByteCursorTake(list, version) && version == kMdlListVersion;
        if (!isKnown) return true;  // there is no list, or none that can be read
        for (const std::u16string& name : MdlReadNames(list)) {
            const uint32_t id = FileNameGetId(name.c_str());
            if (!id) return false;
            const bool isLeftOut = !AddTable(id);
            if (isLeftOut) continue;
            m_merge.mergedNames.push_back(name);
            m_chain.push_back(id);
            if (tables.size() > kMostFiles) return false;
            const std::vector<uint8_t> itsList = LoadChunk(id, kMdlStreamSource, kMdlSourceMergedChunk);
            if (!Walk(itsList)) return false;
            m_chain.pop_back();
        }
        return true;
    }

    std::vector<MdlSequenceTable> tables;

private:
    std::optional<PartialSkeleton> Load(uint32_t id) const {
        const bool waitsForThis = std::ranges::count(m_chain, id);  // loading it would never end
        if (waitsForThis || m_chain.size() > kMostFiles) {
            LogPrintf(kLogProblem, "MdlBloat: unable to find anim file 0x%x", id);
            return {};
        }
        if (!FileArchiveHasStream(nullptr, id, kMdlStreamModel))
            MdlBloatWithoutPictures(id, FileLoad(FileIdToName(id)), m_chain);
        return ReadSkeleton(LoadChunk(id, kMdlStreamModel, kMdlAnimChunk));
    }

    const char* FindFault(const std::optional<PartialSkeleton>& other) const {
        if (!other) return "Parse error";
        if (other->header.signature != m_header.signature) return "Model signatures differ";
        if (other->header.bones != m_header.bones) return "Animation counts differ";
        return other->header.visibilitySignature != m_header.visibilitySignature ? "Vis signatures differ" : nullptr;
    }

    // Loads the sequences of a file, or none if it is missing. Returns false, and logs why, if they don't fit.
    bool AddTable(uint32_t id) {
        std::optional<PartialSkeleton> other = Load(id);
        if (const char* fault = FindFault(other)) {
            LogPrintf(kLogProblem, "MdlBloat: %s", fault);
            LogPrintf(kLogProblem, "failed to combine skeleton %#08x", id);
            if (FileExists(id)) return false;
            // The missing file is named in the expanded model all the same. So the loader notices when it has arrived,
            // and expands this model again.
            other.emplace();
        }
        tables.push_back(std::move(other->table));
        return true;
    }

    const MdlAnimHeader& m_header;
    MdlSequenceMerge& m_merge;
    std::vector<uint32_t> m_chain;  // the files in MdlSequenceMerge::chain, then those whose lists are being read
};

// Collects the sequences that the files don't take from others, sorted by id. If several files have a sequence with the
// same id, the first file wins. Sequences beyond kMostSequences are dropped. Returns nothing if a sequence isn't valid.
std::vector<MdlSequenceRecord> ChooseSequences(std::span<const MdlSequenceTable> files) {
    std::vector<MdlSequenceRecord> chosen;
    std::map<uint32_t, size_t> owners;  // the first file with each id
    for (size_t file = 0; file < files.size(); ++file)
        for (MdlSequenceRecord sequence : files[file].sequences) {
            if (sequence.file) continue;
            if (!sequence.id || sequence.firstCue > sequence.endCue || sequence.endCue > files[file].cueTimes.size())
                return {};
            sequence.file = uint8_t(file);
            const size_t owner = owners.emplace(uint32_t(sequence.id), file).first->second;
            if (owner == file) chosen.push_back(sequence);
        }
    std::ranges::stable_sort(chosen, {}, [](const MdlSequenceRecord& sequence) { return sequence.id; });
    if (chosen.size() > kMostSequences) {
        LogPrintf(kLogProblem, "skeleton exceeds maximum sequences after combination");
        chosen.resize(kMostSequences);
    }
    return chosen;
}

// A sequence has only a byte for the index of a cue. If there are too many cues, the cues of other files are left out
// here. The loader takes them from these files, which it needs anyway.
MdlSequenceTable Combine(std::span<const MdlSequenceTable> files) {
    MdlSequenceTable all = {ChooseSequences(files)};
    size_t cues = 0;
    for (const MdlSequenceRecord& sequence : all.sequences) cues += sequence.endCue - sequence.firstCue;
    for (MdlSequenceRecord& sequence : all.sequences) {
        const bool isFromOther = sequence.file != 0;
        if (isFromOther && cues > kMostCues) {
            sequence.firstCue = sequence.endCue = 0;
            continue;
        }
        const MdlSequenceTable& from = files[sequence.file];
        const size_t first = all.cueTimes.size();
        for (size_t cue = sequence.firstCue; cue < sequence.endCue && all.cueTimes.size() < kMostCues; ++cue) {
            all.cueTimes.push_back(from.cueTimes[cue]);
            all.cueValues.push_back(from.cueValues[cue]);
        }
        sequence.firstCue = uint8_t(first);
        sequence.endCue = uint8_t(all.cueTimes.size());
    }
    return all;
}

}  // namespace

bool MdlAddMergedSequences(const MdlAnimHeader& header, MdlSequenceMerge& merge, MdlSequenceTable& table) {
    Merger merger(header, merge);
    if (!merger.Walk(merge.list)) return false;
    auto isEmpty = [](const MdlSequenceTable& other) { return other.sequences.empty(); };
    if (std::ranges::all_of(merger.tables, isEmpty)) return true;
    merger.tables.insert(merger.tables.begin(), std::move(table));
    table = Combine(merger.tables);
    return !table.sequences.empty();
}
