// The 576 frequency lines of one channel in one granule, in the order of the file.
#pragma once

#include "Engine/Sound/Mp3/Mp3Frame.h"

// Lines that share a scale factor. A band of short blocks comes three times in a row, once for each window.
struct Mp3Bands {
    static constexpr uint32_t kMost = 39;  // 13 bands of short blocks, with 3 windows each

    uint32_t count;
    uint32_t longCount;  // the long bands come first
    uint16_t starts[kMost + 1];
    // The index at which the transform expects each line: its position in its subband times 32, plus the subband.
    uint16_t places[kMp3Lines];
};

struct Mp3Spectrum {
    // Reads a granule, and moves `bits` to its end. If that is beyond the bit `limit`, the granule becomes silence.
    void Read(const Mp3Frame& frame, uint32_t granuleIndex, uint32_t channel, Mp3Bits& bits, uint32_t limit);

    Mp3Granule granule;
    const Mp3Bands* bands;
    uint8_t scales[Mp3Bands::kMost] = {};
    // With intensity stereo, the right channel's scale factors are positions between left and right. For each band,
    // this is the first value that isn't a position: such a band doesn't use intensity stereo.
    uint8_t stereoPositionLimits[Mp3Bands::kMost] = {};
    uint32_t usedLines;  // the lines from here on are 0
    float lines[kMp3Lines];
};

void Mp3SpectrumInit();

// Decodes joint stereo: from middle and side, or from one signal and its position, to left and right.
void Mp3JoinStereo(const Mp3Header& header, Mp3Spectrum& left, Mp3Spectrum& right);
