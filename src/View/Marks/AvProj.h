// Projectiles: models that fly in an arc, high enough to clear the ground. They don't detect hits, and send no notices:
// the caller has to time the arrival itself.
#pragma once

#include "Engine/Model/Model.h"

struct AvProjectile {
    uint32_t file;
    Vec3 start, target;
    float seconds;
    uint32_t streak = 0;  // a row of ConstStreakGet
    bool fliesBackwards = false;
};
// Returns false if no projectile is launched: the target is too near or too far, the file isn't ready, no arc leads
// there, or nothing is drawn.
bool AvProjLaunch(const AvProjectile& projectile);
void AvProjDraw(std::vector<HGrModel>& models, float seconds);
size_t AvProjCount();
void AvProjShutdown();

struct AvArc {
    Vec3 OffsetFromStart(float seconds) const {
        return {velocity.x * seconds, velocity.y * seconds, seconds * (gravity * seconds + velocity.z)};
    }

    Vec3 velocity;
    float gravity;  // half of the downward acceleration
};
// `ground` has the points of the terrain below the flight, from the start to the target.
std::optional<AvArc> AvProjSolveArc(const Vec3& start, const Vec3& target, float seconds, std::span<const Vec3> ground);
