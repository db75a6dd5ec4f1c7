// Starts and ends the interface (Ui.h).
#include "Base/rtl/Log.h"
#include "Base/rtl/Owned.h"
#include "Const/ConstTxtEmb.h"
#include "Download/Alert.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/Model.h"
#include "Engine/Sound/Sound.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Settings/StartupOptions.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Options/UiDevice.h"
#include "Ui/Options/UiQuality.h"
#include "Ui/Ui.h"
#include "Ui/UiChip.h"
#include "Ui/UiContext.h"
#include "Ui/UiScreens.h"
#include "Ui/UiScreenshot.h"

namespace {

constexpr uint32_t kFormsFile = 96337, kBulletFile = 192402, kModelEffectsFile = 206255;  // content files
// Web pages that help with these problems.
constexpr uint32_t kDriverHelpPage = 6, kDisplayHelpPage = 1;

void OnDeviceFailed(const EvtInfo&, const void*) {
    AlertShow(ConstTxtEmbGet(kTxtDriverFailed), kDriverHelpPage);
    LogPrintf(kLogProblem, "Driver internal error encountered.");
    EvtQuitContext();
}

void ApplyGraphicsOptions(const StartupOptionsBlock& options) {
    MapSetPref(MapPref::kHighDetail, options.noLod != 0);
    UiQualityApplyPreferences();
    if (!EvtIsPlayback()) return;
    // While a recording is played back, uses the settings with which it was made.
    if (options.postProcess)
        PostProcInitialize();
    else
        PostProcShutdown();
    UiSetDetailWithoutStoring(
        {int32_t(options.reflections), int32_t(options.terrainQuality), options.shadowQuality, options.textureLod});
}

void ApplySoundOptions(const StartupOptionsBlock& options) {
    const uint32_t percentages[kSndChannels] = {options.volBackground, options.volEffect, options.volUi,
                                                options.volMusic, options.volDialog};
    for (uint32_t channel = 0; channel < kSndChannels; ++channel)
        SndSetVolume(channel, float(percentages[channel]) / 100);
    SndSetVoiceLevel(int32_t(options.soundQuality));
    SndSetHardware(options.soundHardware3d);
    SndSetEnvironmentEffects(options.soundEax);
    SndSetPlayInBackground(options.soundGlobalFocus);
}

}  // namespace

bool UiInit(const StartupOptionsBlock& options) {
    UiContextCreate(options);
    const Owned device(UiDeviceCreate(options.isSafeMode));
    if (!device) {
        AlertShow(ConstTxtEmbGet(kTxtNo3d), kDisplayHelpPage);
        return false;
    }
    if (!UiCheckGraphicsChip(device)) return false;
    EvtHandlerAdd(EvtType::kDeviceFailed, OnDeviceFailed);
    if (ParamGetFlag(kParamNoShaders)) GrDeviceClearCaps(device, kGrCapsPixelShaders | kGrCapsVertexShaders);
    FrameInitialize(device);
    SndSetWindow(GrDeviceGetWindow(device));
    UiLanguageRegisterStringFiles();
    UiLanguageStart({MsCliAllowsDeveloper, MsCliSetLanguage, MsCliSetSpeechLanguage});
    FrameKeySetBindings(PrefGetKeyBindings());
    if (ParamGetFlag(kParamNoUi)) UiShowInterfaceAndAgents(false);
    ApplyGraphicsOptions(options);
    ModelSetKeepFiles(true);
    if (EvtIsPlayback()) ModelSuppressImpostors(true);
    ModelEffectsStartup(kModelEffectsFile);
    ModelImpostorsInitialize();
    UiRegisterFonts();
    CtlTextMlSetBullet(FileIdToName(kBulletFile), {16, 16}, {}, {16, 16}, {0, 3});
    FrameFormLoad(FileIdToName(kFormsFile));
    ApplySoundOptions(options);
    return true;
}

void UiCreateRootFrames() {
    HFrame frame = FrameCreate(kFrRoot, kFrFillsParent, 0, UiRootProc, 0, u"Root");
    FrameSetForm(frame, u"SCREEN");
}

void UiShutdown() {
    CtlTextMlSetBullet(nullptr, {}, {}, {}, {});
    EvtHandlerRemove(EvtType::kDeviceFailed, OnDeviceFailed);
    SndSetWindow(nullptr);
    PostProcShutdown();
    ModelImpostorsShutdown();
    FrameShutdown();
    UiContextDestroy();
}
