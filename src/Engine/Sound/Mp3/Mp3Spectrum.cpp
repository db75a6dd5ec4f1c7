#include "Engine/Sound/Mp3/Mp3Spectrum.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "Engine/Sound/Mp3/Mp3Huffman.h"

namespace {

constexpr uint32_t kLongBands = 22, kShortBands = 13, kShortWindows = 3;

struct BandStarts {
    uint16_t ofLong[kLongBands + 1];
    uint16_t ofShort[kShortBands + 1];  // counts the lines of one window
};
constexpr BandStarts kStartsOf11To16Khz = {
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192}};
// Indexed by Mp3Header::rateIndex.
constexpr BandStarts kStarts[] = {
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 52, 62, 74, 90, 110, 134, 162, 196, 238, 288, 342, 418, 576},
     {0, 4, 8, 12, 16, 22, 30, 40, 52, 66, 84, 106, 136, 192}},
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 42, 50, 60, 72, 88, 106, 128, 156, 190, 230, 276, 330, 384, 576},
     {0, 4, 8, 12, 16, 22, 28, 38, 50, 64, 80, 100, 126, 192}},
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 54, 66, 82, 102, 126, 156, 194, 240, 296, 364, 448, 550, 576},
     {0, 4, 8, 12, 16, 22, 30, 42, 58, 78, 104, 138, 180, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
     {0, 4, 8, 12, 18, 24, 32, 42, 56, 74, 100, 132, 174, 192}},
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 114, 136, 162, 194, 232, 278, 332, 394, 464, 540, 576},
     {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 136, 180, 192}},
    kStartsOf11To16Khz,
    kStartsOf11To16Khz,
    kStartsOf11To16Khz,
    {{0, 12, 24, 36, 48, 60, 72, 88, 108, 132, 160, 192, 232, 280, 336, 400, 476, 566, 568, 570, 572, 574, 576},
     {0, 8, 16, 24, 36, 52, 72, 96, 124, 160, 162, 164, 166, 192}},
};
constexpr uint8_t kPreemphasis[kLongBands] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 3, 3, 3, 2, 0};

enum Layout { kLong, kShort, kMixed, kLayouts };
Layout LayoutOf(const Mp3Granule& granule) {
    return granule.block != Mp3Block::kShort ? kLong : granule.isMixed ? kMixed : kShort;
}

Mp3Bands MakeBands(const BandStarts& starts, Layout layout) {
    // The first short band. In the mixed layout, long bands replace the three lowest ones.
    const uint32_t firstShort = layout == kLong ? kShortBands : layout == kMixed ? 3 : 0;
    const uint32_t longEnd = kShortWindows * starts.ofShort[firstShort];
    auto placeOf = [](uint32_t line) { return uint16_t(line % kMp3Slots * kMp3Subbands + line / kMp3Slots); };
    Mp3Bands bands = {};
    uint16_t at = 0;
    while (at < longEnd) {
        const uint16_t bandEnd = starts.ofLong[bands.count + 1];
        bands.starts[bands.count++] = at;
        for (; at < bandEnd; ++at) bands.places[at] = placeOf(at);
    }
    bands.longCount = bands.count;
    for (uint32_t band = firstShort; band < kShortBands; ++band)
        for (uint32_t window = 0; window < kShortWindows; ++window) {
            bands.starts[bands.count++] = at;
            for (uint32_t line = starts.ofShort[band]; line < starts.ofShort[band + 1]; ++line)
                bands.places[at++] = placeOf(kShortWindows * line + window);
        }
    bands.starts[bands.count] = at;
    return bands;
}

constexpr int32_t kLargestQuantised = 15 + 8191;  // a code for 15, with 13 extra bits
constexpr int32_t kUnitGain = 210;                // the global gain for a factor of 1; 4 more steps double the factor
constexpr int32_t kLowestGain = -200;             // inaudible below this

struct Tables {
    Tables() {
        for (size_t rate = 0; rate < std::size(kStarts); ++rate)
            for (Layout layout : {kLong, kShort, kMixed}) bands[rate][layout] = MakeBands(kStarts[rate], layout);
        for (int32_t i = -kLargestQuantised; i <= kLargestQuantised; ++i)
            powers[i + kLargestQuantised] = float(i * std::cbrt(std::abs(i)));
        for (int32_t i = 0; i < std::ssize(gains); ++i)
            gains[i] = float(std::exp2((i + kLowestGain - kUnitGain) / 4.0));
    }
    float Gain(int32_t steps) const { return gains[std::max(steps, kLowestGain) - kLowestGain]; }

    Mp3Bands bands[std::size(kStarts)][kLayouts];
    float powers[2 * kLargestQuantised + 1];  // each integer to the power of 4/3, with its sign
    float gains[256 - kLowestGain];           // for kLowestGain to 255 steps
};

const Tables& GetTables() {
    static const Tables s_tables;
    return s_tables;
}

// Scale factors come in four groups of bands, each with its own number of bits.
struct ScaleGroups {
    std::array<uint32_t, 4> bits;
    std::array<uint8_t, 4> bands;
};

ScaleGroups GroupsOfMpeg1(const Mp3Granule& granule) {
    constexpr uint8_t kLowBits[] = {0, 0, 0, 0, 3, 1, 1, 1, 2, 2, 2, 3, 3, 3, 4, 4};
    constexpr uint8_t kHighBits[] = {0, 1, 2, 3, 0, 1, 2, 3, 1, 2, 3, 1, 2, 3, 2, 3};
    constexpr std::array<uint8_t, 4> kBands[kLayouts] = {{6, 5, 5, 5}, {9, 9, 9, 9}, {8, 9, 9, 9}};
    const uint32_t low = kLowBits[granule.scaleCompress], high = kHighBits[granule.scaleCompress];
    return {{low, low, high, high}, kBands[LayoutOf(granule)]};
}

// Returns the groups of scale factors in an MPEG-2 granule. Also sets its hasPreemphasis, which MPEG-2 encodes in the
// same number.
ScaleGroups GroupsOfMpeg2(Mp3Granule& granule, bool holdsPositions) {
    constexpr std::array<uint8_t, 4> kBands[][kLayouts] = {
        {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}},       {{6, 5, 7, 3}, {9, 9, 12, 6}, {6, 9, 12, 6}},
        {{11, 10, 0, 0}, {18, 18, 0, 0}, {15, 18, 0, 0}}, {{7, 7, 7, 0}, {12, 12, 12, 0}, {6, 15, 12, 0}},
        {{6, 6, 6, 3}, {12, 9, 9, 6}, {6, 12, 9, 6}},     {{8, 8, 5, 0}, {15, 12, 9, 0}, {6, 18, 9, 0}}};
    // The digits of `number` are the four bit counts. The radix of each digit depends on the range of `number`. The
    // last three ranges are for the positions of intensity stereo.
    struct Range {
        uint32_t first, radixes[4];
    };
    constexpr Range kRanges[] = {{0, {5, 5, 4, 4}}, {400, {5, 5, 4, 1}}, {500, {4, 3, 1, 1}},
                                 {0, {5, 6, 6, 1}}, {180, {4, 4, 4, 1}}, {244, {4, 3, 1, 1}}};
    constexpr uint32_t kLastForScales = 2, kLastForPositions = 5;
    uint32_t number = granule.scaleCompress, range = kLastForScales;
    if (holdsPositions) {
        number /= 2;  // the lowest bit is for SharesOfPosition
        range = kLastForPositions;
    }
    while (number < kRanges[range].first) --range;
    granule.hasPreemphasis = range == kLastForScales;
    number -= kRanges[range].first;
    ScaleGroups groups = {.bands = kBands[range][LayoutOf(granule)]};
    for (int group = 3; group >= 0; --group) {
        groups.bits[group] = number % kRanges[range].radixes[group];
        number /= kRanges[range].radixes[group];
    }
    return groups;
}

void ReadScales(Mp3Spectrum& spectrum, const ScaleGroups& groups, uint32_t reused, bool isMpeg1, Mp3Bits& bits) {
    uint32_t band = 0;
    for (uint32_t group = 0; group < 4; ++group)
        for (uint32_t i = 0; i < groups.bands[group]; ++i, ++band) {
            const bool isReused = reused & (8 >> group);  // `scales` still holds it from the first granule
            if (!isReused) spectrum.scales[band] = uint8_t(bits.Read(groups.bits[group]));
            // MPEG-1 has positions from 0 to 6. In MPEG-2, all values but the largest are positions.
            spectrum.stereoPositionLimits[band] = uint8_t(isMpeg1 ? 7 : (1 << groups.bits[group]) - 1);
        }
    std::fill(spectrum.scales + band, std::end(spectrum.scales), 0);  // the highest band has no scale factor
}

uint32_t WindowOf(const Mp3Bands& bands, uint32_t band) { return (band - bands.longCount) % kShortWindows; }

void Requantise(Mp3Spectrum& spectrum, const int16_t* quantised, const Tables& tables) {
    const Mp3Granule& granule = spectrum.granule;
    const Mp3Bands& bands = *spectrum.bands;
    const float* powers = tables.powers + kLargestQuantised;  // the middle, so that the index may be negative
    for (uint32_t band = 0; bands.starts[band] < spectrum.usedLines; ++band) {
        const bool isLong = band < bands.longCount;
        const uint32_t scale = spectrum.scales[band] + (isLong && granule.hasPreemphasis ? kPreemphasis[band] : 0);
        const uint32_t windowSteps = isLong ? 0 : 8 * granule.subblockGains[WindowOf(bands, band)];
        const uint32_t scaleSteps = 2 * scale << granule.scaleShift;
        const float gain = tables.Gain(int32_t(granule.globalGain) - int32_t(windowSteps + scaleSteps));
        const uint32_t end = std::min<uint32_t>(bands.starts[band + 1], spectrum.usedLines);
        for (uint32_t line = bands.starts[band]; line < end; ++line)
            spectrum.lines[line] = gain * powers[quantised[line]];
    }
    std::fill(spectrum.lines + spectrum.usedLines, std::end(spectrum.lines), 0.f);
}

void JoinMidSide(Mp3Spectrum& left, Mp3Spectrum& right, uint32_t from, uint32_t to) {
    for (uint32_t line = from; line < to; ++line) {
        const float mid = left.lines[line], side = right.lines[line];
        left.lines[line] = (mid + side) * (std::numbers::sqrt2_v<float> / 2);
        right.lines[line] = (mid - side) * (std::numbers::sqrt2_v<float> / 2);
    }
}

// How much of an intensity stereo signal the left and the right channel get.
std::array<float, 2> SharesOfPosition(uint32_t position, bool isMpeg1, const Mp3Granule& right) {
    if (isMpeg1) {
        const double angle = position * std::numbers::pi / 12, sum = std::sin(angle) + std::cos(angle);
        return {float(std::sin(angle) / sum), float(std::cos(angle) / sum)};
    }
    // Odd positions weaken the left channel, and even ones the right: the higher the position, the more.
    const uint32_t steps = (position + 1) / 2, quartersPerStep = right.scaleCompress % 2 ? 2 : 1;
    const float weaker = std::exp2(-float(steps * quartersPerStep) / 4);
    return position % 2 ? std::array{weaker, 1.f} : std::array{1.f, weaker};
}

// Decodes intensity stereo. In each window, the bands above the right channel's last line that isn't 0 have only one
// signal, which is in the left channel. There, the right channel's scale factors are the position of that signal.
void JoinIntensity(const Mp3Header& header, Mp3Spectrum& left, Mp3Spectrum& right) {
    const Mp3Bands& bands = *right.bands;
    const uint32_t stride = bands.longCount == bands.count ? 1 : kShortWindows;  // to the next band of the same window
    bool hasLinesAbove[kShortWindows] = {};
    for (uint32_t band = bands.count; band-- > 0;) {
        const uint32_t from = bands.starts[band], to = bands.starts[band + 1];
        const bool isLong = band < bands.longCount;
        const uint32_t window = isLong ? 0 : WindowOf(bands, band);
        bool& hasLines = hasLinesAbove[window];
        // In mixed blocks, the bands of all windows are above the long ones.
        if (isLong) hasLines = hasLinesAbove[0] || hasLinesAbove[1] || hasLinesAbove[2];
        hasLines |= std::any_of(right.lines + from, right.lines + to, [](float line) { return line != 0; });

        // The highest band has no scale factor, so it uses that of the band below.
        const uint32_t source = band + stride < bands.count ? band : band - stride;
        const uint32_t position = right.scales[source];
        if (hasLines || position >= right.stereoPositionLimits[source]) {
            if (header.isMidSide) JoinMidSide(left, right, from, to);
            continue;
        }
        const auto [leftShare, rightShare] = SharesOfPosition(position, header.IsMpeg1(), right.granule);
        for (uint32_t line = from; line < to; ++line) {
            right.lines[line] = left.lines[line] * rightShare;
            left.lines[line] *= leftShare;
        }
    }
}

}  // namespace

void Mp3SpectrumInit() { GetTables(); }

void Mp3Spectrum::Read(const Mp3Frame& frame, uint32_t granuleIndex, uint32_t channel, Mp3Bits& bits, uint32_t limit) {
    const Tables& tables = GetTables();
    const Mp3Header& header = frame.header;
    granule = frame.granules[granuleIndex][channel];
    bands = &tables.bands[header.rateIndex][LayoutOf(granule)];
    usedLines = 0;
    int16_t quantised[kMp3Lines];
    const uint32_t end = bits.position + granule.bits;
    if (end <= limit) {
        const ScaleGroups groups =
            header.IsMpeg1() ? GroupsOfMpeg1(granule) : GroupsOfMpeg2(granule, header.isIntensity && channel == 1);
        const uint32_t reused = granuleIndex == 1 && LayoutOf(granule) == kLong ? frame.reusedScales[channel] : 0;
        ReadScales(*this, groups, reused, header.IsMpeg1(), bits);

        const uint32_t bigEnd = 2 * granule.bigValues;
        auto endOf = [&](uint32_t count) {
            return std::min<uint32_t>(bands->starts[std::min(count, bands->count)], bigEnd);
        };
        const uint32_t regionEnds[] = {endOf(granule.regionBands[0]),
                                       endOf(granule.regionBands[0] + granule.regionBands[1]), bigEnd};
        const bool scalesFit = bits.position <= end;
        if (scalesFit) usedLines = Mp3HuffmanRead(bits, end, granule, regionEnds, quantised);
    }
    bits.position = end;
    Requantise(*this, quantised, tables);
}

void Mp3JoinStereo(const Mp3Header& header, Mp3Spectrum& left, Mp3Spectrum& right) {
    if (!header.isIntensity && !header.isMidSide) return;
    left.usedLines = right.usedLines = std::max(left.usedLines, right.usedLines);
    if (header.isIntensity)
        JoinIntensity(header, left, right);
    else
        JoinMidSide(left, right, 0, left.usedLines);
}
