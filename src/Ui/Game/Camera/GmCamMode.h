// The camera's modes. Each decides what the camera looks at, and what the player's mouse does.
#pragma once

#include <memory>

#include "Ui/Game/Camera/GmCamState.h"

class GmCamMode {
public:
    explicit GmCamMode(GmCamState& state) : m_state(state) {}
    GmCamMode(const GmCamMode&) = delete;
    virtual ~GmCamMode() = default;

    virtual bool Update(float seconds, AgentId subject) = 0;  // false: there is nothing to look at
    virtual void OnLeave() {}
    virtual void OnRotate(uint32_t buttons, Vec2 motion);
    virtual void OnZoom(int32_t steps);
    virtual void SetEffectActive(uint32_t /*skill*/, bool /*isActive*/) {}  // on the player's character

protected:
    // Makes the character face where the camera looks. Zooming and the free flight do this, too.
    void TurnCharacterWithView() const;

    GmCamState& m_state;
};

// Modes that follow the player's character. They look at its eyes, unless one of these effects is active.
constexpr uint32_t kGmSkillMounted = 2504;        // looks at a point ahead of the character, and high above it
constexpr uint32_t kGmSkillFixedEyeLevel = 3401;  // looks at the same height, whatever the character's size
constexpr float kGmCamEyeLevel = 0.92f;           // as a fraction of a character's height
std::unique_ptr<GmCamMode> GmCamModeFollow(GmCamState& state);
std::unique_ptr<GmCamMode> GmCamModeFastFollow(GmCamState& state);    // while the player walks by keys
std::unique_ptr<GmCamMode> GmCamModeLockedFollow(GmCamState& state);  // while the character follows the pointer
std::unique_ptr<GmCamMode> GmCamModeDuel(GmCamState& state);

// Modes in which the player only watches.
std::unique_ptr<GmCamMode> GmCamModeCinematic(GmCamState& state);
std::unique_ptr<GmCamMode> GmCamModeOrbit(GmCamState& state, AgentId corpse);
std::unique_ptr<GmCamMode> GmCamModeSpectate(GmCamState& state, AgentId subject, uint32_t marker);
std::unique_ptr<GmCamMode> GmCamModeOverview(GmCamState& state, AgentId subject, uint32_t marker);

// The developers' free flight.
std::unique_ptr<GmCamMode> GmCamModeFree(GmCamState& state);
bool GmCamFlightOnKey(GmCamState& state, uint32_t key, bool isDown);
