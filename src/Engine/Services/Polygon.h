// Areas on the ground, given by their corners in either order. The last corner joins the first.
#pragma once

#include <span>

#include "Base/rtl/RtlMath.h"

// How many times the outline runs around the point, counter-clockwise.
int32_t PolygonWindingNumber(Vec2 point, std::span<const Vec2> polygon);
bool PolygonContainsPoint(Vec2 point, std::span<const Vec2> polygon);  // `polygon` mustn't be empty

// The mean of the corners, and the squared distance of the farthest one from it.
void PolygonCentroidRadius(std::span<const Vec2> polygon, Vec2& center, float& radiusSquared);
