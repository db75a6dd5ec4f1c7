// One channel of one granule as 576 lines of frequency, in the order in which the file has them.
#pragma once

#include "Engine/Sound/Mp3/Mp3Frame.h"

// Lines that share a scale factor. A band of short blocks comes three times in a row, once for each window.
struct Mp3Bands {
    static constexpr uint32_t kMost = 39;

    uint32_t count;
    uint32_t longCount;  // these come first
    uint16_t starts[kMost + 1];
    // Where the transform wants each line: its place in its subband times 32, plus the subband.
    uint16_t places[kMp3Lines];
};

struct Mp3Spectrum {
    // Takes the granule's bits. One that would reach beyond `limit` is silent.
    void Read(const Mp3Frame& frame, uint32_t granuleIndex, uint32_t channel, Mp3Bits& bits, uint32_t limit);

    Mp3Granule granule;
    const Mp3Bands* bands;
    uint8_t scales[Mp3Bands::kMost] = {};
    uint8_t noPosition[Mp3Bands::kMost] = {};  // of intensity stereo: from this scale factor on a band doesn't use it
    uint32_t used;                             // the lines from here on are 0
    float lines[kMp3Lines];
};

void Mp3SpectrumInit();

// Makes left and right of middle and side, or of one signal and its direction.
void Mp3JoinStereo(const Mp3Header& header, Mp3Spectrum& left, Mp3Spectrum& right);
