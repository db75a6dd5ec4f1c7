// Remembers which version of each map's manifest has been downloaded. A manifest lists the files that a map needs. The
// cache is stored in the data archive, and read when it is first needed. A damaged one counts as empty.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "Const/ConstMission.h"

class MsManCache {
public:
    using MapBits = std::array<uint8_t, 112>;

    bool HasVersion(uint32_t map, uint32_t version) { return Get().versions[map] == version; }
    void MarkUpToDate(uint32_t map, uint32_t version);
    // The maps whose version the server has confirmed. The list is cleared after a day.
    const MapBits& UpToDateMaps() { return Get().upToDateMaps; }
    void ClearUpToDateMaps();
    void Save();  // writes the file if anything has changed

private:
    struct Contents {
        uint64_t resetTime = 0;
        MapBits upToDateMaps = {};
        std::array<uint32_t, kConstMaps> versions = {};
    };
    static std::optional<Contents> Load();
    Contents& Get();

    std::optional<Contents> m_contents;
    bool m_hasChanged = false;
};

// Decodes the ids of a manifest, which contains the first id, and then the difference from each id to the next. Returns
// nothing if the bytes end in the middle of a number.
std::optional<std::vector<uint32_t>> MsCliManDecode(std::span<const uint8_t> bytes);
