// Finds the two colours of a colour half. The first guess is on a line through the pixels' colours. Then single
// channels are changed by one step, as long as that helps. All distances are integers, so that the same pixels give the
// same block on every machine.

#include <algorithm>
#include <cmath>

#include "Engine/Image/Dxt.h"

namespace {

constexpr uint32_t kPixels = 16;

enum Component { kY, kCb, kCr, kComponents };
using Ycc = std::array<int32_t, kComponents>;  // luma and chroma, each below 2^24
constexpr int32_t kNoChroma = 8388480;         // the chroma of black

// The weights are those of BT.709, scaled to 24 bits.
constexpr Ycc RgbToYcc(uint32_t color) {
    auto red = int32_t(ImgRedOf(color));
    auto green = int32_t(ImgGreenOf(color));
    auto blue = int32_t(ImgBlueOf(color));
    return {13992 * red + 47053 * green + 4748 * blue, 32897 * blue - 7540 * red - 25356 * green + kNoChroma,
            32897 * red - 3015 * blue - 29881 * green + kNoChroma};
}

// Reverses RgbToYcc. The numbers next to y remove kNoChroma. The channels are computed with 32 fractional bits.
uint32_t YccToRgb(const std::array<int64_t, kComponents>& ycc) {
    auto [y, cb, cr] = ycc;
    auto channel = [](int64_t value) { return uint32_t(std::clamp<int64_t>(value >> 32, 0, 255)); };
    return ImgArgb(0, channel((y - 0xC98E60) * 65536 + cr * 103197),
                   channel((y + 0x53E840) * 65536 - cb * 12272 - cr * 30688),
                   channel((y - 0xED8650) * 65536 + cb * 121613));
}

// The opaque pixels of a block, without gaps. The remaining places repeat the first pixel, so that loops can always
// handle all sixteen.
struct Block {
    uint32_t count = 0;
    uint8_t places[kPixels];  // where the pixels are in the block
    DxtPixels pixels;
    int32_t ycc[kComponents][kPixels];

    Block(const DxtPixels& all, uint32_t threshold) {
        for (uint32_t i = 0; i < kPixels; ++i) {
            if (ImgAlphaOf(all[i]) < threshold) continue;
            places[count] = uint8_t(i);
            pixels[count++] = all[i];
        }
        std::fill(pixels.begin() + count, pixels.end(), pixels[0]);
        for (uint32_t i = 0; i < kPixels; ++i) {
            Ycc pixel = RgbToYcc(pixels[i]);
            for (int c = 0; c < kComponents; ++c) ycc[c][i] = pixel[c];
        }
    }
    bool IsOpaque() const { return count == kPixels; }
};

// The two colours of a half. If all pixels are opaque, the half has four colours, and the larger number is first. With
// transparent pixels it has three, and the smaller number is first.
struct Endpoints {
    uint16_t first, second;
    void Order(bool isOpaque) {
        bool isLargerFirst = first > second;
        if (isLargerFirst != isOpaque) std::swap(first, second);
    }
    uint64_t Half() const { return first | uint32_t(second) << 16; }
};

// Linear regression: gives the colour for a value of the main component. For each of the other two components, a line
// is fitted to the pixels.
class ColorLine {
public:
    ColorLine(const Block& block, Component mainAxis) : m_mainAxis(mainAxis) {
        // The sums are exact: each stays far below 2^63.
        const int32_t(&main)[kPixels] = block.ycc[mainAxis];
        int64_t sums[kComponents] = {};
        int64_t products[kComponents] = {};
        for (int c = 0; c < kComponents; ++c)
            for (uint32_t i = 0; i < kPixels; ++i) {
                int64_t value = i < block.count ? block.ycc[c][i] : 0;
                sums[c] += value;
                products[c] += value * main[i];
            }
        constexpr double kSteepest = 100;  // never reached: the main component varies most
        int64_t count = block.count;
        int64_t mainSum = sums[mainAxis];
        int64_t spread = count * products[mainAxis] - mainSum * mainSum;
        bool isFlat = spread < count;  // the main component hardly varies
        for (int c = 0; c < kComponents; ++c) {
            m_slopes[c] = isFlat ? 0 : double(count * products[c] - mainSum * sums[c]) / double(spread);
            if (std::abs(m_slopes[c]) > kSteepest) m_slopes[c] = 0;
            m_intercepts[c] = (double(sums[c]) - m_slopes[c] * double(mainSum)) / double(count);
        }
    }
    uint32_t At(int32_t position) const {
        std::array<int64_t, kComponents> ycc;
        for (int c = 0; c < kComponents; ++c)
            ycc[c] = int64_t(std::clamp(m_intercepts[c] + m_slopes[c] * position, 0.0, double(UINT32_MAX)));
        ycc[m_mainAxis] = position;
        return YccToRgb(ycc);
    }

private:
    Component m_mainAxis;
    double m_slopes[kComponents];
    double m_intercepts[kComponents];
};

Endpoints FirstEndpoints(const Block& block) {
    Component mainAxis = kY;
    int32_t widest = -1, start = 0, end = 0;
    for (int c = 0; c < kComponents; ++c) {
        int32_t low = INT32_MAX, high = 0;
        for (int32_t value : block.ycc[c]) {
            low = std::min(low, value);
            high = std::max(high, value);
        }
        int32_t range = (high - low) * (c == kY ? 2 : 1);  // luma counts twice, as in AssignIndices
        if (range <= widest) continue;
        widest = range;
        mainAxis = Component(c);
        start = low;
        end = high;
    }

    // Rounds the colours at both ends of the line outwards, so that the pixels' colours are between them.
    constexpr uint32_t kDown = 0, kUp = 254;
    auto narrow = [](uint32_t color, uint32_t rounding) {
        auto channel = [rounding](uint32_t value, uint32_t top) { return (value * top + rounding) / 255; };
        return uint16_t(channel(ImgRedOf(color), 31) << 11 | channel(ImgGreenOf(color), 63) << 5 |
                        channel(ImgBlueOf(color), 31));
    };
    ColorLine line(block, mainAxis);
    Endpoints ends = {narrow(line.At(start), kDown), narrow(line.At(end), kUp)};
    // The numbers must differ, because their order counts. Adding 1 to a full blue would change the green.
    if (ends.first == ends.second) {
        bool isFullBlue = (ends.second & 31) == 31;
        if (isFullBlue)
            --ends.first;
        else
            ++ends.second;
    }
    ends.Order(block.IsOpaque());
    return ends;
}

struct Fit {
    uint32_t error = 0xFFFFFFFF;
    Endpoints ends = {};
    int32_t indices[kPixels];
    int32_t residuals[3];  // sums over all pixels: blue, green and red minus those of the chosen colours
};

// Finds the nearest colour for each pixel, the first one on a tie. Returns the total error.
template <int kColors>
uint32_t AssignIndices(const Block& block, const Ycc (&colors)[4], int32_t (&indices)[kPixels]) {
    int32_t distances[kPixels];
    for (uint32_t i = 0; i < kPixels; ++i) {
        int32_t nearest = INT32_MAX;
        int32_t index = 0;
        for (int j = 0; j < kColors; ++j) {
            int32_t distance = 2 * std::abs(block.ycc[kY][i] - colors[j][kY]) +
                               std::abs(block.ycc[kCb][i] - colors[j][kCb]) +
                               std::abs(block.ycc[kCr][i] - colors[j][kCr]);
            index = distance < nearest ? j : index;
            nearest = distance < nearest ? distance : nearest;
        }
        indices[i] = index;
        distances[i] = nearest;
    }
    uint32_t error = 0;
    for (uint32_t i = 0; i < kPixels; ++i) error += uint32_t(i < block.count ? distances[i] : 0);
    return error;
}

// Tries a pair of colours. Returns true if it is the best so far.
bool Try(const Block& block, Endpoints ends, Fit& best) {
    std::array<uint32_t, 4> palette = ImgDxtColorPalette(ends.Half());
    Ycc colors[4];
    for (int i = 0; i < 4; ++i) colors[i] = RgbToYcc(palette[i]);

    int32_t indices[kPixels];
    uint32_t error =
        block.IsOpaque() ? AssignIndices<4>(block, colors, indices) : AssignIndices<3>(block, colors, indices);
    if (error >= best.error) return false;

    best.error = error;
    best.ends = ends;
    std::copy_n(indices, kPixels, best.indices);
    std::fill_n(best.residuals, 3, 0);
    for (uint32_t i = 0; i < block.count; ++i)
        for (int c = 0; c < 3; ++c)
            best.residuals[c] +=
                int32_t(block.pixels[i] >> (8 * c) & 0xFF) - int32_t(palette[indices[i]] >> (8 * c) & 0xFF);
    return true;
}

constexpr uint32_t kMoves = 6;  // two for each channel: one for each of the colours

// Changes one channel of one of the best colours by one step, towards the pixels. Beyond its highest or lowest value,
// the channel wraps around.
Endpoints Move(const Fit& best, uint32_t move, bool isOpaque) {
    struct Channel {
        uint32_t unit, mask;
    };
    constexpr Channel kChannels[] = {{1, 0x1F}, {0x20, 0x7E0}, {0x800, 0xF800}};
    uint32_t channel = move / 2;
    bool isSecond = move % 2;
    auto [unit, mask] = kChannels[channel];
    Endpoints ends = best.ends;
    uint16_t& color = isSecond ? ends.second : ends.first;
    uint32_t moved = best.residuals[channel] > 0 ? color + unit : color - unit;
    color = uint16_t((color & ~mask) | (moved & mask));
    ends.Order(isOpaque);
    return ends;
}

}  // namespace

IMG_FAST uint64_t ImgDxtEncodeColor(const DxtPixels& pixels, uint32_t threshold) {
    if (std::all_of(pixels.begin(), pixels.end(), [=](uint32_t pixel) { return ImgAlphaOf(pixel) < threshold; })) {
        // The smaller number is first, so the half has three colours, and index 3 is transparent.
        uint32_t color = std::max<uint32_t>(ImgPixelCodec<kImgRgb565>::Store(pixels[0]), 1);
        return (color - 1) | color << 16 | kDxtColorThrees << 32;
    }

    Block block(pixels, threshold);
    constexpr uint32_t kGoodErrorPerPixel = 1 << 19;  // as if all channels were wrong by 4
    uint32_t goodError = block.count * kGoodErrorPerPixel;
    Fit best;
    Try(block, FirstEndpoints(block), best);
    for (uint32_t move = 0; move < kMoves && best.error >= goodError;) {
        bool hasHelped = Try(block, Move(best, move, block.IsOpaque()), best);
        if (!hasHelped) ++move;  // a change that has helped may help again
    }

    uint32_t indices = 0xFFFFFFFF;  // transparent pixels keep index 3
    for (uint32_t i = 0; i < block.count; ++i) {
        uint32_t shift = 2 * block.places[i];
        indices = (indices & ~(3u << shift)) | uint32_t(best.indices[i]) << shift;
    }
    return best.ends.Half() | uint64_t(indices) << 32;
}

uint64_t ImgDxtEncodeSolidColor(uint32_t color, bool allowThreeColors) {
    // Each channel is between two values that its 5 or 6 bits can store, and `twelfths` says how far it is above the
    // lower one. This decides which of the two values `first` and `second` get, and which mixture of both is nearest.
    uint32_t first = 0, second = 0;
    // In how many channels the two values differ, and the sum of how far the colour is from `first` there, in twelfths.
    uint32_t count = 0, sum = 0;
    auto place = [&](uint32_t channel, uint32_t width, uint32_t shift) {
        uint32_t step = (channel - (channel >> width)) >> (8 - width);  // like ImgNarrow, but rounds down
        uint32_t low = ImgWiden(step, width);
        uint32_t twelfths = (channel - low) * 12 / (ImgWiden(step + 1, width) - low);
        bool firstIsUp = twelfths >= 6;
        bool secondIsUp = (twelfths >= 2 && twelfths < 6) || twelfths >= 10;
        first |= (firstIsUp ? step + 1 : step) << shift;
        second |= (secondIsUp ? step + 1 : step) << shift;
        if (firstIsUp == secondIsUp) return;
        sum += firstIsUp ? 12 - twelfths : twelfths;
        ++count;
    };
    place(ImgBlueOf(color), 5, 0);
    place(ImgGreenOf(color), 6, 5);
    place(ImgRedOf(color), 5, 11);
    uint32_t position = count ? (sum + count / 2) / count : 0;  // from 0, at `first`, to 12, at `second`

    // With three colours, index 2 is the middle between the two. 5 counts as the middle, but 7 doesn't: texture files
    // depend on the exact result.
    if (allowThreeColors && (count == 0 || position == 5 || position == 6))
        return std::min(first, second) | std::max(first, second) << 16 | (2 * kDxtColorOnes) << 32;

    if (count == 0) {  // only two different numbers make a half with four colours
        if (second == 0xFFFF) {
            --first;
            position = 12;
        } else {
            ++second;
        }
    }
    if (first < second) {
        std::swap(first, second);
        position = 12 - position;
    }
    uint64_t index = position <= 1 ? 0 : position <= 5 ? 2 : position <= 9 ? 3 : 1;
    return first | second << 16 | (index * kDxtColorOnes) << 32;
}
