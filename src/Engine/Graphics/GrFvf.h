// Vertex formats: one word says which fields a vertex has. They lie in one fixed order without gaps, so sizes and
// places follow from the word alone.
#pragma once

#include "Engine/Graphics/GrTypes.h"

enum GrFvfBits : uint32_t {
    kGrFvfPosition = 0x1,
    kGrFvfBone = 0x2,  // the vertex's matrix in the palette
    kGrFvfNormal = 0x4,
    kGrFvfColor = 0x8,
    kGrFvfTangent = 0x10,
    kGrFvfBinormal = 0x20,
    kGrFvfFrame = 0x40,  // normal, tangent and binormal, packed into a word each
    kGrFvfTexture0 = 0x100,
    kGrFvfTextures = 0xFF00,
};
using GrFvf = uint32_t;

uint32_t GetFvfVertexSize(GrFvf format);
uint32_t GetFvfTextureCount(GrFvf format);
GrFvf MakeFvf(bool hasNormal, uint32_t textureSets, uint32_t bones);
uint32_t GrFvfPackVector(const Vec3& unit);

// Writes `count` vertices from place `first` of the destination on. Fields that the source lacks become zero. With
// `transform`, and whenever the bone would get lost, vertices go through their matrix of the palette.
void ConvertFvf(void* to, uint32_t first, GrFvf toFormat, const void* from, GrFvf fromFormat, uint32_t count,
                const GrMatrix* palette, bool transform);
void TransformFvfTexCoords(void* vertices, uint32_t first, GrFvf format, uint32_t textureSet, uint32_t count,
                           const GrMatrix& matrix);
// The signed distance of each vertex from a plane; with a bone, from the plane of its number.
void DdiFvfPlaneDistances(float* out, const void* vertices, GrFvf format, uint32_t count, const GrPlane* planes);
