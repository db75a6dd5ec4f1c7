#include "Ui/Controls/UiCtlDistrict.h"

#include <optional>
#include <set>

#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Const/ConstMission.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Net/Client/District.h"
#include "Net/Client/GcLogin.h"
#include "Net/Client/GcTravel.h"
#include "Settings/Pref.h"
#include "Ui/Controls/UiDistrictCounts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiStack.h"

namespace {

using Choice = UiDistrictChoice;

constexpr float kListHeight = 150;
constexpr TextId kTextAnyDistrict = 68155, kTextDistrict = 68157;

// The dialog doesn't list regions. The player chooses a group and a language, and these determine the region.
enum Group : uint32_t { kAmerica, kChinaNorth, kChinaSouth, kAsia, kEurope, kInternational };
// All groups in Asia have the same name, since the dialog offers each player at most one of them.
constexpr TextId kGroupNames[] = {68161, 68162, 68162, 68162, 68163, 68164};
constexpr uint32_t kEuropeanLanguages[] = {0, 2, 3, 4, 5, 9, 10}, kOneLanguage[] = {0};  // values of OsLanguage
struct Region {
    // Regions with a language of their own store English for their districts.
    uint32_t ShownLanguage(uint32_t stored) const { return ownLanguage ? ownLanguage : stored; }
    bool IsOpen() const { return DistrictRegionsCompatible(GcGetHomeRegion(), id); }
    int32_t id;
    Group group;
    uint32_t ownLanguage = 0;  // the only language, if it isn't English; 0: see `languages`
    std::span<const uint32_t> languages = kOneLanguage;
};
constexpr Region kRegions[] = {
    {0, kAmerica},       {1, kAsia, 1},       {2, kEurope, 0, kEuropeanLanguages}, {3, kAsia, 6}, {4, kAsia, 8},
    {5, kChinaSouth, 7}, {6, kChinaNorth, 7}, {kGcAnyRegion, kInternational}};

const Region* FindRegion(int32_t id) {
    const Region* found = std::ranges::find(kRegions, id, &Region::id);
    return found == std::end(kRegions) ? nullptr : found;
}
const Region& GetRegion(int32_t id) { return FindRegion(id) ? *FindRegion(id) : kRegions[0]; }

uint32_t StoredLanguage(int32_t region, uint32_t language) {
    return uint32_t(DistrictLanguageForRegion(region, OsLanguage(language)));
}

bool IsSame(const Choice& a, const Choice& b) {
    return std::tie(a.map, a.region, a.language, a.number) == std::tie(b.map, b.region, b.language, b.number);
}
std::optional<uint32_t> KnownDistrictCount(const Choice& choice) {
    if (UiDistrictCountsQuery(choice.map, choice.region) == UiMapDistrictCountState::kUnknown) return {};
    return UiDistrictCountsGet(choice.map, choice.region, choice.language);
}
uint32_t ListedDistrictCount(const Choice& choice) {
    constexpr uint32_t kMost = 0xFFF;  // the highest number that fits into an Entry
    return std::clamp(KnownDistrictCount(choice).value_or(1), 1u, kMost);
}
bool IsDistrictCountFresh(const Choice& choice) {
    return UiDistrictCountsQuery(choice.map, choice.region) == UiMapDistrictCountState::kFresh;
}
CodedString NumberText(uint32_t number) {
    return number ? TextEncodeFormat(kTextDistrict, {{kNum1, number}}) : TextEncodeId(kTextAnyDistrict);
}
std::optional<uint32_t> SelectedValue(HFrame list) {
    const int32_t index = CtlDropListGetSelection(list);
    return index < 0 ? std::nullopt : std::optional(CtlDropListGetItemValue(list, index));
}

class Selector : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlDlgProc;
        *query.style |= kFrTopLevel;
    }

private:
    enum Child { kAccept, kCancel, kNumbers, kLanguages, kGroups };

    void OnCreate(UserWord) override {
        constexpr TextId kTextTravel = 687, kTextChoose = 35;
        auto addButton = [&](Child id, uint32_t key, TextId text) {
            const HFrame button =
                FrameCreate(Frame(), kUiStacked | kUiBtnHasFace | key, id, UiCtlBtnProc, UserWord(TextEncodeId(text)));
            FrameHandlerSetFlags(button, UiCtlBtnProc, kUiBtnIsWide, 0);
        };
        addButton(kAccept, kCtlBtnTakesEnter,
                  FrameGetStyle(Frame(), kUiDistrictDlgButtonSaysTravel) ? kTextTravel : kTextChoose);
        addButton(kCancel, kCtlBtnTakesEscape, kTextCancel);
        for (Child id : {kNumbers, kLanguages, kGroups}) FrameCreate(Frame(), kUiStacked, id, UiCtlDropListProc);
        CtlDropListSetMaxHeight(Get(kNumbers), kListHeight);
        Listen(kUiMapDistrictCountArrived, &Selector::OnCounts);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != UiDistrictSetChoice) return false;
        const Choice choice = UiDistrictSetChoice.Read(data);
        const Region& region = GetRegion(choice.region);
        m_map = choice.map;
        m_isWaiting = false;
        FillGroups(region.group);
        FillLanguages(region.ShownLanguage(choice.language));
        FillNumbers(choice.number);
        return true;
    }

    Choice Selection() const {
        const uint32_t group = SelectedValue(Get(kGroups)).value_or(0);
        const uint32_t language = SelectedValue(Get(kLanguages)).value_or(0);
        const Region* region = std::ranges::find_if(
            kRegions, [&](const Region& r) { return r.group == group && r.ShownLanguage(language) == language; });
        const int32_t id = region == std::end(kRegions) ? GcGetHomeRegion() : region->id;
        return {m_map, id, StoredLanguage(id, language), SelectedValue(Get(kNumbers)).value_or(0)};
    }

    // CtlDropListFindValue also selects the item that it finds.
    static void Select(HFrame list, uint32_t value) {
        if (!CtlDropListFindValue(list, value)) CtlDropListSelect(list, 0);
    }
    void FillGroups(Group wanted) {
        const HFrame list = Get(kGroups);
        CtlDropListClear(list);
        for (Group group : {kAmerica, kEurope, kAsia, kChinaNorth, kChinaSouth, kInternational})
            if (std::ranges::any_of(kRegions, [&](const Region& r) { return r.group == group && r.IsOpen(); }))
                CtlDropListAddItem(list, {TextEncodeId(kGroupNames[group]), group});
        if (!CtlDropListFindValue(list, wanted)) Select(list, GetRegion(GcGetCurrentRegion()).group);
    }
    void FillLanguages(uint32_t wanted) {
        const HFrame list = Get(kLanguages);
        const uint32_t group = SelectedValue(Get(kGroups)).value_or(0);
        std::set<uint32_t> languages;
        for (const Region& region : kRegions)
            if (region.group == group && region.IsOpen())
                for (uint32_t language : region.languages) languages.insert(region.ShownLanguage(language));
        CtlDropListClear(list);
        for (uint32_t language : languages)
            CtlDropListAddItem(
                list, {TextEncodeId(group == kInternational ? kTextUnknown : LangGetNameId(language)), language});
        Select(list, wanted);
        FrameShow(list, group != kInternational);
        FrameInvalidateLayout(Frame());
    }
    // If `addsWanted` is true, lists the wanted district even if its number is higher than the known count.
    void FillNumbers(uint32_t wanted, bool addsWanted = true) {
        const HFrame list = Get(kNumbers);
        const uint32_t count = ListedDistrictCount(Selection());
        CtlDropListClear(list);
        for (uint32_t number = 0; number <= count; ++number) CtlDropListAddItem(list, {NumberText(number), number});
        if (addsWanted && wanted > count) CtlDropListAddItem(list, {NumberText(wanted), wanted});
        Select(list, wanted);
        EnableLists();
    }
    void EnableLists() const {
        for (Child id : {kNumbers, kLanguages, kGroups})
            FrameEnable(Get(id), !m_isWaiting && CtlDropListGetCount(Get(id)) > 1);
    }

    // Fills the list, and opens it again. CtlDropListOpen doesn't send kCtlDropListOpened.
    void OpenNumbers() {
        const Choice choice = Selection();
        CtlDropListClose(Get(kNumbers));
        FillNumbers(choice.number);
        CtlDropListOpen(Get(kNumbers));
    }
    void AskForCounts() {
        const Choice choice = Selection();
        CtlDropListClose(Get(kNumbers));
        m_isWaiting = true;
        EnableLists();
        UiDistrictCountsRequest(choice.map, choice.region);
    }
    void OnCounts(const UiDistrictCountsKey& key) {
        const bool isSelected = key == UiDistrictCountsKey{m_map, Selection().region};
        if (!isSelected || !m_isWaiting) return;
        m_isWaiting = false;
        OpenNumbers();
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kNumbers && notify.code == kCtlDropListOpened) {
            if (IsDistrictCountFresh(Selection())) return OpenNumbers();
            return AskForCounts();
        }
        const bool isButton = notify.childId == kAccept || notify.childId == kCancel;
        const uint32_t choosing = isButton ? uint32_t(kCtlBtnActivated) : uint32_t(kCtlDropListChosen);
        if (notify.code != choosing) return;
        if (notify.childId == kGroups) FillLanguages(SelectedValue(Get(kLanguages)).value_or(0));
        constexpr bool kOnlyKnown = false;
        if (notify.childId == kGroups || notify.childId == kLanguages) FillNumbers(Selection().number, kOnlyKnown);
        const Choice choice = Selection();
        if (isButton)
            Finish(notify.childId == kAccept ? kUiDistrictDlgAccepted : kUiDistrictDlgCancelled, choice);
        else
            CtlNotify(Frame(), kUiDistrictDlgChanged, UserWord(&choice));
    }
    void Finish(UiDistrictDlgNotify code, const Choice& choice) const {
        CtlNotify(Frame(), code, UserWord(&choice));
        FrameDestroy(Frame());  // unless the parent has done so
    }

    // The lists never shrink, so that nothing jumps while the player chooses.
    void OnMeasure(const FrMeasure& measure) override {
        Vec2 lists = {0, 0};
        for (Child id : {kNumbers, kLanguages, kGroups}) {
            const Vec2 size = FrameMeasure(Get(id), measure.Available());
            m_widths[id] = std::max(m_widths[id], size.x);
            lists = {lists.x + m_widths[id], std::max(lists.y, size.y)};
        }
        const Vec2 accept = FrameMeasure(Get(kAccept), {}), cancel = FrameMeasure(Get(kCancel), {});
        *measure.wanted = {std::max(lists.x, accept.x + cancel.x), lists.y + std::max(accept.y, cancel.y)};
    }
    void OnArrange(const FrArrange& arrange) override {
        float right = arrange.width, strip = 0;
        for (Child id : {kCancel, kAccept}) {
            const Vec2 size = FrameMeasure(Get(id), {});
            right -= size.x;
            FrameSetRect(Get(id), {right, 0}, size);
            strip = std::max(strip, size.y);
        }
        right = arrange.width;
        for (Child id : {kNumbers, kLanguages, kGroups}) {
            if (!FrameIsVisible(Get(id))) continue;
            const float width = id == kGroups ? std::max(right, 0.0f) : m_widths[id];
            right -= width;
            FrameSetRect(Get(id), {right, strip}, {width, std::max(arrange.height - strip, 0.0f)});
        }
    }

    uint32_t m_map = kMapNone;
    bool m_isWaiting = false;
    float m_widths[kGroups + 1] = {};
};

// An entry of the short list. The function Code packs an entry into the value of the list's item.
struct Entry {
    enum Kind : uint32_t { kAny, kAnyAndSelector, kSelector, kNumbered };  // Fill adds no kAnyAndSelector

    static Entry Of(const Choice& c) { return {c.number ? kNumbered : kAny, c.region, c.language, c.number}; }
    static Entry Read(uint32_t code) {
        // int8_t restores the sign of kGcAnyRegion.
        return {Kind(code >> 12 & 0xF), int8_t(code >> 24), code >> 16 & 0xFF, code & 0xFFF};
    }
    uint32_t Code() const { return uint32_t(region) << 24 | (language & 0xFF) << 16 | kind << 12 | (number & 0xFFF); }
    CodedString Text() const {
        constexpr TextId kTextEntry = 68159, kTextPlace = 68160, kTextAnother = 68165;
        if (kind == kSelector) return TextEncodeId(kTextAnother);
        const Region& where = GetRegion(region);
        CodedString place = TextEncodeId(kGroupNames[where.group]);
        if (where.group != kInternational)
            place = TextEncodeFormat(
                kTextPlace, {{kCoded1, place}, {kCoded2, TextEncodeId(LangGetNameId(where.ShownLanguage(language)))}});
        return TextEncodeFormat(kTextEntry, {{kCoded1, place}, {kCoded2, NumberText(number)}});
    }

    Kind kind;
    int32_t region = kDistrictRegions;  // none
    uint32_t language = kNoDistrictLanguage;
    uint32_t number = 0;
};

class Drop : public UiWindow {
    enum Child { kList, kSelectorDialog, kQuestion };
    enum Busy : uint32_t { kCounting = 1, kTravelling = 2, kSelecting = 4, kAsking = 8 };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        m_list = FrameCreate(Frame(), kUiStacked, kList, UiCtlDropListProc);
        CtlDropListSetMaxHeight(m_list, kListHeight);
        Listen(kPartyRequestFailed, [this] { GiveUp(kTravelling); });
        Listen(kUiConnectCancelled, [this] { GiveUp(kTravelling); });
        Listen(kPartyEnteringChanged, [this](bool isEntering) {
            if (!isEntering) GiveUp(kTravelling);
        });
        Listen(kUiMapDistrictCountArrived, [this](const UiDistrictCountsKey& key) {
            if (!(m_busy & kCounting) || key != UiDistrictCountsKey{m_current.map, m_current.region}) return;
            SetBusy(kCounting, false);
            Reopen();
        });
    }
    void OnEnable(bool) override { EnableList(); }
    void SetBusy(uint32_t bit, bool isOn) {
        m_busy = isOn ? m_busy | bit : m_busy & ~bit;
        EnableList();
    }
    void EnableList() const { FrameEnable(m_list, FrameIsEnabled(Frame()) && !m_busy); }
    void GiveUp(Busy what) {
        SetBusy(what, false);
        ShowChoice(m_current);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != UiDistrictSetChoice) return false;
        Choice choice = UiDistrictSetChoice.Read(data);
        choice.region = GetRegion(choice.region).id;  // an unknown region becomes the first one
        choice.language = StoredLanguage(choice.region, choice.language);
        if (IsSame(choice, m_current)) return true;
        if (choice.map != m_current.map || choice.region != m_current.region) SetBusy(kCounting, false);
        m_current = choice;
        CtlDropListClose(m_list);
        Fill();
        // While the list is busy, it keeps showing what the player has chosen.
        if (FrameIsEnabled(m_list)) ShowChoice(choice);
        return true;
    }
    void ShowChoice(const Choice& choice) {
        if (IsSame(m_shown, choice)) return;
        m_shown = choice;
        Fill();
        CtlDropListFindValue(m_list, Entry::Of(choice).Code());
    }

    bool HasOtherPlaces() const {
        const bool isInternationalMap =
            m_current.map < kConstMaps && ConstMissionGet(m_current.map).type == kMapTypeInternational;
        if (isInternationalMap && GetRegion(kGcAnyRegion).IsOpen()) return false;
        return std::ranges::any_of(kRegions, [&](const Region& region) {
            return region.IsOpen() && (region.id != m_current.region || region.languages.size() > 1);
        });
    }
    // A shortcut. From international districts, it leads back to the player's last other district; from all others, to
    // the international ones.
    std::optional<Entry> Favourite() const {
        if (m_current.region != kGcAnyRegion) {
            if (!GetRegion(kGcAnyRegion).IsOpen()) return {};
            return Entry{Entry::kAny, kGcAnyRegion, 0};
        }
        const uint32_t language = PrefGetValue(kPrefDistrictLastVisitedNonInternationalLanguage);
        const Region* last = FindRegion(int32_t(PrefGetValue(kPrefDistrictLastVisitedNonInternationalRegion)));
        // That region may be closed by now, or lack the language.
        if (last && last->IsOpen() && language == StoredLanguage(last->id, language))
            return Entry{Entry::kAny, last->id, language};
        const int32_t home = GcGetHomeRegion();
        return Entry{Entry::kAny, home, StoredLanguage(home, UiLanguageGet(UiLanguageKind::kText))};
    }

    void Fill() {
        if (m_current.map == kMapNone && m_current.language == kNoDistrictLanguage)
            return;  // before UiDistrictSetChoice
        const auto selected = SelectedValue(m_list);
        std::set<uint32_t> listed;
        auto add = [&](const Entry& entry) {
            if (listed.insert(entry.Code()).second) CtlDropListAddItem(m_list, {entry.Text(), entry.Code()});
        };
        CtlDropListClear(m_list);
        const auto [map, region, language, number] = m_current;
        for (uint32_t n = 0, count = ListedDistrictCount(m_current); n <= count; ++n)
            add(Entry::Of({map, region, language, n}));
        add(Entry::Of(m_current));
        if (m_shown.map != kMapNone) add(Entry::Of(m_shown));
        for (uint32_t other : GetRegion(region).languages)
            if (other == uint32_t(OsLanguage::kEnglish) || other == UiLanguageGet(UiLanguageKind::kText))
                add({Entry::kAny, region, other});
        if (HasOtherPlaces()) {
            if (const auto favourite = Favourite()) add(*favourite);
            add({Entry::kSelector});
        }
        if (!selected || !CtlDropListFindValue(m_list, *selected))
            CtlDropListFindValue(m_list, Entry::Of(m_current).Code());
    }
    void Reopen() {
        CtlDropListClose(m_list);
        Fill();
        CtlDropListOpen(m_list);
    }

    void OnOpened() {
        if (IsDistrictCountFresh(m_current)) return Reopen();
        CtlDropListClose(m_list);
        SetBusy(kCounting, true);
        UiDistrictCountsRequest(m_current.map, m_current.region);
    }
    void OnChosen(const Entry& entry) {
        const Choice choice = entry.kind == Entry::kSelector
                                  ? Choice{m_current.map, m_current.region, m_current.language, 0}
                                  : Choice{m_current.map, entry.region, entry.language, entry.number};
        ShowChoice(choice);
        if (entry.kind == Entry::kSelector || entry.kind == Entry::kAnyAndSelector) {
            const uint32_t style = kFrModal | (Travels() ? kUiDistrictDlgButtonSaysTravel : 0);
            UiDistrictSetChoice(FrameCreate(Frame(), style, kSelectorDialog, UiCtlDistrictDlgProc), choice);
            return SetBusy(kSelecting, true);
        }
        if (!Travels()) return Accept(choice);
        const Choice here = {MsCliGetMapId(), GcGetCurrentRegion(), uint32_t(MsCliGetDistrictLanguage()),
                             uint32_t(MsCliGetDistrictNumber())};
        if (!IsSame(choice, here)) Ask();
    }
    void Ask() {
        constexpr TextId kTextQuestion = 1144;
        UiAsk(Frame(), kQuestion, TextEncodeId(kTextQuestion));
        SetBusy(kAsking, true);
    }
    void Accept(Choice choice) {
        SetBusy(kSelecting | kAsking, false);
        if (Travels()) {
            SetBusy(kTravelling, true);
            return FrameBroadcast(kUiTravelToDistrict, choice);
        }
        if (KnownDistrictCount(choice) == 0u)
            choice.number = 0;  // there is no district that the number could stand for
        FrameNotifyParent(Frame(), kUiDistrictChosen, &choice);
    }
    bool Travels() const { return FrameGetStyle(Frame(), kUiDistrictTravels); }

    void OnChildNotify(const FrNotify& notify) override {
        auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        if (is(kList, kCtlDropListOpened)) OnOpened();
        if (is(kList, kCtlDropListChosen) && SelectedValue(m_list)) OnChosen(Entry::Read(*SelectedValue(m_list)));
        if (is(kSelectorDialog, kUiDistrictDlgAccepted)) Accept(FrameData<Choice>(notify.data));
        if (is(kSelectorDialog, kUiDistrictDlgChanged)) ShowChoice(FrameData<Choice>(notify.data));
        if (is(kSelectorDialog, kUiDistrictDlgCancelled)) GiveUp(kSelecting);
        if (is(kQuestion, kDlgMsgYes)) Accept(m_shown);
        if (is(kQuestion, kDlgMsgNo)) GiveUp(kAsking);
    }

    void OnArrange(const FrArrange& arrange) override {
        const Vec2 size = FrameMeasure(m_list, arrange.ClientSize());
        FrameSetRect(m_list, {0, 0}, {FrameGetStyle(Frame(), kUiDistrictFillsWidth) ? arrange.width : size.x, size.y});
    }
    void OnMeasure(const FrMeasure& measure) override {
        // Asks for the whole width, even without kUiDistrictFillsWidth.
        *measure.wanted = {measure.width, FrameMeasure(m_list, measure.Available()).y};
    }

    HFrame m_list = 0;
    Choice m_current = {kMapNone, 0, kNoDistrictLanguage, 0};
    Choice m_shown = m_current;  // the choice that the list shows
    uint32_t m_busy = 0;
};

}  // namespace

UserWord UiCtlDistrictDropProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Drop>(msg, data, result);
}
UserWord UiCtlDistrictDlgProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Selector>(msg, data, result);
}
