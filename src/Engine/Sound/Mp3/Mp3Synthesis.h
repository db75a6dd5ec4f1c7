// Turns frequency lines into samples, with the hybrid filter bank of MP3. It calculates with vectors of four numbers:
// the transforms process four subbands at once, and the polyphase filter four slots, or two slots of both channels.
#pragma once

#include "Engine/Sound/Mp3/Mp3Frame.h"

struct Mp3Spectrum;

class Mp3Synthesis {
public:
    // Decodes one granule: 576 samples of 16 bits for each spectrum, interleaved. The number of spectra must be the
    // same in every call.
    void Run(std::span<const Mp3Spectrum> spectra, uint8_t* out);

    static constexpr uint32_t kTaps = 16;
    using Grid = float[kMp3Slots][kMp3Subbands];
    using Row = float[2 * (kTaps + kMp3Slots)];

private:
    template <uint32_t kChannels>
    void Polyphase(uint8_t* out);

    Grid m_overlaps[2] = {};  // the second halves of the last granule's transforms, which are added to the next
    // For each subband, the earlier slots that the filter's window still covers, then the granule's own slots. The
    // channels alternate.
    Row m_rows[kMp3Subbands] = {};
};

void Mp3SynthesisInit();
