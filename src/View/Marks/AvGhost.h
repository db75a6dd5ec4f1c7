// Ghosts: models that stand in the world without an agent, as a spell's sparks, a beam, or a marker on the ground.
//
//     AvGhost spark = AvGhostCreateFromFile(file, sequence, kAvGhostOwnLength, place, kAvGhostAtMiddle);
//     AvGhostBind(spark, victim);
//
// A ghost plays one sequence and ends by itself. It is known by a number that is never used again, so it is harmless to
// keep one too long: all calls do nothing with a ghost that is gone, or was never made.
#pragma once

#include <functional>
#include <vector>

#include "Engine/Agent/Agent.h"
#include "Engine/Model/Model.h"

struct AvGhost {
    explicit operator bool() const { return number != 0; }
    bool operator==(const AvGhost&) const = default;
    uint64_t number = 0;
};

enum AvGhostFlags : uint32_t {
    kAvGhostAtMiddle = 0x1,     // of its agent, not at the feet
    kAvGhostDoesNotWait = 0x2,  // for its file to be preloaded
    kAvGhostIsOwn = 0x4,        // the player's: its sounds come before others
    kAvGhostIsKeyed = 0x8,      // it lies on the water, and AvGhostFind knows it by its agent. Not with the first
};
constexpr float kAvGhostOwnLength = 0;  // in place of seconds: that of its sequence. With kAvNever it stays

// They take a handle of their own. From a file there is none while that is being read, or if it can't be shown.
AvGhost AvGhostCreate(HModel model, uint32_t sequence, float seconds, const Vec3& position, uint32_t flags = 0);
AvGhost AvGhostCreateFromFile(uint32_t file, uint32_t sequence, float seconds, const Vec3& position,
                              uint32_t flags = 0);
AvGhost AvGhostCreateOnAgent(HModel model, uint32_t sequence, float seconds, AgentId agent, uint32_t flags = 0);

void AvGhostBind(AvGhost ghost, AgentId agent);           // it follows, at the link point that its model asks for
void AvGhostSetBeamTarget(AvGhost ghost, AgentId agent);  // it stretches from the agent that it is bound to
void AvGhostFaceAgent(AvGhost ghost, AgentId agent);
void AvGhostSetFacing(AvGhost ghost, Vec2 facing);
void AvGhostSetScale(AvGhost ghost, float scale);  // 0 leaves it
void AvGhostTint(AvGhost ghost, uint32_t team);
void AvGhostPlay(AvGhost ghost, uint32_t sequence);
void AvGhostPlayTimed(AvGhost ghost, uint32_t sequence, float seconds);  // and then it ends

// When it ends, its particles still die down.
void AvGhostSetOnEnd(AvGhost ghost, std::function<void()> onEnd);  // not called when it is released
void AvGhostExpire(AvGhost ghost, float delay);
void AvGhostRelease(AvGhost ghost);  // it is gone at once

bool AvGhostExists(AvGhost ghost);
AvGhost AvGhostFind(AgentId agent);
size_t AvGhostCount();

bool AvGhostUpdateAll(std::vector<HGrModel>& models, float seconds);  // true: it appended some
void AvGhostDestroyAll();
