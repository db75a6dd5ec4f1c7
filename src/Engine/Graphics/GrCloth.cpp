#include "Engine/Graphics/GrCloth.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrEffectParts.h"
#include "Engine/Graphics/GrModelData.h"

namespace {

constexpr float kStepSeconds = 1.0f / 30;
constexpr float kTiny = 1e-8f;
constexpr float kShortestLength = 1e-6f;
// In units per step. A model that moves further takes the cloth along without making it swing.
constexpr float kLongestSwing = 40;
// How strongly a cloth of mass 1 lags behind: its acceleration for each unit that the model moves in a step.
constexpr float kLag = 30;

bool s_isEnabled = true;

struct Constraint {
    uint32_t first, second;
    float length;
};
struct Blend {
    float weights[3];
    uint32_t particles[3];
};

struct Level {
    Array<Vec3> current, previous;  // positions in the world, now and one step ago
    Array<Constraint> constraints;
    Array<uint16_t> indices;  // the triangles of the front, then those of the back
};

GrMatrix Inverse(GrMatrix matrix) {
    GrMatrixInvert(matrix);  // a blend of two rotations isn't a rotation, so GrMatrixInvertRigid won't do
    return matrix;
}
Vec3 Translation(const GrMatrix& matrix) { return {matrix.m[0][3], matrix.m[1][3], matrix.m[2][3]}; }
Vec3 Mix(const Vec3& a, const Vec3& b, float t) { return a + (b - a) * t; }
GrMatrix Mix(const GrMatrix& a, const GrMatrix& b, float t) {
    GrMatrix mixed = a;
    for (int r = 0; r < 3; ++r)
        for (int c = 0; c < 4; ++c) mixed.m[r][c] += t * (b.m[r][c] - a.m[r][c]);
    mixed.flags |= b.flags;
    return mixed;
}

class CIGrCloth : public CIGrDynGeometry {
public:
    explicit CIGrCloth(const GrClothDesc& desc);

    GrFvf GetFormat() const override { return MakeFvf(true, m_textureSets, 0); }  // with normals, without bones
    uint32_t GetVertexCount() const override {
        if (!s_isEnabled) return 0;
        return ActiveLevel().current.Count() * (m_isTwoSided ? 2 : 1);
    }
    uint32_t GetIndexCount() const override { return s_isEnabled ? ActiveLevel().indices.Count() : 0; }
    bool OutputVertices(const GrDynOutput& out) override;

    void SetConstraints(uint32_t level, std::span<const uint16_t> pairs, std::span<const float> lengths);
    void SetLowDetail(uint32_t count, std::span<const uint16_t> indices, std::span<const float> weights,
                      std::span<const uint16_t> triangles);
    void SetWeights(std::span<const float> weights);
    void SetDetail(uint32_t level);
    void Update(const GrClothStep& step);

    Array<GrClothCollider> colliders;

private:
    Level& ActiveLevel() { return m_levels[m_level]; }
    const Level& ActiveLevel() const { return m_levels[m_level]; }
    uint32_t AnchorGroup() const { return m_particleGroups.IsEmpty() ? 0 : m_particleGroups[0]; }

    void SetIndices(Level& level, std::span<const uint16_t> indices) const;
    void ScaleConstraints(float factor);
    bool JumpIfNeeded(const GrMatrix& anchor, const Vec3& way);
    void Relax();
    void Collide(const GrCombiner& bones);
    void UpdateNormals();

    const uint32_t m_textureSets;
    const uint32_t m_pinnedCount;
    const bool m_hasUnitNormals;
    bool m_isTwoSided;
    Array<Vec3> m_rest;  // the positions at creation, relative to the bones
    Array<Vec2> m_texture;
    Array<uint32_t> m_particleGroups;
    Array<float> m_weights;

    Level m_levels[2];
    uint32_t m_levelCount = 1;
    uint32_t m_level = 0;
    Array<Blend> m_blends;  // where to put the particles that only the full detail has
    Array<Vec3> m_normals, m_previousNormals;

    GrMatrix m_anchor, m_previousAnchor;  // the matrix of AnchorGroup(), now and one step ago
    float m_scale = 1;
    float m_timer = 0;  // seconds until the next step
    bool m_isNew = true;
};

CIGrCloth::CIGrCloth(const GrClothDesc& desc)
    : m_textureSets(desc.textureSets),
      m_pinnedCount(desc.pinnedCount),
      m_hasUnitNormals(desc.flags & kGrClothUnitNormals),
      m_isTwoSided(desc.flags & kGrClothTwoSided && 2 * desc.particleCount <= kGrMostVertices) {
    const bool hasOwnBones = desc.flags & kGrClothPerParticleBones;
    EdCheck(m_textureSets >= 1 && m_textureSets <= 4 && m_pinnedCount <= desc.particleCount);
    groupSlotCounts.Append(desc.groups.slotCounts);
    groupSlots.Append(desc.groups.slots);
    EdCheck(!groupSlotCounts.IsEmpty() && groupSlots.Count() >= groupSlotCounts.Count());
    slotEnd = *std::max_element(groupSlots.begin(), groupSlots.end()) + 1;
    m_particleGroups.Append(desc.particleGroups);
    m_particleGroups.SetCount(hasOwnBones ? desc.particleCount : m_pinnedCount);
    for (uint32_t group : m_particleGroups) EdCheck(group < groupSlotCounts.Count());

    auto* at = static_cast<const uint8_t*>(desc.particles);
    m_rest.SetCount(desc.particleCount);
    m_texture.SetCount(desc.particleCount * m_textureSets);
    for (uint32_t i = 0; i < desc.particleCount; ++i) {
        MemCopy(&m_rest[i], at, sizeof(Vec3));
        MemCopy(&m_texture[i * m_textureSets], at + sizeof(Vec3), m_textureSets * sizeof(Vec2));
        at += sizeof(Vec3) + m_textureSets * sizeof(Vec2);
    }
    m_levels[0].current = m_levels[0].previous = m_rest;
    SetIndices(m_levels[0], desc.indices);
    m_normals.SetCount(desc.particleCount);
    m_previousNormals.SetCount(desc.particleCount);
    GrMatrixIdentity(m_anchor);
    GrMatrixIdentity(m_previousAnchor);
}

void CIGrCloth::SetIndices(Level& level, std::span<const uint16_t> indices) const {
    const uint32_t count = level.current.Count();
    for (uint16_t index : indices) EdCheck(index < count);
    level.indices.Append(indices);
    if (!m_isTwoSided) return;
    for (size_t i = 0; i + 2 < indices.size(); i += 3)
        for (size_t corner : {i + 2, i + 1, i}) level.indices.Add(uint16_t(indices[corner] + count));
}

void CIGrCloth::SetConstraints(uint32_t index, std::span<const uint16_t> pairs, std::span<const float> lengths) {
    EdCheck(index < m_levelCount && pairs.size() == 2 * lengths.size());
    Level& level = m_levels[index];
    level.constraints.Clear();
    for (size_t i = 0; i < lengths.size(); ++i) {
        const uint32_t first = pairs[2 * i], second = pairs[2 * i + 1];
        EdCheck(first < level.current.Count() && second < level.current.Count());
        level.constraints.Add(Constraint{first, second, std::max(lengths[i], kShortestLength)});
    }
    // The order affects the result, because each constraint starts from where the ones before it moved the particles.
    std::ranges::stable_sort(level.constraints, {}, [](const Constraint& c) { return std::pair(c.first, c.second); });
}

void CIGrCloth::SetLowDetail(uint32_t count, std::span<const uint16_t> indices, std::span<const float> weights,
                             std::span<const uint16_t> triangles) {
    const Level& fine = m_levels[0];
    Level& coarse = m_levels[1];
    const uint32_t dropped = fine.current.Count() - count;
    EdCheck(m_levelCount == 1 && count >= m_pinnedCount && count <= fine.current.Count());
    EdCheck(weights.size() == 3 * dropped && triangles.size() == 3 * dropped);
    coarse.current.Append(fine.current.Data(), count);
    coarse.previous = coarse.current;
    SetIndices(coarse, indices);
    for (size_t i = 0; i < weights.size(); i += 3) {
        for (size_t corner = i; corner < i + 3; ++corner) EdCheck(triangles[corner] < count);
        m_blends.Add(
            Blend{{weights[i], weights[i + 1], weights[i + 2]}, {triangles[i], triangles[i + 1], triangles[i + 2]}});
    }
    m_levelCount = 2;
}

void CIGrCloth::SetWeights(std::span<const float> weights) {
    EdCheck(weights.size() == m_rest.Count() - m_pinnedCount && m_particleGroups.Count() == m_rest.Count());
    m_weights.Clear();
    m_weights.Append(weights);
}

void CIGrCloth::SetDetail(uint32_t level) {
    level = std::min(level, m_levelCount - 1);
    if (level == m_level) return;
    const Level& from = ActiveLevel();
    m_level = level;
    Level& to = ActiveLevel();
    const uint32_t count = to.current.Count(), shared = std::min(count, from.current.Count());
    std::copy_n(from.current.begin(), shared, to.current.begin());
    std::copy_n(from.previous.begin(), shared, to.previous.begin());
    for (uint32_t i = shared; i < count; ++i) {
        const Blend& blend = m_blends[i - shared];
        Vec3 position = {};
        for (int corner = 0; corner < 3; ++corner)
            position += from.current[blend.particles[corner]] * blend.weights[corner];
        to.current[i] = to.previous[i] = position;
    }
    m_normals.SetCount(count);
    m_previousNormals.SetCount(count);
    UpdateNormals();
    m_previousNormals = m_normals;
}

void CIGrCloth::ScaleConstraints(float factor) {
    for (Level& level : m_levels)
        for (Constraint& constraint : level.constraints) constraint.length *= factor;
}

// Puts the cloth in place without letting it swing, if it is new or its model has jumped. Returns false otherwise.
bool CIGrCloth::JumpIfNeeded(const GrMatrix& anchor, const Vec3& way) {
    Array<Vec3>& positions = ActiveLevel().previous;
    if (std::exchange(m_isNew, false)) {
        for (Vec3& position : positions) position = GrTransForwardPoint(anchor, position);
    } else if (Vec3LengthSquared(way) > kLongestSwing * kLongestSwing) {
        for (Vec3& position : positions) position += way;
    } else {
        return false;
    }
    ActiveLevel().current = positions;  // the same positions twice: the cloth is at rest
    return true;
}

// The simulation runs in steps of equal length, and drawing interpolates between the last two. A long frame still makes
// only one step: the cloth falls behind, but keeps its shape.
void CIGrCloth::Update(const GrClothStep& step) {
    if (!s_isEnabled || (step.seconds < kTiny && !m_isNew)) return;
    m_timer -= step.seconds;
    if (m_timer > 0) return;
    m_timer = std::max(m_timer + kStepSeconds, 0.0f);

    CIGrModel& model = GrModelGet(step.model);
    model.combiner.Update();
    const std::span<const GrMatrix> groups = model.combiner.GroupMatrices(step.part);
    EdCheck(groups.size() == groupSlotCounts.Count());
    const GrMatrix& anchor = groups[AnchorGroup()];
    const Vec3 way = Translation(anchor) - Translation(m_anchor);
    const bool hasJumped = JumpIfNeeded(anchor, way);
    m_previousAnchor = hasJumped ? anchor : m_anchor;
    m_anchor = anchor;
    if (float scale = GrMatrixMaxScale(anchor); scale > 0 && std::abs(scale - m_scale) > kTiny) {
        ScaleConstraints(scale / m_scale);
        m_scale = scale;
    }

    Vec3 acceleration = step.acceleration;
    if (!hasJumped) {
        const float mass = step.mass == 0 ? kTiny : step.mass;
        acceleration -= way * (kLag / mass);
    }
    const Vec3 push = acceleration * (kStepSeconds * kStepSeconds);
    Array<Vec3>& current = ActiveLevel().current;
    Array<Vec3>& previous = ActiveLevel().previous;
    // Verlet integration: the last two positions stand for the velocity. The next one is written over the older one.
    for (uint32_t i = 0; i < current.Count(); ++i) previous[i] = current[i] * 2 - previous[i] + push;
    current.Swap(previous);

    for (uint32_t i = 0; i < step.iterations; ++i) {
        Relax();
        Collide(model.combiner);
        for (uint32_t pin = 0; pin < m_pinnedCount; ++pin)
            current[pin] = GrTransForwardPoint(groups[m_particleGroups[pin]], m_rest[pin]);
    }
    if (hasJumped) previous = current;

    GrBox box;
    const GrMatrix toAnchor = Inverse(anchor);
    for (const Vec3& position : current) box.Add(GrTransForwardPoint(toAnchor, position));
    SetBoundsFromBox(box.low, box.high);
    UpdateNormals();
    if (hasJumped) m_previousNormals = m_normals;
}

// Moves both ends of each constraint by half of the excess length. The distance between them is approximated by one
// step of Newton's method. That is accurate enough near the right length, and never overshoots.
void CIGrCloth::Relax() {
    Array<Vec3>& positions = ActiveLevel().current;
    for (const Constraint& constraint : ActiveLevel().constraints) {
        Vec3 &first = positions[constraint.first], &second = positions[constraint.second];
        const Vec3 way = second - first;
        const float length = constraint.length, sum = Vec3LengthSquared(way) + length * length;
        const float excess = MathFastRecip(2 * length) * sum - length;
        const float toUnit = std::min(1.0f, MathFastRecip(sum) * 2 * length);  // 1 / distance, at most 1
        const Vec3 move = way * (0.5f * excess * toUnit);
        first += move;
        second -= move;
    }
}

void CIGrCloth::Collide(const GrCombiner& bones) {
    std::span<Vec3> free = std::span<Vec3>(ActiveLevel().current).subspan(m_pinnedCount);
    for (const GrClothCollider& collider : colliders) {
        if (collider.bone >= bones.SlotCount()) continue;
        const GrMatrix& bone = bones.Slot(collider.bone);
        const Vec3 center = GrTransForwardPoint(bone, collider.point);
        const Vec3 direction = Vec3Normalize(GrMatrixTransformVector(bone, collider.direction));
        const float radius = collider.radius * GrMatrixMaxScale(bone), radiusSq = radius * radius;
        // Pushes a position that is inside the collider out to its surface.
        auto pushOut = [&](Vec3& position, const Vec3& middle) {
            const Vec3 way = position - middle;
            const float lengthSq = Vec3LengthSquared(way);
            if (lengthSq >= radiusSq) return;
            // Approximate, as in Relax. kTiny is only a precaution.
            const float length = (radiusSq + lengthSq) / (2 * radius) + kTiny;
            position = middle + way * (radius / length);
        };
        for (Vec3& position : free) {
            const float height = Vec3Dot(position - center, direction);
            switch (collider.shape) {
                case GrClothShape::kHalfCylinder:
                    if (height >= 0) pushOut(position, center + direction * height);
                    break;
                case GrClothShape::kPlane:
                    if (height < 0) position -= direction * height;
                    break;
                case GrClothShape::kSphere: pushOut(position, center); break;
            }
        }
    }
}

void CIGrCloth::UpdateNormals() {
    const Level& level = ActiveLevel();
    m_normals.Swap(m_previousNormals);
    std::ranges::fill(m_normals, Vec3{});
    const uint32_t frontIndices = level.indices.Count() / (m_isTwoSided ? 2 : 1);
    for (uint32_t i = 0; i + 2 < frontIndices; i += 3) {
        const uint16_t* corners = &level.indices[i];
        const Vec3& origin = level.current[corners[0]];
        const Vec3 normal = Vec3Cross(level.current[corners[1]] - origin, level.current[corners[2]] - origin);
        for (int corner = 0; corner < 3; ++corner) m_normals[corners[corner]] += normal;
    }
    if (m_hasUnitNormals)
        for (Vec3& normal : m_normals) normal = Vec3Normalize(normal);
}

// The particles were simulated for an earlier position of the model. `toNow` moves them to the current one.
bool CIGrCloth::OutputVertices(const GrDynOutput& out) {
    EdCheck(out.format == GetFormat() && out.vertexCount == GetVertexCount() && out.indexCount == GetIndexCount());
    if (!out.vertexCount) return true;
    const Level& level = ActiveLevel();
    const uint32_t count = level.current.Count();
    const float t = 1 - m_timer / kStepSeconds;  // from the previous step (0) to the current one (1)
    GrMatrix toNow;
    GrMatrixMultiply(toNow, out.palette[AnchorGroup()], Inverse(Mix(m_previousAnchor, m_anchor, t)));

    const uint32_t textureSize = m_textureSets * sizeof(Vec2), size = 2 * sizeof(Vec3) + textureSize;
    auto* to = static_cast<uint8_t*>(out.vertices);
    auto write = [&](uint32_t place, uint32_t i, const Vec3& position, const Vec3& normal) {
        uint8_t* at = to + size_t(place) * size;
        MemCopy(at, &position, sizeof position);
        MemCopy(at + sizeof position, &normal, sizeof normal);
        MemCopy(at + 2 * sizeof(Vec3), &m_texture[i * m_textureSets], textureSize);
    };
    for (uint32_t i = 0; i < count; ++i) {
        const auto onBone = [&] { return GrTransForwardPoint(out.palette[m_particleGroups[i]], m_rest[i]); };
        Vec3 position;
        if (i < m_pinnedCount) {
            position = onBone();
        } else {
            position = GrTransForwardPoint(toNow, Mix(level.previous[i], level.current[i], t));
            if (!m_weights.IsEmpty()) position = Mix(position, onBone(), m_weights[i - m_pinnedCount]);
        }
        // At the low detail, normals aren't interpolated: the cloth is too far away for anybody to notice.
        const Vec3 normal =
            GrMatrixTransformVector(toNow, m_level > 0 ? m_normals[i] : Mix(m_previousNormals[i], m_normals[i], t));
        write(i, i, position, normal);
        if (m_isTwoSided) write(count + i, i, position, -normal);
    }
    MemCopy(out.indices, level.indices.Data(), level.indices.Count() * sizeof(uint16_t));
    return true;
}

CIGrCloth& Get(HGrCloth cloth) { return GrObject<CIGrCloth>(GrIdType::kDynGeometry, cloth); }

}  // namespace

HGrCloth GrClothCreate(const GrClothDesc& desc) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrCloth>(new CIGrCloth(desc), "HGrCloth", HandleKey("grgm"));
}

void GrClothSetConstraints(HGrCloth cloth, uint32_t level, std::span<const uint16_t> pairs,
                           std::span<const float> lengths) {
    Get(cloth).SetConstraints(level, pairs, lengths);
}
void GrClothSetWeights(HGrCloth cloth, std::span<const float> weights) { Get(cloth).SetWeights(weights); }
void GrClothAddCollider(HGrCloth cloth, const GrClothCollider& collider) {
    EdCheck(collider.shape <= GrClothShape::kSphere);
    Get(cloth).colliders.Add(collider);
}
void GrClothSetLowDetail(HGrCloth cloth, uint32_t particleCount, std::span<const uint16_t> indices,
                         std::span<const float> weights, std::span<const uint16_t> triangles) {
    Get(cloth).SetLowDetail(particleCount, indices, weights, triangles);
}
void GrClothSetDetail(HGrCloth cloth, uint32_t level) { Get(cloth).SetDetail(level); }
void GrClothUpdate(HGrCloth cloth, const GrClothStep& step) { Get(cloth).Update(step); }
void GrClothEnable(bool isEnabled) { s_isEnabled = isEnabled; }
