// What moves on the screens before the game: the deck of cards, the camera, and the choice in a grid.
#include <gtest/gtest.h>

#include <cmath>

#include "Platform/OsInput.h"
#include "Ui/Characters/UiCardDeck.h"
#include "Ui/Characters/UiPregameCamera.h"
#include "Ui/Creation/CrLooks.h"

namespace {

constexpr float kStep = 1.0f / 7;  // the distance between two of the eight places

UiCardDeck Deck(uint32_t cards) {
    UiCardDeck deck({0.4f, 0.4f, 0, 1, 1, 8});
    deck.SetViewAspect(2.5f);
    deck.SetCount(cards);
    return deck;
}
void Rest(UiCardDeck& deck, float pointer = 0) {
    for (int i = 0; i < 500; ++i) deck.AdvanceScroll(0.02f, pointer);
}

TEST(UiCardDeck, BringsTheChosenCardIntoSight) {
    for (const auto& [card, scroll] : {std::pair(7, -kStep), {1, kStep}, {8, -kStep - kStep}, {4, 0.0f}}) {
        UiCardDeck deck = Deck(9);
        EXPECT_NEAR(deck.ArcFraction(0), -kStep / 2, 1e-4f);
        deck.ScrollIntoView(card);
        Rest(deck);
        EXPECT_NEAR(deck.ArcFraction(0), scroll - kStep / 2, 1e-3f) << card;
        EXPECT_TRUE(deck.IsVisible(card));
    }
}

TEST(UiCardDeck, ScrollsNoFurtherThanItsLastCards) {
    EXPECT_EQ(Deck(6).ScrollLimit(), 0);
    UiCardDeck deck = Deck(9);
    EXPECT_NEAR(deck.ScrollLimit(), 2 * kStep, 1e-4f);
    for (float side : {-1.0f, 1.0f}) {
        Rest(deck, side);
        EXPECT_NEAR(deck.ArcFraction(0), -side * 2 * kStep - kStep / 2, 1e-4f);
    }
    const Vec3 middle = deck.PlaceAt(0.5f).point;
    EXPECT_NEAR(middle.x, 0, 1e-4f);
    EXPECT_NEAR(middle.z, 1.2f, 1e-4f);
}

Vec3 Back(const UiPregameCamera& camera) {
    const UiPregameCamera::View view = camera.GetView();
    return view.eye - view.target;
}
float Distance(const UiPregameCamera& camera) { return Vec3Length(Back(camera)); }
float Yaw(const UiPregameCamera& camera) { return std::atan2(Back(camera).x, Back(camera).y); }
float Pitch(const UiPregameCamera& camera) {
    const Vec3 back = Back(camera);
    return std::atan2(-back.z, std::hypot(back.x, back.y));
}

TEST(UiPregameCamera, GlidesToTheNextFraming) {
    UiPregameCamera camera;
    const auto [eye, target, slope] = camera.GetView();
    EXPECT_NEAR(eye.y, 50, 1e-3f);
    EXPECT_NEAR(target.y, -50, 1e-3f);
    EXPECT_NEAR(eye.z, -75, 1e-3f);
    camera.SetMode(UiCameraMode::kBody);
    for (float distance : {100.349f, 101.229f, 102.435f}) {
        camera.Advance(0.1f);
        EXPECT_NEAR(Distance(camera), distance, 2e-3f);
    }
}

TEST(UiPregameCamera, TurnsAsFarAsTheModeAllows) {
    UiPregameCamera camera;
    camera.TurnByDrag({1, 1});
    EXPECT_EQ(Yaw(camera), 0) << "the login's camera turns by itself";
    camera.SetMode(UiCameraMode::kFree);
    camera.TurnByDrag({1, 1});
    EXPECT_NEAR(Yaw(camera), 2.1049f, 1e-3f);
    EXPECT_NEAR(Pitch(camera), -0.2450f, 1e-3f);
    camera.TurnByDrag({1, -2});
    EXPECT_NEAR(Yaw(camera), -2.0735f, 1e-3f);
    EXPECT_NEAR(Pitch(camera), 0.9425f, 1e-3f);
    for (const auto& [zoom, distance] : {std::pair(-500.0f, 85.0f), {500.0f, 250.0f}}) {
        camera.ZoomOut(zoom);
        EXPECT_NEAR(Distance(camera), distance, 1e-2f);
    }
}

TEST(CrLooks, LeadsThroughTheGridByArrowKeys) {
    const struct {
        uint32_t key;
        std::vector<uint32_t> to;  // where the key leads from each of ten choices
    } cases[] = {{kKeyUp, {8, 9, 6, 7, 0, 1, 2, 3, 4, 5}},
                 {kKeyDown, {4, 5, 6, 7, 8, 9, 2, 3, 0, 1}},
                 {kKeyLeft, {9, 0, 1, 2, 3, 4, 5, 6, 7, 8}},
                 {kKeyRight, {1, 2, 3, 4, 5, 6, 7, 8, 9, 0}}};
    for (const auto& [key, to] : cases)
        for (uint32_t from = 0; from < to.size(); ++from)
            EXPECT_EQ(CrMoveInChoiceGrid(from, uint32_t(to.size()), key), to[from]) << key << " from " << from;
}

}  // namespace
