// Helpers for the sky's models.
#pragma once

#include <cmath>
#include <numbers>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrFvf.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

struct EnvVertex {
    Vec3 position;
    GrArgb color;
    Vec2 coords;
};
constexpr GrFvf kEnvVertexFormat = kGrFvfPosition | kGrFvfColor | kGrFvfTexture0;
// For materials that never hide what is drawn later, because they write no depth.
constexpr uint32_t kEnvMaterialFlags = kGrMaterialTwoSided | kGrMaterialKeepsDepth;

// Domes and discs consist of rings of points. A ring's last point is at the same place as its first, for the texture's
// seam.
constexpr uint32_t kEnvRingPoints = 24;
inline Vec2 EnvRingPoint(uint32_t index) {
    float angle = 2 * std::numbers::pi_v<float> * float(index) / (kEnvRingPoints - 1);
    return {std::cos(angle), std::sin(angle)};
}
inline void EnvJoinRings(uint32_t firstVertex, uint32_t rings, std::vector<uint16_t>& indices) {
    for (uint32_t ring = 0; ring + 1 < rings; ++ring)
        for (uint32_t i = 0; i + 1 < kEnvRingPoints; ++i) {
            uint32_t a = firstVertex + ring * kEnvRingPoints + i, b = a + kEnvRingPoints;
            for (uint32_t index : {a, b + 1, a + 1, a, b, b + 1}) indices.push_back(uint16_t(index));
        }
}

inline void EnvPlaceModel(HGrModel model, const Vec3& offset = {}, float scale = 1) {
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, offset);
    if (scale != 1) GrTransScaleUniform(kGrStackWorld, scale);
    GrModelSetTransform(model, 0);
    GrTransLoadIdentity(kGrStackWorld);
}

inline void EnvPlaceTexture(HGrModel model, uint32_t slot, const Vec3& scale, Vec2 offset) {
    GrTransLoadIdentity(kGrStackTexture);
    GrTransScaleOffset(kGrStackTexture, scale, {offset.x, offset.y, 0});
    GrModelCaptureTransform(model, slot);
}

inline Owned<HGrModel> EnvCreateModel(HGrGeometry geometry, HGrMaterial material) {
    constexpr uint32_t kSkyLayer = 4;
    const GrModelPartDesc part = {geometry, material};
    Owned model(GrModelCreate({&part, 1}));
    GrModelSetLayer(model, kSkyLayer);
    EnvPlaceModel(model);
    return model;
}
