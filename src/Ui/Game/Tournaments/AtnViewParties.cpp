// The page of one tournament. The player chooses which of its lists to see, and in which order.

#include <cmath>

#include "Base/rtl/Assign.h"
#include "Const/ConstFont.h"
#include "Engine/Controls/CtlDropList.h"
#include "Settings/Pref.h"
#include "Ui/Game/Tournaments/AtnParts.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr struct { TextId name, tip; } kSorts[] = {{64051, 64052}, {64053, 64054}};  // by AtnSort

UiImages s_sortIcons(293024, {24, 24}, {128, 32}, 4);
UiImages s_faces(293022, {24, 24}, {64, 64}, 3);
enum Face : uint32_t { kFaceMenuClosed = 1, kFaceMenuOpen };
UiImages s_highlight(152636, {32, 32}, {32, 32}, 1);

// Draws a toggle whose value is an AtnSort.
UserWord AtnSortIconProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_sortIcons, s_faces, s_highlight);
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlToggleProc);
    if (msg.code == kFrMeasure) {
        *FrameData<FrMeasure>(data).wanted = {24, 24};
        return 0;
    }
    if (msg.code != kFrDrawElement) return FrameDefaultProc(msg, data, result);
    const auto& part = FrameData<FrDrawElement>(data);
    const uint32_t icon = part.value == kAtnPaired ? 2 : 0;  // followed by its version for an open menu
    const auto draw = [&](const UiImages& images, uint32_t image) {
        images.Draw(msg.frame, part.rect, image, part.layer);
    };
    if (part.kind == kUiToggleFaceOpen || part.kind == kUiToggleFace)
        draw(s_faces, part.kind == kUiToggleFaceOpen ? kFaceMenuOpen : kFaceMenuClosed);
    else if (part.kind == kUiToggleHighlight)
        draw(s_highlight, 0);
    else if (part.kind == kUiTogglePicture || part.kind == kUiTogglePictureOpen)
        draw(s_sortIcons, part.kind == kUiTogglePictureOpen ? icon + 1 : icon);
    return 0;
}

class AtnViewParties : public GmWindow {
    enum Child : int32_t { kDetail, kBack, kClose, kTitle, kLists, kSort, kParties };
    enum : TextId {
        kTextClose = 40,
        kTextEntrants = 59858,
        kTextResults = 59860,
        kTextList = 63059,
        kTextOwnList = 63060,
        kTextPage = 63454,
        kTextRound = 73505,
    };

    void OnCreate(UserWord) override {
        const UiMenuButton button = {AtnSortIconProc};
        FrameSetFont(AddText(kTitle, kFrArrangedByParent | kCtlTextIsOneLine), kStyleLabel);
        FrameCreate(Frame(), kFrArrangedByParent | kCtlDropListIsOneLine, kLists, UiCtlDropListProc);
        FrameCreate(Frame(), kFrArrangedByParent, kSort, UiCtlDropMenuProc, UserWord(&button));
        AddButton(kBack, kFrArrangedByParent, kTextBack);
        AddButton(kClose, kFrArrangedByParent, kTextClose);
        FrameCreate(Frame(), 0, kParties, AtnPartyListProc);
        FrameCreate(Frame(), kFrArrangedByParent, kDetail, AtnTournamentDetailProc);
        ShowSort();
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == AtnPartiesAllowBack) FrameShow(Get(kBack), AtnPartiesAllowBack.Read(data));
        if (code == AtnPartiesShow) {
            m_shown = AtnPartiesShow.Read(data);
            Refresh();
        }
        return true;
    }

    void Refresh() {
        const MsTournament* tournament = MsCliTournamentGet(m_shown.id);
        if (!tournament) {
            // Without a way back, the window was opened for this tournament only.
            const bool canGoBack = FrameIsVisible(Get(kBack));
            Notify(canGoBack ? kAtnWantsList : kAtnWantsClose);
            return;
        }
        AtnDetailShow(Get(kDetail), m_shown.id);
        CtlTextSetText(Get(kTitle), TitleText(*tournament));
        FillLists({AtnFigures(*tournament).listCount, MsCliTournamentGetScheduleKind(m_shown.id),
                   AtnTournamentListKind(*tournament) == AtnListKind::kEntries});
        AtnPartyListShow(Get(kParties), m_shown);
        FrameInvalidateLayout(Frame());
    }
    static CodedString TitleText(const MsTournament& tournament) {
        const uint32_t state = tournament.state;
        if (state == MsTournament::kAnnounced || state == MsTournament::kOver) return TextEncodeId(kTextResults);
        if (state == MsTournament::kTakesEntries) return TextEncodeId(kTextEntrants);
        return TextEncodeFormat(kTextRound, {{kCoded1, ConstTournamentFormatRound(tournament.rounds)}});
    }

    struct Lists {
        uint32_t count;
        uint32_t own;  // the list that the player's party is in; 0: none
        bool areEntries;
        bool operator==(const Lists&) const = default;
    };
    // Refills the drop-down list only after a change, because the player may have it open.
    void FillLists(const Lists& lists) {
        if (Assign(m_lists, lists)) {
            CtlDropListClear(Get(kLists));
            for (uint32_t list = 1; list <= lists.count; ++list) {
                const TextId text = lists.areEntries ? kTextPage : list == lists.own ? kTextOwnList : kTextList;
                CtlDropListAddItem(Get(kLists), {TextEncodeFormat(text, {{kNum1, list}}), 0});
            }
        }
        const int32_t index = int32_t(m_shown.list) - 1;
        if (m_shown.list <= lists.count && CtlDropListGetSelection(Get(kLists)) != index)
            CtlDropListSelect(Get(kLists), index);
        FrameShow(Get(kLists), lists.count);
        FrameShow(Get(kSort), lists.count && !lists.areEntries);
    }
    void ShowSort() const {
        const auto sort = AtnSort(PrefGetValue(kPrefAutoTournPartySort));
        UiDropMenuSetButtonValue(Get(kSort), sort);
        UiSetTip(UiDropMenuGetButton(Get(kSort)), TextEncodeId(kSorts[sort].tip));
    }

    void OnChildNotify(const FrNotify& notify) override {
        const auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        if (is(kBack, kCtlBtnActivated)) Notify(kAtnWantsList);
        if (is(kClose, kCtlBtnActivated)) Notify(kAtnWantsClose);
        if (is(kLists, kCtlDropListChosen)) Notify(kAtnWantsPartyList, FrameValue(notify.data) + 1);
        if (is(kSort, kUiMenuWantsEntries))
            for (AtnSort sort : {kAtnPlain, kAtnPaired})
                UiDropMenuAdd(notify.child, {.value = sort,
                                             .iconProc = AtnSortIconProc,
                                             .iconParam = sort,
                                             .text = TextEncodeId(kSorts[sort].name)});
        if (is(kSort, kUiMenuPicked)) {
            PrefSetValue(kPrefAutoTournPartySort, uint32_t(FrameValue(notify.data)));
            ShowSort();
            Refresh();
        }
    }
    void OnArrange(const FrArrange& arrange) override {
        const auto heightOf = [this](Child child) {
            return FrameIsVisible(Get(child)) ? FrameMeasure(Get(child), {}).y : 0;
        };
        const float rowHeight = std::max({heightOf(kTitle), heightOf(kLists), heightOf(kSort)});
        UiStack stack(arrange);
        stack.Gap(kUiAllSides, 6);
        stack.Place(Get(kDetail), kUiFullRow);
        stack.Gap(kMarginsTop, std::floor(LineHeight() / 2));
        UiStack row = stack;
        row.rect.y0 = std::max(row.rect.y0, row.rect.y1 - rowHeight);
        if (row.Place(Get(kSort), kUiFromRight, UiFixed(24, 24)).Width() > 0) row.Gap(kMarginsRight, 6);
        row.Place(Get(kLists), kUiFromRight);
        row.Place(Get(kTitle), kMarginsFillWidth | kMarginsCenter);
        stack.Gap(kMarginsTop, rowHeight + std::floor(LineHeight() / 2));
        AtnPlaceButtons(stack, Get(kClose), Get(kBack), LineHeight());
        stack.Place(Get(kParties), kMarginsFill);
    }

    MsTournamentListRef m_shown = {};
    Lists m_lists = {};
};

}  // namespace

UserWord AtnViewPartiesProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtnViewParties>(msg, data, result);
}
