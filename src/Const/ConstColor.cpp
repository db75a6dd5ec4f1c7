#include "Const/ConstColor.h"

#include <numbers>

#include "Base/rtl/Color.h"
#include "Const/ConstItem.h"
#include "Const/ConstTable.h"

bool ConstRead(ConstCellReader& cell, ConstColorChange& r) {
    return cell.Read(r.brightness, r.contrast, r.hue, r.saturation, r.value);
}
static bool ConstRead(ConstCellReader& cell, GrColorChange& c) {
    return cell.Read(c.brightness, c.contrast, c.hue, c.saturation, c.value);
}

namespace {

constexpr uint32_t kTeams = 8, kHues = 16, kLevels = 16;

struct Dye {
    ConstColorChange color;
};
constexpr uint32_t kDyeRows = kConstTints * kConstDyes;
ConstTable<Dye> s_dyes(ConstFile::kDyes, kDyeRows, {{"color", &Dye::color}});

struct Team {
    uint32_t color = 0xFFFFFFFF, textColor = 0xFFFFFFFF;
    GrColorChange change;
};
ConstTable<Team> s_teams(ConstFile::kTeams, kTeams,
                         {{"color", &Team::color}, {"textColor", &Team::textColor}, {"change", &Team::change}});

struct Hue {
    float darkest = 0, brightest = 0, contrast = 1, angle = 0, saturation = 1, value = 1;
};
ConstTable<Hue> s_hues(ConstFile::kHues, kHues,
                       {{"darkest", &Hue::darkest},
                        {"brightest", &Hue::brightest},
                        {"contrast", &Hue::contrast},
                        {"angle", &Hue::angle},
                        {"saturation", &Hue::saturation},
                        {"value", &Hue::value}});

uint32_t TeamRow(uint32_t team) {
    EdCheck(team != 0);
    return std::min(team, kTeams - 1);
}

// Unpacks the colour change of an item that isn't dyed.
GrColorChange Unpack(uint32_t word) {
    auto field = [&](uint32_t bits, uint32_t shift, float lowest, float highest) {
        const uint32_t mask = (1u << bits) - 1;
        return float(word >> shift & mask) * ((highest - lowest) / float(mask)) + lowest;
    };
    return {.brightness = field(2, 14, -0.25f, 0),
            .contrast = field(2, 12, 0.5f, 1.25f),
            .hue = field(5, 7, 0, 2 * std::numbers::pi_v<float>),
            .saturation = field(5, 2, 0, 2.214f),  // 14 of 31 gives 1, which changes nothing
            .value = field(2, 0, 1, 1.3f)};
}

uint8_t ToByte(float value) { return uint8_t(std::clamp(MathRoundInt(value), 0, 255)); }

// Returns the colour that the dye gives to a neutral texture. A value of 128, which changes nothing, becomes a
// lightness of one half.
ColorBytes ToRgb(const ConstColorChange& dye) {
    const Vec3 rgb =
        ColorHslToRgb({dye.hue / 255.0f, std::min(dye.saturation / 64.0f, 1.0f), dye.value / 510.0f + 0.25f});
    return {ToByte(rgb.x * 255), ToByte(rgb.y * 255), ToByte(rgb.z * 255)};
}

// Mixes the colours that the dyes produce, not their hues: the average of two hues can be quite another colour. The
// result gets a little more contrast and saturation, and a value nearer to the middle.
ConstColorChange Mix(std::span<const ConstColorChange> dyes) {
    std::vector<ColorBytes> colors;
    size_t brightness = 0, contrast = 0;
    for (const ConstColorChange& dye : dyes) {
        colors.push_back(ToRgb(dye));
        brightness += dye.brightness;
        contrast += dye.contrast;
    }
    const auto [red, green, blue] = ColorAverageRgb(colors).channels;
    const auto [hue, saturation, lightness] = ColorRgbToHsl({red / 255.0f, green / 255.0f, blue / 255.0f});
    constexpr size_t kMoreContrast = 10;
    constexpr float kMoreSaturation = 0.1f;
    constexpr float kFullSaturation = 255 / 4.0f;  // not quite the 64 that ToRgb divides by
    return {uint8_t(brightness / dyes.size()), ToByte(float(kMoreContrast + contrast / dyes.size())), ToByte(hue * 255),
            ToByte((saturation + kMoreSaturation) * kFullSaturation), ToByte(lightness * 255)};
}

}  // namespace

uint32_t ConstDyesGetAverageColor(std::span<const uint32_t> dyes) {
    std::vector<ColorBytes> colors;
    for (uint32_t dye : dyes) colors.push_back(ToRgb(ConstItemGetDyeColor(dye, 0)));
    const auto [red, green, blue] = ColorAverageRgb(colors).channels;
    return 0xFF000000 | uint32_t(red << 16 | green << 8 | blue);
}

GrColorChange ConstColorDecode(const ConstColorChange& change) {
    return {.brightness = float(change.brightness - 128) * (1 / 255.0f),
            .contrast = change.contrast / 64.0f,
            .hue = change.hue / 128.0f * std::numbers::pi_v<float>,
            .saturation = change.saturation / 64.0f,
            .value = change.value / 128.0f};
}

GrColorChange ConstColorToHsvAdjust(int8_t hue, int8_t saturation, int8_t value) {
    constexpr float kRadiansPerHundredth = 2 * std::numbers::pi_v<float> / 100;
    return {.hue = float(hue < 0 ? hue + 100 : hue) * kRadiansPerHundredth,
            .saturation = saturation * 0.01f + 1,
            .value = value * 0.01f + 1};
}

GrColorChange ConstItemColorGet(uint32_t color, uint32_t itemFlags, uint32_t tint) {
    constexpr size_t kMostDyes = 4;
    if (!(itemFlags & kItemDyed)) return Unpack(color);
    if (tint >= kConstTints) tint = 1;  // unknown materials take dyes like this one
    std::vector<ConstColorChange> dyes;
    for (uint32_t rest = color; rest && dyes.size() < kMostDyes; rest >>= 4)
        if (uint32_t dye = rest & 15; dye && dye < kConstDyes) dyes.push_back(ConstItemGetDyeColor(dye, tint));
    if (dyes.empty()) return Unpack(kItemDefaultColor);
    const bool isSingleDye = color < 16;  // a dye that stands alone in a higher place is mixed, too
    return ConstColorDecode(isSingleDye ? dyes[0] : Mix(dyes));
}

bool ConstItemColorIsDefault(uint32_t color, uint32_t itemFlags) {
    const uint32_t defaultColor = itemFlags & kItemDyed ? 0 : kItemDefaultColor;
    return color == defaultColor;
}

const ConstColorChange& ConstItemGetDyeColor(uint32_t dye, uint32_t tint) {
    EdCheck(dye < kConstDyes && tint < kConstTints);
    const uint32_t row = tint * kConstDyes + dye;
    if (s_dyes.IsInFile(row)) return s_dyes[row].color;
    return s_dyes[dye].color;  // the dye on tint 0
}

TextId ConstItemGetDyeName(uint32_t dye) {
    return ConstCheckedAt<TextId[kConstDyes]>(
        {2156, 2157, 2158, 2159, 2160, 2161, 2162, 2163, 2164, 2165, 2166, 53231, 53649, 92318}, dye);
}

uint32_t ConstColorGetTeamColor(uint32_t team) { return s_teams[TeamRow(team)].color; }
uint32_t ConstColorGetTeamTextColor(uint32_t team) { return s_teams[TeamRow(team)].textColor; }
GrColorChange ConstColorGetTeamColors(uint32_t team) { return s_teams[TeamRow(team)].change; }
TextId ConstColorGetTeamText(uint32_t team) {
    constexpr TextId kNoTeam = 2173;
    return kNoTeam + TeamRow(team);
}

uint32_t ConstColorPack(uint32_t hue, uint32_t level) {
    EdCheck(hue < kHues && level < kLevels);
    return hue * kLevels + level;
}
ConstHueAndLevel ConstColorUnpack(uint32_t packed) {
    EdCheck(packed < kHues * kLevels);
    return {packed / kLevels, packed % kLevels};
}
GrColorChange ConstColorDecodePair(ConstHueAndLevel color) {
    EdCheck(color.level < kLevels);
    const Hue& hue = s_hues[color.hue];
    const float brightness = hue.darkest + (hue.brightest - hue.darkest) * float(color.level) / (kLevels - 1);
    return {brightness, hue.contrast, hue.angle, hue.saturation, hue.value};
}
