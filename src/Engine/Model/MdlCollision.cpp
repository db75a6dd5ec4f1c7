// Collision meshes, outlines and obstacles of models.
#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/Format/MdlChunks.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/ModelCollision.h"
#include "Engine/Services/MsChunk.h"

namespace {

constexpr Vec3 kDown = {0, 0, 1};
constexpr float kAboveAll = 12000;  // higher than any model
Vec3 HighAbove(const Vec3& point) { return {point.x, point.y, point.z - kAboveAll}; }

// The model's planes. While this object exists, the world stack has the model's matrix.
class WalkablePlanes {
public:
    explicit WalkablePlanes(HModel handle) : all(MdlWalkableGeosets(*ModelGet(handle).geometry)) {
        GrTransPush(kGrStackWorld);
        GrTransLoadMatrix(kGrStackWorld, MdlPlacementOf(ModelGet(handle)));
    }
    WalkablePlanes(const WalkablePlanes&) = delete;
    ~WalkablePlanes() { GrTransPop(kGrStackWorld); }
    HGrGeoset Find(uint32_t plane) const {
        EdCheck(plane >= 1);
        return plane <= all.size() ? all[plane - 1].Get() : nullptr;
    }

    const std::span<const Owned<HGrGeoset>> all;
};

MsReader OpenChunk(const MdlChunks& chunks, MdlChunk id, uint32_t version) {
    MsReader in(chunks[id]);
    in.Require(chunks.FileType() == kRiffModel && in.U32() == version);
    return in;
}

template <class Record>
std::vector<Record> ReadTable(MsReader in) {
    return in.Many<Record>(in.U32());
}

}  // namespace

std::optional<float> ModelQueryAltitude(HModel model, const Vec3& point, uint32_t plane, float radius) {
    const WalkablePlanes planes(model);
    const Vec3 origin = HighAbove(point);
    float distance = std::numeric_limits<float>::infinity();
    HGrGeoset geoset = planes.Find(plane);
    if (!geoset || !GrGeosetIntersectCylinder(geoset, origin, kDown, radius, distance)) return {};
    return origin.z + distance;
}

uint32_t ModelIntersectRay(HModel model, const Vec3& origin, const Vec3& unitDirection, float radius, float& distance) {
    const WalkablePlanes planes(model);
    for (uint32_t i = 0; i < planes.all.size(); ++i)
        if (GrGeosetIntersectCylinder(planes.all[i], origin, unitDirection, radius, distance)) return i + 1;
    return 0;
}

bool ModelBuildCollisionGeoset(HModel model, const Vec3& point, uint32_t plane, float radius, GrKeptTriangles& kept) {
    constexpr uint32_t kMostCorners = 65535;  // divisible by 3, so no triangle is cut
    const WalkablePlanes planes(model);
    Array<Vec3> found;
    if (HGrGeoset all = planes.Find(plane)) GrGeosetCollectTriangles(all, HighAbove(point), kDown, radius, found);
    const std::span corners(found.Data(), std::min(found.Count(), kMostCorners));
    GrTransTransformPoints(kGrStackWorld, corners);
    return GrKeptTrianglesUpdate(kept, corners);
}

HFile ModelOpenCollision(const char16_t* fileName, int* error) {
    int code = 0;
    HFile file = MdlOpenStream(fileName, kMdlStreamCollision, kFileRead, code);
    if (error) *error = code;
    if (!file)
        LogPrintf(kLogProblem, "Model: collision data for model file '%s' could not be opened (%u)",
                  FileNameForLog(fileName).c_str(), code);
    return file;
}

ModelExtras ModelFileReadExtras(HFile collision) {
    const MdlChunks chunks(collision);
    ModelExtras extras = {
        .outline = ReadTable<ModelOutlinePoint>(OpenChunk(chunks, kMdlOutlineChunk, kMdlOutlineVersion)),
        .bounds = ReadTable<ModelKindOfBounds>(OpenChunk(chunks, kMdlBoundsChunk, kMdlListVersion))};
    MsReader flags = OpenChunk(chunks, kMdlFlagsChunk, kMdlListVersion);
    flags.RequireRest(2, sizeof(uint32_t));  // if one of the two is missing, both stay 0
    extras.fileFlags = flags.U32();
    extras.infoFlags = flags.U32();
    return extras;
}

std::vector<ModelSightHull> ModelFileReadObstacles(HFile collision) {
    enum : uint32_t { kOnlyInState1 = 1, kOnlyInState2 = 2, kCamera = 4, kSolid = 8 };  // as in SightHullFlags
    static constexpr uint32_t kFlagsOfType[] = {kCamera | kSolid, kCamera | kSolid | kOnlyInState1,
                                                kCamera | kSolid | kOnlyInState2, kCamera, kSolid};
    const MdlChunks chunks(collision);
    MsReader in = OpenChunk(chunks, kMdlObstaclesChunk, kMdlListVersion);
    std::vector<ModelSightHull> obstacles;
    for (uint32_t left = in.U32(); left; --left) {
        const auto record = in.Get<MdlObstacleRecord>();
        std::vector<GrPlane> planes = in.Many<GrPlane>(record.planes);
        if (!in.Ok()) break;
        if (record.type < std::size(kFlagsOfType))
            obstacles.push_back({kFlagsOfType[record.type], std::move(planes)});
        else
            LogPrintf(kLogProblem, "Model: obstacle of unknown type %u", record.type);
    }
    return obstacles;
}
