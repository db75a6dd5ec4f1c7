#include "Engine/Image/TextEffect.h"

#include <memory>
#include <vector>

#include "Base/rtl/Log.h"

namespace {

// Text colours and their tables.

struct Key {
    ImgFormat format;
    uint32_t color;
    FntThresholds thresholds;
    bool operator==(const Key&) const = default;
};
struct Ramp {
    Key key;
    uint32_t age = 0;  // frames since its last use
    FntColorTable table = {};

    explicit Ramp(const Key& of) : key(of) {}
};
constexpr uint32_t kMaxAge = 6000;  // in frames

std::vector<std::unique_ptr<Ramp>> s_ramps;

uint32_t Channel(uint32_t color, uint32_t channel) { return color >> channel * 8 & 255; }

uint32_t AlphaAt(uint32_t coverage, const Key& key) {
    auto [start, end, colorStart, colorEnd] = key.thresholds;
    if (coverage <= start) return 0;
    uint32_t alpha = Channel(key.color, 3);
    return coverage < end ? (coverage - start) * alpha / (end - start) : alpha;
}

// Returns a channel of the text's colour at this coverage.
uint32_t ColorAt(int32_t coverage, const Key& key, uint32_t channel) {
    auto [alphaStart, alphaEnd, start, end] = key.thresholds;
    auto plain = int32_t(Channel(key.color, channel));
    if (coverage > start) {
        auto strongestOther = std::max(Channel(key.color, (channel + 1) % 3), Channel(key.color, (channel + 2) % 3));
        // Twice as bright, after a sixth of the stronger of the other channels was mixed in.
        int32_t highlight = std::min((5 * plain + int32_t(strongestOther)) / 3, 255);
        return coverage < end ? plain + (highlight - plain) * (coverage - start) / (end - start) : highlight;
    }
    int32_t dark = plain * std::min(alphaEnd, start) / start;
    return coverage > alphaEnd ? dark + (plain - dark) * (coverage - alphaEnd) / (start - alphaEnd) : dark;
}

void Fill(Ramp& ramp) {
    EdCheck(ramp.key.thresholds.colorStart >= 1);
    for (uint32_t coverage = 0; coverage < 256; ++coverage) {
        uint32_t alpha = AlphaAt(coverage, ramp.key);
        uint32_t channels[3];
        for (uint32_t i = 0; i < 3; ++i) channels[i] = ColorAt(int32_t(coverage), ramp.key, i);
        for (uint32_t shadow = 0; shadow < kFntShadowStrengths; ++shadow) {
            uint32_t shadowAlpha = shadow ? AlphaAt((shadow - 1) * 16, ramp.key) : 0;  // see TableIndex
            uint32_t wholeAlpha = 255 - (255 - shadowAlpha) * (255 - alpha) / 255;
            uint32_t pixel = wholeAlpha << 24;
            for (uint32_t i = 0; i < 3; ++i) {
                uint32_t channel = shadowAlpha ? channels[i] * alpha / wholeAlpha : channels[i];  // the shadow is black
                pixel |= channel << i * 8;
            }
            ramp.table[shadow * 256 + coverage] = ImgFmtConvertPixel(ramp.key.format, kImgArgb8888, pixel);
        }
    }
}

// Effects. Outside of the buffer, the coverage is 0. The divisors in Outline and Glow decide how strong these are.

struct Coverage {
    const uint8_t* pixels;
    int32_t width, height;

    uint32_t At(int32_t x, int32_t y) const {
        return x >= 0 && y >= 0 && x < width && y < height ? pixels[y * width + x] : 0;
    }
    uint32_t SumAround(int32_t x, int32_t y, int32_t distance) const {
        uint32_t sum = 0;
        for (int32_t row = std::max(y - distance, 0); row <= std::min(y + distance, height - 1); ++row)
            for (int32_t column = std::max(x - distance, 0); column <= std::min(x + distance, width - 1); ++column)
                sum += pixels[row * width + column];
        return sum;
    }
};

// Returns the index in a colour's table.
uint32_t TableIndex(uint32_t shadow, uint32_t coverage) {
    uint32_t strength = shadow ? std::min(shadow, 255u) / 16 + 1 : 0;
    return strength * 256 + coverage;
}

using Effect = uint32_t(const Coverage& text, int32_t x, int32_t y);
uint32_t Plain(const Coverage& text, int32_t x, int32_t y) { return text.At(x, y); }
uint32_t Bold(const Coverage& text, int32_t x, int32_t y) { return std::max(text.At(x, y), text.At(x - 1, y)); }
uint32_t Inverse(const Coverage& text, int32_t x, int32_t y) { return 255 - text.At(x, y); }
uint32_t Outline(const Coverage& text, int32_t x, int32_t y) {
    return TableIndex(text.SumAround(x, y, 1) / 2, text.At(x, y));
}
uint32_t Shadow(const Coverage& text, int32_t x, int32_t y) { return TableIndex(text.At(x - 1, y - 1), text.At(x, y)); }
uint32_t ShadowUp(const Coverage& text, int32_t x, int32_t y) {
    return TableIndex(text.At(x + 1, y + 1), text.At(x, y));
}
uint32_t Glow(const Coverage& text, int32_t x, int32_t y) {
    return TableIndex(text.SumAround(x, y, 2) / 12, text.At(x, y));
}

template <class Pixel, Effect effect>
void Convert(void* to, uint32_t pitch, const Coverage& text, const FntColorTable& colors) {
    auto* pixels = static_cast<Pixel*>(to);
    for (int32_t y = 0; y < text.height; ++y, pixels += pitch)
        for (int32_t x = 0; x < text.width; ++x) pixels[x] = Pixel(colors[effect(text, x, y)]);
}

struct Converter {
    uint32_t bytesPerPixel;
    uint32_t effects;
    void (*convert)(void* to, uint32_t pitch, const Coverage& text, const FntColorTable& colors);
};
constexpr Converter kConverters[] = {
    {1, 0, Convert<uint8_t, Plain>},
    {2, 0, Convert<uint16_t, Plain>},
    {4, 0, Convert<uint32_t, Plain>},
    {2, kFntBold, Convert<uint16_t, Bold>},
    {1, kFntInverse, Convert<uint8_t, Inverse>},
    {2, kFntInverse, Convert<uint16_t, Inverse>},
    {4, kFntInverse, Convert<uint32_t, Inverse>},
    {2, kFntOutline, Convert<uint16_t, Outline>},
    {1, kFntShadow, Convert<uint8_t, Shadow>},
    {2, kFntShadow, Convert<uint16_t, Shadow>},
    {4, kFntShadow, Convert<uint32_t, Shadow>},
    {2, kFntShadowUp, Convert<uint16_t, ShadowUp>},
    {2, kFntGlow, Convert<uint16_t, Glow>},
};

const Converter* FindConverter(uint32_t bytesPerPixel, uint32_t effects) {
    for (const Converter& converter : kConverters)
        if (converter.bytesPerPixel == bytesPerPixel && converter.effects == effects) return &converter;
    return nullptr;
}

}  // namespace

const FntColorTable& FntColorRampGet(ImgFormat format, uint32_t color, const FntThresholds& thresholds) {
    const Key key = {format, color, thresholds};
    auto found = std::ranges::find(s_ramps, key, [](const auto& ramp) { return ramp->key; });
    if (found == s_ramps.end()) {
        found = s_ramps.insert(found, std::make_unique<Ramp>(key));
        Fill(**found);
    }
    (*found)->age = 0;
    return (*found)->table;
}

void FntColorPurge(bool all) {
    std::erase_if(s_ramps, [all](const auto& ramp) { return all || ++ramp->age > kMaxAge; });
}

void FontConvert(void* to, uint32_t pitch, uint32_t bytesPerPixel, const uint8_t* coverage, ImgSize size,
                 uint32_t effects, const FntColorTable& colors) {
    EdCheck(pitch >= size.width);
    effects &= kFntEffects;
    const Converter* converter = FindConverter(bytesPerPixel, effects);
    if (!converter) {
        LogPrintf(kLogProblem, "FontConvert(): No converter available for effects 0x%x", effects);
        converter = FindConverter(bytesPerPixel, 0);
        EdCheck(converter);
    }
    converter->convert(to, pitch, {coverage, int32_t(size.width), int32_t(size.height)}, colors);
}
