#include "Engine/Model/Expand/MdlBloat.h"

#include <utility>

#include "Base/rtl/Log.h"
#include "Engine/Model/Expand/MdlDecomp.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/Format/ModelTypes.h"

namespace {

void Store(uint32_t id, MdlStream stream, ByteCursor bytes) {
    HFile file = FileArchiveOpenFile(nullptr, id, stream, kFileWrite);
    if (file) FileSetData(file, bytes.data(), uint32_t(bytes.size()));
    HandleCloseSafe(file);
}

bool StorePictures(uint32_t id, const MdlChunks& source) {
    const ByteCursor image = source[kMdlUiImageChunk], mask = source[kMdlUiMaskChunk];
    if (image.empty()) return false;
    Store(id, kMdlStreamUiImpostor, image);
    if (!mask.empty()) Store(id, kMdlStreamUiImpostorMask, mask);
    return true;
}

// Only for the log: identifies the damaged data.
uint32_t Checksum(ByteCursor bytes) {
    uint32_t value = 0xA20B56F5;
    for (uint32_t byte : bytes) value = (value ^ byte ^ byte << 2) << 1;
    return value;
}

class Stream {
public:
    explicit Stream(uint32_t type) : m_riff(RiffCreate(type)) {}
    Stream(const Stream&) = delete;
    ~Stream() { HandleClose(m_riff); }

    void Add(MdlChunk id, ByteCursor bytes) {
        RiffBeginChunk(m_riff, id).Append(bytes);
        RiffEndChunk(m_riff, id);
    }
    void StoreAs(uint32_t id, MdlStream stream) const {
        Array<uint8_t> file;
        RiffWrite(m_riff, file);
        Store(id, stream, file);
    }

private:
    HRiff m_riff;
};

// Chunks that are copied without decoding. Only lists of names lose their version.
void ExpandNames(MsReader& in, Array<uint8_t>& out) {
    in.Require(in.U32() == kMdlListVersion);
    out.Append(in.Rest());
}
void ExpandBlock(MsReader& in, Array<uint8_t>& out) {
    out.Append(in.Rest());
    in.Require(in.U32() == kMdlListVersion);
}
void ExpandOutline(MsReader& in, Array<uint8_t>& out) {
    const ByteCursor start = in.Rest();
    in.Require(in.U32() == kMdlOutlineVersion);
    in.Take(in.U32() * sizeof(ModelOutlinePoint));
    out.Append(in.Since(start));
}
void ExpandObstacles(MsReader& in, Array<uint8_t>& out) {
    ExpandBlock(in, out);  // copies everything; the loop only checks the lengths
    for (uint32_t left = MdlTakeCount(in, 1, kMdlNoLimit); left && in.Ok(); --left)
        in.Take(in.Get<MdlObstacleRecord>().planes * sizeof(GrPlane));
}

class Expansion {
public:
    // Expands the last file of `chain`, for whose sequences the others wait.
    Expansion(std::vector<uint32_t> chain, const MdlChunks& source)
        : m_id(chain.back()),
          m_source(source),
          m_merge{source[kMdlSourceMergedChunk], std::move(chain)},
          m_model(source.FileType()),
          m_collision(kRiffModel) {}

    bool Run() {
        MsReader geometry(m_source[kMdlSourceGeometryChunk]), anim(m_source[kMdlSourceAnimChunk]);
        const uint32_t fileFlags =
            MdlTakePartialHeader<MdlGeometryHeader>(geometry, kMdlSourceGeometryHeaderSize).fileFlags;
        const auto header = MdlTakePartialHeader<MdlAnimHeader>(anim, kMdlSourceAnimHeaderSize);
        const ByteCursor bounds = anim.Take(header.bounds * sizeof(MdlBoundsRecord));

        if (HasMoreThanVersion(kMdlSourceGeometryChunk))
            Convert(kMdlSourceGeometryChunk, m_model, kMdlGeometryChunk, MdlExpandGeometry, fileFlags);
        Convert(kMdlSourceTextureNamesChunk, m_model, kMdlTextureNamesChunk, ExpandNames);
        Convert(kMdlSourceSoundNamesChunk, m_model, kMdlSoundNamesChunk, ExpandNames);
        Convert(kMdlSourceMaterialNamesChunk, m_model, kMdlMaterialNamesChunk, ExpandNames);
        Convert(kMdlSourceModelNamesChunk, m_model, kMdlModelNamesChunk, ExpandNames);
        Convert(kMdlSourceUnusedChunk, m_model, kMdlUnusedChunk, ExpandBlock);
        auto expandAnim = [&](MsReader& in, Array<uint8_t>& out) { MdlExpandAnim(in, m_merge, out); };
        if (HasMoreThanVersion(kMdlSourceAnimChunk)) {
            const bool isExpanded = Convert(kMdlSourceAnimChunk, m_model, kMdlAnimChunk, expandAnim, header.infoFlags);
            if (isExpanded) AddMergedNames();
        }

        Array<uint8_t> flags;
        MsWriter(flags).Put(MdlFlagsRecord{kMdlListVersion, fileFlags, header.infoFlags});
        m_collision.Add(kMdlFlagsChunk, flags);
        Convert(kMdlSourceOutlineChunk, m_collision, kMdlOutlineChunk, ExpandOutline);
        if (!bounds.empty()) {
            Array<uint8_t> chunk;
            MsWriter(chunk).U32(kMdlListVersion).U32(header.bounds).Bytes(bounds);
            m_collision.Add(kMdlBoundsChunk, chunk);
        }
        if (HasMoreThanVersion(kMdlSourceObstaclesChunk))
            Convert(kMdlSourceObstaclesChunk, m_collision, kMdlObstaclesChunk, ExpandObstacles);

        m_model.StoreAs(m_id, kMdlStreamModel);
        m_collision.StoreAs(m_id, kMdlStreamCollision);
        return m_isWhole;
    }

private:
    // These chunks count as missing if there is nothing after their version.
    bool HasMoreThanVersion(MdlChunk id) const { return m_source[id].size() > sizeof(uint32_t); }

    // Returns false if the chunk can't be expanded. `flags` are only for the log.
    bool Convert(MdlChunk from, Stream& stream, MdlChunk to, auto expand, uint32_t flags = 0) {
        const ByteCursor source = m_source[from];
        if (source.empty()) return true;
        MsReader in(source);
        Array<uint8_t> expanded;
        expand(in, expanded);
        if (in.Ok()) {
            stream.Add(to, expanded);
            return true;
        }
        LogPrintf(kLogProblem, "Model Decomp failed on '%#08x' chunk %u size %u flags %x", m_id, uint32_t(from),
                  uint32_t(source.size()), flags);
        LogPrintf(kLogProblem, "checksum %x", Checksum(source));
        m_isWhole = false;
        return false;
    }

    void AddMergedNames() {
        if (m_merge.mergedNames.empty()) return;
        Array<uint8_t> names;
        MsWriter out(names);
        out.U32(m_merge.mergedNames.size());
        for (const std::u16string& name : m_merge.mergedNames) out.PutEach(name).U16(0);
        m_model.Add(kMdlMergedNamesChunk, names);
    }

    const uint32_t m_id;
    const MdlChunks& m_source;
    MdlSequenceMerge m_merge;
    Stream m_model, m_collision;
    bool m_isWhole = true;
};

}  // namespace

bool MdlBloatWithoutPictures(uint32_t id, ByteCursor bytes, std::vector<uint32_t> waitingFiles) {
    const MdlChunks source(bytes);
    if (!source.IsModelFile()) return true;  // there is nothing to expand
    std::vector<uint32_t> chain = std::move(waitingFiles);
    chain.push_back(id);
    return Expansion(std::move(chain), source).Run();
}

bool MdlBloat(uint32_t id, ByteCursor bytes, void** job) {
    // `job` only has to remember whether the first step succeeded, so it points to one of these results.
    static bool s_succeeded = true, s_failed = false;
    const bool hasPictures = RiffGetType(bytes) == kRiffModelWithImpostor;
    if (job && *job) {  // the second step
        const bool isWhole = *static_cast<bool*>(std::exchange(*job, nullptr));
        if (hasPictures) StorePictures(id, MdlChunks(bytes));
        return isWhole;
    }
    const bool isWhole = MdlBloatWithoutPictures(id, bytes);
    if (hasPictures && job)
        *job = isWhole ? &s_succeeded : &s_failed;
    else if (hasPictures)
        StorePictures(id, MdlChunks(bytes));
    return isWhole;
}

bool MdlBloatDownloaded(uint32_t id, ByteCursor source, Array<uint8_t>&, void** job) {
    return MdlBloat(id, source, job);
}

bool IMdlDecompUnpackUiImpostor(uint32_t id) {
    HFile file = FileOpenId(id, kFileRead);
    if (!file) return false;
    const MdlChunks source(file);
    HandleClose(file);
    if (source.IsFileEmpty()) LogPrintf(kLogProblem, "IMdlDecompUnpackUiImpostor: unable to lock file %x", id);
    return StorePictures(id, source);
}
