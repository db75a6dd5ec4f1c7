// The arithmetic of overhead frames, which works without any frame: where they are placed, how they move, and how
// numbers and speech are written.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Frame/FrTypes.h"

constexpr FrRect AtMoved(const FrRect& rect, Vec2 by) {
    return {rect.x0 + by.x, rect.y0 + by.y, rect.x1 + by.x, rect.y1 + by.y};
}
FrRect AtCenterInView(Vec2 center, Vec2 size, float viewWidth);  // kept between the view's left and right edge

// Returns how far each rectangle must rise to clear those whose middle is lower. If two are at the same height, the
// later one rises.
std::vector<float> AtStack(std::span<const FrRect> rects);
// Returns how far `rect` moves to one side, -1 (left) or 1, to be clear of the others. This may be farther than
// necessary. A result other than 0 includes `gap`.
float AtStepAside(const FrRect& rect, std::span<const FrRect> others, float side, float gap);

enum class AtFloatStyle { kGain, kLoss, kText };
constexpr float kAtFloatSeconds = 1.25f;
struct AtFloatPose {
    float scale, alpha, height;
};
AtFloatPose AtFloatPoseAt(AtFloatStyle style, float seconds);

enum AtGlyph : uint32_t { kAtMinus = 10, kAtPlus };  // glyphs 0 to 9 are the digits
std::vector<uint32_t> AtSpellNumber(int32_t value);  // with its sign; only the lowest five digits

void AtRemoveSpeechMarkup(std::u16string& text);  // removes paragraph tags, and the data of links
void AtShortenSpeech(std::u16string& text);
