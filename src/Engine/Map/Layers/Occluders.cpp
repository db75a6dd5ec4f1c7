#include "Engine/Map/Layers/Occluders.h"

#include "Engine/Services/MapParams.h"
#include "Engine/Services/MsChunk.h"

namespace {

using Occluder = OccludersLayer::Occluder;
constexpr uint8_t kTagOccluders = 0;
constexpr float kReach = 20000;  // occluders whose centre is farther from the camera are left out

float DistanceSquared(const Occluder& occluder, const Vec3& point) {
    return Vec3LengthSquared(occluder.center - point);
}

void Insert(OccludersLayer& layer, const Occluder& occluder) {
    size_t node = 0;
    while (layer.nodes[node].size() == 2) {
        std::vector<Occluder>& pair = layer.nodes[node];
        const bool isSecondNearer =
            DistanceSquared(pair[0], occluder.center) >= DistanceSquared(pair[1], occluder.center);
        Occluder& nearer = isSecondNearer ? pair[1] : pair[0];
        nearer.radius = std::max(nearer.radius, std::sqrt(DistanceSquared(nearer, occluder.center)));
        if (nearer.child) {
            node = nearer.child;
        } else {
            node = layer.nodes.size();
            nearer.child = uint32_t(node);
            layer.nodes.emplace_back();
        }
    }
    layer.nodes[node].push_back(occluder);
}

}  // namespace

bool OccludersImport(OccludersLayer& layer, ByteCursor data) {
    MsReader in(data);
    in.Require(in.U32() == kOccludersMagic && in.U32() == kOccludersVersion);
    in.ExpectTag(kTagOccluders);
    for (uint32_t count = in.U16(); count-- && in.Ok();) {
        Occluder occluder = {};
        in.Require(in.U8() == std::size(occluder.quad.corners));
        in.U32();  // the occluder's id in the editor
        for (Vec3& corner : occluder.quad.corners) {
            corner = in.Point3();
            in.Require(MapIsInRange(corner));
            occluder.center += corner * 0.25f;
        }
        Insert(layer, occluder);
    }
    return in.ExpectTag(kMsTagEnd);
}

std::vector<GrQuad> OccludersCollect(const OccludersLayer& layer, const Vec3& camera) {
    std::vector<GrQuad> quads;
    std::vector<const Occluder*> waiting;  // no recursion: a file decides how deep the tree is
    auto open = [&](uint32_t node) {
        for (size_t i = layer.nodes[node].size(); i--;) waiting.push_back(&layer.nodes[node][i]);
    };
    open(0);
    while (!waiting.empty()) {
        const Occluder& occluder = *waiting.back();
        waiting.pop_back();
        float distance = std::sqrt(DistanceSquared(occluder, camera));
        if (distance <= kReach) quads.push_back(occluder.quad);
        if (occluder.child && distance <= kReach + occluder.radius) open(occluder.child);
    }
    return quads;
}
