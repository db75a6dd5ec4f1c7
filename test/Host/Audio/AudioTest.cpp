#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "Host/Audio/SoundKit.h"

namespace {

using Samples = std::vector<int16_t>;

class Kit : public testing::Test {
protected:
    // With a driver, sounds play by themselves. Otherwise, only HostAudioRender lets them advance.
    explicit Kit(const char* driver = nullptr) {
        if (driver) setenv("SDL_AUDIODRIVER", driver, 1);
        HostAudioSetManual(!driver);
        kit = SoundKitCreate();
    }
    KitChannel Play(const Samples& samples, uint32_t mode, uint32_t rate = kHostAudioRate, uint32_t channels = 1) {
        const auto bytes = uint32_t(2 * samples.size());
        return kit->PlaySound(kit->CreateSound(samples.data(), bytes, mode, HostWaveFormat::Pcm16(channels, rate)),
                              false);
    }

    std::unique_ptr<SoundKit> kit;
};

TEST_F(Kit, PlacesASoundByItsDistanceAndDirection) {
    const struct {
        Vec3 place;
        Samples heard;
    } cases[] = {
        {{3240, 0, 0}, {0, 1000}},
        {{-648, 0, 0}, {5000, 0}},
        {{0, 100, 0}, {10000, 10000}},
        {{0, 0, 0}, {10000, 10000}},
        // Beyond its greatest distance, a sound gets no quieter.
        {{0, -9e5f, 0}, {30, 30}},
        {{150, 200, 0}, {6325, 10000}},
        {{NAN, 0, 0}, {0, 0}},
    };
    kit->Set3dListenerAttributes({}, {0, 1, 0}, {0, 0, -1});
    for (const auto& [place, heard] : cases) {
        KitChannel channel = Play({10000}, kKit3d);
        kit->ChannelSet3dMinMaxDistance(channel, 324, 108000);
        kit->ChannelSet3dAttributes(channel, place);
        EXPECT_EQ(HostAudioRender(1), heard) << place.x;
    }
}

TEST_F(Kit, InterpolatesAcrossALoopsSeamAndEndsAfterTheLastPass) {
    KitChannel channel = Play({0, -8, 100, -4}, kKitLoop, kHostAudioRate / 2, 2);
    HostAudioRender(4);
    EXPECT_EQ(HostAudioRender(5), Samples({0, -8, 50, -6, 100, -4, 50, -6, 0, -8}));
    kit->ChannelSetLoopCount(channel, 0);
    EXPECT_EQ(HostAudioRender(4), Samples({50, -6, 100, -4, 100, -4, 0, 0}));
    kit->Update();
    Play({1, 1}, kKitLoop);
    EXPECT_FALSE(kit->ChannelIsPlaying(channel));
    EXPECT_FALSE(kit->ChannelSetVolume(channel, 0));
}

TEST_F(Kit, ClipsTheSumAndSmoothsChangesOfVolume) {
    KitChannel first = Play({30000}, kKitLoop), second = Play({30000}, kKitLoop);
    kit->ChannelSetPan(second, 1);
    auto expectSmooth = [](const Samples& heard, int before) {
        for (size_t i = 0; i < heard.size(); i += 2)
            ASSERT_LT(std::abs(heard[i] - std::exchange(before, heard[i])), 200);
    };
    expectSmooth(HostAudioRender(300), 0);  // a loop may start anywhere in its wave
    EXPECT_EQ(HostAudioRender(1), Samples({30000, 32767}));
    kit->ChannelSetVolume(first, 0);
    const Samples fade = HostAudioRender(300);
    expectSmooth(fade, 30000);
    EXPECT_EQ(fade[598], 0);
}

TEST_F(Kit, IsCapturedAsAWaveFile) {
    const std::filesystem::path path = testing::TempDir() + "capture-" + std::to_string(getpid()) + ".wav";
    ASSERT_TRUE(HostAudioCaptureTo(path.c_str()));
    Play({0x102}, kKitLoopOff);
    HostAudioRender(2);
    ASSERT_TRUE(HostAudioCaptureTo(nullptr));
    std::ifstream file(path, std::ios::binary);
    using namespace std::string_literals;
    EXPECT_EQ(
        std::string(std::istreambuf_iterator<char>(file), {}),
        "RIFF\x2C\0\0\0WAVEfmt \x10\0\0\0\1\0\2\0\x44\xAC\0\0\x10\xB1\2\0\4\0\x10\0data\x08\0\0\0\2\1\2\1\0\0\0\0"s);
    std::filesystem::remove(path);
}

class KitWithoutCard : public Kit {
protected:
    KitWithoutCard() : Kit("no such card") {}
};

TEST_F(KitWithoutCard, StillPlaysSoundsToTheirEnd) {
    KitChannel channel = Play(Samples(2000), kKitLoopOff);
    for (int tries = 0; tries < 1000 && kit->ChannelIsPlaying(channel); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_FALSE(kit->ChannelIsPlaying(channel));
}

TEST(Output, ThatTakesNoMoreSamplesDoesNotHangTheProgram) {
    auto end = [] {
        const std::string pipe = testing::TempDir() + "output-" + std::to_string(getpid());
        mkfifo(pipe.c_str(), 0600);
        const int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
        fcntl(reader, F_SETPIPE_SZ, 4096);  // so small that SDL blocks in the middle of its samples
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", pipe.c_str(), 1);
        setenv("SDL_DISKAUDIODELAY", "0", 1);
        HostAudioSetManual(false);
        std::unique_ptr<SoundKit> kit = SoundKitCreate();
        for (int waiting = 0; waiting < fcntl(reader, F_GETPIPE_SZ); ioctl(reader, FIONREAD, &waiting)) usleep(10'000);
        std::filesystem::remove(pipe);
        kit.reset();
        exit(3);
    };
    EXPECT_EXIT(end(), testing::ExitedWithCode(3), "");
}

}  // namespace
