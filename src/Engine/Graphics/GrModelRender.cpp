// From a list of models to draw batches: what the camera doesn't see is left out, the rest is sorted so that the
// back-end changes as little as possible, and each part gets the lights that reach it.
#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <vector>

#include "Engine/Graphics/GrDebug.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Graphics/GrPerf.h"

namespace {

constexpr uint32_t kBuckets = kGrSortOverlay + 1;
constexpr float kFar = std::numeric_limits<float>::infinity();

// How a bucket is sorted. Its parts are of one sort order.
enum class Order { kFrontToBack, kBackToFront, kByIds };
Order OrderOf(uint32_t bucket) {
    if (bucket <= kGrSortLastOpaque) return Order::kFrontToBack;
    return bucket >= kGrSortCountsUp && bucket <= kGrSortWhereCounted ? Order::kByIds : Order::kBackToFront;
}

struct Item {
    uint64_t order[3];  // what it is sorted by
    CIGrModel* model;
    uint32_t part;
    float depth;
    uint32_t lights;

    const GrModelPart& Part() const { return model->parts[part]; }
    const GrMaterialInfo& Info() const { return Part().info; }
};
std::vector<Item> s_buckets[kBuckets];

// The smallest depth at which a texture set or a material is seen: opaque parts are grouped by them, near groups first.
class DepthTable {
public:
    void Reset() { std::fill(m_depths.begin(), m_depths.end(), kFar); }
    void Lower(uint32_t id, float depth, bool isKept) {
        if (id >= m_depths.size()) m_depths.resize(id + 1, isKept ? 0 : kFar);
        if (!isKept) m_depths[id] = std::min(m_depths[id], depth);
    }
    float operator[](uint32_t id) const { return m_depths[id]; }

private:
    std::vector<float> m_depths;
};
DepthTable s_textureDepths, s_materialDepths;

// Most parts of a scene are out of sight: only what is seen costs more than a look at its bounds.
void QueueModel(GrDeviceId device, CIGrModel& model, uint32_t flags, GrLayerTotals& layerTriangles) {
    IGrModelQueue(device, model);
    model.combiner.Update();
    EdCheck(bool(model.view));
    const GrFrustum frustum = model.view->Frustum();
    uint32_t queued = 0;
    for (uint32_t i = 0; i < model.parts.Count(); ++i) {
        float depth;
        if (!GrBoundsCullFrustum(model.combiner.PartBounds(i), frustum, depth)) continue;
        const GrModelPart& part = model.parts[i];
        if (!part.isVisible || !IGrMaterialIsReady(*part.material)) continue;
        if (bool(flags & kGrRenderOverlay) != (part.info.sortOrder == kGrSortOverlay)) continue;
        const uint32_t triangles = part.TriangleCount();
        if (!triangles) continue;
        depth = depth > 0 ? depth : 0;  // also when it is not a number
        s_buckets[part.info.sortOrder].push_back({{}, &model, i, depth, 0});
        GrPerfAddCount(kGrPerfTriangles, triangles);
        layerTriangles[model.layer] += float(triangles);
        GrPerfAddCount(kGrPerfVertices, part.VertexCount());
        ++queued;
    }
    GrPerfAddCount(kGrPerfPartsSeen, model.parts.Count());
    GrPerfAddCount(kGrPerfPartsQueued, queued);
    GrPerfAddCount(kGrPerfMatrices, model.combiner.SlotCount() + model.textureTransforms.Count());
}

// Depths are never negative, so their bits compare as they do. What is equal stays in the order of the list.
void Sort(uint32_t bucket) {
    auto join = [](uint32_t high, uint32_t low) { return uint64_t{high} << 32 | low; };
    auto bitsOf = [](float depth) { return std::bit_cast<uint32_t>(depth); };
    const Order order = OrderOf(bucket);
    uint32_t place = 0;
    for (Item& item : s_buckets[bucket]) {
        const GrMaterialInfo& info = item.Info();
        uint32_t first = 0, second = 0;
        if (order == Order::kBackToFront) first = ~bitsOf(item.depth);
        if (order == Order::kFrontToBack) {
            first = bitsOf(s_materialDepths[info.desc.value]);
            second = bitsOf(s_textureDepths[info.textureSet.value]);
        }
        item.order[0] = join(first, info.desc.value);
        item.order[1] = join(second, info.textureSet.value);
        item.order[2] = join(item.model->view->Id(), place++);
    }
    std::ranges::sort(s_buckets[bucket], [](const Item& a, const Item& b) {
        for (int i = 0; i < 2; ++i)
            if (a.order[i] != b.order[i]) return a.order[i] < b.order[i];
        return a.order[2] < b.order[2];
    });
}

bool IsLit(const GrModelPart& part, const GrDebugView* debug) {
    bool hasNormals = part.geoset || part.dynamic->GetFormat() & kGrFvfNormal;
    return hasNormals && (debug || part.info.descFlags & kGrDescLit);
}

void WriteDraw(GrCommandBuffer& buffer, const Item& item, uint32_t createFlags, uint32_t stateGroup) {
    const GrModelPart& part = item.Part();
    GrArgb color = createFlags & kGrMaterialHalfColors ? part.color >> 1 & 0x7F7F7F7F : part.color;
    const GrDraw draw = {{item.model->Id()}, item.part,  {item.model->view->Id()}, createFlags, color,
                         stateGroup,         item.lights};
    if (part.geoset) {
        auto& command = buffer.Add<GrCmdBatchDrawGeoset>();
        command.draw = draw;
        command.geoset = {part.geoset->Id()};
        command.vertices = {part.geoset->vertices->Id()};
    } else {
        auto& command = buffer.Add<GrCmdBatchDrawDynamic>();
        command.draw = draw;
        command.geometry = {part.dynamic->Id()};
    }
}

void WriteBatch(GrCommandBuffer& buffer, std::span<const Item* const> items, const GrDebugView* debug) {
    uint32_t start = buffer.Offset();
    buffer.Add<GrCmdDrawBatch>();
    GrMaterialDescId material;
    GrTextureSetId textures;
    uint32_t bucket = 0, stateGroup = 0;
    for (const Item* item : items) {
        GrMaterialInfo info = item->Info();
        const float textureDepth = s_textureDepths[info.textureSet.value];
        if (debug) debug->Select(info);
        if (std::exchange(material, info.desc) != info.desc) {
            auto& command = buffer.Add<GrCmdBatchMaterial>();
            command.material = info.desc;
            command.descFlags = info.descFlags;
        }
        if (std::exchange(textures, info.textureSet) != info.textureSet) {
            auto& command = buffer.Add<GrCmdBatchTextureSet>();
            command.set = info.textureSet;
            command.depth = textureDepth;
        }
        bool isNewBucket = std::exchange(bucket, info.sortOrder) != info.sortOrder;
        if (isNewBucket || OrderOf(bucket) == Order::kBackToFront) ++stateGroup;
        WriteDraw(buffer, *item, info.createFlags, stateGroup);
    }
    buffer.At<GrCmdDrawBatch>(start).batchSize = buffer.Offset() - start;
}

}  // namespace

void IGrRenderModels(GrDeviceId device, std::span<const HGrModel> models, uint32_t flags, const GrDebugView* debug,
                     GrLayerTotals& layerTriangles) {
    GrPerfAddCount(kGrPerfRenderCalls, 1);
    GrPerfAddCount(kGrPerfModels, uint32_t(models.size()));
    for (std::vector<Item>& bucket : s_buckets) bucket.clear();
    for (HGrModel model : models) QueueModel(device, GrModelGet(model), flags, layerTriangles);

    bool keepsDepths = flags & kGrRenderKeepDepths;
    if (!keepsDepths) {
        s_textureDepths.Reset();
        s_materialDepths.Reset();
    }
    for (const std::vector<Item>& bucket : s_buckets)
        for (const Item& item : bucket) {
            s_textureDepths.Lower(item.Info().textureSet.value, item.depth, keepsDepths);
            s_materialDepths.Lower(item.Info().desc.value, item.depth, keepsDepths);
        }

    // Parts that need more lights than there are slots left begin a batch of their own. Lights are chosen before a
    // batch is written: their commands must stand in front of it.
    static std::vector<const Item*> s_batch;
    s_batch.clear();
    uint32_t taken = 0;
    auto write = [&] {
        if (!s_batch.empty()) WriteBatch(GrDeviceGetBuffer(device, kGrBufferDrawing), s_batch, debug);
        s_batch.clear();
        taken = 0;
    };
    EdCheck(s_buckets[0].empty());
    const uint32_t shaderLevel = GrDeviceIndexGetShaderLevel(device);
    const CIGrMaterial* marked = nullptr;
    for (uint32_t bucket = 1; bucket < kBuckets; ++bucket) {
        Sort(bucket);
        for (Item& item : s_buckets[bucket]) {
            CIGrMaterial& material = *item.Part().material;
            if (std::exchange(marked, &material) != &material) GrMaterialMarkTextures(material, device, shaderLevel);
            auto select = [&] {
                const CIGrModel& model = *item.model;
                return GrLightSelect(device, model.lightZone, model.secondLightZone,
                                     model.combiner.PartBounds(item.part), item.lights, taken);
            };
            if (IsLit(item.Part(), debug) && !select() && !s_batch.empty()) {
                write();
                select();
            }
            s_batch.push_back(&item);
        }
    }
    write();
}
