#include <gtest/gtest.h>

#include <cmath>

#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliDialog.h"
#include "Engine/Sound/Sound.h"
#include "View/Cinematic/CiCli.h"
#include "View/Cinematic/CiScript.h"
#include "test/Client/GameWorld.h"
#include "test/Client/Notices.h"
#include "test/Client/ServerMessage.h"

namespace {

using namespace std::literals;
using enum CiOpcode;
using enum GameMessages::News;
constexpr uint32_t kGuard = 40;  // character 1 of the script

// The beginning of a command, for a script with groups.
Bytes At(int32_t ms, CiOpcode opcode, uint32_t track = 1, uint32_t group = 0) {
    return Bytes().U8(uint32_t(opcode)).U8(group).U8(track).U32(ms);
}
Bytes Orbit(int32_t ms, uint32_t distance, int32_t yaw, uint32_t flags) {
    return At(ms, kCameraPosition).U16(distance).U16(yaw).U8(0).U8(flags);
}
Bytes Script(std::initializer_list<Bytes> commands) {
    Bytes script = Bytes().U8(1);
    for (const Bytes& command : commands) script.Add(command);
    return script;
}

void ExpectNear(const Vec3& point, const Vec3& expected) {
    EXPECT_LT(Vec3LengthSquared(point - expected), 1e-3f) << point.x << ' ' << point.y << ' ' << point.z;
}

struct Registered {
    Registered() { CiCliRegister(); }
};

class Cinematics : public testing::Test, Registered, AgentViews {
protected:
    Cinematics() {
        SetViews(this);
        camera.Listen(kCinematicQueryGameCamera, [](CinematicView& view) { view = {{10, 120, 0}, {10, 20, 0}, 1}; });
    }
    ~Cinematics() override {
        CiCliReset();
        SetViews(nullptr);
    }

    Notices Tell(std::initializer_list<Bytes> messages) {
        for (const Bytes& message : messages) EXPECT_TRUE(world.Tell(message));
        return trail.Take();
    }
    Notices Build(const Bytes& script) {
        for (ByteCursor rest = script; !rest.empty(); rest = rest.subspan(std::min<size_t>(rest.size(), 1024)))
            world.Tell(Message(kCinematicScript).CountedBytes(rest.first(std::min<size_t>(rest.size(), 1024))));
        return Tell({Message(kCinematicScript).U16(0)});
    }
    void Play(const Bytes& script) {
        Build(script);
        Tell({Message(kCinematicCharacter).U32(1).U16(kGuard).CountedText(TextEncodeId(3)), kBegin,
              Message(kCinematicTrackBegins).U8(1)});
    }

    void AvBeginCinematic() override { calls += "begin "; }
    void AvEndCinematic() override { calls += "end "; }
    bool AvAgentIsValid(AgentId agent) override { return agent == kGuard && guard; }
    Vec3 AvGetAgentPosition(AgentId) override { return *guard; }
    float AvGetAgentHeight(AgentId) override { return 120; }
    void AvCharacterFadeTo(AgentId, uint32_t ms, float opacity) override {
        Note("fade", ms, std::lround(100 * opacity));
    }
    void AvCharacterAnimate(AgentId, uint32_t animation, bool loops, uint32_t offset) override {
        Note("animate", animation, loops, offset);
    }
    void AvCharacterPlaySequence(AgentId, uint32_t sequence, bool isVariant) override {
        Note("play", sequence, isVariant);
    }
    void AvCharacterStopSequence(AgentId, uint32_t sequence) override { Note("halt", sequence); }
    void AvCharacterAttachSpeech(AgentId agent, HSoundRec*) override { Note("speak", agent); }
    void AvCharacterDetachSpeech(AgentId agent) override { Note("hush", agent); }
    void Note(const char* call, auto... numbers) { calls += (call + ... + ('.' + std::to_string(numbers))) + ' '; }

    const Bytes kStop = Message(kCinematicCutShort), kBegin = Message(kCinematicBegins),
                kFinish = Message(kCinematicEnds);
    std::string calls;
    std::optional<Vec3> guard;
    GameWorld world;
    NoticeTrail trail;
    NoticeListener camera;
};

TEST(CiScript, ATrackIsItsLastRunAndABrokenEndIsLeftOut) {
    for (const Bytes& end : {At(0, kFadeIn).U8(1), At(0, kSubtitle).U16(0x103).U8(0), Bytes().U8(7)}) {
        const CiScript script =
            CinematicParse(Script({At(0, kWait).U32(0), At(0, kWait).U32(0), At(-1500, kWait, 2, 5).U32(0),
                                   Bytes().U8(9).U8(1).U32(0).U32(0), At(0, kCameraHeightReset), end}));
        ASSERT_EQ(script.commands.size(), 4u);
        EXPECT_FLOAT_EQ(script.commands[2].time, -1.5f);
        EXPECT_EQ(
            (Numbers{script.tracks[1].first, script.tracks[1].count, script.tracks[2].first, script.tracks[2].count}),
            (Numbers{3, 1, 2, 1}));
        EXPECT_TRUE(script.positions.empty());  // there is no ground
    }
}

TEST_F(Cinematics, AScriptWithoutGroupsMovesTheCameraAndSpeaks) {
    Heard subtitles(kCinematicSubtitle);
    Play(Bytes()
             .U8(0)
             .U8(8)
             .U8(1)
             .U32(100)
             .U32(-200)
             .U32(-50)
             .U8(30)
             .U8(1)
             .U32(0)
             .U8(1)
             .U8(0)
             .U8(23)
             .U8(1)
             .U32(0)
             .U16(500)
             .U16(170)
             .U8(20)
             .U8(0)
             .U8(23)
             .U8(1)
             .U32(1000)
             .U16(700)
             .U16(-170)
             .U8(20)
             .U8(9)
             .U8(34)
             .U8(1)
             .U32(500)
             .Text(u"\x0108\x0107Hi\x0001")
             .U16(0)
             .U8(3));
    const CinematicView view = CiCliUpdate(0.5f);
    ExpectNear(view.lookAt, {100, -200, -50});
    ExpectNear(view.eye, {-389.118f, -135.606f, -229.561f});
    EXPECT_NEAR(view.fieldOfView, 75 * kMathDegree, 1e-5);
    ASSERT_EQ(subtitles.records.size(), 1u);
    EXPECT_EQ(std::u16string(subtitles.records[0].text), u"\x0108\x0107Hi\x0001");
    EXPECT_EQ(subtitles.records[0].ms, 3000u);
}

TEST_F(Cinematics, AKeysFlagsSayHowTheCameraApproachesIt) {
    for (auto [flags, distance, yaw] : {std::tuple(0, 500.f, 170.f),
                                        {0x01, 600, 180},
                                        {0x03, 600, 0},
                                        {0x05, 600, 180},
                                        {0x11, 658.777f, 185.8777f}}) {
        Play(Script({Orbit(0, 500, 170, 0), Orbit(1000, 700, -170, flags)}));
        ExpectNear(CiCliUpdate(0.5f).eye,
                   {10 + distance * std::cos(yaw * kMathDegree), 20 + distance * std::sin(yaw * kMathDegree), 0});
    }
}

TEST_F(Cinematics, ResetsLeadBackToTheGamesCamera) {
    Play(Script({Orbit(0, 0, 0, 0), At(0, kCameraFov).U8(20).U8(0), At(1000, kCameraFov).U8(45).U8(0),
                 At(3000, kCameraFovReset).U8(1), At(3000, kCameraPositionReset).U8(0)}));
    const CinematicView first = CiCliUpdate(0.5f);
    ExpectNear(first.eye, {11, 20, 0});
    EXPECT_NEAR(first.fieldOfView, 75 * kMathDegree, 1e-5);  // the script's 20° are too narrow
    EXPECT_NEAR(CiCliUpdate(1.5f).fieldOfView, 60 * kMathDegree, 1e-5);
    ExpectNear(CiCliUpdate(2).eye, {10, 120, 0});

    camera.ForgetAll();
    Play(Script({At(0, kWait).U32(0)}));
    ExpectNear(CiCliUpdate(1).eye, {1, 0, 0});
}

TEST_F(Cinematics, TheCameraWaitsForACharacterAndFollowsIt) {
    Play(Script({At(0, kLookAtFollowCharacter).U8(1), At(2500, kCameraHeightFromCharacter).U32(1),
                 At(4000, kLookAtCharacter).U8(1).U8(0), At(6000, kLookAtReset).U8(1)}));
    ExpectNear(CiCliUpdate(1).lookAt, {10, 20, 0});
    guard = {100, 0, 0};
    ExpectNear(CiCliUpdate(1).lookAt, {100, 0, -90});
    guard = {210, 0, 0};
    ExpectNear(CiCliUpdate(1).eye, {210, 100, -130});
    CiCliUpdate(1.01f);
    guard = {999, 0, 0};
    const CinematicView view = CiCliUpdate(0.99f);
    ExpectNear(view.lookAt, {110, 10, -45});
    EXPECT_TRUE(view.isLookAtMoving);
}

TEST_F(Cinematics, CharactersAreDirectedAndSetFreeAgain) {
    Play(Script({At(0, kCharacterFade).U32(1).U8(40).U16(300), At(0, kCharacterAnimate).U32(9).U32(5),
                 At(0, kCharacterAnimateLoopBeginOffset).U32(1).U32(5).U32(2),
                 At(0, kCharacterSequencePlayVariant).U32(1).U32(6), At(0, kCharacterSpeak).U32(1).U32(0).U8(100),
                 At(0, kCharacterSpeak).U32(9).U32(77).U8(100), At(0, kCharacterSpeak).U32(1).U32(77).U8(50),
                 At(0, kSoundChannelFade).U8(4).U8(0).U16(0), At(0, kSoundChannelFade).U8(0).U8(101).U16(0)}));
    CiCliUpdate(0);
    CiCliReset();
    EXPECT_EQ(calls, "begin fade.300.40 animate.5.1.2 play.6.1 speak.40 end hush.40 fade.0.100 ");
    EXPECT_EQ(trail.Take(), Notices{});
}

TEST_F(Cinematics, TheVolumeThatThePlayerChoosesMeanwhileStays) {
    Play(Script({At(0, kSoundChannelFade).U8(2).U8(0).U16(0)}));
    CiCliUpdate(0);
    SndSetVolume(kSndChannelMusic, 0.5f);
    CiCliReset();
    EXPECT_NEAR(SndGetVolume(kSndChannelMusic), 0.5f, 0.001f);
}

TEST_F(Cinematics, TheScreenIsToldWhatToShow) {
    Heard fades(kCinematicFadeOut);
    Play(Script({At(0, kFadeOutColor).U16(500).U8(3), At(0, kFadeOutColor).U16(0).U8(10), At(0, kFadeIn).U16(0),
                 At(0, kCameraShake).U8(1).U32(1), At(0, kTitleCard).U16(0).U16(0).U16(9),
                 At(0, kCharacterSayWithCue).U32(1).U16(0x104).U16(0).U16(0x105).U16(0)}));
    CiCliUpdate(0);
    EXPECT_EQ(trail.Take(), (Notices{kCinematicFadeOut, kCinematicFadeOut, kCinematicFadeIn, kChCliShake,
                                     kCinematicTitleCard, kCinematicSubtitle}));
    EXPECT_EQ((Numbers{fades.records[0].color, fades.records[0].blend, fades.records[1].color}),
              (Numbers{0x23288CFF, 4, 0xFF000000}));

    Heard subtitles(kCinematicSubtitle);
    SndFireWatcher(NameKey("caption"));
    EXPECT_EQ(std::u16string(subtitles.records.at(0).text),
              TextEncodeFormat(754, {{kCoded1, u"\x0103"}, {kCoded2, u"\x0105"}}));
    CiCliReset();
    SndFireWatcher(NameKey("caption"));
    EXPECT_EQ(subtitles.records.size(), 1u);
}

TEST_F(Cinematics, CommandsForTheMapAreHarmlessWithoutOne) {
    Play(Script({At(0, kTerrainUpdate).U8(1), At(0, kEnvironmentFade).U16(1).U16(2).U16(500), At(0, kFadeIn).U16(0)}));
    CiCliUpdate(0);
    EXPECT_EQ(trail.Take(), Notices{kCinematicFadeIn});
}

TEST_F(Cinematics, AGroupRepeatsAndTheEndWaitsForIt) {
    Play(Script({At(1000, kFadeIn, 1, 5).U16(0), At(2000, kRepeatGroup, 1, 5).U8(2)}));
    Tell({kFinish});
    CiCliUpdate(0.5f);
    const Notices fadeIn = {kCinematicFadeIn}, end = {kCinematicEnded};
    for (const Notices& second : {fadeIn, {}, fadeIn, {}, fadeIn, end}) {
        EXPECT_EQ(CiCliUpdate(1).isOver, second == end);
        EXPECT_EQ(trail.Take(), second);
    }
}

TEST_F(Cinematics, NoScriptRepeatsWithoutEnd) {
    Play(Script({At(-1, kFadeIn).U16(0), At(-2, kRepeatGroup).U8(255), At(0, kRepeatGroup).U8(255)}));
    Tell({kFinish});
    EXPECT_TRUE(CiCliUpdate(1).isOver);
    EXPECT_EQ(trail.Take().size(), 1 + 30000 / 3 + 1u);
}

TEST_F(Cinematics, ATrackCanOnlyBeStartedAgainWhileFewCommandsArePending) {
    Bytes script = Script({});
    for (int i = 0; i < 60000; ++i) script.Add(At(0, kFadeIn).U16(0));
    Play(script);
    for (int i = 0; i < 5; ++i) Tell({Message(kCinematicTrackBegins).U8(1)});
    CiCliUpdate(0);
    EXPECT_EQ(trail.Take().size(), 3 * 60000u);
}

TEST_F(Cinematics, AScriptComesInPiecesUpToALimit) {
    for (auto [commands, played] : {std::pair(250, 250u), {120000, 0}}) {
        Bytes script = Script({});
        for (int i = 0; i < commands; ++i) script.Add(At(0, kFadeIn).U16(0));
        Play(script);
        CiCliUpdate(0);
        EXPECT_EQ(trail.Take().size(), played);
        EXPECT_TRUE(CiCliIsRunning());
    }
}

TEST_F(Cinematics, ACinematicThatNeverBeginsChangesNothing) {
    const Bytes tally = Message(kCinematicSkipVotes).U8(1).U8(2);
    CiCliRequestSkip();
    EXPECT_EQ(Tell({kStop, kBegin, kFinish, tally, Message(kCinematicTrackBegins).U8(1),
                    Message(kCinematicCharacter).U32(1).U16(1).U16(0)}),
              Notices{});
    Build(Script({}));
    EXPECT_EQ(Build(Script({})), Notices{});
    EXPECT_EQ(Tell({tally, kStop}), Notices{kCinematicEnded}) << "a map may begin with a cinematic";
    EXPECT_FALSE(CiCliIsRunning());

    EXPECT_EQ(Tell({Message(kCinematicWithoutScript).U8(1), kBegin, tally}),
              (Notices{kCinematicQueryGameCamera, kCinematicBegan, kCinematicCantBeSkipped, kCinematicSkipTally}));
    CiCliRequestSkip();
    EXPECT_EQ(world.Sent(), Hex(Message(GameMessages::kSkipCinematic)));
    EXPECT_EQ(Build(Script({})), Notices{kCinematicEnded});
    EXPECT_EQ(calls, "begin end ");
}

TEST_F(Cinematics, SkippingGivesTheCameraBack) {
    Play(Script({Orbit(0, 500, 0, 0), At(2000, kFadeIn).U16(0)}));
    CiCliUpdate(1);
    Tell({kStop});
    for (int twice = 0; twice < 2; ++twice) {
        const CinematicView view = CiCliUpdate(5);
        ExpectNear(view.eye, {10, 120, 0});
        EXPECT_TRUE(view.isOver && view.fieldOfView > 0);
    }
    EXPECT_EQ(trail.Take(), Notices{kCinematicEnded});
}

TEST_F(Cinematics, ACinematicThatIsCutShortLeavesNoPoseOrWeatherBehind) {
    static int s_weatherChanges;
    const auto note = [](int, const char16_t* text) { s_weatherChanges += text == u"MapEnvFade() without a map"sv; };
    LogAddCallback(note);
    for (const Bytes& end : {kStop, Message(kCinematicScript).U16(0)}) {
        calls.clear();
        s_weatherChanges = 0;
        Play(Script({At(0, kCharacterSequencePlay).U32(1).U32(6), At(2000, kCharacterSequenceStop).U32(1).U32(6),
                     At(2000, kEnvironmentFade).U16(1).U16(2).U16(500)}));
        CiCliUpdate(1);
        Tell({end});
        CiCliUpdate(1);
        EXPECT_EQ(calls, "begin play.6.0 halt.6 end fade.0.100 ");
        EXPECT_EQ(s_weatherChanges, 1);
    }
    LogRemoveCallback(note);
}

}  // namespace
