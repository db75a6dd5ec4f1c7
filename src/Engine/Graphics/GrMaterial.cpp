#include "Engine/Graphics/GrMaterial.h"

#include <algorithm>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrMaterialFile.h"
#include "Engine/Graphics/GrTextureSet.h"

namespace {

class CIGrMaterialProgram : public GrIdObject, public GrInterned<CIGrMaterialProgram> {
public:
    CIGrMaterialProgram(GrProgramKind kind, std::span<const uint8_t> itsTokens, std::span<const char* const> names)
        : GrIdObject(kind == GrProgramKind::kPixel ? GrIdType::kPixelProgram : GrIdType::kVertexProgram),
          tokens(itsTokens.begin(), itsTokens.end()),
          texts(names.begin(), names.end()) {
        for (const std::string& text : texts) constants.push_back(text.c_str());
    }
    GrProgramCode Code() const { return {tokens, constants}; }

    std::vector<uint8_t> tokens;
    std::vector<std::string> texts;
    std::vector<const char*> constants;
};

// Materials are interned too: equal ones share a record.
struct Record : CIGrMaterial, GrInterned<Record> {};

std::vector<GrRef<CIGrTexture>> TexturesOf(std::span<const HGrTexture> handles) {
    std::vector<GrRef<CIGrTexture>> textures;
    for (HGrTexture handle : handles) textures.push_back(GrTextureFromHandle(handle));
    return textures;
}

uint32_t ChooseSortOrder(uint32_t order, uint32_t materialFlags, const GrMaterialDesc& desc) {
    EdCheck(order <= kGrSortOverlay);
    bool isTranslucent = desc.flags & kGrDescTranslucent;
    if (order == kGrSortByMaterial) {
        if (materialFlags & kGrMaterialCountsUp)
            order = kGrSortCountsUp;
        else if (materialFlags & kGrMaterialCountsDown)
            order = kGrSortCountsDown;
        else if (materialFlags & kGrMaterialWhereCounted)
            order = kGrSortWhereCounted;
        else
            return isTranslucent ? kGrSortTranslucent : kGrSortOpaque;
    }
    bool isAmongOpaque = order <= kGrSortLastOpaque;
    bool isForShadows = order >= kGrSortCountsUp && order <= kGrSortWhereCounted;
    if (isTranslucent && isAmongOpaque) {
        LogPrintf(kLogProblem, "Sort order %u not valid for translucent material", order);
        return kGrSortTranslucent;
    }
    if (!isTranslucent && !isAmongOpaque && !isForShadows) {
        LogPrintf(kLogProblem, "Sort order %u not valid for opaque material", order);
        return kGrSortOpaque;
    }
    return order;
}

GrRef<CIGrMaterial> MakeRecord(GrRef<GrTextureSet> textures, GrRef<GrMaterialDesc> desc, uint32_t flags,
                               uint32_t sortOrder) {
    bool isFile = desc->File();
    // For a file, kGrSortOpaque is only a placeholder: the file's header has the order (EnsureHeaderRead).
    uint32_t order = isFile ? uint32_t(kGrSortOpaque) : ChooseSortOrder(sortOrder, flags, *desc);
    if (!isFile && !(desc->flags & kGrDescOrderDependent)) flags &= ~uint32_t(kGrMaterialSorts);
    GrContentKey key;
    key.Add(textures).Add(desc).Add(flags).Add(order);
    const GrRef<Record> made = Record::Find(key, [&] {
        auto* record = new Record;
        record->textures = std::move(textures);
        record->desc = std::move(desc);
        record->materialFlags = flags;
        record->sortOrder = order;
        record->isHeaderRead = !isFile;
        return record;
    });
    return GrRef<CIGrMaterial>(made.get());
}

HGrMaterial Wrap(const GrRef<CIGrMaterial>& material) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrMaterial>(material.get(), "HGrMaterial", HandleKey("grmt"));
}

void CheckStageFlags(std::span<const uint32_t> flags) {
    constexpr uint32_t kFromTint = kGrStageColorFromTint | kGrStageAlphaFromTint;
    constexpr uint32_t kFromLight = kGrStageColorFromLight | kGrStageAlphaFromLight;
    bool isOverBlack = std::ranges::any_of(flags, [](uint32_t f) { return f & kGrStageOverBlack; });
    for (uint32_t f : flags) {
        bool hasSelector = f & kGrStageSelector, hasInput = f & (kFromTint | kFromLight);
        if (f & kGrStageHidesTexture) EdCheck(hasSelector);
        EdCheck(hasSelector == hasInput);
        EdCheck(!(f & kGrStageColorFromTint && f & kGrStageColorFromLight));
        EdCheck(!(f & kGrStageAlphaFromTint && f & kGrStageAlphaFromLight));
        if (f & kGrStageOverBlack) EdCheck(!hasSelector);
        if (isOverBlack) EdCheck(!(f & kFromTint));
    }
}

// Makes a stage's flags fit its coordinates. Negative sets are generated, and only these can be projected.
uint32_t StageFlagsFor(uint32_t flags, int32_t coordSet) {
    return coordSet < 0 ? flags | kGrStageNoCoords : flags & ~uint32_t(kGrStageProjected);
}

// Reads a file's header into the material, and waits for the file if necessary. After that, it is settled whether the
// material is valid.
void EnsureHeaderRead(CIGrMaterial& material) {
    if (std::exchange(material.isHeaderRead, true)) return;
    GrMaterialDesc& desc = *material.desc;
    GrMaterialFile& file = *desc.File();
    file.Read(GrWait::kForFile);
    std::optional<GrMaterialFile::Header> header = file.GetHeader();
    if (!header) {
        material.isValid = false;
        return;
    }
    std::string name = file.name.empty() ? "in memory" : FileNameForLog(file.name.c_str());
    if (header->textures != material.textures->Count()) {
        LogPrintf(kLogTrace, "Material expected %u textures but got %u.", header->textures, material.textures->Count());
        if (material.textures->Count() < header->textures) material.isValid = false;
    }
    if (uint32_t cubeMask = material.textures->CubeMask(); cubeMask != header->cubeMask) {
        if (file.name.empty())
            LogPrintf(kLogProblem, "Embedded material texture types 0x%x don't match collage 0x%x!", header->cubeMask,
                      cubeMask);
        else
            LogPrintf(kLogProblem, "Material '%s' texture types 0x%x don't match collage 0x%x!", name.c_str(),
                      header->cubeMask, cubeMask);
    }
    uint32_t transforms = uint32_t(desc.FileToModelTransforms().size());
    if (header->transforms != transforms) {
        LogPrintf(kLogTrace, "Material %s expected %u texture transform indices but got %u.", name.c_str(),
                  header->transforms, transforms);
        if (transforms < header->transforms) material.isValid = false;
    }
    material.sortOrder = header->sortOrder;
    uint32_t flags = GrDescFlagsOfFileMaterial(material.materialFlags) | header->descFlags;
    if (flags != desc.flags) material.desc = GrDescFromFile(GrRef(&file), flags, desc.FileToModelTransforms());
    material.desc->coordSets = header->coordSets;  // the transforms were counted already
}

}  // namespace

GrTextureSet::GrTextureSet(std::vector<GrRef<CIGrTexture>> textures)
    : GrIdObject(GrIdType::kTextureSet),
      m_textures(std::move(textures)),
      m_idsVersion(GrTextureIdsVersion() - 1) {  // out of date, so that the first call of Ids fills `m_ids`
    for (size_t i = 0; i < m_textures.size(); ++i)
        if (m_textures[i]->Data().GetKind() == GrTextureKind::kCube)
            m_cubeMask |= 1u << (i % 32);  // only material files need these bits, and they have 16 of them
}

GrRef<GrTextureSet> GrTextureSet::Make(std::vector<GrRef<CIGrTexture>> textures) {
    GrContentKey key;
    for (const GrRef<CIGrTexture>& texture : textures) {
        EdCheck(bool(texture));
        key.Add(texture);
    }
    return Find(key, [&] { return new GrTextureSet(std::move(textures)); });
}

std::span<const GrTextureId> GrTextureSet::Ids() {
    if (Assign(m_idsVersion, GrTextureIdsVersion())) {
        m_ids.clear();
        for (const GrRef<CIGrTexture>& texture : m_textures) m_ids.push_back(texture->Id());
    }
    return m_ids;
}

bool GrTextureSet::IsReady() const {
    if (!m_isReady)
        m_isReady = std::ranges::all_of(m_textures, [](const auto& texture) { return texture->Data().IsLoaded(); });
    return m_isReady;
}

HGrMaterial GrMaterialCreate(std::span<const GrMaterialStage> stages, uint32_t flags, uint32_t sortOrder) {
    EdCheck(!stages.empty());
    // Drops the layers that are never seen, because a layer above replaces them.
    for (size_t i = stages.size() - 1; i > 0; --i) {
        if (stages[i].op != kGrBlendReplace) continue;
        stages = stages.subspan(i);
        break;
    }
    return Wrap(IGrMaterialCreate(stages, flags, sortOrder));
}

GrRef<CIGrMaterial> IGrMaterialCreate(std::span<const GrMaterialStage> stages, uint32_t flags, uint32_t sortOrder) {
    GrOpsStages layers;
    std::vector<GrRef<CIGrTexture>> textures;
    for (const GrMaterialStage& stage : stages) {
        // A bit for each GrBlend with which kGrStageOpaque has an effect.
        constexpr uint32_t kCanBeOpaque =
            1u << 1 | 1u << 2 | 1u << kGrBlendAddByAlpha | 1u << 5 | 1u << kGrBlendByAlpha | 1u << 8;
        EdCheck(stage.op <= kGrBlendDarken);
        textures.push_back(GrTextureFromHandle(stage.texture));
        layers.ops.push_back(stage.op);
        uint32_t stageFlags = StageFlagsFor(stage.flags, stage.coordSet);
        bool canBeOpaque = kCanBeOpaque >> stage.op & 1;
        if (!canBeOpaque) stageFlags &= ~uint32_t(kGrStageOpaque);
        layers.flags.push_back(stageFlags);
        layers.coordSets.push_back(stage.coordSet);
        layers.transforms.push_back(stage.flags & kGrStageHasTransform ? stage.transform : -1);
    }
    CheckStageFlags(layers.flags);
    return MakeRecord(GrTextureSet::Make(std::move(textures)), GrDescFromOps(std::move(layers), GrDescFlagsOf(flags)),
                      flags, sortOrder);
}

HGrMaterial GrMaterialCreateWithStates(std::span<const GrMaterialPass> passes, uint32_t flags, uint32_t sortOrder) {
    EdCheck(!passes.empty());
    std::vector<GrRef<CIGrTexture>> textures;
    GrPassRecords all;
    for (const GrMaterialPass& pass : passes) {
        std::vector<GrStageRecord>& records = all.emplace_back();
        uint32_t carried = 0;  // flags of earlier stages that all later records of the pass get, too
        for (const GrDeviceStage& state : pass.states) {
            EdCheck(state.colorOp <= kGrStageBumpOp && state.alphaOp <= kGrStageBumpOp);
            GrRef<CIGrTexture> texture = GrTextureFromHandle(state.texture);
            uint32_t stageFlags = StageFlagsFor(state.flags | carried, state.coordSet);
            if (state.colorOp == kGrStageBumpOp || state.alphaOp == kGrStageBumpOp) stageFlags |= kGrStageBump;
            carried |= stageFlags & (kGrStageLit | kGrStageWireframe);
            records.push_back({state.inputs, state.colorOp, state.alphaOp, stageFlags,
                               texture ? int32_t(textures.size()) : -1, state.coordSet,
                               state.flags & kGrStageHasTransform ? state.transform : -1});
            if (texture) textures.push_back(std::move(texture));
        }
        // For a whole pass, these codes mean the same as those by the texture's alpha.
        static constexpr uint8_t kByTextureAlpha[] = {1, 2, 4, 5, 7, 8};
        uint32_t blend = pass.blendCode;
        if (blend >= kGrStageLowestEarlierAlphaOp && blend <= kGrStageHighestEarlierAlphaOp)
            blend = kByTextureAlpha[blend - kGrStageLowestEarlierAlphaOp];
        records.push_back({.inputs = kGrStageUnused,
                           .colorOp = blend,
                           .alphaOp = kGrStagePassEnd,
                           .flags = carried,
                           .texture = -1,
                           .coordSet = kGrStageUnused,
                           .transform = kGrStageUnused});
    }
    return Wrap(MakeRecord(GrTextureSet::Make(std::move(textures)),
                           GrDescFromPassRecords(std::move(all), GrDescFlagsOf(flags)), flags, sortOrder));
}

HGrMaterial GrMaterialCreateFromPrograms(std::span<const GrMaterialProgramPass> passes, uint32_t flags,
                                         uint32_t sortOrder) {
    EdCheck(!passes.empty());
    std::vector<GrRef<CIGrTexture>> textures;
    std::vector<GrRef<GrIdObject>> programs;
    GrPassRecords all;
    auto addProgram = [&](HGrMaterialProgram handle) {
        auto* program = HandleGet<CIGrMaterialProgram>(handle, HandleKey("grmp"));
        if (program) programs.emplace_back(program);
        return program ? program->Id() : kGrNoId;
    };
    for (const GrMaterialProgramPass& pass : passes) {
        EdCheck(pass.pixel && pass.blendCode <= kGrStageBumpOp);
        std::vector<GrStageRecord>& records = all.emplace_back();
        for (const GrMaterialStage& stage : pass.stages) {
            // StageFlagsFor would also remove kGrStageProjected, but that flag has no effect here.
            uint32_t stageFlags = stage.coordSet < 0 ? stage.flags | kGrStageNoCoords : stage.flags;
            records.push_back({kGrInputTextureColor | kGrInputTextureAlpha, kGrBlendReplace, kGrStageKeep, stageFlags,
                               int32_t(textures.size()), stage.coordSet,
                               stage.flags & kGrStageHasTransform ? stage.transform : -1});
            textures.push_back(GrTextureFromHandle(stage.texture));
        }
        records.push_back({.inputs = kGrStageUnused,
                           .colorOp = pass.blendCode,
                           .alphaOp = kGrStagePassEnd,
                           .flags = 0,
                           .texture = -1,
                           .coordSet = kGrStageUnused,
                           .transform = kGrStageUnused,
                           .pixelProgram = {addProgram(pass.pixel)},
                           .vertexProgram = {addProgram(pass.vertex)}});
    }
    return Wrap(MakeRecord(GrTextureSet::Make(std::move(textures)),
                           GrDescFromPrograms(std::move(all), GrDescFlagsOf(flags), std::move(programs)), flags,
                           sortOrder));
}

HGrMaterialProgram GrMaterialProgramCreate(GrProgramKind kind, std::span<const uint8_t> tokens,
                                           std::span<const char* const> constants) {
    EdCheck(!tokens.empty() && PropIsInteractive());
    GrContentKey key;
    key.Add(kind).AddAll(tokens);
    for (const char* name : constants) key.AddAll(std::string_view(name));
    auto program = CIGrMaterialProgram::Find(key, [&] { return new CIGrMaterialProgram(kind, tokens, constants); });
    return HandleCreate<HGrMaterialProgram>(program.get(), "HGrMaterialProgram", HandleKey("grmp"));
}

HGrMaterial GrMaterialCreateFromFile(const char16_t* name, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms, uint32_t flags) {
    GrContentKey key;
    key.Add('n').AddAll(std::u16string_view(name));
    auto file = GrMaterialFile::Find(key, [&] { return new GrMaterialFile(name); });
    file->Read(GrWait::kNever);  // starts reading
    return Wrap(MakeRecord(GrTextureSet::Make(TexturesOf(textures)),
                           GrDescFromFile(file, GrDescFlagsOfFileMaterial(flags), transforms), flags,
                           kGrSortByMaterial));
}

HGrMaterial GrMaterialCreateFromData(std::span<const uint8_t> data, std::span<const HGrTexture> textures,
                                     std::span<const uint32_t> transforms, uint32_t flags) {
    GrContentKey key;
    key.Add('d').AddAll(data);
    auto file = GrMaterialFile::Find(key, [&] { return new GrMaterialFile(data); });
    auto record =
        MakeRecord(GrTextureSet::Make(TexturesOf(textures)),
                   GrDescFromFile(file, GrDescFlagsOfFileMaterial(flags), transforms), flags, kGrSortByMaterial);
    EnsureHeaderRead(*record);
    return Wrap(record);
}

GrRef<CIGrMaterial> GrMaterialFromHandle(HGrMaterial handle) {
    return GrRef(HandleGet<CIGrMaterial>(handle, HandleKey("grmt")));
}

GrMaterialInfo GrMaterialGetInfo(CIGrMaterial& material) {
    EnsureHeaderRead(material);
    const GrMaterialDesc& desc = *material.desc;
    return {.desc = {desc.Id()},
            .descFlags = desc.flags,
            .textureSet = {material.textures->Id()},
            .materialFlags = material.materialFlags,
            .sortOrder = material.sortOrder,
            .coordSets = desc.coordSets,
            .transformCount = desc.transformCount};
}

GrMaterialDescId GrMaterialGetDescIfDrawable(HGrMaterial handle) {
    GrRef<CIGrMaterial> material = GrMaterialFromHandle(handle);
    EdCheck(bool(material));
    GrMaterialDescId desc = GrMaterialGetInfo(*material).desc;
    return material->isValid ? desc : GrMaterialDescId{};
}

bool GrMaterialIsValid(HGrMaterial material) { return bool(GrMaterialGetDescIfDrawable(material)); }

bool IGrMaterialIsReady(const CIGrMaterial& material) {
    if (!material.isValid) return false;
    return !(material.materialFlags & kGrMaterialWaitForTextures) ||
           (material.isHeaderRead && material.textures->IsReady());
}
bool GrMaterialIsReady(HGrMaterial handle) {
    GrRef<CIGrMaterial> material = GrMaterialFromHandle(handle);
    EdCheck(bool(material));
    return IGrMaterialIsReady(*material);
}

void GrMaterialMarkTextures(CIGrMaterial& material, GrDeviceId device, uint32_t shaderLevel) {
    EnsureHeaderRead(material);
    uint32_t needed = 0xFFFFFFFF;  // a bit for each texture; only files say which ones they need
    if (GrMaterialFile* file = material.desc->File())
        if (auto header = file->GetHeader()) {
            const auto& byLevel = header->neededTexturesByShaderLevel;
            needed = byLevel[std::min<size_t>(shaderLevel, std::size(byLevel) - 1)];
        }
    GrIdMarkTextures(device, material.textures->Ids(), needed);
}

// For the back-ends.

std::span<const GrTextureId> DdiTextureSetGet(GrTextureSetId set) { return GrIdGet<GrTextureSet>(set).Ids(); }

GrPassInfo DdiMaterialGetPass(GrMaterialDescId id, uint32_t pass, uint32_t* counts, GrStageRecord* records) {
    auto& desc = GrIdGet<GrMaterialDesc>(id);
    GrPassInfo info = {.descFlags = desc.flags, .isLast = true, .isValid = true};
    if (desc.GetPass(pass, counts, records, info.isLast)) return info;
    // The default pass, which shows only the colour of the light. It has no texture, so the coordSet and the
    // transform, which are the last two numbers of a record, mean nothing.
    counts[pass] = 2;
    records[0] = {kGrInputLightColor, kGrBlendReplace, kGrStageKeep, 0, -1, -1, -1};
    records[1] = {0, kGrBlendReplace, kGrStagePassEnd, 0, -1, -1, -1};
    return {.descFlags = desc.flags, .isLast = true, .isValid = false};
}

GrMaterialChunk DdiMaterialGetChunk(GrMaterialDescId id, uint32_t tag) {
    auto& desc = GrIdGet<GrMaterialDesc>(id);
    EdCheck(desc.File());
    desc.File()->Read(GrWait::kForFile);
    return {desc.File()->FindChunk(tag), desc.flags, desc.FileToModelTransforms()};
}

bool DdiMaterialIsFileBased(GrMaterialDescId id) { return GrIdGet<GrMaterialDesc>(id).File() != nullptr; }
GrProgramCode DdiPixelProgramGet(GrPixelProgramId id) { return GrIdGet<CIGrMaterialProgram>(id).Code(); }
GrProgramCode DdiVertexProgramGet(GrVertexProgramId id) { return GrIdGet<CIGrMaterialProgram>(id).Code(); }
