// Quadrilaterals inside hills and houses. Models behind them aren't drawn.
#pragma once

#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTrans.h"

// A tree of spheres, which finds the occluders near the camera quickly. Each node has two occluders. Below each of the
// two are the occluders that are nearer to it than to the other.
struct OccludersLayer {
    struct Occluder {
        GrQuad quad;
        Vec3 center;
        float radius = 0;    // a sphere around `center` with this radius contains the centres of all occluders below
        uint32_t child = 0;  // 0: none
    };
    std::vector<std::vector<Occluder>> nodes = {{}};  // the root first
};

constexpr uint32_t kOccludersMagic = 0x46554342, kOccludersVersion = 1;
bool OccludersImport(OccludersLayer& layer, ByteCursor data);
std::vector<GrQuad> OccludersCollect(const OccludersLayer& layer, const Vec3& camera);  // those near the camera
