// Builds the planes of a map's path layer from the data of its other layers.
#pragma once

#include <optional>

#include "Engine/Path/PathBuild.h"

namespace IPath {

// All three lists are grouped by plane, the ground first.
struct PathBuildInput {
    std::vector<PathSegment> segments;
    std::vector<PathPortalInput> portals;
    std::vector<PathSeed> seeds;
};

// These return false on errors, which they log.
bool PathDataGather(const PathSources& sources, std::span<const Vec2> groundSeeds, PathBuildInput& input);
bool PathDataAddRecords(std::span<const PathingRecord> records, PathBuildInput& input);
// Builds all planes, and appends their number and their data.
bool PathDataBuild(const PathBuildInput& input, size_t expectedPlanes, MsProgress& progress, MsWriter& out);

using PathChecksum = uint32_t;  // of the bytes that were built; the server has built the same if the checksums match

// What a delivered map says about its paths.
struct PathUnexpandedLayer {
    uint32_t buildValue = 1;  // only copied into the expanded layer
    std::vector<Vec2> seeds;
    PathChecksum checksum = 0;
};
// Builds and appends a whole expanded layer. Returns nothing if the build fails.
std::optional<PathChecksum> PathWriteLayer(const PathSources& sources, const PathUnexpandedLayer& delivered,
                                           const PathBuildInput& input, MsProgress& progress, Array<uint8_t>& bytes);

}  // namespace IPath
