#include "Engine/Frame/FrFont.h"

#include <algorithm>
#include <vector>

#include "Base/rtl/Str.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrPart.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"

namespace {

struct Range {
    uint32_t first, end;
    std::u16string glyphFile;
};
struct Definition {
    FrFont font{};  // height 0: no such font
    std::vector<Range> ranges;
};
using Fonts = std::vector<Definition>;   // by id
std::vector<std::vector<Fonts>> s_sets;  // by set and size
uint32_t s_set = 0;
int32_t s_size = 0;  // below 0: the fonts of size 0, on a smaller scale

std::vector<FrOpenFont> s_open;  // by id
std::vector<FrTextStyle> s_styles;

template <class T>
T& At(std::vector<T>& values, uint32_t index) {
    if (index >= values.size()) values.resize(index + 1);
    return values[index];
}

const Fonts* FindFonts(uint32_t set, int32_t size) {
    if (s_sets.empty()) return nullptr;
    const std::vector<Fonts>& sizes = set < s_sets.size() && !s_sets[set].empty() ? s_sets[set] : s_sets[0];
    if (sizes.empty()) return nullptr;
    return &sizes[std::clamp(size, 0, int32_t(sizes.size()) - 1)];
}

FrOpenFont Open(const Definition& definition) {
    const FrFont& font = definition.font;
    if (definition.ranges.empty()) return {GrFontCreateBuiltin(), font.glyphFlags, font.height};
    constexpr bool kFindsThresholds = true;
    HGrFont opened = GrFontCreate(kFindsThresholds, {font.maxGlyphWidth, font.height});
    for (const Range& range : definition.ranges)
        if (!range.glyphFile.empty()) GrFontAddRange(opened, range.first, range.end, range.glyphFile.c_str());
    return {opened, font.glyphFlags, GrFontGetMetrics(opened).lineHeight};
}

void CloseAll() {
    for (FrOpenFont& font : s_open) HandleCloseSafe(font.font);
    s_open.clear();
}

}  // namespace

void FrameFontDefine(uint32_t set, uint32_t size, uint32_t id, const FrFont& font,
                     std::span<const FrFontRange> ranges) {
    Definition& definition = At(At(At(s_sets, set), size), id);
    EdCheck(font.height && !definition.font.height);
    definition.font = font;
    for (const FrFontRange& range : ranges)
        definition.ranges.push_back({range.first, range.end, range.glyphFile ? range.glyphFile : u""});
}

FrOpenFont FrFontGet(uint32_t id) {
    constexpr uint32_t kHeightWithoutFonts = 14;
    if (id < s_open.size() && s_open[id].font) return s_open[id];
    FrOpenFont font;
    if (const Fonts* fonts = FindFonts(s_set, s_size)) {
        uint32_t defined = std::min(id, uint32_t(fonts->size()) - 1);
        while (!(*fonts)[defined].font.height) {
            EdCheck(defined > 0);
            --defined;
        }
        if (defined == id) {
            font = Open((*fonts)[id]);
        } else {
            FrOpenFont other = FrFontGet(defined);
            font = {HandleDuplicate(other.font), 0, other.height};  // without the other font's flags
        }
    } else {
        font = {GrFontCreateBuiltin(), 0, kHeightWithoutFonts};
    }
    At(s_open, id) = font;
    return font;
}

void FrFontSelect(uint32_t set, int32_t size) {
    if (set == s_set && size == s_size) return;
    s_set = set;
    s_size = size;
    CloseAll();
}

void FrFontShutdown() { CloseAll(); }

float FrameGetTextScale() {
    constexpr int32_t kSmallest = -9;  // a tenth of the full size
    EdCheck(s_size >= kSmallest);
    if (s_size < 0) return 1 + 0.1f * float(s_size);
    // If no fonts are defined, both are null.
    const Fonts *base = FindFonts(0, 0), *current = FindFonts(s_set, s_size);
    if (base == current || base->empty() || current->empty() || !base->front().font.height) return 1;
    return float(current->front().font.height) / float(base->front().font.height);
}

void FrameTextStyleDefine(uint32_t style, uint32_t fontId, uint32_t glyphFlags, GrArgb color, const char16_t* name) {
    EdCheck(color >> 24);  // a colour with alpha 0 would mean "none" (see FrText)
    At(s_styles, style) = {fontId, glyphFlags, color, name ? name : u""};
}

int32_t FrameTextStyleFind(const char16_t* name) {
    auto found = std::ranges::find_if(
        s_styles, [&](const FrTextStyle& s) { return !s.name.empty() && StrCmpIW(s.name.c_str(), name) == 0; });
    return found == s_styles.end() ? -1 : int32_t(found - s_styles.begin());
}

const FrTextStyle& FrTextStyleGet(uint32_t style) {
    static const FrTextStyle s_plain;
    return s_styles.empty() ? s_plain : s_styles[std::min<size_t>(style, s_styles.size() - 1)];
}
