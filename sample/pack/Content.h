// A content folder: the files that go into the data archive, as people write them. A name begins with the number under
// which the game opens the file; a title may follow, and the stream when it isn't 0. Folders are for people too.
//
//     3.ini
//     interface/96337-layouts.ini
//     models/13290-harbour.mdl
//     models/13290-harbour-stream2.mdl
//
// Some sources make several files, which take the numbers from theirs on. Other names, like README.md, stay out of the
// archive.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "Base/rtl/RtlMath.h"

// A file "NUMBER.needs" names folders, one a line. It becomes this mark and the numbers of all files in them, which the
// file server then hands out with it.
constexpr std::string_view kContentNeedsMark = "NEED";

struct ContentFile {
    uint32_t id;
    uint8_t stream;
    std::filesystem::path path;
    uint32_t part = 0;  // of the files that the source makes
};

// Nothing: the name is none of content. One that can't be meant, like stream 300, throws.
std::optional<ContentFile> ContentParseName(const std::filesystem::path& path);

// In the order of their numbers. Throws when two files have the same one.
std::vector<ContentFile> ContentFind(const std::filesystem::path& folder);

// The bytes that the game reads: those of the file, or what its compiler makes of them.
std::string ContentCompile(const ContentFile& file);
std::string ContentRead(const std::filesystem::path& path);  // as it is

// What a client will make of a map.
struct ContentMap {
    std::vector<uint8_t> paths;                 // for PathImport; empty: that is no map
    std::function<float(Vec2 place)> altitude;  // of the ground, a z: it is positive below the sea
    std::vector<uint8_t> floor;                 // for PeImport; empty: the map has none of its own
};
ContentMap ContentExpandMap(uint32_t map, const std::function<std::string(uint32_t id)>& read);
