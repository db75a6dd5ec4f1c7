// The input is a list of changes to an undamaged layer: a position (16 bits), and the new byte.
#include "test/Engine/Map/Sight/Blocks.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const std::vector<uint8_t> s_sound = [] {
        std::vector<SightPlacement> row;
        for (uint32_t i = 0; i < 8; ++i) row.push_back(At({float(i) * 500 - 2000, float(i % 3) * 300, 0}, 1, i));
        return Expand(row, {Block(kSightSolid, {50, 50, 50}), Block(kSightCamera, {90, 20, 20})});
    }();
    std::vector<uint8_t> bytes = s_sound;
    for (; size >= 3; data += 3, size -= 3) bytes[size_t(data[0] << 8 | data[1]) % bytes.size()] = data[2];
    if (const auto layer = SightImport(bytes))
        for (float radius : {0.0f, 30.0f}) {
            float fraction;
            SightQuery(*layer, {-3000, -50, 0}, {3000, 700, 0}, kSightSolid | kSightCamera, fraction, radius);
        }
    return 0;
}
