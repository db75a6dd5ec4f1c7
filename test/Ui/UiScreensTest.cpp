// The screens before the game, with the forms of the sample.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Ui/Characters/UiCardSelect.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Characters/UiPregameScene.h"
#include "Ui/Creation/CharCreate.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiAccount.h"
#include "Ui/Login/UiLogin.h"
#include "Ui/UiScreens.h"
#include "test/Ui/Controls/GameKit.h"
#include "test/Ui/Game/InGame.h"

namespace {

class UiScreens : public InGame {
protected:
    UiScreens() {
        Arrive(kTown);
        Say(kEvent, {64, kOwn, 0});
    }

    // Counts the children that no form has placed, and which are therefore in the lower left corner.
    static int CountUnplaced(HFrame screen) {
        int count = 0;
        for (const HFrame child : UiGetChildren(screen)) {
            const auto [position, size, parentSize, flags] = FrameGetPlacement(child);
            count += FrameIsVisible(child) && position == Vec2{} && size != parentSize;
        }
        return count;
    }
};

TEST_F(UiScreens, HaveAPlaceForEveryPart) {
    for (FrameProc proc : {ActCreateProc, ActChangeProc}) {
        const HFrame screen = FrameCreate(kFrRoot, kFrFillsParent, 5, proc);
        Live(100);
        EXPECT_EQ(CountUnplaced(screen), 0);
        FrameDestroy(screen);
    }
    constexpr int32_t kNext = 12;
    const HFrame pregame = FrameCreate(kFrRoot, kFrFillsParent, 5, FrameDefaultProc);
    const CharCreateParam param = {false, pregame};
    const HFrame creation = FrameCreate(kFrRoot, kFrFillsParent, 3, CharCreateProc, UserWord(&param));
    for (uint32_t page = 0; page < kCrPages; ++page) {
        Live(100);
        EXPECT_EQ(CountUnplaced(creation), 0) << page;
        if (FrameIsVisible(FrameGetChild(creation, kNext))) CtlBtnActivate(FrameGetChild(creation, kNext));
    }
    FrameDestroy(creation);
    FrameDestroy(pregame);
}

TEST_F(UiScreens, DialogsHaveRoomForAllTheirParts) {
    const char16_t* const names[] = {u"first@example.com", u"second@example.com"};
    const std::span<const char16_t* const> accounts = names;
    constexpr uint32_t kCells[] = {0, 80, 81};
    const struct {
        FrameProc proc;
        UserWord param;
    } dialogs[] = {{UiChooseAccountProc, UserWord(&accounts)},
                   {UiConfirmOnOtherDeviceProc, 0},
                   {UiAskShortSkillTextsProc, 0},
                   {UiMatrixCardProc, UserWord(kCells)},
                   {UiUnconfirmedEmailProc, UserWord(names[0])},
                   {UiChDeleteProc, UserWord(u"Ada Lovelock")},
                   {UiChRenameProc, UserWord(u"Ada Lovelock")},
                   {UiChPaidRenameProc, UserWord(u"Ada Lovelock")}};
    for (const auto& [proc, param] : dialogs) {
        const HFrame dialog = FrameCreate(kFrRoot, 0, 5, proc, param);
        if (proc != UiAskShortSkillTextsProc) FrameHandlerPush(dialog, UiCtlDlgProc, 0);
        Live(100);
        std::vector<FrRect> parts;
        for (const HFrame child : UiGetChildren(dialog)) {
            const auto [position, size, room, flags] = FrameGetPlacement(child);
            const FrRect part = {position.x, position.y, position.x + size.x, position.y + size.y};
            EXPECT_TRUE(part.x0 >= 0 && part.y0 >= 0 && part.x1 <= room.x && part.y1 <= room.y) << parts.size();
            for (const FrRect& other : parts)
                EXPECT_FALSE(part.x0 < other.x1 && other.x0 < part.x1 && part.y0 < other.y1 && other.y0 < part.y1);
            parts.push_back(part);
        }
        EXPECT_GE(parts.size(), 2u);
        FrameDestroy(dialog);
    }
}

TEST_F(UiScreens, OnlyACardThatThePlayerChoseGlows) {
    const CardSelectCreate shape = {0.6f, 0.6f, -0.2f, 0, 1, 4};
    const HFrame cards = FrameCreate(kFrRoot, kFrFillsParent, 5, UiCardSelectProc, UserWord(&shape));
    const Owned picture(UiMakeMaterial(Owned(GrTextureCreateSolid(0xFFFFFFFF)), 0));
    for (int card = 0; card < 2; ++card) CardSelectAddCard(cards, {picture});
    auto countDrawn = [&] {
        Live(2000);
        world.Pass(kFrameMs);
        return Recorded<GrCmdBatchDrawGeoset>().size();
    };
    const size_t atFirst = countDrawn();
    CardSelectSetSelection(cards, 1);
    EXPECT_EQ(countDrawn(), atFirst);
    Press(kKeyRight);
    EXPECT_EQ(CardSelectGetSelection(cards), 0);
    EXPECT_GT(countDrawn(), atFirst);
    FrameDestroy(cards);
}

TEST_F(UiScreens, TheHeadsColoursAreHighlightedUntilThePlayerPointsAtOthers) {
    CrContext context(false, 0);
    const HFrame colors = FrameCreate(kFrRoot, kFrTopLevel, 5, CrItemColorProc, UserWord(&context));
    FrameSetRect(colors, {700, 50}, {260, 640});
    auto alphas = [&] {
        std::string list;
        for (int32_t slot = 0; slot < int32_t(kCrDyedSlots); ++slot)
            list += std::to_string(std::lround(FrameGetAlpha(FrameGetChild(colors, slot)) * 10)) + ' ';
        return list;
    };
    Live(100);
    EXPECT_EQ(alphas(), "10 1 1 1 1 ");
    const FramePlace legs = FrameGetPlacement(FrameGetChild(colors, 2));
    PointAt({(700 + legs.position.x + legs.size.x / 2) / 1024, (50 + legs.position.y + legs.size.y / 2) / 768});
    Live(300);
    EXPECT_EQ(alphas(), "1 1 10 1 1 ");
    FrameDestroy(colors);
}

class Lake : public GameKitOn<RecorderTest> {
protected:
    Lake() : GameKitOn({"forms", "scenes/lake"}) {}
    ~Lake() override { PostProcShutdown(); }
};

// Sky and mist both surround the camera, so their distance can't decide which is drawn first. Nor can their age: after
// a game, the mist's model may be the older one.
TEST_F(Lake, TheSkyIsDrawnBeforeTheMist) {
    constexpr uint32_t kMist = 301026;
    const Owned earlier(ModelCreate(FileIdToName(kMist), {}));
    UiPregameScene scene;
    scene.Draw(UiPregameCamera().GetView(), 4.0f / 3, nullptr, 0);
    GrDeviceEndFrame(device);
    uint32_t material = 0;
    std::vector<uint32_t> views;
    ForEach([&](const GrCommand& command) {
        if (command.op == GrCmdBatchMaterial::kOp) material = GrAs<GrCmdBatchMaterial>(command).descFlags;
        if (command.op != GrCmdBatchDrawGeoset::kOp || !(material & kGrDescTranslucent)) return;
        const uint32_t view = GrAs<GrCmdBatchDrawGeoset>(command).draw.view.value;
        if (views.empty() || views.back() != view) views.push_back(view);
    });
    constexpr uint32_t kNear = 1, kSky = 2, kScreen = 3;
    EXPECT_EQ(views, (std::vector{kSky, kNear, kScreen}));
}

}  // namespace
