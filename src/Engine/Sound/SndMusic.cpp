#include "Engine/Sound/SndMusic.h"

#include "Base/rtl/Log.h"
#include "Engine/Sound/SndCategory.h"
#include "Engine/Sound/SndPlugin.h"
#include "Engine/Sound/SndScript.h"
#include "Engine/Sound/SndThread.h"

namespace {

constexpr uint32_t kKey = HandleKey("amus");
constexpr uint32_t kUsualFade = 1000, kLongestFade = 3500, kStepInterval = 50;  // in ms

std::array<int32_t, 3> s_transition;

class SndMusicStream;
struct MusicHandle : HandleObject {
    ~MusicHandle() override;
    SndMusicStream* stream = nullptr;
};

class SndMusicStream {
public:
    SndMusicStream(MusicHandle& owner, const char16_t* name, const SndPlayParams& params)
        : handle(&owner), m_name(name), m_params(params) {
        owner.stream = this;
        m_params.flags |= kSndStreamed | kSndHasCategory;
        m_params.category = kSndCategoryMusic;
        if (!(m_params.flags & kSndHasVolume)) m_params.baseVolume = 0;
    }
    ~SndMusicStream() {
        if (handle) handle->stream = nullptr;
    }

    bool HasEnded() const { return m_state == State::kEnded; }
    bool MayBeInterrupted() const { return !(m_params.flags & kSndNextMusicWaits); }
    void Step() {
        if (m_state == State::kUnopened)
            m_state = Open();
        else if (m_state == State::kStarting)
            m_state = m_task ? AwaitVoice() : AwaitFile();
        else if (m_state == State::kPlaying)
            KeepPlaying();
    }
    void Stop(uint32_t fadeMs = kUsualFade) {
        if (m_state == State::kStopping || m_state == State::kEnded) return;
        if (m_voice && SndDevice().IsPlaying(m_voice.get()))
            SndFadeTaskCreate(std::move(m_voice), fadeMs, m_params.volume);
        m_voice.reset();
        if (!m_task) {
            m_state = State::kEnded;
            return;
        }
        m_state = State::kStopping;  // the next piece begins once the task is destroyed
        SndDecodeTaskSetCallback(m_task, [this] { m_state = State::kEnded; });
    }
    void SetUserVolume(int32_t mb) {
        m_params.userVolume = mb;
        RecomputeVolume();
    }
    void RecomputeVolume() {
        m_params.volume = SndComputeVolume(m_params);
        if (m_voice) SndDevice().SetVolume(m_voice.get(), m_params.volume);
    }

    Link<SndMusicStream> link;
    MusicHandle* handle;

private:
    enum class State { kUnopened, kStarting, kPlaying, kStopping, kEnded };

    State Open() {
        const SndMusicState state = {.mode = SndGetMusicMode(),
                                     .mapMusic = SndGetGlobalValue(kSndKeyMapMusic),
                                     .transition = {s_transition[0], s_transition[1], s_transition[2]}};
        const uint32_t play = m_params.flags & kSndMusicFromFile ? 0 : SndPluginStart(state);
        if (play) {
            m_params.baseVolume = SndPluginGetVolume(play);
            m_task.Reset(SndPluginTaskCreate(play));
            return State::kStarting;
        }
        int error = 0;
        m_file.Reset(FileOpen(m_name.c_str(), kFileRead, &error));
        if (m_file) return State::kStarting;
        LogPrintf(kLogProblem, "Music '%s' failed to open (%d)", FileNameForLog(m_name.c_str()).c_str(), error);
        return State::kEnded;
    }
    State AwaitFile() {
        if (!FileIsReady(m_file)) return State::kStarting;
        auto data = std::make_shared<SndFileData>(std::move(m_file));
        if (data->Bytes().empty() || SndIsScript(data->Bytes())) return State::kEnded;
        m_task.Reset(SndDecodeTaskCreate(data, kSndStreamed));
        return State::kStarting;
    }
    State AwaitVoice() {
        std::optional<SndDecoded> decoded = SndDecodeTaskPoll(m_task);
        if (!decoded) return State::kStarting;
        if (!decoded->voice) return State::kEnded;
        StepEnvelope(0);
        RecomputeVolume();  // also needed without an envelope
        m_voice = std::move(decoded->voice);
        SndDevice().Play(m_params, decoded->format, m_voice.get());
        m_lastStep = SndTimeOfUpdate();
        return State::kPlaying;
    }
    void KeepPlaying() {
        const uint32_t ms = SndTimeOfUpdate() - m_lastStep;
        if (ms >= kStepInterval) {
            m_lastStep = SndTimeOfUpdate();
            StepEnvelope(ms);
        }
        if (!SndDevice().IsPlaying(m_voice.get())) Stop();
    }
    void StepEnvelope(uint32_t ms) {
        if (!(m_params.flags & kSndVolumeEnvelope)) return;
        m_params.baseVolume = int32_t(m_params.volumeEnvelope.Advance(ms));
        if (m_params.volumeEnvelope.IsOver()) m_params.flags &= ~kSndVolumeEnvelope;
        RecomputeVolume();
    }

    const std::u16string m_name;
    SndPlayParams m_params;
    State m_state = State::kUnopened;
    Owned<HFile> m_file;
    Owned<HDecodeTask> m_task;
    SndVoiceRef m_voice;
    uint32_t m_lastStep = 0;
};

List<SndMusicStream, &SndMusicStream::link> s_streams;  // the current piece, then those that are waiting

MusicHandle::~MusicHandle() {
    if (!stream) return;
    stream->handle = nullptr;
    stream->Stop();
}

MusicHandle& Get(HMusic music) {
    EdCheck(music);
    return *HandleGet<MusicHandle>(music, kKey);
}

}  // namespace

HMusic SndMusicOpen(const char16_t* fileName, const SndPlayParams& params) {
    EdCheck(!(params.flags & kSndNoHandle));
    auto* handle = new MusicHandle;
    if (!SndIsOff()) {
        if (SndMusicStream* current = s_streams.First(); current && current->MayBeInterrupted()) current->Stop();
        for (SndMusicStream* stream : s_streams)
            // Waiting streams that have ended are deleted, so that they can't pile up.
            if (stream != s_streams.First() && stream->HasEnded()) delete stream;
        s_streams.InsertLast(new SndMusicStream(*handle, fileName, params));
    }
    return HandleCreate<HMusic>(handle, "HMusic", kKey);
}

bool SndMusicIsPlaying(HMusic music) { return Get(music).stream != nullptr; }

void SndMusicSetVolume(HMusic music, float volume) {
    if (SndMusicStream* stream = Get(music).stream) stream->SetUserVolume(SndVolumeToMb(volume));
}

void SndMusicSetTransition(const std::array<int32_t, 3>& values) { s_transition = values; }
void SndMusicStop() { SndMusicFadeOut(kUsualFade); }

void SndMusicFadeOut(uint32_t ms) {
    while (s_streams.Last() != s_streams.First()) delete s_streams.Last();
    if (SndMusicStream* current = s_streams.First()) current->Stop(std::min(ms, kLongestFade));
}

void SndMusicDestroyAll() {
    while (SndMusicStream* stream = s_streams.First()) delete stream;
}

void SndMusicOnChannelChanged(uint32_t channel) {
    if (channel == kSndChannelMusic && !s_streams.IsEmpty()) s_streams.First()->RecomputeVolume();
}

void SndMusicUpdate() {
    SndMusicStream* current = s_streams.First();
    if (!current) return;
    current->Step();
    if (!current->HasEnded()) return;
    delete current;
    while (s_streams.First() != s_streams.Last()) delete s_streams.First();
}
