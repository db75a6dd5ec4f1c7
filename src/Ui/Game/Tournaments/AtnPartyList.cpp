// The parties in one list of a tournament, singly or in pairs of opponents.

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Settings/Pref.h"
#include "Ui/Game/Tournaments/AtnParts.h"
#include "Ui/Game/Tournaments/GmBand.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"

namespace {

uint32_t RatingOf(const MsTournamentRow& party) { return party.words[0]; }
bool PlaysThisRound(const MsTournamentRow& party) { return party.words[1]; }

// The children of the header and of each row.
enum Column : int32_t { kName, kPosition, kRecord, kPoints, kState, kColumns };
void PlaceColumns(const UiWindow& row, UiStack& stack) {
    constexpr uint32_t kColumn = kMarginsFillHeight | kMarginsSubtractWidth;
    stack.Gap(kMarginsLeft | kMarginsRight, 4);
    stack.Place(row.Get(kPosition), kColumn | kMarginsLeft, {kMarginsFixedWidth, 42});
    stack.Place(row.Get(kState), kColumn | kMarginsRight, {kMarginsFixedWidth, 102});
    for (Column column : {kRecord, kPoints})
        stack.Place(row.Get(column), kColumn | kMarginsRight, {kMarginsFixedWidth, 82});
    stack.Place(row.Get(kName), kMarginsFill);
}
constexpr uint32_t StyleOf(int32_t column) {
    return kCtlTextIsOneLine | kCtlTextIsMiddle | (column == kName ? 0 : uint32_t(kCtlTextIsCentered));
}

constexpr CtlMessage<void(bool)> HeaderSetForGuilds{64};

class Header : public GmWindow {
    static constexpr int32_t kRule = kColumns;
    struct Caption {
        Column column;
        TextId title, tip;
    };
    static constexpr Caption kCaptions[] = {
        {kPosition, 59851, 61752}, {kPoints, 59853, 61751}, {kRecord, 59852, 61753}, {kState, 61754, 61755}};
    static constexpr Caption kForGuilds = {kName, 59849, 61749}, kForParties = {kName, 59850, 61750};

    void OnCreate(UserWord) override {
        for (int32_t column = 0; column < kColumns; ++column) {
            const HFrame title = AddText(column, StyleOf(column));
            FrameSetFont(title, kStyleSmall);
            CtlTextSetColor(title, kUiQuietText);
            FrameSetMouseFlags(title, kFrTakesHover, 0);
            FrameSetTooltipPlacement(title, kFrTipLeft | kFrTipTop, kFrTipLeft | kFrTipBottom);
        }
        FrameCreate(Frame(), 0, kRule, UiCtlSeparatorProc);
        for (const Caption& caption : kCaptions) Set(caption);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == HeaderSetForGuilds) Set(HeaderSetForGuilds.Read(data) ? kForGuilds : kForParties);
        return true;
    }
    void Set(const Caption& caption) const {
        CtlTextSetText(Get(caption.column), TextEncodeId(caption.title));
        UiSetTip(Get(caption.column), TextEncodeId(caption.tip), kUiTipIsNarrow);
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {measure.width, LineHeight() + 10}; }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Place(Get(kRule), kUiLastRow);
        PlaceColumns(*this, stack);
    }
};

struct RowData {
    const MsTournamentRow& party;
    AtnGroup group;
    AtnListKind kind;
    uint32_t slot;
};

class PartyRow : public GmWindow {
    enum : TextId {
        kTextTagged = 2654,
        kTextPoints = 59855,
        kTextRecord = 59857,
        kTextRated = 61757,
        kTextNoPosition = 63455,
        kTextUnrated = 64873,
    };

    void OnCreate(UserWord param) override {
        // By MsTournamentRow::state.
        constexpr TextId kStates[] = {kTextEmpty, 61760, 61761, 61762, 61763,      63121, 63126,
                                      61764,      61765, 63123, 63122, kTextEmpty, 63125, 63247};
        const auto& row = *reinterpret_cast<const RowData*>(param);
        const MsTournamentRow& party = row.party;
        m_slot = row.slot;
        FrameIgnoreMouse(Frame());
        const bool isProvisional = row.kind == AtnListKind::kRounds && row.group == kAtnStandings;
        const GrArgb color = isProvisional ? kUiCaptionDisabled : kUiPlainText;
        const auto add = [&](Column column, CodedString text) {
            CtlTextSetColor(AddText(column, StyleOf(column), text), color);
        };
        add(kName, NameText(party, row.kind));
        if (row.kind == AtnListKind::kEntries) return;
        const auto [wins, losses, draws, byes, tieBreak, points] =
            row.group == kAtnThisRound ? party.valuesInGroup : party.values;
        add(kPosition, party.position ? TextEncodeNumber(party.position) : TextEncodeId(kTextNoPosition));
        add(kRecord, TextEncodeFormat(kTextRecord, {{kNum1, wins + byes}, {kNum2, losses}, {kNum3, draws}}));
        // A tie-break above 999 loses its last digits.
        const std::u16string digits = CtlFormatShort(u"%03u", tieBreak).substr(0, 3);
        add(kPoints, TextEncodeFormat(kTextPoints, {{kNum1, points}, {kStr1, digits.c_str()}}));
        add(kState, TextEncodeId(kStates[party.state < std::size(kStates) ? party.state : 0]));
    }
    static CodedString NameText(const MsTournamentRow& party, AtnListKind kind) {
        const CodedString name =
            party.tag.empty()
                ? TextEncodePlain(party.name.c_str())
                : TextEncodeFormat(kTextTagged, {{kStr1, party.name.c_str()}, {kStr2, party.tag.c_str()}});
        if (RatingOf(party)) return TextEncodeFormat(kTextRated, {{kCoded1, name}, {kNum1, RatingOf(party)}});
        return kind == AtnListKind::kEntries ? name : TextEncodeFormat(kTextUnrated, {{kCoded1, name}});
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {measure.width, 32}; }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        if (m_slot < AtnPartyListEntry::kUnpaired) {
            stack.Gap(kMarginsLeft, 11);
            stack.Gap(m_slot % 2 ? kMarginsBottom : kMarginsTop, 4);
        }
        PlaceColumns(*this, stack);
    }
    // The first row of a pair draws the band and the bracket for both rows.
    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kFileBracket = 294240, kLayerBracket = 2;  // above the band
        constexpr ImgRect kBracket = {16, 0, 48, 64};                 // is drawn wider than it is
        const bool isFirstOfPair = m_slot == 0 || m_slot == 2;
        if (!isFirstOfPair) return;
        if (paint.Wants(kFrLayerFace))
            GmPaintBand(Frame(), {4, -paint.height, paint.width - 4, paint.height},
                        m_slot == 0 ? 0x40FFFFFF : 0x20FFFFFF);
        const float top = paint.height - 3;
        if (paint.Wants(kLayerBracket))
            FrameContentAddTexture(Frame(), {0, -top, 48, top}, {FileIdToName(kFileBracket), {64, 64}}, kBracket,
                                   kLayerBracket);
    }

    uint32_t m_slot = AtnPartyListEntry::kUnpaired;
};

struct GroupData {
    std::span<const MsTournamentRow> parties;
    std::span<const AtnPartyListEntry> sorted;
    AtnListKind kind;
};

// A group of parties. The frame's id is its AtnGroup.
class AtnPartyCategory : public UiStackWindow {
    enum Child : int32_t { kHeader, kRows };
    enum : TextId { kTextThisRound = 73507, kTextStandings = 73508, kTextStandingsSoFar = 73509 };

    void OnCreate(UserWord param) override {
        const auto& group = *reinterpret_cast<const GroupData*>(param);
        FrameIgnoreMouse(Frame());
        if (Group() != kAtnEntrants) {
            const TextId title = Group() == kAtnThisRound             ? kTextThisRound
                                 : group.kind == AtnListKind::kRounds ? kTextStandingsSoFar
                                                                      : kTextStandings;
            UiGroupHeaderSetOpen(
                FrameCreate(Frame(), kUiStacked, kHeader, UiCtlGroupHeaderProc, UserWord(TextEncodeId(title))),
                IsOpen());
        }
        const HFrame rows = FrameIgnoreMouse(FrameCreate(Frame(), kUiStacked, kRows, CtlFrameListProc));
        for (const AtnPartyListEntry& entry : group.sorted) {
            const RowData row = {group.parties[entry.index], Group(), group.kind, entry.slot};
            CtlFrameListAddItem(rows, {0, int32_t(entry.index), UiWindowProc<PartyRow>, UserWord(&row)});
        }
        FrameShow(rows, IsOpen());
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kHeader || notify.code != kUiHeaderToggled || !Get(kRows)) return;
        PrefSetFlag(CollapsedFlag(), !notify.data);
        FrameShow(Get(kRows), IsOpen());
        Rearrange();
    }
    void StackChildren(UiStack& stack) const override {
        stack.Gap(kMarginsTop, 4);
        for (Child part : {kHeader, kRows}) stack.Place(Get(part), kUiFullRow);
    }

    AtnGroup Group() const { return AtnGroup(FrameGetId(Frame())); }
    uint32_t CollapsedFlag() const {
        constexpr PrefFlag kPrefHideThisRound{0}, kPrefHideStandings{1};
        return Group() == kAtnStandings ? kPrefHideStandings : kPrefHideThisRound;
    }
    bool IsOpen() const { return Group() == kAtnEntrants || !PrefGetFlag(CollapsedFlag()); }
};

class AtnPartyList : public GmWindow {
    enum Child : int32_t { kGroups, kNobody };
    enum : TextId { kTextNoEntrants = 61758, kTextNoParties = 61759 };

    void OnCreate(UserWord) override {
        const CtlViewChild groups = {0, CtlFrameListProc};
        FrameCreate(Frame(), kFrFillsParent | kCtlViewHasBarRight, kGroups, UiViewProc, UserWord(&groups));
        FrameHandlerPush(Get(kGroups), UiCtlImageBorderProc, kUiBorderIsPlain);
        CtlViewSetHeader(Get(kGroups), {0, UiWindowProc<Header>});
        CtlTextSetColor(AddText(kNobody, kFrFillsParent | kCtlTextIsCentered | kCtlTextIsMiddle), kUiQuietText);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == AtnPartyListShow) Show(AtnPartyListShow.Read(data));
        return true;
    }
    void Show(const MsTournamentListRef& shown) const {
        const MsTournament& tournament = *MsCliTournamentGet(shown.id);
        const AtnListKind kind = AtnTournamentListKind(tournament);
        std::vector<MsTournamentRow> parties;
        while (const auto* party = MsCliTournamentGetRow(shown.id, shown.list, uint32_t(parties.size())))
            parties.push_back(*party);

        CtlFrameListClear(Get(kGroups));
        HeaderSetForGuilds(CtlViewGetHeader(Get(kGroups)), tournament.kind == MsTournament::kForGuildHalls);
        CtlViewShowHeader(Get(kGroups), !parties.empty() && kind != AtnListKind::kEntries);
        CtlTextSetText(Get(kNobody), TextEncodeId(kind == AtnListKind::kEntries ? kTextNoEntrants : kTextNoParties));
        FrameShow(Get(kNobody), parties.empty());

        const auto add = [&](AtnGroup id, AtnSort sort) {
            const std::vector<AtnPartyListEntry> sorted = AtnSortParties(parties, id, sort);
            const GroupData group = {parties, sorted, kind};
            if (!sorted.empty())
                CtlFrameListAddItem(Get(kGroups), {0, id, UiWindowProc<AtnPartyCategory>, UserWord(&group)});
        };
        const AtnSort chosen = AtnSort(PrefGetValue(kPrefAutoTournPartySort));
        switch (kind) {
            case AtnListKind::kEntries: return add(kAtnEntrants, kAtnPlain);
            case AtnListKind::kFirstRound: return add(kAtnThisRound, chosen);
            case AtnListKind::kRounds: add(kAtnThisRound, chosen); return add(kAtnStandings, kAtnPlain);
            case AtnListKind::kLastRound: return add(kAtnStandings, chosen);
        }
    }
};

}  // namespace

std::vector<AtnPartyListEntry> AtnSortParties(std::span<const MsTournamentRow> parties, AtnGroup group, AtnSort sort) {
    constexpr uint32_t kStateOut = 5;
    std::vector<AtnPartyListEntry> sorted, unpaired;
    std::vector<bool> isListed(parties.size());
    for (uint32_t index = 0; index < parties.size(); ++index) {
        const MsTournamentRow& party = parties[index];
        if (isListed[index] || (group == kAtnThisRound && !PlaysThisRound(party))) continue;
        const uint32_t other = uint32_t(party.opponent);  // no opponent (-1) becomes an index beyond all parties
        const bool areOpponents =
            other < parties.size() && other != index && uint32_t(parties[other].opponent) == index;
        // Two parties that are both out no longer play each other.
        const bool areBothOut = areOpponents && party.state == kStateOut && parties[other].state == kStateOut;
        if (sort == kAtnPaired && areOpponents && !areBothOut) {
            for (uint32_t paired : {index, other}) sorted.push_back({paired, uint32_t(sorted.size() % 4)});
            isListed[other] = true;
        } else {
            unpaired.push_back({index, AtnPartyListEntry::kUnpaired});
        }
    }
    sorted.insert(sorted.end(), unpaired.begin(), unpaired.end());
    return sorted;
}

UserWord AtnPartyListProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtnPartyList>(msg, data, result);
}
