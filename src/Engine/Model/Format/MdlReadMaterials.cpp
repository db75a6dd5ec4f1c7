// Reads the materials of model files.
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Model/Format/MdlReadGeometry.h"

namespace {

constexpr uint32_t kMostStages = 15;      // of a material; effects add one
constexpr uint32_t kHighestLayering = 2;  // see MdlMaterial::layering

enum class MaterialKind { kPlain, kShader };

// The stages of all materials, which files store field by field.
struct Stages {
    bool Read(MdlReader& in, uint32_t count, MaterialKind kind, bool hasSlots) {
        if (!in.Take(count, flags)) return false;
        if (kind == MaterialKind::kPlain) {
            if (!in.Take(count, coordSets) || !in.Take(count, textureAnims) || !in.Take(count, ops)) return false;
        }
        if (!in.Take(count, textures)) return false;
        return !hasSlots || in.Take(count, slots);
    }

    std::vector<uint16_t> flags;
    // The stages of shader materials don't have these three.
    std::vector<int8_t> coordSets;
    std::vector<uint32_t> textureAnims;
    std::vector<uint8_t> ops;

    std::vector<uint8_t> textures;
    std::vector<uint8_t> slots;
    size_t next = 0;
};

// Sets the slot of a stage, if its texture may have it. kCubeSlot is only for cube textures, and these fit into no
// other slot, because the textures there may be painted.
void SetSlot(MdlStage& stage, uint32_t written) {
    constexpr uint32_t kCubeSlot = 4;
    const uint32_t slot = (written & 31) - 1;  // 0 stands for no slot, and wraps to a large number
    if (slot >= kModelTextureSlots || (slot == kCubeSlot) != stage.isCube) return;
    stage.slot = slot;
    stage.hasMask = written & kMdlFileHasMask;
}

bool TakeStages(Stages& stages, uint32_t count, std::vector<MdlStage>& to) {
    if (count > stages.flags.size() - stages.next) return false;
    for (; count; --count, ++stages.next) {
        const size_t i = stages.next;
        MdlStage& stage = to.emplace_back();
        stage.texture = stages.textures[i] & ~kMdlFileCubeTexture;
        stage.isCube = stages.textures[i] & kMdlFileCubeTexture;
        stage.flags = MdlStageFlags(stages.flags[i]);
        if (!stages.slots.empty()) SetSlot(stage, stages.slots[i]);
        if (stages.ops.empty()) continue;
        stage.coordSet = stages.coordSets[i];
        stage.op = MdlStageOp(stages.ops[i]);
        if (stage.flags & kGrStageHasTransform) stage.textureAnim = stages.textureAnims[i];
    }
    return true;
}

void SetFlags(MdlMaterialBase& material, uint8_t fileFlags) {
    if (fileFlags & kMdlFileTwoSided) material.createFlags |= kGrMaterialTwoSided;
    // Both bits together set all three flags. Triangles are then sorted by their nearest corner.
    constexpr uint8_t kSortsBoth = kMdlFileSorts | kMdlFileSortsByFarthest;
    if (fileFlags & kMdlFileSorts) material.createFlags |= kGrMaterialSortsByNearest;
    if (fileFlags & kMdlFileSortsByFarthest) material.createFlags |= kGrMaterialSortsByFarthest;
    if ((fileFlags & kSortsBoth) == kSortsBoth) material.createFlags |= kGrMaterialSortsByMiddle;
    if (fileFlags & kMdlFileKeepsDepth) material.createFlags |= kGrMaterialKeepsDepth;
    if (fileFlags & kMdlFileSorts) material.marks |= kMdlMaterialSorts;
    if (fileFlags & kMdlFileFollowsSequence) material.marks |= kMdlMaterialFollowsSequence;
    if (fileFlags & kMdlFileOnEffect) material.marks |= kMdlMaterialOnEffect;
}

// Returns true if the stage meets the requirements of the graphics layer.
bool IsGoodStage(const MdlStage& stage, const ModelFileGeometry& geometry) {
    if (stage.coordSet < kMdlLowestCoordSet || stage.coordSet > kMdlHighestCoordSet) return false;
    // A stage that doesn't show its texture has to apply the tint or the light.
    if (stage.flags & kGrStageHidesTexture) return stage.flags & kGrStageSelector;
    return stage.texture < geometry.textureNames.size();
}

bool ReadPlain(MdlGeometryReader& reader) {
    ModelFileGeometry& geometry = reader.geometry;
    std::vector<MdlMaterialRecord> records;
    Stages stages;
    if (!reader.in.Take(reader.header.materials, records) ||
        !stages.Read(reader.in, reader.header.stages, MaterialKind::kPlain, reader.header.stagesHaveSlots))
        return false;
    for (const MdlMaterialRecord& record : records) {
        // The GrSortOrder for each number that files use. MapSortOrder.h has names for 4 and 5.
        static constexpr uint8_t kSortOrders[] = {0, 1, 2, 3, 4, 5, 5, 5, 11, 11, 15};
        const uint32_t order = record.order & 0x7F;  // the top bit has no meaning
        MdlMaterial& material = geometry.materials.emplace_back();
        SetFlags(material, record.flags);
        material.colorTrackId = record.colorTrack;
        material.sortOrder = order < std::size(kSortOrders) ? kSortOrders[order] : 0;
        material.layering = record.layering;
        if (record.layering > kHighestLayering || record.stages == 0 || record.stages > kMostStages ||
            !TakeStages(stages, record.stages, material.stages))
            return false;
        for (const MdlStage& stage : material.stages) {
            if (!IsGoodStage(stage, geometry)) return false;
            if (stage.flags & (kGrStageColorFromLight | kGrStageAlphaFromLight))
                material.marks |= kMdlMaterialReadsColor;
            // Generated coordinates go from -1 to 1, and need a transform that maps this range onto the texture.
            const bool isGenerated = stage.coordSet < 0;
            if (isGenerated && !(stage.flags & kGrStageHasTransform)) geometry.flags |= kMdlNeedsGeneratedCoords;
        }
    }
    return stages.next == stages.flags.size();
}

bool ReadConstants(MdlGeometryReader& reader) {
    enum : uint32_t { kFollowsSequence = 1 };  // the next two bits are the MdlConstantKind
    std::vector<uint32_t> flags, tracks;
    if (!reader.in.Take(reader.header.constants, flags) || !reader.in.Take(reader.header.constants, tracks))
        return false;
    for (size_t i = 0; i < flags.size(); ++i) {
        const std::optional<std::string> name = StrListNextA(reader.in.Rest());
        if (!name) return false;
        reader.geometry.constants.push_back({.kind = MdlConstantKind(flags[i] >> 1 & 3),
                                             .followsSequence = bool(flags[i] & kFollowsSequence),
                                             .trackId = tracks[i],
                                             .track = 0,
                                             .constant = GrMaterialConstGet(name->c_str())});
    }
    return true;
}

bool ReadShaderMaterials(MdlGeometryReader& reader) {
    enum : uint32_t { kTakesGeneratedCoords = 1 };
    ModelFileGeometry& geometry = reader.geometry;
    std::vector<MdlShaderMaterialRecord> records;
    Stages stages;
    std::vector<uint32_t> flags, textureAnims;
    if (!reader.in.Take(reader.header.shaderMaterials, records) ||
        !stages.Read(reader.in, reader.header.shaderStages, MaterialKind::kShader, reader.header.stagesHaveSlots) ||
        !ReadConstants(reader) || !reader.in.Take(reader.header.textureTransforms, flags) ||
        !reader.in.Take(reader.header.textureTransforms, textureAnims))
        return false;
    uint32_t nextConstant = 0;
    size_t nextTransform = 0;
    for (const MdlShaderMaterialRecord& record : records) {
        MdlShaderMaterial& material = geometry.shaderMaterials.emplace_back();
        SetFlags(material, record.flags);
        material.marks |= kMdlMaterialReadsColor;
        material.colorTrackId = record.colorTrack;
        material.file = record.file;
        material.firstConstant = nextConstant;
        nextConstant += record.constants;
        material.endConstant = nextConstant;
        if (record.file >= geometry.materialNames.size() || !TakeStages(stages, record.stages, material.stages) ||
            record.textureTransforms > flags.size() - nextTransform)
            return false;
        for (uint32_t i = 0; i < record.textureTransforms; ++i, ++nextTransform) {
            const bool takesGeneratedCoords = flags[nextTransform] & kTakesGeneratedCoords;
            material.transforms.push_back({.takesGeneratedCoords = takesGeneratedCoords,
                                           .textureAnim = textureAnims[nextTransform],
                                           .transform = 0});
            // Without an animation, the transform is one of the two that never change.
            if (!textureAnims[nextTransform])
                geometry.flags |= takesGeneratedCoords ? kMdlNeedsGeneratedCoords : kMdlNeedsIdentity;
        }
    }
    // If the sum is right, the constants of each material exist. Stages and transforms may be left over.
    return nextConstant == geometry.constants.size();
}

}  // namespace

uint32_t MdlStageOp(uint32_t fileOp) {
    // The GrBlend for each number that files use.
    static constexpr uint8_t kOps[] = {0, 3, 4, 5, 7, 8, 13, 14, 1, 2, 9, 10, 6};
    return fileOp < std::size(kOps) ? kOps[fileOp] : 0;
}

uint32_t MdlStageFlags(uint32_t fileFlags) {
    static constexpr uint32_t kFlags[] = {
        kGrStageAdds,
        kGrStageModulates,
        kGrStageColorFromTint,
        kGrStageColorFromLight,
        kGrStageHidesTexture,
        kGrStageOpaque,
        kGrStageHasTransform,
        kGrStageClampU,
        kGrStageClampV,
        0x200,  // GrStageFlags has no names for these two
        0x400,
        kGrStageAlphaFromTint,
        kGrStageAlphaFromLight,
        kGrStageSofter,
        kGrStageSharper,
        kGrStageBlendsLevels,
        kGrStageLit,
    };
    constexpr uint32_t kBothSelectors = kGrStageAdds | kGrStageModulates,
                       kColors = kGrStageColorFromTint | kGrStageColorFromLight,
                       kAlphas = kGrStageAlphaFromTint | kGrStageAlphaFromLight;
    uint32_t flags = 0;
    for (size_t bit = 0; bit < std::size(kFlags); ++bit)
        if (fileFlags >> bit & 1) flags |= kFlags[bit];
    // Drops flags that make no sense. A stage either adds or modulates, and for this it needs the tint or the light.
    // Its colour can't use both of them, and neither can its alpha.
    for (uint32_t both : {kBothSelectors, kColors, kAlphas})
        if ((flags & both) == both) flags &= ~both;
    if (!(flags & kBothSelectors)) flags &= ~(kColors | kAlphas);
    if (!(flags & (kColors | kAlphas))) flags &= ~kBothSelectors;
    return flags;
}

bool MdlReadMaterials(MdlGeometryReader& reader) {
    constexpr uint32_t kMostMaterials = 254, kMostConstants = 255, kMostTransforms = 255, kMostStagesInAll = 127;
    constexpr uint32_t kHighestSlotsFlag = 7;  // all values but 0 mean the same
    const MdlGeometryHeader& header = reader.header;
    return header.materials <= kMostMaterials && header.shaderMaterials <= kMostMaterials &&
           header.constants <= kMostConstants && header.textureTransforms <= kMostTransforms &&
           header.stages <= kMostStagesInAll && header.stagesHaveSlots <= kHighestSlotsFlag && ReadPlain(reader) &&
           ReadShaderMaterials(reader);
}
