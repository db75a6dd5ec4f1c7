#include "Engine/Sound/Mp3/Mp3Synthesis.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/Sound/Mp3/Mp3Spectrum.h"

namespace {

using Four = float __attribute__((vector_size(16)));
using FourInts = int32_t __attribute__((vector_size(16)));
using Grid = Mp3Synthesis::Grid;
constexpr uint32_t kTaps = Mp3Synthesis::kTaps;
constexpr uint32_t kShortSlots = kMp3Slots / 3;
constexpr double kPi = std::numbers::pi;

Four Load(const float* from) {
    Four four;
    std::memcpy(&four, from, sizeof four);
    return four;
}
void Store(float* to, Four four) { std::memcpy(to, &four, sizeof four); }
Four Splat(double value) { return Four{} + float(value); }

// The first half of the standard's low-pass filter, times 65536.
constexpr int32_t kLowPass[257] = {
    0,     -1,    -1,    -1,    -1,    -1,    -1,    -2,    -2,    -2,    -2,    -3,    -3,    -4,    -4,    -5,
    -5,    -6,    -7,    -7,    -8,    -9,    -10,   -11,   -13,   -14,   -16,   -17,   -19,   -21,   -24,   -26,
    -29,   -31,   -35,   -38,   -41,   -45,   -49,   -53,   -58,   -63,   -68,   -73,   -79,   -85,   -91,   -97,
    -104,  -111,  -117,  -125,  -132,  -139,  -147,  -154,  -161,  -169,  -176,  -183,  -190,  -196,  -202,  -208,
    -213,  -218,  -222,  -225,  -227,  -228,  -228,  -227,  -224,  -221,  -215,  -208,  -200,  -189,  -177,  -163,
    -146,  -127,  -106,  -83,   -57,   -29,   2,     36,    72,    111,   153,   197,   244,   294,   347,   401,
    459,   519,   581,   645,   711,   779,   848,   919,   991,   1064,  1137,  1210,  1283,  1356,  1428,  1498,
    1567,  1634,  1698,  1759,  1817,  1870,  1919,  1962,  2001,  2032,  2057,  2075,  2085,  2087,  2080,  2063,
    2037,  2000,  1952,  1893,  1822,  1739,  1644,  1535,  1414,  1280,  1131,  970,   794,   605,   402,   185,
    -45,   -288,  -545,  -814,  -1095, -1388, -1692, -2006, -2330, -2663, -3004, -3351, -3705, -4063, -4425, -4788,
    -5153, -5517, -5879, -6237, -6589, -6935, -7271, -7597, -7910, -8209, -8491, -8755, -8998, -9219, -9416, -9585,
    -9727, -9838, -9916, -9959, -9966, -9935, -9863, -9750, -9592, -9389, -9139, -8840, -8492, -8092, -7640, -7134,
    -6574, -5959, -5288, -4561, -3776, -2935, -2037, -1082, -70,   998,   2122,  3300,  4533,  5818,  7154,  8540,
    9975,  11455, 12980, 14548, 16155, 17799, 19478, 21189, 22929, 24694, 26482, 28289, 30112, 31947, 33791, 35640,
    37489, 39336, 41176, 43006, 44821, 46617, 48390, 50137, 51853, 53534, 55178, 56778, 58333, 59838, 61289, 62684,
    64019, 65290, 66494, 67629, 68692, 69679, 70590, 71420, 72169, 72835, 73415, 73908, 74313, 74630, 74856, 74992,
    75038};
constexpr double kAliasCoefficients[] = {-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037};
constexpr uint32_t kButterflies = std::size(kAliasCoefficients);

// The window of a long block, which has 36 samples. A start block rises like a normal one, and falls like the short
// blocks that follow. A stop block is its mirror image.
double LongWindow(Mp3Block block, uint32_t i) {
    if (block == Mp3Block::kStop) return LongWindow(Mp3Block::kStart, 35 - i);
    if (block != Mp3Block::kStart || i < 18) return std::sin((i + 0.5) * kPi / 36);
    return i < 24 ? 1 : i < 30 ? std::sin((i - 18 + 0.5) * kPi / 12) : 0;
}

// The inverse MDCT of kCount lines: a DCT-IV, unfolded to twice as many samples.
template <uint32_t kCount>
struct Imdct {
    Imdct() {
        for (uint32_t i = 0; i < kCount; ++i)
            for (uint32_t k = 0; k < kCount; ++k) cosines[k][i] = Splat(std::cos(kPi / kCount * (i + 0.5) * (k + 0.5)));
    }
    void Run(const float* lines, size_t stride, const Four* window, Four* out) const {
        constexpr uint32_t kHalf = kCount / 2;
        for (uint32_t first : {0u, kHalf}) {  // half of the sums at a time, so that they fit into the registers
            Four sums[kHalf] = {};
            for (uint32_t k = 0; k < kCount; ++k) {
                const Four line = Load(lines + k * stride);
                for (uint32_t i = 0; i < kHalf; ++i) sums[i] += line * cosines[k][first + i];
            }
            // The first half of the sums becomes the third and fourth quarter of the samples, and the second half
            // becomes the second and first. The two middle quarters are mirrored.
            for (uint32_t i = 0; i < kHalf; ++i) {
                const uint32_t mirrored = 3 * kHalf - 1 - first - i, inFourth = 3 * kHalf + i;
                out[mirrored] = -sums[i] * window[mirrored];
                if (first == 0)
                    out[inFourth] = -sums[i] * window[inFourth];
                else
                    out[i] = sums[i] * window[i];
            }
        }
    }
    Four cosines[kCount][kCount];
};

// Each sample of a slot is a weighted sum over 16 slots. The even ones contribute one result of their cosine transform
// (EvenSource), and the odd ones another (OddSource). Samples j and 32 - j use the same two results.
constexpr uint32_t EvenSource(uint32_t j) { return std::min(16 + j, 31u); }  // sample 16 needs none: its weight is 0
constexpr uint32_t OddSource(uint32_t j) { return 16 - j; }

struct Tables {
    Tables() {
        for (uint32_t i = 0; i < kButterflies; ++i) {
            aliasKept[i] = float(1 / std::hypot(1, kAliasCoefficients[i]));
            aliasCrossed[i] = float(kAliasCoefficients[i] / std::hypot(1, kAliasCoefficients[i]));
        }
        for (uint32_t block = 0; block < 4; ++block)
            for (uint32_t i = 0; i < 2 * kMp3Slots; ++i) longWindows[block][i] = Splat(LongWindow(Mp3Block(block), i));
        for (uint32_t i = 0; i < 2 * kShortSlots; ++i) shortWindow[i] = Splat(std::sin((i + 0.5) * kPi / 12));
        for (uint32_t half = 1; half < kMp3Subbands; half *= 2)
            for (uint32_t i = 0; i < half; ++i) secants[half + i] = Splat(0.5 / std::cos((i + 0.5) * kPi / (2 * half)));
        for (uint32_t j = 0; j < kMp3Subbands; ++j)
            for (uint32_t tap = 0; tap < kTaps; ++tap) {
                const uint32_t i = kMp3Subbands * tap + j;
                // The filter bank negates every second group of 64 values of the low-pass filter.
                const int32_t filterSign = i / 64 % 2 ? -1 : 1;
                // OddSource's result counts negatively, and so does EvenSource's for samples above 16.
                const int32_t evenSign = j < 16 ? 1 : j == 16 ? 0 : -1;
                const int32_t sourceSign = tap % 2 ? -1 : evenSign;
                const double sign = filterSign * sourceSign;
                taps[j][tap] = Splat(sign * kLowPass[std::min(i, 512 - i)] / 2);  // halved, so that full scale is 32768
            }
    }

    float aliasKept[kButterflies], aliasCrossed[kButterflies];
    Imdct<kMp3Slots> longImdct;
    Imdct<kShortSlots> shortImdct;
    Four longWindows[4][2 * kMp3Slots], shortWindow[2 * kShortSlots];
    Four secants[kMp3Subbands];  // for Dct: those of the stage with n differences begin at index n
    Four taps[kMp3Subbands][kTaps];
};

const Tables& GetTables() {
    static const Tables s_tables;
    return s_tables;
}

// Undoes the aliasing between neighbouring subbands, at the lowest `borders` boundaries.
void ReduceAliases(Grid& grid, uint32_t borders, const Tables& tables) {
    for (uint32_t i = 0; i < kButterflies; ++i) {
        // Border b is between the highest lines of subband b and the lowest lines of subband b + 1.
        float *below = grid[kMp3Slots - 1 - i], *above = grid[i] + 1;
        const float kept = tables.aliasKept[i], crossed = tables.aliasCrossed[i];
        for (uint32_t border = 0; border < borders; ++border) {
            const float low = below[border], high = above[border];
            below[border] = low * kept - high * crossed;
            above[border] = high * kept + low * crossed;
        }
    }
}

using Block = Four[2 * kMp3Slots];

void Transform(const float* lines, Mp3Block block, const Tables& tables, Block& out) {
    if (block != Mp3Block::kShort)
        return tables.longImdct.Run(lines, kMp3Subbands, tables.longWindows[size_t(block)], out);
    // The three short windows overlap in the middle of the block, and its ends stay 0.
    std::ranges::fill(out, Four{});
    for (uint32_t window = 0; window < 3; ++window) {
        Four samples[2 * kShortSlots];
        tables.shortImdct.Run(lines + window * kMp3Subbands, 3 * kMp3Subbands, tables.shortWindow, samples);
        for (uint32_t i = 0; i < 2 * kShortSlots; ++i) out[kShortSlots * (window + 1) + i] += samples[i];
    }
}

// Turns one channel's lines into samples of its subbands. `put` receives a slot, a subband, and the slot's samples in
// that subband and the next three.
template <class Put>
void ToSubbands(const Mp3Spectrum& spectrum, Grid& overlap, const Tables& tables, Put put) {
    const Mp3Granule& granule = spectrum.granule;
    const bool isShort = granule.block == Mp3Block::kShort;
    Grid grid = {};
    for (uint32_t line = 0; line < spectrum.usedLines; ++line)
        reinterpret_cast<float*>(grid)[spectrum.bands->places[line]] = spectrum.lines[line];
    // How many subbands can have lines, including one that only gets aliases.
    const uint32_t reached = isShort ? kMp3Subbands : std::min(spectrum.usedLines / kMp3Slots + 2, kMp3Subbands);
    if (!isShort)
        ReduceAliases(grid, reached - 1, tables);
    else if (granule.isMixed)
        ReduceAliases(grid, 1, tables);  // between the two subbands with long blocks

    for (uint32_t subband = 0; subband < kMp3Subbands; subband += 4) {
        Block samples;
        if (subband < reached)
            Transform(&grid[0][subband], granule.block, tables, samples);
        else
            std::ranges::fill(samples, Four{});
        if (granule.isMixed && subband == 0) {  // the first two have long blocks
            Block lowest;
            Transform(grid[0], Mp3Block::kNormal, tables, lowest);
            for (uint32_t i = 0; i < 2 * kMp3Slots; ++i)
                samples[i] = Four{lowest[i][0], lowest[i][1], samples[i][2], samples[i][3]};
        }
        for (uint32_t slot = 0; slot < kMp3Slots; ++slot) {
            const Four sum = samples[slot] + Load(&overlap[slot][subband]);
            Store(&overlap[slot][subband], samples[kMp3Slots + slot]);
            // The filter bank reverses the frequencies of odd subbands. Negating every second sample makes up for that.
            put(slot, subband, slot % 2 ? sum * Four{1, -1, 1, -1} : sum);
        }
    }
}

// The DCT-II, which splits the values into halves recursively.
template <uint32_t kCount>
[[gnu::always_inline]] inline void Dct(Four* values, const Four* secants) {
    if constexpr (kCount > 1) {
        constexpr uint32_t kHalf = kCount / 2;
        Four sums[kHalf], differences[kHalf];
        for (uint32_t i = 0; i < kHalf; ++i) {
            sums[i] = values[i] + values[kCount - 1 - i];
            differences[i] = (values[i] - values[kCount - 1 - i]) * secants[kHalf + i];
        }
        Dct<kHalf>(sums, secants);
        Dct<kHalf>(differences, secants);
        for (uint32_t i = 0; i < kHalf; ++i) {
            values[2 * i] = sums[i];
            values[2 * i + 1] = i + 1 < kHalf ? differences[i] + differences[i + 1] : differences[i];
        }
    }
}

// Rounds to 16-bit integers, in the low half of each result.
FourInts Quantise(Four samples) {
    constexpr float kWholeOnly = 0x1.8p23f;  // adding this rounds to an integer
    samples = samples > -32768.f ? samples : Splat(-32768);
    samples = samples < 32767.f ? samples : Splat(32767);
    return FourInts(samples + kWholeOnly);  // takes the bits as they are
}

}  // namespace

void Mp3SynthesisInit() { GetTables(); }

template <uint32_t kChannels>
void Mp3Synthesis::Polyphase(uint8_t* out) {
    constexpr uint32_t kPast = kTaps * kChannels, kNew = kMp3Slots * kChannels;
    const Tables& tables = GetTables();
    for (uint32_t at = kPast; at < kPast + kNew; at += 4) {
        Four values[kMp3Subbands];
        for (uint32_t i = 0; i < kMp3Subbands; ++i) values[i] = Load(&m_rows[i][at]);
        Dct<kMp3Subbands>(values, tables.secants);
        for (uint32_t i = 0; i < kMp3Subbands; ++i) Store(&m_rows[i][at], values[i]);
    }
    auto write = [out](uint32_t at, uint32_t j, Four samples) {
        const FourInts whole = Quantise(samples);
        // The 18 slots of a single channel end within a vector.
        for (uint32_t lane = 0; lane < 4 && at + lane < kNew; ++lane) {
            const auto sample = int16_t(whole[lane]);
            const uint32_t slot = (at + lane) / kChannels, channel = (at + lane) % kChannels;
            const uint32_t index = (slot * kMp3Subbands + j) * kChannels + channel;
            std::memcpy(out + index * sizeof sample, &sample, sizeof sample);
        }
    };
    for (uint32_t j = 0; j <= kMp3Subbands / 2; ++j) {
        const uint32_t mirrored = (kMp3Subbands - j) % kMp3Subbands;  // samples 0 and 16 mirror themselves
        const Four *taps = tables.taps[j], *mirroredTaps = tables.taps[mirrored];
        const float* sources[] = {m_rows[EvenSource(j)] + kPast, m_rows[OddSource(j)] + kPast};
        for (uint32_t at = 0; at < kNew; at += 4) {
            Four sums[2] = {}, mirroredSums[2] = {};
            for (uint32_t tap = 0; tap < kTaps; ++tap) {
                const Four value = Load(sources[tap % 2] + at - tap * kChannels);
                sums[tap % 2] += value * taps[tap];
                mirroredSums[tap % 2] += value * mirroredTaps[tap];
            }
            write(at, j, sums[0] + sums[1]);
            write(at, mirrored, mirroredSums[0] + mirroredSums[1]);
        }
    }
    for (Row& row : m_rows) std::copy_n(row + kNew, kPast, row);  // for the next granule
}

void Mp3Synthesis::Run(std::span<const Mp3Spectrum> spectra, uint8_t* out) {
    const size_t channels = spectra.size();
    for (size_t channel = 0; channel < channels; ++channel)
        ToSubbands(spectra[channel], m_overlaps[channel], GetTables(), [&](uint32_t slot, uint32_t subband, Four four) {
            for (uint32_t i = 0; i < 4; ++i) m_rows[subband + i][(kTaps + slot) * channels + channel] = four[i];
        });
    if (channels == 1)
        Polyphase<1>(out);
    else
        Polyphase<2>(out);
}
