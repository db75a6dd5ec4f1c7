#include "Engine/Map/Layers/CubeMap.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrTexData.h"
#include "Engine/Services/MsChunk.h"

namespace {

constexpr uint8_t kTagSamples = 0;
constexpr uint32_t kSlotForFigures = 1;

HGrTextureCube CreateTexture(ByteCursor file) {
    ImgCube faces;
    if (GrImageLoadCubeMemory(file, faces) && !GrTextureFindFault(GrTextureKind::kCube, faces[0].size))
        return GrTextureCubeCreate(std::move(faces));
    LogPrintf(kLogProblem, "Failed to load cubeMap sample cube texture data.");
    return GrTextureCubeCreateSolid(0xFFFFFFFF, 0);
}

}  // namespace

bool CubeMapImport(CubeMapLayer& layer, ByteCursor data) {
    MsReader in(data);
    in.Require(in.U32() == kCubeMapMagic && in.U32() == kCubeMapVersion);
    in.ExpectTag(kTagSamples);
    for (uint32_t count = in.U16(); count-- && in.Ok();) {
        uint32_t size = in.U32();
        CubeMapSample& sample = layer.samples.emplace_back(CubeMapSample{in.Point3(), in.U32()});
        ByteCursor file = in.Take(size);
        if (in.Ok() && PropIsInteractive()) sample.texture.Reset(CreateTexture(file));
    }
    return in.ExpectTag(kMsTagEnd);
}

const CubeMapSample* CubeMapFindNearest(const CubeMapLayer& layer, const Vec3& point) {
    auto nearest = std::ranges::min_element(
        layer.samples, {}, [&](const CubeMapSample& sample) { return Vec3LengthSquared(sample.position - point); });
    return nearest == layer.samples.end() ? nullptr : &*nearest;
}

HGrTextureCube CubeMapGetForPoint(CubeMapLayer& layer, const Vec3& point) {
    if (const CubeMapSample* sample = CubeMapFindNearest(layer, point)) return sample->texture;
    if (!layer.grey) layer.grey.Reset(GrTextureCubeCreateSolid(0xFF808080, 0));
    return layer.grey;
}

HGrTextureCube CubeMapGet(const CubeMapLayer& layer, uint32_t slot) {
    if (slot != kSlotForFigures || layer.samples.empty() || !(layer.samples[0].flags & kCubeMapIsForFigures))
        return nullptr;
    return HandleDuplicate(layer.samples[0].texture.Get());
}
