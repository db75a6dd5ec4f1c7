// The options page for sound.
#include <cmath>

#include "Engine/Controls/CtlImg.h"
#include "Engine/Sound/Sound.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Options/UiOptionsPage.h"
#include "Ui/Widgets/UiTip.h"

namespace {

UiImages s_pluginStates(153578, {64, 64}, {128, 128}, 4);

class PluginIcon : public UiWindow {
public:
    static void LoadShared() { s_pluginStates.Load(); }
    static void ReleaseShared() { s_pluginStates.Release(); }

private:
    void OnCreate(UserWord) override {
        constexpr struct {
            uint32_t image;
            TextId tip;
        } kLooks[] = {{1, 481}, {3, 482}, {0, 483}};  // unusable, idle, playing
        if (SndGetPluginState() == SndPluginState::kNone) return;
        const auto& look = kLooks[int32_t(SndGetPluginState()) - 1];
        const CtlImageListPicture picture = {s_pluginStates.List(), look.image};
        const HFrame icon =
            FrameCreate(Frame(), kFrFillsParent | kFrSizesParent, 0, CtlImageListProc, UserWord(&picture));
        FrameSetMouseFlags(icon, kFrTakesHover, 0);
        UiSetTip(icon, TextEncodeId(look.tip));
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = Get(0) ? FrameMeasure(Get(0), measure.Available()) : Vec2{0, 0};
    }
};

struct Volume {
    int32_t label, slider;  // the controls' ids
    TextId text;
    uint32_t channel;
    PrefValue preference;
};
constexpr Volume kVolumes[] = {{1, 2, 1413, kSndChannelMusic, kPrefVolMusic},
                               {3, 4, 1411, kSndChannelBackground, kPrefVolBackground},
                               {5, 6, 1412, kSndChannelWorld, kPrefVolEffect},
                               {7, 8, 38705, kSndChannelSpeech, kPrefVolDialog},
                               {9, 10, 38706, kSndChannelInterface, kPrefVolUi}};
int32_t PercentOf(const Volume& volume) { return int32_t(std::lround(SndGetVolume(volume.channel) * 100)); }

class Audio : public UiOptionsPage {
    enum Child {
        kHeader,
        kMuteInBackground = 11,  // the ids before this one belong to kVolumes
        kQualityLabel,
        kFastest,
        kBest,
        kQuality,
        kHardware,
        kEffects,
        kDefaults,
        kPlugin
    };

    void OnCreate(UserWord) override {
        constexpr TextId kTextHeader = 1410, kTextMute = 50543, kTextHardware = 38707, kTextEffects = 38708;
        constexpr TextId kTextQuality = 1414, kTextFastest = 50541, kTextBest = 50542, kTextDefaults = 22;
        AddHeader(kHeader, kTextHeader);
        for (const Volume& volume : kVolumes) {
            AddLabel(volume.label, volume.text);
            AddSlider(volume.slider, 100);
        }
        AddCheckBox(kMuteInBackground, kTextMute);
        AddLabel(kQualityLabel, kTextQuality);
        AddNote(kFastest, kTextFastest);
        AddNote(kBest, kTextBest);
        AddSlider(kQuality, 4);  // the highest voice level
        AddCheckBox(kHardware, kTextHardware);
        AddCheckBox(kEffects, kTextEffects);
        AddButton(kDefaults, kTextDefaults);
        const HFrame plugin =
            FrameCreate(Frame(), kFrArrangedByParent, kPlugin, UiWindowProc<PluginIcon>, 0, u"MusicPlugInStatus");
        FrameSetSortKey(plugin, 1);  // stays visible if the button beside it is very wide
        Refresh();
    }

    void Refresh() const {
        for (const Volume& volume : kVolumes) CtlSliderSetValue(Get(volume.slider), PercentOf(volume));
        CtlBtnSetChecked(Get(kMuteInBackground), !SndGetPlayInBackground());
        CtlSliderSetValue(Get(kQuality), SndGetVoiceLevel());
        FrameEnable(Get(kHardware), SndCanUseHardware());
        CtlBtnSetChecked(Get(kHardware), SndGetHardware() && SndCanUseHardware());
        FrameEnable(Get(kEffects), SndGetHardware() && SndHasEnvironmentEffects());
        // Shows the player's choice even if the sound card has no effects.
        CtlBtnSetChecked(Get(kEffects), SndGetHardware() && SndGetEnvironmentEffects());
    }
    static void Store() {
        for (const Volume& volume : kVolumes) PrefSetValue(volume.preference, uint32_t(PercentOf(volume)));
        PrefSetFlag(kPrefSoundGlobalFocus, SndGetPlayInBackground());
        PrefSetValue(kPrefSoundQuality, uint32_t(SndGetVoiceLevel()));
        PrefSetFlag(kPrefSoundHardware3d, SndGetHardware());
        PrefSetFlag(kPrefSoundEax, SndGetEnvironmentEffects());
    }

    void OnChildNotify(const FrNotify& notify) override {
        const auto value = int32_t(FrameValue(notify.data));
        const bool isChecked = notify.code == kCtlBtnChecked;
        const Volume* volume = std::ranges::find(kVolumes, notify.childId, &Volume::slider);
        if (volume != std::end(kVolumes) && notify.code == kCtlSliderChanged) {
            SndSetVolume(volume->channel, float(value) / 100);
            PrefSetValue(volume->preference, uint32_t(value));
        } else if (notify.childId == kQuality && notify.code == kCtlSliderChanged) {
            SndSetVoiceLevel(value);
            PrefSetValue(kPrefSoundQuality, uint32_t(value));
        } else if (notify.childId == kMuteInBackground && IsToggle(notify)) {
            SndSetPlayInBackground(!isChecked);
            PrefSetFlag(kPrefSoundGlobalFocus, !isChecked);
        } else if (notify.childId == kHardware && IsToggle(notify)) {
            SndSetHardware(isChecked);
            PrefSetFlag(kPrefSoundHardware3d, isChecked);
            Refresh();
        } else if (notify.childId == kEffects && IsToggle(notify)) {
            SndSetEnvironmentEffects(isChecked);
            PrefSetFlag(kPrefSoundEax, isChecked);
        } else if (notify.childId == kDefaults && notify.code == kCtlBtnActivated) {
            SndResetOptions();
            Store();
            Refresh();
        }
    }

    void OnGetInsets(FrInsets& insets) override { insets = {12, 8, 12, 8}; }
    void StackChildren(UiStack& stack) const override {
        const float gap = LineHeight() / 2;
        stack.Place(Get(kHeader), kUiFullRow);
        stack.Gap(kMarginsTop, gap);
        for (const Volume& volume : kVolumes) {
            stack.Place(Get(volume.label), kUiFullRow);
            stack.Place(Get(volume.slider), kUiFullRow);
            stack.Gap(kMarginsTop, gap / 2);
        }
        stack.Place(Get(kMuteInBackground), kUiLeftLine);
        stack.Gap(kMarginsTop, gap);
        stack.Place(Get(kQualityLabel), kUiFullRow);
        stack.Place(Get(kBest), kMarginsTop | kMarginsRight);  // in the same row as kFastest
        stack.Place(Get(kFastest), kUiLeftLine);
        stack.Place(Get(kQuality), kUiFullRow);
        stack.Gap(kMarginsTop, gap);
        stack.Place(Get(kHardware), kUiLeftLine);
        stack.Gap(kMarginsTop, 6);
        stack.PlaceIndented(Get(kEffects), kUiLeftLine, 20);  // because it depends on kHardware
        stack.Gap(kMarginsTop, gap);
        // They share a row. The icon, if there is one, is taller than the button.
        const float icon = stack.Place(Get(kPlugin), kMarginsTop | kMarginsRight).Height();
        const float button = stack.Place(Get(kDefaults), kUiLeftLine).Height();
        stack.Gap(kMarginsTop, std::max(icon - button, 0.0f));
    }
};

}  // namespace

UserWord DlgOptAudioProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Audio>(msg, data, result);
}
