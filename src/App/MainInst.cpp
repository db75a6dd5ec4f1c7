#include "App/MainInst.h"

#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Download/DnWindows.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Install/OsPatch.h"
#include "Settings/Param.h"

namespace {

bool s_isInstalledCopy;

// Returns whether the data archive lies beside the program. If it does, this copy of the program has run the game
// before.
bool HasArchive() {
    char16_t path[kPathSize];
    PathGetModuleDir(path, kPathSize);
    PathJoin(path, path, GetProductShortName(), kPathSize);
    PathReplaceExtension(path, path, u".dat", kPathSize);
    return OsPathIsFile(path);
}

}  // namespace

bool MainInstCheck() {
    char16_t installed[kPathSize], self[kPathSize];
    GetModuleName(self, kPathSize);
    // An update first runs the new program under a different extension. That copy only replaces the installed one
    // (OsPatchStartup).
    const bool isProgram = StrCmpIW(std::u16string(OsPathExtension(self)).c_str(), u".exe") == 0;
    if (!InInstallGetPath(installed, kPathSize) || !isProgram) return true;

    const bool isUninstall = ParamGetFlag(kParamUninstall);
    if (!isUninstall && (StrCmpIW(self, installed) == 0 || HasArchive())) {
        s_isInstalledCopy = true;
        return true;
    }
    switch (DnStartupDialog(installed, isUninstall)) {
        case DnChoice::kRun: {
            const bool hasStarted = OsPathIsFile(installed) && OsPatchLaunch(installed);
            return !hasStarted;  // if the installed copy can't be started, this one installs the program again
        }
        case DnChoice::kReinstall: return true;
        case DnChoice::kUninstall: InUninstall(); return false;
        case DnChoice::kClosed: return false;
    }
    return false;
}

bool MainIsInstalledCopy() { return s_isInstalledCopy; }
