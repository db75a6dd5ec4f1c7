// Simple shapes, and surfaces of one colour.
//
//     HGrMaterial red = GrMaterialCreateFromColor(0xFFFF0000);
//     HGrModel panel = GrModelCreateQuad({0, 0, 64, 64}, GrMapping::kWhole, 0, red);
#pragma once

#include "Engine/Graphics/GrTypes.h"

// The texture coordinates on a flat shape: from -1 to 1 with 0 in the middle, or from 0 to 1 with v upside down.
enum class GrMapping : uint32_t { kAroundMiddle = 0, kWhole = 1 };

HGrGeoset GrGeosetCreateBox(const Vec3& low, const Vec3& high);
HGrGeoset GrGeosetCreateQuad(const GrRect& rect, GrMapping mapping, float z);
HGrGeoset GrGeosetCreateCylinder(Vec2 axis, float bottom, float top, float radius, uint32_t segments);

HGrModel GrModelCreateQuad(const GrRect& rect, GrMapping mapping, float z, HGrMaterial material);
HGrModel GrModelCreateCylinder(Vec2 axis, float bottom, float top, float radius, uint32_t segments,
                               HGrMaterial material);
HGrModel GrModelCreateDisc(const Vec3& center, uint32_t segments, float radius, GrMapping mapping,
                           HGrMaterial material);

// `flags` are GrTextureFlags for textures, and GrMaterialFlags for materials.
HGrTexture GrTextureCreateSolid(GrArgb color);
HGrTexture GrTextureCreateSolidEx(GrArgb color, uint32_t flags);
HGrTextureCube GrTextureCubeCreateSolid(GrArgb color, uint32_t flags);
HGrMaterial GrMaterialCreateFromColor(GrArgb color, uint32_t flags = 0, uint32_t textureFlags = 0);
