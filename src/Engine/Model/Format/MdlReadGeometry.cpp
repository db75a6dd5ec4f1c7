#include "Engine/Model/Format/MdlReadGeometry.h"

#include <algorithm>

#include "Engine/Model/Format/MdlVertex.h"

namespace {

constexpr uint32_t kMostMeshes = 254;
constexpr uint32_t kMostBones = 65536;

bool ReadLights(MdlGeometryReader& reader) {
    std::vector<MdlLightRecord> records;
    if (!reader.in.Take(reader.header.lights, records)) return false;
    for (const MdlLightRecord& record : records)
        reader.geometry.lights.push_back({record.kind == 1 ? GrLightKind::kDirectional : GrLightKind::kPoint,
                                          {record.color[0], record.color[1], record.color[2]},
                                          record.intensity,
                                          record.near,
                                          record.far,
                                          record.vector});
    return true;
}

bool ReadLightAnims(MdlGeometryReader& reader) {
    for (uint32_t i = 0; i < reader.header.lightAnims; ++i) {
        MdlLightAnimRecord record;
        MdlLightAnim& anim = reader.geometry.lightAnims.emplace_back();
        if (!reader.in.Take(record) || !reader.in.TakeTrackStoredInSeconds(record.keys[0], anim.color) ||
            !reader.in.TakeTrackStoredInSeconds(record.keys[1], anim.intensity) ||
            !reader.in.TakeTrackStoredInSeconds(record.keys[2], anim.near) ||
            !reader.in.TakeTrackStoredInSeconds(record.keys[3], anim.far))
            return false;
        if (record.light < 1 || record.light > reader.geometry.lights.size()) return false;
        anim.light = record.light - 1;
    }
    return true;
}

// Reads the seams and sorts them by vertex, with at most one for each vertex.
bool ReadSeams(MdlReader& in, uint32_t count, MdlMesh& mesh, MdlMemory& memory) {
    std::vector<MdlSeam> seams;
    if (!in.Take(count, seams)) return false;
    std::ranges::stable_sort(seams, {}, &MdlSeam::vertex);
    auto isSame = [](const MdlSeam& a, const MdlSeam& b) { return a.vertex == b.vertex; };
    seams.erase(std::unique(seams.begin(), seams.end(), isSame), seams.end());
    if (!seams.empty() && seams.back().vertex >= mesh.vertexCount) return false;
    mesh.seams = memory.Copy(seams);
    return true;
}

bool HasGoodGroups(const MdlMesh& mesh) {
    if (!(mesh.format & kGrFvfBone)) return mesh.groups.slotCounts.size() == 1;
    const size_t size = GetFvfVertexSize(mesh.format);
    for (size_t at = sizeof(Vec3); at < mesh.vertices.size(); at += size) {  // a vertex's group follows its position
        uint32_t group;
        std::memcpy(&group, &mesh.vertices[at], sizeof group);
        if (group >= mesh.groups.slotCounts.size()) return false;
    }
    return true;
}

bool ReadMesh(MdlGeometryReader& reader, MdlMesh& mesh) {
    MdlReader& in = reader.in;
    MdlMeshRecord record;
    if (!in.Take(record) || !reader.HasMaterial(record.material)) return false;
    mesh.material = record.material;
    mesh.isDetail = record.isDetail != 0;
    mesh.vertexCount = record.vertices;
    mesh.format = MdlVertexFormat(record.format);
    // The sets of texture coordinates must be the first ones, without a gap.
    const uint32_t firstSets = ((1u << GetFvfTextureCount(mesh.format)) - 1) * kGrFvfTexture0;
    if (!(mesh.format & kGrFvfPosition) || (mesh.format & kGrFvfTextures) != firstSets) return false;

    for (int level = 0; level < 3; ++level) {
        if (level && record.indices[level] == record.indices[level - 1])
            mesh.levels[level] = mesh.levels[level - 1];
        else if (!in.Take(record.indices[level], mesh.levels[level]) ||
                 !MdlAreTriangles(mesh.levels[level], record.vertices))
            return false;
    }
    return !mesh.levels[0].empty() && record.vertices &&
           in.Take(uint64_t(record.vertices) * GetFvfVertexSize(mesh.format), mesh.vertices) &&
           reader.TakeBoneGroups(record.groups, record.transformSlots, mesh.groups) && HasGoodGroups(mesh) &&
           std::ranges::all_of(mesh.groups.slots, [&](uint32_t bone) { return reader.UseBone(bone); }) &&
           ReadSeams(in, record.seams, mesh, reader.geometry.memory);
}

bool ReadMeshes(MdlGeometryReader& reader) {
    if (reader.header.meshes == 0 || reader.header.meshes > kMostMeshes) return false;
    reader.geometry.meshes.resize(reader.header.meshes);
    return std::ranges::all_of(reader.geometry.meshes, [&](MdlMesh& mesh) { return ReadMesh(reader, mesh); });
}

bool ReadCollisions(MdlGeometryReader& reader) {
    for (uint32_t i = 0; i < reader.header.collisions; ++i) {
        MdlCollisionRecord record;
        MdlCollision& collision = reader.geometry.collisions.emplace_back();
        if (!reader.in.Take(record) || !reader.in.Take(record.indices, collision.indices) ||
            !reader.in.Take(record.vertices, collision.vertices) || collision.indices.empty() ||
            !MdlAreTriangles(collision.indices, record.vertices))
            return false;
    }
    return reader.header.collisions > 0;
}

// Skips lists of triangles that the program doesn't use.
bool SkipUnusedMeshes(MdlGeometryReader& reader) {
    for (uint32_t i = 0; i < reader.header.unusedMeshes; ++i) {
        MdlUnusedMeshRecord record;
        if (!reader.in.Take(record) ||
            !reader.in.Skip(sizeof(Vec3) * uint64_t(record.vertices) + sizeof(uint16_t) * uint64_t(record.indices)))
            return false;
    }
    return true;
}

bool ReadVisibilityLists(MdlGeometryReader& reader) {
    const ModelFileGeometry& geometry = reader.geometry;
    // The clouds are read later, so their number comes from the header. MdlReadClouds reads none if they take no bytes.
    const bool hasClouds = reader.header.sections & kMdlClouds && reader.header.cloudBytes;
    const size_t clouds = hasClouds ? reader.header.clouds : 0;
    // What the file's numbers stand for.
    const struct {
        MdlSwitchableKind kind;
        size_t count;
    } kinds[] = {
        {MdlSwitchableKind::kMesh, geometry.meshes.size()},
        {MdlSwitchableKind::kLight, geometry.lights.size()},
        {MdlSwitchableKind::kCloud, clouds},
        {MdlSwitchableKind::kLinkPoint, size_t(-1)},  // the animation side has them, so there is no limit here
        {MdlSwitchableKind::kCloth, geometry.cloth.size()},
        {MdlSwitchableKind::kMesh, geometry.meshes.size()},  // meshes have two numbers
    };
    for (uint32_t i = 0; i < reader.header.visibilityLists; ++i) {
        uint32_t count;
        std::vector<MdlSwitchableRecord> records;
        std::vector<MdlSwitchable>& list = reader.geometry.visibilityLists.emplace_back();
        if (!reader.in.Take(count) || !reader.in.Take(count, records)) return false;
        for (const MdlSwitchableRecord& record : records) {
            if (record.kind >= std::size(kinds) || record.index >= kinds[record.kind].count) return false;
            list.push_back({kinds[record.kind].kind, record.index});
        }
    }
    return reader.header.visibilityLists > 0;
}

void ReadHeader(MdlGeometryReader& reader) {
    const MdlGeometryHeader& header = reader.header;
    ModelFileGeometry& geometry = reader.geometry;
    geometry.signature = header.signature;
    geometry.visibilitySignature = header.visibilitySignature;
    geometry.fileFlags = header.fileFlags;
    if (header.fileFlags & kMdlFileNeedsIdentity) geometry.flags |= kMdlNeedsIdentity;
    if (header.fileFlags & kMdlFileNeedsGeneratedCoords) geometry.flags |= kMdlNeedsGeneratedCoords;
    if (header.fileFlags & kMdlFileIsCluster) geometry.flags |= kMdlIsCluster;
    // Streaks don't count here. MdlBuild asks for them separately.
    if (!geometry.lightning.empty() || !geometry.clouds.empty() || !geometry.cloth.empty())
        geometry.flags |= kMdlHasEffects;
}

}  // namespace

bool MdlGeometryReader::UseBone(uint32_t bone) {
    if (bone == kMdlNoBone) {
        geometry.flags |= kMdlHasFreeEffects;
        bone = 0;  // a model has at least one transform slot
    }
    geometry.slotCount = std::max(geometry.slotCount, bone + 1);
    return bone < kMostBones;
}

bool MdlGeometryReader::TakeBoneGroups(uint64_t groups, uint64_t slots, GrGeosetGroups& read) {
    if (!in.Take(groups, read.slotCounts) || !in.Take(slots, read.slots)) return false;
    uint64_t used = 0;
    for (uint32_t count : read.slotCounts) {
        if (count < 1 || count > 4) return false;
        used += count;
    }
    // Unlike UseBone, this doesn't accept kMdlNoBone.
    return used > 0 && used <= slots &&
           std::ranges::all_of(read.slots, [](uint32_t slot) { return slot < kMostBones; });
}

MdlFailure MdlReadGeometry(ByteCursor chunk, ModelFileGeometry& geometry) {
    struct Section {
        uint32_t flag;
        bool (*read)(MdlGeometryReader&);
        MdlFailure failure;
    };
    constexpr uint32_t kAlways = ~0u;
    static constexpr Section kSections[] = {
        {kMdlLights, ReadLights, MdlFailure::kLights},
        {kMdlLightAnims, ReadLightAnims, MdlFailure::kLights},
        {kAlways, MdlReadMaterials, MdlFailure::kMaterials},
        {kMdlClothPieces, MdlReadCloth, MdlFailure::kCloth},
        {kMdlLightnings, MdlReadLightning, MdlFailure::kLightning},
        {kMdlMeshes, ReadMeshes, MdlFailure::kMeshes},
        {kMdlCollisions, ReadCollisions, MdlFailure::kMeshes},
        {kMdlUnusedMeshes, SkipUnusedMeshes, MdlFailure::kMeshes},
        {kMdlStreaks, MdlReadStreaks, MdlFailure::kStreaks},
        {kMdlVisibilityLists, ReadVisibilityLists, MdlFailure::kVisibilityLists},
        {kMdlClouds, MdlReadClouds, MdlFailure::kParticles},
    };

    if (chunk.empty()) return MdlFailure::kNone;  // a file may lack this side
    uint32_t version;
    MdlGeometryHeader header;
    ByteCursor first = chunk;
    if (!ByteCursorTake(first, version) || version != kMdlVersion) return MdlFailure::kVersion;
    if (!ByteCursorTake(chunk, header)) return MdlFailure::kHeader;
    MdlGeometryReader reader = {header, {chunk, geometry.memory}, geometry};
    for (const Section& section : kSections)
        if ((section.flag == kAlways || header.sections & section.flag) && !section.read(reader))
            return section.failure;
    if (!reader.in.IsAtEnd()) return MdlFailure::kTrailingBytes;
    ReadHeader(reader);
    return MdlFailure::kNone;
}
