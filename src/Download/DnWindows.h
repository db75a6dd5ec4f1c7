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
    virtual bool IsReady() const = 0;  // whether the new program may be started or installed now
    virtual void ShowNotInstalled() {}

    bool isLacking = false;  // some files keep arriving damaged; they are requested again after a pause
};
std::unique_ptr<DnSplash> DnUpdateSplash();
std::unique_ptr<DnSplash> DnInstallSplash(char16_t (&folder)[kPathSize]);  // the player may choose another folder

// What the player wants to do. The program is already installed, and this is another copy of it.
enum class DnChoice { kRun, kReinstall, kUninstall, kClosed };
DnChoice DnStartupDialog(const char16_t* installedPath, bool isUninstall);

void DnErrorShow(const char* text);  // returns when the player has closed the message

// Parts for other windows with the same look. Begin with the logo, then add one of the others.
constexpr int32_t kDnWindowWidth = 512, kDnWindowHeight = 360;
constexpr int32_t kDnBarEnd = 4096;
void DnAddLogo(DnDialog& dialog);
void DnAddProgress(DnDialog& dialog, const char* text, const OsRect& textPlace);  // the bar is full at kDnBarEnd
void DnAddPercentBar(DnDialog& dialog, const char* text);                         // the bar is full at 100
void DnSetProgress(DnDialog& dialog, int32_t position);
void DnAddStripes(DnDialog& dialog, int32_t top);  // covers everything below `top` with the background again
