#include "Engine/Sound/SndCache.h"

#include <map>
#include <utility>

#include "Base/rtl/Log.h"

namespace {

constexpr uint32_t kBufferFlags = kSndHasPan | kSndHasPitch | kSnd3d;
constexpr size_t kLargestDecodedWhole = 262144;
constexpr uint64_t kMiB = 1 << 20;

struct Key {
    bool operator<(const Key& other) const {
        if (flags != other.flags) return flags < other.flags;
        // The characters that spell a number have no case.
        const uint32_t id = FileNameGetId(name), otherId = FileNameGetId(other.name);
        if (id != otherId) return id < otherId;
        return (id ? StrCmpW(name, other.name) : StrCmpIW(name, other.name)) < 0;
    }
    const char16_t* name;
    uint32_t flags;
};

std::map<Key, CSndCacheImp*> s_entries;
List<CSndCacheImp, &CSndCacheImp::pendingLink> s_pending;
List<CSndCacheImp, &CSndCacheImp::idleLink> s_idle;
uint64_t s_total, s_budget;

// A sound that can be spared isn't decoded while nobody would hear it, or while the decoder is busy.
bool SndCacheShouldLoad(uint32_t flags) {
    const uint32_t channel = flags & kSndChannelMask;
    if (flags & kSndLoop || channel >= kSndChannelMusic) return true;
    return SndGetVolume(channel) >= 0.01f && SndCountDecodeTasks() < SndGetPreset().decodeLimit;
}

// A loop that tells where it begins and ends must be decoded whole, or it has a gap.
bool SndCacheShouldStream(ByteCursor file, uint32_t flags) {
    if (file.size() <= kLargestDecodedWhole) return false;
    const SndTrim trim = SndTakeTrimHeader(file);
    return !(flags & kSndAnyLoop && (trim.start || trim.end));
}

}  // namespace

CSndCacheImp::CSndCacheImp(const char16_t* fileName, uint32_t flags)
    : name(fileName), bufferFlags(flags & kBufferFlags), m_flags(flags) {
    s_entries[{name.c_str(), bufferFlags}] = this;
}

CSndCacheImp::~CSndCacheImp() {
    EdCheck(!HasVoices());
    ReleaseBytes(m_bytes);
    s_entries.erase({name.c_str(), bufferFlags});
}

void CSndCacheImp::AttachVoice(CSoundImp& voice) {
    m_voices.InsertLast(&voice);
    idleLink.Unlink();
}

void CSndCacheImp::DetachVoice(CSoundImp& voice) {
    voice.entryLink.Unlink();
    if (!HasVoices()) s_idle.InsertLast(this);
}

void CSndCacheImp::AddBytes(uint32_t bytes) {
    m_bytes += bytes;
    s_total += bytes;
}

void CSndCacheImp::ReleaseBytes(uint32_t bytes) {
    EdCheck(bytes <= m_bytes);
    m_bytes -= bytes;
    s_total -= bytes;
}

void CSndCacheImp::Open() {
    m_flags = m_voices.Last()->Flags();
    m_file.Reset(FileOpen(name.c_str(), kFileRead));
    if (!m_file && !std::exchange(m_wasMissed, true))
        LogPrintf(2, "Sound '%s' not found", FileNameForLog(name.c_str()).c_str());
}

bool CSndCacheImp::ShouldLoad() const {
    for (const CSoundImp* voice : m_voices)
        if (SndCacheShouldLoad(voice->Flags())) return true;
    return SndCacheShouldLoad(m_flags);
}

void CSndCacheImp::TakeFile() {
    auto file = std::make_shared<SndFileData>(std::move(m_file));
    if (SndIsScript(file->Bytes())) {
        m_script.Reset(SndScriptCodeLoad(name.c_str(), Owned(RiffOpen(kRiffInPlace, file->Bytes()))));
        return AddBytes(uint32_t(file->Bytes().size()));
    }
    if (!ShouldLoad()) return;  // the next request tries again
    if (m_flags & kSndMetered) m_filter = std::make_shared<SndLevelFilter>();
    if (SndCacheShouldStream(file->Bytes(), m_flags))
        m_streamedFile = file;
    else
        m_task.Reset(SndDecodeTaskCreate(file, m_flags & ~kSndStreamed, m_filter));
}

// False: the archive or the decoder is still at it.
bool CSndCacheImp::FetchData() {
    if (m_master || m_script || m_streamedFile || !m_isValid) return true;
    if (!m_file && !m_task && HasVoices()) Open();
    if (m_file && !FileIsReady(m_file)) return false;
    if (m_file) TakeFile();
    if (!m_task) return true;

    std::optional<SndDecoded> decoded = SndDecodeTaskPoll(m_task);
    if (!decoded) return false;
    m_master = std::move(decoded->voice);
    m_isValid = m_master != nullptr;
    m_format = decoded->format;
    AddBytes(decoded->bytes);
    return true;
}

void CSndCacheImp::LoadSoon() {
    if (!pendingLink.IsLinked()) s_pending.InsertLast(this);
}

void CSndCacheImp::Load() {
    LoadSoon();
    if (!FetchData()) return;

    // Starting a voice may take the place of any other, so each is looked for afresh.
    auto nextReady = [&]() -> CSoundImp* {
        for (CSoundImp* voice : m_voices)
            if (voice->IsWaiting() && (!m_isValid || !IsStreamed() || voice->PollStream())) return voice;
        return nullptr;
    };
    while (CSoundImp* voice = nextReady()) {
        const bool canPlay = m_isValid && (m_master || IsStreamed());
        if (m_script ? !voice->AttachScript(m_script) : !canPlay || !voice->Start())
            delete voice;
        else if (m_filter)
            m_filter->Reset();
    }
    for (const CSoundImp* voice : m_voices)
        if (voice->IsWaiting()) return;
    pendingLink.Unlink();
}

// When the device has no room for another, the master's is given back; the next load decodes the file again.
SndVoiceRef CSndCacheImp::NewPlayableVoice() {
    if (!m_master) return nullptr;
    SndVoiceRef voice(SndDevice().DuplicateVoice(m_master.get()));
    if (!voice) {
        m_master.reset();
        ReleaseBytes(m_bytes);
    }
    return voice;
}

HDecodeTask CSndCacheImp::CreateStreamTask(uint32_t voiceFlags) {
    return SndDecodeTaskCreate(m_streamedFile, bufferFlags | (voiceFlags & kSndAnyLoop) | kSndStreamed, m_filter);
}

void CSndCacheImp::AddStream(const SndDecoded& stream) {
    if (stream.voice)
        m_format = stream.format;
    else
        m_isValid = false;
    AddBytes(stream.bytes);
}

void CSndCacheImp::StepMeter(uint32_t ms) {
    if (m_filter) m_level = m_filter->Read(ms);
}

void SndCacheRequest(const char16_t* name, CSoundHandle* handle, const SndPlayParams& params) {
    auto found = s_entries.find({name, params.flags & kBufferFlags});
    CSndCacheImp& entry = found != s_entries.end() ? *found->second : *new CSndCacheImp(name, params.flags);
    if (params.flags & kSndUnique && entry.HasVoices()) return;
    SndCreateVoice(entry, handle, params);
    entry.Load();
}

void SndCacheUpdatePending() {
    for (CSndCacheImp* entry : s_pending) entry->Load();
}

void SndCacheEvict() {
    while (s_total >= s_budget && !s_idle.IsEmpty()) delete s_idle.First();
}

void SndCacheSetBudget(uint64_t machineBytes) {
    s_budget = (machineBytes < 272 * kMiB ? 16 : machineBytes < 400 * kMiB ? 32 : 64) * kMiB;
}

uint64_t SndCacheGetTotal() { return s_total; }

void SndCacheDropDeviceEntries() {
    for (CSndCacheImp* entry : s_idle)
        if (!entry->HasScript()) delete entry;
}

void SndCacheShutdown() {
    while (CSndCacheImp* entry = s_idle.First()) delete entry;
    EdCheck(s_entries.empty());
}
