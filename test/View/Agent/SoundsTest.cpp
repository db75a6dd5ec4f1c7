// The sounds of characters. Their files are missing here, so the log names the sounds that should play.
#include <gtest/gtest.h>

#include "Platform/ExeIo.h"
#include "View/Stage/AvSoundKeys.h"
#include "sample/pack/Content.h"
#include "test/SampleFolder.h"
#include "test/View/Agent/ViewWorld.h"

namespace {

class Sounds : public testing::Test, public ViewWorld {
protected:
    static constexpr AgentId kWolf = 10;
    static constexpr int32_t kPeace = 0, kBattle = 2;
    enum Sound : uint32_t { kStep = 9001, kSwing, kCry };

    Sounds() {
        SndSetDeviceType(SndDeviceType::kMute);
        SndStartup(1);
        Say(kPartyBegins, {1});  // the player's party
        Say(kPartyPlayer, {1, kOwnPlayer, 1});
        Say(kPartyComplete, {1});
        Say(kOwnParty, {1, 1});
        Say(kEvent, {42, kOwn, 480});
        Say(kEvent, {36, kOwn, 5});
    }
    ~Sounds() override { SndShutdown(); }

    void PutVoiced(uint32_t file) {
        const std::string keyed = "keyed " + std::to_string(AvStepSoundKey(0, 1, 1)) + " 9001\nkeyed " +
                                  std::to_string(kAvModelSoundKeys[5]) + " 9002\nkeyed " +
                                  std::to_string(kAvModelSoundKeys[3]) + " 9003\n";
        files.Put(file, ModelCompile(keyed + kFigure +
                                     "sequence uattack 1.2\ncue 0.5 1\nsequence urunfor 1\n"
                                     "cue 0.1 2\ncue 0.6 6\n"));
    }
    bool IsHeard(uint32_t file) const {
        return HasLogged("Sound '" + FileNameForLog(FileIdToName(file)) + "' not found");
    }
    int FramesUntilHeard(uint32_t file) {
        return FramesUntil([=, this] { return IsHeard(file); });
    }
    void Blow(float change) {
        Say(kEventOfTwo, {4, kWolf, kOwn, 0});
        Say(kEvent, {1, kWolf, 0});
        Say(kAmountOfTwo, {16, kOwn, kWolf, change});
    }
};

TEST_F(Sounds, ABlowIsHeardAsItSwingsAndAsItLands) {
    constexpr uint32_t kFistOnFlesh = 78986, kSwordOnFlesh = 79504;
    PutVoiced(50);
    AddFighter(kWolf, {100, 0}, kFoes, File(50));
    Blow(-0.1f);
    EXPECT_EQ(FramesUntilHeard(kSwing), 17);
    EXPECT_EQ(FramesUntilHeard(kFistOnFlesh), 1);
    Watch(1);
    Equip(kWolf, kEquipMainHand, kArrow, kItemTypeSword);
    Frame();
    Blow(-0.1f);
    EXPECT_EQ(FramesUntilHeard(kSwordOnFlesh), 18);
}

TEST_F(Sounds, OnlyThePartysFootstepsAreHeard) {
    PutVoiced(50);
    for (AgentId agent : {kWolf, kWolf + 1}) {
        const bool isFriend = agent != kWolf;
        Say(kNpcDescribed, {agent, 50, 0, 0x64000000, 0, isFriend ? uint32_t(kCharHenchman) : 0, 1, 5, u"\x0200"});
        if (isFriend) Say(kPartyHenchman, {1, agent, u"Cyn", 1, 5});
        Tell(Spawn{agent, {100, 0}, kOwnerNpc + agent, AgKind::kCharacter, isFriend ? kOwnSide : kFoes, 0x5}
                 .ToMessage());
        Frame();
        Say(kAgentMoves, {agent, 100.f, 900.f, 0, 0});
        Watch(1.5f);
        EXPECT_EQ(IsHeard(kStep), isFriend);
    }
}

TEST_F(Sounds, BattleMusicPlaysForAsLongAsThereIsAMatch) {
    AddFighter(kWolf, {100, 0});
    Watch(2);
    EXPECT_EQ(SndGetMusicMode(), kPeace);
    Blow(-0.1f);
    EXPECT_GT(FramesUntil([] { return SndGetMusicMode() == kBattle; }), 0);
    Watch(3);
    EXPECT_EQ(SndGetMusicMode(), kBattle);
    Say(kAgentStatusChange, {kWolf, kStatusDead});
    EXPECT_GT(FramesUntil([] { return SndGetMusicMode() == kPeace; }), 20);
}

TEST_F(Sounds, AServersThemeReplacesTheMapsMusic) {
    constexpr uint32_t kScript = 1600080, kQuiet = 1600081, kTheme = 1600083;
    files.Put(kScript, ContentCompile({kScript, 0, SampleFolder() / "content/sounds/music/1600080-map.script"}));
    auto isPlayed = [this](uint32_t file) {
        files.log.clear();
        const Owned music(SndPlay(FileIdToName(kScript), kSndChannelMusic));
        const std::string line = "Music '" + FileNameForLog(FileIdToName(file)) + "' failed to open";
        // The loop waits because another thread opens the music.
        for (const uint32_t start = ExeTimeMs(); ExeTimeMs() - start < 20'000; ExeSleep(1))
            if (Frame(), HasLogged(line)) return true;
        return false;
    };
    EXPECT_TRUE(isPlayed(kQuiet));
    Say(kMusicTheme, {5});
    EXPECT_EQ(std::pair(SndGetMusicMode(), uint32_t(SndGetGlobalValue(kSndKeyMusicBits))), std::pair(4, 0x38971ACCu));
    EXPECT_TRUE(isPlayed(kTheme));
    Say(kMusicTheme, {22});
    EXPECT_EQ(std::pair(SndGetMusicMode(), uint32_t(SndGetGlobalValue(kSndKeyMusicBits))), std::pair(0, 0x3000074Bu));
    EXPECT_TRUE(isPlayed(kQuiet));
}

}  // namespace
