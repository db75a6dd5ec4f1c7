// The page that lists all tournaments, and the lines that describe one of them.

#include "Base/rtl/Time.h"
#include "Const/ConstTime.h"
#include "Platform/OsTime.h"
#include "Ui/Game/Common/GmSelectableRow.h"
#include "Ui/Game/Tournaments/AtnParts.h"
#include "Ui/Kit/UiLook.h"

namespace {

uint64_t ServerTimeToFileTime(const MsTournament& tournament, uint32_t serverTime) {
    return TimeSecondsToFileTime(tournament.base + serverTime);
}

CodedString ListLine(const MsTournament& tournament) {
    constexpr TextId kTextNameAndDay = 61756;
    constexpr bool kIsLong = false;
    return TextEncodeFormat(
        kTextNameAndDay,
        {{kCoded1, TextEncodeId(tournament.name)},
         {kCoded2, ConstTimeFormatShortDate(kIsLong, ServerTimeToFileTime(tournament, tournament.entriesOpen))}});
}

// Names the places where the tournament is fought. For guild tournaments, they change every month.
CodedString VenuesText(const MsTournament& tournament) {
    constexpr TextId kTextThree = 88057;
    constexpr TextId kLobbyPlaces[] = {76871, 76873, 76875};
    constexpr TextId kByMonth[12][5] = {
        {41160, 39732, 10696, 10690, 10666}, {39738, 22084, 22072, 22078, 10696}, {10660, 10666, 41564, 39732, 10690},
        {10702, 41564, 22078, 22084, 39738}, {39738, 22078, 22072, 10690, 10666}, {22066, 22084, 10690, 22078, 39732},
        {10660, 22078, 39732, 41564, 39738}, {10702, 10690, 22072, 10666, 41160}, {41564, 10696, 41160, 22066, 39732},
        {22072, 39732, 22084, 10702, 41564}, {41160, 22078, 10678, 22072, 22084}, {10660, 10696, 10690, 10666, 39732}};
    const auto three = [](TextId format, TextId first, CodedString second, TextId third) {
        return TextEncodeFormat(format,
                                {{kCoded1, TextEncodeId(first)}, {kCoded2, second}, {kCoded3, TextEncodeId(third)}});
    };
    if (tournament.kind == MsTournament::kForLobbies)
        return three(tournament.titleFormat, kLobbyPlaces[0], TextEncodeId(kLobbyPlaces[1]), kLobbyPlaces[2]);
    const auto& places =
        kByMonth[OsTimeFileTimeToFields(ServerTimeToFileTime(tournament, tournament.entriesClose)).month - 1];
    return three(tournament.titleFormat, places[0], three(kTextThree, places[1], TextEncodeId(places[2]), places[3]),
                 places[4]);
}

CodedString ScheduleText(const MsTournament& tournament) {
    enum : TextId { kTextEntriesFrom = 59861, kTextBegins = 59862, kTextOver = 59879, kTextNow = 73510, kTextAfter };
    const auto clock = [&](uint32_t time) { return ConstTimeFormatClock(ServerTimeToFileTime(tournament, time)); };
    constexpr bool kIsLong = true;
    const auto day = [&](uint32_t time) {
        return ConstTimeFormatShortDate(kIsLong, ServerTimeToFileTime(tournament, time));
    };
    switch (tournament.state) {
        case MsTournament::kAnnounced:
            return TextEncodeFormat(kTextEntriesFrom, {{kCoded1, clock(tournament.entriesOpen)},
                                                       {kCoded2, day(tournament.entriesOpen)},
                                                       {kCoded3, clock(tournament.entriesClose)}});
        case MsTournament::kTakesEntries:
            return TextEncodeFormat(kTextBegins,
                                    {{kCoded1, clock(tournament.start)}, {kCoded2, day(tournament.start)}});
        case MsTournament::kRoundIsCalled:
        case MsTournament::kRoundIsPlayed:
            return TextEncodeFormat(kTextNow, {{kCoded1, ConstTournamentFormatRound(tournament.rounds)}});
        case MsTournament::kRoundIsOver:
            return TextEncodeFormat(kTextAfter, {{kCoded1, ConstTournamentFormatRound(tournament.rounds)}});
        default: return TextEncodeId(kTextOver);
    }
}

class Detail : public UiStackWindow {
    enum Child : int32_t { kPlaces, kFee, kPrize, kName, kSize, kSchedule };
    enum : TextId {
        kTextPartySize = 59856,
        kTextGuildSize = 61748,
        kTextSchedule = 62465,
        kTextFee = 63452,
        kTextPrize = 69946
    };

    void OnCreate(UserWord) override {
        FrameSetFont(FrameCreate(Frame(), kUiStacked, kName, CtlTextProc), kStyleLabel);
        CtlTextSetColor(Get(kName), kUiLabelText);
        for (Child line : {kPlaces, kFee, kPrize, kSize, kSchedule})
            FrameShow(FrameIgnoreMouse(FrameCreate(Frame(), kUiStacked, line, CtlTextMlProc)), false);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != AtnDetailShow) return false;
        if (const MsTournament* tournament = MsCliTournamentGet(AtnDetailShow.Read(data))) Show(*tournament);
        return true;
    }
    void Show(const MsTournament& tournament) const {
        const AtnFigures figures(tournament);
        const TextId size = tournament.kind == MsTournament::kForLobbies ? kTextPartySize : kTextGuildSize;
        CtlTextSetText(Get(kName), ListLine(tournament));
        Set(kPlaces, tournament.titleFormat == kTextNone ? nullptr : VenuesText(tournament));
        Set(kSchedule, TextEncodeFormat(kTextSchedule, {{kCoded1, ScheduleText(tournament)}}));
        Set(kSize, TextEncodeFormat(size, {{kNum1, figures.leastSize}, {kNum2, figures.mostSize}}));
        Set(kFee, figures.fee ? TextEncodeFormat(kTextFee, {{kNum1, figures.fee}}) : nullptr);
        Set(kPrize, TextEncodeFormat(kTextPrize, {{kNum1, figures.prizeCount},
                                                  {kCoded1, TextEncodeId(ConstTournamentGet(figures.prize))}}));
        Rearrange();
    }
    void Set(Child line, CodedString text) const {
        FrameShow(Get(line), text);
        if (text) CtlTextMlSetText(Get(line), text);
    }
    void StackChildren(UiStack& stack) const override {
        for (Child line : {kName, kPlaces, kSchedule, kSize, kFee, kPrize})
            if (stack.Place(Get(line), kUiFullRow).Height() > 0)
                stack.Gap(kMarginsTop, line == kPlaces ? LineHeight() : 4);
    }
};

constexpr CtlMessage<void()> RowRefresh{83};  // comes after the codes of CtlFrameList.h

// A tournament in the list. The frame's id is the tournament's id.
class TournamentRow : public GmSelectableRow {
    static constexpr int32_t kEntered = kFirstOwnChild;
    static constexpr TextId kTextEntered = 65453;

    void OnCreate(UserWord) override {
        const HFrame title = AddTitleAndHighlight(kCtlTextIsMiddle | kCtlTextIsOneLine, nullptr);
        CtlTextSetGlyphFlags(title, kGrTextGlow);
        FrameSetFont(AddText(kEntered, kUiStacked | kCtlTextIsMiddle, TextEncodeId(kTextEntered)), kStyleDetail);
        Listen(kMsScheduleChanged, [this] { ShowEntered(); });
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code != RowRefresh) return GmSelectableRow::OnMessage(code, data, result);
        CtlTextSetText(Get(kTitle), ListLine(*MsCliTournamentGet(Id())));
        ShowEntered();
        return true;
    }
    void ShowEntered() const {
        const uint32_t ownList = MsCliTournamentGetScheduleKind(Id());  // 0: the player's party hasn't entered
        FrameShow(Get(kEntered), ownList);
        FrameInvalidateLayout(Frame());
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {measure.width, 32}; }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Gap(kUiAllSides, 2);
        stack.Place(Get(kHighlight), kMarginsFill);
        stack.Gap(kMarginsLeft | kMarginsRight, 6);
        stack.Place(Get(kEntered), kMarginsRight | kMarginsFillHeight | kMarginsSubtractWidth);
        stack.Place(Get(kTitle), kMarginsFill);
    }
    uint32_t Id() const { return uint32_t(FrameGetId(Frame())); }
};

// Sorts the tournaments by the time from which they take entries.
bool ComesAfter(HFrame a, HFrame b) {
    const auto key = [](HFrame row) {
        const uint32_t id = uint32_t(FrameGetId(row));
        const MsTournament* tournament = MsCliTournamentGet(id);
        return std::pair(tournament ? tournament->entriesOpen : 0, id);
    };
    return key(a) > key(b);
}

class AtnTournamentList : public GmWindow {
    enum Child : int32_t { kClose, kOpen, kCaption, kList, kDetail };
    enum : TextId { kTextClose = 40, kTextCaption = 59773, kTextOpen = 59774 };

    void OnCreate(UserWord) override {
        FrameEnable(AddButton(kOpen, kFrArrangedByParent, kTextOpen), false);
        AddButton(kClose, kFrArrangedByParent, kTextClose);
        AddText(kCaption, kFrArrangedByParent, TextEncodeId(kTextCaption));
        FrameCreate(Frame(), kFrArrangedByParent, kDetail, AtnTournamentDetailProc);
        CtlFrameListSetCompare(GmCreateSelectionList(Frame(), kList), ComesAfter);
        Listen(kMsTournamentsChanged, [this] { Fill(); });
        Fill();
    }
    void Fill() {
        const HFrame list = Get(kList);
        const bool wasEmpty = CtlFrameListIsEmpty(list);
        for (HFrame row : UiGetChildren(CtlViewGetContent(list)))
            if (!MsCliTournamentGet(uint32_t(FrameGetId(row)))) CtlFrameListRemoveItem(list, FrameGetId(row));
        for (uint64_t cursor = 0; const MsTournament* tournament = MsCliTournamentNext(cursor);) {
            const int32_t id = int32_t(tournament->id);
            const HFrame known = CtlFrameListGetItem(list, id);
            RowRefresh(known ? known : CtlFrameListAddItem(list, {0, id, UiWindowProc<TournamentRow>}));
        }
        CtlFrameListSort(list);
        if (wasEmpty && !CtlFrameListIsEmpty(list))
            CtlFrameListSelect(list, CtlFrameListEnumItem(list, {kCtlListFirst}).id);
        AtnDetailShow(Get(kDetail), m_selected);
    }
    void Select(uint32_t id) {
        m_selected = MsCliTournamentGet(id) ? id : 0;
        AtnDetailShow(Get(kDetail), m_selected);
        FrameEnable(Get(kOpen), m_selected);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kList) {
            if (notify.code == kCtlListSelected) Select(uint32_t(FrameValue(notify.data)));
            if (notify.code == kCtlListDeselected) Select(0);
            if (GmRowWasDoubleClicked(notify)) Notify(kAtnWantsTournament, m_selected);
        } else if (notify.code == kCtlBtnActivated) {
            if (notify.childId == kOpen) Notify(kAtnWantsTournament, m_selected);
            if (notify.childId == kClose) Notify(kAtnWantsClose);
        }
    }
    // Hides the details if they would take more than half of the room from the list.
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Gap(kUiAllSides, 6);
        stack.Place(Get(kCaption), kUiFullRow);
        stack.Gap(kMarginsTop, LineHeight());
        AtnPlaceButtons(stack, Get(kClose), Get(kOpen), LineHeight());
        FrameShow(Get(kDetail), FrameMeasure(Get(kDetail), {stack.rect.Width(), 0}).y <= stack.rect.Height() / 2);
        if (stack.Place(Get(kDetail), kUiLastRow).Height() > 0) stack.Gap(kMarginsBottom, LineHeight());
        stack.Place(Get(kList), kMarginsFill);
    }

    uint32_t m_selected = 0;
};

}  // namespace

UserWord AtnTournamentDetailProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Detail>(msg, data, result);
}
UserWord AtnTournamentListProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtnTournamentList>(msg, data, result);
}
