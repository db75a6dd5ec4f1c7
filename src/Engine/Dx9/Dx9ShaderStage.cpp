// Creates passes from texture stages, for materials without shaders.
#include "Engine/Dx9/Dx9Dev.h"

namespace {

uint32_t CoordSourceOf(int32_t coordSet) {
    constexpr uint32_t kSetMask = 7;  // there are eight coordinate sets
    if (coordSet >= 0) return uint32_t(coordSet) & kSetMask;
    if (coordSet == kGrStageCoordsFromPosition) return kDx9CoordPosition | kDx9CoordViewSpace;
    if (coordSet == kGrStageCoordsFromNormal) return kDx9CoordNormal | kDx9CoordViewSpace;
    return kDx9CoordEye | kDx9CoordViewSpace | kDx9CoordReflected;
}

uint32_t CoordsOf(const GrStageRecord& record) {
    if (record.texture < 0) return kDx9NoCoords;
    uint32_t coords = CoordSourceOf(record.coordSet);
    if (DxIsProjected(record)) coords |= kDx9CoordProjected;
    // Without coordinates of its own, a stage uses generated ones, which have three components.
    if (record.transform >= 0)
        coords |= record.flags & kGrStageNoCoords ? kDx9CoordTransform3 : kDx9CoordTransform2;
    else if (record.coordSet < 0)
        coords |= kDx9CoordThree;
    return coords;
}

std::optional<Dx9Pass> Compile(const Dx9Device& device, std::span<const GrStageRecord> records, uint32_t descFlags,
                               uint32_t index) {
    const GrStageRecord& end = records.back();
    Dx9Pass pass;
    if (end.pixelProgram || end.vertexProgram || !DxCompileStages(device, records, descFlags, pass)) return {};

    if (index > 0 && descFlags & (kGrDescTranslucent | kGrDescHasWireframe)) pass.flags |= kDxPassTestsDepth;
    if (descFlags & (kGrDescNoColor | kGrDescCountsUp | kGrDescCountsDown))
        pass.flags |= kDxPassNoColor;
    else if (descFlags & kGrDescOnlyAlpha)
        pass.flags |= kDxPassOnlyAlpha;
    for (uint32_t stage = 0; stage + 1 < records.size(); ++stage) {
        const GrStageRecord& record = records[stage];
        if (record.flags & (kGrStageColorFromLight | kGrStageAlphaFromLight) || record.inputs & kGrInputLight)
            pass.lighting = kDx9VsMainLight;
        // Lit stages are drawn only where the first pass was drawn.
        if (record.flags & kGrStageLit) pass.flags &= ~uint32_t(kDxPassTestsDepth);
        const int32_t transform = DxTextureTransformIndexOf(record);
        if (transform != -1) {
            pass.flags |= kDxPassTransforms;
            if (record.flags & kGrStageBump) pass.flags |= kDxPassBump;
        }
        pass.coords.push_back(CoordsOf(record));
        pass.transforms.push_back(transform);
        if (DxIsProjected(record))
            DxStateListSet(pass.stages[stage].states, D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_PROJECTED);
    }
    return pass;
}

}  // namespace

Dx9Material Dx9MaterialFromStages(Dx9Device& device, GrMaterialDescId material) {
    return DxCompileMaterial<Dx9Pass>(device, material,
                                      [&](std::span<const GrStageRecord> records, uint32_t descFlags, uint32_t index) {
                                          return Compile(device, records, descFlags, index);
                                      });
}
