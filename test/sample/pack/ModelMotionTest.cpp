#include <gtest/gtest.h>

#include "sample/pack/ModelMotion.h"

namespace {

const ModelRig kLeg = {{{"root", {}, 0},
                        {"hips", {0, 0, 38}, 0},
                        {"right-thigh", {4, 0, 37}, 1},
                        {"right-shin", {4, 0.5f, 20}, 2},
                        {"right-foot", {4, 0, 3}, 3},
                        {"right-toes", {4, 5, 0}, 4}},
                       {{"right-ankle", 4, {0, 1, 0}, true}}};

Vec3 Turned(const Vec4& q, const Vec3& v) {
    const Vec3 axis = {q.x, q.y, q.z}, twice = Vec3Cross(axis, v) * 2;
    return v + (twice * q.w + Vec3Cross(axis, twice));
}
Vec3 PlaceOf(const ModelFrame& frame, uint32_t bone) {
    Vec3 place = kLeg.bones[bone].pivot;
    while ((bone = kLeg.bones[bone].parent))
        place = kLeg.bones[bone].pivot + Turned(frame.turns[bone], place - kLeg.bones[bone].pivot);
    return place + frame.shift;
}

TEST(Motions, AFootThatStandsKeepsItsPlaceOnTheGroundWhateverTheHipsDo) {
    constexpr float kSpeed = 60;
    const ModelMotion walk = {.seconds = 0.8f,
                              .isLoop = true,
                              .keys = {{0.0f, {{"shift", {0, 0, -4, 0}}, {"hips", {-5, 0, 9, 0}}}},
                                       {0.3f, {{"shift", {1, 0, -3, 0}}, {"hips", {0, 4, -9, 0}}}}},
                              .held = {},
                              .gait = {{{0, kSpeed}, 0.5f, 4, 40}},
                              .footsteps = {{"right-ankle", 0.0f}}};
    for (float time = 0.1f; time < 0.4f; time += 0.03f) {
        const ModelFrame frame = ModelSolve(kLeg, walk, time);
        const Vec3 toes = PlaceOf(frame, 5);
        EXPECT_NEAR(toes.x, 4, 0.01f) << time;
        EXPECT_NEAR(toes.y + kSpeed * time, 5 + 12, 0.01f) << time;
        EXPECT_NEAR(toes.z, 0, 0.01f) << time;
        EXPECT_GT(PlaceOf(frame, 3).y, (PlaceOf(frame, 2).y + PlaceOf(frame, 4).y) / 2) << "the knee bends forward";
    }
    EXPECT_GT(PlaceOf(ModelSolve(kLeg, walk, 0.6f), 4).z, 5);
}

TEST(Motions, WithOneKeyStandStill) {
    const ModelMotion rest = {.seconds = 2, .isLoop = true, .keys = {{0.0f, {{"shift", {0, 0, -4, 0}}}}}};
    for (float time : {0.0f, 1.0f, 2.0f}) EXPECT_EQ(ModelSolve(kLeg, rest, time).shift.z, -4) << time;
}

}  // namespace
