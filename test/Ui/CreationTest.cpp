// What the client asks the game server for while the player makes a character.
#include "Client/Item/ItCliNotices.h"
#include "Ui/Characters/UiCardSelect.h"
#include "Ui/Creation/CrPages.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Creation : public InGame {
protected:
    static constexpr uint32_t kStepMs = 5;

    Creation() {
        Arrive(kTown);
        Say(kEvent, {64, kOwn, 0});
        context.emplace(false, 0);
        world.Sent();
    }

    // Logs the requests that have gone out: "profession:2" asks for profession 2, and "dye:4" for a dye in slot 4.
    void Note() {
        std::string requests;
        for (const ClientMessage& message : Sent()) {
            if (message.id == kChooseProfession) requests += " profession:" + std::to_string(message.Number(1));
            if (message.id == kPreviewDye) requests += " dye:" + std::to_string(message.Number(0));
        }
        if (!requests.empty()) log += std::to_string(now) + requests + '\n';
    }
    template <class Act>
    void At(uint32_t time, Act act) {
        for (; now < time; Note()) {
            world.Pass(kStepMs);
            now += kStepMs;
            context->SendNextUnsentIfDue();
        }
        act();
        Note();
    }

    std::optional<CrContext> context;
    uint32_t now = 0;
    std::string log;
};

TEST_F(Creation, AsksForOneThingAtATimeOnceThePlayerPauses) {
    auto choose = [&](uint32_t profession) { return [&, profession] { context->RequestProfession(profession); }; };
    auto dye = [&](uint32_t slot) {
        return [&, slot] { context->SetSlotColour(slot, context->GetSlotColour(slot) == 9 ? 2 : 9); };
    };
    At(1000, choose(2));
    At(1010, choose(3));
    At(1025, choose(4));
    At(1040, [&] { Say(kProfessionChange, {kOwn, 2, 0, 0}); });
    EXPECT_EQ(context->GetProfession(), 2u);
    At(1100, [&] { Say(kProfessionChange, {kOwn, 4, 0, 0}); });
    EXPECT_EQ(std::exchange(log, {}),
              "1000 profession:2 dye:4 dye:2 dye:3 dye:6 dye:5 dye:0 dye:1\n"
              "1075 profession:4 dye:4 dye:2 dye:3 dye:6 dye:5 dye:0 dye:1\n");

    const auto answer = [] { FrameBroadcast(kItemReplacedOld, 0u); };
    At(3000, dye(0));
    At(3010, dye(2));
    At(3020, dye(1));
    At(3050, answer);
    At(3600, answer);
    At(4500, answer);
    EXPECT_EQ(log, "3000 dye:4\n3520 dye:2\n4020 dye:3\n");
}

TEST_F(Creation, WaitsForItsAnswersBeforeTheCharacterIsMade) {
    EXPECT_FALSE(context->CanCreate());
    context->SetNameAccepted(true);
    EXPECT_TRUE(context->CanCreate());
    context->SetChapter(2);
    EXPECT_FALSE(context->CanCreate());
    Say(kProfessionChange, {kOwn, 7, 0, 0});
    EXPECT_TRUE(context->CanCreate());

    // The profession stays if the new chapter has it. Otherwise the chapter's first one replaces it.
    log.clear();
    At(2000, [&] { context->SetChapter(2); });
    Say(kProfessionChange, {kOwn, 7, 0, 0});
    At(3000, [&] { context->SetChapter(3); });
    EXPECT_NE(log.find("2000 profession:7"), log.npos) << log;
    EXPECT_NE(log.find("3000 profession:1"), log.npos) << log;
}

// The card is marked at once, before the server answers.
TEST_F(Creation, MarksTheCardOfTheProfessionThatWasAskedForLast) {
    At(1000, [&] { context->SetChapter(1); });
    Say(kProfessionChange, {kOwn, 1, 0, 0});
    const HFrame page = FrameCreate(kFrRoot, kFrFillsParent, 5, CrProfessionProc, UserWord(&*context));
    auto marked = [&] { return CardSelectGetSelection(FrameGetChild(page, 0)); };
    At(2000, [&] { context->RequestProfession(3); });
    Say(kProfessionChange, {kOwn, 3, 0, 0});
    At(3000, [&] { context->SetChapter(2); });
    EXPECT_EQ(marked(), 0);
    Say(kProfessionChange, {kOwn, 1, 0, 0});
    EXPECT_EQ(marked(), 0);
    FrameDestroy(page);
}

}  // namespace
