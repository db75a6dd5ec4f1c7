// Bicubic resampling. Textures repeat, so the taps wrap around the edges. Halving, by far the most common case, has
// constant weights, and is computed in integers.

#include <algorithm>
#include <bit>
#include <vector>

#include "Base/rtl/RtlMath.h"
#include "Engine/Image/Blitter.h"
#include "Engine/Image/Color.h"

namespace {

constexpr int kTaps = 4;

// The source pixels that one pixel is made from, in one direction.
struct Taps {
    uint32_t places[kTaps];
    float weights[kTaps];
};

std::vector<Taps> MakeTaps(uint32_t toSide, uint32_t fromSide, float s) {
    std::vector<Taps> taps(toSide);
    float perPixel = 1.0f / float(toSide);
    for (uint32_t i = 0; i < toSide; ++i) {
        float position = (float(i) + 0.5f) * float(fromSide) * perPixel - 0.5f;
        int32_t first = MathFloorInt(position);
        float t = position - float(first);
        auto side = int32_t(fromSide);
        for (int32_t tap = 0; tap < kTaps; ++tap)
            taps[i].places[tap] = uint32_t(((first - 1 + tap) % side + side) % side);
        // Cubic convolution. Its parameter, which textbooks call a, is -s.
        taps[i].weights[0] = s * (t * t * (2 - t) - t);
        taps[i].weights[1] = ((2 - s) * t + (s - 3)) * t * t + 1;
        taps[i].weights[2] = (((s - 2) * t + (3 - 2 * s)) * t + s) * t;
        taps[i].weights[3] = s * (t * t * t - t * t);
    }
    return taps;
}

// Rounds a value to a channel, halves to even. Values that are too large, and NaN, give 255.
uint32_t RoundChannel(float value) { return MathRoundUInt(value < 0 ? 0 : value <= 255 ? value : 255); }

void ScaleCubic(uint8_t* to, ImgSize toSize, const uint8_t* from, ImgSize fromSize, float sharpness) {
    std::vector<Taps> columns = MakeTaps(toSize.width, fromSize.width, sharpness);
    for (const Taps& row : MakeTaps(toSize.height, fromSize.height, sharpness)) {
        for (const Taps& column : columns) {
            float alpha = 0;
            float plain[3] = {}, weighted[3] = {};
            for (int y = 0; y < kTaps; ++y)
                for (int x = 0; x < kTaps; ++x) {
                    size_t place = row.places[y] * size_t(fromSize.width) + column.places[x];
                    auto color = ImgLoad<uint32_t>(from + place * sizeof(uint32_t));
                    float weight = row.weights[y] * column.weights[x];
                    auto pixelAlpha = float(ImgAlphaOf(color));
                    alpha += weight * pixelAlpha;
                    for (int i = 0; i < 3; ++i) {
                        auto channel = float(color >> (8 * i) & 0xFF);
                        plain[i] += weight * channel;
                        weighted[i] += weight * (channel * pixelAlpha);
                    }
                }
            alpha = alpha < 0 ? 0 : alpha <= 255 ? alpha : 255;  // the colours are divided by this
            uint32_t color = RoundChannel(alpha) << 24;
            bool isPlain = color == 0 || color == 0xFF000000;  // wholly transparent or opaque
            for (int i = 0; i < 3; ++i) color |= RoundChannel(isPlain ? plain[i] : weighted[i] / alpha) << (8 * i);
            ImgStore(to, color);
            to += sizeof color;
        }
    }
}

// Weighs four pixels by the cubic curve for halving. The weights add up to 8, so after both directions, the sums are 64
// times too large.
int32_t Curve(int32_t a, int32_t b, int32_t c, int32_t d) { return 5 * (b + c) - a - d; }
constexpr int32_t kFullSum = 255 * 64;

uint32_t RoundSum(int32_t sum) {
    uint32_t value = uint32_t(std::clamp(sum, 0, kFullSum));
    return (value + 31 + (value >> 6 & 1)) >> 6;  // rounds halves to even
}

class Halver {
public:
    Halver(const uint8_t* from, ImgSize fromSize) : m_from(from), m_size(fromSize) {
        for (auto& sums : m_sums) sums.resize(fromSize.width);
    }

    void MakeRow(uint8_t* to, uint32_t row) {
        bool isOpaque = SumColumns(row);
        uint32_t mask = m_size.width - 1;  // the sides are powers of two, so masks wrap around the edges
        auto sumAt = [mask](const std::vector<int32_t>& sums, uint32_t x) {
            return Curve(sums[(x - 1) & mask], sums[x & mask], sums[(x + 1) & mask], sums[(x + 2) & mask]);
        };
        for (uint32_t x = 0; x < m_size.width; x += 2, to += sizeof(uint32_t)) {
            int32_t alphaSum = isOpaque ? kFullSum : std::clamp(sumAt(m_sums[kAlpha], x), 0, kFullSum);
            uint32_t color = RoundSum(alphaSum) << 24;
            bool isPlain = color == 0 || color == 0xFF000000;  // wholly transparent or opaque
            for (int i = 0; i < 3; ++i) {
                uint32_t channel = isPlain ? RoundSum(sumAt(m_sums[i], x))
                                           : RoundChannel(float(sumAt(m_sums[kWeighted + i], x)) / float(alphaSum));
                color |= channel << (8 * i);
            }
            ImgStore(to, color);
        }
    }

private:
    // 0 to 2 are blue, green and red. From kWeighted on come the same three, weighted by alpha.
    enum Sums { kAlpha = 3, kWeighted = 4, kSums = 7 };

    // Computes the sums along the height, for every column. Returns true if all pixels are opaque: then the sums that
    // are weighted by alpha aren't needed.
    bool SumColumns(uint32_t row) {
        const uint8_t* taps[kTaps];
        for (uint32_t i = 0; i < kTaps; ++i) {
            uint32_t y = (2 * row + i - 1) & (m_size.height - 1);
            taps[i] = m_from + y * size_t(m_size.width) * sizeof(uint32_t);
        }

        uint32_t allAlphas = 0xFF000000;
        for (uint32_t x = 0; x < m_size.width; ++x) {
            uint32_t colors[kTaps];
            for (int i = 0; i < kTaps; ++i) colors[i] = ImgLoad<uint32_t>(taps[i] + x * sizeof(uint32_t));
            allAlphas &= colors[0] & colors[1] & colors[2] & colors[3];
            for (int i = 0; i < 3; ++i) {
                auto channel = [&](int tap) { return int32_t(colors[tap] >> (8 * i) & 0xFF); };
                m_sums[i][x] = Curve(channel(0), channel(1), channel(2), channel(3));
            }
        }
        if (allAlphas == 0xFF000000) return true;

        for (uint32_t x = 0; x < m_size.width; ++x) {
            uint32_t colors[kTaps];
            for (int i = 0; i < kTaps; ++i) colors[i] = ImgLoad<uint32_t>(taps[i] + x * sizeof(uint32_t));
            auto alpha = [&](int tap) { return int32_t(ImgAlphaOf(colors[tap])); };
            m_sums[kAlpha][x] = Curve(alpha(0), alpha(1), alpha(2), alpha(3));
            for (int i = 0; i < 3; ++i) {
                auto weighted = [&](int tap) { return int32_t(colors[tap] >> (8 * i) & 0xFF) * alpha(tap); };
                m_sums[kWeighted + i][x] = Curve(weighted(0), weighted(1), weighted(2), weighted(3));
            }
        }
        return false;
    }

    const uint8_t* m_from;
    ImgSize m_size;
    std::vector<int32_t> m_sums[kSums];
};

}  // namespace

void ImgScaleResample(uint8_t* to, ImgSize toSize, const uint8_t* from, ImgSize fromSize, float sharpness) {
    EdCheck(toSize.width && toSize.height && fromSize.width && fromSize.height);
    bool isHalved = std::has_single_bit(toSize.width) && std::has_single_bit(toSize.height) &&
                    fromSize == ImgSize{toSize.width * 2, toSize.height * 2};
    if (!isHalved || sharpness != 1) return ScaleCubic(to, toSize, from, fromSize, sharpness);
    Halver halver(from, fromSize);
    for (uint32_t row = 0; row < toSize.height; ++row)
        halver.MakeRow(to + row * size_t(toSize.width) * sizeof(uint32_t), row);
}
