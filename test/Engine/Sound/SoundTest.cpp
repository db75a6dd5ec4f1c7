// Voices, the cache, streams and the options, tested by what is heard.
#include <gtest/gtest.h>

#include "test/Engine/Sound/SoundStage.h"

namespace {

using Lines = std::vector<std::string>;
constexpr float kTone = 0.5f, kClose = 0.015f;

std::string SilentFrames(int count, char mode = '\xC0') {
    std::string file;
    for (int i = 0; i < count; ++i) file += std::string("\xFF\xFB\x10") + mode + std::string(100, '\0');
    return file;
}
std::string Trimmed(uint32_t start, uint32_t end, const std::string& file) {
    const uint32_t counts[] = {start, end};
    return "AMP" + std::string(reinterpret_cast<const char*>(counts), sizeof counts) + file;
}

class Sound : public testing::Test, protected SoundStage {};

class Device : public Sound, public testing::WithParamInterface<SndDeviceType> {
protected:
    void SetUp() override { Start(GetParam()); }
    Heard Walk(const Vec3& to, const Vec3& front = {0, 1, 0}) {
        for (int time = 0; time < 4; ++time) {
            SndSetListener(to, front);
            Pass(50);
        }
        return Pass(50);
    }
};
INSTANTIATE_TEST_SUITE_P(Heard, Device, testing::Values(SndDeviceType::kKit, SndDeviceType::kDirectSound));

TEST(SoundNumbers, AreThoseThatContentReliesOn) {
    const std::pair<const char*, uint32_t> keys[] = {
        {"effects", 0xCCF18AC9}, {"ambient", 0xD38060D0}, {"speech", 0x32B8CBB6}, {"ui", 0x300000CB},
        {"default", 0xD2FA8D3F}, {"music", 0x300A2B5B},   {"Ab", 0x30000001}};
    for (auto [name, key] : keys) EXPECT_EQ(NameKey(name), key) << name;
    for (auto [volume, mb] : {std::pair(0.8f, -193), {0.75f, -249}, {0.5f, -602}, {0.01f, -4000}, {0.0099f, -10000}})
        EXPECT_EQ(SndVolumeToMb(volume), mb);
}

TEST_P(Device, PlaysAFileOnceOrInALoopWhicheverCameFirst) {
    const FileName tone = PutTone(10, 0.3f);
    Owned loop(SndPlay(tone, kSndLoop));
    Pass(1000);
    EXPECT_NEAR(Pass(300).Left(), kTone, 0.05f);
    loop.Reset();
    EXPECT_TRUE(Pass(50).IsSilent());

    Owned once(SndPlay(tone, 0));
    EXPECT_FALSE(SndIsActive(Owned(SndPlay(tone, kSndUnique))));
    EXPECT_NEAR(Listen().Right(), kTone, kClose);
    Pass(300);
    EXPECT_FALSE(SndIsActive(once));
    once.Reset(SndPlay(tone, kSndUnique));
    once.Reset();
    EXPECT_NEAR(Listen().Right(), kTone, kClose);
}

TEST_P(Device, ASoundInTheWorldPassesFromEarToEar) {
    Owned sound(SndPlay3d(PutTone(10, 3), kSndLoop | kSndMoving, {3240, 0, 0}));
    Heard heard = Walk({});
    EXPECT_NEAR(heard.Right(), kTone / 10, kClose / 10);
    EXPECT_EQ(heard.Left(), 0);
    EXPECT_EQ(Walk({}, {0, -1, 0}).Right(), 0);
    SndSetSoundPosition(sound, {-648, 0, 0});
    EXPECT_NEAR(Walk({}).Left(), kTone / 2, kClose);
    sound.Reset(SndPlay3d(PutTone(11, 1, {44100, 2, 320}), 0, {3240, 0, 0}));
    EXPECT_NEAR(Walk({}).Left(), kTone, kClose) << "stereo sounds have no place in the world";
    sound.Reset(SndPlay3d(FileIdToName(10), 0, {108000, 0, 0}));
    EXPECT_FALSE(SndIsActive(sound));
}

TEST_P(Device, AStreamHasNoSeamWhereItsRingTurnsAndEnds) {
    Owned sound(SndPlay(PutTone(10, 8.5f), 0));
    Pass(200);
    EXPECT_EQ(SndGetStat(SndStat::kStreams), 1);
    const Heard heard = Pass(8200, 200);
    for (size_t i = 200; i < heard.samples.size(); ++i)  // a wave has 100 samples in each channel
        ASSERT_LT(std::abs(heard.samples[i] - heard.samples[i - 200]), 200) << i;
    EXPECT_NEAR(heard.Left(), kTone, kClose);
    Pass(400, 200);
    EXPECT_TRUE(Pass(3600, 200).IsSilent());
    EXPECT_FALSE(SndIsActive(sound));
    EXPECT_EQ(SndGetStat(SndStat::kStreams), 0);
    EXPECT_EQ(SndCacheGetTotal(), 0u);
}

TEST_P(Device, AStreamedLoopHasNoSeam) {
    constexpr uint32_t kFrames = 312 * 1152, kWaves = 3302;
    std::vector<float> wave(kFrames);
    for (uint32_t i = 0; i < kFrames; ++i) wave[i] = float(0.5 * std::sin(2 * M_PI * kWaves * i / kFrames));
    Owned sound(SndPlay(Put(10, SoundEncodeLoop(wave, {48000, 1, 320})), kSndLoop));
    Pass(200);
    EXPECT_EQ(SndGetStat(SndStat::kStreams), 1);
    const std::vector<int16_t> heard = Pass(16000, 200).samples;
    for (size_t i = 4; i < heard.size(); ++i)  // a break in the wave would bend it more
        ASSERT_LT(std::abs(heard[i] - 2 * heard[i - 2] + heard[i - 4]), 120) << i;
}

TEST_P(Device, FollowsEnvelopes) {
    Owned sound(SndPlay(PutScript(20,
                                  "volume-point 0 0; volume-point 1000 -4000; pan-point 500 100; pan-point 600 -100;"
                                  "pitch 200; play 10"),
                        0));
    PutTone(10, 3);
    Pass(250);
    Heard heard = Pass(50);
    EXPECT_NEAR(heard.Right(), kTone * SndMbToVolume(-900), 0.03f);
    EXPECT_EQ(heard.Left(), 0);
    Pass(800);
    heard = Pass(50);
    EXPECT_NEAR(heard.Left(), kTone / 100, 0.001f);
    EXPECT_EQ(heard.Right(), 0);
    Pass(600);
    EXPECT_FALSE(SndIsActive(sound)) << "at twice the pitch, the sound takes half the time";
}

TEST_F(Sound, OnlyTheNearestLoopsOfACategoryAreHeard) {
    Start(SndDeviceType::kKit, "[default]\nMinSounds=1\nMaxSounds=1\n");
    Owned streamed(SndPlay3d(PutTone(10, 7.5f), kSndLoop, {300, 0, 0}));
    Owned whole(SndPlay3d(PutTone(11, 2), kSndLoop, {-900, 0, 0}));
    for (int time = 0; time < 2; ++time) {
        SndSetListener({}, {0, 1, 0});
        Heard heard = Listen();
        EXPECT_NEAR(heard.Right(), kTone, kClose);
        EXPECT_EQ(heard.Left(), 0);
        SndSetListener({-600, 0, 0}, {0, 1, 0});
        heard = Listen();
        EXPECT_NEAR(heard.Left(), kTone, kClose);
        EXPECT_EQ(heard.Right(), 0);
        EXPECT_EQ(SndGetStat(SndStat::kVoices), 1);
    }
}

TEST_F(Sound, ALoopThatTheDeviceHadNoRoomForIsHeardOnceItHas) {
    SndSetHardware(true);
    Start(SndDeviceType::kDirectSound, "[default]\nMinSounds=999\nMaxSounds=999\n");
    const FileName tone = PutTone(10, 1);
    std::vector<Owned<HSound>> near;
    for (int i = 0; i < 300; ++i) near.emplace_back(SndPlay3d(tone, kSndLoop, {-300, 0, 0}));
    Owned far(SndPlay3d(tone, kSndLoop, {900, 0, 0}));
    SndSetListener({}, {0, 1, 0});
    EXPECT_EQ(Listen().Right(), 0);
    near.clear();
    SndSetListener({}, {0, 1, 0});
    EXPECT_GT(Listen().Right(), 0);
}

TEST_F(Sound, CategoriesCapAndWeakenTheirSounds) {
    Start(SndDeviceType::kKit,
          "[default]\nVolume=-2000\nMaxSounds=3\nMinSounds=3\nSoundType=2\n[ui]\nMute=1\n[toolongname]\n[a]\nSoundType="
          "5\n[b]\n3DMode=3\n");
    EXPECT_EQ(log.size(), 3u);
    const FileName tone = PutTone(10, 1);
    SndSetVolume(kSndChannelInterface, 0.5f);
    SndCreate(tone, {.flags = kSndNoHandle | kSndHasCategory, .category = NameKey("ui")});
    SndCreate(tone, {.flags = kSndNoHandle | kSndHasCategory, .category = NameKey("a")});
    for (int i = 0; i < 20; ++i) SndPlay(tone, kSndNoHandle);
    Settle();
    EXPECT_EQ(SndGetStat(SndStat::kVoices), 3);
    EXPECT_NEAR(Listen().Left(), 3 * kTone / 10 / 2, kClose);
}

TEST_F(Sound, CapsFollowThePressureWithSomeSlack) {
    Start(SndDeviceType::kMute, "[default]\n");
    for (auto [pressure, cap] : {std::pair(0.5f, 6u), {0.6f, 6}, {0.8f, 6}, {0.9f, 8}, {0, 4}}) {
        SndUpdateCategoryCaps(pressure);
        EXPECT_EQ(SndCategoryGet(0).cap, cap) << pressure;
    }
}

TEST_F(Sound, TheLeastImportantVoiceGivesWayEvenWhileItWaits) {
    Start(SndDeviceType::kMute, "[default]\nMinSounds=999\nMaxSounds=999\n");
    const FileName tone = PutTone(10, 2), other = PutTone(11, 2);
    for (int i = 0; i < 254; ++i) SndPlay(tone, kSndChannelWorld | kSndNoHandle);
    Settle();
    Owned important(SndPlay(other, kSndChannelSpeech)), least(SndPlay(other, 0));
    Settle();
    EXPECT_TRUE(SndIsActive(important));
    EXPECT_FALSE(SndIsActive(least));
    EXPECT_FALSE(SndIsActive(Owned(SndPlay(tone, kSndChannelWorld))));
    EXPECT_TRUE(SndIsActive(Owned(SndPlay(tone, kSndLoop))));
    Pass(1000, 200);
    EXPECT_NEAR(SndGetVoicePressure(), 0.5f, 0.01f);
}

TEST_F(Sound, ASoundRefusedOnceIsHeardTheNextTime) {
    Start();
    SndSetVolume(kSndChannelWorld, 0);
    SndPlay(PutTone(10, 1), kSndChannelWorld | kSndNoHandle);
    Settle();
    EXPECT_EQ(SndCacheGetTotal(), 0u);
    SndSetVolume(kSndChannelWorld, 1);
    SndPlay(FileIdToName(10), kSndChannelWorld | kSndNoHandle);
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
}

TEST_F(Sound, DecodesWhatItCanOfOddFiles) {
    std::string reachesBack = SilentFrames(1);
    reachesBack[4] = 50;
    const struct {
        std::string file;
        uint32_t flags;
        uint64_t bytes;
    } cases[] = {
        {Trimmed(1105, 0, SilentFrames(4)), 0, 7006},
        {Trimmed(1105, 3, SilentFrames(4, 0)), 0, 18432 - 2208 - 4},
        {Trimmed(~0u, ~0u, SilentFrames(4)), 0, 0},
        {SilentFrames(1), kSndMetered, 2304},
        {"no sound", kSndLoop | kSnd3d, 0},
        {reachesBack + std::string(300000, '\0'), kSndLoop, 0},
        {Trimmed(0, 0, SilentFrames(2600)), kSndLoop, 152 * 2304},
        {Trimmed(1, 0, SilentFrames(4) + std::string(300000, '\0')), kSndLoop, 9214},
    };
    for (const auto& [file, flags, bytes] : cases) {
        Start();
        Owned sound(SndCreate(Put(10, file), {.flags = flags}));
        Settle();
        EXPECT_EQ(SndCacheGetTotal(), bytes);
        EXPECT_EQ(SndIsActive(sound), bytes != 0) << bytes;
        Pass(100);
        SndShutdown();
    }
    EXPECT_EQ(log.size(), 1u);
}

TEST_F(Sound, AMissingFileIsReportedOnceAndHeardOnceItArrives) {
    Start();
    for (int time = 0; time < 2; ++time) EXPECT_FALSE(SndIsActive(Owned(SndPlay(FileIdToName(0x1234), 0))));
    EXPECT_EQ(log, Lines{"Sound '0x001234' not found"});
    Owned sound(SndPlay(PutTone(0x1234, 1), 0));
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
}

TEST_F(Sound, TheLongestIdleFilesLeaveAFullCache) {
    Start(SndDeviceType::kMute);
    SndCacheSetBudget(256 << 20);
    constexpr uint64_t kEach = 2500 * 2304;  // three files exceed the budget
    Owned kept(SndPlay(Put(10, SilentFrames(2500)), kSndLoop));
    for (uint32_t id : {11, 12}) {
        Owned sound(SndPlay(Put(id, SilentFrames(2500)), kSndLoop));
        Settle();
    }
    EXPECT_EQ(SndCacheGetTotal(), 2 * kEach);
    EXPECT_TRUE(SndIsActive(kept));
}

TEST_F(Sound, FadesGoOnAcrossTheClocksWrap) {
    Start();
    Owned sound(SndPlay(PutTone(10, 4), kSndChannelWorld));
    SndFadeChannelVolume(kSndChannelWorld, 1000, 0.25f);
    SndFadeChannelVolume(kSndChannelWorld, 0, 1.5f);
    SndFadeChannelVolume(5, 0, 1);
    SndSetSoundVolume(sound, NAN);
    EXPECT_EQ(log.size(), 3u);
    Pass(400);
    EXPECT_EQ(SndComputeVolume({.flags = kSndChannelWorld}), -309);
    Pass(600);
    EXPECT_NEAR(Listen().Left(), kTone / 4, kClose);

    SndStop(sound, 1000);
    EXPECT_FALSE(SndIsActive(sound));
    Pass(500);
    EXPECT_NEAR(Pass(50).Left(), kTone / 8, kClose);
    Pass(400);
    EXPECT_TRUE(Listen().IsSilent());
}

TEST_F(Sound, IsSilentInTheBackgroundUnlessThePlayerWantsIt) {
    Start();
    SndPlay(PutTone(10, 2), kSndNoHandle);
    SndSetFocus(false);
    EXPECT_TRUE(Listen().IsSilent());
    SndSetPlayInBackground(true);
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
    SndStopAll(0);
    EXPECT_TRUE(Listen().IsSilent());
}

TEST_F(Sound, TheMeterFollowsTheSound) {
    Start();
    Owned sound(SndPlay(Put(10, SoundSynthesize("length 3\nat 1\nlevel 0.9\nshape 0.01 9\nnotes A4")), kSndMetered));
    constexpr uint32_t kStep = 5;  // shorter than the envelopes' steps, as in the game
    Pass(500, kStep);
    EXPECT_EQ(SndGetSoundLevel(sound), 0);
    Pass(600, kStep);
    EXPECT_NEAR(SndGetSoundLevel(sound), 0.4f, 0.01f);
}

TEST_F(Sound, MuteStaysMuteAndSoundsStillEnd) {
    Start(SndDeviceType::kMute);
    SndSetHardware(true);
    Owned sound(SndPlay(PutTone(10, 1), 0)),
        timed(SndCreate(PutTone(11, 0.1f), {.flags = kSndLoopForTime, .playTime = 1500}));
    EXPECT_TRUE(Pass(900, 100).IsSilent());
    EXPECT_TRUE(SndIsActive(sound));
    Pass(500, 100);
    EXPECT_FALSE(SndIsActive(sound));
    EXPECT_TRUE(SndIsActive(timed));
    Pass(100, 100);
    EXPECT_FALSE(SndIsActive(timed));

    const FileName stream = Put(12, SilentFrames(2600));
    for (int time = 0; time < 20; ++time) {  // the decode thread creates voices during these updates
        sound.Reset(SndPlay(stream, kSndLoop));
        for (int update = 0; update < 50; ++update) SndUpdate();
    }
}

TEST_F(Sound, LoopsGoOnWithAnotherDevice) {
    Start();
    Owned near(SndPlay3d(PutTone(10, 1), kSndLoop, {0, 100, 0}));
    Owned streamed(SndPlay3d(PutTone(11, 7.5f), kSndLoop | kSndMoving, {-30000, 0, 0}));
    Pass(500);
    for (bool isOn : {true, false}) {
        SndSetHardware(isOn);
        SndSetListener({}, {0, 1, 0});
        EXPECT_NEAR(Listen().Right(), kTone, kClose);
        EXPECT_TRUE(SndIsActive(near));
    }
    SndSetSoundPosition(streamed, {-100, 0, 0});
    near.Reset();
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
    EXPECT_EQ(SndGetStat(SndStat::kVoices) + SndGetStat(SndStat::kStreams), 1);
}

TEST_F(Sound, WithoutADeviceHandlesHaveNoVoices) {
    SndSetWindow(nullptr);
    Start();
    EXPECT_EQ(log, Lines({"Unable to initialize FMod.", "Sound failed to init"}));
    EXPECT_FALSE(SndIsActive(Owned(SndPlay(PutTone(10, 0.1f), 0))));
    EXPECT_EQ(SndPlay(FileIdToName(10), kSndNoHandle), nullptr);
}

class Room : public Sound {
protected:
    void SetUp() override {
        SndLoadEnvironments(Put(3, "[field]\nRoomEffect=-9000\nDecayTime=0.5\n[hall]\nRoomEffect=0\nDecayTime=3\n"));
        SndSetHardware(true);
        SndSetEnvironmentEffects(true);
        SndSetVoiceLevel(3);
        Start(SndDeviceType::kChoose, "[default]\nEffects=0\n");
    }
    Heard Stand(uint32_t ms) {
        SndSetListener({}, {0, 1, 0});
        return Pass(ms);
    }
};

TEST_F(Room, EchoesByThePresetsThatScriptsAskFor) {
    Owned hall(SndPlay(PutScript(20, "environment 2; environment 1; wait 300000"), 0));
    Stand(50);
    EXPECT_EQ(log, Lines{"Sound: There is no environment 2"});
    SndPlay3d(PutTone(10, 0.2f), kSndNoHandle, {0, 100, 0});
    Stand(500);
    const float early = Stand(250).Left();
    Stand(750);
    EXPECT_GT(early, 0.02f);
    EXPECT_NEAR(Stand(250).Left() / early, 0.1f, 0.06f) << "20 dB per second";

    Owned field(SndPlay(PutScript(21, "environment 0; wait 300000"), 0));
    SndSetSoundVolume(hall, 0.1f);
    Settle();
    Stand(50);
    EXPECT_NEAR(SndGetEnvironment().room, -8000, 1);
    EXPECT_NEAR(SndGetEnvironment().decayTime, 0.1f + 0.4f + 0.29f, 1e-3f);
    SndSetEnvironmentEffects(false);
    EXPECT_TRUE(Stand(50).IsSilent());
}

TEST_F(Room, AWallMufflesWhatIsBehindIt) {
    static std::optional<float> s_wall;
    s_wall = 0.5f;
    SndSetSightQuery([](const Vec3&, const Vec3&) { return s_wall; });
    SndOcclusion near, far;
    EXPECT_EQ(near.Update({200, 0, -120}, 0).occlusion, 0);
    EXPECT_EQ(far.Update({6000, 0, 0}, 0).occlusion, SndVolumeToMb(0.2f));

    Owned sound(SndPlay3d(PutTone(10, 5), 0, {0, 300, 0}));
    EXPECT_LT(Listen().Left(), 0.8f * kTone);
    s_wall = 0.8f;
    Stand(3400);
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
}

TEST_F(Room, ScriptsBeginAgainOnAnotherDevice) {
    PutTone(10, 2);
    PutScript(21, "loop 0; play 10; wait-for-silence");
    Owned script(SndPlay(PutScript(20, "play 21; wait 300000"), 0)), plain(SndPlay(FileIdToName(10), 0));
    Pass(100);
    SndSetHardware(false);
    EXPECT_FALSE(SndIsActive(plain));
    EXPECT_FALSE(SndGetEnvironmentEffects());
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
    EXPECT_EQ(SndGetStat(SndStat::kScripts), 2);
}

}  // namespace
