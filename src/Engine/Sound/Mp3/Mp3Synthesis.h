// From lines of frequency to samples, through the hybrid filter bank. It works on four numbers at once: the transforms
// on four subbands side by side, the polyphase filter on four moments, or on two of both channels.
#pragma once

#include "Engine/Sound/Mp3/Mp3Frame.h"

struct Mp3Spectrum;

class Mp3Synthesis {
public:
    // One granule: 576 samples of 16 bits for each spectrum, interleaved. Always with the same number of them.
    void Run(std::span<const Mp3Spectrum> spectra, uint8_t* out);

    static constexpr uint32_t kTaps = 16;
    using Grid = float[kMp3Slots][kMp3Subbands];
    using Row = float[2 * (kTaps + kMp3Slots)];

private:
    template <uint32_t kChannels>
    void Polyphase(uint8_t* out);

    Grid m_overlaps[2] = {};  // the second halves of the last granule's transforms
    // For each subband the slots that the window still reaches, then the granule's own; the channels take turns.
    Row m_rows[kMp3Subbands] = {};
};

void Mp3SynthesisInit();
