// The devices on sound cards that are unlike the Host's mixer: small, old, or failing.
#include <gtest/gtest.h>

#include <set>

#include "Engine/Sound/Device/DsDevice.h"
#include "Engine/Sound/Device/FModDevice.h"
#include "Engine/Sound/Device/MuteDevice.h"

namespace {

constexpr SndFormat kMono = SndFormat::Pcm16(1, 44100);

struct Card {
    int32_t freeHardware = 20, buffers = 0;
    bool isOld = false, isLost = false;
    DsResult status = kDsOk, commit = kDsOk, set = kDsOk;
    std::set<EaxSet> sets;
    std::vector<std::pair<EaxSet, size_t>> written;
    DsBufferDescriptor last = {};
};

struct CardBuffer final : DsBuffer, DsListener, DsPropertySet {
    CardBuffer(Card& of, const DsBufferDescriptor& as) : card(of), descriptor(as), bytes(as.bytes) { Count(1); }
    void Count(int32_t change) {
        card.buffers += change;
        if (descriptor.flags & kDsInHardware) card.freeHardware -= change;
    }
    uint32_t Release() override {
        Count(-1);
        delete this;
        return 0;
    }
    DsResult Lock(uint32_t, uint32_t, HostAudioRange& range) override {
        range.first = bytes;
        return card.isLost ? kDsBufferLost : kDsOk;
    }
    DsResult Restore() override { return card.isLost = false; }
    DsResult GetStatus(bool&) override { return card.status; }
    DsResult CommitDeferredSettings() override { return card.commit; }
    bool QuerySupport(EaxSet set) override { return card.sets.contains(set); }
    DsResult Set(EaxSet set, const void*, size_t size) override {
        card.written.push_back({set, size});
        return card.set;
    }
    DsBufferCaps GetCaps() override { return {descriptor.flags, descriptor.bytes}; }
    HostWaveFormat GetFormat() override { return descriptor.format; }
    DsListener* QueryListener() override { return this; }
    DsPropertySet* QueryProperties() override { return this; }

    Ds3dBuffer* Query3d() override { return nullptr; }
    void AddRef() override {}
    DsResult SetFormat(const HostWaveFormat&) override { return kDsOk; }
    DsResult GetCurrentPosition(uint32_t&) override { return kDsOk; }
    DsResult Unlock(const HostAudioRange&) override { return kDsOk; }
    DsResult Play(bool) override { return kDsOk; }
    DsResult SetVolume(int32_t) override { return kDsOk; }
    DsResult SetPan(int32_t) override { return kDsOk; }
    DsResult SetFrequency(uint32_t) override { return kDsOk; }
    void SetPosition(const Vec3&) override {}
    void SetOrientation(const Vec3&, const Vec3&) override {}
    void SetDistanceFactor(float) override {}
    void SetRolloffFactor(float, bool) override {}

    Card& card;
    DsBufferDescriptor descriptor;
    std::vector<uint8_t> bytes;
};

struct CardDriver final : DirectSound {
    explicit CardDriver(Card& of) : card(of) {}
    DsResult CreateSoundBuffer(const DsBufferDescriptor& descriptor, DsBuffer*& buffer) override {
        if (card.isOld && descriptor.size != kDsOldDescriptorSize) return kDsFailed;
        if (descriptor.flags & kDsInHardware && !card.freeHardware) return kDsFailed;
        card.last = descriptor;
        buffer = new CardBuffer(card, descriptor);
        return kDsOk;
    }
    DsResult DuplicateSoundBuffer(DsBuffer& original, DsBuffer*& buffer) override {
        return CreateSoundBuffer(static_cast<CardBuffer&>(original).descriptor, buffer);
    }
    std::vector<DsDriverInfo> Enumerate() override {
        return {{"Other"}, {std::string(60, 'x'), "m", "Maker", 1, true}};
    }
    DsResult SetCooperativeLevel(void*, DsCooperation) override { return kDsOk; }
    DsSpeakers GetSpeakerConfig() override { return DsSpeakers::k5Point1; }
    void SetSpeakerConfig(DsSpeakers) override {}

    Card& card;
};

class Ds : public testing::Test {
protected:
    ~Ds() override {
        for (SndDeviceVoice voice : voices)
            if (voice) device.ReleaseVoice(voice);
        EXPECT_EQ(device.GetHardwareVoicesUsed(), 0);
        device.Shutdown();
        EXPECT_EQ(card.buffers, 0);
    }
    SndDeviceVoice Create(uint32_t flags) { return voices.emplace_back(device.CreateSound(flags, kMono, 4, "abcd")); }
    CardBuffer* Duplicate(SndDeviceVoice master) {
        return static_cast<CardBuffer*>(
            reinterpret_cast<DsBuffer*>(voices.emplace_back(device.DuplicateVoice(master))));
    }

    Card card;
    SndDeviceContext context = {.window = this};
    DsDevice device{context, [this] { return std::make_unique<CardDriver>(card); }};
    std::vector<SndDeviceVoice> voices;
};

TEST_F(Ds, LearnsWhatTheCardIs) {
    card.isOld = true;
    ASSERT_TRUE(device.Init());
    EXPECT_EQ(device.GetHardware2dChannels(), 20);
    EXPECT_EQ(device.GetHardware3dChannels(), 20);
    EXPECT_EQ(device.GetSpeakerConfig(), SndSpeakers::k5Point1);
    EXPECT_EQ(device.GetDeviceName(), std::string(47, 'x'));
    EXPECT_STREQ(device.GetVendorName(), "Maker");
    EXPECT_TRUE(Create(0));
}

TEST_F(Ds, SpendsTheCardsVoicesByTheHardwareMode) {
    device.SetMaxHardwareVoices(2);
    ASSERT_TRUE(device.Init());
    SndDeviceVoice flat = Create(kSndHasPan), placed = Create(kSnd3d);
    auto isInHardware = [](CardBuffer* copy) { return (copy->descriptor.flags & kDsInHardware) != 0; };
    EXPECT_FALSE(isInHardware(Duplicate(placed)));
    context.hardwareMode = SndHardwareMode::kOnly3d;
    EXPECT_FALSE(isInHardware(Duplicate(flat)));
    EXPECT_TRUE(isInHardware(Duplicate(placed)));
    context.hardwareMode = SndHardwareMode::kAll;
    card.isLost = true;
    CardBuffer* copy = Duplicate(flat);
    EXPECT_TRUE(isInHardware(copy));
    EXPECT_EQ(copy->bytes, std::vector<uint8_t>({'a', 'b', 'c', 'd'}));
    EXPECT_FALSE(Duplicate(flat));
}

TEST_F(Ds, WritesReverbInTheVersionThatItHas) {
    using enum EaxSet;
    using Written = std::vector<std::pair<EaxSet, size_t>>;
    const struct {
        std::set<EaxSet> sets;
        int32_t level;
        Written written;
    } cases[] = {
        {{kListener3}, 0, {}},
        {{kListener2, kBuffer2}, 2, {{kBuffer2, 52}, {kListener2, 56}}},
        {{kContext4, kEffectSlots4, kSource4}, 4, {{kBuffer3, 72}, {kListener3, 112}}},
    };
    context.hardwareMode = SndHardwareMode::kAll;
    for (const auto& [sets, level, written] : cases) {
        card = {.set = kDsFailed, .sets = sets};
        ASSERT_TRUE(device.Init());
        EXPECT_EQ(device.GetEaxLevel(), level);
        SndDeviceVoice voice = device.CreateSound(kSnd3d | kSndStreamed, kMono, 4, nullptr);
        for (int time = 0; time < 2; ++time) {  // once the room's reverb has failed, it isn't tried again
            device.SetVoiceEnvironment(voice, {});
            device.SetListenerEnvironment({});
        }
        EXPECT_EQ(card.written, written);
        device.ReleaseVoice(voice);
        device.Shutdown();
    }
}

TEST_F(Ds, FailsAtTheSecondFaultOrWithoutADriver) {
    ASSERT_TRUE(device.Init());
    card.commit = kDsDriverFault;
    device.UpdateListener({}, {0, 1, 0});
    EXPECT_FALSE(device.IsFailed());
    device.UpdateListener({}, {0, 1, 0});
    EXPECT_TRUE(device.IsFailed());
    device.ClearFailed();
    card.status = kDsNoDriver;
    EXPECT_FALSE(device.IsPlaying(Create(0)));
    EXPECT_TRUE(device.IsFailed());
}

TEST(Devices, NeedAWindowAndTheirLibrary) {
    HostAudioSetManual(true);
    SndDeviceContext context;
    EXPECT_FALSE(FModDevice(context).Init());
    EXPECT_FALSE(DsDevice(context).Init());
    context.window = &context;
    EXPECT_FALSE(FModDevice(context, [] { return nullptr; }).Init());
    EXPECT_FALSE(DsDevice(context, [] { return nullptr; }).Init());
    FModDevice kit(context);
    ASSERT_TRUE(kit.Init());
    EXPECT_STREQ(kit.GetDeviceName(), "SDL mixer");
}

TEST(Mute, KeepsTime) {
    SndDeviceContext context = {.frameStep = 100};
    MuteDevice device(context);
    const SndFormat format = SndFormat::Pcm16(2, 44100);
    SndDeviceVoice voice = device.CreateSound(0, format, 176400, nullptr);
    auto after = [&](int steps) {
        for (int i = 0; i < steps; ++i) device.UpdateListener({}, {});
        uint32_t position = 0;
        device.GetPlayPosition(voice, position);
        return std::pair(device.IsPlaying(voice), position);
    };
    EXPECT_EQ(after(3), std::pair(false, 0u));
    device.Play({.flags = kSndLoopForTime}, format, voice);
    EXPECT_EQ(after(12), std::pair(true, 35280u));
    device.StopLooping(voice);
    EXPECT_EQ(after(7), std::pair(true, 158760u));
    EXPECT_EQ(after(1), std::pair(false, 176399u));
    EXPECT_EQ(device.DuplicateVoice(voice), voice);
    EXPECT_EQ(device.ReleaseVoice(voice), 1);
    EXPECT_EQ(device.ReleaseVoice(voice), 0);
}

}  // namespace
