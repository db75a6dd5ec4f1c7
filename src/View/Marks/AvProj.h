// Projectiles: models that fly in an arc, high enough to clear the ground. They hit nothing and tell nobody; whoever
// launches one times its arrival himself.
#pragma once

#include "Engine/Model/Model.h"

struct AvProjectile {
    uint32_t file;
    Vec3 start, target;
    float seconds;
    uint32_t streak = 0;  // a row of ConstStreakGet
    bool fliesBackwards = false;
};
// False: there is none. It is too near or too far, its file isn't ready, or no arc leads there.
bool AvProjLaunch(const AvProjectile& projectile);
void AvProjDraw(std::vector<HGrModel>& models, float seconds);
size_t AvProjCount();
void AvProjShutdown();

struct AvArc {
    Vec3 OffsetAt(float t) const { return {velocity.x * t, velocity.y * t, t * (gravity * t + velocity.z)}; }

    Vec3 velocity;
    float gravity;
};
// `ground` is the terrain under the way, from the start to the target.
std::optional<AvArc> AvProjSolveArc(const Vec3& start, const Vec3& target, float seconds, std::span<const Vec3> ground);
