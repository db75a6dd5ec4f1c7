// Damages a layer of plants, before and after it is expanded. If it can still be loaded, its obstacles are collected,
// and the viewer moves.
#include <fuzzer/FuzzedDataProvider.h>

#include "test/Engine/Map/Zones/TestZones.h"
#include "test/Engine/Model/ModelArchive.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const ZonesLayer good = ZonesCompile(R"(
        growth all
            group 80 density 0.5 clear 200 vary 0.3
            plant 1 tilts
            group 20 density 0.1 spread patches
            plant 1 floats share 2
            plant 2 gentle
            group 5 density 0.2 spread mottled
            plant 3 tilts-a-little
        zone all 7 0  -900 -700  -900 800  100 200  700 900  800 -600)");
    static ModelArchive& s_files = *new ModelArchive;  // empty: all plants are pillars
    s_files.log.clear();
    FuzzedDataProvider input(data, size);
    auto damage = [&](auto* bytes, size_t count) {
        for (int left = input.ConsumeIntegralInRange(0, 5); left > 0; --left)
            bytes[input.ConsumeIntegralInRange<size_t>(0, count - 1)] = input.ConsumeIntegral<uint8_t>();
    };
    ZonesLayer source = good;
    damage(source.bytes.data(), source.bytes.size());
    TestZones zones(source, {-3072, -3072, 3072, 3072});
    if (!zones.layer) return 0;
    damage(zones.expanded.Data(), zones.expanded.Count());
    if (!zones.Import()) return 0;
    ZnCollectPlacements(zones.layer.get(), 1, false);
    for (int step = 0; step < 2; ++step)
        zones.Update({input.ConsumeFloatingPointInRange(-9000.0f, 9000.0f),
                      input.ConsumeFloatingPointInRange(-9000.0f, 9000.0f), 0});
    return 0;
}
