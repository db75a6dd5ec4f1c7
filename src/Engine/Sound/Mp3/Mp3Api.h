// Decodes MPEG audio Layer III, from 8 to 48 kHz: a file in memory becomes 16-bit samples, one frame at a time.
//
//     Mp3State state;
//     std::optional<Mp3Format> format = Mp3Open(state, file);
//     while (format && Mp3Decode(state, room) == Mp3Result::kDecoded) {}
//
// Any input is safe: damaged parts are skipped, or become silence. Decoding doesn't allocate memory.
#pragma once

#include <optional>

#include "Engine/Sound/Mp3/Mp3Frame.h"
#include "Engine/Sound/Mp3/Mp3Synthesis.h"

constexpr uint32_t kMp3LargestDecodedBytes = 4608;  // two granules of 16-bit stereo

// Returns the size of a decoded frame. `bytesPerSample` must be 2, because all samples have 16 bits.
uint32_t Mp3FrameBytes(uint32_t rate, uint32_t channels, uint32_t bytesPerSample = 2);

// The decoder's state. Callers don't use its members.
struct Mp3State {
    static constexpr uint32_t kReservoirBytes = 8192;

    ByteCursor file, rest;
    std::optional<Mp3Header> first;  // the first frame's header: later frames must have the same rate and channels
    // The bit reservoir: the main data of successive frames, end to end. A frame's data may begin in the space that
    // earlier frames didn't need.
    uint8_t reservoir[kReservoirBytes + kMp3OverreadBytes];
    uint32_t reservoirFill;
    Mp3Synthesis synthesis;
};

void Mp3InitTables();  // without this call, the first frame builds the tables

struct Mp3Format {
    uint32_t rate, channels;
};
// Returns nothing if no frame begins within the first 4,096 bytes. The file's memory must stay valid until decoding is
// finished.
std::optional<Mp3Format> Mp3Open(Mp3State& state, ByteCursor file);
// Starts again at the first frame. The end of the last frame that was decoded blends into it.
void Mp3Rewind(Mp3State& state);

enum class Mp3Result {
    kDecoded,
    kEnd,
    kNoRoom,  // `room` is too small, and the frame is skipped
};
// Writes the next frame to the front of `room`, with interleaved channels, and removes that part from `room`.
Mp3Result Mp3Decode(Mp3State& state, std::span<uint8_t>& room);
