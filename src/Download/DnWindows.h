// The windows of the start-up, and the look that they share.
#pragma once

#include <memory>

#include "Download/DnApi.h"
#include "Net/File/FcApi.h"
#include "Platform/Dialog/DnDialog.h"
#include "Platform/Path.h"

// Shows the progress of the update.
class DnSplash : public DnDialog {
public:
    virtual bool Update(FcStatus status, const FcProgress& progress) = 0;  // false: the player wants to end the program
    virtual bool CanApplyNewExe() const = 0;  // whether the new program may be started or installed now
    virtual void ShowInstallFailure() {}

    bool getsDamagedFiles = false;  // some files keep arriving damaged; they are requested again after a pause
};
std::unique_ptr<DnSplash> DnUpdateSplash();
std::unique_ptr<DnSplash> DnInstallSplash(char16_t (&folder)[kPathSize]);  // the player may choose a different folder

// Asks what to do if the game is already installed, but the player has started another copy of the program.
enum class DnChoice { kRun, kReinstall, kUninstall, kClosed };
DnChoice DnStartupDialog(const char16_t* installedPath, bool isUninstall);

void DnErrorShow(const char* text);  // returns when the player has closed the message

// Controls for other windows with the same look. Add the logo first, and then one of the two progress bars.
constexpr int32_t kDnWindowWidth = 512, kDnWindowHeight = 360;
constexpr int32_t kDnBarFull = 4096;
void DnAddBackgroundAndLogo(DnDialog& dialog);
void DnAddProgress(DnDialog& dialog, const char* text, const OsRect& textPlace);  // the bar is full at kDnBarFull
void DnAddPercentBar(DnDialog& dialog, const char* text);                         // the bar is full at 100
void DnSetBarValue(DnDialog& dialog, int32_t value);        // up to kDnBarFull or 100, depending on the bar
void DnCoverWithBackground(DnDialog& dialog, int32_t top);  // covers everything below `top` with the background again
