// Builds the planes of a map from what its other layers hand over.
#pragma once

#include <optional>

#include "Engine/Path/PathBuild.h"

namespace IPath {

// All three are grouped by plane, the ground first.
struct PathBuildInput {
    std::vector<PathSegment> segments;
    std::vector<PathPortalInput> portals;
    std::vector<PathSeed> seeds;
};

// False: logged.
bool PathDataGather(const PathSources& sources, std::span<const Vec2> groundSeeds, PathBuildInput& input);
bool PathDataAddRecords(std::span<const PathingRecord> records, PathBuildInput& input);
// Appends the number of planes, then each.
bool PathDataBuild(const PathBuildInput& input, size_t expectedPlanes, MsProgress& progress, MsWriter& out);

// Appends a whole expanded layer, and answers with the checksum of what it built.
struct PathDelivered {
    uint32_t buildValue = 1;
    std::vector<Vec2> seeds;
    uint32_t checksum = 0;
};
std::optional<uint32_t> PathWriteLayer(const PathSources& sources, const PathDelivered& delivered,
                                       const PathBuildInput& input, MsProgress& progress, Array<uint8_t>& bytes);

}  // namespace IPath
