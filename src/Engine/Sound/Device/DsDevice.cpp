#include "Engine/Sound/Device/DsDevice.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/Log.h"

namespace {

constexpr uint32_t kProbeBytes = 16;
constexpr SndFormat kProbeFormat = SndFormat::Pcm16(1, 44100);
constexpr size_t kMostProbed = 256;
constexpr int32_t kLowestQualityForBest3d = 3;
constexpr bool kWithNextCommit = true, kAtOnce = false;  // when a setting of the listener takes effect
constexpr bool kLooping = true;                          // for DsBuffer::Play

constexpr int32_t kHighestEaxWritten = 3;
constexpr float kEnvironmentSize = 7.5f;  // metres, for EAX
// EAX flags of the listener, and of a buffer.
constexpr uint32_t kLimitHighDecay = 0x20, kAllAutomatic = 7;

DsBuffer& Of(SndDeviceVoice voice) {
    EdCheck(voice);
    return *reinterpret_cast<DsBuffer*>(voice);
}

DsResult LockRestoring(DsBuffer& buffer, uint32_t offset, uint32_t bytes, HostAudioRange& range) {
    DsResult result = buffer.Lock(offset, bytes, range);
    if (result != kDsBufferLost) return result;
    buffer.Restore();
    return buffer.Lock(offset, bytes, range);
}

SndSpeakers SpeakersOf(DsSpeakers speakers) {
    switch (speakers) {
        case DsSpeakers::kQuad: return SndSpeakers::kQuad;
        case DsSpeakers::kSurround: return SndSpeakers::kSurround;
        case DsSpeakers::k5Point1: return SndSpeakers::k5Point1;
        case DsSpeakers::k7Point1: return SndSpeakers::k7Point1;
        default: return SndSpeakers::kStereo;
    }
}

template <class Properties>
DsResult Write(DsPropertySet& to, EaxSet set, const Properties& properties) {
    return to.Set(set, &properties, sizeof properties);
}

EaxListener2 ToEax2(const SndEnvironment& e) {
    return {.room = e.room,
            .roomHf = e.roomHf,
            .roomRolloffFactor = e.roomRolloffFactor,
            .decayTime = e.decayTime,
            .decayHfRatio = e.decayHfRatio,
            .reflections = e.reflections,
            .reflectionsDelay = e.reflectionsDelay,
            .reverb = e.reverb,
            .reverbDelay = e.reverbDelay,
            .environmentSize = kEnvironmentSize,
            .environmentDiffusion = e.diffusion,
            .airAbsorptionHf = e.airAbsorptionHf,
            .flags = kLimitHighDecay};
}

EaxListener3 ToEax3(const SndEnvironment& e) {
    return {.environmentSize = kEnvironmentSize,
            .environmentDiffusion = e.diffusion,
            .room = e.room,
            .roomHf = e.roomHf,
            .roomLf = e.roomLf,
            .decayTime = e.decayTime,
            .decayHfRatio = e.decayHfRatio,
            .decayLfRatio = e.decayLfRatio,
            .reflections = e.reflections,
            .reflectionsDelay = e.reflectionsDelay,
            .reflectionsPan = {e.reflectionsPanX, e.reflectionsPanY, e.reflectionsPanZ},
            .reverb = e.reverb,
            .reverbDelay = e.reverbDelay,
            .reverbPan = {e.reverbPanX, e.reverbPanY, e.reverbPanZ},
            .echoTime = e.echoTime,
            .echoDepth = e.echoDepth,
            .modulationTime = e.modulationTime,
            .modulationDepth = e.modulationDepth,
            .airAbsorptionHf = e.airAbsorptionHf,
            .hfReference = 5000,
            .lfReference = 250,
            .roomRolloffFactor = e.roomRolloffFactor,
            .flags = kLimitHighDecay};
}

EaxBuffer2 ToEax2(const SndVoiceEnvironment& e) {
    return {.direct = e.direct,
            .directHf = e.directHf,
            .room = e.room,
            .roomHf = e.roomHf,
            .roomRolloffFactor = e.roomRolloffFactor,
            .obstruction = e.obstruction,
            .obstructionLfRatio = e.obstructionLfRatio,
            .occlusion = e.occlusion,
            .occlusionLfRatio = e.occlusionLfRatio,
            .occlusionRoomRatio = 0.5f,  // EAX 3 gets 1.5
            .flags = kAllAutomatic};
}

EaxBuffer3 ToEax3(const SndVoiceEnvironment& e) {
    return {.direct = e.direct,
            .directHf = e.directHf,
            .room = e.room,
            .roomHf = e.roomHf,
            .obstruction = e.obstruction,
            .obstructionLfRatio = e.obstructionLfRatio,
            .occlusion = e.occlusion,
            .occlusionLfRatio = e.occlusionLfRatio,
            .occlusionRoomRatio = 1.5f,
            .occlusionDirectRatio = 1,
            .exclusion = e.exclusion,
            .exclusionLfRatio = e.exclusionLfRatio,
            .airAbsorptionFactor = 1,
            .flags = kAllAutomatic};
}

}  // namespace

bool DsDevice::Init() {
    m_hardwareAlive = 0;
    if (!m_context.window) return false;
    m_directSound = m_make();
    if (!m_directSound) return false;
    m_speakers = SpeakersOf(m_directSound->GetSpeakerConfig());
    if (m_forcesStereo) m_directSound->SetSpeakerConfig(DsSpeakers::kStereo);
    const bool hasPriority = m_directSound->SetCooperativeLevel(m_context.window, DsCooperation::kPriority) == kDsOk;
    if (!hasPriority) m_directSound->SetCooperativeLevel(m_context.window, DsCooperation::kNormal);

    m_primary = CreatePrimary(kDsPrimary | kDs3d);
    if (!m_primary) m_primary = CreatePrimary(kDsPrimary);
    if (!m_primary) return false;
    m_listener = m_primary->QueryListener();
    if (m_listener) {
        m_listener->SetDistanceFactor(kSndMetresPerUnit);
        m_listener->SetRolloffFactor(m_distances.rolloff, kWithNextCommit);
    }
    if (hasPriority) m_primary->SetFormat(SndFormat::Pcm16(2, 44100));
    m_primary->Play(kLooping);  // keeps the card's mixer running between sounds

    m_hardware3d = ProbeHardwareBufferLimit(kDs3d);
    m_hardware2d = ProbeHardwareBufferLimit(kDsPan);
    DetectEax();
    if (!m_isReported) IdentifyAndReportCard();
    m_isReported = true;
    return true;
}

void DsDevice::Shutdown() {
    m_eaxBuffer.reset();
    m_eaxInUse = 0;
    m_listener = nullptr;
    m_primary.reset();
    m_directSound.reset();
}

DsDevice::BufferPtr DsDevice::CreateBuffer(const DsBufferDescriptor& descriptor, DsResult* result) {
    DsBuffer* buffer = nullptr;
    DsResult made = m_directSound->CreateSoundBuffer(descriptor, buffer);
    if (result) *result = made;
    return BufferPtr(made == kDsOk ? buffer : nullptr);
}

// Creates the primary buffer, and finds out which size of descriptor the driver supports.
DsDevice::BufferPtr DsDevice::CreatePrimary(uint32_t flags) {
    for (uint32_t size : {kDsDescriptorSize, kDsOldDescriptorSize})
        if (BufferPtr primary = CreateBuffer({size, flags})) {
            m_descriptorSize = size;
            return primary;
        }
    return nullptr;
}

// Drivers report a wrong number of hardware buffers. So this creates buffers until the driver refuses, and counts them.
int32_t DsDevice::ProbeHardwareBufferLimit(uint32_t kind) {
    const uint32_t flags = kDsExactPosition | kDsVolume | kDsFrequency | kDsInHardware | kind;
    std::vector<BufferPtr> buffers;
    while (buffers.size() < kMostProbed) {
        BufferPtr buffer = CreateBuffer({m_descriptorSize, flags, kProbeBytes, kProbeFormat});
        if (!buffer) break;
        buffers.push_back(std::move(buffer));
    }
    return int32_t(buffers.size());
}

void DsDevice::DetectEax() {
    m_eaxDetected = m_eaxInUse = 0;
    // Doesn't use m_descriptorSize, so drivers that need the old size get no EAX.
    m_eaxBuffer = CreateBuffer({kDsDescriptorSize, kDs3d | kDsInHardware, kProbeBytes, kProbeFormat});
    DsPropertySet* properties = m_eaxBuffer ? m_eaxBuffer->QueryProperties() : nullptr;
    if (!properties) return m_eaxBuffer.reset();

    auto has = [&](int32_t level, std::initializer_list<EaxSet> sets) {
        return level <= m_eaxLimit && std::ranges::all_of(sets, [&](EaxSet s) { return properties->QuerySupport(s); });
    };
    using enum EaxSet;
    m_eaxDetected = has(5, {kContext5, kEffectSlots5, kSource5})   ? 5
                    : has(4, {kContext4, kEffectSlots4, kSource4}) ? 4
                    : has(3, {kListener3, kBuffer3})               ? 3
                    : has(2, {kListener2, kBuffer2})               ? 2
                                                                   : 0;
    m_eaxInUse = std::min(m_eaxDetected, kHighestEaxWritten);
}

void DsDevice::IdentifyAndReportCard() {
    m_deviceName = kUnknownDevice;
    m_vendorName = kUnknownVendor;
    const std::vector<DsDriverInfo> drivers = m_directSound->Enumerate();
    char details[512] = "";
    if (auto driver = std::ranges::find(drivers, true, &DsDriverInfo::isDefault); driver != drivers.end()) {
        m_deviceName = driver->name.substr(0, kLongestName);
        m_vendorName = driver->maker.substr(0, kLongestName);
        StrPrintfA(details, sizeof details,
                   "Description  = %s\r\nModule       = %s\r\nVersion (MS) = 0x%08x\r\nVersion (LS) = 0x%08x\r\n"
                   "Company      = %s\r\n",
                   driver->name.c_str(), driver->module.c_str(), uint32_t(driver->version >> 32),
                   uint32_t(driver->version), driver->maker.c_str());
    }
    AddCardToCrashReports(m_hardware3d, m_hardware2d, m_eaxDetected, int32_t(drivers.size()), details);
}

DsResult DsDevice::NoteLostDriver(DsResult result) {
    if (result == kDsNoDriver) m_isFailed = true;
    return result;
}

void DsDevice::SetDistanceModel(const SndDistanceModel& model) {
    m_distances = model;
    if (m_listener) m_listener->SetRolloffFactor(model.rolloff, kAtOnce);
}

void DsDevice::UpdateListener(const Vec3& position, const Vec3& front) {
    if (!m_listener) return;
    m_listener->SetPosition(position);
    m_listener->SetOrientation(front, kSndListenerUp);
    if (m_listener->CommitDeferredSettings() != kDsDriverFault) return;
    LogPrintf(kLogProblem, "DirectSound initialization exception caught");  // after initialization, despite the text
    if (++m_commitFaults < 2) return;                                       // some drivers fail once, and then recover
    m_isFailed = true;
    LogPrintf(kLogProblem, "DsDevice::UpdateListener(): Unhandled exception in CommitDeferredSettings().");
}

void DsDevice::SetListenerEnvironment(const SndEnvironment& environment) {
    if (!m_listener || !m_eaxInUse) return;
    DsPropertySet& properties = *m_eaxBuffer->QueryProperties();
    DsResult result = m_eaxInUse == 2 ? Write(properties, EaxSet::kListener2, ToEax2(environment))
                                      : Write(properties, EaxSet::kListener3, ToEax3(environment));
    if (result == kDsOk) return;
    m_eaxBuffer.reset();
    m_eaxInUse = 0;
}

void DsDevice::SetVoiceEnvironment(SndDeviceVoice voice, const SndVoiceEnvironment& environment) {
    constexpr uint32_t kNeeded = kDs3d | kDsInHardware;
    if (!m_eaxInUse || (Of(voice).GetCaps().flags & kNeeded) != kNeeded) return;
    DsPropertySet* properties = Of(voice).QueryProperties();
    if (!properties) return;
    if (m_eaxInUse == 2)
        Write(*properties, EaxSet::kBuffer2, ToEax2(environment));
    else
        Write(*properties, EaxSet::kBuffer3, ToEax3(environment));
}

DsBufferDescriptor DsDevice::Describe(uint32_t flags, const SndFormat& format, uint32_t bytes) const {
    DsBufferDescriptor descriptor = {m_descriptorSize, kDsVolume | kDsGlobalFocus, bytes, format};
    // Decoded files stay in software. DuplicateVoice copies them to the card.
    const bool isInHardware = flags & kSndStreamed && m_context.hardwareMode == SndHardwareMode::kAll;
    descriptor.flags |= isInHardware ? kDsInHardware : kDsInSoftware;
    if (isInHardware) descriptor.algorithm = Ds3dAlgorithm::kBest;
    if (flags & kSndStreamed) descriptor.flags |= kDsExactPosition;
    if (flags & kSndHasPitch) descriptor.flags |= kDsFrequency;
    if (flags & kSnd3d && m_listener) {
        descriptor.flags |= kDs3d | kDsMuteAtMaxDistance;
        if (!isInHardware)
            descriptor.algorithm =
                m_context.quality < kLowestQualityForBest3d ? Ds3dAlgorithm::kNoVirtualization : Ds3dAlgorithm::kBest;
    } else if (flags & kSndHasPan) {
        descriptor.flags |= kDsPan;
    }
    return descriptor;
}

SndDeviceVoice DsDevice::ReleaseAsVoice(BufferPtr buffer) {
    if (buffer->GetCaps().flags & kDsInHardware) ++m_hardwareAlive;
    return reinterpret_cast<SndDeviceVoice>(buffer.release());
}

SndDeviceVoice DsDevice::CreateSound(uint32_t flags, const SndFormat& format, uint32_t bytes, const void* data) {
    DsResult result;
    BufferPtr buffer = CreateBuffer(Describe(flags, format, bytes), &result);
    if (!buffer) {
        NoteLostDriver(result);
        LogPrintf(kLogProblem, "DsDevice::CreateSound() failed %#x", result);
        return nullptr;
    }
    if (data) {
        HostAudioRange range;
        result = LockRestoring(*buffer, 0, bytes, range);
        if (result != kDsOk) {
            LogPrintf(kLogProblem, "DsDev::CreateSound() lock failed %#x", result);
            return nullptr;
        }
        std::memcpy(range.first.data(), data, range.first.size());
        result = buffer->Unlock(range);
        if (result != kDsOk) LogPrintf(kLogTrace, "DsDev::CreateSound() unlock failed %#x", result);
    }
    return ReleaseAsVoice(std::move(buffer));
}

DsDevice::BufferPtr DsDevice::CopyToHardware(DsBuffer& master) {
    const DsBufferCaps caps = master.GetCaps();
    DsResult result;
    BufferPtr copy = CreateBuffer(
        {m_descriptorSize, (caps.flags & ~kDsInSoftware) | kDsInHardware, caps.bytes, master.GetFormat()}, &result);
    NoteLostDriver(result);
    if (!copy) return nullptr;
    HostAudioRange from, to;
    result = LockRestoring(*copy, 0, caps.bytes, to);
    if (result == kDsOk) result = LockRestoring(master, 0, caps.bytes, from);
    if (result != kDsOk) {
        LogPrintf(kLogTrace, "DsDev::DsLock() failed %#x", result);
        return nullptr;
    }
    std::ranges::copy(from.first, to.first.begin());
    for (DsResult unlocked : {master.Unlock(from), copy->Unlock(to)})
        if (unlocked != kDsOk) LogPrintf(kLogTrace, "DsUnlock failed %#x", unlocked);
    return copy;
}

SndDeviceVoice DsDevice::DuplicateVoice(SndDeviceVoice master) {
    const SndHardwareMode mode = m_context.hardwareMode;
    const bool wantsHardware =
        mode == SndHardwareMode::kAll || (mode == SndHardwareMode::kOnly3d && Of(master).GetCaps().flags & kDs3d);
    if (wantsHardware && m_hardwareAlive < m_hardwareLimit)
        if (BufferPtr copy = CopyToHardware(Of(master))) return ReleaseAsVoice(std::move(copy));
    if (mode == SndHardwareMode::kAll) return nullptr;  // no voices in software
    DsBuffer* duplicate = nullptr;
    const DsResult result = NoteLostDriver(m_directSound->DuplicateSoundBuffer(Of(master), duplicate));
    return result == kDsOk ? ReleaseAsVoice(BufferPtr(duplicate)) : nullptr;
}

void DsDevice::AddRefVoice(SndDeviceVoice voice) { Of(voice).AddRef(); }

int32_t DsDevice::ReleaseVoice(SndDeviceVoice voice) {
    const bool isInHardware = Of(voice).GetCaps().flags & kDsInHardware;
    const uint32_t left = Of(voice).Release();
    if (isInHardware && !left) --m_hardwareAlive;
    return int32_t(left);
}

bool DsDevice::LockVoice(SndDeviceVoice voice, uint32_t offset, uint32_t bytes, SndLockedRange& range) {
    return LockRestoring(Of(voice), offset, bytes, range) == kDsOk;
}

void DsDevice::UnlockVoice(SndDeviceVoice voice, const SndLockedRange& range) { Of(voice).Unlock(range); }

void DsDevice::Play(const SndPlayParams& params, const SndFormat& format, SndDeviceVoice voice) {
    SetVolume(voice, params.volume);
    if (params.flags & kSndHasPan) SetPan(voice, params.pan);
    if (params.flags & kSndHasPitch) SetFrequency(voice, uint32_t(float(format.rate) * params.pitch));
    if (Ds3dBuffer* place = Of(voice).Query3d(); place && !m_isFailed && params.flags & kSnd3d && m_listener) {
        place->SetMinDistance(m_distances.MinDistance(params));
        place->SetMaxDistance(m_distances.MaxDistance(params));
        place->SetPosition(params.position);
    }
    NoteLostDriver(Of(voice).Play(params.flags & kSndDeviceLoops));
}

bool DsDevice::IsPlaying(SndDeviceVoice voice) {
    bool isPlaying = false;
    return NoteLostDriver(Of(voice).GetStatus(isPlaying)) == kDsOk && isPlaying;
}

bool DsDevice::GetPlayPosition(SndDeviceVoice voice, uint32_t& bytes) {
    return Of(voice).GetCurrentPosition(bytes) == kDsOk;
}

// A playing voice isn't restarted: it plays on to the end of its buffer.
void DsDevice::StopLooping(SndDeviceVoice voice) { Of(voice).Play(!kLooping); }
void DsDevice::SetVolume(SndDeviceVoice voice, int32_t mb) { Of(voice).SetVolume(CheckedVolume(mb)); }
void DsDevice::SetPan(SndDeviceVoice voice, float pan) {
    constexpr int32_t kOnlyRight = -kSndSilence;  // DirectSound counts how many mB the left channel is fainter
    Of(voice).SetPan(int32_t(pan * kOnlyRight));
}
void DsDevice::SetFrequency(SndDeviceVoice voice, uint32_t hz) { Of(voice).SetFrequency(hz); }

void DsDevice::SetPosition(SndDeviceVoice voice, const Vec3& position) {
    if (Ds3dBuffer* place = Of(voice).Query3d(); place && m_listener) place->SetPosition(position);
}
