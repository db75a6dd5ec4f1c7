#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "Engine/Services/GridWalker.h"

namespace {

// "12" is column 1, row 2.
std::string Walked(GridWalker& walker, bool isOn) {
    std::string cells;
    for (; isOn; isOn = GridWalkerNext(walker))
        cells += std::to_string(walker.column) + std::to_string(walker.row) + ' ';
    return cells;
}

TEST(GridWalker, VisitsTheCellsOfASegment) {
    const struct {
        Vec2 from, to;
        const char* cells;
    } cases[] = {
        {{1, 1}, {9, 9}, "03 "},
        {{15, 15}, {15, 15}, "12 "},
        {{-50, 35}, {15, 35}, "00 10 "},
        {{-50, 35}, {-1, 35}, ""},
        {{-50, 35}, {-90, 35}, ""},
        {{40, 5}, {25, 5}, "33 23 "},
        {{5, 40}, {5, -100}, "00 01 02 03 "},
        {{5, 5}, {25, 25}, "03 02 12 11 21 "},
        {{NAN, 5}, {25, 25}, ""},
        {{5, 5}, {INFINITY, INFINITY}, "03 "},
    };
    GridWalker walker;
    GridWalkerSetGrid(walker, {0, 0, 40, 40}, 4, 4);
    for (auto [from, to, cells] : cases) EXPECT_EQ(Walked(walker, GridWalkerBegin(walker, from, to)), cells);
    EXPECT_EQ(Walked(walker, GridWalkerBeginClipped(walker, {15, 5}, {2, 0}, {12, -9, 28, 9})), "13 23 ");
    EXPECT_EQ(Walked(walker, GridWalkerBeginClipped(walker, {5, 5}, {2, 0}, {12, -9, 28, 9})), "");
}

TEST(GridWalker, ArrivesEvenThroughCorners) {
    GridWalker walker;
    GridWalkerSetGrid(walker, {-3072, -3072, 3072, 3072}, 64, 64);
    std::mt19937 random(1);
    auto anyCorner = [&] { return Vec2{float(random() % 63) * 96 - 2976, float(random() % 63) * 96 - 2976}; };
    Vec2 from = {-864, -1440}, to = {0, -576};
    for (int i = 0; i < 20000; ++i, from = anyCorner(), to = anyCorner()) {
        ASSERT_TRUE(GridWalkerBegin(walker, from, to));
        while (GridWalkerNext(walker)) {
        }
        Vec4 cell = GridWalkerCellRect(walker);
        ASSERT_TRUE(cell.x <= to.x && to.x <= cell.z && cell.y <= to.y && to.y <= cell.w) << i;
    }
}

}  // namespace
