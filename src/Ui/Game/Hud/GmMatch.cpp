// Introduces the sides at the beginning of a match.
#include <bit>
#include <cmath>
#include <map>
#include <numbers>

#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Const/ConstColor.h"
#include "Const/ConstMission.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Controls/GmDoll.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"

namespace {

// One side of the match, or "member" in MsCliDisplay.h: its cape, name, region, rank and rating. The frame's id is the
// side's index.
class Card : public UiStackWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlTipProc; }
    enum Timer : uint32_t { kAppears, kVanishes };

private:
    enum Child { kName, kRegion, kNumbers, kFigure };
    static constexpr float kFigureSize = 96;

    void OnCreate(UserWord) override {
        constexpr TextId kTextUnranked = 537, kTextRank = 531, kTextTournamentRank = 61746;
        constexpr uint32_t kFirstRating = 1000;
        const auto side = uint32_t(FrameGetId(Frame()));
        FrameIgnoreMouse(Frame());
        auto add = [&](Child id, uint32_t font, CodedString text) {
            FrameSetFont(FrameCreate(Frame(), kUiStacked, id, CtlTextProc, UserWord(text)), font);
        };
        add(kName, kStyleLabel, MsCliMemberGetNameText(side));
        if (const TextId region = UiRegionTextId(int32_t(MsCliMemberGetRegion(side))); region != kTextNone)
            add(kRegion, kStyleList, TextEncodeId(region));
        const uint32_t rank = MsCliMemberGetRank(side), rating = MsCliMemberGetRating(side);
        add(kNumbers, kStyleText,
            TextEncodeFormat(MsCliGetMapType() == kMapTypeTournamentBattle ? kTextTournamentRank : kTextRank,
                             {{kCoded1, rank ? TextEncodeNumber(rank) : TextEncodeId(kTextUnranked)},
                              {kNum1, rating ? rating : kFirstRating}}));
        AddCape(side);
        FrameSetAlpha(Frame(), 0);
        FrameSubscribe(Frame(), kFrTick);
    }
    void AddCape(uint32_t side) const {
        constexpr uint32_t kCapePart = 0x80;
        constexpr uint32_t kStyle = kGmDollHasGlow | kGmDollIsSmall | kGmDollHasUsualHeight | kGmDollIsOverGlow;
        const HFrame doll = FrameCreate(Frame(), kFrArrangedByParent | kStyle, kFigure, GmDollProc);
        FrameHandlerPush(doll, UiCtlImageBorderProc, kUiBorderLiesAbove);
        FrameIgnoreMouse(doll);
        GmDollHideParts(doll, ~kCapePart);
        const uint32_t team = MsCliMemberGetTeamValue(side);
        if (team) GmDollSetGlow(doll, {ConstColorGetTeamColor(team)});
        if (const MsCape* words = MsCliMemberGetGuildDetails(side)) {
            const auto cape = std::bit_cast<GuildCape>(*words);
            GmDollSetCape(doll, &cape);
        }
        GmDollSetTeam(doll, team);
        GmDollSetPreset(doll, {.preset = kGmDollCape, .isAtOnce = true});
        GmDollSetAlpha(doll, 0);
    }
    // The doll's model doesn't fade with its frame.
    void OnTick(const FrUpdate&) override { GmDollSetAlpha(Get(kFigure), FrameGetAlpha(Frame())); }
    void OnTimer(const FrTimer& timer) override {
        if (timer.id == kVanishes) return FrameFadeOutAndDestroy(Frame(), 0.5f);
        FrameFadeIn(Frame(), 1);
        FrameSetTimer(Frame(), kVanishes, 10);
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {300, kFigureSize}; }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kFigure), kUiFromTopLeft, UiFixed(kFigureSize, kFigureSize));
        stack.Gap(kMarginsLeft, 8);
        stack.Place(Get(kName), kUiLeftLine, {kMarginsMaxHeight, 0, 2 * FrameFontGetHeight(kStyleLabel)});
        for (Child id : {kRegion, kNumbers}) {
            stack.Gap(kMarginsTop, 4);
            stack.Place(Get(id), kUiLeftLine);
        }
    }
};

// Lists the sides, the best rank first and sides without a rank last.
std::vector<uint32_t> ListSides() {
    // How many sides with each key are listed already, because several sides may have the same key.
    std::map<uint32_t, uint32_t> seen;
    std::vector<uint32_t> sides;
    for (uint32_t key : MsCliMemberListKeys()) sides.push_back(MsCliMemberFind(key, seen[key]++));
    // Subtracting 1 turns the 0 of sides without a rank into the largest number.
    std::ranges::stable_sort(sides, {}, [](uint32_t side) { return MsCliMemberGetRank(side) - 1; });
    return sides;
}

class Match : public UiWindow {
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        m_sides = ListSides();
        m_cardsLeft = m_sides.size();
        float delay = 2;
        for (uint32_t side : m_sides) {
            const HFrame card = FrameCreate(Frame(), kFrArrangedByParent, int32_t(side), UiWindowProc<Card>);
            FrameSetTimer(card, Card::kAppears, delay);
            if (m_sides.size() > 2) delay += 0.2f;  // two cards appear together, more of them in turn
        }
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kFrNotifyDestroyed) return;
        --m_cardsLeft;
        // Closes a moment later, because the last card is still being destroyed.
        if (!m_cardsLeft && !FrameIsDestroying(Frame())) FrameSetTimer(Frame(), 0, 0);
    }
    void OnTimer(const FrTimer&) override { FrameDestroy(Frame()); }
    void OnArrange(const FrArrange& area) override {
        const size_t count = m_sides.size();
        const float radius = count <= 2 ? 100 : count <= 4 ? 200 : 240;
        for (size_t i = 0; i < count; ++i) {
            const HFrame card = Get(int32_t(m_sides[i]));
            if (!card) continue;
            const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(count);
            const Vec2 size = FrameMeasure(card, area.ClientSize());
            FrameSetRect(card,
                         {(area.width - size.x) / 2 + radius * std::sin(angle),
                          (area.height - size.y) / 2 + radius * std::cos(angle)},
                         size);
        }
    }

    std::vector<uint32_t> m_sides;
    size_t m_cardsLeft = 0;
};

}  // namespace

void GmMatchCreate(HFrame view, int32_t childId) {
    constexpr uint32_t kMapTypeTeamArena = 12;
    const uint32_t type = MsCliGetMapType();
    const bool isMatch = type == kMapTypeArena || type == kMapTypeTeamArena || type == kMapTypeTournamentBattle;
    if (isMatch && MsCliGetInstanceType() == kInstanceField && MsCliGetMemberCount() > 1)
        FrameCreate(view, kFrFillsParent | kFrTopLevel, childId, UiWindowProc<Match>);
}
