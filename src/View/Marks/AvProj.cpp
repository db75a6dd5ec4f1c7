#include "View/Marks/AvProj.h"

#include "Base/rtl/NameKey.h"
#include "Base/rtl/Owned.h"
#include "Engine/Map/Map.h"
#include "View/Marks/AvStreak.h"
#include "View/Stage/AvContext.h"
#include "View/Stage/AvManager.h"
#include "View/Stage/AvSound.h"

namespace {

struct Flight {
    AvProjectile launch;
    AvArc arc;
    Owned<HModel> model;
    float time = 0;
};
std::vector<Flight>& s_flights = *new std::vector<Flight>;

Vec2 FlatWay(const Vec3& from, const Vec3& to) { return {to.x - from.x, to.y - from.y}; }

void Place(const Flight& flight) {
    const AvArc& arc = flight.arc;
    const Vec3 along =
        MathVec3Normalize({arc.velocity.x, arc.velocity.y, 2 * arc.gravity * flight.time + arc.velocity.z});
    // Perpendicular to `along`. The z axis points down.
    const Vec3 up = MathVec3Normalize({along.x * along.z, along.y * along.z, -(along.x * along.x + along.y * along.y)});
    const ModelOrientation turn = ModelMakeOrientation(along * (flight.launch.fliesBackwards ? -1 : 1), up);
    ModelSetPosition(flight.model, flight.launch.start + arc.OffsetFromStart(flight.time), turn.forward, turn.up);
}

// Returns false when the projectile has landed.
bool Fly(Flight& flight, std::vector<HGrModel>& models, float seconds) {
    AvProjectile& launch = flight.launch;
    const bool hasBeenDrawn = flight.time > 0;
    flight.time += seconds;
    if (const float secondsLate = flight.time - launch.seconds; secondsLate > 0) {
        if (secondsLate < 1)  // silent if the last frame took much too long
            AvPlayModelSound(
                flight.model, AvModelSound::kImpact,
                {.position = launch.start + flight.arc.OffsetFromStart(launch.seconds), .isImportant = false});
        return false;
    }
    Place(flight);
    ModelUpdate(flight.model, &models, seconds);
    // A streak begins at link points of the model. Their places aren't known before it has been drawn.
    if (hasBeenDrawn && launch.streak) {
        AvStreakCreate(launch.streak, flight.model, launch.seconds - flight.time);
        launch.streak = 0;
    }
    return true;
}

}  // namespace

std::optional<AvArc> AvProjSolveArc(const Vec3& start, const Vec3& target, float seconds,
                                    std::span<const Vec3> ground) {
    constexpr float kUsualGravity = 720, kMostGravity = 7200, kMostClimb = 5000, kFlatShotSeconds = 0.25f;
    if (ground.size() < 2) return {};
    const float speed = Vec2Length(FlatWay(start, ground.back())) / seconds;  // ground.back() is below the target
    const float drop = std::min(ground.back().z, target.z) - start.z;         // to the higher of the two: z points down
    const Vec2 along = MathVec2Normalize(FlatWay(start, target)) * speed;
    auto arcWith = [&](float gravity) {
        return AvArc{{along.x, along.y, drop / seconds - gravity * seconds}, gravity};
    };

    AvArc arc = arcWith(kUsualGravity);
    const size_t obstacles = seconds > kFlatShotSeconds ? ground.size() - 1 : 0;
    for (size_t i = 1; i < obstacles; ++i) {
        const float t = Vec2Length(FlatWay(start, ground[i])) / speed, z = ground[i].z - start.z;
        if (!(t > 0 && t < seconds && arc.OffsetFromStart(t).z > z)) continue;
        const float gravityThroughPoint = (z - t * drop / seconds) / (t * (t - seconds));
        arc = arcWith(std::min(gravityThroughPoint, kMostGravity));
    }
    // Place needs a finite square, to normalize the velocity.
    const bool isPossible = speed > 0 && std::isfinite(speed * speed) && std::abs(arc.velocity.z) <= kMostClimb;
    return isPossible ? std::optional(arc) : std::nullopt;
}

bool AvProjLaunch(const AvProjectile& projectile) {
    constexpr float kShortest = 12;
    constexpr uint32_t kFlying = NameKey("iarrfly");
    const Vec3 &start = projectile.start, &target = projectile.target;
    const float seconds = projectile.seconds;
    const float distance = Vec2Length(FlatWay(start, target));
    const bool isInRange = distance >= kShortest && distance <= kAvViewDistance;
    if (!AvWorldIsDrawn() || !(seconds > 0) || !isInRange || !AvPreloadModelFile(projectile.file)) return false;

    const std::optional<AvArc> arc =
        AvProjSolveArc(start, target, seconds, MapQueryTerrainLine({start.x, start.y}, {target.x, target.y}));
    Owned model(arc ? AvCreateEffectModel(projectile.file, start) : nullptr);
    if (!model) return false;
    ModelPlaySequence(model, kFlying, kModelPlayAtOnce | kModelPlayOnce);
    s_flights.push_back({projectile, *arc, std::move(model)});
    return true;
}

void AvProjDraw(std::vector<HGrModel>& models, float seconds) {
    for (Flight& flight : s_flights)
        if (!Fly(flight, models, seconds)) flight.model.Reset();
    std::erase_if(s_flights, [](const Flight& flight) { return !flight.model; });
}

size_t AvProjCount() { return s_flights.size(); }
void AvProjShutdown() { s_flights.clear(); }
