// The arithmetic of overhead frames: where frames are placed, how they move, and how numbers and speech are written.
// The functions work without any frame.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Frame/FrTypes.h"

constexpr FrRect AtMoved(const FrRect& rect, Vec2 by) {
    return {rect.x0 + by.x, rect.y0 + by.y, rect.x1 + by.x, rect.y1 + by.y};
}
// Returns a rectangle around `center`, but keeps it between the view's left and right edges.
FrRect AtCenterInView(Vec2 center, Vec2 size, float viewWidth);

// Returns how far each rectangle must rise to be clear of the rectangles whose middle is lower. If two rectangles are
// at the same height, the later one rises.
std::vector<float> AtStack(std::span<const FrRect> rects);
// Returns how far `rect` must move to be clear of the others. `side` is -1 for a move to the left, and 1 for a move to
// the right. The result may be farther than necessary. It includes `gap`, unless it is 0.
float AtStepAside(const FrRect& rect, std::span<const FrRect> others, float side, float gap);

enum class AtFloatStyle { kGain, kLoss, kText };
constexpr float kAtFloatSeconds = 1.25f;
struct AtFloatPose {
    float scale, alpha, height;
};
AtFloatPose AtFloatPoseAt(AtFloatStyle style, float seconds);

enum AtGlyph : uint32_t { kAtMinus = 10, kAtPlus };  // the signs follow the digits 0 to 9
std::vector<uint32_t> AtSpellNumber(int32_t value);  // returns the sign and the lowest five digits

void AtCleanSpeech(std::u16string& text);  // removes paragraph tags, and the data of links
void AtShortenSpeech(std::u16string& text);
