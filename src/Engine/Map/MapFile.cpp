#include "Engine/Map/MapFile.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Owned.h"
#include "Base/rtl/Riff.h"
#include "Engine/Archive/File.h"

namespace {

using enum MapLayer;

// The order matters. The parameters come before the layers that need the map's rectangle, and the zones before the
// terrain, which is then linked to them. Paths and sight come after everything that they are made from.
constexpr MapKindLayer kClientLayers[] = {
    {kHeader},  {kParams}, {kProps},   {kZones},       {kCollision},  {kCubeMap}, {kTerrain},
    {kMission}, {kWater},  {kPath},    {kEnvironment}, {kLocations},  {kLight},   {kShore},
    {kSight},   {kSound},  {kVisData}, {kOccluders},   {kPathEngine},
};
constexpr MapKindLayer kEditorLayers[] = {
    {kHeader},  {kParams},  {kOldEditor}, {kProps},   {kZones},       {kCollision},  {kCubeMap},
    {kTerrain}, {kMission}, {kWater},     {kPath},    {kEnvironment}, {kLocations},  {kLight},
    {kShore},   {kSight},   {kSound},     {kVisData}, {kOccluders},   {kPathEngine}, {kEditor},
};
constexpr bool kIgnoresFileList = true;
constexpr MapKindLayer kServerLayers[] = {
    {kHeader},
    {kParams},
    {kProps, kIgnoresFileList},
    {kTerrain, kIgnoresFileList},
    {kMission},
    {kPath},
    {kLocations},
    {kSight},
    {kPathEngine},
};
// By MapKind.
constexpr MapLoadPlan kLoadPlans[] = {
    {kClientLayers, MsForm::kBloated, kRiffMap},
    {kEditorLayers, MsForm::kRaw, kRiffToolMap},
    {kServerLayers, MsForm::kBloated, kRiffToolMap},
    {kEditorLayers, MsForm::kBloated, kRiffToolMap},
};

constexpr uint32_t kListSignature = 0x29939830, kOldListSignature = 0x76981124, kListVersion = 1;
constexpr size_t kLongestName = 259;

bool MapPathCheckName(const std::u16string& name) { return !name.empty() && name.size() <= kLongestName; }

}  // namespace

const MapLoadPlan& MapGetLoadPlan(MapKind program) {
    EdCheck(size_t(program) < std::size(kLoadPlans));
    return kLoadPlans[size_t(program)];
}

std::optional<std::vector<std::u16string>> MapPathImport(ByteCursor chunk) {
    auto refuse = [](const char* format, const auto&... values) {
        LogPrintf(kLogProblem, format, values...);
        return std::nullopt;
    };
    MsReader header(chunk);
    const uint32_t signature = header.U32(), version = header.U8();
    if (!header.Ok()) return refuse("MapPath: Invalid size");
    if (signature != kListSignature && signature != kOldListSignature)
        return refuse("MapPath: Invalid signature (expected %x, found %x)", kListSignature, signature);
    if (version != kListVersion)
        return refuse("MapPath: Invalid version (found %u, expected %u)", version, kListVersion);

    std::vector<std::u16string> names;
    for (ByteCursor rest = header.Rest(); std::optional<std::u16string> name = StrListNext(rest);) {
        if (!MapPathCheckName(*name))
            return refuse("MapPath: Invalid filename '%s'", FileNameForLog(name->c_str()).c_str());
        names.push_back(std::move(*name));
    }
    return names;
}

void MapPathWrite(MapFileList names, Array<uint8_t>& bytes) {
    MsWriter out(bytes);
    out.U32(kListSignature).U8(kListVersion);
    for (const std::u16string& name : names) {
        EdCheck(MapPathCheckName(name));
        out.PutEach(name).U16(0);
    }
}

std::vector<uint32_t> MapFindNeededFiles(ByteCursor file) {
    std::vector<uint32_t> ids;
    if (RiffGetType(file) != kRiffMap) return ids;
    Owned riff(RiffOpen(kRiffInPlace, file));
    for (const MapKindLayer& entry : kClientLayers) {
        ByteCursor list = RiffGetChunk(riff, MapChunkId(entry.layer, MsForm::kStripped, MapChunk::kDependencies));
        if (list.empty()) continue;
        if (auto names = MapPathImport(list))
            for (const std::u16string& name : *names) ids.push_back(FileNameGetId(name.c_str()));
    }
    return ids;
}
