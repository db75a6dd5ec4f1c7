#include "Engine/Graphics/GrLight.h"

#include <cmath>
#include <limits>
#include <optional>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Base/rtl/List.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrBounds.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrLightZone.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Services/Partition.h"

namespace {

constexpr float kInfinite = std::numeric_limits<float>::infinity();
constexpr uint32_t kSlots = 32;

class CIGrLight : public HandleObject {
public:
    CIGrLight(GrLightZone& itsZone, GrLightKind itsKind) : zone(itsZone), kind(itsKind) {}
    ~CIGrLight() override;

    bool IsPoint() const { return kind == GrLightKind::kPoint; }
    bool Reaches(const GrBounds& bounds) const {
        if (std::isinf(nearRange)) return true;
        return GrBoundsOverlapsBox(bounds, place - Vec3Splat(farRange), place + Vec3Splat(farRange));
    }

    GrLightZone& zone;
    GrLightZoneRef keptZone;  // keeps the zone alive; null for the zone's `own` lights
    GrLightKind kind;
    GrBgr color{}, secondaryColor{};
    Vec3 place{};  // position of a point light, direction of a directional light
    float nearRange = kInfinite, farRange = kInfinite;
    bool isEnabled = true;
    uint32_t slot = 0;  // the light's last slot; it gets the same one again if that is free
    Link<CIGrLight> link;
    PartitionRecord gridPlace;
};

}  // namespace

class GrLightZone : public HandleObject {
public:
    explicit GrLightZone(uint32_t zoneFlags) : flags(zoneFlags) {}
    ~GrLightZone() override;

    bool BelongsInGrid(const CIGrLight& light) const {
        return grid && light.IsPoint() && std::isfinite(light.farRange);
    }

    uint32_t flags;
    // If there is a grid, it holds the point lights of limited range. All other lights are in `everywhere`, and are
    // tested for every model.
    List<CIGrLight, &CIGrLight::link> everywhere;
    List<CIGrLight, &CIGrLight::link> gridded;
    std::optional<Partition<CIGrLight, &CIGrLight::gridPlace>> grid;
    Vec4 gridRect{};
    uint32_t gridUnits = 0;
    std::vector<GrRef<CIGrLight>> own;  // the lights of a clone, which have no handles
};

namespace {

GrLightZone* s_current;  // null: the default zone
GrLightZone& DefaultZone() {
    static const GrLightZoneRef s_default(new GrLightZone(0));
    return *s_default;
}

// The back-end's slots, least recently used first.
struct Slot {
    CIGrLight* light = nullptr;
    Link<Slot> link;
};
struct SlotTable {
    SlotTable() {
        for (Slot& slot : slots) order.InsertLast(&slot);
    }
    Slot slots[kSlots];
    List<Slot, &Slot::link> order;
};
SlotTable s_slots;
uint32_t s_mostLights;  // the most lights that one zone had for any part in this frame

// Call this when a light has changed. The next model that needs the light takes a slot again, which sends the changes.
void ReleaseSlot(CIGrLight& light) {
    Slot& slot = s_slots.slots[light.slot];
    if (slot.light != &light) return;
    slot.light = nullptr;
    s_slots.order.InsertFirst(&slot);
}

void Send(GrDeviceId device, const CIGrLight& light) {
    auto& command = GrDeviceGetBuffer(device, kGrBufferDrawing).Add<GrCmdSetLight>();
    command.slot = light.slot;
    command.isPoint = light.IsPoint();
    command.diffuse = light.color;
    command.ambient = light.secondaryColor;
    command.place = light.place;
    command.nearRange = light.nearRange;
    command.farRange = light.farRange;
}

// Gives the light a slot and sends it to the back-end, unless it still has its slot. Returns false if all slots are
// `taken`, which has a bit for each slot that the current batch uses.
bool ClaimSlot(GrDeviceId device, CIGrLight& light, uint32_t taken) {
    const auto indexOf = [](const Slot* slot) { return uint32_t(slot - s_slots.slots); };
    Slot* slot = &s_slots.slots[light.slot];
    if (slot->light != &light) {
        if (slot->light) {  // another light has this one now
            slot = s_slots.order.First();
            while (slot && taken >> indexOf(slot) & 1) slot = s_slots.order.Next(slot);
            if (!slot) return false;
        }
        slot->light = &light;
        light.slot = indexOf(slot);
        Send(device, light);
    }
    s_slots.order.InsertLast(slot);
    return true;
}

// Moves a light to the list where it belongs, and into the grid or out of it.
void Place(CIGrLight& light) {
    GrLightZone& zone = light.zone;
    bool isGridded = light.isEnabled && zone.BelongsInGrid(light);
    if (zone.grid && !isGridded) zone.grid->Remove(&light);
    if (!light.isEnabled) return light.link.Unlink();
    if (isGridded) {
        zone.gridded.InsertLast(&light);
        zone.grid->UpdateCircle(&light, {light.place.x, light.place.y}, light.farRange);
    } else if (light.IsPoint()) {
        zone.everywhere.InsertLast(&light);
    } else {
        zone.everywhere.InsertFirst(&light);  // directional lights get their slots first
    }
}

// Adds the zone's lights that reach `bounds`. See GrLightSelect.
bool PickFrom(GrLightZone& zone, GrDeviceId device, const GrBounds& bounds, uint32_t& lights, uint32_t& taken) {
    uint32_t count = 0;
    bool hasSlots = true;
    auto take = [&](CIGrLight* light) {
        if (!hasSlots || !light->Reaches(bounds)) return;
        if (!ClaimSlot(device, *light, taken)) {
            hasSlots = false;
            return;
        }
        lights |= 1u << light->slot;
        taken |= 1u << light->slot;
        ++count;
    };
    for (CIGrLight* light : zone.everywhere) take(light);
    const GrSphere& sphere = bounds.sphere;
    if (zone.grid && hasSlots)
        zone.grid->VisitNear(PartitionSquare({sphere.center.x, sphere.center.y}, sphere.radius), take);
    s_mostLights = std::max(s_mostLights, count);
    return hasSlots;
}

void MakeGrid(GrLightZone& zone, const Vec4& rect, uint32_t units) {
    // Takes the lights out of the old grid, if there is one. The loop at the end puts them into the new one.
    for (CIGrLight* light : zone.gridded) {
        light->gridPlace = {};
        zone.everywhere.InsertLast(light);
    }
    zone.grid.emplace(rect, units);
    zone.gridRect = rect;
    zone.gridUnits = units;
    for (CIGrLight* light : zone.everywhere)
        if (zone.BelongsInGrid(*light)) Place(*light);
}

CIGrLight& Get(HGrLight handle) {
    auto* light = HandleGet<CIGrLight>(handle, HandleKey("grlt"));
    EdCheck(light);
    return *light;
}

GrBgr Scaled(GrColorBytes color, float intensity) {
    const float factor = intensity * (1.0f / 255);
    return {float(color.blue) * factor, float(color.green) * factor, float(color.red) * factor};
}

HGrLight Create(GrLightZoneRef zone, GrLightKind kind, GrColorBytes color, float intensity) {
    EdCheck(PropIsInteractive() && kind <= GrLightKind::kPoint);
    auto* light = new CIGrLight(*zone, kind);
    light->keptZone = std::move(zone);
    light->color = Scaled(color, intensity);
    Place(*light);
    return HandleCreate<HGrLight>(light, "HGrLight", HandleKey("grlt"));
}

void SetEnabled(CIGrLight& light, bool isEnabled) {
    if (!Assign(light.isEnabled, isEnabled)) return;
    Place(light);
    ReleaseSlot(light);
}

CIGrLight::~CIGrLight() {
    ReleaseSlot(*this);
    if (zone.grid) zone.grid->Remove(this);
}

// Copies an enabled light. Zones don't list others.
void CopyLight(const CIGrLight& from, GrLightZone& to) {
    GrRef light(new CIGrLight(to, from.kind));
    light->color = from.color;
    light->secondaryColor = from.secondaryColor;
    light->place = from.place;
    light->nearRange = from.nearRange;
    light->farRange = from.farRange;
    light->slot = from.slot;  // may still belong to `from`; the copy takes it if it is free by then
    Place(*light);
    to.own.push_back(std::move(light));
}

}  // namespace

GrLightZone::~GrLightZone() {
    own.clear();  // before the grid is destroyed: the lights' destructors use it
    if (s_current == this) s_current = nullptr;
}

HGrLight GrLightCreate(GrLightKind kind, GrColorBytes color, float intensity) {
    return Create(GrLightZoneRef(&DefaultZone()), kind, color, intensity);
}
HGrLight GrLightCreateInZone(HGrLightZone zone, GrLightKind kind, GrColorBytes color, float intensity) {
    EdCheck(zone);
    return Create(GrLightZoneFromHandle(zone), kind, color, intensity);
}

void GrLightEnable(HGrLight light) { SetEnabled(Get(light), true); }
void GrLightDisable(HGrLight light) { SetEnabled(Get(light), false); }

void GrLightSetColor(HGrLight handle, GrColorBytes color, float intensity) {
    Get(handle).color = Scaled(color, intensity);
    ReleaseSlot(Get(handle));
}
void GrLightSetSecondaryColor(HGrLight handle, GrColorBytes color, float intensity) {
    Get(handle).secondaryColor = Scaled(color, intensity);
    ReleaseSlot(Get(handle));
}

void GrLightSetRange(HGrLight handle, float near, float far) {
    CIGrLight& light = Get(handle);
    EdCheck(light.IsPoint());
    if (light.nearRange == near && light.farRange == far) return;
    light.nearRange = near;
    light.farRange = far;
    ReleaseSlot(light);
    Place(light);
}

void GrLightSetDirection(HGrLight handle, const Vec3& direction, bool isLocal) {
    CIGrLight& light = Get(handle);
    EdCheck(!light.IsPoint());
    light.place =
        Vec3Normalize(isLocal ? GrMatrixTransformVector(GrTransGetCurrent(kGrStackWorld), direction) : direction);
    ReleaseSlot(light);
}

void GrLightSetPosition(HGrLight handle, const Vec3& position, bool isLocal) {
    CIGrLight& light = Get(handle);
    EdCheck(light.IsPoint());
    Vec3 place = isLocal ? GrTransForwardPoint(GrTransGetCurrent(kGrStackWorld), position) : position;
    if (light.place == place) return;
    light.place = place;
    ReleaseSlot(light);
    Place(light);
}

HGrLightZone GrLightZoneCreate(uint32_t flags) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrLightZone>(new GrLightZone(flags), "HGrLightZone", HandleKey("grlz"));
}

void GrLightZoneSetGrid(HGrLightZone zone, const Vec4& rect, uint32_t cellUnits) {
    MakeGrid(zone ? *GrLightZoneFromHandle(zone) : DefaultZone(), rect, cellUnits);
}

void GrLightZoneSetCurrent(HGrLightZone zone) { s_current = GrLightZoneFromHandle(zone).get(); }
void GrLightZoneResetCurrent() { s_current = nullptr; }
GrLightZoneRef GrLightZoneGetCurrent() { return GrLightZoneRef(s_current ? s_current : &DefaultZone()); }

GrLightZoneRef GrLightZoneFromHandle(HGrLightZone zone) {
    return GrLightZoneRef(HandleGet<GrLightZone>(zone, HandleKey("grlz")));
}

GrLightZoneRef GrLightZoneClone(const GrLightZoneRef& zone) {
    GrLightZoneRef clone(new GrLightZone(zone->flags));
    if (zone->grid) MakeGrid(*clone, zone->gridRect, zone->gridUnits);
    for (const CIGrLight* light : zone->everywhere) CopyLight(*light, *clone);
    for (const CIGrLight* light : zone->gridded) CopyLight(*light, *clone);
    return clone;
}

bool GrLightSelect(GrDeviceId device, const GrLightZoneRef& itsZone, const GrLightZoneRef& second,
                   const GrBounds& bounds, uint32_t& lights, uint32_t& taken) {
    lights = 0;
    if (second && !PickFrom(*second, device, bounds, lights, taken)) return false;
    GrLightZone& zone = itsZone ? *itsZone : *GrLightZoneGetCurrent();
    if (!PickFrom(zone, device, bounds, lights, taken)) return false;
    if (&zone == &DefaultZone() || zone.flags & kGrZoneExclusive) return true;
    return PickFrom(DefaultZone(), device, bounds, lights, taken);
}

// Frees the slots, so that each light is sent again when the next scene first needs it. Free slots are at the start of
// the order.
void GrLightSlotsEndScene() {
    for (Slot* slot = s_slots.order.Last(); slot && slot->light; slot = s_slots.order.Prev(slot)) slot->light = nullptr;
}

void GrLightStatsEndFrame() { GrPerfAddCount(kGrPerfLights, std::exchange(s_mostLights, 0)); }
