// The options page for graphics.
#include <map>
#include <set>

#include "Const/ConstTxtEmb.h"
#include "Download/Alert.h"
#include "Engine/Event/Evt.h"
#include "Engine/Map/Map.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Options/UiDevice.h"
#include "Ui/Options/UiOptionsPage.h"
#include "Ui/Options/UiQuality.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

using enum GrDevSetting;
using enum GrDevMode;

uint32_t Setting(GrDevMode mode, GrDevSetting setting) { return GrDeviceGetModeSetting(nullptr, mode, setting); }

// The lower part of the page, with a control for each quality.
class Advanced : public UiOptionsPage {
public:
    static constexpr CtlMessage<void()> Refresh{64};
    static constexpr uint32_t kApplied = 6;  // notifies the parent that the player has changed something

private:
    enum Child {
        kHeader,
        kGammaLabel = 11,  // the ids before this one belong to kChoices
        kGammaSlider,
        kFiltering,
        kPostProcess,
        kVsync,
        kFine,
        kNoLod,
        kBackEnd,
        kDetect
    };
    struct Choice {
        int32_t label, list;  // the controls' ids
        const char16_t *labelName, *listName;
        TextId text;  // the label's; the ids of the items' texts follow this one
        uint32_t UiQuality::*value;
        int32_t first, step, count;  // the items' values
    };
    static constexpr Choice kChoices[] = {
        {1, 2, u"TxtTerrainQlty", u"CboTerrainQlty", 1388, &UiQuality::terrain, 1, 1, 3},
        {3, 4, u"TxtReflectQlty", u"CboReflectQlty", 1383, &UiQuality::reflections, 0, 1, 4},
        {5, 6, u"TxtTextureQlty", u"CboTextureQlty", 1406, &UiQuality::skippedMipLevels, 2, -1, 3},
        {7, 8, u"TxtShadowQlty", u"CboShadowQlty", 1400, &UiQuality::shadows, 0, 1, 4},
        {9, 10, u"TxtShaderQlty", u"CboShaderQlty", 44168, &UiQuality::shaders, 1, 1, 3},
    };

    void OnCreate(UserWord) override {
        constexpr TextId kTextHeader = 1366, kTextGamma = 1368, kTextFiltering = 73189, kTextPostProcess = 1365,
                         kTextVsync = 1369, kTextFine = 94122, kTextNoLod = 94123, kTextDetect = 1367;
        constexpr TextId kTextDrawnWith = 1370, kTextDx8 = 1371, kTextDx9 = 1372;
        AddHeader(kHeader, kTextHeader, u"TxtHeader");
        for (const Choice& choice : kChoices) {
            CtlTextSetColor(AddLabel(choice.label, choice.text, choice.labelName), kUiLabelText);
            const HFrame list = AddDropList(choice.list, choice.listName);
            for (int32_t i = 0; i < choice.count; ++i)
                CtlDropListAddItem(
                    list, {TextEncodeId(choice.text + 1 + uint32_t(i)), uint32_t(choice.first + i * choice.step)});
        }
        CtlTextSetColor(AddLabel(kGammaLabel, kTextGamma, u"TxtGamma"), kUiLabelText);
        AddSlider(kGammaSlider, 1000, u"SliderGamma");
        const GrBackEndKind backEnd = GrDeviceGetBackEnd(nullptr);
        FrameEnable(AddCheckBox(kFiltering, kTextFiltering, u"ChkForceFiltering"), CanFilter());
        FrameEnable(AddCheckBox(kPostProcess, kTextPostProcess, u"ChkPostProcess"), CanPostProcess());
        AddCheckBox(kVsync, kTextVsync, u"ChkVsync");
        AddCheckBox(kFine, kTextFine, u"ChkPlayerResolution");
        AddCheckBox(kNoLod, kTextNoLod, u"ChkNoLod");
        AddButton(kDetect, kTextDetect, u"BtnAutoDetect");
        if (backEnd == GrBackEndKind::kDx8 || backEnd == GrBackEndKind::kDx9) {
            const CodedString name = TextEncodeId(backEnd == GrBackEndKind::kDx8 ? kTextDx8 : kTextDx9);
            FrameCreate(Frame(), kCtlTextIsMiddle | kCtlTextIsRight, kBackEnd, UiCtlSmallTextProc,
                        UserWord(TextEncodeFormat(kTextDrawnWith, {{kCoded1, name}})), u"TxtInterface");
        }
        FrameSetForm(Frame(), u"DlgGraphics");
        Show();
    }

    static bool CanFilter() {
        constexpr uint32_t kFilters = 0x2 | 0x4 | 0x8;  // anisotropic filtering with 4, 8 or 16 samples
        return GrDeviceGetSetting(nullptr, kCaps) & kFilters;
    }
    static bool CanPostProcess() { return GrDeviceGetBackEnd(nullptr) == GrBackEndKind::kDx9; }
    void Show() const {
        const UiQuality quality = UiQualityGetInEffect();
        for (const Choice& choice : kChoices) CtlDropListFindValue(Get(choice.list), quality.*choice.value);
        CtlBtnSetChecked(Get(kFiltering), quality.filtersAlways && CanFilter());
        CtlBtnSetChecked(Get(kPostProcess), quality.postProcesses && CanPostProcess());
        CtlBtnSetChecked(Get(kFine), quality.hasFineCharacters);
        CtlBtnSetChecked(Get(kNoLod), PrefGetFlag(kPrefNoLod));
        // These settings are the same for both modes.
        CtlBtnSetChecked(Get(kVsync), Setting(kWindowed, kVerticalSync));
        CtlSliderSetValue(Get(kGammaSlider), UiSliderOfGamma(Setting(kFullScreen, kGamma)));
    }
    bool OnMessage(uint32_t code, void*, void*) override {
        if (code == Refresh) Show();
        return false;
    }

    static void SetGamma(int32_t position) {
        UiDeviceSetForBothModes(kGamma, UiGammaOfSlider(position));
        PrefSetValue(kPrefFullscreenGamma, UiGammaOfSlider(position));
    }
    static void SetVerticalSync(bool waitsForScreen) {
        UiDeviceSetForBothModes(kVerticalSync, waitsForScreen);
        PrefSetFlag(kPrefVerticalSync, waitsForScreen);
    }
    static void SetNoLod(bool keepsDetail) {
        MapSetPref(MapPref::kHighDetail, keepsDetail);
        PrefSetFlag(kPrefNoLod, keepsDetail);
    }
    void Apply() const {
        const UiQuality before = UiQualityGetInEffect();
        UiQuality quality = before;
        for (const Choice& choice : kChoices) quality.*choice.value = ValueOf(choice.list);
        if (CanFilter()) quality.filtersAlways = CtlBtnIsChecked(Get(kFiltering));
        if (CanPostProcess()) quality.postProcesses = CtlBtnIsChecked(Get(kPostProcess));
        quality.hasFineCharacters = CtlBtnIsChecked(Get(kFine));
        SetNoLod(CtlBtnIsChecked(Get(kNoLod)));  // before UiQualitySetAndStore, which changes the terrain accordingly
        UiQualitySetAndStore(quality, &before);
    }
    void Detect() const {
        constexpr int32_t kNeutralGamma = 166;  // the slider's position for a gamma of about 1
        const PrefGraphics detected = PrefDetectGraphics(PrefAdapter::kInUse);
        const UiQuality before = UiQualityGetInEffect();
        UiQuality quality = before;
        quality.terrain = uint32_t(detected.terrainQuality);
        quality.reflections = uint32_t(detected.reflections);
        quality.filtersAlways = detected.forcedFiltering;
        quality.shadows = uint32_t(detected.shadowQuality);
        quality.skippedMipLevels = detected.textureLod;
        if (CanPostProcess()) quality.postProcesses = detected.postProcess;
        quality.hasFineCharacters = false;  // quality.shaders stays as it is
        SetGamma(kNeutralGamma);
        SetVerticalSync(true);
        SetNoLod(false);  // before UiQualitySetAndStore, as in Apply
        UiQualitySetAndStore(quality, &before);
        Show();
    }

    void OnChildNotify(const FrNotify& notify) override {
        const int32_t id = notify.childId;
        // The parent needn't know: the gamma has nothing to do with its quality level.
        if (id == kGammaSlider && notify.code == kCtlSliderChanged) return SetGamma(int32_t(FrameValue(notify.data)));
        const bool isChoice = std::ranges::find(kChoices, id, &Choice::list) != std::end(kChoices);
        const bool isCheckBox = id == kFiltering || id == kPostProcess || id == kFine || id == kNoLod;
        if (id == kDetect && notify.code == kCtlBtnActivated)
            Detect();
        else if (id == kVsync && IsToggle(notify))
            SetVerticalSync(CtlBtnIsChecked(Get(kVsync)));
        else if ((isChoice && notify.code == kCtlDropListChosen) || (isCheckBox && IsToggle(notify)))
            Apply();
        else
            return;
        FrameNotifyParent(Frame(), kApplied);
    }
};

struct Screen {
    GrDevMode mode;
    bool isBorderless = false;
    ImgSize size = {};
    std::vector<uint32_t> rates = {0};  // 0: the screen's own
    bool operator==(const Screen&) const = default;
};

std::vector<Screen> ListScreens() {
    std::map<std::pair<uint32_t, uint32_t>, std::set<uint32_t>> sizes;
    GrDisplayMode mode;
    for (uint32_t i = 0; GrDeviceEnumMode(GrDeviceGetBackEnd(nullptr), 0, i, mode); ++i)
        if (mode.bitsPerPixel >= 24 && mode.size.width >= 800 && mode.size.height >= 600)
            sizes[{mode.size.width, mode.size.height}].insert({0, mode.refreshRate});
    // Adds the current size, which the list may lack, for example on a small screen.
    if (GrDeviceGetMode(nullptr) == kFullScreen)
        sizes[{Setting(kFullScreen, kWidth), Setting(kFullScreen, kHeight)}].insert(0);
    std::vector<Screen> screens = {{.mode = kWindowed}, {.mode = kWindowed, .isBorderless = true}};
    for (const auto& [size, rates] : sizes)
        screens.push_back({kFullScreen, false, {size.first, size.second}, {rates.begin(), rates.end()}});
    return screens;
}

class Graphics : public UiOptionsPage {
    enum Child {
        kQuestion,
        kError,
        kAdvanced,
        kHeader,
        kScreenLabel,
        kScreens,
        kRateLabel,
        kRates,
        kSamplesLabel,
        kSamples,
        kLevelLabel,
        kLowest,
        kHighest,
        kLevel,
        kTextSizeLabel,
        kTextSizes
    };
    struct Selection {
        uint32_t screen;  // an index in m_screens
        uint32_t rate;
        uint32_t samples;  // a level of kAntiAliasing, not a number of samples
    };

    void OnCreate(UserWord) override {
        constexpr TextId kTextHeader = 1349, kTextScreen = 1350, kTextRefreshRate = 1353, kTextSamples = 1364,
                         kTextInterfaceSize = 1395, kInterfaceSizes[] = {1397, 1396, 1398, 1399};
        constexpr TextId kTextLevel = 1357, kTextLowest = 1358, kTextHighest = 1359;
        AddHeader(kHeader, kTextHeader, u"TxtHeader");
        AddLabel(kScreenLabel, kTextScreen, u"TxtResolution");
        AddDropList(kScreens, u"DropResolution");
        AddLabel(kRateLabel, kTextRefreshRate, u"TxtRefresh");
        AddDropList(kRates, u"DropRefresh");
        AddLabel(kSamplesLabel, kTextSamples, u"TxtMultiSample");
        FillSamples(AddDropList(kSamples, u"DropMultiSample"));
        AddLabel(kTextSizeLabel, kTextInterfaceSize, u"TxtScale");
        const HFrame sizes = AddDropList(kTextSizes, u"DropScale");
        // The smallest size has the value -1.
        for (int32_t size = -1; TextId text : kInterfaceSizes)
            CtlDropListAddItem(sizes, {TextEncodeId(text), uint32_t(size++)});
        AddLabel(kLevelLabel, kTextLevel, u"TxtQualityLabel");
        AddNote(kLowest, kTextLowest, u"TxtQualityLow");
        AddNote(kHighest, kTextHighest, u"TxtQualityHigh", kCtlTextIsRight);
        AddSlider(kLevel, kUiQualityLevels - 1, u"SliderQuality");
        FrameCreate(Frame(), 0, kAdvanced, UiWindowProc<Advanced>, 0, u"Advanced");
        FrameSetForm(Frame(), u"Options-Graphics");
        Show();
    }

    // Lists the screen modes again if they have changed: another monitor has different ones.
    void FillScreens() {
        constexpr TextId kTextWindow = 1351, kTextBorderless = 100267, kTextFullScreen = 1352;
        std::vector<Screen> screens = ListScreens();
        if (screens == m_screens) return;
        m_screens = std::move(screens);
        CtlDropListClear(Get(kScreens));
        for (uint32_t index = 0; const Screen& screen : m_screens) {
            const std::u16string size = CtlFormatShort(u"%u x %u", screen.size.width, screen.size.height);
            const CodedString name = screen.mode == kFullScreen
                                         ? TextEncodeFormat(kTextFullScreen, {{kStr1, size.c_str()}})
                                         : TextEncodeId(screen.isBorderless ? kTextBorderless : kTextWindow);
            CtlDropListAddItem(Get(kScreens), {name, index++});
        }
    }
    static void FillSamples(HFrame list) {
        constexpr TextId kTexts[] = {1360, 1361, 1362, 1363, 100268};
        constexpr uint32_t kCapOfLevel1 = 0x400;  // each further level has the next bit
        for (uint32_t level = 0; level < std::size(kTexts); ++level) {
            const bool isSupported = level == 0 || GrDeviceGetSetting(nullptr, kCaps) & kCapOfLevel1 << (level - 1);
            if (isSupported) CtlDropListAddItem(list, {TextEncodeId(kTexts[level]), level});
        }
    }

    void Select(const Selection& selection) const {
        constexpr TextId kTextRate = 1354, kTextOwnRate = 1355;
        auto selectOrFirst = [&](Child list, uint32_t value) {
            const bool isListed = CtlDropListFindValue(Get(list), value);
            if (!isListed) CtlDropListSelect(Get(list), 0);
        };
        const Screen& screen = m_screens[selection.screen];
        selectOrFirst(kScreens, selection.screen);
        CtlDropListClear(Get(kRates));
        for (uint32_t rate : screen.rates)
            CtlDropListAddItem(
                Get(kRates), {rate ? TextEncodeFormat(kTextRate, {{kNum1, rate}}) : TextEncodeId(kTextOwnRate), rate});
        FrameEnable(Get(kRates), screen.mode == kFullScreen);
        selectOrFirst(kRates, selection.rate);
        selectOrFirst(kSamples, selection.samples);
    }
    Selection Selected() const { return {ValueOf(kScreens), ValueOf(kRates), ValueOf(kSamples)}; }

    // Shows the device's current settings. Revert goes back to them, unless they are on trial.
    void Show() {
        if (!UiDeviceIsOnTrial()) FillScreens();
        // A hidden window, which has a mode of its own, shows the settings of a visible one.
        const GrDevMode mode = GrDeviceGetMode(nullptr) == kFullScreen ? kFullScreen : kWindowed;
        const ImgSize size = {Setting(mode, kWidth), Setting(mode, kHeight)};
        const auto found = std::ranges::find_if(m_screens, [&](const Screen& screen) {
            if (screen.mode != mode) return false;
            return mode == kFullScreen ? screen.size == size : screen.isBorderless == bool(Setting(mode, kBorderless));
        });
        const auto screen = found == m_screens.end() ? 0 : uint32_t(found - m_screens.begin());
        Select({screen, Setting(mode, kRefreshRate), Setting(mode, kAntiAliasing)});
        // A back buffer that can be locked has no anti-aliasing.
        FrameEnable(Get(kSamples), mode != kFullScreen || !Setting(mode, kLockableBackBuffer));
        if (!UiDeviceIsOnTrial()) m_kept = Selected();

        const bool fitsLargeText = size.width > 800 && size.height > 600;
        FrameEnable(Get(kTextSizes), fitsLargeText);
        CtlDropListFindValue(Get(kTextSizes), uint32_t(fitsLargeText ? FrameGetTextSize() : -1));
        ShowLevel();
    }
    void ShowLevel() const { CtlSliderSetValue(Get(kLevel), int32_t(UiQualityNearestLevel(UiQualityGetInEffect()))); }
    // Called after every change of the screen, even if the size stays the same.
    void OnArrange(const FrArrange&) override { Show(); }

    enum class Outcome { kDone, kNeedsConfirming, kRefused };
    Outcome Apply(const Selection& selection) const {
        const Screen& screen = m_screens[selection.screen];
        const bool isFull = screen.mode == kFullScreen;
        if (!Setting(kFullScreen, kLockableBackBuffer))
            UiDeviceChangeForMode(kFullScreen, {{kAntiAliasing, selection.samples}});
        UiDeviceChangeForMode(kWindowed, {{kAntiAliasing, selection.samples}});
        PrefSetEnum(kPrefMultiSample, int32_t(selection.samples));

        bool isNewMode = GrDeviceGetMode(nullptr) != screen.mode;
        if (isFull) {
            isNewMode |= UiDeviceChangeForMode(
                kFullScreen,
                {{kWidth, screen.size.width}, {kHeight, screen.size.height}, {kRefreshRate, selection.rate}});
        } else {
            UiDeviceResetSettingsOnTrial();  // a mode on trial hasn't been confirmed
            UiDeviceChangeForMode(kWindowed, {{kBorderless, screen.isBorderless}});
        }
        GrDeviceSetMode(nullptr, screen.mode);
        if (!GrDeviceApplySettings(nullptr)) return Outcome::kRefused;
        return isNewMode && isFull ? Outcome::kNeedsConfirming : Outcome::kDone;
    }
    void Revert() {
        constexpr uint32_t kTxtCannotRevert = 60, kDisplayHelpPage = 1;
        Select(m_kept);
        const Outcome outcome = Apply(m_kept);
        UiDeviceEndTrialAndStore();
        if (outcome != Outcome::kRefused) return;
        AlertShow(ConstTxtEmbGet(kTxtCannotRevert), kDisplayHelpPage);
        EvtQuit();
    }

    void Keep(const Selection& selection) {
        m_kept = selection;
        UiDeviceEndTrialAndStore();
    }
    // If the window closes while a screen mode is on trial, goes back to the former one.
    void OnDestroy() override {
        if (UiDeviceIsOnTrial()) Apply(m_kept);
        UiDeviceEndTrialAndStore();
    }

    void Try(const Selection& selection) {
        constexpr TextId kTextRefused = 1356, kTextQuestion = 1373, kTextKeep = 1374, kTextRevert = 30;
        constexpr uint32_t kSecondsToConfirm = 15;
        DestroyChild(kQuestion);
        Select(selection);  // lists the refresh rates of the new screen mode
        UiDeviceBeginTrial();
        switch (Apply(selection)) {
            case Outcome::kDone: Keep(selection); break;
            case Outcome::kRefused:
                Revert();
                UiMessageDialogCreate(Frame(), kError, TextEncodeId(kTextRefused));
                break;
            case Outcome::kNeedsConfirming: {
                const HFrame box =
                    FrameCreate(Frame(), kFrTopLevel, kQuestion, DlgTimeout, UserWord(TextEncodeId(kTextQuestion)));
                DlgMsgSetNoText(box, TextEncodeId(kTextRevert));
                DlgMsgSetYesText(box, TextEncodeId(kTextKeep));
                FrameSetTimer(box, kSecondsToConfirm, 0);  // starts the countdown of DlgTimeout
            }
        }
    }

    void OnChildNotify(const FrNotify& notify) override {
        auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        if (is(kQuestion, kDlgMsgYes)) Keep(Selected());
        if (is(kQuestion, kDlgMsgNo)) Revert();
        if (is(kAdvanced, Advanced::kApplied)) ShowLevel();
        if (is(kScreens, kCtlDropListChosen))
            Try({.screen = ValueOf(kScreens), .rate = 0, .samples = ValueOf(kSamples)});
        if (is(kRates, kCtlDropListChosen) || is(kSamples, kCtlDropListChosen)) Try(Selected());
        if (is(kLevel, kCtlSliderChanged)) {
            UiQualitySetAndStore(UiQualityOfLevel(uint32_t(FrameValue(notify.data))));
            Advanced::Refresh(Get(kAdvanced));
        }
        if (is(kTextSizes, kCtlDropListChosen)) {
            const auto size = int32_t(ValueOf(kTextSizes));
            PrefSetEnum(kPrefUiScale, size);
            FrameSetTextSize(size);
        }
    }
    // Only asks for a width: the page's form sets the height.
    void OnMeasure(const FrMeasure& measure) override { measure.wanted->x = measure.width; }

    std::vector<Screen> m_screens;
    Selection m_kept = {};
};

}  // namespace

UserWord DlgOptGrProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Graphics>(msg, data, result);
}
