// Particle clouds (GrEffects.h).
#include <algorithm>
#include <array>
#include <numbers>

#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrEffectParts.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Graphics/GrPerf.h"

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr uint32_t kMostParticles = kGrMostVertices / 4;

struct Particle {
    Vec3 position;
    Vec3 velocity;
    Vec3 acceleration;
    float age;
    float life;
    uint32_t variation;  // 0 to 15: how a flat particle is turned
};

struct Emitter : GrEmitterDesc {
    explicit Emitter(const GrEmitterDesc& desc) : GrEmitterDesc(desc), time(desc.interval) {
        EdCheck(interval > 0 && mass.min > 0 && kind <= GrEmitterKind::kSphere);
        for (GrRange range : {radius, inherited, radialSpeedPerUnit, scatterSpeed, mass})
            EdCheck(range.min <= range.max);
        GrMatrixIdentity(transform);
    }
    Vec3 Position() const { return {transform.m[0][3], transform.m[1][3], transform.m[2][3]}; }
    // The axes are the transform's rows, although its position is a column.
    Vec3 Axis(int row) const { return {transform.m[row][0], transform.m[row][1], transform.m[row][2]}; }

    float time;                                 // seconds since the last particle; the first one comes at once
    Vec3 lastPosition = {}, lastVelocity = {};  // at the end of the last step
    GrMatrix transform;
    GrRef<CIGrModel> surface;
    Array<uint32_t> surfaceParts;
};

// The path of an emitter during a step. It is a cubic Hermite curve, so the trail is smooth at any frame rate.
struct Path {
    Path(const Emitter& emitter, float dt)
        : start(emitter.lastPosition),
          end(emitter.Position()),
          startSlope(emitter.lastVelocity * dt),
          endSlope(end - start) {}  // taken to be the average of the step

    Vec3 At(float t) const {
        float t2 = t * t, t3 = t2 * t;
        return Combine(1 - 3 * t2 + 2 * t3, t - 2 * t2 + t3, t3 - t2, 3 * t2 - 2 * t3);
    }
    Vec3 Slope(float t) const {
        float t2 = t * t;
        return Combine(6 * (t2 - t), 1 - 4 * t + 3 * t2, 3 * t2 - 2 * t, 6 * (t - t2));
    }
    Vec3 Combine(float ofStart, float ofStartSlope, float ofEndSlope, float ofEnd) const {
        return start * ofStart + startSlope * ofStartSlope + (endSlope * ofEndSlope + end * ofEnd);
    }

    Vec3 start, end, startSlope, endSlope;
};

Vec3 AlongNormal(const Vec3& v, const Vec3& normal) { return normal * Vec3Dot(v, normal); }
Vec3 Flatten(const Vec3& v, const Vec3& normal) { return v - AlongNormal(v, normal); }
Vec3 Reflect(const Vec3& v, const Vec3& normal) { return v - AlongNormal(v, normal) * 2; }

class CIGrCloud : public CIGrDynGeometry {
public:
    explicit CIGrCloud(const GrCloudDesc& desc)
        : m_desc(desc), m_life(desc.life), m_isQuads(desc.flags & (kGrCloudQuads | kGrCloudFlat)), m_size(desc.size) {
        EdCheck(desc.life.min > 0);
        SetOnlySlot(desc.transformSlot);
    }

    GrFvf GetFormat() const override { return kGrEffectFormat; }
    uint32_t GetVertexCount() const override { return m_particles.Count() * (m_isQuads ? 4 : 3); }
    uint32_t GetIndexCount() const override { return m_isQuads ? m_particles.Count() * 6 : 0; }
    bool OutputVertices(const GrDynOutput& out) override;

    uint32_t AddEmitter(const GrEmitterDesc& desc);
    Emitter* Find(uint32_t emitter) { return emitter < m_emitters.Count() ? &m_emitters[emitter] : nullptr; }
    void SetColors(std::span<const GrKey<GrArgb>> keys);
    void SetSizes(std::span<const GrKey<float>> keys);
    void SetFrames(const GrCloudFrames& frames);
    void SetPlanes(std::span<const GrCloudPlane> planes);

    bool Step(float dt, std::span<const bool> isOn);
    float RemoveAllEmitters();
    bool WasStepped() const { return m_wasStepped; }

private:
    GrSampling Sampling() const { return {m_life.Max(), 256}; }

    void Emit(Emitter& emitter, float dt);
    void Spawn(const Emitter& emitter, uint32_t surfacePart, const Path& path, float t, float dt);
    void Move(uint32_t index, float dt);
    bool MeetPlanes(Particle& particle, const Vec3& from, Vec3 fromVelocity, float dt) const;

    void Sort(const GrMatrix& view, const GrMatrix& model);
    std::array<Vec2, 4> FrameAt(float age) const;

    const GrCloudDesc m_desc;
    const GrSpread m_life;
    bool m_isQuads;
    bool m_wasStepped = false;
    Array<Emitter> m_emitters;
    Array<Particle> m_particles;
    Array<GrCloudPlane> m_planes;
    GrCloudFrames m_frames = {};  // a count of 0: the whole texture

    // Colours and sizes by age. If `m_sizes` is empty, all particles have the size `m_size`.
    GrSampling m_sampling;
    Array<GrArgb> m_colors = {0xFFFFFFFF};
    Array<float> m_sizes;
    float m_size;  // the largest size at any age

    GrBox m_box;
};

uint32_t CIGrCloud::AddEmitter(const GrEmitterDesc& desc) {
    m_emitters.Add(Emitter(desc));
    // Reserves room for the particles that can live at once, but at first for no more than 128 of each emitter.
    uint32_t room = m_particles.Count();
    for (const Emitter& emitter : m_emitters) room += uint32_t(std::fmin(m_life.Max() / emitter.interval + 1, 128));
    m_particles.Reserve(room);
    return m_emitters.Count() - 1;
}

void CIGrCloud::SetColors(std::span<const GrKey<GrArgb>> keys) {
    // A single colour needs only one sample, unless there are sizes: these share the sampling.
    m_sampling = keys.size() == 1 && m_sizes.IsEmpty() ? GrSampling() : Sampling();
    m_colors = GrSampleKeys(keys, m_sampling);
}

void CIGrCloud::SetSizes(std::span<const GrKey<float>> keys) {
    EdCheck(!keys.empty());
    m_size = std::ranges::max(keys, {}, &GrKey<float>::value).value;
    m_sizes.Free();
    if (keys.size() == 1) return;
    m_sampling = Sampling();
    m_sizes = GrSampleKeys(keys, m_sampling);
    if (m_colors.Count() != m_sampling.count) {  // there was only a single colour
        const GrKey<GrArgb> only = {0, m_colors[0]};
        m_colors = GrSampleKeys({&only, 1}, m_sampling);
    }
}

void CIGrCloud::SetFrames(const GrCloudFrames& frames) {
    constexpr uint32_t kMostFrames = 65536;
    if (!frames.columns || !frames.rows || !frames.count || frames.count > kMostFrames) return;
    m_frames = frames;
    m_isQuads = true;  // a triangle would also show parts of the neighbouring cells
}

void CIGrCloud::SetPlanes(std::span<const GrCloudPlane> planes) {
    m_planes.Clear();
    m_planes.Append(planes);
}

bool CIGrCloud::Step(float dt, std::span<const bool> isOn) {
    m_wasStepped = true;
    if (dt == 0) return !m_particles.IsEmpty();
    m_box = {};
    for (uint32_t i = m_particles.Count(); i--;) Move(i, dt);
    for (uint32_t i = m_emitters.Count(); i--;) {  // near kMostParticles, the last emitter takes precedence
        Emitter& emitter = m_emitters[i];
        if (i < isOn.size() && isOn[i]) Emit(emitter, dt);
        const Vec3 position = emitter.Position();
        emitter.lastVelocity = Vec3DivScalar(position - emitter.lastPosition, dt);
        emitter.lastPosition = position;
    }
    const Vec3 margin = Vec3Splat(1.5f * m_size);  // a triangular particle reaches that far from its centre
    SetBoundsFromBox(m_box.low - margin, m_box.high + margin);
    GrPerfAddCount(kGrPerfParticles, m_particles.Count());
    return !m_particles.IsEmpty();
}

void CIGrCloud::Emit(Emitter& emitter, float dt) {
    emitter.time += dt;
    if (emitter.time < emitter.interval) return;
    const Path path(emitter, dt);
    uint32_t part = 0;
    if (!emitter.surfaceParts.IsEmpty()) part = emitter.surfaceParts[RandomGetU15() % emitter.surfaceParts.Count()];
    uint32_t due =
        GrClampAndCountIntervals(emitter.time, emitter.interval, m_life.Max(), kMostParticles - m_particles.Count());
    for (; due; --due) {
        emitter.time = std::fmax(emitter.time - emitter.interval, 0);  // the new particle's age at the end of the step
        Spawn(emitter, part, path, (dt - emitter.time) / dt, dt);
        Move(m_particles.Count() - 1, emitter.time);
    }
}

struct SurfacePoint {
    Vec3 position;
    Vec3 normal;
};
// Picks a random vertex of a model's part, and gives its position and normal in the world. Returns false if the part
// has no vertices.
bool PickSurfacePoint(CIGrModel& model, uint32_t part, SurfacePoint& point) {
    const CIGrGeoset* geoset = model.parts[part].geoset.get();
    if (!geoset || !geoset->vertexCount) return false;
    model.combiner.Update();
    const GrVertexBuffer& vertices = *geoset->vertices;
    size_t offset = size_t(RandomGetU15() % geoset->vertexCount) * GetFvfVertexSize(vertices.format);
    constexpr bool kTransforms = true;
    ConvertFvf(&point, 0, kGrFvfPosition | kGrFvfNormal, vertices.bytes.Data() + offset, vertices.format, 1,
               model.combiner.GroupMatrices(part).data(), kTransforms);
    return true;
}

void CIGrCloud::Spawn(const Emitter& emitter, uint32_t surfacePart, const Path& path, float t, float dt) {
    const GrSpread radius = emitter.radius, inherited = emitter.inherited,
                   radialSpeedPerUnit = emitter.radialSpeedPerUnit, scatterSpeed = emitter.scatterSpeed;
    const Vec3 axisA = emitter.Axis(0), axisB = emitter.Axis(1);
    Vec3 position = path.At(t);
    Vec3 offset = {};
    auto mix = [&](float a, float b) { return axisA * a + axisB * b; };
    SurfacePoint point;
    const bool isOnSurface = emitter.kind == GrEmitterKind::kModelSurface && !emitter.surfaceParts.IsEmpty() &&
                             emitter.surface && PickSurfacePoint(*emitter.surface, surfacePart, point);
    if (isOnSurface) {
        position = point.position;
        offset = radius.DrawVector();
        if (Vec3Dot(offset, point.normal) < 0) offset = -offset;
    } else if (!radius.IsAlwaysZero()) {
        switch (emitter.kind) {
            case GrEmitterKind::kRing: {
                float angle = 2 * kPi * GrRandomUnit(), length = radius.Draw();
                offset = mix(length * std::cos(angle), length * std::sin(angle));
                break;
            }
            case GrEmitterKind::kAxis: offset = axisA * radius.Draw(); break;
            case GrEmitterKind::kModelSurface: break;
            case GrEmitterKind::kRectangle: {  // the ends of the range are half the rectangle's sides
                float a = GrRandomSigned() * radius.Max(), b = GrRandomSigned() * radius.Min();
                offset = mix(a, b);
                break;
            }
            case GrEmitterKind::kSphere: offset = radius.DrawVector(); break;
        }
    }

    Vec3 velocity = emitter.velocity;
    if (!inherited.IsAlwaysZero()) velocity += path.Slope(t) * (inherited.Draw() / dt);
    if (!radialSpeedPerUnit.IsAlwaysZero()) velocity += offset * radialSpeedPerUnit.Draw();
    velocity += scatterSpeed.DrawVector();
    float mass = GrSpread(emitter.mass).Draw();

    Particle& particle = m_particles.Add();
    particle.position = position + offset;
    particle.velocity = velocity;
    particle.acceleration = Vec3DivScalar(m_desc.force, mass) + m_desc.acceleration;
    particle.age = 0;
    particle.life = m_life.Draw();
    particle.variation = RandomGetU15() & 15;
}

// Moves a particle. If its life ends, the last particle takes its index.
void CIGrCloud::Move(uint32_t index, float dt) {
    Particle& particle = m_particles[index];
    particle.age += dt;
    bool isAlive = particle.age <= particle.life;
    if (isAlive) {
        const Vec3 from = particle.position, fromVelocity = particle.velocity;
        const Vec3 change = (particle.acceleration - particle.velocity * m_desc.drag) * dt;
        particle.position += (particle.velocity + change * 0.5f) * dt;
        particle.velocity += change;
        isAlive = MeetPlanes(particle, from, fromVelocity, dt);
    }
    if (isAlive) {
        m_box.Add(particle.position);
    } else {
        particle = m_particles.Last();
        m_particles.RemoveLast();
    }
}

// Lets the planes that the particle has crossed in this step act on it. Returns false if one of them kills it.
bool CIGrCloud::MeetPlanes(Particle& particle, const Vec3& from, Vec3 fromVelocity, float dt) const {
    Vec3& velocity = particle.velocity;
    for (const GrCloudPlane& plane : m_planes) {
        const Vec3 normal = {plane.plane.a, plane.plane.b, plane.plane.c};
        const float startHeight = Vec3Dot(normal, from) + plane.plane.d;
        const float endHeight = Vec3Dot(normal, particle.position) + plane.plane.d;
        const bool isCrossed = startHeight > 0 && endHeight <= 0;
        if (!isCrossed) continue;
        if (plane.response == GrPlaneResponse::kKill) return false;
        const float t = startHeight / (startHeight - endHeight);  // when the particle met the plane
        particle.position = from + (particle.position - from) * t;
        velocity = fromVelocity * (1 - t) + velocity * t;
        if (plane.response == GrPlaneResponse::kStop) {
            velocity = fromVelocity = particle.acceleration = {};
            continue;
        }
        // Motion across the plane ends if the particle slides. It also ends if the particle already moves away, because
        // kBounce would turn it back to the plane.
        const bool leadsAway = Vec3Dot(normal, velocity) > 0;
        if (plane.response == GrPlaneResponse::kSlide || leadsAway)
            for (Vec3* v : {&velocity, &fromVelocity, &particle.acceleration}) *v = Flatten(*v, normal);
        for (Vec3* v : {&velocity, &fromVelocity}) {
            if (plane.response == GrPlaneResponse::kBounce) *v = Reflect(*v, normal);
            *v *= 1 - plane.friction;
        }
        particle.position += velocity * ((1 - t) * dt);
    }
    return true;
}

float CIGrCloud::RemoveAllEmitters() {
    m_emitters.Free();
    float longest = 0;
    for (const Particle& particle : m_particles) longest = std::max(longest, particle.life - particle.age);
    return longest;
}

void CIGrCloud::Sort(const GrMatrix& view, const GrMatrix& model) {
    const Vec3 forward = {view.m[2][0], view.m[2][1], view.m[2][2]};
    auto component = [&](int i) {
        return model.m[0][i] * forward.x + model.m[1][i] * forward.y + model.m[2][i] * forward.z;
    };
    const Vec3 direction = {component(0), component(1), component(2)};  // `forward` in the cloud's own coordinates
    auto depth = [&](const Particle& particle) {
        float depth = Vec3Dot(particle.position, direction);
        return std::isnan(depth) ? 0 : depth;  // NaN would break the sorting
    };
    std::ranges::sort(m_particles, std::ranges::greater(), depth);
}

// The corners of the texture's cell that a particle shows at this age, clockwise from the top left.
std::array<Vec2, 4> CIGrCloud::FrameAt(float age) const {
    Vec2 low = {0, 0}, size = {1, 1};
    if (m_frames.count) {
        float steps = std::nearbyint(m_frames.perSecond * age);
        uint32_t step = steps > 0 && steps < 1e9f ? uint32_t(steps) : 0;
        // `first` is added twice: it is the first cell, and it also shifts where the animation begins.
        uint32_t cell = m_frames.first + (step + m_frames.first) % m_frames.count;
        size = {1 / float(m_frames.columns), 1 / float(m_frames.rows)};
        low = {size.x * float(cell % m_frames.columns), size.y * float(cell / m_frames.columns)};
    }
    return {low, {low.x + size.x, low.y}, {low.x + size.x, low.y + size.y}, {low.x, low.y + size.y}};
}

bool CIGrCloud::OutputVertices(const GrDynOutput& out) {
    GrEffectWriter writer(*this, out);
    const GrMatrix& model = out.palette[0];
    const GrMatrix& view = out.view->view;
    if (out.materialFlags & kGrMaterialSorts) Sort(view, model);

    const auto& row = model.m[0];
    const float scale = std::sqrt(row[0] * row[0] + row[1] * row[1] + row[2] * row[2]);
    const Vec3 right = GrMatrixInverseVector(view, {1, 0, 0}) * scale;
    const Vec3 up = GrMatrixInverseVector(view, {0, 1, 0}) * scale;
    auto offset = [&](float x, float y) { return right * x + up * y; };
    const Vec3 facing[4] = {offset(-0.5f, 0.5f), offset(0.5f, 0.5f), offset(0.5f, -0.5f), offset(-0.5f, -0.5f)};
    // The corners of a particle without kGrCloudQuads: a triangle around the whole square.
    const Vec3 triangle[3] = {offset(0, 1.5f), offset(1, -0.5f), offset(-1, -0.5f)};
    // 16 points of a circle. A flat particle uses every fourth as a corner; its `variation` is the first.
    Vec3 flat[16];
    for (int i = 0; i < 16; ++i)
        flat[i] = {0.5f * scale * std::cos(-kPi / 8 * float(i)), 0.5f * scale * std::sin(-kPi / 8 * float(i)), 0};

    for (const Particle& particle : m_particles) {
        const uint32_t sample = m_sampling.IndexAt(particle.age);
        const float size = m_sizes.IsEmpty() ? m_size : m_sizes[sample];
        const Vec3 center = GrTransForwardPoint(model, particle.position);
        writer.SetColor(m_colors[sample]);
        if (!m_isQuads) {
            constexpr Vec2 kTexture[] = {{0.5f, -1}, {1.5f, 1}, {-0.5f, 1}};
            for (int i = 0; i < 3; ++i) writer.AddVertex(center + triangle[i] * size, kTexture[i]);
            continue;
        }
        const std::array<Vec2, 4> texture = FrameAt(particle.age);
        const uint32_t first = writer.VertexCount();
        for (uint32_t i = 0; i < 4; ++i) {
            const Vec3& corner = m_desc.flags & kGrCloudFlat ? flat[(particle.variation + 4 * i) % 16] : facing[i];
            writer.AddVertex(center + corner * size, texture[i]);
        }
        writer.AddTriangle(first, first + 1, first + 3);
        writer.AddTriangle(first + 3, first + 1, first + 2);
    }
    return true;
}

CIGrCloud& Get(HGrCloud cloud) { return GrObject<CIGrCloud>(GrIdType::kDynGeometry, cloud); }

}  // namespace

HGrCloud GrCloudCreate(const GrCloudDesc& desc) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrCloud>(new CIGrCloud(desc), "HGrCloud", HandleKey("grgm"));
}

uint32_t GrCloudAddEmitter(HGrCloud cloud, const GrEmitterDesc& desc) { return Get(cloud).AddEmitter(desc); }

void GrCloudBindMesh(HGrCloud cloud, uint32_t index, HGrModel model, std::span<const uint32_t> parts) {
    Emitter* emitter = Get(cloud).Find(index);
    if (!emitter) return;
    emitter->surface = GrRef(model ? &GrModelGet(model) : nullptr);
    emitter->surfaceParts.Clear();
    emitter->surfaceParts.Append(parts);
}

void GrCloudSetInstanceTransform(HGrCloud handle, uint32_t index) {
    CIGrCloud& cloud = Get(handle);
    Emitter* emitter = cloud.Find(index);
    if (!emitter) return;
    emitter->transform = GrTransGetCurrent(kGrStackWorld);
    if (!cloud.WasStepped()) emitter->lastPosition = emitter->Position();  // the path begins here
}

void GrCloudSetColorKeys(HGrCloud cloud, std::span<const GrKey<GrArgb>> keys) { Get(cloud).SetColors(keys); }
void GrCloudSetSizeKeys(HGrCloud cloud, std::span<const GrKey<float>> keys) { Get(cloud).SetSizes(keys); }
void GrCloudSetTextureFrames(HGrCloud cloud, const GrCloudFrames& frames) { Get(cloud).SetFrames(frames); }
void GrCloudSetPlanes(HGrCloud cloud, std::span<const GrCloudPlane> planes) { Get(cloud).SetPlanes(planes); }
bool GrCloudUpdate(HGrCloud cloud, float seconds, std::span<const bool> isOn) { return Get(cloud).Step(seconds, isOn); }
float GrCloudGetLife(HGrCloud cloud) { return Get(cloud).RemoveAllEmitters(); }
