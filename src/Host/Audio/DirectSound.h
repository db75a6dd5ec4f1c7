// The mixer's DirectSound 8 interface, with the reverb of EAX 3. It has only the calls that the game uses. Any thread
// may call them, but only one may move the listener and the sounds.
#pragma once

#include <memory>
#include <string>

#include "Base/rtl/RtlMath.h"
#include "Host/Audio/HostAudio.h"

using DsResult = uint32_t;  // DirectSound's own numbers, which logs contain
constexpr DsResult kDsOk = 0;
constexpr DsResult kDsFailed = 0x80004005;
constexpr DsResult kDsNoDriver = 0x88780078;
constexpr DsResult kDsBufferLost = 0x88780096;
constexpr DsResult kDsDriverFault = 0xC0000005;  // the driver crashed in the call

// EAX's properties for reverb and obstacles. Levels are in millibels, times in seconds. Hf and Lf stand for high and
// low frequencies.
enum class EaxSet {
    kListener2,
    kBuffer2,
    kListener3,
    kBuffer3,
    kContext4,
    kEffectSlots4,
    kSource4,
    kContext5,
    kEffectSlots5,
    kSource5,
};
struct EaxListener2 {
    int32_t room, roomHf;
    float roomRolloffFactor, decayTime, decayHfRatio;
    int32_t reflections;
    float reflectionsDelay;
    int32_t reverb;
    float reverbDelay;
    uint32_t environment;
    float environmentSize, environmentDiffusion, airAbsorptionHf;
    uint32_t flags;
};
struct EaxListener3 {
    uint32_t environment;
    float environmentSize, environmentDiffusion;
    int32_t room, roomHf, roomLf;
    float decayTime, decayHfRatio, decayLfRatio;
    int32_t reflections;
    float reflectionsDelay;
    Vec3 reflectionsPan;
    int32_t reverb;
    float reverbDelay;
    Vec3 reverbPan;
    float echoTime, echoDepth, modulationTime, modulationDepth;
    float airAbsorptionHf, hfReference, lfReference, roomRolloffFactor;
    uint32_t flags;
};
struct EaxBuffer2 {
    int32_t direct, directHf, room, roomHf;
    float roomRolloffFactor;
    int32_t obstruction;
    float obstructionLfRatio;
    int32_t occlusion;
    float occlusionLfRatio, occlusionRoomRatio;
    int32_t outsideVolumeHf;
    float airAbsorptionFactor;
    uint32_t flags;
};
struct EaxBuffer3 {
    int32_t direct, directHf, room, roomHf;
    int32_t obstruction;
    float obstructionLfRatio;
    int32_t occlusion;
    float occlusionLfRatio, occlusionRoomRatio, occlusionDirectRatio;
    int32_t exclusion;
    float exclusionLfRatio;
    int32_t outsideVolumeHf;
    float dopplerFactor, rolloffFactor, roomRolloffFactor, airAbsorptionFactor;
    uint32_t flags;
};
static_assert(sizeof(EaxListener2) == 56 && sizeof(EaxListener3) == 112);
static_assert(sizeof(EaxBuffer2) == 52 && sizeof(EaxBuffer3) == 72);

// DsPropertySet, Ds3dBuffer and DsListener are further interfaces of a buffer. They live as long as the buffer does.
class DsPropertySet {
public:
    virtual bool QuerySupport(EaxSet set) = 0;
    virtual DsResult Set(EaxSet set, const void* all, size_t size) = 0;  // `all`: a struct such as EaxListener3

protected:
    ~DsPropertySet() = default;
};

// Changes take effect together, when DsListener::CommitDeferredSettings is called.
class Ds3dBuffer {
public:
    virtual void SetPosition(const Vec3& position) = 0;
    virtual void SetMinDistance(float distance) = 0;
    virtual void SetMaxDistance(float distance) = 0;

protected:
    ~Ds3dBuffer() = default;
};

class DsListener {
public:
    virtual void SetPosition(const Vec3& position) = 0;
    virtual void SetOrientation(const Vec3& front, const Vec3& top) = 0;
    virtual void SetDistanceFactor(float metresPerUnit) = 0;
    virtual void SetRolloffFactor(float rolloff, bool isDeferred) = 0;
    virtual DsResult CommitDeferredSettings() = 0;

protected:
    ~DsListener() = default;
};

enum DsBufferFlags : uint32_t {
    kDsPrimary = 0x1,
    kDsInHardware = 0x4,  // only such buffers have EAX's properties; they are mixed like all others
    kDsInSoftware = 0x8,
    kDs3d = 0x10,
    kDsFrequency = 0x20,
    kDsPan = 0x40,
    kDsVolume = 0x80,
    kDsGlobalFocus = 0x8000,     // also heard while another program has the focus
    kDsExactPosition = 0x10000,  // for GetCurrentPosition
    kDsMuteAtMaxDistance = 0x20000,
};
enum class Ds3dAlgorithm { kDefault, kNoVirtualization, kBest };
constexpr uint32_t kDsDescriptorSize = 36, kDsOldDescriptorSize = 20;  // old descriptors have no `algorithm`
struct DsBufferDescriptor {
    uint32_t size;
    uint32_t flags;
    uint32_t bytes = 0;
    HostWaveFormat format = {};
    Ds3dAlgorithm algorithm = Ds3dAlgorithm::kDefault;
};
struct DsBufferCaps {
    uint32_t flags, bytes;
};

class DsBuffer {
public:
    virtual void AddRef() = 0;
    virtual uint32_t Release() = 0;  // returns the number of remaining references; the last Release destroys the buffer

    // Return null if the buffer doesn't have this interface.
    virtual DsListener* QueryListener() = 0;
    virtual Ds3dBuffer* Query3d() = 0;
    virtual DsPropertySet* QueryProperties() = 0;

    virtual DsBufferCaps GetCaps() = 0;
    virtual HostWaveFormat GetFormat() = 0;
    virtual DsResult SetFormat(const HostWaveFormat& format) = 0;  // primary buffer only
    virtual DsResult GetStatus(bool& isPlaying) = 0;
    virtual DsResult GetCurrentPosition(uint32_t& bytes) = 0;
    virtual DsResult Lock(uint32_t offset, uint32_t bytes, HostAudioRange& range) = 0;
    virtual DsResult Unlock(const HostAudioRange& range) = 0;
    virtual DsResult Restore() = 0;
    virtual DsResult Play(bool isLooping) = 0;  // if it is playing already, only the looping changes
    virtual DsResult SetVolume(int32_t mb) = 0;
    virtual DsResult SetPan(int32_t mb) = 0;  // above 0, the left side is quieter by `mb`; below 0, the right side
    virtual DsResult SetFrequency(uint32_t hz) = 0;

protected:
    virtual ~DsBuffer() = default;
};

enum class DsSpeakers { kStereo, kQuad, kSurround, k5Point1, k7Point1 };
enum class DsCooperation { kNormal, kPriority };
struct DsDriverInfo {
    std::string name, module, maker;
    uint64_t version;  // four numbers of 16 bits, the major one highest
    bool isDefault;
};

// Release all buffers before you destroy this object.
class DirectSound {
public:
    virtual ~DirectSound() = default;
    virtual std::vector<DsDriverInfo> Enumerate() = 0;
    virtual DsResult SetCooperativeLevel(void* window, DsCooperation level) = 0;
    virtual DsSpeakers GetSpeakerConfig() = 0;
    virtual void SetSpeakerConfig(DsSpeakers speakers) = 0;
    virtual DsResult CreateSoundBuffer(const DsBufferDescriptor& descriptor, DsBuffer*& buffer) = 0;
    virtual DsResult DuplicateSoundBuffer(DsBuffer& original, DsBuffer*& buffer) = 0;  // the two share their samples
};

std::unique_ptr<DirectSound> DirectSoundCreate8();
