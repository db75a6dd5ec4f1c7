// The cache: an entry for each file that was played and each kind of buffer that it needs. A small file is decoded
// once, and every play duplicates the result; a large one stays as it is, and every play streams it. Entries without
// voices go, the longest idle first, when the cache is over its budget.
#pragma once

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
    bool HasScript() const { return m_script != nullptr; }
    bool IsStreamed() const { return m_streamedFile != nullptr; }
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
    void Open();
    bool FetchData();
    void TakeFile();
    bool ShouldLoad() const;
    void AddBytes(uint32_t bytes);

    List<CSoundImp, &CSoundImp::entryLink> m_voices;
    uint32_t m_flags;  // of the request that had it loaded
    bool m_isValid = true;
    bool m_wasMissed = false;  // each request looks for the file again: it may be on its way
    uint32_t m_bytes = 0;      // its share of the cache's total
    Owned<HFile> m_file;
    Owned<HDecodeTask> m_task;

    // It comes to hold one of these three.
    SndVoiceRef m_master;
    SndFileRef m_streamedFile;
    Owned<HSndScriptCode> m_script;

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
