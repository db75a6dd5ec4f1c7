#include "Engine/Graphics/GrDyn.h"

#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrBounds.h"
#include "Engine/Graphics/GrDynaset.h"

namespace {

constexpr float kFarthest = 1'000'000;

class CIGrDynaset : public CIGrDynGeometry {
public:
    CIGrDynaset(GrFvf fvf, uint32_t transformSlot) : format(fvf), stride(GetFvfVertexSize(fvf)) {
        SetOnlySlot(transformSlot);
    }

    GrFvf GetFormat() const override { return format; }
    uint32_t GetVertexCount() const override { return vertices.Count() / stride; }
    uint32_t GetIndexCount() const override { return indices.Count(); }
    bool OutputVertices(const GrDynOutput& out) override {
        EdCheck(out.format == format && out.indexCount == indices.Count() && out.vertexCount == GetVertexCount());
        MemCopy(out.vertices, vertices.Data(), vertices.Count());
        MemCopy(out.indices, indices.Data(), indices.Count() * sizeof(uint16_t));
        return false;  // not transformed by the palette yet
    }

    GrFvf format;
    uint32_t stride;
    Array<uint8_t> vertices = Array<uint8_t>(256);  // empty; 256 is the step by which it grows
    Array<uint16_t> indices = Array<uint16_t>(128);
    bool areVerticesLocked = false;
    bool areIndicesLocked = false;
};

CIGrDynaset& Get(HGrDynaset dynaset) { return GrObject<CIGrDynaset>(GrIdType::kDynGeometry, dynaset); }

void SetLock(bool& lock, bool isLocked) {
    EdCheck(lock != isLocked);
    lock = isLocked;
}

}  // namespace

void CIGrDynGeometry::SetBoundsFromBox(const Vec3& min, const Vec3& max) {
    bool isNear = min.x >= -kFarthest && min.y >= -kFarthest && min.z >= -kFarthest && max.x <= kFarthest &&
                  max.y <= kFarthest && max.z <= kFarthest;
    bool isEmpty = min.x > max.x || min.y > max.y || min.z > max.z;
    bounds = isNear && !isEmpty ? GrBoundsFromBox(min, max) : GrBounds{};
}

HGrDynaset GrDynasetCreate(GrFvf format, uint32_t transformSlot) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrDynaset>(new CIGrDynaset(format, transformSlot), "HGrDynaset", HandleKey("grgm"));
}

void* GrDynasetLockVertices(HGrDynaset handle, uint32_t count) {
    CIGrDynaset& dynaset = Get(handle);
    SetLock(dynaset.areVerticesLocked, true);
    dynaset.vertices.SetCount(count * dynaset.stride);
    return dynaset.vertices.Data();
}

void GrDynasetUnlockVertices(HGrDynaset handle, const Vec3& min, const Vec3& max) {
    CIGrDynaset& dynaset = Get(handle);
    SetLock(dynaset.areVerticesLocked, false);
    dynaset.SetBoundsFromBox(min, max);
}

uint16_t* GrDynasetLockIndices(HGrDynaset handle, uint32_t count) {
    CIGrDynaset& dynaset = Get(handle);
    SetLock(dynaset.areIndicesLocked, true);
    dynaset.indices.SetCount(count);
    return dynaset.indices.Data();
}

void GrDynasetUnlockIndices(HGrDynaset handle) { SetLock(Get(handle).areIndicesLocked, false); }

void GrDynasetSetIndices(HGrDynaset handle, uint32_t count, const uint16_t* indices) {
    CIGrDynaset& dynaset = Get(handle);
    dynaset.indices.Clear();
    dynaset.indices.Append(indices, count);
}
