#include "Engine/Map/MapOverlay.h"

#include <cmath>
#include <numbers>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapObject.h"
#include "Engine/Model/ModelCollision.h"
#include "Engine/Services/MapSortOrder.h"

namespace {

struct Pulse {
    bool operator==(const Pulse&) const = default;
    bool IsValid() const { return depth > 0 && depth <= 1 && frequency >= 0; }
    // A cosine wave between 0 and `depth`.
    float At(double time) const {
        return float(std::cos((phase + time) * frequency * 2 * std::numbers::pi) + 1) * depth / 2;
    }

    float depth, phase, frequency;
};

struct Layer {
    float& Param(MapOverlayParam param) {
        // In the order of MapOverlayParam.
        float* params[] = {&opacity.depth, &opacity.phase,  &opacity.frequency, &size.depth,
                           &size.phase,    &size.frequency, &rotationSpeed};
        EdCheck(size_t(param) < std::size(params));
        return *params[size_t(param)];
    }

    Owned<HGrTexture> texture;
    uint32_t flags;
    Pulse opacity = {0.5f, 0, 0.5f}, size = {0.1f, 0, 2};
    float rotationSpeed = std::numbers::pi_v<float> / 4;
};

}  // namespace

class MapOverlay : public HandleObject {
public:
    explicit MapOverlay(std::span<const MapOverlayLayer> descs) : m_list(MapCurrent().overlays) {
        for (const MapOverlayLayer& desc : descs) layers.push_back({Owned(HandleDuplicate(desc.texture)), desc.flags});
        BuildMaterial();
        m_list.overlays.push_back(this);
    }
    ~MapOverlay() override { std::erase(m_list.overlays, this); }

    Layer& LayerAt(uint32_t index) {
        EdCheck(index < layers.size());
        return layers[index];
    }
    void SetShape(const Vec4& newRect, bool isNowCircle) {
        rect = newRect;
        isCircle = isNowCircle;
        isOutdated = true;
    }
    void BuildMaterial();
    void Draw(std::vector<HGrModel>& models);

    std::vector<Layer> layers;
    GrArgb color = 0xFFFFFFFF;
    MapPoint place;
    Vec2 direction = {0, 1};
    Vec4 rect = {};  // relative to the place; a circle's radius is `rect.z`
    float scale = 1;
    bool isCircle = true, isOutdated = true, isHidden = false;

private:
    bool BuildOnGround(const MapObject& map);
    bool BuildOnProp(const MapObject& map);
    void BuildGeometry();
    void Animate(uint32_t index);

    MapOverlayList& m_list;
    uint32_t m_builtOn = 0;  // the plane that the triangles are on
    GrKeptTriangles m_triangles;
    Owned<HGrMaterial> m_material;
    Owned<HGrModel> m_model;
};

void MapOverlay::BuildMaterial() {
    std::vector<GrMaterialStage> stages;
    for (const Layer& layer : layers) {
        uint32_t flags = kGrStageHasTransform | kGrStageClampU | kGrStageClampV;
        if (layer.flags & kMapOverlayIsColored)
            flags |= kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint;
        stages.push_back({layer.texture, layer.flags & kMapOverlayDarkens ? kGrBlendDarken : kGrBlendByAlpha, flags,
                          kGrStageCoordsFromPosition, int32_t(stages.size())});
    }
    m_material.Reset(GrMaterialCreate(stages, kGrMaterialKeepsDepth, kMapSortOnGround));
    if (m_model) GrModelSetMaterial(m_model, m_material);
}

// BuildOnGround and BuildOnProp return whether the triangles have changed.
bool MapOverlay::BuildOnGround(const MapObject& map) {
    if (isCircle) return TrnBuildDiscGeoset(*map.terrain, {place.Place(), rect.z}, m_triangles);
    auto corner = [&](float u, float v) {
        return Vec2{place.x + direction.y * u - direction.x * v, place.y + direction.x * u + direction.y * v};
    };
    const TrnArea area = {corner(rect.x, rect.y), corner(rect.x, rect.w), corner(rect.z, rect.w),
                          corner(rect.z, rect.y)};
    return TrnBuildAreaGeoset(*map.terrain, area, m_triangles);
}

bool MapOverlay::BuildOnProp(const MapObject& map) {
    const PathPropPlaneId prop = PathGetProp(map.path.get(), place.plane);
    HModel model = PropsGetModel(*map.props, prop.index);
    if (!model) {
        m_triangles = {};
        isOutdated = prop.index != kPathNoProp;  // try again: a prop has no model until it is first seen
        return true;
    }
    const float radius = isCircle ? rect.z : std::hypot(rect.z - rect.x, rect.w - rect.y) / 2;
    const uint32_t plane = prop.subPlane + 1;  // models count their planes from 1
    return ModelBuildCollisionGeoset(model, {place.x, place.y, MapGetAltitude(place, radius)}, plane, radius,
                                     m_triangles);
}

void MapOverlay::BuildGeometry() {
    isOutdated = false;
    const bool isPossible = MapIsInRange(place.Place());
    const bool isOnNewPlane = Assign(m_builtOn, place.plane);
    if (isOnNewPlane || !isPossible) {
        m_triangles = {};
        m_model.Reset();
    }
    if (!isPossible) return;
    const bool hasChanged = place.plane ? BuildOnProp(MapCurrent()) : BuildOnGround(MapCurrent());
    if (!hasChanged) return;
    if (!m_triangles.geoset) return m_model.Reset();

    if (m_model) return GrModelSetPartGeoset(m_model, 0, m_triangles.geoset);
    const GrModelPartDesc part = {m_triangles.geoset, m_material};
    m_model.Reset(GrModelCreate({&part, 1}));
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, {0, 0, -0.5f});  // slightly above the ground
    GrModelSetTransform(m_model, 0);
    GrTransLoadIdentity(kGrStackWorld);
}

// Projects the texture from above. Texture coordinates are made from the positions of the vertices in view space.
void MapOverlay::Animate(uint32_t index) {
    const Layer& layer = layers[index];
    const double time = m_list.time;
    if (layer.flags & kMapOverlayPulsesOpacity) {
        const uint32_t alpha = MathRoundUInt((1 - layer.opacity.At(time)) * float(color >> 24));
        GrModelSetPartColor(m_model, 0, (color & 0xFFFFFF) | alpha << 24);
    }

    const double angle = layer.rotationSpeed * time;
    const auto [c, s] =
        layer.flags & kMapOverlayRotates ? Vec2{float(std::cos(angle)), float(std::sin(angle))} : direction;
    constexpr float kSmallest = 1.0f / 1024;  // a full pulse would make the scale 0
    float shown = scale;
    if (layer.flags & kMapOverlayPulsesSize) shown *= std::max(1 - layer.size.At(time), kSmallest);
    const float width = rect.z - rect.x, height = rect.w - rect.y;
    const float flip = isCircle ? 1 : -1;  // a rectangle shows its texture the other way up

    GrTransLoadIdentity(kGrStackTexture);
    GrTransScaleOffset(kGrStackTexture, {1 / (width * shown), flip / (height * shown), 1}, {0.5f, 0.5f, 0});
    // Turns the direction (c, s) to the texture's y axis.
    GrTransMultiplyMatrix(kGrStackTexture, {{s, -c, 0, 0}, {c, s, 0, 0}, {0, 0, 1, 0}});
    GrTransTranslate(kGrStackTexture, {-place.x - rect.x - width / 2, -place.y - rect.y - height / 2, 0});
    GrTransMultiplyInverseView(kGrStackTexture);
    GrModelCaptureTransform(m_model, index);
}

void MapOverlay::Draw(std::vector<HGrModel>& models) {
    isOutdated |= m_list.hasCameraMoved;  // the ground may have more detail now
    if (isHidden || color >> 24 == 0) return;
    if (isOutdated) BuildGeometry();
    if (!m_model) return;
    GrModelSetPartColor(m_model, 0, color);
    for (uint32_t index = 0; index < layers.size(); ++index) Animate(index);
    models.push_back(m_model);
}

void MapOverlaysDraw(MapOverlayList& list, float seconds, std::vector<HGrModel>& models) {
    list.time = list.overlays.empty() ? 0 : list.time + seconds;
    for (MapOverlay* overlay : list.overlays) overlay->Draw(models);
    list.hasCameraMoved = false;
}

namespace {

constexpr bool kIsCircle = true;  // for SetShape

MapOverlay& Get(HMapOverlay handle) {
    EdCheck(handle);
    return *HandleGet<MapOverlay>(handle, HandleKey("ovrl"));
}

HMapOverlay Create(std::span<const MapOverlayLayer> layers) {
    return HandleCreate<HMapOverlay>(new MapOverlay(layers), "HMapOverlay", HandleKey("ovrl"));
}

}  // namespace

HMapOverlay MapOverlayCreate(std::span<const MapOverlayLayer> layers, float radius) {
    HMapOverlay overlay = Create(layers);
    MapOverlaySetRadius(overlay, radius);
    return overlay;
}

HMapOverlay MapOverlayCreateRect(const Vec4& rect, std::span<const MapOverlayLayer> layers) {
    HMapOverlay overlay = Create(layers);
    MapOverlaySetRect(overlay, rect);
    return overlay;
}

void MapOverlayUpdate(HMapOverlay handle, const MapPoint& place, Vec2 direction) {
    MapOverlay& overlay = Get(handle);
    overlay.isOutdated |= place != overlay.place || direction != overlay.direction;
    overlay.place = place;
    overlay.direction = direction;
}

void MapOverlaySetRadius(HMapOverlay overlay, float radius) {
    Get(overlay).SetShape(PartitionSquare({}, std::fmax(radius, 1.0f)), kIsCircle);
}

void MapOverlaySetRect(HMapOverlay overlay, const Vec4& rect) {
    EdCheck(rect.z > rect.x && rect.w > rect.y);
    Get(overlay).SetShape({rect.x, rect.y, std::max(rect.z, rect.x + 1), std::max(rect.w, rect.y + 1)}, !kIsCircle);
}

void MapOverlaySetScale(HMapOverlay overlay, float scale) {
    EdCheck(scale <= 1);
    Get(overlay).scale = scale;
}

void MapOverlaySetColor(HMapOverlay overlay, GrArgb color) { Get(overlay).color = color; }

void MapOverlaySetAlpha(HMapOverlay overlay, uint8_t alpha) {
    MapOverlaySetColor(overlay, (Get(overlay).color & 0xFFFFFF) | GrArgb(alpha) << 24);
}

void MapOverlayHide(HMapOverlay overlay) { Get(overlay).isHidden = true; }
void MapOverlayShow(HMapOverlay overlay) { Get(overlay).isHidden = false; }

void MapOverlaySetLayerParams(HMapOverlay handle, std::span<const MapOverlayLayerParam> params) {
    MapOverlay& overlay = Get(handle);
    for (const auto& [layer, param, value] : params) overlay.LayerAt(layer).Param(param) = value;

    const Pulse* opacity = nullptr;  // the model has only one opacity for all layers
    for (const Layer& layer : overlay.layers) {
        EdCheck(!(layer.flags & kMapOverlayPulsesSize) || layer.size.IsValid());
        if (!(layer.flags & kMapOverlayPulsesOpacity)) continue;
        EdCheck(layer.opacity.IsValid() && (!opacity || *opacity == layer.opacity));
        opacity = &layer.opacity;
    }
}

void MapOverlaySetTexture(HMapOverlay handle, uint32_t layer, HGrTexture texture) {
    MapOverlay& overlay = Get(handle);
    overlay.LayerAt(layer).texture.Reset(HandleDuplicate(texture));
    overlay.BuildMaterial();
}

HGrTexture MapOverlayGetTexture(HMapOverlay overlay, uint32_t layer) {
    return HandleDuplicate(Get(overlay).LayerAt(layer).texture.Get());
}
