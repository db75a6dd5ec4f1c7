// Texts that are part of the program, for its windows before the game's own texts are there, or without them: of the
// start-up, the downloads, the installation, alerts and crash reports. UTF-8.
#pragma once

#include "Base/rtl/Types.h"

enum ConstTxtEmb : uint32_t {
    kTxtInstalledAt,
    kTxtWhatToDo,
    kTxtCafeSetup,
    kTxtRun,
    kTxtReinstall,
    kTxtUninstall,
    kTxtPatch,
    kTxtRepairing,
    kTxtUnableToConnect,
    kTxtUnableToInstall,
    kTxtUnableToOpenArchive,  // the archive's path
    kTxtAlreadyRunning,
    kTxtChange,
    kTxtOk,
    kTxtConnecting,
    kTxtConnectingLong,
    kTxtDownloading,
    kTxtDownloadingMegabytes,  // whole MB, tenths, KB a second
    kTxtDownloadingKilobytes,  // KB, KB a second
    kTxtDecompressing,
    kTxtLoading,
    kTxtDownloadFailed,
    kTxtFileRemaining,   // 1
    kTxtFilesRemaining,  // their number
    kTxtInstallingArchive,
    kTxtInsertDisc,  // its number
    kTxtVirusScanner,
    kTxtInstallTexts,     // 15 texts, in the order of InText
    kTxtCrashTexts = 42,  // 10 texts, as EdSetDialogText numbers them; "&" stands before the letter of a shortcut
    kTxtAlertTitle = 52,
    kTxtYes,
    kTxtNo,
    kTxtAlertOk,
    kTxtContinue,
    kTxtUnsupportedHardware,
    kTxtDriverFailed,
    kTxtNo3d,
    kTxtNoFormerVideo,
    kTxtCount,
};
const char* ConstTxtEmbGet(uint32_t id);  // in the user's language, or else in English
