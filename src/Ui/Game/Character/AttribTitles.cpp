// The pages of titles and of standings: lists of bars, with a line between two rows.

#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstChar.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiCtlProgress.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"

namespace {

struct RowPosition {
    bool isFirst, isLast;
};
constexpr CtlMessage<void(RowPosition)> RowSetPosition{64};
constexpr uint32_t kRowChanged = 6;

class BarRow : public UiStackWindow {
protected:
    enum Child { kLeft, kSeparator, kBar, kName };  // kLeft: a title's check box, or a standing's icon

    void AddNameAndBar() const {
        FrameCreate(Frame(), kUiStacked | kCtlTextIsOneLine, kName, CtlTextProc);
        UiProgressStatusSetFill(FrameCreate(Frame(), kUiStacked, kBar, UiCtlProgressStatusProc),
                                UiStatusFill::kStanding);
        FrameIgnoreMouse(Get(kBar));
        FrameSetAlpha(FrameCreate(Frame(), kUiStacked, kSeparator, UiCtlSeparatorProc), 0.5f);
    }
    void ShowProgress(AttribProgress progress, CodedString text) const {
        CtlProgressSetMaximum(Get(kBar), progress.maximum);
        CtlProgressSetValue(Get(kBar), std::min(progress.value, progress.maximum));
        CtlProgressSetText(Get(kBar), text);
    }

private:
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != RowSetPosition) return false;
        m_position = RowSetPosition.Read(data);
        FrameShow(Get(kSeparator), !m_position.isLast);
        Rearrange();
        return true;
    }
    void StackChildren(UiStack& stack) const override {
        constexpr float kGap = 6;
        if (!m_position.isFirst) stack.Gap(kMarginsTop, kGap);
        stack.PlaceBeside(Get(kLeft), UiFixed(32, 32), 4, [this](UiStack& beside) {
            if (!FrameIsVisible(Get(kLeft))) beside.Gap(kMarginsLeft, 32);
            beside.Place(Get(kName), kUiFullRow);
            beside.Place(Get(kBar), kUiFullRow);
        });
        if (!m_position.isLast) stack.Gap(kMarginsTop, kGap);
        stack.Place(Get(kSeparator), kUiFullRow);
    }

    RowPosition m_position = {};
};

class BarPage : public UiWindow {
protected:
    void AddList() const {
        const CtlViewChild rows = {0, CtlFrameListProc};
        FrameCreate(Frame(), kCtlViewHasBarRight | kFrFillsParent, 0, UiViewProc, UserWord(&rows));
        FrameHandlerPush(List(), UiCtlImageBorderProc, kUiBorderIsPlain);
    }
    HFrame List() const { return Get(0); }
    void MarkEnds() const {
        CtlListItem row = CtlFrameListEnumVisibleItem(List(), {kCtlListFirst});
        for (bool isFirst = true; row.frame; isFirst = false) {
            const CtlListItem next = CtlFrameListEnumVisibleItem(List(), {kCtlListAfter, row.id});
            RowSetPosition(row.frame, {isFirst, !next.frame});
            row = next;
        }
    }
};

// Titles.

struct Track {
    explicit Track(const ChCliTitleTrack& track)
        : flags(track.words[track.kFlags]),
          points(track.words[track.kPoints]),
          tier(track.words[track.kTitle]),
          threshold(track.words[track.kThreshold]),
          nextTier(track.words[track.kNextTitle]),
          nextThreshold(track.words[track.kNextThreshold]),
          firstShownTier(track.words[track.kFirstShownTitle]) {}

    bool IsAtEnd() const { return nextThreshold == 0xFFFFFFFF; }
    uint32_t Rank() const { return ChCliGetTitleName(tier).rank; }  // 0: the tier has no name

    uint32_t flags, points, tier, threshold, nextTier, nextThreshold, firstShownTier;
};

CodedString TierName(uint32_t title, uint32_t tier, bool withRank) {
    if (ChCliGetTitleName(tier).name.empty()) return TextEncodeId(ConstTitleGet(title));
    const AppearanceWord looks = ChCliPlayerGetCharRecord(MsCliGetPlayerNumber()).appearance;
    return ChCliGetTitleLabel(tier, CharDataUnpackField(kAppearanceBodyType, looks), withRank);
}

CodedString TitleTip(uint32_t title) {
    constexpr TextId kTextBlank = 7, kTextHighest = 27531, kTextShownFrom = 32619;
    const Track track(ChCliGetTitleTrack(title));
    if (track.IsAtEnd())
        return TextEncodeFormat(kTextHighest, {{kCoded1, TierName(title, track.tier, false)},
                                               {kCoded2, TextEncodeId(ConstTitleGet(title))}});
    const CodedString wording = ChCliTitleTrackNextText(title);
    if (!wording || !*wording) return TextEncodeId(ConstTitleGet(title));
    const CodedString text =
        TextEncodeCodedFormat(wording, {{kCoded1, TierName(title, track.nextTier, false)},
                                        {kCoded2, ChCliTitleRankText(track.flags, track.nextThreshold)}});
    const bool hasTier = track.threshold != 0;
    if (!hasTier || track.tier >= track.firstShownTier) return text;
    return TextAppendFormat(TextAppendId(text, kTextBlank), kTextShownFrom,
                            {{kCoded1, TierName(title, track.firstShownTier, false)}});
}

class TitleRow : public BarRow {
    void OnCreate(UserWord title) override {
        m_title = uint32_t(title);
        FrameCreate(Frame(), kUiStacked | kCtlBtnIsCheckBox | kCtlBtnActsOnPress, kLeft, UiCtlBtnProc);
        AddNameAndBar();
        FrameSetTooltipPlacement(Frame(), kFrTipLeft | kFrTipTop, kFrTipLeft | kFrTipBottom, {32, 0});
        UiSetLiveTip(Frame(), TitleTip, m_title, kChCliTitleTrackChanged.code);
        Listen(kChCliPlayerTitleChanged, [this](const ChCliPlayerTitle& shown) {
            if (shown.player == MsCliGetPlayerNumber()) Refresh();
        });
        Listen(kChCliTitleTrackChanged, [this](uint32_t changed) {
            if (changed != m_title) return;
            Refresh();
            FrameNotifyParent(Frame(), kRowChanged);
        });
        Refresh();
    }

    void Refresh() const {
        constexpr TextId kTextOutOf = 32924, kTextUntitled = 30909;
        const Track track(ChCliGetTitleTrack(m_title));
        const bool canBeShown = track.tier >= track.firstShownTier;
        CtlBtnSetChecked(Get(kLeft), ChCliPlayerGetTitle(MsCliGetPlayerNumber()) == track.tier);
        FrameShow(Get(kLeft), canBeShown);
        FrameEnable(Get(kLeft), canBeShown);  // for OnMouseDown, because a hidden check box could still be activated

        const uint32_t limit = track.IsAtEnd() ? track.threshold : track.nextThreshold;
        const bool showsLimit = track.flags & kTitleAgainstLimit && !(track.flags & kTitleInTenths);
        const CodedString points = showsLimit ? TextEncodeFormat(kTextOutOf, {{kNum1, track.points}, {kNum2, limit}})
                                              : ChCliTitleRankText(track.flags, track.points);
        const CodedString wording = ChCliTitleTrackPointsText(m_title);
        ShowProgress(AttribTitleProgress(ChCliGetTitleTrack(m_title)),
                     wording && *wording ? TextEncodeCodedFormat(wording, {{kCoded1, points}}) : points);
        CtlTextSetText(Get(kName), track.Rank() ? TierName(m_title, track.tier, true)
                                                : TextEncodeFormat(kTextUntitled,
                                                                   {{kCoded1, TextEncodeId(ConstTitleGet(m_title))}}));
        Rearrange();
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kLeft || notify.code != kCtlBtnActivated) return;
        if (CtlBtnIsChecked(Get(kLeft)))
            ChCliShowTitle(m_title);
        else
            ChCliHideTitle();
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && mouse.isDoubleClick && FrameIsEnabled(Get(kLeft)))
            CtlBtnActivate(Get(kLeft));
    }

    uint32_t m_title;
};

bool ComesAfter(const ChCliTitleTrack& first, const ChCliTitleTrack& second) {
    const Track a(first), b(second);
    // Tracks in tenths come after the others, and those without a title yet come last.
    const auto group = [](const Track& track) { return !track.Rank() ? 2 : track.flags & kTitleInTenths ? 1 : 0; };
    const auto ratio = [](AttribProgress progress) { return double(progress.value) / progress.maximum; };
    if (a.IsAtEnd() != b.IsAtEnd()) return b.IsAtEnd();  // completed tracks come first
    if (group(a) != group(b)) return group(a) > group(b);
    if (a.Rank() != b.Rank()) return a.Rank() < b.Rank();
    // With `<=`, a title that has changed goes behind those with the same progress.
    return ratio(AttribTitleProgress(first)) <= ratio(AttribTitleProgress(second));
}

class AttribTitles : public BarPage {
    void OnCreate(UserWord) override {
        AddList();
        CtlFrameListSetCompare(List(), [](HFrame a, HFrame b) {
            return ComesAfter(ChCliGetTitleTrack(uint32_t(FrameGetId(a))), ChCliGetTitleTrack(uint32_t(FrameGetId(b))));
        });
        uint32_t cursor = 0;
        while (const std::optional<uint32_t> title = ChCliTitleTrackEnumNext(cursor)) Add(*title);
        Listen(kChCliTitleTrackChanged, &AttribTitles::Add);
    }
    void Add(uint32_t title) {
        if (title >= kConstTitles || CtlFrameListGetItem(List(), int32_t(title))) return;
        CtlFrameListAddItem(List(), {0, int32_t(title), UiWindowProc<TitleRow>, title});
        MarkEnds();
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlListItemNotified) return;
        const auto& fromRow = FrameData<FrNotify>(notify.data);
        if (fromRow.code != kRowChanged) return;
        CtlFrameListSortItem(List(), fromRow.childId);
        MarkEnds();
    }
};

// Standings.

struct Standing {
    uint32_t Total() const { return balance + 1; }  // the number of the balance that counts everything ever earned

    uint32_t balance;
    uint32_t (*getMaximum)();
    uint32_t icon;
    TextId tip;
};
constexpr Standing kStandings[] = {
    {kBalanceStanding1, ChCliGetStandingMax1, 191406, 695},
    {kBalanceStanding2, ChCliGetStandingMax2, 191408, 696},
    {kBalanceStanding3, ChCliGetStandingMax3, 191412, 27708},
    {kBalanceStanding4, ChCliGetStandingMax4, 369945, 95124},
};

class StandingRow : public BarRow {
    void OnCreate(UserWord kind) override {
        m_standing = &kStandings[kind];
        AddNameAndBar();
        CtlTextSetText(Get(kName), TextEncodeId(ConstCharGetFactionText(uint32_t(kind))));
        CtlTextSetColor(Get(kName), kUiLabelText);
        const Owned icon = UiLoadMaterial(m_standing->icon, kGrTextureHasFullDetail | kGrTextureHasOneLevel,
                                          kFrStageClamps | kFrStageFades);
        CtlImgSetImage(FrameCreate(Frame(), kUiStacked, kLeft, CtlImgProc), {icon, {32, 32}});

        const auto tip = [](uint32_t which) {
            return TextEncodeFormat(kStandings[which].tip, {{kNum1, ChCliGetPointBalance(kStandings[which].Total())}});
        };
        FrameSetTooltipPlacement(Frame(), kFrTipLeft | kFrTipTop, kFrTipLeft | kFrTipBottom);
        UiSetLiveTip(Frame(), tip, uint32_t(kind), kChCliBalanceChanged.code);
        Listen(kChCliBalanceChanged, [this](uint32_t balance) {
            if (balance == m_standing->balance) Refresh();
        });
        Listen(kChCliStandingMaxChanged[kind], &StandingRow::Refresh);
        Refresh();
    }
    void Refresh() {
        constexpr TextId kTextOutOf = 31262;
        const uint32_t value = uint32_t(std::max(ChCliGetPointBalance(m_standing->balance), 0));
        const uint32_t maximum = m_standing->getMaximum();
        ShowProgress({value, maximum}, TextEncodeFormat(kTextOutOf, {{kNum1, value}, {kNum2, maximum}}));
    }

    const Standing* m_standing;
};

class AttribStandings : public BarPage {
    static constexpr int32_t kAlwaysShown = 2, kOthers[] = {0, 1, 3};  // indexes in kStandings

    void OnCreate(UserWord) override {
        AddList();
        for (int32_t kind : {kAlwaysShown, kOthers[0], kOthers[1], kOthers[2]})
            CtlFrameListAddItem(List(), {0, kind, UiWindowProc<StandingRow>, UserWord(kind)});
        Listen(kChCliBalanceChanged, [this] { ShowRows(); });
        ShowRows();
    }
    // Hides the other standings from players who haven't met them yet, except in the region of the second campaign.
    void ShowRows() const {
        const bool areShown =
            MsCliGetMapRegionKind() == kRegionOfSecondCampaign || std::ranges::any_of(kOthers, [](int32_t kind) {
                return ChCliGetPointBalance(kStandings[kind].Total()) != 0;
            });
        for (int32_t kind : kOthers) CtlFrameListShowItem(List(), {kind, areShown});
        MarkEnds();
    }
};

}  // namespace

AttribProgress AttribTitleProgress(const ChCliTitleTrack& record) {
    constexpr uint32_t kAllTenths = 1000;
    const Track track(record);
    if (track.flags & kTitleInTenths) return {std::min(track.points, kAllTenths), kAllTenths};
    if (track.IsAtEnd() || track.nextThreshold <= track.threshold) return {1, 1};
    return {std::max(track.points, track.threshold) - track.threshold, track.nextThreshold - track.threshold};
}

UserWord AttribTitlesProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AttribTitles>(msg, data, result);
}
UserWord AttribStandingsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AttribStandings>(msg, data, result);
}
