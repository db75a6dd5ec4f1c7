// WaterLook.h: the textures.
#include <cmath>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Map/Water/WaterLook.h"

namespace {

// `paint` gets the bytes of each texel, its position from 0 to 1, and its level.
template <class Paint>
HGrTexture MakeTexture(ImgFormat format, ImgSize size, uint32_t bytesPerTexel, Paint paint) {
    ImgPicture picture(format, size);
    for (uint32_t level = 0; level < picture.levelCount; ++level) {
        const auto [width, height] = ImgCalcLevelSize(size, level);
        for (uint32_t i = 0; i < width * height; ++i) {
            const float x = float(i % width) / float(width), y = float(i / width) / float(height);
            paint(picture.levels[level] + bytesPerTexel * i, x, y, level);
        }
    }
    return GrTextureCreate(std::move(picture));
}

// How much the water reflects, from flat to steep viewing angles, by a rough formula. All rows are the same.
HGrTexture MakeFresnelRamp() {
    return MakeTexture(kImgA8, {256, 4}, 1,
                       [](uint8_t* texel, float x, float, uint32_t) { *texel = uint8_t(255 / std::pow(x + 1, 8.0f)); });
}

// The slopes of four trains of waves. The waves get calmer with each mip level, because distant water looks calmer.
HGrTexture MakeRipples() {
    return MakeTexture(kImgVu88, {256, 256}, 2, [](uint8_t* texel, float x, float y, uint32_t level) {
        const float c = x - 0.5f, d = y - 0.5f, calm = std::pow(0.75f, float(level));
        const struct {
            float height, angle;
        } trains[] = {{24, (c + d) * 140}, {32, (0.85f * d - c) * 80}, {24, (0.85f * c - d) * 150}, {32, (c + d) * 55}};
        Vec2 slope = {0, 0};
        for (const auto& train : trains) slope += Vec2{std::cos(train.angle), std::sin(train.angle)} * train.height;
        texel[0] = uint8_t(MathRoundInt(calm * slope.x));
        texel[1] = uint8_t(MathRoundInt(calm * slope.y));
    });
}

HGrTexture MakeGlint() {
    return MakeTexture(kImgL8, {256, 256}, 1, [](uint8_t* texel, float x, float y, uint32_t) {
        const float nearness = 1 - std::hypot(x - 0.5f, y - 0.5f) * 1.6666666f;  // 0 at a distance of 0.6
        *texel = uint8_t(255 * std::pow(nearness, 8.0f));
    });
}

}  // namespace

WaterTextures WaterMakeTextures(WaterTechnique technique, const WaterTextureNames& names, GrArgb color) {
    using enum WaterTechnique;
    WaterTextures made;
    made.pattern.Reset(names.pattern.empty() ? GrTextureCreateSolid(0xFF000000) : GrTextureLoad(names.pattern.c_str()));
    if (technique == kFrames || technique == kBump)
        made.color.Reset(GrTextureCreateSolidEx(color, kGrTextureIsWritable));
    if (technique == kFrames)
        for (uint32_t i = 0; i < kWaterFrames; ++i)
            made.frames.emplace_back(names.frames.empty() ? GrTextureCreateSolid(0xFF808080)
                                                          : GrTextureLoad(names.frames[i].c_str()));
    if (technique >= kBump) made.waves.Reset(names.waves.empty() ? MakeRipples() : GrTextureLoad(names.waves.c_str()));
    if (technique >= kShader) made.fresnel.Reset(MakeFresnelRamp());
    if (technique == kGlint) made.glint.Reset(MakeGlint());
    return made;
}

ImgSize WaterReflectionSize(ImgSize screen, bool isHigh) {
    if (screen.width < 2 || screen.height < 2) return {0, 0};
    const uint32_t halvings = isHigh ? 0 : 1;
    const uint32_t width = std::min(std::bit_floor(screen.width), 1024u) >> halvings;
    const uint32_t height =
        std::min(std::min(std::bit_floor(screen.height), 512u) >> halvings, width);  // never higher than wide
    constexpr uint32_t kMaxWidthPerHeight = 8;  // every device supports textures up to 8 times as wide as high
    return {std::min(width, kMaxWidthPerHeight * height), height};
}
