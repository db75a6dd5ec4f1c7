#include "Engine/Sound/SndCache.h"

#include <map>
#include <utility>

#include "Base/rtl/Log.h"

namespace {

// Each combination of these needs its own kind of buffer.
constexpr uint32_t kBufferFlags = kSndHasPan | kSndHasPitch | kSnd3d;
constexpr size_t kLargestDecodedWhole = 262144;
constexpr uint64_t kMiB = 1 << 20;

struct Key {
    bool operator<(const Key& other) const {
        if (flags != other.flags) return flags < other.flags;
        // A name that encodes a file id may also encode a stream, so it has to match exactly. Other names ignore case.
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

// Loops, music and speech are always loaded. Other sounds are skipped while their channel is silent or the decoder is
// busy.
bool SndCacheShouldLoad(uint32_t flags) {
    const uint32_t channel = flags & kSndChannelMask;
    if (flags & kSndLoop || channel >= kSndChannelMusic) return true;
    return SndGetVolume(channel) >= 0.01f && SndCountDecodeTasks() < SndGetPreset().decodeLimit;
}

// Large files are streamed, except loops with a trim header: a stream would play the samples that the encoder has
// added, which leaves a gap.
bool SndCacheShouldStream(ByteCursor file, uint32_t flags) {
    if (file.size() <= kLargestDecodedWhole) return false;
    const SndTrim trim = SndTakeTrimHeader(file);
    return !(flags & kSndAnyLoop && (trim.start || trim.end));
}

}  // namespace

CSndCacheImp::CSndCacheImp(const char16_t* fileName, uint32_t flags)
    : name(fileName), bufferFlags(flags & kBufferFlags), m_loadFlags(flags) {
    s_entries[{name.c_str(), bufferFlags}] = this;
}

CSndCacheImp::~CSndCacheImp() {
    EdCheck(!HasVoices());
    ReleaseBytes(m_bytes);
    s_entries.erase({name.c_str(), bufferFlags});
}

void CSndCacheImp::AddVoice(CSoundImp& voice) {
    m_voices.InsertLast(&voice);
    idleLink.Unlink();
}

void CSndCacheImp::RemoveVoice(CSoundImp& voice) {
    voice.entryLink.Unlink();
    if (!HasVoices()) s_idle.InsertLast(this);
}

void CSndCacheImp::CountBytes(uint32_t bytes) {
    m_bytes += bytes;
    s_total += bytes;
}

void CSndCacheImp::ReleaseBytes(uint32_t bytes) {
    EdCheck(bytes <= m_bytes);
    m_bytes -= bytes;
    s_total -= bytes;
}

CSndCacheImp::Content CSndCacheImp::Open() {
    m_loadFlags = m_voices.Last()->Flags();  // the newest request decides how the file is decoded
    if (const HFile file = FileOpen(name.c_str(), kFileRead)) return Owned(file);
    if (!std::exchange(m_isReportedMissing, true))
        LogPrintf(kLogProblem, "Sound '%s' not found", FileNameForLog(name.c_str()).c_str());
    return NotLoaded();
}

bool CSndCacheImp::MayLoadNow() const {
    for (const CSoundImp* voice : m_voices)
        if (SndCacheShouldLoad(voice->Flags())) return true;
    return SndCacheShouldLoad(m_loadFlags);  // counts even if the voice of that request is gone
}

// Decides what becomes of a file that has been read: a script, a stream, or a task that decodes the whole file.
CSndCacheImp::Content CSndCacheImp::ContentFromFile(Owned<HFile> handle) {
    auto file = std::make_shared<SndFileData>(std::move(handle));
    if (SndIsScript(file->Bytes())) {
        CountBytes(uint32_t(file->Bytes().size()));
        return Owned(SndScriptCodeLoad(name.c_str(), Owned(RiffOpen(kRiffInPlace, file->Bytes()))));
    }
    if (!MayLoadNow()) return NotLoaded();
    if (m_loadFlags & kSndMetered) m_meter = std::make_shared<SndLevelFilter>();
    if (SndCacheShouldStream(file->Bytes(), m_loadFlags)) return file;
    const uint32_t wholeFlags = m_loadFlags & ~kSndStreamed;  // the task decodes the whole file
    return Owned(SndDecodeTaskCreate(file, wholeFlags, m_meter));
}

// Moves the entry on to its next stage of loading (see CSndCacheImp::Content). Returns false while the archive or the
// decoder is still busy.
bool CSndCacheImp::TryFinishLoading() {
    if (Get<NotLoaded>() && HasVoices()) m_content = Open();
    if (auto* file = std::get_if<Owned<HFile>>(&m_content)) {
        if (!FileIsReady(*file)) return false;
        m_content = ContentFromFile(std::move(*file));
    }
    if (auto* task = std::get_if<Owned<HDecodeTask>>(&m_content)) {
        std::optional<SndDecoded> decoded = SndDecodeTaskPoll(*task);
        if (!decoded) return false;
        m_format = decoded->format;
        CountBytes(decoded->bytes);
        m_content = decoded->voice ? Content(std::move(decoded->voice)) : Unplayable();
    }
    return true;
}

void CSndCacheImp::LoadSoon() {
    if (!pendingLink.IsLinked()) s_pending.InsertLast(this);
}

void CSndCacheImp::PollLoadingAndStartVoices() {
    LoadSoon();  // the entry stays pending until no voice waits any more
    if (!TryFinishLoading()) return;

    // Starting a voice may delete others from the list, so each search begins at its front.
    auto nextReady = [&]() -> CSoundImp* {
        for (CSoundImp* voice : m_voices)
            if (voice->IsWaiting() && (!IsStreamed() || voice->PollStreamLoading())) return voice;
        return nullptr;
    };
    while (CSoundImp* voice = nextReady()) {
        const auto* script = Get<Owned<HSndScriptCode>>();
        const bool canPlay = Get<SndVoiceRef>() || IsStreamed();
        const bool isStarted = script ? voice->AttachScript(*script) : canPlay && voice->Start();
        if (!isStarted)
            delete voice;
        else if (m_meter)
            m_meter->Rewind();
    }
    for (const CSoundImp* voice : m_voices)
        if (voice->IsWaiting()) return;
    pendingLink.Unlink();
}

// Duplicates the decoded voice. If the device has no room for a duplicate, the entry gives up its own voice as well;
// the next load decodes the file again.
SndVoiceRef CSndCacheImp::NewPlayableVoice() {
    const auto* master = Get<SndVoiceRef>();
    if (!master) return nullptr;
    SndVoiceRef voice(SndDevice().DuplicateVoice(master->get()));
    if (!voice) {
        m_content = NotLoaded();
        ReleaseBytes(m_bytes);
    }
    return voice;
}

HDecodeTask CSndCacheImp::CreateStreamTask(uint32_t voiceFlags) {
    return SndDecodeTaskCreate(*Get<SndFileRef>(), bufferFlags | (voiceFlags & kSndAnyLoop) | kSndStreamed, m_meter);
}

void CSndCacheImp::NoteStream(const SndDecoded& stream) {
    if (stream.voice)
        m_format = stream.format;
    else
        m_content = Unplayable();
    CountBytes(stream.bytes);
}

void CSndCacheImp::StepMeter(uint32_t ms) {
    if (m_meter) m_loudness = m_meter->Read(ms);
}

void SndCacheRequest(const char16_t* name, CSoundHandle* handle, const SndPlayParams& params) {
    auto found = s_entries.find({name, params.flags & kBufferFlags});
    CSndCacheImp& entry = found != s_entries.end() ? *found->second : *new CSndCacheImp(name, params.flags);
    if (params.flags & kSndUnique && entry.HasVoices()) return;
    SndCreateVoice(entry, handle, params);
    entry.PollLoadingAndStartVoices();
}

void SndCacheUpdatePending() {
    for (CSndCacheImp* entry : s_pending) entry->PollLoadingAndStartVoices();
}

void SndCacheEvict() {
    while (s_total >= s_budget && !s_idle.IsEmpty()) delete s_idle.First();
}

void SndCacheSetBudget(uint64_t machineBytes) {
    // For machines with 256 MiB, with 384 MiB, and with more.
    const uint64_t budget = machineBytes < 272 * kMiB ? 16 : machineBytes < 400 * kMiB ? 32 : 64;
    s_budget = budget * kMiB;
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
