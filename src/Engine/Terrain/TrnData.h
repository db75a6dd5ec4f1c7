// The format of a map's terrain layer: a magic number, a version, and records in the order in which their tags are
// listed here. Grids are stored tile by tile from the north-west. In the delivered form, the heights and the tables are
// packed, and the intensity is missing.
#pragma once

#include "Base/rtl/Types.h"

constexpr uint32_t kTrnDataMagic = 0x87821134, kTrnDataVersion = 17;

enum TrnDataTag : uint8_t {
    kTrnTagHeader = 0,
    kTrnTagHeights = 1,
    kTrnTagTypes = 2,
    // kTrnTagTypeLayers and kTrnTagTypeSurfaces are packed in the delivered form: the count (8 bits), the width of a
    // value (3), the values.
    kTrnTagTypeLayers = 4,
    kTrnTagTypeSurfaces = 5,
    kTrnTagCellVariants = 3,
    kTrnTagIntensity = 9,
    // For each chunk: the size of its runs, the runs (TrnCodecShadow.h), the cells in full shadow. Delivered layers may
    // lack this record.
    kTrnTagShadows = 7,
    // Optional; a spare byte, then a TrnShine. kTrnTagCellVariants has the same number, but comes earlier.
    kTrnTagShine = 3,
};

struct [[gnu::packed]] TrnDeliveredHeader {
    uint8_t radius : 6;    // how far around the viewer the ground is built, in chunks
    uint8_t mark : 2 = 2;  // marks the format, and never changes
    uint8_t spacing = 96;  // of the samples; other values are refused
    uint8_t lastChunkRow, lastChunkColumn;
    uint8_t sunElevation;      // 254: straight above
    uint16_t shadowColor;      // RGB 565
    uint8_t ambient, diffuse;  // 255 stands for a strength of 2
};

// Wet ground: low places mirror their surroundings.
struct TrnShine {
    float normalScale = 1;  // strength of the normal map
    float height = 0;       // ground up to this height above the sea shines
    float scale = 0;        // the normal map repeats after this many units
    float strength = 0;     // 0: nothing shines
};
