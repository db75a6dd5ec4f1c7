// What the place does to sounds: the reverb around the listener, and the walls between him and each voice.
#pragma once

#include <optional>
#include <span>

#include "Engine/Sound/Device/SndEnvironment.h"
#include "Engine/Sound/Device/SndParams.h"

// Scripts ask for one of the presets; it counts by how loud their owner plays them.
struct SndEnvironmentSource {
    uint32_t preset;
    float weight;
};
constexpr size_t kSndMostEnvironmentSources = 4;

uint32_t SndCountEnvironments();
void SndBlendEnvironments(std::span<const SndEnvironmentSource> sources);
const SndEnvironment& SndGetEnvironment();
void SndSendEnvironment();  // to the device, if the player wants it
void SndSetEnvironmentOff();
void SndEnvironmentsShutdown();

void SndGlobalOcclusionFade(float target, uint32_t ms);  // muffles all
void SndOcclusionStep();                                 // every frame, before the voices

// One voice's share of the room, and what stands in its way.
class SndOcclusion {
public:
    const SndVoiceEnvironment& Update(const Vec3& position, int32_t roomSend);

private:
    float Look(const Vec3& position);

    SndVoiceEnvironment m_environment;
    std::optional<uint32_t> m_nextLook;
    float m_target = 1;
};
