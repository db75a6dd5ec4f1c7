// The general options: languages, the chat filter, and switches.
#include "Net/Client/GcLogin.h"
#include "Platform/OsLocale.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Options/UiOptionsPage.h"

namespace {

using enum UiLanguageKind;

struct Switch {
    const char16_t* name;
    TextId text;
    PrefFlag flag;
    bool isInverted = false;  // the box is checked while the flag is off
};
constexpr Switch kSwitches[] = {
    {u"CheckMouseDisableAction", 1392, kPrefMouseActs, true},
    {u"CheckMouseDisableWalk", 1393, kPrefMouseWalks, true},
    {u"CheckMouseInvertVertical", 1394, kPrefMouseInvertVertical},
    {u"CheckShowKoreanRatings", 73953, kPrefShowKoreanRatings},
    {u"CheckSkillDescriptionUseConciseText", 76863, kPrefConciseText},
    {u"CheckIgnoreNonFriendWhispers", 100269, kPrefOnlyFriendsWhisper},
    {u"CheckSkillEffectDisableTip", 55297, kPrefHideEffectTips},
    {u"CheckSkillHotkeyDisableTip", 55110, kPrefHideHotkeyTips},
    {u"CheckTargetEnableAutoForCombat", 73529, kPrefTargetInFront},
    {u"CheckTargetEnableAutoForNonCombat", 73530, kPrefTargetNearest},
    {u"CheckTargetHighlight", 1405, kPrefNameAllInMatches},
    {u"CheckTargetTagDistanceFadeEnable", 78225, kPrefKeepFarNameTags, true},
    {u"CheckWalkDoubleTap", 1415, kPrefWalkDoubleTap},
    {u"CheckWindowDisableClose", 55111, kPrefEscapeKeepsWindows},
    {u"CheckFloaterSkillShowText", 56289, kPrefShowSkillsInFloaters},
};

class General : public UiOptionsPage {
    enum Child {
        kHeader,
        kTextLabel,
        kTextList,
        kAudioLabel,
        kAudioList,
        kFilterLabel,
        kFilterList,
        kFirstSwitch,
        kScaleLabel = kFirstSwitch + int32_t(std::size(kSwitches)),
        kScale,
        kRefusal
    };
    static constexpr uint32_t kStrictestFilter = 2;
    static constexpr uint32_t kLikeText = 0xFFFF;  // the audio list's first item: the same language as the texts

    void OnCreate(UserWord isFilterLocked) override {
        constexpr TextId kTextHeader = 38702, kTextTextLanguage = 1377, kTextAudioLanguage = 56290, kTextFilter = 1378,
                         kTextFloaterScale = 31686;
        AddHeader(kHeader, kTextHeader, u"HeaderText");
        AddLabel(kTextLabel, kTextTextLanguage, u"LanguagesText");
        AddDropList(kTextList, u"LanguagesDropList");
        AddLabel(kAudioLabel, kTextAudioLanguage, u"LanguagesAudioText");
        AddDropList(kAudioList, u"LanguagesAudioDropList");
        AddLabel(kFilterLabel, kTextFilter, u"FilterText");
        m_isFilterLocked = isFilterLocked;
        AddFilter();
        for (int32_t id = kFirstSwitch; const Switch& option : kSwitches) {
            if (option.flag != kPrefShowKoreanRatings || GcGetHomeRegion() == kGcRegionKorea)
                AddCheckBox(id, option.text, option.name);
            ++id;
        }
        ShowAccountOptions();
        AddLabel(kScaleLabel, kTextFloaterScale, u"FloaterScaleLabel");
        CtlSliderSetValue(AddSlider(kScale, 100, u"FloaterScaleSlider"), int32_t(PrefGetValue(kPrefFloaterScale)));
        RequestOwnNames();
        FillLanguages();
        FrameSetForm(Frame(), u"Options-General");
        for (uint32_t code : {kFrPosted, kFrLanguageChanged}) FrameSubscribe(Frame(), code);
    }

    void AddFilter() const {
        constexpr TextId kTextFirstLevel = 1379;
        const HFrame list = AddDropList(kFilterList, u"FilterDropList");
        for (uint32_t level = 0; level <= kStrictestFilter; ++level)
            CtlDropListAddItem(list, {TextEncodeId(kTextFirstLevel + level), level});
    }

    // Shows the options that are kept with the account. They can't be changed before the login, which replaces them.
    void ShowAccountOptions() const {
        const bool hasAccount = UiGetState() != UiState::kLogin || GcAuthLoggedIn();
        const bool isFilterRequired = PrefGetChatFilterLevel() > kStrictestFilter;  // in China
        CtlDropListFindValue(Get(kFilterList), std::min(PrefGetChatFilterLevel(), kStrictestFilter));
        FrameEnable(Get(kFilterList), hasAccount && !m_isFilterLocked && !isFilterRequired);
        for (int32_t id = kFirstSwitch; const Switch& option : kSwitches) {
            if (const HFrame box = Get(id++)) {
                CtlBtnSetChecked(box, bool(PrefGetFlag(option.flag)) != option.isInverted);
                FrameEnable(box, hasAccount);
            }
        }
    }
    void OnPostedMessage(const FrPosted& posted) override {
        if (GcPosted(posted.id) == GcPosted::kLoginState) ShowAccountOptions();
    }

    // Requests the name of each language in that language, so that players find their own even if they can't read the
    // current one.
    void RequestOwnNames() {
        const uint32_t current = TextGetLanguage();
        for (uint32_t language = 0; language < m_ownNames.size(); ++language) {
            TextSetLanguage(language);
            FrameRequestText(Frame(), TextEncodeId(LangGetNameId(language)), language);
        }
        TextSetLanguage(current);
    }
    bool HasAllNames() const { return std::ranges::none_of(m_ownNames, &std::u16string::empty); }
    void OnTextReady(const FrTextReady& ready) override {
        m_ownNames.at(ready.item) = ready.text;
        if (HasAllNames()) FillLanguages();
    }
    void OnLanguageChanged(const FrLanguage&) override { FillLanguages(); }

    CodedString NameOf(uint32_t language) const {
        constexpr TextId kTextBothNames = 71289;
        const CodedString name = TextEncodeId(LangGetNameId(language));
        // kLanguageLast isn't in m_ownNames.
        if (language >= m_ownNames.size() || language == UiLanguageGet(kText) || m_ownNames[language].empty())
            return name;
        return TextEncodeFormat(kTextBothNames, {{kCoded1, name}, {kStr2, m_ownNames[language].c_str()}});
    }
    void FillLanguages() {
        constexpr TextId kTextLikeText = 56291;
        // Only players in China have texts in simplified Chinese, and they can't choose another language.
        constexpr auto kSimplifiedChinese = uint32_t(OsLanguage::kSimplifiedChinese);
        constexpr auto kLastSpoken = uint32_t(OsLanguage::kSpanish);  // the later languages have no speech
        const HFrame texts = Get(kTextList), voices = Get(kAudioList);
        for (HFrame list : {texts, voices}) {
            CtlDropListClear(list);
            FrameEnable(list, HasAllNames());
        }
        CtlDropListAddItem(voices, {TextEncodeId(kTextLikeText), kLikeText});
        for (uint32_t place = 0; place < LangGetCount(); ++place) {
            const uint32_t language = LangGetPreferred(place);
            if (language != kSimplifiedChinese && UiLanguageCheckAvailable(language, kText))
                CtlDropListAddItem(texts, {NameOf(language), language});
            if (language <= kLastSpoken && UiLanguageCheckAvailable(language, kAudio))
                CtlDropListAddItem(voices, {NameOf(language), language});
        }
        SelectLanguages();
    }
    void SelectLanguages() const {
        CtlDropListFindValue(Get(kTextList), UiLanguageGet(kText));
        CtlDropListFindValue(Get(kAudioList),
                             PrefGetFlag(kPrefLanguageAudioMatchText) ? kLikeText : UiLanguageGet(kAudio));
    }

    bool TrySet(uint32_t language, UiLanguageKind kind) const {
        constexpr TextId kTextOfAnotherRegion = 1382, kTextNotInStore = 40930;
        if (language == UiLanguageGet(kind)) return true;
        UiLanguageRefusal reason = kUiLanguageUnexplained;
        if (UiLanguageTrySet(language, kind, &reason)) return true;
        if (reason == kUiLanguageOnlyForChina || reason == kUiLanguageNotInStore)
            UiMessageDialogCreate(
                Frame(), kRefusal,
                TextEncodeFormat(reason == kUiLanguageNotInStore ? kTextNotInStore : kTextOfAnotherRegion,
                                 {{kCoded1, TextEncodeId(LangGetNameId(language))}}));
        return false;
    }
    // If there is no speech in the language of the texts, LangPickValid chooses another one.
    void ChooseText(uint32_t language) const {
        if (TrySet(language, kText) && PrefGetFlag(kPrefLanguageAudioMatchText))
            UiLanguageTrySet(LangPickValid(language), kAudio);
        SelectLanguages();
    }
    void ChooseAudio(uint32_t language) const {
        const bool follows = language == kLikeText;
        if (TrySet(follows ? LangPickValid(UiLanguageGet(kText)) : language, kAudio))
            PrefSetFlag(kPrefLanguageAudioMatchText, follows);
        SelectLanguages();
    }

    void OnChildNotify(const FrNotify& notify) override {
        const int32_t id = notify.childId;
        if (id >= kFirstSwitch && id < kScaleLabel && IsToggle(notify)) {
            const Switch& option = kSwitches[id - kFirstSwitch];
            PrefSetFlag(option.flag, (notify.code == kCtlBtnChecked) != option.isInverted);
        }
        if (id == kScale && notify.code == kCtlSliderReleased)
            PrefSetValue(kPrefFloaterScale, uint32_t(FrameValue(notify.data)));
        if (notify.code != kCtlDropListChosen) return;
        if (id == kTextList) ChooseText(ValueOf(id));
        if (id == kAudioList) ChooseAudio(ValueOf(id));
        if (id == kFilterList) PrefSetChatFilterLevel(ValueOf(id));
    }
    // Only asks for a width: the page's form sets the height.
    void OnMeasure(const FrMeasure& measure) override { measure.wanted->x = measure.width; }

    bool m_isFilterLocked = false;
    std::array<std::u16string, size_t(OsLanguage::kCount)> m_ownNames;  // empty: not known yet
};

}  // namespace

UserWord DlgOptGeneralProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<General>(msg, data, result);
}
