// MPEG audio Layer III, from 8 to 48 kHz: a file that lies in memory becomes 16-bit samples, a frame at a time.
//
//     Mp3State state;
//     std::optional<Mp3Format> format = Mp3Open(state, file);
//     while (format && Mp3Decode(state, room) == Mp3Result::kDecoded) {}
//
// Any bytes may be given: what is damaged is passed over, or is silent. Decoding allocates nothing.
#pragma once

#include <optional>

#include "Engine/Sound/Mp3/Mp3Frame.h"
#include "Engine/Sound/Mp3/Mp3Synthesis.h"

constexpr uint32_t kMp3LargestFrameBytes = 4608;
uint32_t Mp3FrameBytes(uint32_t rate, uint32_t channels, uint32_t bytesPerSample = 2);  // once it is decoded

// The decoder's own.
struct Mp3State {
    static constexpr uint32_t kReservoirBytes = 8192;

    ByteCursor file, rest;
    std::optional<Mp3Header> first;  // all later frames must be like it
    // The frames' main data, end to end: a frame may begin in the room that those before it left.
    uint8_t reservoir[kReservoirBytes + kMp3BitsOverrun];
    uint32_t reservoirFill;
    Mp3Synthesis synthesis;
};

void Mp3InitTables();  // now, and not with the first frame

struct Mp3Format {
    uint32_t rate, channels;
};
// Nothing: no frame begins within 4,096 bytes. The file stays the caller's, and must outlive the decoding.
std::optional<Mp3Format> Mp3Open(Mp3State& state, ByteCursor file);
void Mp3Repeat(Mp3State& state);  // from the first frame on. What was decoded last still rings into it

enum class Mp3Result {
    kDecoded,
    kEnd,
    kNoRoom,  // the frame is lost
};
// Writes the next frame, channels interleaved, to the front of `room`, and takes that part off it.
Mp3Result Mp3Decode(Mp3State& state, std::span<uint8_t>& room);
