// The arithmetic of overhead frames, which needs no frame: where they go, how they move, and what they spell.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/Frame/FrTypes.h"

constexpr FrRect AtMoved(const FrRect& rect, Vec2 by) {
    return {rect.x0 + by.x, rect.y0 + by.y, rect.x1 + by.x, rect.y1 + by.y};
}
FrRect AtCenterInView(Vec2 center, Vec2 size, float viewWidth);  // it stays between the sides

// How far each must rise to cover none whose middle is lower. Of two at one height, the later one rises.
std::vector<float> AtStack(std::span<const FrRect> rects);
// How far it must go to one side, -1 or 1, to be clear of the others; that includes a gap unless it is 0.
float AtStepAside(const FrRect& rect, std::span<const FrRect> others, float side, float gap);

enum class AtFloatStyle { kGain, kLoss, kText };
constexpr float kAtFloatSeconds = 1.25f;
struct AtFloatPose {
    float scale, alpha, height;
};
AtFloatPose AtFloatPoseAt(AtFloatStyle style, float seconds);

enum AtGlyph : uint32_t { kAtMinus = 10, kAtPlus };  // after the digits
std::vector<uint32_t> AtSpellNumber(int32_t value);  // with its sign; only the lowest five digits

void AtCleanSpeech(std::u16string& text);  // of what links carry, and of paragraph marks
void AtShortenSpeech(std::u16string& text);
