#include "Engine/Graphics/GrMaterialDesc.h"

#include <algorithm>

#include "Engine/Graphics/GrMaterialFile.h"

namespace {

// The flags that follow from a material's stages. Materials made from programs have to set them.
constexpr uint32_t kImpliedByStages = kGrDescReadsTint | kGrDescLit;

constexpr GrFlagPair kForAllMaterials[] = {{kGrMaterialTestsAlpha, kGrDescTestsAlpha},
                                           {kGrMaterialIgnoresDepth, kGrDescNoDepthTest},
                                           {kGrMaterialKeepsDepth, kGrDescNoDepthWrite}};
constexpr GrFlagPair kNotForFiles[] = {
    {kGrMaterialNoColor, kGrDescNoColor},
    {kGrMaterialOnlyAlpha, kGrDescOnlyAlpha},
    {kGrMaterialReadsTint, kGrDescReadsTint},
    {kGrMaterialLit, kGrDescLit},
    {kGrMaterialTwoLights, kGrDescNeedsVertexShader | kGrDescTwoLights},
    {kGrMaterialFarthest, kGrDescNeedsVertexShader | kGrDescFarthest},
};
// If a material has several of these flags, only the first one is used.
constexpr GrFlagPair kStencils[] = {{kGrMaterialCountsUp, kGrDescCountsUp},
                                    {kGrMaterialCountsDown, kGrDescCountsDown},
                                    {kGrMaterialWhereCounted, kGrDescWhereCounted}};

bool BlendsInAnyOrder(uint32_t code) { return code == kGrBlendAdd || code == kGrBlendModulate; }
// With the codes 1 and 2, the alpha decides whether a pixel is drawn at all. No pixel is translucent.
bool IsOpaque(uint32_t code) { return code == kGrBlendReplace || code == 1 || code == 2; }

// Updates the numbers of coordinate sets and transforms that the material needs.
void CountCoords(GrMaterialDesc& desc, int32_t coordSet, int32_t transform) {
    if (coordSet >= 0 && coordSet != kGrStageUnused) desc.coordSets = std::max(desc.coordSets, uint32_t(coordSet) + 1);
    if (transform >= 0) desc.transformCount = std::max(desc.transformCount, uint32_t(transform) + 1);
    if (coordSet == kGrStageCoordsFromNormal || coordSet == kGrStageCoordsFromReflection)
        desc.flags |= kGrDescGeneratedCoords;
}

// Fills in what a stage reads. The planner leaves this open, because it follows from the stage's flags and from whether
// it is the first in its pass.
void CompleteInputs(GrStageRecord& record, bool isFirst) {
    uint32_t f = record.flags;
    bool hasTexture = record.texture >= 0;
    record.inputs = 0;
    if (!hasTexture) {
        if (f & kGrStageColorFromLight)
            record.inputs |= kGrInputLightColor;
        else if (f & kGrStageColorFromTint)
            record.inputs |= kGrInputTintColor;
        else
            record.colorOp = kGrStageKeep;
        if (record.alphaOp == kGrStageKeep) return;
        if (f & kGrStageAlphaFromLight)
            record.inputs |= kGrInputLightAlpha;
        else if (f & kGrStageAlphaFromTint)
            record.inputs |= kGrInputTintAlpha;
        else
            record.alphaOp = kGrStageKeep;
        return;
    }
    record.inputs |= kGrInputTextureColor;
    if (isFirst) {
        if (f & kGrStageColorFromLight)
            record.inputs |= GrAsSecondArgument(kGrInputLightColor);
        else if (f & (kGrStageColorFromTint | kGrStageOverBlack))
            record.inputs |= GrAsSecondArgument(kGrInputTintColor);
        else
            record.colorOp = kGrBlendReplace;
    }
    if (record.alphaOp == kGrStageKeep) return;
    record.inputs |= kGrInputTextureAlpha;
    if (!isFirst) return;
    if (f & kGrStageAlphaFromLight)
        record.inputs |= GrAsSecondArgument(kGrInputLightAlpha);
    else if (f & kGrStageAlphaFromTint)
        record.inputs |= GrAsSecondArgument(kGrInputTintAlpha);
    else
        record.alphaOp = kGrBlendReplace;
}

// Plans a pass for the number of stages that the device can combine. `textures` has the texture of each layer, or is
// empty.
bool PlanPass(const GrOpsStages& stages, std::span<const int32_t> textures, uint32_t pass, uint32_t* counts,
              GrStageRecord* records, bool& isLast) {
    if (!GrStagePlan({uint32_t(stages.ops.size()), stages.ops.data(), stages.flags.data()}, pass, counts, records,
                     isLast))
        return false;
    for (uint32_t i = 0; i < counts[pass]; ++i) {
        GrStageRecord& record = records[i];
        bool isEnd = i + 1 == counts[pass];
        if (!isEnd) CompleteInputs(record, i == 0);
        if (record.texture < 0) {
            record.coordSet = kGrStageUnused;  // -1 would mean generated coordinates
            record.transform = -1;
            continue;
        }
        uint32_t layer = uint32_t(record.texture);  // the planner stores the layer there
        record.coordSet = stages.coordSets[layer];
        record.transform = stages.transforms[layer];
        if (!textures.empty()) record.texture = textures[layer];
    }
    return true;
}

class OpsDesc : public GrMaterialDesc {
public:
    OpsDesc(GrOpsStages itsStages, uint32_t descFlags) : GrMaterialDesc(descFlags), stages(std::move(itsStages)) {
        bool isWhollyOpaque = true, hasSameOps = true;
        for (size_t i = 0; i < stages.ops.size(); ++i) {
            uint32_t f = stages.flags[i];
            CountCoords(*this, stages.coordSets[i], f & kGrStageHasTransform ? stages.transforms[i] : -1);
            if (f & kGrStageOverBlack)
                flags |= kGrDescOverBlack;
            else if (f & (kGrStageColorFromTint | kGrStageAlphaFromTint))
                flags |= kGrDescReadsTint;
            if (f & (kGrStageColorFromLight | kGrStageAlphaFromLight)) flags |= kGrDescLit;
            if (f & kGrStageWireframe) flags |= kGrDescHasWireframe;
            if (!(f & kGrStageOpaque)) isWhollyOpaque = false;
            if (stages.ops[i] != stages.ops[0]) hasSameOps = false;
        }
        uint32_t first = stages.ops.front(), last = stages.ops.back();
        const bool endsOpaque = last == 1 || last == 2;  // the variants of kGrBlendReplace, but not itself
        if (IsOpaque(first) || endsOpaque || isWhollyOpaque) return;
        flags |= kGrDescTranslucent;
        if (!BlendsInAnyOrder(first) || !hasSameOps) flags |= kGrDescOrderDependent;
    }
    bool GetPass(uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast) override {
        return PlanPass(stages, {}, pass, counts, records, isLast);
    }

    GrOpsStages stages;
};

class RecordsDesc : public GrMaterialDesc {
public:
    RecordsDesc(GrPassRecords itsPasses, uint32_t descFlags, std::vector<GrRef<GrIdObject>> itsPrograms)
        : GrMaterialDesc(descFlags), passes(std::move(itsPasses)), programs(std::move(itsPrograms)) {
        uint32_t usedSets = 0;
        for (const auto& pass : passes)
            for (const GrStageRecord& record : pass) {
                if (record.alphaOp == kGrStagePassEnd) continue;
                CountCoords(*this, record.coordSet, record.flags & kGrStageHasTransform ? record.transform : -1);
                const bool usesSet = record.coordSet >= 0 && record.coordSet < 32;  // kGrStageUnused is larger
                if (usesSet) usedSets |= 1u << record.coordSet;
                if (record.flags & kGrStageBump) flags |= kGrDescBump;
                if (record.flags & kGrStageWireframe) flags |= kGrDescHasWireframe;
                if (!programs.empty()) continue;
                if (record.inputs & kGrInputTint) flags |= kGrDescReadsTint;
                if (record.inputs & kGrInputLight) flags |= kGrDescLit;
            }
        if (programs.empty()) {
            EdCheck(usedSets == (1u << coordSets) - 1);  // every set up to the highest is used
            FindBlending();
        } else {
            FindProgramBlending();
        }
    }
    bool GetPass(uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast) override {
        EdCheck(pass < passes.size());
        const std::vector<GrStageRecord>& own = passes[pass];
        if (counts[pass] < own.size()) return false;
        std::ranges::copy(own, records);
        counts[pass] = uint32_t(own.size());
        isLast = pass + 1 == passes.size();
        return true;
    }

    GrPassRecords passes;
    std::vector<GrRef<GrIdObject>> programs;

private:
    static uint32_t BlendOf(const std::vector<GrStageRecord>& pass) { return pass.back().colorOp; }

    void FindBlending() {
        bool isTranslucent = false;
        for (const auto& pass : passes) {
            uint32_t blend = BlendOf(pass);
            if (blend == kGrBlendReplace) return;  // hides what is behind the material, whatever the other passes do
            const bool drawsNothing = blend == kGrStageKeep;
            if (IsOpaque(blend) || drawsNothing) continue;
            bool isOpaque = false;  // the last stage with an alpha decides
            for (const GrStageRecord& record : pass)
                if (record.alphaOp != kGrStageKeep && record.alphaOp != kGrStagePassEnd)
                    isOpaque = record.flags & kGrStageOpaque;
            if (!isOpaque) isTranslucent = true;
        }
        if (!isTranslucent) return;
        flags |= kGrDescTranslucent;
        uint32_t first = BlendOf(passes[0]);
        bool hasSameBlends = std::ranges::all_of(passes, [&](const auto& pass) { return BlendOf(pass) == first; });
        if (!hasSameBlends || !BlendsInAnyOrder(first)) flags |= kGrDescOrderDependent;
    }
    // The first pass alone decides whether the material is translucent.
    void FindProgramBlending() {
        if (IsOpaque(BlendOf(passes[0]))) return;
        flags |= kGrDescTranslucent;
        for (const auto& pass : passes)
            if (!BlendsInAnyOrder(BlendOf(pass))) flags |= kGrDescOrderDependent;
    }
};

class FileDesc : public GrMaterialDesc {
public:
    FileDesc(GrRef<GrMaterialFile> itsFile, uint32_t descFlags, std::span<const uint32_t> transformMap)
        : GrMaterialDesc(descFlags), file(std::move(itsFile)), map(transformMap.begin(), transformMap.end()) {
        for (uint32_t transform : map) transformCount = std::max(transformCount, transform + 1);
    }
    bool GetPass(uint32_t pass, uint32_t* counts, GrStageRecord* records, bool& isLast) override {
        const GrMaterialFile::Stages* stages = file->ReadStages();
        if (!stages || !PlanPass(stages->layers, stages->textures, pass, counts, records, isLast)) return false;
        for (uint32_t i = 0; i < counts[pass]; ++i) {
            if (records[i].transform == -1) continue;
            uint32_t inFile = uint8_t(records[i].transform);  // only the low byte is the transform's number
            if (inFile >= map.size()) return false;
            records[i].transform = int32_t(map[inFile]);
        }
        return true;
    }
    GrMaterialFile* File() const override { return file.get(); }
    std::span<const uint32_t> FileToModelTransforms() const override { return map; }

    GrRef<GrMaterialFile> file;
    std::vector<uint32_t> map;
};

}  // namespace

uint32_t GrDescFlagsOf(uint32_t flags) {
    uint32_t mapped = flags & kGrMaterialTwoSided     ? kGrDescTwoSided
                      : flags & kGrMaterialCountsDown ? kGrDescFrontCounterClockwise
                                                      : kGrDescFrontClockwise;
    mapped |= GrMapFlags(flags, kForAllMaterials) | GrMapFlags(flags, kNotForFiles);
    for (const auto& [create, desc] : kStencils) {
        if (!(flags & create)) continue;
        mapped |= desc;
        break;
    }
    return mapped;
}

uint32_t GrDescFlagsOfFileMaterial(uint32_t flags) {
    constexpr GrFlagPair kOnlyForFiles[] = {{kGrMaterialTwoSided, kGrDescTwoSided},
                                            {kGrMaterialHalfLight, kGrDescHalfLight}};
    constexpr uint32_t kForbidden = kGrMaterialNoColor | kGrMaterialOnlyAlpha | kGrMaterialTwoLights |
                                    kGrMaterialFarthest | kGrMaterialCountsUp | kGrMaterialCountsDown |
                                    kGrMaterialWhereCounted;
    EdCheck(!(flags & kForbidden));
    return GrMapFlags(flags, kForAllMaterials) | GrMapFlags(flags, kOnlyForFiles);
}

GrRef<GrMaterialDesc> GrDescFromOps(GrOpsStages stages, uint32_t descFlags) {
    descFlags &= ~kImpliedByStages;
    GrContentKey key;
    key.Add('o').Add(descFlags).AddAll(stages.ops).AddAll(stages.flags);
    key.AddAll(stages.coordSets).AddAll(stages.transforms);
    return GrMaterialDesc::Find(key, [&] { return new OpsDesc(std::move(stages), descFlags); });
}

GrRef<GrMaterialDesc> GrDescFromPassRecords(GrPassRecords passes, uint32_t descFlags) {
    descFlags &= ~kImpliedByStages;
    GrContentKey key;
    key.Add('s').Add(descFlags);
    for (const auto& pass : passes) key.AddAll(pass);
    return GrMaterialDesc::Find(key, [&] { return new RecordsDesc(std::move(passes), descFlags, {}); });
}

GrRef<GrMaterialDesc> GrDescFromPrograms(GrPassRecords passes, uint32_t descFlags,
                                         std::vector<GrRef<GrIdObject>> programs) {
    descFlags |= kGrDescHasPrograms;
    for (const auto& program : programs)
        if (program->Type() == GrIdType::kVertexProgram) descFlags |= kGrDescNeedsVertexShader;
    GrContentKey key;
    key.Add('p').Add(descFlags);
    for (const auto& pass : passes) key.AddAll(pass);
    return GrMaterialDesc::Find(key,
                                [&] { return new RecordsDesc(std::move(passes), descFlags, std::move(programs)); });
}

GrRef<GrMaterialDesc> GrDescFromFile(GrRef<GrMaterialFile> file, uint32_t descFlags,
                                     std::span<const uint32_t> transformMap) {
    GrContentKey key;
    key.Add('f').Add(file).Add(descFlags).AddAll(transformMap);
    return GrMaterialDesc::Find(key, [&] { return new FileDesc(std::move(file), descFlags, transformMap); });
}
