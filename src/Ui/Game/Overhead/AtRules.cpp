#include "Ui/Game/Overhead/AtRules.h"

#include <algorithm>
#include <numeric>

namespace {

bool Overlap(const FrRect& a, const FrRect& b) {
    return std::max(a.x0, b.x0) < std::min(a.x1, b.x1) && std::max(a.y0, b.y0) < std::min(a.y1, b.y1);
}

struct Curve {
    struct Key {
        float time, value;
    };
    float At(float time) const;

    bool isSmooth;
    std::vector<Key> keys;
};

float Curve::At(float time) const {
    const auto next = std::ranges::upper_bound(keys, time, {}, &Key::time);
    if (next == keys.begin()) return keys.front().value;
    if (next == keys.end()) return keys.back().value;
    const auto here = next - 1;
    const auto before = here == keys.begin() ? here : here - 1;
    const auto after = next + 1 == keys.end() ? next : next + 1;
    const float u = (time - here->time) / (next->time - here->time);
    const float p0 = before->value, p1 = here->value, p2 = next->value, p3 = after->value;
    if (!isSmooth) return p1 + u * (p2 - p1);
    // A Catmull-Rom spline.
    return p1 + u * ((p2 - p0) / 2 + u * (p0 + 2 * p2 - (p3 + 5 * p1) / 2 + u * (p3 + 3 * p1 - p0 - 3 * p2) / 2));
}

struct Style {
    Curve scale, alpha, height;
};
// By AtFloatStyle. No curve of `alpha` begins at 0, because a float ends when it can't be seen.
const Style kStyles[] = {
    {{true, {{0, 0.757401f}}},
     {true, {{0, 0.001f}, {0.200865f, 0.37137f}, {0.424039f, 1}, {0.837391f, 1}, {1.080876f, 0.37137f}, {1.25f, 0}}},
     {false, {{0, 42.102146f}, {1.25f, 150}}}},
    {{true, {{0, 0.757401f}, {0.07879f, 1.230104f}, {0.248886f, 0.88414f}}},
     {true, {{0, 1}, {1.12f, 1}, {1.25f, 0}}},
     {true, {{0, 42.102146f}, {1.25f, 150}}}},
    {{false, {{0, 0.432134f}, {0.218691f, 0.757401f}}},
     {false, {{0, 1}, {1.12f, 1}, {1.25f, 0}}},
     {false, {{0, 22.102146f}}}},
};

}  // namespace

FrRect AtCenterInView(Vec2 center, Vec2 size, float viewWidth) {
    const float wanted = center.x - size.x / 2, bottom = center.y - size.y / 2;
    const float left = wanted + size.x > viewWidth - 1 ? viewWidth - 1 - size.x : std::max(wanted, 1.0f);
    return {left, bottom, left + size.x, bottom + size.y};
}

std::vector<float> AtStack(std::span<const FrRect> rects) {
    std::vector<size_t> order(rects.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](size_t index) { return rects[index].y0 + rects[index].y1; });

    std::vector<float> rises(rects.size());
    std::vector<FrRect> placed;
    for (size_t index : order) {
        FrRect rect = rects[index];
        auto isInTheWay = [&](const FrRect& other) { return Overlap(rect, other); };
        // Looks from the frame that was placed last, which is usually the highest, down.
        auto findObstacle = [&] { return std::find_if(placed.rbegin(), placed.rend(), isInTheWay); };
        for (auto other = findObstacle(); other != placed.rend(); other = findObstacle())
            rect = {rect.x0, other->y1, rect.x1, other->y1 + rect.Height()};
        rises[index] = rect.y0 - rects[index].y0;
        placed.push_back(rect);
    }
    return rises;
}

float AtStepAside(const FrRect& rect, std::span<const FrRect> others, float side, float gap) {
    float step = 0;
    for (;;) {
        const FrRect moved = AtMoved(rect, {step, 0});
        const auto other = std::ranges::find_if(others, [&](const FrRect& each) { return Overlap(moved, each); });
        if (other == others.end()) return step == 0 ? 0 : step + side * gap;
        // This clears an obstacle exactly on the left. On the right, it can take several steps, or go too far. A step
        // below 1 might be lost in rounding.
        step += side * std::max(moved.x1 - other->x0, 1.0f);
    }
}

AtFloatPose AtFloatPoseAt(AtFloatStyle style, float seconds) {
    const Style& curves = kStyles[size_t(style)];
    return {std::max(curves.scale.At(seconds), 0.0f), std::clamp(curves.alpha.At(seconds), 0.0f, 1.0f),
            curves.height.At(seconds)};
}

std::vector<uint32_t> AtSpellNumber(int32_t value) {
    constexpr size_t kMostDigits = 5;
    if (value == 0) return {0};
    std::vector<uint32_t> glyphs;
    for (int64_t rest = std::abs(int64_t(value)); rest && glyphs.size() < kMostDigits; rest /= 10)
        glyphs.push_back(uint32_t(rest % 10));
    glyphs.push_back(value < 0 ? kAtMinus : kAtPlus);
    std::ranges::reverse(glyphs);
    return glyphs;
}

// Shows links, which are written as [name;data], as [name]. Stops at the first bracket that doesn't begin a link, and
// then at the first "<" that doesn't begin a paragraph tag.
void AtRemoveSpeechMarkup(std::u16string& text) {
    constexpr size_t kNone = std::u16string::npos;
    for (size_t open = text.find(u'['); open != kNone;) {
        const size_t payload = text.find(u';', open), close = text.find(u']', payload);
        if (close == kNone || payload == open + 1 || close == payload + 1) break;
        text.erase(payload, close - payload);
        open = text.find(u'[', payload);
    }
    constexpr std::u16string_view kParagraph = u"<p>";
    size_t tag = text.find(u'<');
    while (tag != kNone && text.compare(tag, kParagraph.size(), kParagraph) == 0) {
        text.erase(tag, kParagraph.size());
        tag = text.find(u'<', tag);
    }
}

void AtShortenSpeech(std::u16string& text) {
    constexpr size_t kLongest = 31;
    constexpr std::u16string_view kAndSoOn = u"...";
    if (text.size() > kLongest) text.replace(kLongest - kAndSoOn.size(), text.size(), kAndSoOn);
}
