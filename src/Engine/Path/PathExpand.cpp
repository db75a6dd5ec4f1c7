#include "Engine/Path/PathExpand.h"

#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Engine/Path/PathApi.h"
#include "Engine/Path/PathObstacle.h"

namespace IPath {
namespace {

// Seeds are rounded to multiples of 4. The server keeps a quarter of each coordinate, in 16 bits.
constexpr float kFarthestSeed = 131071;

bool Refuse(const char* why) {
    LogPrintf(kLogProblem, "Failed to build path maps: %s", why);
    return false;
}

void PathDataAddSegment(const PathingRecord& record, Vec2 to, size_t firstPortal, PathBuildInput& input) {
    PathSegment segment = PathSegment::Between(record.place, to);
    if (segment.upper == segment.lower)
        return LogPrintfW(kLogTrace, u"Degenerate pathing segment at (%g, %g)", segment.upper.x, segment.upper.y);
    segment.plane = record.plane;
    if (record.flags & kPathingPortal) {
        bool runsDown = segment.upper == Point{record.place.x, record.place.y};
        // The first side is on the right along the line. If the line runs down, that is in the west.
        uint8_t firstSide = kOpenFromLeft, secondSide = kOpenFromRight, sides = 0;
        if (!runsDown) std::swap(firstSide, secondSide);
        if (record.flags & kPathingOpenOnFirstSide) sides |= firstSide;
        if (record.flags & kPathingOpenOnSecondSide) sides |= secondSide;
        segment.portal = int32_t(input.portals.size() - firstPortal);
        input.portals.push_back({record.plane, record.otherPlane, record.portalId, sides});
    }
    input.segments.push_back(segment);
}

// Takes the elements of one plane from the front of a list.
template <class T>
std::span<const T> TakeRun(std::span<const T>& rest, int32_t plane) {
    size_t count = size_t(std::ranges::find_if(rest, [&](const T& t) { return t.plane != plane; }) - rest.begin());
    std::span<const T> run = rest.first(count);
    rest = rest.subspan(count);
    return run;
}

bool PathBuildMap(int16_t plane, std::span<const PathSegment> segments, std::span<const PathPortalInput> portals,
                  std::span<const PathSeed> seeds, MsProgress& progress, PathPortalTable& links, MsWriter& out) {
    using namespace IBuild;
    CBuilder builder = {plane, seeds};
    auto step = [&](float share, auto work) {
        MsProgressShare reporting(progress, share);
        if (!builder.hasFailed) work();
    };
    step(0.8f, [&] { PathBuildDecompose(builder, segments, progress); });
    step(0.1f, [&] { PathBuildPrune(builder); });
    step(0.1f, [&] { PathBuildPortals(builder, portals, links); });
    if (!builder.hasFailed) PathBuildWrite(builder, out);
    return !builder.hasFailed;
}

std::optional<PathUnexpandedLayer> ReadDelivered(ByteCursor data) {
    MsReader in(data);
    PathUnexpandedLayer delivered;
    const uint32_t magic = in.U32(), version = in.U8();
    delivered.buildValue = in.U32();
    in.Require(magic == kMagic && version == kVersion && delivered.buildValue != kNone);
    in.ExpectTag(kTagGroundSeeds);
    delivered.seeds = in.Many<Vec2>(in.U16());
    in.ExpectTag(kTagChecksum);
    delivered.checksum = in.U32();
    in.U8();  // unused; the expanded form says here whether the checksum differs
    return in.ExpectTag(kMsTagEnd) ? std::optional(delivered) : std::nullopt;
}

std::optional<PathChecksum> Expand(const PathSources& sources, const PathUnexpandedLayer& delivered,
                                   MsProgress& progress, Array<uint8_t>& out) {
    PathBuildInput input;
    {
        MsProgressShare share(progress, 0.2f);
        if (!PathDataGather(sources, delivered.seeds, input)) return std::nullopt;
    }
    MsProgressShare share(progress, 0.8f);
    return PathWriteLayer(sources, delivered, input, progress, out);
}

}  // namespace

bool PathDataAddRecords(std::span<const PathingRecord> records, PathBuildInput& input) {
    if (!std::ranges::all_of(records, IsInWorld, &PathingRecord::place)) return Refuse("a corner lies nowhere");
    if (!std::ranges::is_sorted(records, {}, &PathingRecord::plane) || (!records.empty() && records[0].plane < 0))
        return Refuse("the planes are out of order");
    size_t firstPortal = 0;
    for (size_t i = 0; i < records.size(); ++i) {
        const PathingRecord& record = records[i];
        if (i == 0 || record.plane != records[i - 1].plane) firstPortal = input.portals.size();
        if (record.flags & kPathingSeed) {
            input.seeds.push_back({{record.place.x, record.place.y}, record.plane});
        } else if (!(record.flags & kPathingLast)) {
            if (i + 1 == records.size()) return Refuse("a line has no end");
            PathDataAddSegment(record, records[i + 1].place, firstPortal, input);
        }
    }
    return true;
}

bool PathDataGather(const PathSources& sources, std::span<const Vec2> groundSeeds, PathBuildInput& input) {
    for (Vec2 seed : groundSeeds) {
        if (!(std::abs(seed.x) < kFarthestSeed && std::abs(seed.y) < kFarthestSeed))
            return Refuse("a seed is too far out");
        auto coarse = [](float x) { return double(MathRoundInt(x) / 4 * 4); };
        input.seeds.push_back({{coarse(seed.x), coarse(seed.y)}, 0});
    }
    if (!PathFloodOutline(sources, groundSeeds, input.segments)) return false;
    if (input.segments.empty()) return Refuse("no ground is walkable");
    return PathDataAddRecords(sources.records, input);
}

bool PathDataBuild(const PathBuildInput& input, size_t expectedPlanes, MsProgress& progress, MsWriter& out) {
    std::span<const PathSegment> segments = input.segments;
    std::span<const PathPortalInput> portals = input.portals;
    std::span<const PathSeed> seeds = input.seeds;
    uint32_t planes = segments.empty() ? 0 : uint32_t(segments.back().plane) + 1;
    out.U32(planes);

    PathPortalTable links;
    uint32_t built = 0;
    for (; built < planes; ++built) {
        auto plane = int16_t(built);
        if (segments.front().plane != plane) return Refuse("a plane has no segments");
        MsProgressShare share(progress, plane == 0 ? 1.0f : 0.0f);  // the ground takes nearly all the time
        const bool isBuilt = PathBuildMap(plane, TakeRun(segments, plane), TakeRun(portals, plane),
                                          TakeRun(seeds, plane), progress, links, out);
        if (!isBuilt) {
            LogPrintf(kLogProblem, "Failed to build path map for map index %d", built);
            break;
        }
    }
    if (built < expectedPlanes) {
        LogPrintf(kLogProblem,
                  "This map has %u pathable props but only %u pathing maps were built. This can happen when there are "
                  "props that have nothing but degenerate pathing segments. Check for props that have been placed in "
                  "ways that would invalidate their pathing.  For example a horizontal walkable plane that has been "
                  "rotated making it vertical would cause this error.Check VovOzur.log for the locations of the "
                  "degenerate pathing data.",
                  uint32_t(expectedPlanes), built);
    }
    return built == planes && built >= expectedPlanes;
}

std::optional<PathChecksum> PathWriteLayer(const PathSources& sources, const PathUnexpandedLayer& delivered,
                                           const PathBuildInput& input, MsProgress& progress, Array<uint8_t>& bytes) {
    std::optional<PathObstacleGrid> obstacles = PathObstacleBuild(sources.params.rect, sources.obstacles);
    if (!obstacles) return std::nullopt;

    MsWriter out(bytes, MsForm::kBloated);
    PathChecksum checksum = 0;
    auto checkedRecord = [&](Tag tag, auto write) {
        out.Record(tag, [&] {
            uint32_t start = bytes.Count();
            write();
            checksum ^= CrcCompute(0, bytes.Data() + start, bytes.Count() - start);
        });
    };
    bool isBuilt = false;
    out.U32(kMagic).U32(kVersion).U32(delivered.buildValue);
    out.Record(kTagGroundSeeds, [&] { out.U16(delivered.seeds.size()).PutEach(delivered.seeds); });
    checkedRecord(kTagPlanes, [&] { isBuilt = PathDataBuild(input, sources.planeProps.size(), progress, out); });
    out.Record(kTagProps, [&] { out.U16(sources.planeProps.size()).PutEach(sources.planeProps); });
    checkedRecord(kTagObstacles, [&] { PathObstacleWrite(out, *obstacles); });
    out.Record(kTagChecksum, [&] { out.U32(delivered.checksum).U8(checksum != delivered.checksum); });
    out.EmptyRecord(kMsTagEnd);
    return isBuilt ? std::optional(checksum) : std::nullopt;
}

}  // namespace IPath

using namespace IPath;

bool PathExpand(const PathSources& sources, ByteCursor data, MsProgress& progress, Array<uint8_t>& out) {
    std::optional<PathUnexpandedLayer> delivered = ReadDelivered(data);
    return delivered ? Expand(sources, *delivered, progress, out).has_value() : Refuse("the layer is damaged");
}

std::optional<uint32_t> PathBuildAndComputeChecksum(const PathSources& sources, std::span<const Vec2> seeds) {
    MsProgress progress;
    Array<uint8_t> unused;
    return Expand(sources, {.seeds = {seeds.begin(), seeds.end()}}, progress, unused);
}

void PathWriteUnexpandedLayer(std::span<const Vec2> seeds, uint32_t checksum, Array<uint8_t>& bytes) {
    MsWriter out(bytes);
    out.U32(kMagic).U8(kVersion).U32(PathUnexpandedLayer().buildValue);
    out.Record(kTagGroundSeeds, [&] { out.U16(seeds.size()).PutEach(seeds); });
    out.Record(kTagChecksum, [&] { out.U32(checksum).U8(0); });
    out.EmptyRecord(kMsTagEnd);
}
