#include "Engine/Dx/DxFvf.h"

#include "Base/rtl/EdAssert.h"

namespace {

constexpr struct {
    GrFvf from;
    DxFvf to;
} kFields[] = {
    // Position and bone together are one field in Direct3D, so this row has to be tried before the next.
    {kGrFvfPosition | kGrFvfBone, kDxFvfSkinned},
    {kGrFvfPosition, D3DFVF_XYZ},
    {kGrFvfNormal, D3DFVF_NORMAL},
    {kGrFvfTangent, kDxFvfTangent},
    {kGrFvfBinormal, kDxFvfBinormal},
    {kGrFvfColor, D3DFVF_DIFFUSE},
    {kGrFvfFrame, kDxFvfFrame},
};

}  // namespace

DxFvf DxFvfFromGrFvf(GrFvf format) {
    EdCheck(!(format & kGrFvfFrame) || !(format & (kGrFvfNormal | kGrFvfTangent | kGrFvfBinormal)));
    DxFvf result = GetFvfTextureCount(format) << kD3DFvfTexCountShift;
    format &= ~uint32_t(kGrFvfTextures);
    for (const auto& field : kFields) {
        if ((format & field.from) != field.from) continue;
        result |= field.to;
        format &= ~field.from;
    }
    EdCheck(format == 0);
    return result;
}
