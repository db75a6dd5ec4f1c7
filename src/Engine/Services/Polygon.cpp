#include "Engine/Services/Polygon.h"

#include <algorithm>
#include <cmath>

int32_t PolygonWindingNumber(Vec2 point, std::span<const Vec2> polygon) {
    int32_t turns = 0;
    for (size_t i = 0; i < polygon.size(); ++i) {
        Vec2 a = polygon[i], b = polygon[(i + 1) % polygon.size()];
        float side = std::trunc(Vec2Cross(b - a, point - a));  // truncated: almost on the edge counts as on it
        if (a.y <= point.y && point.y < b.y && side > 0) ++turns;
        if (b.y <= point.y && point.y < a.y && side < 0) --turns;
    }
    return turns;
}

bool PolygonContainsPoint(Vec2 point, std::span<const Vec2> polygon) {
    EdCheck(!polygon.empty());
    return PolygonWindingNumber(point, polygon) != 0;
}

void PolygonCentroidRadius(std::span<const Vec2> polygon, Vec2& center, float& radiusSquared) {
    Vec2 sum = {};
    for (Vec2 corner : polygon) sum += corner;
    center = {sum.x / float(polygon.size()), sum.y / float(polygon.size())};
    radiusSquared = 0;
    for (Vec2 corner : polygon) {
        Vec2 away = corner - center;
        radiusSquared = std::max(radiusSquared, Vec2Dot(away, away));
    }
}
