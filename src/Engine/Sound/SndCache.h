// The cache: an entry for each file that was played and each kind of buffer that it needs. A small file is decoded
// once, and every play duplicates the result; a large one stays as it is, and every play streams it. Entries without
// voices go, the longest idle first, when the cache is over its budget.
#pragma once

#include <variant>

#include "Engine/Sound/SndSound.h"

class CSndCacheImp {
public:
    CSndCacheImp(const char16_t* name, uint32_t flags);
    ~CSndCacheImp();

    void AttachVoice(CSoundImp& voice);
    void DetachVoice(CSoundImp& voice);
    bool HasVoices() const { return !m_voices.IsEmpty(); }
    void Load();  // as far as it can for now; starts the voices that wait
    void LoadSoon();

    const SndFormat& GetFormat() const { return m_format; }
    bool HasScript() const { return Get<Owned<HSndScriptCode>>(); }
    bool IsStreamed() const { return Get<SndFileRef>(); }
    SndVoiceRef NewPlayableVoice();
    HDecodeTask CreateStreamTask(uint32_t voiceFlags);
    void AddStream(const SndDecoded& stream);  // one without a voice shows that the file is of no use
    void ReleaseBytes(uint32_t bytes);

    void StepMeter(uint32_t ms);
    float GetLevel() const { return m_level; }

    Link<CSndCacheImp> pendingLink, idleLink;
    const std::u16string name;
    const uint32_t bufferFlags;

private:
    // What it holds, in the order in which one becomes another.
    struct Nothing {};  // the next request begins anew
    struct Useless {};  // a file that gives no sound
    using Content = std::variant<Nothing, Owned<HFile>, Owned<HDecodeTask>, SndVoiceRef, SndFileRef,
                                 Owned<HSndScriptCode>, Useless>;
    template <class T>
    const T* Get() const {
        return std::get_if<T>(&m_content);
    }

    Content Open();
    Content TakeFile(Owned<HFile> handle);
    bool FetchData();
    bool ShouldLoad() const;
    void AddBytes(uint32_t bytes);

    List<CSoundImp, &CSoundImp::entryLink> m_voices;
    uint32_t m_flags;          // of the request that had it loaded
    bool m_wasMissed = false;  // each request looks for the file again: it may be on its way
    uint32_t m_bytes = 0;      // its share of the cache's total
    Content m_content;
    SndFormat m_format = {};
    std::shared_ptr<SndLevelFilter> m_filter;
    float m_level = 0;
};

void SndCacheRequest(const char16_t* name, CSoundHandle* handle, const SndPlayParams& params);
void SndCacheUpdatePending();
void SndCacheEvict();
void SndCacheSetBudget(uint64_t machineBytes);
uint64_t SndCacheGetTotal();
void SndCacheDropDeviceEntries();  // all but scripts
void SndCacheShutdown();
