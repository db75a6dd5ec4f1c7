#include "App/MainCli.h"

#include "App/MainInst.h"
#include "Base/rtl/DnsName.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Secret.h"
#include "Base/rtl/Time.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Game/GameState.h"
#include "Const/Const.h"
#include "Const/ConstManifest.h"
#include "Const/ConstText.h"
#include "Const/ConstTxtEmb.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Event/Evt.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Model/Model.h"
#include "Engine/Sound/Sound.h"
#include "Engine/Text/Text.h"
#include "Host/HostProcess.h"
#include "Net/Client/GcLogin.h"
#include "Net/Diag/Diag.h"
#include "Net/File/FcApi.h"
#include "Platform/Dialog/EdDialog.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeWatchdog.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsCmd.h"
#include "Platform/OsSystemInfo.h"
#include "Platform/OsUrl.h"
#include "Platform/OsWindow.h"
#include "Platform/Path.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Settings/StartupOptions.h"
#include "Ui/Ui.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"
#include "View/Composite/Cps.h"

namespace {

LogCursor* s_runLog;  // open for the whole run, so that a crash report includes the log

void SeedRandom() {
    uint64_t time = TimeGetFileTime();
    // Any mixture of the clock's bits will do.
    uint32_t a = uint32_t(time >> 10) ^ ~uint32_t(time), b = ~uint32_t(time >> 32) ^ uint32_t(time);
    RandomSeedThread(HashComputeBytes(&a, sizeof a), HashComputeBytes(&b, sizeof b));
}

// Uses the login server that the command line names, if any.
void MainAuthServerFromParam() {
    const char16_t* name = ParamGetString(kParamAuthSrv);
    SocketAddress address;
    if (!*name || !ExeAddrParse(address, name, ProductPort())) return;
    LogPrintf(kLogNotice, "AuthSrv (%S)", name);
    GcSetAuthServer(address);
}

// Adds the player's territory to the record of the installation, unless it has a valid one.
void RecordTerritory() {
    constexpr int32_t kLastTerritory = 6;
    const int32_t recorded = InInstallGetTerritory();
    const bool isValid = recorded >= 0 && recorded <= kLastTerritory;
    if (!isValid) InInstallSetTerritory(PrefGetValue(kPrefTerritory));
}

// Absolute names are the rule for the login servers, and the exception for the file servers (AppInitCallback).
// The port that has worked for the file servers is used here, too.
void StartNetwork() {
    GcNetworkStart(FcGetClientPort(), {.absoluteNames = !ParamGetFlag(kParamNoFqdn),
                                       .refusesPortal = ParamGetFlag(kParamOldAuth) != 0,
                                       .wantsPortal = ParamGetFlag(kParamNewAuth) != 0,
                                       .portalAddress = ParamGetString(kParamPortal)});
}

void ConnectPreferences() {
    PrefSetCallbacks({
        .setKeyBindings = FrameKeySetBindings,
        .saveAccount = [](std::span<const uint8_t> blob) { GcUploadPreferences(blob); },
        .saveCharacter = ChCliSendPrefsBlob,
        .getHomeRegion = GcGetHomeRegion,
    });
}

void ChooseSoundOutput() {
    struct Choice {
        ParamFlag param;
        SndDeviceType device;
        uint32_t key;  // the key to switch on with SndSetGlobalValue; 0: none
    };
    constexpr Choice kChoices[] = {
        {kParamNoSound, SndDeviceType::kNone},
        {kParamMute, SndDeviceType::kMute},
        {kParamDsound, SndDeviceType::kDirectSound},
        {kParamSndAsio, SndDeviceType::kKit, kSndKeyAsio},
        {kParamSndWinMm, SndDeviceType::kKit, kSndKeyWinMm},
        {kParamSndFastBuf, SndDeviceType::kChoose, kSndKeyFastBuffers},
    };
    auto chosen = std::ranges::find_if(kChoices, [](const Choice& choice) { return ParamGetFlag(choice.param); });
    if (chosen == std::end(kChoices)) return;
    SndSetDeviceType(chosen->device);
    if (chosen->key) SndSetGlobalValue(chosen->key, 1);
}

void StartSound() {
    ChooseSoundOutput();
    SndLoadCategories(FileIdToName(kSoundCategoriesFile));
    SndLoadEnvironments(FileIdToName(kSoundReverbsFile));
    SndStartup(0);  // 0: chooses its own random seed
}

// Loads the graphics driver, which is the slowest part of the start. The result isn't needed yet.
void LoadGraphicsDriver() {
    GrAdapterInfo adapter;
    GrDeviceQueryAdapter(GrBackEndKind::kChoose, 0, adapter);
}

// Collects the data about the display that the login server gets for its statistics.
void DescribeDisplay() {
    constexpr uint16_t kDirectX9 = 0x9020;  // the statistics know version 9 by this number
    auto setting = [](GrDevSetting which) { return GrDeviceGetSetting(nullptr, which); };
    OsSystemInfoSetDisplay({.vendor = setting(GrDevSetting::kAdapterVendor),
                            .device = setting(GrDevSetting::kAdapterChip),
                            .driverBuild = 0,  // the graphics drivers have no build number
                            .videoMemory = setting(GrDevSetting::kVideoMemory),
                            .graphicsLevel = kDirectX9});
}

// Ends the game's modules, on the game thread. AppInitCallback starts them.
void AppShutdownCallback(const EvtInfo&, const void*) {
    PrefsSavePending();
    UiShutdown();
    AgRemoveAllAgents(true);  // notifies their owners at once
    GcNetworkShutdown();
    CpsShutdown();
    CpsDataRelease();
    ModelShutdown();
    SndShutdown();
    DnSplashClose();  // it is still open if the start has failed
}

void AppInitCallback(const EvtInfo&, const void* data) {
    SeedRandom();
    GrBackEndRegister(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrBackEndRegister(GrBackEndKind::kDx9, Dx9DdiExecute);
    if (!DnStartup({.isInstalled = MainIsInstalledCopy(),
                    .wantsEverything = ParamGetFlag(kParamImage) != 0,
                    .usesDiscs = ParamGetFlag(kParamUpdate) || ParamGetFlag(kParamRepair),
                    .absoluteNames = ParamGetFlag(kParamFqdn) != 0,
                    .language = PrefGetValue(kPrefLanguage),
                    .onConnecting = LoadGraphicsDriver}))
        return EvtQuit();
    EvtHandlerAdd(EvtType::kQuit, AppShutdownCallback);
    EvtHandlerAdd(EvtType::kFocusGained, [](const EvtInfo&, const void*) { SndSetFocus(true); });
    EvtHandlerAdd(EvtType::kFocusLost, [](const EvtInfo&, const void*) { SndSetFocus(false); });
    const auto& start = *static_cast<const EvtStart*>(data);
    const auto& options = *static_cast<const StartupOptionsBlock*>(start.Data());
    PrefsFillUnsetGraphics();
    RecordTerritory();
    ConstLoad();
    TextSetSecureIds(ConstTextGetKeyedBits());
    CpsStartup();
    AvConnectGameState();
    StartNetwork();
    ConnectPreferences();
    // Erases the password from the command line. The start event has its own copy, and only a new start of the program
    // would need the command line again.
    ParamSetString(kParamPassword, u"");
    OsCmdForget();
    const bool hasStarted = UiInit(options);
    SecretOverwrite(const_cast<StartupOptionsBlock&>(options).password);  // the interface has its own copy now
    if (!hasStarted) return EvtQuit();
    DescribeDisplay();
    StartSound();
    DnSplashClose();
    UiCreateRootFrames();
}

void SetReportAndInstallTexts() {
    for (uint32_t i = 0; i < kEdTextCount; ++i) EdSetDialogText(i, ConstTxtEmbGet(kTxtCrashTexts + i));
    const char* texts[size_t(InText::kCount)];
    for (uint32_t i = 0; i < std::size(texts); ++i) texts[i] = ConstTxtEmbGet(kTxtInstallTexts + i);
    InInstallInit(texts);
}

void SetUpReports() {
    constexpr uint32_t kDomain = 0, kNumber = 1, kNoSubNumber = 1, kNoFlags = 0;
    char16_t host[kPathSize];
    DnsNameBuild(kDomain, u"Mail", kNumber, kNoSubNumber, host, std::size(host), kNoFlags);
    char server[kPathSize];
    StrPrintfA(server, sizeof server, "%S:%u", host, ProductPort());
    EdSetMail(server, kCrashReportMail);

    char16_t folder[kPathSize];
    InGetUserFilesDir(folder, kPathSize);
    if (*folder) ExeSetReportFolder(folder);
}

// Prepares the start of the game. Returns false if the program ends instead.
bool ClientStartup() {
    OsPathSetCurrentDirToProgram();
    OsUrlSetLanguage(uint32_t(OsLocaleLanguage()));
    SetReportAndInstallTexts();
    s_runLog = LogCursorOpen(0);
    ExeWatchdogStart();
    ParamParse();
    if (ParamGetFlag(kParamExit)) return false;
    SetUpReports();
    if (ParamGetFlag(kParamDiag)) {
        DiagRun();
        return false;
    }
    if (!MainInstCheck()) return false;
    MainAuthServerFromParam();
    EvtSetFrameRate(ParamGetInt(kParamFps));
    DnSetEnabled(!ParamGetFlag(kParamNoDownload));
    if (!DnStartupCheck()) return false;
    PrefsInit();
    // From here on, a request to end the process closes the game in an orderly way. Before this, the process could
    // simply end, as there was nothing to save.
    HostSetEndRequestProc([] {
        OsWindowEndRunLoops();
        EvtQuit();
    });
    if (const char16_t* path = ParamGetString(kParamPlayback); *path) {
        EvtRunPlayback(AppInitCallback, path);
        return true;
    }
    StartupOptionsBlock options;
    StartupOptions(options);
    const char16_t* recording = ParamGetString(kParamRecord);
    EvtRunMain(AppInitCallback, {&options, sizeof options}, *recording ? recording : nullptr);
    SecretOverwrite(options.password);  // the start event has its own copy
    return true;
}

}  // namespace

int MainRunClient(int argc, char** argv) {
    HostOpenStandardHandles();
    HostKeepFreedMemoryForReuse();
    EdCrashDialog(argc, argv);  // doesn't return if this process was started to show a crash report
    OsCmdStoreAndHidePassword(argc, argv);
    EdReportStart();
    EvtRegister();
    TextRegister();
    GameStateRegisterServices();
    CiCliRegister();
    if (!ClientStartup()) EvtQuit();  // then ExeRunMain returns at once
    const int exitCode = ExeRunMain();
    DnShutdown();
    LogCursorClose(s_runLog);
    return exitCode;
}
