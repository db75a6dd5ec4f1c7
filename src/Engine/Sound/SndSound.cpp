#include "Engine/Sound/SndSound.h"

#include <algorithm>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Sound/SndCache.h"

namespace {

constexpr uint32_t kMostVoices = 256, kMostScripts = 1024;
constexpr uint32_t kEnvelopes = kSndVolumeEnvelope | kSndPitchEnvelope | kSndPanEnvelope;

List<CSoundImp, &CSoundImp::allLink> s_all;
// All voices except scripts and virtual ones, the least important first.
PriQ<CSoundImp, &CSoundImp::stealNode, std::less<>> s_voices;
PriQ<CSoundImp, &CSoundImp::dueNode, TimeBefore> s_scripts;
List<CSoundImp, &CSoundImp::finiteLink> s_finite;  // voices that end by themselves
List<CSoundImp, &CSoundImp::envelopeLink> s_enveloped;
List<CSoundImp, &CSoundImp::managedLink> s_managed;
// Voices whose scripts ask for a reverb, the latest request last.
List<CSoundImp, &CSoundImp::environmentRequestLink> s_environmentRequests;
int32_t s_streams;         // how many of s_voices are streams
CSoundImp* s_scriptVoice;  // the voice whose script is running; null if a watcher has deleted it

// From 0 for background sounds to 6 for loops. Interface, music and speech have 3 to 5, in the order of SndChannel.
uint32_t StealingPriority(uint32_t flags) {
    const uint32_t channel = flags & kSndChannelMask;
    if (flags & kSndLoop) return 6;
    if (channel >= kSndChannelInterface) return channel + 1;
    return flags & kSndImportant ? 2 : channel;
}

// Makes room for `voice`, which is already in the queue, by deleting the least important voice. Returns false if no
// older voice is less important.
bool SndAdmitVoice(const CSoundImp& voice) {
    if (s_voices.Count() < kMostVoices) return true;
    if (voice.stealNode.priority <= s_voices.First()->stealNode.priority) return false;
    delete s_voices.First();
    return true;
}

}  // namespace

CSoundHandle::~CSoundHandle() {
    CSoundImp* owned = voice;
    if (!owned) return;
    owned->DetachHandle();
    if (owned->Flags() & kSndLoop || owned->AttachedScript()) delete owned;
}

CSoundImp::CSoundImp(CSndCacheImp& entry, CSoundHandle* handle, const SndPlayParams& params)
    : m_entry(entry),
      m_handle(handle),
      m_params(params),
      m_category(SndCategoryGet(params.flags & kSndHasCategory ? params.category : kSndCategoryDefault)) {
    if (handle) handle->voice = this;
    if (!(Flags() & kSndHasCategory)) m_params.category = kSndCategoryDefault;
    m_params.flags |= kSndHasCategory;
    if (!(Flags() & kSndHasVolume)) m_params.baseVolume = 0;
    // The background's number is 0, so this replaces the channel.
    if ((Flags() & kSndChannelMask) == kSndChannelBackground) m_params.flags |= m_category.channel;
    AdvanceEnvelopes(0);
    RecomputeVolume();

    entry.AddVoice(*this);
    s_all.InsertLast(this);
    s_voices.Insert(this, StealingPriority(Flags()));
    if (Flags() & (kEnvelopes | kSndMetered)) s_enveloped.InsertLast(this);
}

CSoundImp::~CSoundImp() {
    DetachHandle();
    if (s_scriptVoice == this) s_scriptVoice = nullptr;
    // The stream's task keeps the device's voice for a while, so silence it now.
    if (m_task && m_voice) SndDevice().SetVolume(m_voice.get(), kSndSilence);
    if (m_streamBytes && !m_isVirtual) --s_streams;
    m_entry.ReleaseBytes(m_streamBytes);
    m_entry.RemoveVoice(*this);
    if (Flags() & kSndCounted) --m_category.playing;
    if (stealNode.IsQueued()) s_voices.Remove(this);
    if (dueNode.IsQueued()) s_scripts.Remove(this);
}

void CSoundImp::DetachHandle() {
    if (!m_handle) return;
    m_handle->voice = nullptr;
    m_handle = nullptr;
}

bool CSoundImp::PollStreamLoading() {
    const bool isFirstCall = !(Flags() & kSndStreamed);
    if (isFirstCall) m_task.Reset(m_entry.CreateStreamTask(Flags()));
    m_params.flags |= kSndStreamed;
    if (m_voice || !m_task) return true;
    std::optional<SndDecoded> stream = SndDecodeTaskPoll(m_task);
    if (!stream) return false;
    m_entry.NoteStream(*stream);
    m_voice = std::move(stream->voice);
    m_streamBytes = stream->bytes;
    if (m_streamBytes) ++s_streams;
    return true;
}

bool CSoundImp::Start() {
    m_isWaiting = false;
    m_startTime = m_lastEnvelopeStep = m_lastMeterStep = SndTimeOfUpdate();
    if (m_entry.GetFormat().channels > 1) m_params.flags &= ~(kSnd3d | kSndMoving);  // stereo has no position
    if (Flags() & kSnd3d && Flags() & kSndLoop) {
        s_managed.InsertLast(this);
        MakeVirtual();
        return true;
    }
    if (!m_entry.IsStreamed() && !SquaredDistanceInRange()) return false;
    if (m_category.playing >= m_category.cap || !SndAdmitVoice(*this)) return false;
    if (!m_voice) m_voice = m_entry.NewPlayableVoice();
    if (!m_voice) return false;

    m_params.flags |= kSndCounted;
    ++m_category.playing;
    if (!(Flags() & kSndLoop)) s_finite.InsertLast(this);
    Play();
    return true;
}

void CSoundImp::Play() {
    m_params.volume = SndComputeVolume(m_params);
    if (Flags() & kSnd3d) {
        UpdateEnvironment();
        SndApplyPositionsSoon();
    }
    SndDevice().Play(m_params, m_entry.GetFormat(), m_voice.get());
}

bool CSoundImp::AttachScript(HSndScriptCode code) {
    if (s_scripts.Count() >= kMostScripts) {
        LogPrintfOnce(kLogProblem, __FILE__, __LINE__, "Sound: Too many scripts for '%s'",
                      FileNameForLog(m_entry.name.c_str()).c_str());
        return false;
    }
    m_isWaiting = false;
    m_script.Reset(SndScriptContextCreate(code, m_params));
    s_voices.Remove(this);
    s_scripts.Insert(this, SndTimeOfUpdate());
    return true;
}

bool CSoundImp::IsPlaying() const {
    return m_isVirtual || m_script || (m_voice && SndDevice().IsPlaying(m_voice.get()));
}

bool CSoundImp::HasEnded() const {
    return Flags() & kSndLoopForTime ? SndTimeOfUpdate() - m_startTime >= m_params.playTime : !IsPlaying();
}

float CSoundImp::GetLoudness() const { return m_script ? SndScriptGetLevel(m_script) : m_entry.GetLoudness(); }

SndLoopingSound CSoundImp::DescribeForRestart() const {
    SndLoopingSound loop = {m_entry.name, m_handle, m_params};
    loop.params.flags &= ~(kSndStreamed | kSndCounted);
    return loop;
}

std::optional<float> CSoundImp::SquaredDistanceInRange() const {
    if (!(Flags() & kSnd3d)) return 0;
    const float squared = Vec3LengthSquared(m_params.position - SndListenerPosition());
    // The limit already contains the scale of the distance model, so a sound's own scale makes it much larger.
    const float scale = Flags() & kSndHasDistanceScale ? m_params.distanceScale : 1;
    if (squared < SndMaxDistanceSquared() * scale * scale) return squared;
    return {};
}

void CSoundImp::SetPosition(const Vec3& position) {
    if (!(Flags() & kSndMoving)) return;
    if (Vec3LengthSquared(position - m_params.position) < SndGetPreset().moveThreshold) return;
    m_params.position = position;
    SndApplyPositionsSoon();
    if (m_voice) SndDevice().SetPosition(m_voice.get(), position);
    if (m_script) SndScriptSetPosition(m_script, position);
}

void CSoundImp::SetVolume(float volume) {
    m_params.userVolume = SndVolumeToMb(volume);
    RecomputeVolume();
    if (m_script) SndScriptSetVolume(m_script, volume);
}

void CSoundImp::RecomputeVolume() {
    const int32_t volume = m_isVirtual ? kSndSilence : SndComputeVolume(m_params);
    if (Assign(m_params.volume, volume) && m_voice) SndDevice().SetVolume(m_voice.get(), volume);
}

void CSoundImp::FadeOut(uint32_t ms) {
    if (m_voice && !m_isVirtual) SndFadeTaskCreate(std::move(m_voice), ms, m_params.volume);
}

// Silences the voice, but keeps it. A stream plays on silently, because it couldn't be resumed later.
void CSoundImp::MakeVirtual() {
    if (std::exchange(m_isVirtual, true)) return;
    s_voices.Remove(this);
    if (m_streamBytes)
        --s_streams;
    else
        m_voice.reset();
    RecomputeVolume();
}

void CSoundImp::MakeAudible() {
    if (!std::exchange(m_isVirtual, false)) return;
    s_voices.Insert(this, StealingPriority(Flags()));
    if (m_streamBytes) ++s_streams;
    if (IsPlaying()) return RecomputeVolume();  // a stream that has played on silently
    if (!m_voice) m_voice = m_entry.NewPlayableVoice();
    if (m_voice) return Play();
    MakeVirtual();       // the device has no room: the next update of the listener tries again
    m_entry.LoadSoon();  // because NewPlayableVoice has given up the decoded file
}

void CSoundImp::AdvanceEnvelopes(uint32_t ms) {
    // Updates `value`, and returns whether to send it to the device.
    auto advance = [&]<class Value>(uint32_t flag, SndEnvelope& envelope, Value& value) {
        if (!(Flags() & flag)) return false;
        value = Value(envelope.Advance(ms));
        if (envelope.IsOver()) m_params.flags &= ~flag;
        return m_voice != nullptr;
    };
    if (advance(kSndVolumeEnvelope, m_params.volumeEnvelope, m_params.baseVolume)) RecomputeVolume();
    if (advance(kSndPitchEnvelope, m_params.pitchEnvelope, m_params.pitch))
        SndDevice().SetFrequency(m_voice.get(), uint32_t(m_params.pitch * float(m_entry.GetFormat().rate)));
    if (advance(kSndPanEnvelope, m_params.panEnvelope, m_params.pan)) SndDevice().SetPan(m_voice.get(), m_params.pan);
}

void CSoundImp::StepEnvelopes() {
    if (m_isWaiting) return;
    const uint32_t envelopeMs = SndTimeOfUpdate() - m_lastEnvelopeStep, meterMs = SndTimeOfUpdate() - m_lastMeterStep;
    if (m_voice && envelopeMs >= SndGetPreset().stepInterval) {
        m_lastEnvelopeStep = SndTimeOfUpdate();
        AdvanceEnvelopes(envelopeMs);
    }
    // SndUpdate may run twice within a millisecond. The meter then waits for the next update.
    if (Flags() & kSndMetered && meterMs > 0 && IsPlaying()) {
        m_lastMeterStep = SndTimeOfUpdate();
        m_entry.StepMeter(meterMs);
    }
    if (!(Flags() & (kEnvelopes | kSndMetered))) envelopeLink.Unlink();
}

void CSoundImp::UpdateEnvironment() {
    if (m_voice && Flags() & kSnd3d)
        SndDevice().SetVoiceEnvironment(m_voice.get(), m_occlusion.Update(m_params.position, m_category.effects));
}

void SndCreateVoice(CSndCacheImp& entry, CSoundHandle* handle, const SndPlayParams& params) {
    new CSoundImp(entry, handle, params);  // the voice adds itself to the lists
}

// Deletes voices that have ended. Asking the device takes time, so this stops at the first voice that is still playing,
// and moves it to the end of the list.
void SndCheckEndedVoices() {
    while (CSoundImp* voice = s_finite.First()) {
        if (!voice->HasEnded()) return s_finite.InsertLast(voice);
        delete voice;
    }
}

void SndRunDueScripts() {
    while (CSoundImp* first = s_scripts.First()) {
        const uint32_t dueTime = first->dueNode.priority;
        if (TimeBefore()(SndTimeOfUpdate(), dueTime)) return;
        s_scriptVoice = first;
        const Owned script(HandleDuplicate(s_scriptVoice->AttachedScript()));
        const uint32_t wait = SndScriptRun(script);
        CSoundImp* voice = std::exchange(s_scriptVoice, nullptr);
        if (!voice) continue;
        if (SndScriptTakeEnvironmentRequest(script)) s_environmentRequests.InsertLast(voice);
        if (wait)
            s_scripts.SetPriority(voice, SndTimeOfUpdate() + wait);
        else
            delete voice;
    }
}

std::vector<SndEnvironmentRequest> SndGetEnvironmentRequests() {
    std::vector<SndEnvironmentRequest> requests;
    // If there are too many, only the oldest requests count.
    for (const CSoundImp* voice : s_environmentRequests)
        if (requests.size() < kSndMostEnvironmentRequests)
            requests.push_back({SndScriptGetEnvironment(voice->AttachedScript()), voice->RequestedVolume()});
    return requests;
}

void SndSortManagedVoices() {
    struct Candidate {
        const SndCategory* category;
        float squaredDistance;
        CSoundImp* voice;
    };
    static std::vector<Candidate> s_candidates;
    s_candidates.clear();
    for (CSoundImp* voice : s_managed) {
        if (std::optional<float> squared = voice->SquaredDistanceInRange())
            s_candidates.push_back({&voice->Category(), *squared, voice});
        else
            voice->MakeVirtual();
    }
    std::ranges::sort(s_candidates, {}, [](const Candidate& c) { return std::pair(c.category, c.squaredDistance); });
    const SndCategory* category = nullptr;
    uint32_t rank = 0;
    for (const Candidate& candidate : s_candidates) {
        if (Assign(category, candidate.category)) rank = 0;
        if (rank < category->cap)
            candidate.voice->MakeAudible();
        else
            candidate.voice->MakeVirtual();
        ++rank;
    }
}

void SndStepEnvelopes() {
    for (CSoundImp* voice : s_enveloped) voice->StepEnvelopes();
}

void SndUpdateVoiceEnvironments() {
    SndOcclusionStep();
    for (uint32_t i = 0; i < s_voices.Count(); ++i) s_voices[i]->UpdateEnvironment();
}

void SndRecomputeVolumes(uint32_t channel) {
    for (CSoundImp* voice : s_all)
        if ((voice->Flags() & kSndChannelMask) == channel) voice->RecomputeVolume();
}

void SndFadeOutAllVoices(uint32_t ms) {
    for (CSoundImp* voice : s_all) voice->FadeOut(ms);
}

void SndDeleteAllVoices() {
    while (CSoundImp* voice = s_all.First()) delete voice;
}

// Restarting a script deletes the voices that it has started, wherever they are in the lists. So both loops always take
// the first voice that remains.
std::vector<SndLoopingSound> SndRestartScriptsAndDeleteOthers() {
    decltype(s_all) scripts, others;
    while (CSoundImp* voice = s_all.First()) {
        if (!voice->AttachedScript()) {
            others.InsertLast(voice);
            continue;
        }
        scripts.InsertLast(voice);
        s_scripts.SetPriority(voice, SndTimeOfUpdate());
        SndScriptRestart(voice->AttachedScript());
    }
    s_all.Splice(scripts.First(), scripts.Last());

    std::vector<SndLoopingSound> loops;
    while (CSoundImp* voice = others.First()) {
        if (voice->Flags() & kSndLoop) loops.push_back(voice->DescribeForRestart());
        delete voice;
    }
    return loops;
}

int32_t SndCountVoices() { return int32_t(s_voices.Count()) - s_streams; }
int32_t SndCountStreams() { return s_streams; }
int32_t SndCountScripts() { return int32_t(s_scripts.Count()); }
