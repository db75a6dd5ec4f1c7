#include <gtest/gtest.h>

#include "Client/Char/ChCliDialog.h"
#include "Client/Gadget/GdCli.h"
#include "test/Client/InMap.h"
#include "test/Client/NotingViews.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

class Gadgets : public ::testing::Test, public InMap {
protected:
    void Add(AgentId agent, uint32_t type) { Tell(Spawn{agent, {}, type, AgKind::kGadget}.ToMessage()); }
};

TEST_F(Gadgets, OnlyGadgetsWithAModelAreShown) {
    NotingViews views;
    Say(kGadgetType, {1, 500, 0, 100, u"\x0200"});
    Say(kGadgetTypeWithoutModel, {2});
    EXPECT_EQ(GdCliGetType(3).modelFile, 0u);  // a query doesn't create the type
    for (uint32_t type : {1, 2, 3}) Add(10 + type, type);
    EXPECT_FALSE(AgAgentExists(13));
    Say(kGadgetName, {12, u"\x0300"});
    EXPECT_EQ(std::u16string(GdCliGetName(11)) + GdCliGetName(12), u"\x0200\x0300");
    for (AgentId agent : {11u, 12u, kOwn}) {
        Say(kGadgetSwitched, {agent, 0x21});
        Say(kGadgetSwitched, {agent, 0x20});
    }
    Say(kAgentRemoved, {11});
    Say(kAgentRemoved, {12});
    EXPECT_EQ(views.Take(), "CreateGadget 11 1; Activate 11; Untargetable 11 1; Idle 11; DestroyGadget 11; ");
}

TEST_F(Gadgets, AnInscriptionIsAnObjectsSpeechAndEndsWithTheMap) {
    std::vector<std::u16string> texts;
    NoticeListener listener;
    listener.Listen(kChCliDialogueSpeech, [&](const ChCliDialogueSpeech& speech) {
        EXPECT_EQ(std::pair(speech.isCharacter, speech.agent), std::pair(false, 11u));
        texts.push_back(speech.text ? speech.text : u"null");
    });
    Say(kGadgetSpeechPiece, {u"ab"});
    Say(kGadgetSpeechPiece, {u"cd"});
    Say(kGadgetSpeech, {11});
    Say(kGadgetSpeechPiece, {u"ef"});
    Leave();
    Say(kGadgetSpeech, {11});
    EXPECT_EQ(texts, (std::vector<std::u16string>{u"abcd", u"null"}));
}

struct MapFiles {
    ModelArchive files;
    Owned<HGrDevice> device = CreateIdleDevice();
};
class BannerInTown : public ::testing::Test, protected MapFiles, public InMap {
protected:
    static constexpr uint32_t kModel = 23, kMap = 0x1234, kBanner = 7;

    BannerInTown() : InMap(kTown) {
        files.Put(kModel, ModelCompile("material cloth 31 slot 2\nuse cloth\nbox 0 0 0 90 90 200"));
        MapLoadByName(files.Put(kMap, CompileTestMap("area 0 0 3072 3072\nground grass 32 4\nlevel 100\n"
                                                     "model banner 23\nprop banner 1536 1536 id 7")));
    }
    ~BannerInTown() override { MapUnload(); }
};

TEST_F(BannerInTown, HasNoSideToShow) {
    Say(kMatchSide, {0, 5, 0, 1, 0, u"Blue"});
    Say(kPropSide, {kBanner, 5});
    MapFrameCollect({{1536, 900, -300}, {1536, 1536, -200}}, 0.1f);
    EXPECT_EQ(files.log.back(), "OnPropSide: the game server's message breaks a rule, and is dropped");
}

TEST_F(BannerInTown, AGateIsOnlyPassedWhileItIsOpen) {
    constexpr uint32_t kBridge = 7;  // stands in for a gate, which the test's map lacks
    PutTestModels(files);
    MapLoadByName(files.Put(kMap + 1, CompileTestMap(kTestMap)));
    for (const bool isClosed : {true, false}) {
        Say(kPropGates, {kBridge, isClosed, 1});
        MapPathPoint route[16];
        const uint32_t count = MapFindPath({{1536, 500}}, {{1536, 2500}}, 10000, route);
        EXPECT_EQ(count && route[count - 1].y == 2500, !isClosed);
    }
}

}  // namespace
