// Quadrilaterals inside hills and houses. What lies behind them isn't drawn.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTrans.h"

// A tree of balls, which finds the near ones quickly. Each node holds two occluders, and below each of them those that
// are nearer to it than to the other.
struct OccludersLayer {
    struct Pivot {
        GrQuad quad;
        Vec3 center;
        float radius = 0;    // that holds the centres of all below it
        uint32_t child = 0;  // 0: none
    };
    std::vector<std::vector<Pivot>> nodes = {{}};  // the root first
};

constexpr uint32_t kOccludersMagic = 0x46554342, kOccludersVersion = 1;
bool OccludersImport(OccludersLayer& layer, ByteCursor data);
std::vector<GrQuad> OccludersCollect(const OccludersLayer& layer, const Vec3& camera);  // those within reach
