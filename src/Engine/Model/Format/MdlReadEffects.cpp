// Reads cloth, lightning, streaks and particles. Anything that the graphics layer would reject with an assertion is
// refused here.
#include <algorithm>
#include <cmath>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Model/Format/MdlReadGeometry.h"
#include "Engine/Model/Format/MdlVertex.h"

namespace {

bool IsRange(GrRange range) { return std::isfinite(range.min) && std::isfinite(range.max) && range.min <= range.max; }
bool IsAbove0(float value) { return std::isfinite(value) && value > 0; }

MdlPlace PlaceOf(const MdlPlaceRecord& record) { return {record.linkPoint, record.bone, record.position}; }

// Cloth.
bool AreBelow(std::span<const uint16_t> indices, uint32_t count) {
    return std::ranges::all_of(indices, [&](uint16_t index) { return index < count; });
}

bool TakeConstraints(MdlReader& in, uint32_t count, uint32_t particles, MdlClothConstraints& level) {
    return in.Take(2 * uint64_t(count), level.pairs) && in.Take(count, level.lengths) &&
           AreBelow(level.pairs, particles);
}

bool ReadClothPiece(MdlGeometryReader& reader, MdlCloth& cloth) {
    constexpr uint32_t kMostIterations = 31;
    MdlReader& in = reader.in;
    MdlClothRecord record;
    if (!in.Take(record)) return false;
    const uint32_t particles = record.vertices, coarse = record.coarseVertices;
    const bool hasOwnBones = record.flags & kMdlClothOwnBones;
    const bool hasCoarse = !(record.flags & kMdlClothOneLevel);
    if (!reader.HasMaterial(record.material) || !IsAbove0(record.mass) || record.iterations < 1 ||
        record.iterations > kMostIterations || record.textureSets < 1 || record.textureSets > 4)
        return false;
    if (particles == 0 || record.pinned > particles) return false;
    if (record.boneWeights > 0 && record.boneWeights != particles - record.pinned) return false;
    if (hasCoarse && (coarse == 0 || coarse < record.pinned || coarse > particles)) return false;
    cloth.material = record.material;
    cloth.mass = record.mass;
    cloth.iterations = record.iterations;
    cloth.textureSets = record.textureSets;
    cloth.particleCount = particles;
    cloth.pinnedCount = record.pinned;
    cloth.flags = (record.flags & kMdlClothTwoSided ? uint32_t(kGrClothTwoSided) : 0) |
                  (hasOwnBones ? uint32_t(kGrClothPerParticleBones) : 0);

    std::span<const uint8_t> vertices;
    if (!reader.TakeBoneGroups(record.groups, record.transformSlots, cloth.groups) ||
        !in.Take(hasOwnBones ? particles : record.pinned, cloth.particleGroups) ||
        !in.Take(particles * (sizeof(Vec3) + record.textureSets * sizeof(Vec2)), vertices) ||
        !in.Take(record.indices, cloth.indices) || !in.Take(record.colliders, cloth.colliders) ||
        !in.Take(record.boneWeights, cloth.boneWeights) ||
        !TakeConstraints(in, record.constraints, particles, cloth.constraints) ||
        !TakeConstraints(in, record.coarseConstraints, particles, cloth.coarseConstraints) ||
        !in.Take(record.coarseIndices, cloth.coarseIndices))
        return false;
    cloth.particles = vertices.data();
    if (!hasOwnBones) cloth.boneWeights = {};  // weights are only for particles with bones
    auto isCollider = [](const GrClothCollider& collider) { return collider.shape <= GrClothShape::kSphere; };
    if (!MdlAreTriangles(cloth.indices, particles) || !std::ranges::all_of(cloth.colliders, isCollider) ||
        !std::ranges::all_of(cloth.particleGroups, [&](uint32_t group) { return group < record.groups; }))
        return false;
    // The bones that carry the cloth, and those with colliders, have to be posed like the bones of meshes.
    if (!std::ranges::all_of(cloth.groups.slots, [&](uint32_t bone) { return reader.UseBone(bone); })) return false;
    for (const GrClothCollider& collider : cloth.colliders)
        if (collider.bone == kMdlNoBone || !reader.UseBone(collider.bone)) return false;
    if (!hasCoarse) return true;

    // The first `coarse` particles are those of the coarser mesh, which can refer to no others.
    const uint32_t dropped = particles - coarse;
    cloth.coarseCount = coarse;
    return in.Take(3 * dropped, cloth.followWeights) && in.Take(3 * dropped, cloth.followedParticles) &&
           MdlAreTriangles(cloth.coarseIndices, coarse) && AreBelow(cloth.coarseConstraints.pairs, coarse) &&
           AreBelow(cloth.followedParticles, coarse);
}

// Lightning. Returns false if the end isn't valid. Unknown shapes count as discs.
template <class Record, class End>
bool SetEnd(const Record& record, End& end) {
    end.shape = record.shape <= uint32_t(GrLightningEndShape::kBall) ? GrLightningEndShape(record.shape)
                                                                     : GrLightningEndShape::kDisc;
    end.radius = record.radius;
    end.linkPoint = record.linkPoint;
    return IsRange(record.radius);
}

// Particles. SetEmitter and SetCloud return false if the record isn't valid. Unknown kinds of emitters count as
// spheres.
bool SetEmitter(const MdlEmitterRecord& record, MdlEmitter& emitter) {
    static constexpr GrEmitterKind kKinds[] = {GrEmitterKind::kRing, GrEmitterKind::kAxis, GrEmitterKind::kModelSurface,
                                               GrEmitterKind::kSphere, GrEmitterKind::kRectangle};
    emitter.kind = record.kind < std::size(kKinds) ? kKinds[record.kind] : GrEmitterKind::kSphere;
    emitter.interval = record.interval;
    emitter.radius = record.radius;
    emitter.velocity = record.velocity;
    emitter.inherited = record.inherited;
    emitter.radialSpeedPerUnit = record.radialSpeedPerUnit;
    emitter.scatterSpeed = record.scatterSpeed;
    emitter.mass = record.mass;
    emitter.place = PlaceOf(record.place);
    return IsAbove0(record.interval) && IsAbove0(record.mass.min) &&
           std::ranges::all_of(
               std::array{record.radius, record.inherited, record.radialSpeedPerUnit, record.scatterSpeed, record.mass},
               IsRange);
}

bool SetCloud(MdlGeometryReader& reader, const MdlCloudRecord& record, MdlCloud& cloud) {
    cloud.transformSlot = record.bone;
    cloud.size = record.size;
    cloud.force = record.force;
    cloud.acceleration = record.acceleration;
    cloud.drag = record.drag;
    cloud.life = record.life;
    cloud.flags = record.flags & (kGrCloudQuads | kGrCloudFlat);
    cloud.material = record.material;
    cloud.sizeTrackId = record.sizeTrack;
    cloud.frames = record.frames;
    return reader.UseBone(record.bone) && reader.HasMaterial(record.material) && record.size >= 0 &&
           std::isfinite(record.size) && IsAbove0(record.life.min) && IsRange(record.life);
}

// Particles are drawn after everything else that is translucent, unless their material has a special place in the
// order.
void MarkMaterial(ModelFileGeometry& geometry, uint32_t material) {
    if (material >= geometry.materials.size()) {
        geometry.shaderMaterials[material - geometry.materials.size()].marks |= kMdlMaterialOnEffect;
        return;
    }
    MdlMaterial& marked = geometry.materials[material];
    marked.marks |= kMdlMaterialOnEffect;
    if (marked.sortOrder == kGrSortByMaterial || marked.sortOrder == kGrSortTranslucent) marked.sortOrder = kGrSortLate;
}

}  // namespace

bool MdlReadCloth(MdlGeometryReader& reader) {
    uint32_t size, count;
    if (!reader.in.Take(size) || !reader.in.Take(count) || count == 0) return false;
    const size_t restAfterwards = reader.in.Rest().size() - size;  // if `size` is too large, the test below fails
    for (; count; --count)
        if (!ReadClothPiece(reader, reader.geometry.cloth.emplace_back())) return false;
    return reader.in.Rest().size() == restAfterwards;
}

bool MdlReadLightning(MdlGeometryReader& reader) {
    constexpr uint32_t kMostEnds = 32;  // GrLightningStep has a bit for each
    std::vector<MdlLightningRecord> records;
    if (!reader.in.Take(reader.header.lightning, records) || records.empty()) return false;
    reader.UseBone(kMdlNoBone);  // lightning follows no bone
    uint64_t sourceCount = 0, targetCount = 0;
    for (const MdlLightningRecord& record : records) {
        if (!reader.HasMaterial(record.material) || !IsRange(record.life) || record.sources > kMostEnds ||
            record.targets > kMostEnds)
            return false;
        sourceCount += record.sources;
        targetCount += record.targets;
    }
    std::vector<MdlLightningSourceRecord> sources;
    std::vector<MdlLightningTargetRecord> targets;
    if (!reader.in.Take(sourceCount, sources) || !reader.in.Take(targetCount, targets)) return false;

    size_t nextSource = 0, nextTarget = 0;
    for (const MdlLightningRecord& record : records) {
        MdlLightning& lightning = reader.geometry.lightning.emplace_back();
        lightning.transformSlot = kMdlNoBone;
        lightning.life = record.life;
        lightning.flags = record.flags & kGrLightningOwnPhase;
        lightning.reshapeRate = record.reshapeRate;
        lightning.points = record.points;
        lightning.scrollRate = record.scrollRate;
        lightning.textureLength = record.textureLength;
        lightning.halfWidth = record.halfWidth;
        lightning.jitter = record.jitter;
        lightning.material = record.material;
        lightning.isBetweenParams = record.flags & kMdlLightningBetweenParams;
        lightning.takesTargetHeight = record.flags & kMdlLightningTakesTargetHeight;
        for (uint32_t i = 0; i < record.sources; ++i) {
            const MdlLightningSourceRecord& from = sources[nextSource++];
            MdlLightningSource& end = lightning.sources.emplace_back();
            end.interval = from.interval;
            end.targetMask = from.targetMask;
            if (!SetEnd(from, end) || !std::isfinite(from.interval)) return false;
        }
        for (uint32_t i = 0; i < record.targets; ++i)
            if (!SetEnd(targets[nextTarget++], lightning.targets.emplace_back())) return false;
    }
    return true;
}

bool MdlReadStreaks(MdlGeometryReader& reader) {
    std::vector<MdlStreakRecord> records;
    std::vector<MdlRibbonRecord> ribbons;
    if (!reader.in.Take(reader.header.streaks, records) || !reader.in.Take(reader.header.ribbons, ribbons) ||
        records.empty())
        return false;
    size_t next = 0;
    for (const MdlStreakRecord& record : records) {
        if (!reader.HasMaterial(record.material) || !reader.UseBone(record.bone) ||
            record.ribbons > ribbons.size() - next)
            return false;
        MdlStreak& streak = reader.geometry.streaks.emplace_back();
        streak.material = record.material;
        streak.transformSlot = record.bone;
        for (uint32_t i = 0; i < record.ribbons; ++i) {
            const MdlRibbonRecord& from = ribbons[next++];
            if (!IsAbove0(from.life) || !IsAbove0(from.interval)) return false;
            MdlRibbon& ribbon = streak.ribbons.emplace_back();
            ribbon.flags = from.flags & (kGrStreakKeepsAlpha | kGrStreakFixedTexture | kGrStreakByDistance);
            ribbon.life = from.life;
            ribbon.interval = from.interval;
            ribbon.textureRepeats = from.textureScale;
            ribbon.colorTrackId = from.colorTrack;
            ribbon.colorFollowsSequence = from.flags & kMdlRibbonColorFollowsSequence;
            ribbon.linkPoints[0] = from.linkPoint;
            ribbon.linkPoints[1] = from.otherLinkPoint;
            std::ranges::copy(from.drift, ribbon.drift);
        }
    }
    return next == ribbons.size();
}

bool MdlReadClouds(MdlGeometryReader& reader) {
    const MdlGeometryHeader& header = reader.header;
    ModelFileGeometry& geometry = reader.geometry;
    if (header.cloudBytes == 0) return true;
    std::vector<MdlCloudRecord> clouds;
    std::vector<MdlEmitterRecord> emitters;
    std::vector<MdlPlaneRecord> planes;
    std::vector<uint32_t> responses;
    const size_t before = reader.in.Rest().size();
    if (!reader.in.Take(header.clouds, clouds) || !reader.in.Take(header.emitters, emitters) ||
        !reader.in.Take(header.planes, planes) || !reader.in.Take(header.planes, responses) || clouds.empty() ||
        emitters.empty() || before - reader.in.Rest().size() != header.cloudBytes)
        return false;

    std::span<GrCloudPlane> allPlanes = geometry.memory.Make<GrCloudPlane>(planes.size());
    for (size_t i = 0; i < planes.size(); ++i) {
        const bool isKnown = responses[i] <= uint32_t(GrPlaneResponse::kKill);
        allPlanes[i] = {planes[i].plane, isKnown ? GrPlaneResponse(responses[i]) : GrPlaneResponse::kBounce,
                        planes[i].friction};
    }

    size_t nextEmitter = 0, nextPlane = 0;
    for (const MdlCloudRecord& record : clouds) {
        MdlCloud& cloud = geometry.clouds.emplace_back();
        if (!SetCloud(reader, record, cloud) || record.emitters > emitters.size() - nextEmitter ||
            record.planes > planes.size() - nextPlane)
            return false;
        cloud.planes = allPlanes.subspan(nextPlane, record.planes);
        nextPlane += record.planes;
        for (uint32_t i = 0; i < record.emitters; ++i) {
            MdlEmitter& emitter = geometry.emitters.emplace_back();
            emitter.cloud = uint32_t(geometry.clouds.size() - 1);
            if (!SetEmitter(emitters[nextEmitter++], emitter)) return false;
        }
        MarkMaterial(geometry, record.material);
    }
    if (nextEmitter != emitters.size()) return false;  // planes may be left over

    geometry.SortEmittersByLinkPoint();
    return true;
}
