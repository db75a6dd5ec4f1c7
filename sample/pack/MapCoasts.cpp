#include <set>

#include "Engine/Services/MapParams.h"
#include "sample/pack/MapSource.h"

std::vector<std::vector<Vec2>> MapTraceCoasts(const TerrainLayer& terrain, float height) {
    // Two neighbouring samples of the ground, with the coast between them. The dry one comes first.
    using Edge = std::pair<uint32_t, uint32_t>;
    auto above = [&](uint32_t sample) { return -terrain.sampleZ[sample] - height; };
    auto placeOf = [&](uint32_t sample) {
        return Vec2{terrain.rect.x + kTrnCellSize * float(sample % terrain.columns),
                    terrain.rect.w - kTrnCellSize * float(sample / terrain.columns)};
    };
    auto crossing = [&](Edge edge) {
        const float share = above(edge.first) / (above(edge.first) - above(edge.second));
        return placeOf(edge.first) * (1 - share) + placeOf(edge.second) * share;
    };

    // Finds the pieces of coast in each cell. On the way counter-clockwise around the cell, a piece starts where land
    // begins, and leads to where this land ends.
    std::map<Edge, Edge> next;
    std::set<Edge> reached;
    for (uint32_t row = 0; row + 1 < terrain.rows; ++row)
        for (uint32_t column = 0; column + 1 < terrain.columns; ++column) {
            const uint32_t first = row * terrain.columns + column;
            const uint32_t corners[] = {first, first + terrain.columns, first + terrain.columns + 1, first + 1};
            auto corner = [&](uint32_t i) { return corners[i % 4]; };
            for (uint32_t i = 0; i < 4; ++i) {
                const bool landBegins = above(corner(i)) <= 0 && above(corner(i + 1)) > 0;
                if (!landBegins) continue;
                uint32_t last = i + 1;  // the last corner on this land
                while (above(corner(last + 1)) > 0) ++last;
                const Edge end = {corner(last), corner(last + 1)};
                next[{corner(i + 1), corner(i)}] = end;
                reached.insert(end);
            }
        }

    std::vector<std::vector<Vec2>> coasts;
    auto follow = [&](Edge edge) {
        std::vector<Vec2>& coast = coasts.emplace_back(1, crossing(edge));
        while (auto step = next.extract(edge)) {
            edge = step.mapped();
            coast.push_back(crossing(edge));
        }
    };
    // First follows the coasts that begin at the map's border. The remaining pieces belong to islands and lakes.
    for (const auto& step : std::map(next))  // a copy, because `follow` removes the pieces
        if (!reached.contains(step.first)) follow(step.first);
    while (!next.empty()) follow(next.begin()->first);
    return coasts;
}
