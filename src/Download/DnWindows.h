// The windows of the start-up: what they show, and how all of them look.
#pragma once

#include <memory>

#include "Download/DnApi.h"
#include "Net/File/FcApi.h"
#include "Platform/Dialog/DnDialog.h"
#include "Platform/Path.h"

// Shows how the update goes on, page by page.
class DnSplash : public DnDialog {
public:
    virtual bool Update(FcStatus status, const FcProgress& progress) = 0;  // false: the player ends the program here
    virtual bool IsReady() const = 0;                                      // for the new program
    virtual void ShowNotInstalled() {}

    bool isLacking = false;  // some files came damaged again and again; after a pause they are asked for once more
};
std::unique_ptr<DnSplash> DnUpdateSplash();
std::unique_ptr<DnSplash> DnInstallSplash(char16_t (&folder)[kPathSize]);  // the player may choose another folder

// The program is installed, but this is another copy of it.
enum class DnChoice { kRun, kReinstall, kUninstall, kClosed };
DnChoice DnStartupDialog(const char16_t* installedPath, bool isUninstall);

void DnErrorShow(const char* text);  // comes back when the player has read it

// For other windows of the same look. Each begins with the logo and goes on with one of the rest.
constexpr int32_t kDnWindowWidth = 512, kDnWindowHeight = 360;
constexpr int32_t kDnBarEnd = 4096;
void DnAddLogo(DnDialog& dialog);
void DnAddProgress(DnDialog& dialog, const char* text, const OsRect& textPlace);  // its bar goes up to kDnBarEnd
void DnAddPercentBar(DnDialog& dialog, const char* text);                         // and this one to 100
void DnSetProgress(DnDialog& dialog, int32_t position);
void DnAddStripes(DnDialog& dialog, int32_t top);  // the ground again, over all that is lower
