#include "Engine/Graphics/GrModel.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrGeosetData.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrModelData.h"

namespace {

constexpr float kFarthest = 1'000'000;

struct Queue {
    std::vector<CIGrModel*> models;
    std::vector<GrKeptDrawing*> drawings;
};
std::vector<Queue> s_queues;  // by device id
Queue& QueueOf(GrDeviceId device) {
    if (device.value >= s_queues.size()) s_queues.resize(device.value + 1);
    return s_queues[device.value];
}

HGrModel Wrap(CIGrModel* model) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrModel>(model, "HGrModel", HandleKey("grmd"));
}

// Returns a model whose look is about to change. A kept drawing of the model becomes invalid.
CIGrModel& Change(HGrModel handle) {
    CIGrModel& model = GrModelGet(handle);
    model.version = CIGrModel::MakeUniqueVersion();
    if (model.drawing) model.drawing->Forget();
    return model;
}
// Like Change, but only allowed while the model isn't waiting to be drawn.
CIGrModel& ChangeIdle(HGrModel handle) {
    CIGrModel& model = Change(handle);
    EdCheck(!model.IsQueued());
    return model;
}

void TakeGeometry(GrModelPart& part, HGrGeometry handle) {
    auto* object = HandleGet<GrIdObject>(handle, HandleKey("grgm"));
    EdCheck(object);
    bool isGeoset = object->Type() == GrIdType::kGeoset;
    part.geoset = GrRef(isGeoset ? static_cast<CIGrGeoset*>(object) : nullptr);
    part.dynamic = GrRef(isGeoset ? nullptr : static_cast<CIGrDynGeometry*>(object));
}

// Rebuilds the groups for new geometry. The slots keep their matrices.
void Rebuild(CIGrModel& model) {
    static std::vector<GrMatrix> s_slots;
    s_slots.clear();
    for (uint32_t i = 0; i < model.combiner.SlotCount(); ++i) s_slots.push_back(model.combiner.Slot(i));
    model.RebuildAndZeroMatrices();
    for (uint32_t i = 0; i < std::min<size_t>(s_slots.size(), model.combiner.SlotCount()); ++i)
        model.combiner.SetSlot(i, s_slots[i]);
    GrIdInvalidate(GrIdType::kModel, model.Id());
}

void SetMaterial(CIGrModel& model, uint32_t part, const GrRef<CIGrMaterial>& material) {
    model.SetMaterial(part, material);
    GrIdInvalidate(GrIdType::kModel, model.Id());
}

// These matrices, and the parts' constants, aren't in the draw commands: the back-end asks for them when it draws. So
// they can change without Change, and kept drawings stay valid.
void Capture(Array<GrMatrix>& captures, uint32_t slot, GrStack stack) {
    if (slot >= captures.Count()) captures.SetCount(slot + 1);
    captures[slot] = GrTransGetCurrent(stack);
}

bool IsSane(const GrMatrix& matrix) {
    for (const float(&row)[4] : matrix.m) {
        if (!std::isfinite(row[0] * row[0] + row[1] * row[1] + row[2] * row[2])) return false;
        if (!(std::abs(row[3]) < kFarthest)) return false;
    }
    return true;
}

// What GrModelCreateMerged can write into a missing set of texture coordinates.
constexpr uint32_t kCodePosition = 1, kCodeHeight = 2;

// Writes texture coordinates that tell shaders where a geoset stands in a merged model (GrModelCreateMerged).
void FillCoords(GrVertexBuffer& buffer, uint32_t first, uint32_t count, uint32_t set, uint32_t code,
                const GrMatrix& place) {
    const uint32_t size = GetFvfVertexSize(buffer.format);
    const uint32_t offset = GetFvfVertexSize(buffer.format & ~uint32_t(kGrFvfTextures)) + set * uint32_t(sizeof(Vec2));
    for (uint32_t i = first; i < first + count; ++i) {
        uint8_t* vertex = &buffer.bytes[i * size];
        Vec3 position;
        MemCopy(&position, vertex, sizeof position);
        const Vec2 coords =
            code == kCodePosition ? Vec2{place.m[0][3], place.m[1][3]} : Vec2{place.m[2][3] - position.z, 0};
        MemCopy(vertex + offset, &coords, sizeof coords);
    }
}

void LogBadTransform(const CIGrModel& model, uint32_t slot, const GrMatrix& matrix) {
    static uint32_t s_reported = 0;
    if (s_reported++ >= 8) return;
    const auto& m = matrix.m;
    auto lengthSq = [&](int r) { return m[r][0] * m[r][0] + m[r][1] * m[r][1] + m[r][2] * m[r][2]; };
    LogPrintf(kLogProblem, "Bad transform (index %d) set on model 0x%x. (%f, %f, %f)", slot, model.tag, lengthSq(0),
              lengthSq(1), lengthSq(2));
    for (const float(&row)[4] : m) LogPrintf(kLogProblem, "(%f, %f, %f, %f)", row[0], row[1], row[2], row[3]);
}

}  // namespace

CIGrModel& GrModelGet(HGrModel model) { return GrObject<CIGrModel>(GrIdType::kModel, model); }

CIGrModel::~CIGrModel() {
    if (IsQueued()) {
        LogPrintf(kLogProblem, "Model 0x%x closed while queued for render.\n", tag);
        EdAssert("Model closed while in render queue");
    }
    if (timesCached) {
        LogPrintf(kLogProblem, "Model 0x%x closed while cached.\n", tag);
        EdAssert("Model closed while cached");
    }
    if (drawing) drawing->Forget();
}

void CIGrModel::AddPart(GrRef<CIGrGeoset> geoset, GrRef<CIGrDynGeometry> dynamic, GrRef<CIGrMaterial> material) {
    parts.Add(GrModelPart{std::move(geoset), std::move(dynamic), {}, {}, 0xFFFFFFFF, true, {}});
    SetMaterial(parts.Count() - 1, std::move(material));
}

void CIGrModel::SetMaterial(uint32_t index, GrRef<CIGrMaterial> material) {
    GrModelPart& part = parts[index];
    part.info = GrMaterialGetInfo(*material);
    part.material = std::move(material);
    GrMatrix identity;
    GrMatrixIdentity(identity);
    while (textureTransforms.Count() < part.info.transformCount) textureTransforms.Add(identity);
    if (part.info.descFlags & kGrDescBump && bumpMatrices.Count() < part.info.transformCount)
        bumpMatrices.SetCount(part.info.transformCount);  // zeros, so nothing is shifted yet
}

void CIGrModel::RebuildAndZeroMatrices() {
    static std::vector<GrCombiner::Part> s_geometry;
    s_geometry.clear();
    for (const GrModelPart& part : parts) s_geometry.push_back({part.geoset.get(), part.dynamic.get()});
    combiner.Build(s_geometry);
}

HGrModel GrModelCreate(std::span<const GrModelPartDesc> parts) {
    auto* model = new CIGrModel;
    for (const GrModelPartDesc& desc : parts) {
        GrRef<CIGrMaterial> material = GrMaterialFromHandle(desc.material);
        EdCheck(bool(material));
        model->AddPart({}, {}, material);
        GrModelPart& part = model->parts.Last();
        TakeGeometry(part, desc.geometry);
        part.color = desc.color;
        part.isVisible = desc.isVisible;
    }
    model->RebuildAndZeroMatrices();
    return Wrap(model);
}

GrRef<CIGrModel> IGrModelCreate(GrRef<CIGrGeoset> geoset, GrRef<CIGrMaterial> material) {
    GrRef model(new CIGrModel);
    model->AddPart(std::move(geoset), {}, std::move(material));
    model->RebuildAndZeroMatrices();
    return model;
}

// Doesn't copy the tag, the layer or the sorting by far edge, which are up to the caller.
HGrModel GrModelClone(HGrModel handle) {
    const CIGrModel& from = GrModelGet(handle);
    auto* model = new CIGrModel;
    model->parts = from.parts;
    model->combiner = from.combiner;
    model->textureTransforms = from.textureTransforms;
    model->bumpMatrices = from.bumpMatrices;
    model->view = from.view;
    model->lightZone = from.lightZone;
    if (from.secondLightZone) model->secondLightZone = GrLightZoneClone(from.secondLightZone);
    return Wrap(model);
}

HGrModel GrModelCreateMerged(std::span<const GrModelMergedPart> parts, HGrMaterial materialHandle, uint32_t codes) {
    GrRef<CIGrMaterial> material = GrMaterialFromHandle(materialHandle);
    EdCheck(bool(material) && !parts.empty());
    uint32_t vertices = 0, indices = 0, fitting = 0;
    for (; fitting < parts.size(); ++fitting) {
        const CIGrGeoset& geoset = GrGeosetGet(parts[fitting].geoset);
        EdCheck(geoset.groupCount == 1);
        if (vertices + geoset.vertexCount > 65536) {  // more than 16-bit indices can address
            LogPrintf(kLogProblem, "%u of %u geosets don't fit into one", uint32_t(parts.size()) - fitting,
                      parts.size());
            break;
        }
        vertices += geoset.vertexCount;
        indices += geoset.indices.Count();
    }

    uint32_t codedSets = codes ? MathLog2Floor(codes) / 4 + 1 : 0;  // each code has four bits
    constexpr bool kHasNormal = true;
    constexpr uint32_t kBones = 1;
    GrFvf format = MakeFvf(kHasNormal, std::max(GrMaterialGetInfo(*material).coordSets, codedSets), kBones);
    GrRef buffer(new GrVertexBuffer(format, vertices));
    GrRef merged(new CIGrGeoset(buffer, vertices));
    merged->indices.Reserve(indices);

    uint32_t base = 0;
    for (const GrModelMergedPart& part : parts.first(fitting)) {
        const CIGrGeoset& geoset = GrGeosetGet(part.geoset);
        GrFvf partFormat = geoset.vertices->format;
        GrMatrix place, texture;
        GrMatrixSetRows(place, part.rows);
        GrMatrixSet2d(texture, part.textureRows[0], part.textureRows[1]);
        constexpr bool kTransform = true;
        ConvertFvf(buffer->bytes.Data(), base, format, geoset.vertices->bytes.Data(), partFormat, geoset.vertexCount,
                   &place, kTransform);
        if (format & kGrFvfTextures)
            TransformFvfTexCoords(buffer->bytes.Data(), base, format, 0, geoset.vertexCount, texture);
        for (uint32_t set = 0; set < codedSets; ++set) {
            const uint32_t code = codes >> 4 * set & 0xF;
            const bool hasSet = partFormat & kGrFvfTexture0 << set;
            if (!hasSet && (code == kCodePosition || (code == kCodeHeight && !part.isStiff)))
                FillCoords(*buffer, base, geoset.vertexCount, set, code, place);
        }
        for (uint16_t index : geoset.indices) merged->indices.Add(uint16_t(index + base));
        base += geoset.vertexCount;
    }
    merged->SetGroupSlots({});

    auto* model = new CIGrModel;
    model->AddPart(merged, {}, material);
    model->RebuildAndZeroMatrices();
    return Wrap(model);
}

uint32_t GrModelGetTransformSlotCount(HGrModel model) { return GrModelGet(model).combiner.SlotCount(); }

void GrModelSetTransform(HGrModel handle, uint32_t slot) {
    CIGrModel& model = Change(handle);
    GrMatrix matrix = GrTransGetCurrent(kGrStackWorld);
    EdCheck(!(matrix.flags & kGrMatrixShear));
    if (!IsSane(matrix)) {
        LogBadTransform(model, slot, matrix);
        GrMatrixIdentity(matrix);
    }
    model.combiner.SetSlot(slot, matrix);
}

void GrModelLoadTransform(HGrModel model, uint32_t slot) {
    GrTransLoadMatrix(kGrStackWorld, GrModelGet(model).combiner.Slot(slot));
}

void GrModelCaptureTransform(HGrModel model, uint32_t slot) {
    Capture(GrModelGet(model).textureTransforms, slot, kGrStackTexture);
}
void GrModelCaptureBumpMatrix(HGrModel model, uint32_t slot) {
    Capture(GrModelGet(model).bumpMatrices, slot, kGrStackBump);
}

void GrModelBindView(HGrModel model) { ChangeIdle(model).view = GrTransGetViewSnapshot(); }
void GrModelBindViewList(std::span<const HGrModel> models) {
    for (HGrModel model : models) GrModelBindView(model);
}

void GrModelSetPartColor(HGrModel model, uint32_t part, GrArgb color) { Change(model).parts[part].color = color; }
void GrModelSetColor(HGrModel model, GrArgb color) {
    for (GrModelPart& part : Change(model).parts) part.color = color;
}
void GrModelSetAlpha(HGrModel model, uint8_t alpha) {
    for (GrModelPart& part : Change(model).parts) part.color = (part.color & 0xFFFFFF) | uint32_t(alpha) << 24;
}
void GrModelSetPartVisible(HGrModel model, uint32_t part, bool isVisible) {
    Change(model).parts[part].isVisible = isVisible;
}
void GrModelSetVisible(HGrModel model, bool isVisible) {
    for (GrModelPart& part : Change(model).parts) part.isVisible = isVisible;
}

void GrModelSetPartConstant(HGrModel model, uint32_t part, uint32_t constant, const Vec4& value) {
    Array<GrPartConstant>& constants = GrModelGet(model).parts[part].constants;
    auto at = std::ranges::lower_bound(constants, constant, {}, &GrPartConstant::constant);
    if (at != constants.end() && at->constant == constant)
        at->value = value;
    else
        constants.Insert(uint32_t(at - constants.begin()), {constant, value});
}

void GrModelSetPartGeoset(HGrModel handle, uint32_t part, HGrGeometry geometry) {
    CIGrModel& model = ChangeIdle(handle);
    TakeGeometry(model.parts[part], geometry);
    Rebuild(model);
}
void GrModelSetGeosets(HGrModel handle, std::span<const HGrGeometry> geometries) {
    CIGrModel& model = ChangeIdle(handle);
    EdCheck(!geometries.empty());
    for (uint32_t part = 0; part < geometries.size(); ++part) TakeGeometry(model.parts[part], geometries[part]);
    Rebuild(model);
}

void GrModelSetPartMaterial(HGrModel model, uint32_t part, HGrMaterial material) {
    SetMaterial(ChangeIdle(model), part, GrMaterialFromHandle(material));
}
void GrModelSetMaterial(HGrModel handle, HGrMaterial material) {
    CIGrModel& model = ChangeIdle(handle);
    for (uint32_t part = 0; part < model.parts.Count(); ++part)
        SetMaterial(model, part, GrMaterialFromHandle(material));
}

void GrModelSetLightZone(std::span<const HGrModel> models, HGrLightZone zone) {
    for (HGrModel model : models) ChangeIdle(model).lightZone = GrLightZoneFromHandle(zone);
}
void GrModelResetLightZone(std::span<const HGrModel> models) {
    for (HGrModel model : models) ChangeIdle(model).lightZone = GrLightZoneGetCurrent();
}

void GrModelSetTag(HGrModel model, uint32_t tag) { GrModelGet(model).tag = tag; }
void GrModelSetLayer(HGrModel model, uint32_t layer) {
    EdCheck(layer < std::tuple_size_v<GrLayerTotals>);
    Change(model).layer = layer;
}
void GrModelSortByFarEdge(HGrModel model) { Change(model).sortsByFarEdge = true; }

void GrModelListCache(std::span<const HGrModel> models) {
    for (HGrModel model : models) ++GrModelGet(model).timesCached;
}
uint32_t GrModelListUncache(std::span<const HGrModel> models) {
    uint32_t before = 0;
    for (HGrModel handle : models) {
        CIGrModel& model = GrModelGet(handle);
        EdCheck(model.timesCached > 0);
        before = model.timesCached--;
    }
    return before;
}

bool GrModelIntersectRay(HGrModel handle, const Vec3& origin, const Vec3& direction, float spread, float& depth,
                         uint32_t flags) {
    if (float lengthSq = Vec3LengthSquared(direction); std::abs(lengthSq - 1) > 0.02f) {
        LogPrintf(kLogProblem, "(%g, %g, %g) magnitude %g", direction.x, direction.y, direction.z, std::sqrt(lengthSq));
        EdAssert("Invalid unit vector");
    }
    CIGrModel& model = GrModelGet(handle);
    model.combiner.Update();
    bool isHit = false;
    for (uint32_t i = model.parts.Count(); i--;) {
        const GrModelPart& part = model.parts[i];
        if (!part.isVisible || !part.geoset) continue;
        if (flags & kGrRayOpaqueOnly && part.info.descFlags & kGrDescTranslucent) continue;
        const GrSphere& sphere = model.combiner.PartBounds(i).sphere;
        bool isNear = spread == 0 ? GrSphereRayDepth(sphere, origin, direction) < depth
                                  : GrSphereTouchesCone(sphere, origin, direction, spread);
        if (!isNear) continue;
        isHit |=
            IGrGeosetIntersectCone(*part.geoset, model.combiner.GroupMatrices(i), origin, direction, spread, depth);
    }
    return isHit;
}

GrModelsExtent GrModelsGetExtentAround(std::span<const HGrModel> models, Vec2 point) {
    constexpr float kInfinite = std::numeric_limits<float>::infinity();
    GrModelsExtent extent = {0, kInfinite, -kInfinite};
    for (HGrModel handle : models) {
        CIGrModel& model = GrModelGet(handle);
        model.combiner.Update();
        for (const GrSphere& sphere : model.combiner.VertexGroupSpheres()) {
            if (sphere.radius == 0) continue;  // a group without vertices
            float dx = sphere.center.x - point.x, dy = sphere.center.y - point.y;
            extent.radius = std::max(extent.radius, MathFastSqrt(dx * dx + dy * dy) + sphere.radius);
            extent.low = std::min(extent.low, sphere.center.z - sphere.radius);
            extent.high = std::max(extent.high, sphere.center.z + sphere.radius);
        }
    }
    return extent;
}

void IGrModelFreezeUntilDrawn(GrDeviceId device, CIGrModel& model) {
    QueueOf(device).models.push_back(&model);
    ++model.timesQueued;
}

void IGrModelFreezeKeptUntilDrawn(GrKeptDrawing& drawing) {
    if (!std::exchange(drawing.isQueued, true)) QueueOf(drawing.device).drawings.push_back(&drawing);
}

// Makes the drawing invalid. If it is waiting in the queue, its models are queued instead.
void GrKeptDrawing::Forget() {
    if (std::exchange(isQueued, false)) {
        std::erase(QueueOf(device).drawings, this);
        for (CIGrModel* model : models) IGrModelFreezeUntilDrawn(device, *model);
    }
    for (CIGrModel* model : models) model->drawing = nullptr;
    models.clear();
}

void IGrModelQueueReset(GrDeviceId device) {
    Queue& queue = QueueOf(device);
    for (CIGrModel* model : queue.models) --model->timesQueued;
    for (GrKeptDrawing* drawing : queue.drawings) drawing->isQueued = false;
    queue.models.clear();
    queue.drawings.clear();
}
