// Models in the world: made of pieces, far away, as obstacles, and as developers see them.
#include <gmock/gmock.h>

#include <cmath>
#include <thread>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrModelData.h"
#include "Engine/Model/ModelCluster.h"
#include "Engine/Model/ModelCollision.h"
#include "sample/pack/Content.h"
#include "test/Engine/Model/ModelStage.h"

namespace {

using testing::ElementsAre;

constexpr GrArgb kSeesRed = 0xFF0000, kSeesBlue = 0x0000FF;
const std::string kColors = "material red 1000001 unlit\nmaterial blue 1000002 unlit\n";

class ModelWorld : public ModelStage {
protected:
    ModelWorld() {
        PutTexture(1000001, 0xFFFF0000);
        PutTexture(1000002, 0xFF0000FF);
    }
    FileName Put(uint32_t id, const std::string& text) { return files.Put(id, ModelCompile(kColors + text)); }
    HModel Make(uint32_t id, const std::string& text, uint32_t flags = 0) {
        return Keep(ModelCreate(Put(id, text), {}, flags));
    }
    static size_t Count(HModel model, uint32_t flags = 0) {
        std::vector<HGrModel> drawn;
        ModelUpdate(model, &drawn, 0.01f, flags);
        return drawn.size();
    }
};

TEST_F(ModelWorld, ChangeTheirClothesAndKeepWhatTheyHoldAndDo) {
    const std::string bones = "skeleton 1\nbone spare 0 0 0\nbone arm 0 0 0\nlink 7 arm 300 0 0\n";
    Put(5001, bones + "flags 4\nuse red arm\nbox 40 0 0 20 20 20");
    Put(5002, bones + "use blue arm\nbox 40 0 0 20 20 20\nuse blue spare\nbox 0 0 90 1 1 1");
    Put(5003, "attach 7\nuse red\nbox 0 0 0 1 1 1");
    Put(5004, bones + "sequence 2 9\nmove arm 0 -40 0 0");
    HModel body = Keep(ModelCreateCombined(Put(5000, bones + "merge 5004\nalways 5003\nsequence 1 9"), {}));
    ModelAttach(body, 7, Make(5005, "use red\nbox 0 0 0 1 1 1"));
    ModelPlaySequence(body, 2, kModelPlayAtOnce);
    EXPECT_THAT(ModelCombineFileIds(body, std::array{5001u}), ElementsAre(4));
    EXPECT_EQ(Look(body), kSeesRed);
    std::vector<HGrModel> drawn;
    ModelUpdate(body, &drawn, 0);
    EXPECT_EQ(GrModelGet(drawn[0]).tag, 0xE0000000 | 5000);  // by this tag, messages in the log name the model
    ModelCombineFileIds(body, std::array{5002u});
    EXPECT_EQ(Look(body), kSeesBlue);
    EXPECT_EQ(Count(body), 3u) << "the body, the attached model, and only one copy of the permanent one";
    EXPECT_THAT(files.log, ElementsAre());
    ModelCombineFileIds(body, std::array{5002u, 5999u});
    EXPECT_FALSE(ModelIsBuilt(body));
}

TEST_F(ModelWorld, ShowAPieceWithoutTheParticlesOfAnEmptySlot) {
    const std::string bones = "skeleton 1\nbone arm 0 0 0\nmaterial own 1000002 slot 2\n";
    Put(5001,
        bones + "use red arm\nbox 0 0 0 20 20 20\nparticles own size 1 life 1 1\nemitter sphere arm 0 0 0 every 1");
    HModel item = Keep(ModelCreateCombined(Put(5000, bones + "sequence 1 9"), {}, kModelIgnoresFileTextures));
    ModelCombineFileIds(item, std::array{5001u});
    EXPECT_EQ(Look(item), kSeesRed);
}

TEST_F(ModelWorld, CarryWhatHangsOnAStillChild) {
    HModel arm = Make(
        5000, "link 7 root 0 0 0\nuse red\nbox 300 0 0 1 1 1\nsequence 1 4\nmove root 0 -80 0 0\nmove root 2 0 0 0");
    HModel sword = Make(5001, "link 7 root 0 0 0\nuse red\nbox 300 0 0 1 1 1\nsequence 1 0");
    ModelAttach(sword, 7, Make(5002, "use blue\nbox 0 0 0 20 20 20\nsequence 1 0"));
    ModelAttach(arm, 7, sword);
    EXPECT_EQ(Look(arm), kNothing);
    EXPECT_EQ(Look(arm, 2), kSeesBlue);
}

TEST_F(ModelWorld, AppearAtOnceAfterAHiddenUpdateOrIfTheyNeedNotWait) {
    HModel spark = Make(5000, "use red\nbox 0 0 0 20 20 20");
    EXPECT_EQ(Look(spark, 0, kModelHide), kNothing);
    EXPECT_EQ(Look(spark, 0.01f), kSeesRed);
    MdlSuspendReadiness(false);
    const char* const late = "material late 999\nuse late\nbox 0 0 0 20 20 20";
    EXPECT_EQ(Count(Make(5001, late)), 0u);
    EXPECT_EQ(Count(Make(5002, late, kModelShowsAtOnce)), 1u);
    MdlSuspendReadiness(true);
}

TEST_F(ModelWorld, ShowClothOnABoneOfItsOwn) {
    EXPECT_EQ(Look(Make(5000, "bone flag 0 0 0\nuse blue\nbox 300 0 0 1 1 1\ncloth red flag 0 0 30 40 40 2 2")),
              kSeesRed);
}

TEST_F(ModelWorld, MakeTheirSoundsWithoutLosingTheirPlace) {
    const std::string hums =
        "use blue\nbox 0 0 0 20 20 20\nsequence 1 1\nsequence 2 1\nsound 2 0.5 700 0 0 0 9\nambient 701 0 0 0 0";
    HModel owner = Make(5000, "link 7 root 0 0 50\nuse red\nbox 300 0 0 1 1 1"), sword = Make(5001, hums);
    ModelSetPosition(owner, {0, 0, 50}, kModelForward);
    ModelAttach(owner, 7, sword);
    ModelPlaySequence(sword, 2, kModelPlayAtOnce);
    for (size_t started : {0, 1, 0, 0, 1}) {  // without a sound device, sounds have ended by the next update
        EXPECT_EQ(Look(owner, 0.35f), kSeesBlue);
        EXPECT_EQ(ModelGet(sword).sounds.size(), started);
    }
    EXPECT_EQ(ModelGet(sword).ambientSounds.size(), 1u);
    EXPECT_TRUE(ModelGet(Make(5002, hums, kModelIsSilent)).ambientSounds.empty());
}

constexpr char kBridge[] = R"(
    use red
    box 300 0 0 1 1 1
    flags 0x40
    info 2
    walk 1 -50 -50 5 50 -50 5 50 50 15 -50 50 15
    solid 2 200 0 0 20 20 20
    outline 0 -50 0 10 link 1 1 50 0 10 50 9 10
    obstacle 0 0 0 20 20 20 1
    obstacle 0 0 0 20 20 20 5
)";

TEST_F(ModelWorld, CanBeWalkedOnAndHit) {
    HModel bridge = Make(5000, kBridge);
    ModelSetPosition(bridge, {1000, 0, -100}, {0, -1, 0});
    EXPECT_NEAR(ModelQueryAltitude(bridge, {1000, -25, 0}, 1, 0).value(), -112.5f, 0.01f);
    EXPECT_FALSE(ModelQueryAltitude(bridge, {1100, 0, 0}, 1, 0));
    EXPECT_FALSE(ModelQueryAltitude(bridge, {1000, 0, 0}, 3, 0));
    float distance = 80;
    EXPECT_EQ(ModelIntersectRay(bridge, {700, 0, -112}, {1, 0, 0}, 0, distance), 0u);
    distance = 500;
    EXPECT_EQ(ModelIntersectRay(bridge, {700, 0, -118}, {1, 0, 0}, 0, distance), 2u);
    EXPECT_NEAR(distance, 90, 0.01f);

    GrKeptTriangles shadow;
    EXPECT_TRUE(ModelBuildCollisionGeoset(bridge, {1000, 0, 0}, 1, 10, shadow) && shadow.geoset);
    EXPECT_FALSE(ModelBuildCollisionGeoset(bridge, {1001, 0, 0}, 1, 10, shadow));
    EXPECT_TRUE(ModelBuildCollisionGeoset(bridge, {1000, 0, 0}, 9, 10, shadow) && !shadow.geoset);
}

TEST_F(ModelWorld, AShadowThatMovesOverADeckHasNoHoles) {
    std::string planks = "use red\nbox 0 0 0 1 1 1\n";
    for (int x = 0; x < 300; x += 10) {
        const std::string west = std::to_string(x), east = std::to_string(x + 10);
        planks += "walk 1 " + west + " 0 0 " + east + " 0 0 " + east + " 100 0 " + west + " 100 0\n";
    }
    HModel deck = Make(5000, planks);
    auto cornersOf = [](const GrKeptTriangles& slot) {
        Array<Vec3> corners;
        GrGeosetCollectTriangles(slot.geoset, {150, 50, -100}, {0, 0, 1}, 500, corners);
        return std::vector(corners.begin(), corners.end());
    };
    GrKeptTriangles kept;
    for (float x = 270; x > 30; --x) {
        GrKeptTriangles fresh;
        ModelBuildCollisionGeoset(deck, {x, 50, 0}, 1, 20, kept);
        ModelBuildCollisionGeoset(deck, {x, 50, 0}, 1, 20, fresh);
        ASSERT_EQ(cornersOf(kept), cornersOf(fresh)) << x;
    }
}

TEST_F(ModelWorld, TellWhatStandsInTheWayWithoutBeingLoaded) {
    HFile file = Keep(ModelOpenCollision(Put(5000, kBridge)));
    const ModelExtras extras = ModelFileReadExtras(file);
    EXPECT_EQ(std::tuple(extras.fileFlags, extras.infoFlags, extras.outline.size(), extras.bounds.size()),
              std::tuple(0x40u, 2u, 3u, 3u));
    EXPECT_EQ(std::tuple(extras.outline[0].linkedPlane, extras.outline[2].flags), std::tuple(1, kModelOutlineEnds));
    const std::vector<ModelSightHull> obstacles = ModelFileReadObstacles(file);
    ASSERT_EQ(obstacles.size(), 1u);
    EXPECT_EQ(std::tuple(obstacles[0].flags, obstacles[0].planes.size()), std::tuple(13u, 6u));
    EXPECT_FALSE(ModelOpenCollision(FileIdToName(5001)));
    EXPECT_THAT(files.log.back(), testing::HasSubstr("collision data for model file '0x001389' could not be opened"));
}

TEST_F(ModelWorld, ShowDevelopersWhatCannotBeSeen) {
    HModel model = Make(5000, kBridge + std::string("\nbounds 30 40 0\nlight root FFFFFF 0 1\nambient 700 30 0 0 0"));
    ModelSetPosition(model, {0, 0, 0}, kModelForward);
    auto strongest = [](GrArgb color) {
        return std::max({16, 8, 0}, [&](int a, int b) { return uint8_t(color >> a) < uint8_t(color >> b); });
    };
    const std::pair<ModelDebugKind, int> cases[] = {{ModelDebugKind::kObstacles, 8},
                                                    {ModelDebugKind::kCollision, 0},
                                                    {ModelDebugKind::kSounds, 8},
                                                    {ModelDebugKind::kBounds, 0}};
    for (const auto& [kind, shift] : cases) {
        EXPECT_TRUE(ModelSetDebugModel(model, kind));
        const GrArgb seen = Look(model);
        EXPECT_TRUE(seen != kNothing && strongest(seen) == shift) << int(kind) << " " << std::hex << seen;
    }
    for (uint32_t kind = 0; kind <= 11; ++kind) {
        EXPECT_EQ(ModelSetDebugModel(model, ModelDebugKind(kind)), kind >= 1 && kind <= 10);
        Look(model);
        EXPECT_EQ(Count(model), kind >= 1 && kind <= 10 ? 2u : 1u) << kind;
    }

    HModel box = Make(5001, "use red\nbox 0 0 0 20 20 20");
    ModelSetMaterialMode(box, ModelMaterialMode::kPartCount);
    EXPECT_EQ(Look(box), 0xCCFFCCu);
    ModelSetMaterialMode(box, ModelMaterialMode::kMipLevels);
    EXPECT_EQ(Look(box), 0xFFFFFFu) << "its texture isn't compressed";
    ModelSetMaterialMode(box, ModelMaterialMode::kUsual);
    EXPECT_EQ(Look(box), kSeesRed);
}

TEST_F(ModelWorld, GiveThePiecesOfClusters) {
    auto put = [&](uint32_t id, const char* material) {
        return std::u16string(files.Put(id, ModelCompile(material + std::string("\nuse a\nface 0 0 0 9 0 0 0 0 9"))));
    };
    const std::u16string names[] = {put(5000, "material a 1000001 two-sided clear unlit"),
                                    put(5001, "material a 1000001"),
                                    put(5002, "flags 0x1000\nmaterial a 1000002 two-sided clear unlit"),
                                    put(5003, "material a 1000001 clear unlit"), std::u16string(FileIdToName(5999))};
    const ModelClusterPieces clusters = ModelBuildClusters(names);
    std::vector<std::tuple<bool, uint32_t, uint32_t>> found;
    for (const ModelClusterPiece& piece : clusters.pieces)
        found.emplace_back(piece.geoset && Keep(piece.geoset), piece.texture, piece.flags);
    EXPECT_EQ(found, decltype(found)({{true, 0, 2}, {false, 0, 0}, {true, 1, 3}, {true, 0, 2}, {false, 0, 0}}));
    EXPECT_EQ(clusters.textures.size(), 2u);
    for (HGrTexture texture : clusters.textures) Keep(texture);
}

TEST_F(ModelWorld, StayPreloadedUntilOthersAreWantedMore) {
    const ModelRecords box = ModelParse(kColors + "use red\nbox 0 0 0 1 1 1");
    for (uint32_t id = 5000; id <= 5032; ++id)
        for (PutModel(id, box); !ModelPreloadFile(FileIdToName(id));) std::this_thread::yield();
    EXPECT_TRUE(ModelPreloadFile(FileIdToName(5000)));
    ModelAdvanceTime(0);
    ModelFileFlush();
    for (uint32_t id = 5000; id <= 5032; ++id)
        EXPECT_EQ(ModelFileIsCached(kModelGeometry, FileIdToName(id)), id != 5001) << id;
}

TEST_F(ModelWorld, HoldPicturesForTheInterface) {
    const std::vector<uint8_t> picture = FileLoad(FileIdToName(1000002));
    ModelRecords vest = ModelParse("material a 1000001 unlit slot 0\nuse a\nbox 0 0 0 20 20 20");
    vest.image.assign(picture.begin(), picture.end());
    vest.mask = "no picture";
    const ModelUiPictures pictures = ModelUiImpostorLoad(files.Put(5000, ModelWriteCompactFile(vest)), 112, 2);
    EXPECT_EQ(Look(Keep(ModelCreate(FileIdToName(5000), {}, 0, std::array{Keep(pictures.image)}))), kSeesBlue);
    EXPECT_EQ(Look(Keep(ModelCreate(FileIdToName(5000), {}, 0, std::array{Keep(pictures.mask)}))), 0xFFFFFFu);
    EXPECT_FALSE(ModelUiImpostorLoad(Put(5001, ""), 0).image);
}

class ModelImpostors : public ModelWorld {
protected:
    ModelImpostors() {
        files.Put(kGrFileImpostor,
                  MaterialCompile(ContentRead(SampleFolder() / "content/materials/1200016-impostor.mat"), {}));
        HGrMaterial loaded = Keep(GrMaterialCreateFromFile(FileIdToName(kGrFileImpostor),
                                                           std::array{Keep(GrTextureCreateSolid(0))}, std::array{0u}));
        EXPECT_TRUE(GrMaterialIsValid(loaded));
        Look(Make(4999, ""));  // after this, the capabilities of the device are known
        ModelImpostorsInitialize();
    }
    ~ModelImpostors() override { ModelImpostorsShutdown(); }

    // Makes a tower that shows the colour `front` to the camera, and is blue at the back.
    HModel MakeTower(uint32_t id, const char* front = "red") {
        HModel tower = Make(
            id, std::string("impostor\nbounds 50 100 0\nmaterial late 999 unlit\nuse blue\nbox 0 2 0 60 4 100\nuse ") +
                    front + "\nbox 0 -2 0 60 4 100");
        ModelSetImpostorDistance(tower, 50);
        return tower;
    }
    static bool HasPicture(HModel model) { return ModelGet(model).impostor->shown; }
};

TEST_F(ModelImpostors, ReplaceFarModelsAndFadeIntoThem) {
    HModel tower = MakeTower(5000);
    GrDeviceClear(device, kGrClearColor, 0);  // a scene is open
    EXPECT_EQ(Look(tower), kSeesRed);
    EXPECT_FALSE(ModelHasPose(tower));
    ModelSetPosition(tower, {}, {0, -1, 0});
    EXPECT_EQ(Look(tower), kSeesBlue);

    ModelSetImpostorDistance(tower, 0);
    // Three layers, each half transparent: the blue impostor, the model's red back, and its blue front.
    constexpr int kTogether = ((((kNothing & 0xFF) + 0xFF) / 2 + 0) / 2 + 0xFF) / 2;
    EXPECT_NEAR(Look(tower, 0.75f) & 0xFF, kTogether, 3);
    EXPECT_EQ(Count(tower), 2u);
    EXPECT_NEAR(ModelGet(tower).alpha, 128, 1);
    EXPECT_EQ(Look(tower, 0.75f), kSeesBlue);
    EXPECT_EQ(std::pair(Count(tower), ModelGet(tower).alpha), std::pair(size_t(1), uint8_t(255)));

    HModel other = MakeTower(5001);
    ModelSuppressImpostors(true);
    Look(other);
    ModelSuppressImpostors(false);
    EXPECT_TRUE(ModelHasPose(other) && !HasPicture(other));
}

TEST_F(ModelImpostors, AreOnlyUsedIfACameraCanSeeTheWholeModel) {
    const char* const cases[] = {"impostor 1e-38\n", "impostor 1e30\n", "impostor\nbounds 1e12 1e12 0\n",
                                 "impostor\nbounds 1e-40 100 0\n"};
    uint32_t id = 5000;
    for (const std::string impostor : cases) {
        ++id;
        HModel tower = Make(id, impostor + "use blue\nbox 0 2 0 60 4 100\nuse red\nbox 0 -2 0 60 4 100");
        ModelSetImpostorDistance(tower, 50);
        EXPECT_EQ(Look(tower), kSeesRed) << impostor;
        EXPECT_FALSE(ModelGet(tower).impostor) << impostor;
    }
}

TEST_F(ModelImpostors, AreDrawnAgainWhenTheDeviceHasLostThem) {
    HModel tower = MakeTower(5000);
    Look(tower);
    const uint32_t before = GrDeviceGetFrameCount(device);
    for (uint32_t width : {kScreen.width / 2, kScreen.width}) {
        GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, width);
        GrDeviceApplySettings(device);
    }
    ASSERT_NE(GrDeviceGetFrameCount(device), before);
    EXPECT_EQ(Look(tower), kSeesRed);
}

TEST_F(ModelImpostors, WaitForTheirTextures) {
    MdlSuspendReadiness(false);
    HModel tower = MakeTower(5000, "late");
    EXPECT_EQ(Look(tower, 1), kNothing);
    PutTexture(999, 0xFF00FF00);
    for (int i = 0; i < 100 && !HasPicture(tower); ++i) Look(tower);
    EXPECT_EQ(Look(tower), 0x00FF00u);
    MdlSuspendReadiness(true);
}

TEST_F(ModelImpostors, ThatAreOutOfSightMakeRoom) {
    constexpr uint32_t kRoom = 14 * 16;
    std::vector<HModel> towers;
    for (uint32_t i = 0; i < kRoom / 8 + 1; ++i) towers.push_back(MakeTower(5000 + i));
    HModel last = towers.back();
    for (HModel tower : std::span(towers).first(kRoom / 8))
        for (float angle = 0.39f; angle < 6.28f; angle += 0.785f) {
            ModelViewChanged({900 * std::cos(angle), 900 * std::sin(angle), 0}, kModelForward);
            Count(tower);
        }
    EXPECT_EQ(Look(last, 0.1f), kSeesRed);
    EXPECT_TRUE(ModelHasPose(last) && !HasPicture(last));
    for (int frame = 0; frame < 5; ++frame) Look(last, 0.5f);
    EXPECT_TRUE(HasPicture(last));
    EXPECT_EQ(Count(last), 1u);
    EXPECT_EQ(Look(last), kSeesRed);
}

}  // namespace
