// Shapes and pictures made from formulas.
#pragma once

#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"

constexpr GrFvf kFormat = kGrFvfPosition | kGrFvfNormal | kGrFvfTexture0;
constexpr uint32_t kLitStage = kGrStageColorFromLight | kGrStageAlphaFromLight | kGrStageModulates;

constexpr float kPi = std::numbers::pi_v<float>;
constexpr Vec3 kUp = {0, 0, -1};  // the world's z axis points down

struct NetVertex {
    Vec3 position, normal;
    Vec2 coords;
};

// Makes a net of vertices over the unit square.
inline HGrGeoset MakeNet(uint32_t columns, uint32_t rows, const std::function<NetVertex(float, float)>& vertexAt) {
    std::vector<NetVertex> vertices;
    std::vector<uint16_t> indices;
    for (uint32_t row = 0; row <= rows; ++row)
        for (uint32_t column = 0; column <= columns; ++column) {
            vertices.push_back(vertexAt(float(column) / float(columns), float(row) / float(rows)));
            if (row == rows || column == columns) continue;
            const auto corner = uint16_t(vertices.size() - 1), below = uint16_t(corner + columns + 1);
            for (int index : {corner + 0, corner + 1, below + 0, corner + 1, below + 1, below + 0})
                indices.push_back(uint16_t(index));
        }
    return GrGeosetCreate(kFormat, uint32_t(vertices.size()), vertices.data(), indices);
}

inline HGrGeoset MakeKnotShape() {
    auto center = [](float t) {
        return Vec3{(1.25f + 0.55f * std::cos(3 * t)) * std::cos(2 * t),
                    (1.25f + 0.55f * std::cos(3 * t)) * std::sin(2 * t), 0.6f * std::sin(3 * t)};
    };
    return MakeNet(240, 20, [&](float u, float v) {
        const float t = u * 2 * kPi, around = v * 2 * kPi;
        const Vec3 at = center(t), way = MathVec3Normalize(center(t + 0.01f) - center(t - 0.01f));
        const Vec3 side = MathVec3Normalize(Vec3Cross(way, at)), up = Vec3Cross(side, way);
        const Vec3 normal = side * std::cos(around) + up * std::sin(around);
        return NetVertex{at + normal * 0.3f, normal, {u * 16, v * 2}};
    });
}

inline ImgPicture Paint(ImgSize size, const std::function<uint32_t(uint32_t, uint32_t)>& colorAt) {
    ImgPicture picture(kImgArgb8888, size);
    auto* pixels = reinterpret_cast<uint32_t*>(picture.levels[0]);
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x) pixels[y * size.width + x] = colorAt(x, y);
    picture.levelCount = ImgCalcLevelCount(size);
    ImgMipGenerate(picture, 1, picture.levelCount);
    return picture;
}

// Returns a random number from 0 to 1, always the same one for a place.
inline float Grain(uint32_t x, uint32_t y) {
    uint32_t n = x * 374761393u + y * 668265263u;
    n = (n ^ n >> 13) * 1274126177u;
    return float((n ^ n >> 16) & 0xFF) / 255;
}
inline uint32_t Shade(uint32_t color, float factor) {
    uint32_t shaded = 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8)
        shaded |= uint32_t(std::min(float(color >> shift & 0xFF) * factor, 255.0f)) << shift;
    return shaded;
}

inline HGrModel MakeModel(HGrGeometry geometry, HGrMaterial material, GrArgb color = 0xFFFFFFFF) {
    const GrModelPartDesc part = {geometry, material, color};
    return GrModelCreate({&part, 1});
}
