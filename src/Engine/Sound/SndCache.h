// The sound cache. It has an entry for each combination of a file and the kind of buffer that it is played from. A
// small file is decoded once, and each play duplicates the result. A large file stays encoded, and each play streams
// it. While the cache is over its budget, entries without voices are removed, the longest idle first.
#pragma once

#include <variant>

#include "Engine/Sound/SndSound.h"

// An entry adds itself to the cache. Entries without voices are deleted by the functions at the end of this header.
class CSndCacheImp {
public:
    CSndCacheImp(const char16_t* name, uint32_t flags);
    ~CSndCacheImp();

    void AddVoice(CSoundImp& voice);
    void RemoveVoice(CSoundImp& voice);
    bool HasVoices() const { return !m_voices.IsEmpty(); }
    void PollLoadingAndStartVoices();  // continues loading; starts the waiting voices once there is something to play
    void LoadSoon();

    const SndFormat& GetFormat() const { return m_format; }
    bool HasScript() const { return Get<Owned<HSndScriptCode>>(); }
    bool IsStreamed() const { return Get<SndFileRef>(); }
    SndVoiceRef NewPlayableVoice();
    HDecodeTask CreateStreamTask(uint32_t voiceFlags);
    void NoteStream(const SndDecoded& stream);  // a stream without a voice marks the file as unplayable
    void ReleaseBytes(uint32_t bytes);

    void StepMeter(uint32_t ms);
    float GetLoudness() const { return m_loudness; }

    Link<CSndCacheImp> pendingLink, idleLink;
    const std::u16string name;
    const uint32_t bufferFlags;

private:
    // The stages of loading: at first nothing, then the file while it is being read, then the task that decodes it. The
    // last four types are the possible results: a decoded sound, a file to stream, a script, or Unplayable.
    struct NotLoaded {};   // the next PollLoadingAndStartVoices() opens the file
    struct Unplayable {};  // the file can't be played
    using Content = std::variant<NotLoaded, Owned<HFile>, Owned<HDecodeTask>, SndVoiceRef, SndFileRef,
                                 Owned<HSndScriptCode>, Unplayable>;
    template <class T>
    const T* Get() const {
        return std::get_if<T>(&m_content);
    }

    Content Open();
    Content ContentFromFile(Owned<HFile> handle);
    bool TryFinishLoading();
    bool MayLoadNow() const;
    void CountBytes(uint32_t bytes);

    List<CSoundImp, &CSoundImp::entryLink> m_voices;
    uint32_t m_loadFlags;              // sound flags of the request that started loading
    bool m_isReportedMissing = false;  // the log already says that the file is missing
    uint32_t m_bytes = 0;              // this entry's share of the cache's total
    Content m_content;
    SndFormat m_format = {};
    std::shared_ptr<SndLevelFilter> m_meter;
    float m_loudness = 0;
};

// Creates a voice, which starts as soon as the file is loaded. `handle` may be null.
void SndCacheRequest(const char16_t* name, CSoundHandle* handle, const SndPlayParams& params);
void SndCacheUpdatePending();
void SndCacheEvict();
void SndCacheSetBudget(uint64_t machineBytes);
uint64_t SndCacheGetTotal();
void SndCacheDropDeviceEntries();  // removes all entries except scripts; call this when only scripts have voices
void SndCacheShutdown();
