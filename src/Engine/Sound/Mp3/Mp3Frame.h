// The part of a frame before its main data: the header and the side information. The terms are those of ISO/IEC
// 11172-3.
#pragma once

#include "Base/rtl/ByteCursor.h"

constexpr uint32_t kMp3Subbands = 32;
constexpr uint32_t kMp3Slots = 18;  // in a granule; a slot is one sample of every subband
// How many frequency lines one channel has in a granule. They become the same number of samples.
constexpr uint32_t kMp3Lines = kMp3Subbands * kMp3Slots;

// Reads bits, the highest first, without checking for the end. A damaged granule may read past its data before this is
// noticed, so the data must be followed by kMp3OverreadBytes more bytes.
constexpr uint32_t kMp3OverreadBytes = 64;
struct Mp3Bits {
    uint64_t Peek() const {  // the next 57 bits or more, from the top of the word
        uint64_t word;
        std::memcpy(&word, bytes + position / 8, sizeof word);
        return __builtin_bswap64(word) << position % 8;
    }
    uint32_t Read(uint32_t count) {
        const auto value = uint32_t(Peek() >> 32 >> (32 - count));  // two shifts, because `count` may be 0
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

    uint32_t rateIndex;  // 0 to 2: MPEG-1, 3 to 5: MPEG-2, 6 to 8: MPEG-2.5
    bool isMono, isMidSide, isIntensity;
};

enum class Mp3Block : uint8_t { kNormal, kStart, kShort, kStop };

// The side information of one channel in one granule.
struct Mp3Granule {
    uint32_t bits;           // length of the scale factors and codes together
    uint32_t bigValues;      // how many pairs of lines are coded before the quadruples (Mp3Huffman.h)
    uint32_t globalGain;     // 4 steps double the amplitude
    uint32_t scaleCompress;  // encodes how many bits the scale factors have
    Mp3Block block;
    bool isMixed;               // the two lowest subbands have long blocks, and the others short ones
    uint32_t tables[3];         // the Huffman table of each region of pairs
    uint32_t subblockGains[3];  // for each window of short blocks; 1 is 8 steps of globalGain
    uint32_t regionBands[2];    // how many bands the first two regions have
    bool hasPreemphasis;        // raises the scale factors of the high bands
    uint32_t scaleShift;        // 1: doubles the effect of the scale factors
    uint32_t quadTable;
};

struct Mp3Frame {
    Mp3Header header;
    uint32_t mainDataBegin;  // how many bytes of the main data are in earlier frames
    uint32_t mainDataBytes;  // how many bytes of main data this frame carries, for itself and for later frames
    // For each channel, a bit for each group of bands whose scale factors the second granule reuses. The first group
    // has the highest bit.
    uint32_t reusedScales[2];
    Mp3Granule granules[2][2];  // by granule, then by channel
};

// Finds the next frame, and reads up to its main data. The frame must have the rate and channels of `like`, unless that
// is null. Returns false if there is none within the next 4,096 bytes.
bool Mp3FindFrame(ByteCursor& rest, const Mp3Header* like, Mp3Frame& frame);
