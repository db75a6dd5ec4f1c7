// What all models share: the clock, the wind, and the camera.
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Model/MdlPreload.h"

namespace {

uint32_t s_clock;
int32_t s_sinceFileSweep;
Vec3 s_wind;
std::vector<MdlView>& Views() {
    static auto& s_views = *new std::vector<MdlView>(1);
    return s_views;
}

}  // namespace

uint32_t MdlClockTicks() { return s_clock; }
Vec3 MdlGetWind() { return s_wind; }
const MdlView& MdlGetView() { return Views().back(); }

void ModelAdvanceTime(float seconds) {
    constexpr int32_t kFileSweepInterval = 10 * kMdlTicksPerSecond;
    const int32_t ticks = MdlToTicks(seconds);
    ModelImpostorsTick();
    s_clock += uint32_t(ticks);
    ModelPreloadPump();
    s_sinceFileSweep += ticks;
    if (s_sinceFileSweep >= kFileSweepInterval) {
        s_sinceFileSweep = 0;
        ModelFileSweep();
    }
    MdlMaterialsSweep();
}

void ModelViewChanged(const Vec3& eye, const Vec3& direction) {
    // If the camera looks straight up or down, the previous view stays, because `side` would have no direction.
    if (direction.x == 0 && direction.y == 0) return;
    const Vec3 back = MathVec3Normalize(-direction);  // towards the camera
    const Vec2 side = MathVec2Normalize({back.y, -back.x});
    Views().back() = {.eye = eye,
                      .facing = {{side.x, back.x, back.z * side.y, 0},
                                 {side.y, back.y, -back.z * side.x, 0},
                                 {0, back.z, side.x * back.y - side.y * back.x, 0}},
                      .upright = {{side.x, -side.y, 0, 0}, {side.y, side.x, 0, 0}, {0, 0, 1, 0}}};
}

void ModelPushView() {
    constexpr size_t kMost = 1 + 8;  // the main view, and the pictures within it
    Views().push_back(Views().back());
    EdCheck(Views().size() <= kMost);
}

void ModelPopView() {
    EdCheck(Views().size() > 1);
    Views().pop_back();
}

void ModelSetWind(const Vec3& wind) { s_wind = wind; }
