#include "Engine/Map/Layers/MapLocations.h"

#include <numbers>

#include "Engine/Services/MsChunk.h"

namespace {

constexpr uint32_t kMagic = 0x090923F8, kVersion = 0;

// Each list is tagged with its number, 0 or 1.
template <class ReadList>
bool ReadLists(MsReader& in, ReadList readList) {
    in.Require(in.U32() == kMagic && in.U32() == kVersion);
    while (in.Ok() && !in.NextIs(kMsTagEnd)) {
        const uint8_t list = in.NextIs(1) ? 1 : 0;
        if (in.ExpectTag(list)) readList(list, in.U16());
    }
    return in.ExpectTag(kMsTagEnd);
}

}  // namespace

bool LocationsImport(MapLocations& locations, ByteCursor expanded) {
    MsReader in(expanded, MsForm::kBloated);
    return ReadLists(in, [&](uint8_t list, uint32_t count) {
        for (const MapLocation& location : in.Many<MapLocation>(count)) locations[list].push_back(location);
    });
}

bool LocationsBloat(ByteCursor delivered, Array<uint8_t>& bytes) {
    MsReader in(delivered, MsForm::kStripped);
    MsWriter out(bytes, MsForm::kBloated);
    out.U32(kMagic).U32(kVersion);
    bool isWhole = ReadLists(in, [&](uint8_t list, uint32_t count) {
        out.Record(list, [&] {
            out.U16(count);
            while (count-- && in.Ok()) {
                const auto [x, y] = in.Get<Vec2>();
                float heading = float(in.U8()) * 2 * std::numbers::pi_v<float> / 256;
                float value = float(in.U16()) * 65535 / 65536;  // from 0 to 65534
                out.Put(MapLocation{x, y, value, heading});
            }
        });
    });
    out.EmptyRecord(kMsTagEnd);
    return isWhole;
}
