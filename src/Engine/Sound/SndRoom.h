// How the surroundings change sounds: the reverb around the listener, and the walls between the listener and each
// voice.
#pragma once

#include <optional>
#include <span>

#include "Engine/Sound/Device/SndEnvironment.h"
#include "Engine/Sound/Device/SndParams.h"

// A reverb preset that a script asks for. Its weight is the volume at which the script's owner plays the script.
struct SndEnvironmentRequest {
    uint32_t preset;
    float weight;
};
constexpr size_t kSndMostEnvironmentRequests = 4;

uint32_t SndCountEnvironments();
void SndBlendEnvironments(std::span<const SndEnvironmentRequest> requests);
const SndEnvironment& SndGetEnvironment();
void SndSendEnvironment();  // to the device, if the player has turned on environment effects
void SndSetEnvironmentOff();
void SndEnvironmentsShutdown();

void SndGlobalOcclusionFade(float target, uint32_t ms);  // muffles all sounds; 1: not at all
void SndOcclusionStep();                                 // once a frame, before the voices are updated

// How the surroundings change one voice: its reverb, and the walls that muffle it.
class SndOcclusion {
public:
    const SndVoiceEnvironment& Update(const Vec3& position, int32_t roomSend);

private:
    float ShareThroughWalls(const Vec3& position);

    SndVoiceEnvironment m_environment;
    std::optional<uint32_t> m_nextWallCheck;  // when to look for walls again; nothing before the first check
    float m_target = 1;                       // the latest result of ShareThroughWalls, which the volume approaches
};
