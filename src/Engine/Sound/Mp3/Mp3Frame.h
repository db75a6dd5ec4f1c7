// What a frame tells before its main data: the header and the side information, in the words of ISO/IEC 11172-3.
#pragma once

#include "Base/rtl/ByteCursor.h"

constexpr uint32_t kMp3Subbands = 32, kMp3Slots = 18;
constexpr uint32_t kMp3Lines = kMp3Subbands * kMp3Slots;  // of one channel in a granule, and as many samples

// Bits, the highest first. It never checks: its bytes are followed by so many others, which a damaged granule may read
// before that is noticed.
constexpr uint32_t kMp3BitsOverrun = 64;
struct Mp3Bits {
    uint64_t Peek() const {  // at least 57 bits, at the top
        uint64_t word;
        std::memcpy(&word, bytes + position / 8, sizeof word);
        return __builtin_bswap64(word) << position % 8;
    }
    uint32_t Read(uint32_t count) {
        const auto value = uint32_t(Peek() >> 32 >> (32 - count));
        position += count;
        return value;
    }

    const uint8_t* bytes;
    uint32_t position = 0;
};

struct Mp3Header {
    bool IsMpeg1() const { return rateIndex < 3; }
    uint32_t Rate() const;
    uint32_t Channels() const { return isMono ? 1 : 2; }
    uint32_t Granules() const { return IsMpeg1() ? 2 : 1; }

    uint32_t rateIndex;  // three each for MPEG-1, 2 and 2.5
    bool isMono, isMidSide, isIntensity;
};

enum class Mp3Block : uint8_t { kNormal, kStart, kShort, kStop };

// One channel in one granule.
struct Mp3Granule {
    uint32_t bits;  // of its scale factors and its codes together
    uint32_t bigValues;
    uint32_t globalGain;
    uint32_t scaleCompress;
    Mp3Block block;
    bool isMixed;  // short blocks, but for the two lowest subbands
    uint32_t tables[3];
    uint32_t subblockGains[3];
    uint32_t regionBands[2];
    bool hasPreemphasis;
    uint32_t scaleShift;
    uint32_t quadTable;
};

struct Mp3Frame {
    Mp3Header header;
    uint32_t mainDataBegin;  // bytes before the frame's own
    uint32_t mainDataBytes;
    uint32_t reusedScales[2];  // by channel: a bit for each group of bands that the second granule takes over
    Mp3Granule granules[2][2];
};

// Reads up to the main data of the next frame that is `like` the given one. False: there is none nearby.
bool Mp3FindFrame(ByteCursor& rest, const Mp3Header* like, Mp3Frame& frame);
