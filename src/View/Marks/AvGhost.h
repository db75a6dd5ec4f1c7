// Ghosts: visual effects without an agent, such as a spell's sparks, a beam, or a marker on the ground. Each is a model
// that stands in the world.
//
//     AvVfx spark = AvGhostCreateFromFile(file, sequence, kAvUntilSequenceEnds, place, kAvGhostAtMiddle);
//     AvGhostBind(spark, victim);
//
// A ghost plays one sequence and then ends by itself. An AvVfx may be kept longer: its number is never used again,
// and all functions ignore ghosts that have ended or were never created.
#pragma once

#include <functional>
#include <vector>

#include "Client/Agent/Agent.h"
#include "Engine/Model/Model.h"

struct AvVfx {
    explicit operator bool() const { return number != 0; }
    bool operator==(const AvVfx&) const = default;
    uint64_t number = 0;
};

enum AvGhostFlags : uint32_t {
    kAvGhostAtMiddle = 0x1,     // at its agent's middle, not at the feet
    kAvGhostDoesNotWait = 0x2,  // created even if its file isn't preloaded yet
    kAvGhostIsOwn = 0x4,        // the player's: its sounds take precedence over others
    kAvGhostIsWake = 0x8,       // lies on the water, and AvGhostFind finds it by its agent; not with kAvGhostAtMiddle
};
// A value for `seconds`: the ghost lasts as long as its sequence. With kAvNever, it doesn't end by itself.
constexpr float kAvUntilSequenceEnds = 0;

// A ghost keeps its own handle of the model, which has to be at `position` already. AvGhostCreateFromFile returns an
// empty ghost while the file is being read, or if it can't be shown.
AvVfx AvGhostCreate(HModel model, uint32_t sequence, float seconds, const Vec3& position, uint32_t flags = 0);
AvVfx AvGhostCreateFromFile(uint32_t file, uint32_t sequence, float seconds, const Vec3& position, uint32_t flags = 0);
AvVfx AvGhostCreateOnAgent(HModel model, uint32_t sequence, float seconds, AgentId agent, uint32_t flags = 0);

// The ghost follows the agent, at the link point that the ghost's model asks for.
void AvGhostBind(AvVfx ghost, AgentId agent);
// Makes the ghost a beam, from the agent that it follows to `agent`.
void AvGhostSetBeamTarget(AvVfx ghost, AgentId agent);
void AvGhostFaceAgent(AvVfx ghost, AgentId agent);
void AvGhostSetFacing(AvVfx ghost, Vec2 facing);
void AvGhostSetScale(AvVfx ghost, float scale);  // 0 leaves the scale unchanged
void AvGhostTint(AvVfx ghost, uint32_t team);
void AvGhostPlay(AvVfx ghost, uint32_t sequence);
void AvGhostPlayTimed(AvVfx ghost, uint32_t sequence, float seconds);  // the ghost ends afterwards

// A ghost that ends stays until its last particles are gone. `onEnd` is called before they fade, but not by
// AvGhostRelease.
void AvGhostSetOnEnd(AvVfx ghost, std::function<void()> onEnd);
void AvGhostExpire(AvVfx ghost, float delay);
void AvGhostRelease(AvVfx ghost);  // removes the ghost at once

bool AvGhostExists(AvVfx ghost);  // also true while the last particles fade
AvVfx AvGhostFind(AgentId agent);
size_t AvGhostCount();

bool AvGhostUpdateAll(std::vector<HGrModel>& models, float seconds);  // returns true if `models` has grown
void AvGhostDestroyAll();
