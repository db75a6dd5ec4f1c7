#include "Engine/Sound/Mp3/Mp3Frame.h"

#include <algorithm>

namespace {

constexpr uint32_t kRates[] = {44100, 48000, 32000, 22050, 24000, 16000, 11025, 12000, 8000};
constexpr uint32_t kKilobitsOfMpeg1[] = {0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320};
constexpr uint32_t kKilobitsOfMpeg2[] = {0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160};
constexpr size_t kLongestSearch = 4096;
constexpr uint32_t kHeaderBytes = 4, kCrcBytes = 2, kLongestSideInfo = 32;

struct Lengths {  // in bytes
    uint32_t header, frame;
};

std::optional<Lengths> ReadHeader(const uint8_t* bytes, Mp3Header& header) {
    constexpr uint32_t kLayer3 = 1, kMpeg1 = 3, kMpeg2 = 2, kMpeg25 = 0, kJointStereo = 1, kMono = 3;
    constexpr uint32_t kIntensity = 1, kMidSide = 2;
    if (bytes[0] != 0xFF || bytes[1] < 0xE0) return {};  // a frame begins with 11 set bits
    const uint32_t version = bytes[1] >> 3 & 3, layer = bytes[1] >> 1 & 3;
    const bool hasCrc = !(bytes[1] & 1);
    const uint32_t bitrate = bytes[2] >> 4, rate = bytes[2] >> 2 & 3, padding = bytes[2] >> 1 & 1;
    const uint32_t mode = bytes[3] >> 6, joined = mode == kJointStereo ? bytes[3] >> 4 & 3 : 0;
    if (layer != kLayer3 || bitrate == 15 || rate == 3) return {};  // 15 and 3 are reserved
    if (version != kMpeg1 && version != kMpeg2 && version != kMpeg25) return {};

    const uint32_t firstRate = version == kMpeg1 ? 0 : version == kMpeg2 ? 3 : 6;
    header = {firstRate + rate, mode == kMono, (joined & kMidSide) != 0, (joined & kIntensity) != 0};
    const uint32_t kilobits = header.IsMpeg1() ? kKilobitsOfMpeg1[bitrate] : kKilobitsOfMpeg2[bitrate];
    const uint32_t bytesPerSecond = kilobits * 1000 / 8, samples = header.Granules() * kMp3Lines;
    return Lengths{.header = kHeaderBytes + (hasCrc ? kCrcBytes : 0),
                   .frame = bytesPerSecond * samples / header.Rate() + padding};
}

Mp3Granule ReadGranule(Mp3Bits& bits, bool isMpeg1) {
    Mp3Granule granule = {.bits = bits.Read(12),
                          .bigValues = std::min(bits.Read(9), kMp3Lines / 2),
                          .globalGain = bits.Read(8),
                          .scaleCompress = bits.Read(isMpeg1 ? 4 : 9)};
    const bool hasSpecialBlock = bits.Read(1);
    if (hasSpecialBlock) {
        granule.block = Mp3Block(bits.Read(2));
        granule.isMixed = bits.Read(1);
        for (uint32_t region = 0; region < 2; ++region) granule.tables[region] = bits.Read(5);
        for (uint32_t& gain : granule.subblockGains) gain = bits.Read(3);
        // The standard fixes the regions of these blocks.
        granule.regionBands[0] = granule.block == Mp3Block::kShort && !granule.isMixed ? 9 : 8;
        granule.regionBands[1] = kMp3Lines;  // all remaining bands
    } else {
        for (uint32_t& table : granule.tables) table = bits.Read(5);
        granule.regionBands[0] = bits.Read(4) + 1;
        granule.regionBands[1] = bits.Read(3) + 1;
    }
    granule.hasPreemphasis = isMpeg1 && bits.Read(1);
    granule.scaleShift = bits.Read(1);
    granule.quadTable = bits.Read(1);
    return granule;
}

uint32_t SideInfoBytes(const Mp3Header& header) {
    if (header.IsMpeg1()) return header.isMono ? 17 : 32;
    return header.isMono ? 9 : 17;
}
uint32_t PrivateBits(const Mp3Header& header) {
    if (header.IsMpeg1()) return header.isMono ? 5 : 3;
    return header.isMono ? 1 : 2;
}

void ReadSideInfo(ByteCursor bytes, Mp3Frame& frame) {
    uint8_t copy[kLongestSideInfo + kMp3OverreadBytes] = {};
    std::ranges::copy(bytes, copy);
    Mp3Bits bits = {copy};
    const Mp3Header& header = frame.header;
    frame.mainDataBegin = bits.Read(header.IsMpeg1() ? 9 : 8);
    bits.position += PrivateBits(header);
    for (uint32_t channel = 0; channel < header.Channels(); ++channel)
        frame.reusedScales[channel] = header.IsMpeg1() ? bits.Read(4) : 0;
    for (uint32_t granule = 0; granule < header.Granules(); ++granule)
        for (uint32_t channel = 0; channel < header.Channels(); ++channel)
            frame.granules[granule][channel] = ReadGranule(bits, header.IsMpeg1());
}

}  // namespace

uint32_t Mp3Header::Rate() const { return kRates[rateIndex]; }

bool Mp3FindFrame(ByteCursor& rest, const Mp3Header* like, Mp3Frame& frame) {
    Mp3Header& header = frame.header;
    for (size_t at = 0; at < kLongestSearch && at + kHeaderBytes <= rest.size(); ++at) {
        const std::optional<Lengths> lengths = ReadHeader(&rest[at], header);
        if (!lengths || (like && (header.rateIndex != like->rateIndex || header.isMono != like->isMono))) continue;
        const uint32_t sideBytes = SideInfoBytes(header);
        const uint32_t mainDataOffset = lengths->header + sideBytes;
        if (at + mainDataOffset > rest.size()) return false;
        ReadSideInfo(rest.subspan(at + lengths->header, sideBytes), frame);
        // Frames in the free format have a bitrate of 0 here, and count as empty.
        frame.mainDataBytes = std::max(lengths->frame, mainDataOffset) - mainDataOffset;
        rest = rest.subspan(at + mainDataOffset);
        return true;
    }
    return false;
}
