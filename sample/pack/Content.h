// A content folder: the files that go into the data archive, in forms that people can write. A file's name begins with
// the number under which the game opens the file. A title may follow, and the stream if it isn't 0. Subfolders only
// keep things tidy.
//
//     3.ini
//     interface/96337-layouts.ini
//     models/13290-harbour.mdl
//     models/13290-harbour-stream2.mdl
//
// Some sources are compiled into several files, which get consecutive numbers from the source's number on. Files whose
// names don't begin with a number, such as README.md, aren't packed. Neither are the backups that editors and git make,
// whose names end in "~", ".bak", ".orig" or ".rej".
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/rtl/RtlMath.h"

// A file "NUMBER.needs" names folders, one per line. It is compiled into this mark and the numbers of all files in
// these folders. Games that fetch the compiled file fetch all these files, too.
constexpr std::string_view kContentNeedsMark = "NEED";

struct ContentFile {
    uint32_t id;
    uint8_t stream;
    std::filesystem::path path;
    uint32_t fileIndex = 0;  // its index among the files that the source is compiled into
};

// Returns nothing if the name isn't that of a content file. Throws if a number in it is impossible, such as stream 300.
std::optional<ContentFile> ContentParseName(const std::filesystem::path& path);

// Returns the files in the order of their numbers. Throws if two have the same number.
std::vector<ContentFile> ContentFind(const std::filesystem::path& folder);

// Returns the bytes that the game reads: those of the file, or what its compiler makes of them.
std::string ContentCompile(const ContentFile& file);
std::string ContentRead(const std::filesystem::path& path);  // returns the source as it is

// What clients compute about the ground when they load a map. The sample's servers need it, too.
struct ContentMapGround {
    std::vector<uint8_t> paths;                // where people can walk, for PathImport; empty if the file isn't a map
    std::function<float(Vec2 place)> depthAt;  // below the sea's surface; negative on land
    std::vector<uint8_t> navMesh;              // the map's own navigation mesh, for PeImport; empty if it has none
};
ContentMapGround ContentComputeMapGround(uint32_t mapFile, const std::function<std::string(uint32_t id)>& readFile);
