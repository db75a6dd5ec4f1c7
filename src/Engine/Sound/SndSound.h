// Voices. Each sound that is played has one. It waits for its file, plays the samples or runs the script, and is
// deleted when it ends. Loops with a position in the world are managed: only the nearest of each category are heard,
// and the others are virtual, which means silent.
#pragma once

#include "Base/rtl/PriQ.h"
#include "Engine/Sound/SndCategory.h"
#include "Engine/Sound/SndRoom.h"
#include "Engine/Sound/SndScript.h"
#include "Engine/Sound/SndThread.h"

class CSndCacheImp;
class CSoundImp;

// The object behind an HSound.
struct CSoundHandle : HandleObject {
    ~CSoundHandle() override;
    CSoundImp* voice = nullptr;  // null once the sound has ended
};

// A loop that is started again on a new device.
struct SndLoopingSound {
    std::u16string file;
    CSoundHandle* owner;
    SndPlayParams params;
};

class CSoundImp {
public:
    CSoundImp(CSndCacheImp& entry, CSoundHandle* handle, const SndPlayParams& params);
    ~CSoundImp();

    // Called by the cache entry. If Start or AttachScript returns false, the caller must delete the voice.
    bool IsWaiting() const { return m_isWaiting; }
    bool PollStreamLoading();  // the first call begins to load; true: the stream is ready, or has failed
    bool Start();
    bool AttachScript(HSndScriptCode code);

    uint32_t Flags() const { return m_params.flags; }
    const SndCategory& Category() const { return m_category; }
    HSndScriptContext AttachedScript() const { return m_script; }
    float RequestedVolume() const { return SndMbToVolume(m_params.userVolume); }
    float GetLoudness() const;
    SndLoopingSound DescribeForRestart() const;
    bool HasEnded() const;
    std::optional<float> SquaredDistanceInRange() const;

    void DetachHandle();
    void SetPosition(const Vec3& position);
    void SetVolume(float volume);
    void RecomputeVolume();
    void FadeOut(uint32_t ms);  // hands the device's voice to a task that fades it out
    void MakeVirtual();
    void MakeAudible();
    void StepEnvelopes();
    void UpdateEnvironment();

    Link<CSoundImp> allLink, entryLink, finiteLink, envelopeLink, managedLink, environmentRequestLink;
    PriQNode<CSoundImp, uint32_t> stealNode, dueNode;

private:
    bool IsPlaying() const;
    void Play();
    void AdvanceEnvelopes(uint32_t ms);

    CSndCacheImp& m_entry;
    CSoundHandle* m_handle;
    SndPlayParams m_params;
    SndCategory& m_category;
    SndVoiceRef m_voice;
    Owned<HDecodeTask> m_task;
    uint32_t m_streamBytes = 0;  // 0: not a stream, or not ready yet
    Owned<HSndScriptContext> m_script;
    SndOcclusion m_occlusion;
    uint32_t m_startTime = 0, m_lastEnvelopeStep = 0, m_lastMeterStep = 0;
    bool m_isWaiting = true, m_isVirtual = false;
};

void SndCreateVoice(CSndCacheImp& entry, CSoundHandle* handle, const SndPlayParams& params);

// The steps of SndUpdate that concern voices, in their order.
void SndCheckEndedVoices();
void SndRunDueScripts();
std::vector<SndEnvironmentRequest> SndGetEnvironmentRequests();
void SndSortManagedVoices();
void SndStepEnvelopes();
void SndUpdateVoiceEnvironments();

void SndRecomputeVolumes(uint32_t channel);
void SndFadeOutAllVoices(uint32_t ms);
void SndDeleteAllVoices();
// Prepares for a new device: restarts the scripts and deletes all other voices. Returns the loops, which the caller
// starts again.
std::vector<SndLoopingSound> SndRestartScriptsAndDeleteOthers();

int32_t SndCountVoices();  // without streams, scripts and virtual voices
int32_t SndCountStreams();
int32_t SndCountScripts();
