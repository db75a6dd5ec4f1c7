// Turns a list of models into batches of draw commands. Parts that the camera doesn't see are left out. The others are
// sorted so that the back-end has few state changes, and each gets the lights that reach it.
#include <algorithm>
#include <bit>
#include <limits>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrDebug.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrMaterialFile.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrTextureSet.h"

namespace {

constexpr uint32_t kBuckets = kGrSortOverlay + 1;
constexpr float kNoDepth = std::numeric_limits<float>::infinity();

// How the parts in a bucket are sorted. There is a bucket for each GrSortOrder.
enum class Order { kFrontToBack, kBackToFront, kByIds };
Order OrderOf(uint32_t bucket) {
    if (bucket <= kGrSortLastOpaque) return Order::kFrontToBack;
    return bucket >= kGrSortCountsUp && bucket <= kGrSortWhereCounted ? Order::kByIds : Order::kBackToFront;
}

struct Item {
    uint64_t order[3];  // the sort key
    CIGrModel* model;
    uint32_t part;
    float depth;
    uint32_t lights;  // a bit for each slot with a light that shines on the part

    const GrModelPart& Part() const { return model->parts[part]; }
    const GrMaterialInfo& Info() const { return Part().info; }
};
std::vector<Item> s_buckets[kBuckets];

// For each texture set or material, the depth of its nearest part. Opaque parts are grouped by texture set and
// material, the nearest group first.
class DepthTable {
public:
    void Reset() {
        for (uint32_t id : m_seen) m_depths[id] = kNoDepth;
        m_seen.clear();
    }
    void Lower(uint32_t id, float depth) {
        if (id >= m_depths.size()) m_depths.resize(id + 1, kNoDepth);
        if (m_depths[id] == kNoDepth) m_seen.push_back(id);
        m_depths[id] = std::min(m_depths[id], depth);
    }
    // Makes the table reach to this id, for kGrRenderPreviousOrder. New entries get a depth of 0.
    void Cover(uint32_t id) {
        for (auto next = uint32_t(m_depths.size()); next <= id; ++next) Lower(next, 0);
    }
    float operator[](uint32_t id) const { return m_depths[id]; }

    void Save(std::vector<GrKeptDrawing::Depth>& depths) const {
        depths.clear();
        for (uint32_t id : m_seen) depths.push_back({id, m_depths[id]});
    }
    void Load(std::span<const GrKeptDrawing::Depth> depths) {
        Reset();
        for (auto [id, depth] : depths) Lower(id, depth);
    }

private:
    std::vector<float> m_depths;
    std::vector<uint32_t> m_seen;
};
DepthTable s_textureDepths, s_materialDepths;
std::vector<CIGrMaterial*> s_marked;  // the materials in the current drawing

// Puts the visible parts of a model into the buckets. Bounds are tested first, because most parts are out of sight.
void QueueModel(GrDeviceId device, CIGrModel& model, uint32_t flags, GrRenderTotals& totals) {
    IGrModelFreezeUntilDrawn(device, model);
    model.combiner.Update();
    EdCheck(bool(model.view));
    const GrFrustum frustum = model.view->Frustum();
    const bool wantsOverlay = flags & kGrRenderOnlyOverlay;
    for (uint32_t i = 0; i < model.parts.Count(); ++i) {
        float depth;
        const GrBounds& bounds = model.combiner.PartBounds(i);
        const bool isInSight = GrBoundsCullFrustum(bounds, frustum, depth);
        if (!isInSight) continue;
        const GrModelPart& part = model.parts[i];
        if (!part.isVisible || !IGrMaterialIsReady(*part.material)) continue;
        const bool isOverlay = part.info.sortOrder == kGrSortOverlay;
        if (isOverlay != wantsOverlay) continue;
        const uint32_t triangles = part.TriangleCount();
        if (!triangles) continue;
        if (model.sortsByFarEdge) depth += 2 * bounds.sphere.radius / frustum.depth;
        depth = depth > 0 ? depth : 0;  // NaN becomes 0, too
        s_buckets[part.info.sortOrder].push_back({{}, &model, i, depth, 0});
        totals.triangles += triangles;
        totals.layerTriangles[model.layer] += float(triangles);
        totals.vertices += part.VertexCount();
        ++totals.queuedParts;
    }
    totals.parts += model.parts.Count();
    totals.matrices += model.combiner.SlotCount() + model.textureTransforms.Count();
}

void AddToStatistics(const GrRenderTotals& totals, GrLayerTotals& layerTriangles) {
    GrPerfAddCount(kGrPerfTriangles, totals.triangles);
    GrPerfAddCount(kGrPerfVertices, totals.vertices);
    GrPerfAddCount(kGrPerfPartsSeen, totals.parts);
    GrPerfAddCount(kGrPerfPartsQueued, totals.queuedParts);
    GrPerfAddCount(kGrPerfMatrices, totals.matrices);
    for (size_t layer = 0; layer < layerTriangles.size(); ++layer)
        layerTriangles[layer] += totals.layerTriangles[layer];
}

// Finds the depths of texture sets and materials. With `keepsLast`, those of the last drawing stay.
void FindDepths(bool keepsLast) {
    if (!keepsLast) {
        s_textureDepths.Reset();
        s_materialDepths.Reset();
    }
    for (const std::vector<Item>& bucket : s_buckets)
        for (const Item& item : bucket) {
            const GrMaterialInfo& info = item.Info();
            if (keepsLast) {
                s_textureDepths.Cover(info.textureSet.value);
                s_materialDepths.Cover(info.desc.value);
            } else {
                s_textureDepths.Lower(info.textureSet.value, item.depth);
                s_materialDepths.Lower(info.desc.value, item.depth);
            }
        }
}

// Depths are never negative, so their bits sort like the numbers themselves. Equal parts keep the order of the list.
void Sort(uint32_t bucket) {
    auto join = [](uint32_t high, uint32_t low) { return uint64_t{high} << 32 | low; };
    auto bitsOf = [](float depth) { return std::bit_cast<uint32_t>(depth); };
    const Order order = OrderOf(bucket);
    uint32_t place = 0;
    for (Item& item : s_buckets[bucket]) {
        const GrMaterialInfo& info = item.Info();
        uint32_t first = 0, second = 0;
        if (order == Order::kBackToFront) first = ~bitsOf(item.depth);  // inverted: the farthest first
        if (order == Order::kFrontToBack) {
            first = bitsOf(s_materialDepths[info.desc.value]);
            second = bitsOf(s_textureDepths[info.textureSet.value]);
        }
        item.order[0] = join(first, info.desc.value);
        item.order[1] = join(second, info.textureSet.value);
        item.order[2] = join(item.model->view->Id(), place++);
    }
    std::ranges::sort(s_buckets[bucket], [](const Item& a, const Item& b) {
        for (int i = 0; i < 3; ++i)
            if (a.order[i] != b.order[i]) return a.order[i] < b.order[i];
        return false;
    });
}

// A debug view may replace the part's material by one that is lit.
bool IsLit(const GrModelPart& part, const GrDebugView* debug) {
    // Geosets count as having normals, whatever their format.
    bool hasNormals = part.geoset || part.dynamic->GetFormat() & kGrFvfNormal;
    return hasNormals && (debug || part.info.descFlags & kGrDescLit);
}

void WriteDraw(GrCommandBuffer& buffer, const Item& item, uint32_t materialFlags, uint32_t reorderGroup) {
    const GrModelPart& part = item.Part();
    const GrArgb half = part.color >> 1 & 0x7F7F7F7F;  // halves each of the four channels
    const GrDraw draw = {.model = {item.model->Id()},
                         .part = item.part,
                         .view = {item.model->view->Id()},
                         .materialFlags = materialFlags,
                         .color = materialFlags & kGrMaterialHalfColors ? half : part.color,
                         .reorderGroup = reorderGroup,
                         .lightMask = item.lights};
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
    uint32_t bucket = 0;
    uint32_t reorderGroup = 0;  // the back-end may change the order of draws in the same group
    for (const Item* item : items) {
        GrMaterialInfo info = item->Info();
        const float textureDepth = s_textureDepths[info.textureSet.value];
        if (debug) debug->ReplaceMaterial(info);
        if (Assign(material, info.desc)) {
            auto& command = buffer.Add<GrCmdBatchMaterial>();
            command.material = info.desc;
            command.descFlags = info.descFlags;
        }
        if (Assign(textures, info.textureSet)) {
            auto& command = buffer.Add<GrCmdBatchTextureSet>();
            command.set = info.textureSet;
            command.depth = textureDepth;
        }
        bool isNewBucket = Assign(bucket, info.sortOrder);
        if (isNewBucket || OrderOf(bucket) == Order::kBackToFront) ++reorderGroup;
        WriteDraw(buffer, *item, info.materialFlags, reorderGroup);
    }
    buffer.At<GrCmdDrawBatch>(start).totalBytes = buffer.Offset() - start;
}

// Starts a new batch when a part needs more lights than there are slots left. The lights are chosen before a batch is
// written, because their commands must precede it.
void WriteBatches(GrDeviceId device, uint32_t shaderLevel, const GrDebugView* debug) {
    static std::vector<const Item*> s_batch;
    s_batch.clear();
    uint32_t taken = 0;  // the light slots that the batch needs
    auto write = [&] {
        if (!s_batch.empty()) WriteBatch(GrDeviceGetBuffer(device, kGrBufferDrawing), s_batch, debug);
        s_batch.clear();
        taken = 0;
    };
    EdCheck(s_buckets[0].empty());
    s_marked.clear();
    for (uint32_t bucket = 1; bucket < kBuckets; ++bucket) {
        Sort(bucket);
        for (Item& item : s_buckets[bucket]) {
            CIGrMaterial& material = *item.Part().material;
            if (s_marked.empty() || s_marked.back() != &material) {
                GrMaterialMarkTextures(material, device, shaderLevel);
                s_marked.push_back(&material);
            }
            auto selectLights = [&] {
                const CIGrModel& model = *item.model;
                return GrLightSelect(device, model.lightZone, model.secondLightZone,
                                     model.combiner.PartBounds(item.part), item.lights, taken);
            };
            if (IsLit(item.Part(), debug)) {
                // If even an empty batch has too few slots, the part does without the other lights.
                const bool hasEnoughSlots = selectLights();
                if (!hasEnoughSlots && !s_batch.empty()) {
                    write();
                    selectLights();
                }
            }
            s_batch.push_back(&item);
        }
    }
    write();
}

// Returns whether no model has changed since the list was last drawn, and stores the versions for the next comparison.
bool IsUnchanged(std::span<CIGrModel* const> models, std::vector<uint64_t>& versions) {
    bool isUnchanged = versions.size() == models.size();
    versions.resize(models.size());
    for (size_t i = 0; i < models.size(); ++i)
        if (Assign(versions[i], models[i]->version)) isUnchanged = false;
    return isUnchanged;
}

// Whether the model's picture stays the same until the model itself changes. Lights, occluders, generated geometry,
// materials from files and textures that are still loading rule this out.
bool CanKeep(const CIGrModel& model) {
    return model.view->occluders.IsEmpty() && std::ranges::all_of(model.parts, [](const GrModelPart& part) {
               return part.geoset && !(part.info.descFlags & kGrDescLit) && !part.material->desc->File() &&
                      IGrMaterialIsReady(*part.material);
           });
}

void Keep(GrKeptDrawing& drawing, GrDeviceId device, uint32_t shaderLevel, std::span<CIGrModel* const> models,
          std::span<const uint8_t> commands, const GrRenderTotals& totals) {
    drawing.Forget();
    if (!std::ranges::all_of(models, [](const CIGrModel* model) { return CanKeep(*model); })) return;
    for (CIGrModel* model : models) {
        if (model->drawing == &drawing) return drawing.Forget();  // the model is in the list twice
        if (model->drawing) model->drawing->Forget();
        model->drawing = &drawing;
        drawing.models.push_back(model);
    }
    drawing.device = device;
    drawing.shaderLevel = shaderLevel;
    drawing.commands.assign(commands.begin(), commands.end());
    drawing.materials = s_marked;
    drawing.textureIdsVersion = GrTextureIdsVersion() - 1;  // out of date, so that FindTextures fills `textures`
    s_textureDepths.Save(drawing.textureDepths);
    s_materialDepths.Save(drawing.materialDepths);
    drawing.totals = totals;
}

void FindTextures(GrKeptDrawing& drawing) {
    if (!Assign(drawing.textureIdsVersion, GrTextureIdsVersion())) return;
    drawing.textures.clear();
    for (const CIGrMaterial* material : drawing.materials)
        for (GrTextureId texture : material->textures->Ids()) drawing.textures.push_back(texture);
    std::ranges::sort(drawing.textures, {}, &GrTextureId::value);
    drawing.textures.erase(std::unique(drawing.textures.begin(), drawing.textures.end()), drawing.textures.end());
}

void Repeat(GrKeptDrawing& drawing, GrLayerTotals& layerTriangles) {
    IGrModelFreezeKeptUntilDrawn(drawing);
    FindTextures(drawing);
    GrIdMarkTextures(drawing.device, drawing.textures, 0xFFFFFFFF);
    s_textureDepths.Load(drawing.textureDepths);
    s_materialDepths.Load(drawing.materialDepths);
    GrDeviceGetBuffer(drawing.device, kGrBufferDrawing).Append(drawing.commands);
    AddToStatistics(drawing.totals, layerTriangles);
}

}  // namespace

void IGrRenderModels(GrDeviceId device, std::span<const HGrModel> handles, uint32_t flags, const GrDebugView* debug,
                     GrLayerTotals& layerTriangles, GrKeptDrawing* drawing) {
    GrPerfAddCount(kGrPerfRenderCalls, 1);
    GrPerfAddCount(kGrPerfModels, uint32_t(handles.size()));
    const uint32_t shaderLevel = GrDeviceIndexGetShaderLevel(device);
    const bool isRepeatable =
        drawing && !debug && drawing->IsKept() && drawing->device == device && drawing->shaderLevel == shaderLevel;
    if (isRepeatable && drawing->hasSameList) return Repeat(*drawing, layerTriangles);

    static std::vector<CIGrModel*> s_models;
    s_models.clear();
    for (HGrModel handle : handles) s_models.push_back(&GrModelGet(handle));
    const bool isUnchanged = drawing && IsUnchanged(s_models, drawing->versions);
    if (drawing) drawing->hasSameList = true;
    if (isUnchanged && isRepeatable) return Repeat(*drawing, layerTriangles);

    GrRenderTotals totals;
    for (std::vector<Item>& bucket : s_buckets) bucket.clear();
    for (CIGrModel* model : s_models) QueueModel(device, *model, flags, totals);
    AddToStatistics(totals, layerTriangles);

    FindDepths(flags & kGrRenderPreviousOrder);
    const uint32_t start = GrDeviceGetBuffer(device, kGrBufferDrawing).Offset();
    WriteBatches(device, shaderLevel, debug);

    if (!drawing) return;
    if (!isUnchanged) return drawing->Forget();  // only worth keeping once the models stay the same for a frame
    if (debug) return;
    const GrCommandBuffer& buffer = GrDeviceGetBuffer(device, kGrBufferDrawing);
    Keep(*drawing, device, shaderLevel, s_models, buffer.Bytes().subspan(start), totals);
}
