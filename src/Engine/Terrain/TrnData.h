// A map's terrain layer: a magic, a version, and records in the order of their tags here. Grids are stored tile by tile
// from the north-west. The delivered form has its heights and tables packed, and no intensity.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kTrnDataMagic = 0x87821134, kTrnDataVersion = 17;

enum TrnDataTag : uint8_t {
    kTrnTagHeader = 0,
    kTrnTagHeights = 1,
    kTrnTagTypes = 2,
    kTrnTagTypeLayers = 4,  // delivered: the count (8 bits), the width of a value (3), the values
    kTrnTagTypeSurfaces = 5,
    kTrnTagBlendSelectors = 3,
    kTrnTagIntensity = 9,
    kTrnTagShadows = 7,  // for each chunk: the size of its runs, the runs, the cells in full shadow. May be left out
    kTrnTagShine = 3,    // a spare byte, then a TrnShine. May be left out
};

struct [[gnu::packed]] TrnStrippedHeader {
    uint8_t radius : 6;  // in chunks
    uint8_t mark : 2 = 2;
    uint8_t spacing = 96;
    uint8_t lastChunkRow, lastChunkColumn;
    uint8_t elevation;         // 254 is straight above
    uint16_t shadowColor;      // RGB 565
    uint8_t ambient, diffuse;  // 255 is 2
};

// Low ground is wet, and mirrors what is around it.
struct TrnShine {
    float normalScale = 1;  // how uneven it is
    float height = 0;       // above the sea, up to which it shines
    float scale = 0;        // after so many units the texture of its slopes repeats
    float strength = 0;
};
