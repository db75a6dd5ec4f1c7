#include "Const/ConstGuild.h"
#include "Engine/Model/ModelArrival.h"
#include "test/View/Composite/CpsFixture.h"

namespace {

using Composite = CpsFixture;
using Pieces = std::set<uint32_t>;
using Lines = std::vector<std::string>;

TEST_F(Composite, ArmourTakesThePlaceOfTheBodyUnlessItKeepsIt) {
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kChest, kLimb}));
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasSkin), "22");

    TellItem(1, kIdPlate, kItemTypeChest, kItemIsComposite);
    CpsSetEquipment(man.composite, kEquipChest, 1);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kPlate, kLimb}));
    EXPECT_EQ(CpsGetItemClassFlags(man.composite, kEquipChest), uint32_t(kPlate));
    CpsSetEquipment(man.composite, kEquipChest, 0);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kChest, kLimb}));

    CpsSetItem(man.composite, kIdSash, 0, 1);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kChest, kPlate, kLimb}));
    CpsPlayerShowComponents(man.composite, 0, 1 << kCpsFace, 0, 1 << kCpsChest);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kChest, kLimb}));
    EXPECT_EQ(files.log, Lines{});
}

TEST_F(Composite, ThePlayersBodyIsSeenInItsFirstPictureWhileOthersWaitForTheirTextures) {
    FileArchiveRemoveId(nullptr, kChest + kMark);
    for (uint32_t flags : {0u, uint32_t(kCpsShowsAtOnce)}) {
        const auto man = CpsPlayerCreate(flags, kCpsFullSize, kMan);
        CpsUpdate();
        std::vector<HGrModel> drawn;
        ModelUpdate(man.model, &drawn, 0);
        EXPECT_EQ(drawn.empty(), flags == 0);
    }
}

TEST_F(Composite, OneOfACrowdAppearsGraduallyAndDelaysNobody) {
    const auto newcomer = CpsPlayerCreate(kCpsComesGradually, kCpsFullSize, kMan);
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    CpsSetItem(newcomer.composite, kIdPlate, 0, 1);
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasSkin), "22");
    int calls = 1;
    for (; calls < 20 && !CpsCanBeDrawn(newcomer.composite); ++calls) CpsUpdate();
    EXPECT_GT(calls, 4);
    EXPECT_LT(calls, 15);
    EXPECT_EQ(PiecesOf(newcomer.model), (Pieces{kFace, kPlate, kLimb}));
    EXPECT_EQ(ChestOf(newcomer.model, kCpsAtlasSkin) + ChestOf(newcomer.model, kCpsAtlasClothes), "22rr");
}

TEST_F(Composite, OneOfACrowdLoadsTheFilesOfANewShapeOneByOne) {
    const auto newcomer = CpsPlayerCreate(kCpsComesGradually, kCpsFullSize, kMan);
    auto loaded = [] {
        return std::ranges::count_if(Pieces{kFace, kChest, kLimb}, [](uint32_t file) {
            return ModelFileIsCached(kModelGeometry, FileIdToName(file));
        });
    };
    std::string seen;
    for (int calls = 0; calls < 20 && !CpsCanBeDrawn(newcomer.composite); ++calls) {
        const std::string now = std::to_string(loaded());
        if (!seen.ends_with(now)) seen += now;
        CpsUpdate();
    }
    EXPECT_EQ(seen, "0123");
    EXPECT_EQ(PiecesOf(newcomer.model), (Pieces{kFace, kChest, kLimb}));
}

TEST_F(Composite, OneOfACrowdChangesShapeAndColoursInOnePictureBeforeTheNextOneDoes) {
    std::vector<CpsCreated<HCompositePlayer>> visitors(3);
    for (auto& visitor : visitors) visitor = CpsPlayerCreate(kCpsChangesGradually, kCpsFullSize, kMan);
    CpsUpdate();
    for (auto& visitor : visitors) CpsSetItem(visitor.composite, kIdPlate, 0, 1);
    std::string seen;
    for (int calls = 0; calls < 20; ++calls, CpsUpdate()) {
        std::string dressed;
        for (auto& visitor : visitors) {
            EXPECT_TRUE(CpsCanBeDrawn(visitor.composite));
            const bool isNew = PiecesNow(visitor.model) == Pieces{kFace, kPlate, kLimb};
            EXPECT_EQ(ChestNow(visitor.model, kCpsAtlasClothes), isNew ? "rr" : "kk");
            dressed += isNew ? 'n' : 'o';
        }
        if (!seen.ends_with(dressed)) seen += ' ' + dressed;
    }
    EXPECT_EQ(seen, " ooo noo nno nnn");

    for (auto& visitor : visitors) CpsSetItem(visitor.composite, kIdShirt, 0, 1);
    CpsUpdate(true);
    for (auto& visitor : visitors) EXPECT_NE(PiecesNow(visitor.model), (Pieces{kFace, kPlate, kLimb}));
}

TEST_F(Composite, OneOfACrowdChangesItsSkinFromHeadToFootAtOnce) {
    const auto visitor = CpsPlayerCreate(kCpsChangesGradually, kCpsFullSize, kMan);
    CpsUpdate();
    CpsUpdateAppearance(visitor.composite, kMan | CharDataPackField(kAppearanceSkinColor, 1));
    const Owned skin(ModelGetTexture(visitor.model, kCpsAtlasSkin).own);
    std::string seen;
    for (int calls = 0; calls < 10; ++calls, CpsUpdate()) {
        const std::string faceAndChest = {Seen(skin, 8, 8), Seen(skin, 18, 40)};
        if (!seen.ends_with(faceAndChest)) seen += ' ' + faceAndChest;
    }
    EXPECT_EQ(seen, " 22 11");
}

TEST_F(Composite, ADyeColoursWhereTheMaskIsAndCanBeRemoved) {
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    TellItem(1, kIdPlate, kItemTypeChest, kItemIsComposite);
    CpsSetEquipment(man.composite, kEquipChest, 1, kBlueDye);
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "br");
    CpsSetEquipment(man.composite, kEquipChest, 1);
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "rr");

    TellItem(1, kIdPlate, kItemTypeChest, kItemIsComposite, kBlueDye);
    CpsItemChanged(1);
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "br");
    CpsOutfit info;
    EXPECT_FALSE(CpsGetEquipmentInfo(nullptr, info));
    CpsSetDefault(man.composite);
    ASSERT_TRUE(CpsGetEquipmentInfo(nullptr, info));
    EXPECT_EQ(std::tuple(info.appearance, info.count, info.ids[0], info.dyes[0], info.tints[0]),
              std::tuple(kMan, 1u, uint32_t(kIdPlate), kBlueDye, 43u));

    CpsSetItem(nullptr, kIdSash, kBlueDye, 1);  // the sash has no mask, so it can't be dyed
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "rr");
}

TEST_F(Composite, ADyeIsThereEvenIfAnotherBodyIsSeenFirst) {
    const auto guard = CpsPlayerCreate(0, kCpsFullSize, kMan), clerk = CpsPlayerCreate(0, kCpsFullSize, kMan);
    const Owned busy(GrTextureCreate(TestImage(kImgArgb8888, {4, 4}, 1), kGrTextureIsWritable));
    GrTextureSetBudget(true);
    for (int i = 0; i < 100; ++i) GrTextureAdjustColor(busy, {});  // uses up this frame's time
    CpsSetItem(guard.composite, kIdShirt, 0, 1);
    CpsUpdate();
    CpsSetItem(guard.composite, kIdPlate, kBlueDye, 1);
    CpsSetItem(clerk.composite, kIdShirt, 0, 1);
    EXPECT_EQ(ChestOf(clerk.model, kCpsAtlasClothes), "22");
    EXPECT_EQ(ChestOf(guard.model, kCpsAtlasClothes), "br");
}

TEST_F(Composite, LargeBodiesUseTheTexturesOfSmallOnesUntilTheirOwnArrive) {
    FileArchiveRemoveId(nullptr, kCloth);
    const auto small = CpsPlayerCreate(0, kCpsHalfSize, kMan), large = CpsPlayerCreate(0, kCpsFullSize, kMan);
    for (const auto* man : {&small, &large}) CpsSetItem(man->composite, kIdSash, 0, 1);
    EXPECT_EQ(ChestOf(small.model, kCpsAtlasClothes, 2), "gg");
    EXPECT_EQ(ChestOf(large.model, kCpsAtlasClothes), "gg");
    PutTexture(kCloth, kRed);
    EXPECT_EQ(ChestOf(small.model, kCpsAtlasClothes, 2), "gg");
    EXPECT_EQ(ChestOf(large.model, kCpsAtlasClothes), "rr");
}

TEST_F(Composite, ABodyIsMadeAgainWhenItsSkeletonHasArrivedBeforeTheRest) {
    const std::vector<uint8_t> skeleton = FileLoad(FileIdToName(kSkeleton));
    for (uint32_t file : {kSkeleton, kFace, kChest, kLimb}) FileArchiveRemoveId(nullptr, file);
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    CpsUpdate();
    files.Put(kSkeleton, skeleton);
    for (uint32_t file : {kFace, kChest, kLimb}) PutPiece(file);
    CpsUpdate();
    EXPECT_TRUE(ModelMissingFilesArrived(man.model));
    EXPECT_TRUE(PiecesOf(CpsPlayerCreate(0, kCpsFullSize, kMan).model).contains(kChest));
}

TEST_F(Composite, WhatArrivesLateDelaysNothingElseAndShowsWhenItIsThere) {
    for (uint32_t file : {kCloth + 0, kCloth + 1, kPlate + 0, kWeapon + 0}) FileArchiveRemoveId(nullptr, file);
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    TellItem(1, kWeapon, 27);
    CpsSetEquipment(man.composite, kEquipMainHand, 1);
    CpsSetItem(man.composite, kIdPlate, kBlueDye, 1);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kChest, kLimb}));
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasSkin) + ChestOf(man.model, kCpsAtlasClothes), "22kk");
    EXPECT_FALSE(Owned(CpsGetSlotModel(man.composite, kEquipMainHand)));

    PutTexture(kCloth, kRed);
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "br");
    PutPiece(kPlate);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kPlate, kLimb}));
    PutPiece(kWeapon);
    CpsUpdate();
    EXPECT_EQ(CpsGetItemClassFlags(man.composite, kEquipMainHand), uint32_t(kWeapon));
    EXPECT_EQ(files.log, Lines{"Composite texture file 202 missing."});
}

TEST_F(Composite, ABodyWithoutASkeletonStaysAPillarWhateverOthersWear) {
    const std::vector<uint8_t> skeleton = FileLoad(FileIdToName(kSkeleton));
    FileArchiveRemoveId(nullptr, kSkeleton);
    const auto early = CpsPlayerCreate(0, kCpsFullSize, kMan);
    CpsUpdate();
    files.Put(kSkeleton, skeleton);
    const auto late = CpsPlayerCreate(0, kCpsFullSize, kMan);
    for (const auto* man : {&late, &early}) {
        CpsSetItem(man->composite, kIdPlate, 0, 1);
        CpsUpdate();
        ModelUpdate(man->model, nullptr, 0.1f);
    }
    EXPECT_TRUE(ModelIsBuilt(late.model));
    EXPECT_FALSE(ModelIsBuilt(early.model));
}

TEST_F(Composite, ArmourOnTheGroundGetsItsColoursWhenTheyCome) {
    FileArchiveRemoveId(nullptr, kCloth + 1);
    TellItem(1, kIdPlate, kItemTypeChest, kItemIsComposite, kBlueDye);
    const Owned plate(CpsCreateItemModel(1, {}));
    const auto wearer = CpsPlayerCreate(0, kCpsHalfSize, kMan);
    CpsSetItem(wearer.composite, kIdPlate, 0, 1);
    CpsUpdate();
    EXPECT_TRUE(GrTextureFromHandle(Owned(ModelGetTexture(wearer.model, kCpsAtlasClothes).own))->Data().IsLoaded())
        << "this texture waits for no file";
    EXPECT_EQ(ChestNow(plate, kCpsAtlasClothes, 2), "kk");

    PutTexture(kCloth + 1, kRed, UINT32_MAX, 8);
    PutTexture(kClothMask + 1, 0, 4, 8);
    for (int frame = 0; frame < 30; ++frame) GrTextureProcessPending();
    EXPECT_EQ(ChestNow(plate, kCpsAtlasClothes, 2), "br");
    EXPECT_EQ(ChestOf(wearer.model, kCpsAtlasClothes, 2), "rr");
}

TEST_F(Composite, ArmourThatCannotBeWornIsRefusedWithALine) {
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    for (CompositeId id : {60000u, uint32_t(kIdForOthers), uint32_t(kIdUnfinished), uint32_t(kIdNowhere)}) {
        files.log.clear();
        TellItem(100 + id, id, kItemTypeChest, kItemIsComposite);
        CpsSetEquipment(man.composite, kEquipChest, 100 + id);
        EXPECT_FALSE(files.log.empty()) << id;
        EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kChest, kLimb})) << id;
        EXPECT_EQ(CpsGetItemClassFlags(man.composite, kEquipChest), 0u) << id;
        CpsSetEquipment(man.composite, kEquipChest, 0);
        EXPECT_TRUE(Owned(CpsCreateItemModel(100 + id, {}))) << id;
    }
}

TEST_F(Composite, ACostumeCoversTheArmourInItsOwnColourAtTheFirstTry) {
    constexpr uint32_t kKey = 77;
    // The table's cells are for the feet of each profession, then for legs, hands and chests. The first cell identifies
    // the costume.
    std::string variants;
    for (uint32_t cell = 0; cell < 4 * kConstProfessions; ++cell)
        variants += std::to_string(cell == 0 ? kKey : cell == 3 * kConstProfessions ? uint32_t(kIdRobe) : 0) + ' ';
    LoadTable(ConstFile::kCostumes, "row\tcomposites\n1\t" + variants + '\n');
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    TellItem(1, kIdPlate, kItemTypeChest, kItemIsComposite);
    TellItem(2, kKey, 44, 0, kBlueDye);
    TellItem(3, 3548, 45);  // this headgear is a mask
    CpsSetEquipment(man.composite, kEquipChest, 1);

    CpsSetEquipment(man.composite, kEquipCostume, 2);
    CpsSetEquipment(man.composite, kEquipCostumeHead, 3);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kRobe, kLimb}));
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "br");
    for (uint32_t slot : {kEquipCostume, kEquipCostumeHead}) CpsSetEquipment(man.composite, slot, 0);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kPlate, kLimb}));
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasClothes), "rr");
}

TEST_F(Composite, LooksChangeInPlaceButTheSexDoesNot) {
    const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
    EXPECT_NEAR(man.scale, 1.05533f, 1e-5f);
    float scale = 0;
    const AppearanceWord other = kMan | CharDataPackField(kAppearanceFace, 1) |
                                 CharDataPackField(kAppearanceSkinColor, 1) |
                                 CharDataPackField(kAppearanceBodyScale, 8);  // the smallest body
    EXPECT_FALSE(CpsUpdateAppearance(man.composite, other | 1, &scale));
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kFace, kChest, kLimb}));
    EXPECT_TRUE(CpsUpdateAppearance(man.composite, other, &scale));
    EXPECT_FLOAT_EQ(scale, 0.97f);
    EXPECT_EQ(ModelGetScale(man.model), scale);
    EXPECT_EQ(PiecesOf(man.model), (Pieces{kOtherFace, kChest, kLimb}));
    EXPECT_EQ(ChestOf(man.model, kCpsAtlasSkin), "11");
}

TEST_F(Composite, AMissingLookIsReplacedByAnotherOrByAPillar) {
    const AppearanceWord stranger =
        CharDataPackField(kAppearanceCampaign, 1) | CharDataPackField(kAppearanceProfession, 9) | 1;
    EXPECT_TRUE(PiecesOf(CpsPlayerCreate(0, kCpsFullSize, stranger).model).contains(kChest));
    EXPECT_EQ(files.log, (Lines{"Composite: Missing skeleton [race 1, sex 1, profession 9]",
                                "Composite: Substituting [race 0, sex 0, profession 1]"}));
    const auto wild = CpsPlayerCreate(0, kCpsFullSize, 0xFFFFFFFF);
    EXPECT_TRUE(PiecesOf(wild.model).contains(kChest));

    CpsDataRelease();
    const auto nobody = CpsPlayerCreate(kCpsChangesGradually, kCpsFullSize, kMan);
    EXPECT_TRUE(CpsUpdateAppearance(nobody.composite, kMan | CharDataPackField(kAppearanceFace, 3)));
    for (int undressed = 0; undressed < 2; ++undressed) {
        CpsClearItems(nobody.composite);
        CpsUpdate();
    }
    EXPECT_FALSE(ModelIsBuilt(nobody.model));
}

TEST_F(Composite, WhatIsHeldFitsItsHolderAndKeepsItsHand) {
    TellItem(1, kWeapon, kItemTypeBow);
    TellItem(2, kWeapon, 12);  // for the same hand
    for (auto [holder, held] : {std::pair{150.0f / 72, 1.2f}, {60.0f / 72, 1.0f}, {40.0f / 72, 0.8f}}) {
        const auto man = CpsPlayerCreate(0, kCpsFullSize, kMan);
        ModelSetScale(man.model, holder);
        CpsSetEquipment(man.composite, kEquipOffHand, 2);
        CpsSetEquipment(man.composite, kEquipMainHand, 1);
        CpsSetEquipment(man.composite, kEquipOffHand, 0);
        CpsUpdate();
        const Owned bow(CpsGetSlotModel(man.composite, kEquipMainHand));
        ASSERT_TRUE(bow);
        EXPECT_EQ(ModelGetScale(bow), held);
    }
}

TEST_F(Composite, MonstersOfAClassShareTheSkinOfTheFirst) {
    constexpr OwnerCode kClass = kOwnerNpc + 7;
    // The monsters have half the usual size, and their hue is turned by two thirds.
    world.Say(GameMessages::kNpcDescribed, {7, kChest, kCloth, 0x32000043, 0, 0, 1, 5, u"\x0200"});
    for (AgentId agent : {7, 8})
        world.Tell(Spawn{agent, {0, 0}, kClass, AgKind::kCharacter, InMap::kFoes, 0x5}.ToMessage());
    const auto first = CpsMonsterCreate(7, kClass), second = CpsMonsterCreate(8, kClass);
    EXPECT_EQ(first.scale, 0.5f);
    EXPECT_EQ(ModelGetScale(first.model), 0.5f);
    for (const auto* monster : {&first, &second})
        EXPECT_EQ(Seen(Owned(ModelGetTexture(monster->model, kCpsAtlasSkin).own), 0, 0), 'b');
}

TEST_F(Composite, ACapeHasItsPatternOverItsBackground) {
    constexpr uint32_t kPattern = 300, kBlue = 0x10;
    LoadTable(ConstFile::kHues, "hue\tangle\n1\t4.2\n");
    LoadTable(ConstFile::kCapePatterns, "pattern\tfile\n1\t300\n");
    PutTexture(ConstGuildGetCapeShape(0).background, kRed, UINT32_MAX, 256);
    PutTexture(kPattern, 0, 128, 256);
    for (CpsSizeClass size : {kCpsFullSize, kCpsHalfSize}) {
        const Owned cape(CpsCreateEmblemTexture(size));
        const GuildCape design = {.patternColor = kBlue, .pattern = 1, .trim = 14};  // there is no such trim
        CpsApplyTexture(cape, size, 0, &design);
        EXPECT_EQ((std::string{Seen(cape, 120 >> size, 9), Seen(cape, 136 >> size, 9)}), "br");
    }
    EXPECT_EQ(files.log, Lines{});
}

TEST_F(Composite, AnItemWithoutAPictureGetsTheSpareOneInItsDye) {
    PutTexture(54560, kRed, UINT32_MAX, 64);
    PutTexture(54561, 0, 32, 64);
    auto halves = [](Owned<HGrTexture> picture) { return std::string{Seen(picture, 8, 8), Seen(picture, 56, 8)}; };
    EXPECT_EQ(halves(Owned(CpsLoadUiTextureDyed(kIdPlate, kItemIsComposite, kBlueDye, 0))), "br");
    EXPECT_EQ(halves(Owned(CpsLoadUiTexture(kWeapon))), "rr");
    EXPECT_EQ(Seen(Owned(CpsLoadUiTextureEx(60000, kItemIsComposite)), 0, 0), '4');
}

}  // namespace
