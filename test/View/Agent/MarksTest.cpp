// Shadows, footprints, ghosts, mannequins and items, among the real views.
#include <gtest/gtest.h>

#include "Engine/Graphics/GrProgram.h"
#include "Engine/Model/MdlRec.h"
#include "View/Marks/AvFootprint.h"
#include "View/Marks/AvGhost.h"
#include "View/Marks/AvItem.h"
#include "View/Marks/AvMannequin.h"
#include "View/Marks/AvShadow.h"
#include "View/Stage/AvSequence.h"
#include "sample/pack/Map.h"
#include "test/View/Agent/ViewWorld.h"

namespace {

class Marks : public testing::Test, public ViewWorld {
protected:
    Marks() { MdlSuspendReadiness(true); }  // there are no textures to wait for
    ~Marks() override { MdlSuspendReadiness(false); }

    Owned<HModel> MakeModel() { return Owned(ModelCreate(FileIdToName(kSpark), {})); }
};

// Twelve shadows in a row, which belong to no character.
class Shadows : public Marks {
protected:
    Shadows() {
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kCaps, kGrCapsRenderTargets);
        camera.eye.z = -4000;  // too far away for the player to have a shadow
        Reenter(kField);
        while (shadows.size() < 12) shadows.emplace_back(AvShadowCreate(model, PlaceOf(shadows.size()), false));
    }
    ~Shadows() override { AvShadowSetQuality(kAvBestShadows); }

    static Vec3 PlaceOf(size_t index) { return {100 * float(index), 0, -100}; }
    void Run(float seconds, const Vec3& around = {}) {
        for (long frames = std::lround(seconds / kFrame); frames; --frames) {
            AvShadowCommitSwaps();
            AvShadowAssignTexturesAt(around);
            for (size_t i = 0; i < shadows.size(); ++i)
                if (shadows[i]) AvShadowUpdate(shadows[i], model, {PlaceOf(i), 0, kFrame, 1, 500});
            GrDeviceEndFrame(device);
        }
    }
    // Writes '#' for a shadow with a shape, 'o' for a blob, and '.' for an invisible one.
    std::string Looks() const {
        std::string looks;
        for (HShadow shadow : shadows)
            looks += !shadow || !(AvShadowGetDarkening(shadow) & 0xFFFFFF) ? '.'
                     : AvShadowHasSilhouette(shadow)                       ? '#'
                                                                           : 'o';
        return looks;
    }

    const Owned<HModel> model = MakeModel();
    std::vector<Owned<HShadow>> shadows;
};

TEST_F(Shadows, TheNearestGetShapesAfterFadingOut) {
    Run(0.15f);
    EXPECT_EQ(Looks(), "oooooooooooo");
    Run(0.5f);
    EXPECT_EQ(Looks(), "#########ooo");
    Run(0.1f, PlaceOf(11));
    shadows[0].Reset();  // while the shadow changes from a shape to a blob
    Run(0.6f, PlaceOf(11));
    EXPECT_EQ(Looks(), ".oo#########");

    AvShadowSetQuality(2);
    shadows[0].Reset(AvShadowCreate(model, PlaceOf(0), true));
    Run(kFrame, PlaceOf(11));
    EXPECT_EQ(Looks(), "#ooooooooooo");
    AvShadowSetQuality(1);
    Run(0.6f);
    EXPECT_EQ(Looks(), "oooooooooooo");
}

TEST_F(Shadows, ACorpseLosesItsShadowForGoodAndDelaysNoOther) {
    Run(0.1f);
    AvShadowFadeOut(shadows[0], 5);
    Run(0.6f);
    EXPECT_EQ(Looks(), "#########ooo");
    Run(5.4f);
    Run(0.7f, PlaceOf(11));
    EXPECT_EQ(Looks(), ".oo#########");
    AvShadowFadeOut(shadows[0], 0);
    Run(kFrame, PlaceOf(11));
    EXPECT_EQ(Looks(), "ooo#########");
}

TEST_F(Shadows, AGiantKeepsABlob) {
    ModelSetScale(model, 3);
    shadows[0].Reset(AvShadowCreate(model, PlaceOf(0), true));
    Run(0.7f);
    EXPECT_EQ(Looks(), "o#########oo");
}

TEST_F(Marks, FootprintsStayOnOpenGround) {
    auto cellsAfter = [](Vec2 at, uint32_t plane = 0) {
        AvFootprintAdd({at.x, at.y, plane}, {at.x, at.y, -100}, {.facing = {1, 0}, .size = 1});
        std::vector<HGrModel> cells;
        AvFootprintCollect(cells);
        return cells.size();
    };
    EXPECT_EQ(cellsAfter({MapGetRect().z - 6, 50}), 0u);
    EXPECT_EQ(cellsAfter({50, 50}, 1), 0u);
    EXPECT_EQ(cellsAfter({1, 50}), 1u);
    EXPECT_EQ(cellsAfter({-1, 50}), 1u);  // too close to the previous footprint
    EXPECT_EQ(cellsAfter({-9, 50}), 2u);
}

TEST_F(Marks, AGhostEndsWithItsSequenceOrWhenItIsTold) {
    const AvVfx brief = AvGhostCreate(MakeModel(), 77, kAvUntilSequenceEnds, {});
    const AvVfx lasting = AvGhostCreate(MakeModel(), 0, kAvNever, {}, kAvGhostIsWake);
    int ends = 0;
    AvGhostSetOnEnd(brief, [&] {
        ++ends;
        AvGhostRelease(brief);
    });
    AvGhostBind(lasting, kOwn);
    EXPECT_NEAR(FramesUntil([&] { return !AvGhostExists(brief); }), 20, 1);
    EXPECT_EQ(ends, 1);

    const AvVfx next = AvGhostCreate(MakeModel(), 0, kAvNever, {});
    AvGhostExpire(brief, 0);
    EXPECT_EQ(AvGhostFind(kOwn), lasting);
    AvGhostExpire(lasting, 0.5f);
    EXPECT_FALSE(AvGhostFind(kOwn));
    EXPECT_NEAR(FramesUntil([&] { return !AvGhostExists(lasting); }), 10, 1);
    EXPECT_TRUE(AvGhostExists(next));
    EXPECT_FALSE(AvGhostCreateFromFile(999, 0, 1, {}, kAvGhostDoesNotWait));
}

TEST_F(Marks, ABoundGhostFollowsItsAgentAndOutlivesIt) {
    constexpr uint32_t kChest = 0x8EBF;
    const Owned model(ModelCreate(FileIdToName(kFighter), {}));
    AddFighter(10, {100, 0});
    AvGhostBind(AvGhostCreateOnAgent(model, 1, kAvNever, 10, kAvGhostAtMiddle), 10);
    Say(kAgentMoves, {10, 100.f, 150.f, 0, 0});
    Watch(2);
    Say(kAgentRemoved, {10});
    Watch(1);
    const Vec3 chest = AvGetLinkPoint(model, kChest).value();
    EXPECT_NEAR(chest.y, 150, 0.5);
    EXPECT_NEAR(chest.z, -101 - 36 - 44, 0.5);
}

TEST_F(Marks, ARingSurroundsACharacterWhoStandsInWater) {
    constexpr uint32_t kSea = 80, kRing = 42631;
    files.Put(kRing, ModelCompile(std::string(kFigure) + "sequence watertr 1\n"));
    files.Put(kSea, MapCompile("area 0 0 3072 3072\nground grass 32 4\nlevel -30\n"));
    MapLoadByName(FileIdToName(kSea));
    Reenter(kField);
    for (uint32_t status : {0, 0x10, 0}) {
        Say(kAgentStatusChange, {kOwn, status});
        Watch(1);
        EXPECT_EQ(AvGhostCount(), status ? 0u : 1u);
    }
}

TEST_F(Marks, ABeamReachesFromOneToTheOther) {
    files.Put(50, ModelCompile(std::string(kFigure) + "sequence 0 1\nattach 0x8EBF\nflags 0x200\n"));
    const Owned model(ModelCreate(FileIdToName(50), {}));
    AddFighter(10, {100, 0});
    AddFighter(11, {300, 0});
    const AvVfx beam = AvGhostCreateOnAgent(model, 0, kAvNever, 10);
    AvGhostBind(beam, 10);
    AvGhostSetBeamTarget(beam, 11);
    auto end = [&](ModelParam param) { return ModelGet(model).params[size_t(param)]; };
    Frame();
    EXPECT_EQ(end(ModelParam::kFrom).x, 100);
    EXPECT_EQ(end(ModelParam::kTo).x, 300);
    EXPECT_EQ(end(ModelParam::kTo).z, -101 - 44);
    Say(kAgentMoves, {11, 300.f, 150.f, 0, 0});
    Watch(2);
    EXPECT_EQ(end(ModelParam::kTo).y, 150);
}

TEST_F(Marks, PartyFlagsStayUntilTheyAreTaken) {
    for (uint32_t file : {254690, 254697}) files.Put(file, ModelCompile(std::string(kFigure) + "sequence 0 1\n"));
    for (uint32_t flag : {0, 3, 3, 1}) AvFlagPlace(flag, {100, 0});  // the last flag has no file
    Watch(2);
    EXPECT_EQ(AvGhostCount(), 2u);
    for (uint32_t flag : {1, 3}) AvFlagRemove(flag);
    EXPECT_EQ(AvGhostCount(), 1u);
    AvHideAgents();
    AvFlagPlace(0, {200, 0});  // while agents are hidden, there are no flags
    EXPECT_EQ(AvGhostCount(), 0u);
}

TEST_F(Marks, AMannequinIsSeenFromNearByUntilItIsCleared) {
    auto isSeenFrom = [](float x) {
        std::vector<HGrModel> models;
        AvMannequinDraw({x, 0, 0}, models);
        return !models.empty();
    };
    AvMannequinPlace(63, {100, 0, 0}, {0, 1});
    AvMannequinSet(63, 0x00100000, {});
    EXPECT_TRUE(isSeenFrom(5099));
    EXPECT_FALSE(isSeenFrom(5100));
    AvMannequinClear(63);
    AvMannequinClear(200);
    EXPECT_FALSE(isSeenFrom(0));
}

class GroundItems : public Marks {
protected:
    static constexpr uint32_t kItem = 7;
    static constexpr AgentId kLoot = 30;

    GroundItems() { Say(kItemDescribed, {kItem, uint32_t(kSpark), 27, 0, 0, 0, 0, 0, 1, 1, 1, u"\x0200", 0}); }
    void Drop() { Tell(Spawn{kLoot, {60, 0}, kItem, AgKind::kItem}.ToMessage()); }
    bool IsDrawn() const { return !AvGetDrawnModels(*AvAgentLookup(kLoot)).empty(); }
};

TEST_F(GroundItems, APickedUpItemOutlivesItsAgentAndItsRecord) {
    for (bool isKept : {true, false}) {
        Heard taken(kAvItemTaken);
        Drop();
        Frame();
        Say(kItemPickedUp, {kItem, kOwn});
        Say(kAgentRemoved, {kLoot});
        if (!isKept) Say(kItemExchanged, {0, kItem});
        Watch(0.3f);
        EXPECT_TRUE(IsDrawn());
        EXPECT_TRUE(AvEnumAgents(kAvItems).empty());
        Say(kEvent, {39, kOwn, kItem});
        EXPECT_GT(FramesUntil([] { return !AvAgentLookup(kLoot); }), 0);
        EXPECT_EQ(taken.records.size(), size_t(isKept));
    }
}

TEST_F(GroundItems, APickedUpItemDisappearsWithItsPicker) {
    AddFighter(10, {60, 0});
    Drop();
    Frame();
    Say(kItemPickedUp, {kItem, 10});
    Say(kAgentRemoved, {kLoot});
    Say(kAgentRemoved, {10});
    Watch(1);
    EXPECT_FALSE(AvAgentLookup(kLoot));
}

TEST_F(GroundItems, LootAppearsOnceItsHolderHasFallen) {
    const std::string fall = "material m 31\nuse m\nbox 0 0 0 1 1 1\nlink 36543 root 0 0 0\nsequence 0 0.5";
    files.Put(84584, ModelCompile(fall));
    AddFighter(10, {60, 0});
    Say(kItemHolder, {kLoot, 10});
    AvSetAlwaysNameMask(kAvItems);
    Heard shown(kAvNameShown);
    Drop();
    Watch(0.5f);
    EXPECT_FALSE(IsDrawn());
    EXPECT_TRUE(AvEnumAgents(kAvItems).empty());
    EXPECT_TRUE(shown.records.empty());
    Say(kAgentStatusChange, {10, kStatusDead});
    EXPECT_GT(FramesUntil([&] { return IsDrawn(); }), 0);
    EXPECT_EQ(AvEnumAgents(kAvItems), std::vector{kLoot});
    EXPECT_EQ(shown.records.size(), 1u);
    AvLookup<AvItemView>(kLoot)->RebuildModel();  // while the item is still falling
    Watch(1);
    EXPECT_TRUE(IsDrawn());
}

TEST_F(GroundItems, AReservedItemIsGreyUntilItsOwnerLeaves) {
    AddPlayer(5, 11, {0, 90}, kOwnSide);
    AvSetAlwaysNameMask(kAvItems);
    Heard renamed(kAvNameChanged);
    Say(kItemReserved, {kItem, 11, 60.f});
    Drop();
    Frame();
    ASSERT_FALSE(renamed.records.empty());
    EXPECT_EQ(renamed.records.back().nameColor, 0xFF808080);
    AvAgentView& view = *AvAgentLookup(kLoot);
    EXPECT_TRUE(view.Has(kAvIsGreyed));
    EXPECT_EQ(view.Describe(true).color, 0xFF808080);
    EXPECT_FALSE(view.Filter(kAvItems | kAvNoReservedItems));
    EXPECT_TRUE(view.Filter(kAvItems));
    Say(kAgentRemoved, {11});
    Watch(0.3f);
    EXPECT_EQ(view.Describe(true).color, 0u);
    EXPECT_TRUE(view.Filter(kAvItems | kAvNoReservedItems));
    Say(kItemReserved, {kItem, 11, 0.f});
    EXPECT_FALSE(view.Has(kAvIsGreyed));
    EXPECT_EQ(renamed.records.back().nameColor, 0u);
}

}  // namespace
