// Scripts, and the music that scripts choose.
#include <gtest/gtest.h>

#include <fstream>

#include "Engine/Sound/SndMusic.h"
#include "sample/pack/Content.h"
#include "test/Engine/Sound/SoundStage.h"

namespace {

using namespace std::string_literals;
using Numbers = std::vector<uint32_t>;
constexpr float kTone = 0.5f, kClose = 0.03f;

class Script : public testing::Test, protected SoundStage {
protected:
    void SetUp() override { Start(); }
    static Owned<HSndScriptContext> Load(const std::string& file, uint32_t flags = 0) {
        Owned riff(RiffOpen(0, {reinterpret_cast<const uint8_t*>(file.data()), file.size()}));
        return Owned(SndScriptContextCreate(Owned(SndScriptCodeLoad(FileIdToName(1), riff)), {.flags = flags}));
    }
    // Returns how long the script waits each time, until it ends.
    static Numbers WaitsOf(const std::string& file) {
        Numbers waits;
        Owned context = Load(file, kSndImportant);
        while (uint32_t wait = waits.size() < 9 ? SndScriptRun(context) : 0) waits.push_back(wait);
        return waits;
    }
    static std::string WithCode(const std::string& code) {
        return "ffvt\x08\2\0\0\0"s + char(code.size()) + "\0\0\0"s + code;
    }
};

TEST_F(Script, ComputesAndStopsAtFaults) {
    std::string overflow = "push";
    for (int i = 0; i < 33; ++i) overflow += " 1";
    const std::pair<std::string, Numbers> cases[] = {
        {"wait 1..6; wait 1..6; wait 1..6; wait 1..6; wait 1..6", {2, 1, 1, 2, 3}},
        {"subtract 9 2; store 31; add 10; wait; load 31; wait", {17, 7}},
        {"less -1 1; wait; equal 4 4; wait; not-equal 4 5; wait; less 1 1; jump-unless on; wait 5; on:; wait 6",
         {1, 1, 1, 6}},
        {"push 3; again:; store 0; wait; load 0; subtract 1; store 0; jump-unless out; load 0; jump again; out:",
         {3, 2, 1}},
        {"random-but 5 5 5; wait; random-but 1 2 1; wait; random-but 2 1 2; wait", {5, 2, 1}},
        {"set-value 40 7; set-global 50 7; get-value 7; wait; get-global 7; wait; get-value 8; add 1; wait",
         {40, 50, 1}},
        {"set-music-mode 2; get-music-mode; wait; set-global 6 0x9735747C; get-music-bit 34; wait; get-music-bits; "
         "wait",
         {2, 4, 6}},
        {"is-important; wait; push 1 2; drop; wait; end; wait 9", {0x2000, 1}},
        {"wait 0; wait 9", {1}},
        {"wait 300001; wait 9", {1}},
        {"drop; wait 9", {}},
        {overflow + "; wait 9", {}},
        {"load 32; wait 9", {}},
        {"again:; jump again", {}},
        {"pitch 20; pan -100; volume 100; priority 4; wait 8; pitch 19; wait 9", {8}},
        {"fade-channel 0 50 5; wait 9", {}},
        {"fade-channel 0 101 0; wait 9", {}},
        {"fade-occlusion 0 -1; wait 9", {}},
    };
    for (auto [source, waits] : cases) {
        std::ranges::replace(source, ';', '\n');
        EXPECT_EQ(WaitsOf(SoundScriptCompile(source)), waits) << source;
    }
    Pass(100);
    EXPECT_EQ(SndComputeVolume({}), 0) << "a faulty fade must change nothing";

    const std::string wait = "\2\xFA\0\0\0\x0B"s;
    for (const std::string& fault : {"\x30"s, "\x09\xFF\x7F"s, "\2\0\0\0\0\x0D"s})
        EXPECT_EQ(WaitsOf(WithCode(wait + fault + wait)), Numbers{250});
    EXPECT_EQ(WaitsOf(WithCode(wait + "\2\1")), Numbers{250});
}

TEST_F(Script, TheLoginScreensScriptRepeatsItsMusic) {
    const std::string file =
        "ffvt\x08\1\0\0\0\6\0\0\0\x9C\x11\2\1\0\0\2\0\0\0\x19\0\0\0"
        "\2\0\0\0\0\2\0\0\0\0\2\0\0\0\0\2\0\0\0\0\x1A\x1B\x09\0\0"s;
    EXPECT_EQ(SoundScriptCompile("again:\nmusic 134813\nwait-for-silence\njump again"), file);
    EXPECT_EQ(SoundScriptFindFiles(file), Numbers{134813});
    PutTone(134813, 1);
    SndPlay(Put(134812, file), kSndChannelMusic | kSndNoHandle);
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
    SndSetVolume(kSndChannelMusic, 0.5f);
    EXPECT_NEAR(Listen().Left(), kTone / 2, kClose);
    Pass(1000, 200);
    EXPECT_TRUE(Pass(2600, 200).IsSilent());
    EXPECT_NEAR(Pass(1600, 200).Left(), kTone / 2, kClose);
}

TEST_F(Script, SoundsFollowTheirScriptsVolumeAndEndWithIt) {
    PutTone(10, 3);
    Owned script(SndPlay3d(PutScript(20, "wait 100; 3d 2; volume 50; loop 0; play 10"), kSndMoving, {100, 0, 0}));
    SndSetSoundVolume(script, 0.5f);
    Pass(100);
    EXPECT_NEAR(Listen().Right(), kTone / 4, kClose);
    SndSetSoundPosition(script, {-100, 0, 0});
    EXPECT_EQ(Listen().Right(), 0);
    script.Reset();
    EXPECT_TRUE(Pass(50).IsSilent());

    SndPlay(FileIdToName(20), kSndNoHandle);
    Pass(3600, 200);
    EXPECT_EQ(SndGetStat(SndStat::kScripts), 0) << "without an owner, nothing may loop";
}

TEST_F(Script, AWatcherMayEndTheScriptThatCallsIt) {
    Owned script(SndPlay(PutScript(20, "wait 50; get-value 1; fire; set-global 1 1"), 0));
    SndAddGlobalWatcher([](UserWord sound) { SndStop(HSound(sound), 0); }, 77, UserWord(script.Get()));
    Settle();
    SndSetScriptValue(script, 1, 77);
    Pass(100);
    EXPECT_FALSE(SndIsActive(script));
    EXPECT_EQ(SndGetGlobalValue(1), 0);
}

TEST_F(Script, AScriptThatPlaysItselfComesToAnEnd) {
    Owned script(SndPlay(PutScript(20, "play 20; play 20"), 0));
    Settle();
    EXPECT_EQ(SndGetStat(SndStat::kScripts), 1024);
}

TEST_F(Script, OnlyAScriptOnTheDiskMayOpenPaths) {
    const std::vector<uint8_t> tone = FileLoad(PutTone(10, 1));
    FileSave((folder / "t").u16string().c_str(), tone.data(), uint32_t(tone.size()));
    auto playing = [](const std::u16string& name) {
        const std::string names(reinterpret_cast<const char*>(name.data()), 2 * name.size());
        return WithCode("\2\0\0\0\0\x0D\0\0\0\0\0\0\0\0\x1A"s) + "\1\0\0\0"s + char(names.size()) + "\0\0\0"s + names;
    };
    SndPlay(Put(20, playing((folder / "t").u16string())), kSndNoHandle);
    EXPECT_TRUE(Listen().IsSilent());
    std::ofstream(folder / "script") << playing(u"t");
    SndPlay((folder / "script").u16string().c_str(), kSndNoHandle);
    Settle();
    EXPECT_NEAR(Listen().Left(), 2 * kTone, 2 * kClose) << "heard as a sound and as music";
}

class Music : public Script {
protected:
    static Owned<HMusic> Open(uint32_t id, uint32_t flags = 0) {
        return Owned(SndMusicOpen(FileIdToName(id), {.flags = kSndChannelMusic | flags}));
    }
};

TEST_F(Music, OnlyTheNewestOfSeveralRequestsIsPlayed) {
    PutTone(10, 3);
    Owned first = Open(10);
    Pass(100);
    Owned second = Open(10), missing = Open(0x1234);
    Pass(500);
    EXPECT_FALSE(SndMusicIsPlaying(first) || SndMusicIsPlaying(second) || SndMusicIsPlaying(missing));
    EXPECT_NEAR(Pass(50).Left(), kTone / 2, kClose) << "halfway through the fade";
    ASSERT_EQ(log.size(), 1u);
    EXPECT_TRUE(log[0].starts_with("Music '0x001234' failed to open ("));
}

TEST_F(Music, UninterruptedMusicPlaysToItsEnd) {
    PutTone(10, 1);
    Owned first = Open(10, kSndNextMusicWaits), second = Open(10);
    Pass(700);
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
    Pass(3600, 200);
    EXPECT_FALSE(SndMusicIsPlaying(first));
    EXPECT_NEAR(Listen().Left(), kTone, kClose);
    SndMusicFadeOut(0);
    EXPECT_TRUE(Listen().IsSilent());
}

TEST_F(Music, ThePlugInPlaysInPlaceOfTheFile) {
    auto install = [&](const std::filesystem::path& where) {
        SndShutdown();
        std::ofstream(folder / "quellmark/registry") << "[Software/MusicPlugIn]\nMusicPath=" << where << "\n";
        Start();
    };
    EXPECT_EQ(SndGetPluginState(), SndPluginState::kNone);
    install(folder);
    EXPECT_EQ(SndGetPluginState(), SndPluginState::kUnusable);
    install(std::filesystem::read_symlink("/proc/self/exe").parent_path());
    EXPECT_EQ(SndGetPluginState(), SndPluginState::kIdle);

    Owned music = Open(10);
    Pass(1600, 100);
    EXPECT_GT(Listen().Left(), 0.05f);
    EXPECT_EQ(SndGetPluginState(), SndPluginState::kPlaying);
    music = Open(10, kSndMusicFromFile);
    Pass(500);
    EXPECT_EQ(SndGetPluginState(), SndPluginState::kIdle);
    EXPECT_EQ(log.size(), 1u) << "the file must be reported missing only now";
}

TEST_F(Script, TheSamplesLoopsHaveNoSeam) {
    const std::filesystem::path sounds =
        std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../sample/content/sounds";
    Owned sound(SndPlay(Put(10, SoundSynthesize(ContentRead(sounds / "places/1600061-still-air.sound"))), kSndLoop));
    const Heard heard = Pass(6400, 200);
    int steepest = 0, atSeam = 0;
    for (size_t frame = 1; frame < heard.samples.size() / 2; ++frame) {
        int& largest = std::abs(int(frame) - 6 * 44100) < 20 ? atSeam : steepest;
        largest = std::max(largest, std::abs(heard.samples[2 * frame] - heard.samples[2 * frame - 2]));
    }
    EXPECT_GT(atSeam, 0);
    EXPECT_LE(atSeam, steepest);
    EXPECT_EQ(SndCacheGetTotal(), 6u * 8000 * 2);
}

}  // namespace
