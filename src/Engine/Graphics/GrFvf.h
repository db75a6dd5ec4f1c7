// Vertex formats: one word says which fields a vertex has. The fields have a fixed order and no gaps, so the word also
// determines their offsets and the vertex's size.
#pragma once

#include "Engine/Graphics/GrTypes.h"

enum GrFvfBits : uint32_t {
    kGrFvfPosition = 0x1,
    kGrFvfBone = 0x2,  // the index of the vertex's matrix in the palette
    kGrFvfNormal = 0x4,
    kGrFvfColor = 0x8,
    kGrFvfTangent = 0x10,
    kGrFvfBinormal = 0x20,
    kGrFvfFrame = 0x40,  // normal, tangent and binormal, packed into a word each
    kGrFvfTexture0 = 0x100,
    kGrFvfTextures = 0xFF00,
};
using GrFvf = uint32_t;
constexpr uint32_t kGrFvfBoneOffset = sizeof(Vec3);  // the bone follows the position

uint32_t GetFvfVertexSize(GrFvf format);
uint32_t GetFvfTextureCount(GrFvf format);
// The format has a field for the bone only if there is more than one.
GrFvf MakeFvf(bool hasNormal, uint32_t textureSets, uint32_t bones);
uint32_t GrFvfPackVector(const Vec3& unit);

// Writes `count` vertices, beginning at index `first` of the destination. Fields that the source lacks become zero. The
// vertices are transformed by the matrices in `palette` if `transform` is set, or if only the source has bones.
void ConvertFvf(void* to, uint32_t first, GrFvf toFormat, const void* from, GrFvf fromFormat, uint32_t count,
                const GrMatrix* palette, bool transform = false);
void TransformFvfTexCoords(void* vertices, uint32_t first, GrFvf format, uint32_t textureSet, uint32_t count,
                           const GrMatrix& matrix);
// Writes each vertex's signed distance from a plane. Vertices with bones have a plane for each bone.
void DdiFvfPlaneDistances(float* out, const void* vertices, GrFvf format, uint32_t count, const GrPlane* planes);
