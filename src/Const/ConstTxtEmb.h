// Texts that are part of the program, for windows that can't rely on the game's text files: at the start, and for
// downloads, installation, alerts and crash reports. All texts are in UTF-8.
#pragma once

#include "Base/rtl/Types.h"

// A comment behind a text names the values that the caller fills in.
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
    kTxtConnecting,      // in the window that updates the game
    kTxtConnectingLong,  // in the window that installs it
    kTxtDownloading,
    kTxtDownloadingMegabytes,  // whole MB, tenths of a MB, KB per second
    kTxtDownloadingKilobytes,  // KB, KB per second
    kTxtDecompressing,
    kTxtLoading,
    kTxtDownloadFailed,
    kTxtFileRemaining,   // the number of files, which is 1
    kTxtFilesRemaining,  // the number of files
    kTxtInstallingArchive,
    kTxtInsertDisc,  // the disc's number
    kTxtVirusScanner,
    kTxtInstallTexts,     // 15 texts, in the order of InText
    kTxtCrashTexts = 42,  // 10 texts, as EdSetDialogText numbers them; "&" marks the letter of a shortcut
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
const char* ConstTxtEmbGet(uint32_t id);  // in the user's language, or in English if there is no translation
