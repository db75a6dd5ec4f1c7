#include "Engine/Sound/Mp3/Mp3Api.h"

#include <algorithm>

#include "Base/rtl/EdAssert.h"
#include "Engine/Sound/Mp3/Mp3Huffman.h"
#include "Engine/Sound/Mp3/Mp3Spectrum.h"

namespace {

// Appends the frame's own bytes to the reservoir. Returns where the frame's main data begins in the reservoir, or
// nothing if it begins before the start of the file.
std::optional<uint32_t> FillReservoir(Mp3State& state, const Mp3Frame& frame) {
    constexpr uint32_t kHalf = Mp3State::kReservoirBytes / 2;
    if (state.reservoirFill + frame.mainDataBytes > Mp3State::kReservoirBytes) {
        // Drops the older half. No frame refers back that far.
        state.reservoirFill -= kHalf;
        std::memmove(state.reservoir, state.reservoir + kHalf, state.reservoirFill);
    }
    const uint32_t ownBytesAt = state.reservoirFill;
    const size_t present = std::min<size_t>(frame.mainDataBytes, state.rest.size());
    uint8_t* const missing = std::copy_n(state.rest.begin(), present, state.reservoir + ownBytesAt);
    std::fill_n(missing, frame.mainDataBytes - present, 0);
    state.rest = state.rest.subspan(present);
    state.reservoirFill += frame.mainDataBytes;
    if (frame.mainDataBegin > ownBytesAt) return {};
    return ownBytesAt - frame.mainDataBegin;
}

void DecodeFrame(Mp3State& state, const Mp3Frame& frame, uint32_t mainDataAt, uint8_t* out) {
    const uint32_t channels = frame.header.Channels();
    Mp3Spectrum spectra[2];
    Mp3Bits bits = {state.reservoir, 8 * mainDataAt};
    for (uint32_t granule = 0; granule < frame.header.Granules(); ++granule) {
        for (uint32_t channel = 0; channel < channels; ++channel)
            spectra[channel].Read(frame, granule, channel, bits, 8 * state.reservoirFill);
        if (channels == 2) Mp3JoinStereo(frame.header, spectra[0], spectra[1]);
        state.synthesis.Run({spectra, channels}, out + granule * kMp3Lines * channels * sizeof(int16_t));
    }
}

}  // namespace

uint32_t Mp3FrameBytes(uint32_t rate, uint32_t channels, uint32_t bytesPerSample) {
    EdCheck((channels == 1 || channels == 2) && bytesPerSample == 2);
    const uint32_t samples = rate < 32000 ? kMp3Lines : 2 * kMp3Lines;  // from 32 kHz on, a frame has two granules
    return samples * channels * bytesPerSample;
}

void Mp3InitTables() {
    Mp3HuffmanInit();
    Mp3SpectrumInit();
    Mp3SynthesisInit();
}

std::optional<Mp3Format> Mp3Open(Mp3State& state, ByteCursor file) {
    state = {.file = file, .rest = file};
    Mp3Frame frame;
    if (!Mp3FindFrame(file, nullptr, frame)) return {};  // moves `file`, but not `state.rest`
    state.first = frame.header;
    return Mp3Format{frame.header.Rate(), frame.header.Channels()};
}

void Mp3Rewind(Mp3State& state) {
    state.rest = state.file;
    state.reservoirFill = 0;
}

Mp3Result Mp3Decode(Mp3State& state, std::span<uint8_t>& room) {
    for (Mp3Frame frame; state.first && Mp3FindFrame(state.rest, &*state.first, frame);) {
        const std::optional<uint32_t> mainDataAt = FillReservoir(state, frame);
        if (!mainDataAt) continue;
        const uint32_t bytes = Mp3FrameBytes(frame.header.Rate(), frame.header.Channels());
        if (room.size() < bytes) return Mp3Result::kNoRoom;
        DecodeFrame(state, frame, *mainDataAt, room.data());
        room = room.subspan(bytes);
        return Mp3Result::kDecoded;
    }
    state.rest = {};  // later calls needn't search again
    return Mp3Result::kEnd;
}
