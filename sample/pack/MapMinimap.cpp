// Draws a map from above, for the compass: the grounds in sunlight, the sea, and everything that throws a shadow.
// Numbers without a name were chosen by eye.

#include "Engine/Graphics/GrImage.h"
#include "Engine/Image/Image.h"
#include "sample/pack/MapSource.h"

namespace {

constexpr float kTexel = 96;  // the width of the land that a texel shows

Vec3 Mix(const Vec3& a, const Vec3& b, float part) { return a + (b - a) * std::clamp(part, 0.0f, 1.0f); }

Vec3 GroundColor(const TerrainLayer& terrain, Vec2 place) {
    static const std::map<std::string, Vec3> s_colors = {
        {"grass", {88, 118, 62}}, {"meadow", {108, 130, 68}},  {"marsh", {78, 100, 70}},     {"rock", {118, 114, 106}},
        {"dirt", {150, 124, 88}}, {"paving", {160, 154, 140}}, {"cobbles", {144, 138, 128}},
    };
    constexpr Vec3 kSand = {178, 164, 124}, kShallows = {62, 122, 140}, kDeeps = {30, 66, 98};
    const float depth = terrain.GroundZ(place);  // below the sea's surface; negative on land
    if (depth > 0) return Mix(kShallows, kDeeps, depth / 160);
    const auto known = s_colors.find(terrain.GroundName(place));
    // How much the ground rises away from the light, which comes from the north-west.
    const float rise = depth - terrain.GroundZ(place + Vec2{kTexel / 2, -kTexel / 2});
    return (known == s_colors.end() ? kSand : known->second) * (1 + std::clamp(rise / 110, -0.35f, 0.25f));
}

std::optional<Vec3> PropColor(const MapSource::Prop& prop, Vec2 place) {
    constexpr Vec3 kRoof = {150, 84, 62}, kCrown = {50, 82, 46}, kStone = {110, 108, 104};
    const Vec2 way = (place - prop.place) * (1 / prop.scale);
    const Vec2 ahead = {std::sin(prop.bearing), std::cos(prop.bearing)};
    for (const TerrainShadowCaster& shape : prop.shadows) {
        const Vec2 part = {Vec2Cross(way, ahead) / shape.half.x, Vec2Dot(way, ahead) / shape.half.y};
        // Guesses what it is: round things are treetops or rocks, and high boxes are houses.
        if (shape.isRound && Vec2Dot(part, part) < 1) return shape.low > 0 ? kCrown : kStone;
        if (!shape.isRound && std::abs(part.x) < 1 && std::abs(part.y) < 1) return shape.high > 200 ? kRoof : kStone;
    }
    return {};
}

}  // namespace

std::string MapDrawMinimap(const MapSource& map, const TerrainLayer& terrain) {
    constexpr float kLongestReach = 1000;  // how far a prop can extend from its place
    const ImgSize size = {uint32_t((map.rect.z - map.rect.x) / kTexel), uint32_t((map.rect.w - map.rect.y) / kTexel)};
    const ImgPicture picture(kImgArgb8888, size, 1);
    auto* texel = reinterpret_cast<uint32_t*>(picture.levels[0]);
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x) {
            Vec3 sum = {};
            for (Vec2 sample : {Vec2{0.25f, 0.25f}, {0.75f, 0.25f}, {0.25f, 0.75f}, {0.75f, 0.75f}}) {
                const Vec2 place = {map.rect.x + (float(x) + sample.x) * kTexel,
                                    map.rect.w - (float(y) + sample.y) * kTexel};
                Vec3 color = GroundColor(terrain, place);
                for (const MapSource::Prop& prop : map.props)
                    if (std::abs(prop.place.y - place.y) < kLongestReach)  // saves time; PropColor looks closely
                        color = PropColor(prop, place).value_or(color);
                sum += color * 0.25f;
            }
            *texel++ = 0xFF000000 | uint32_t(sum.x) << 16 | uint32_t(sum.y) << 8 | uint32_t(sum.z);
        }
    Array<uint8_t> file;
    GrImageSaveMemory(file, u"tga", picture);
    return {file.begin(), file.end()};
}
