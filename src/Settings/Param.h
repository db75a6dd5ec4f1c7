// The program's own command line, parsed once at the start and read by number from anywhere.
// The options have the names of their constants: -nosound sets kParamNoSound.
#pragma once

#include "Base/rtl/Types.h"

enum ParamFlag : uint32_t {
    kParamBmp = 1,   // takes screenshots as BMP files
    kParamDiag = 3,  // runs the network diagnostics, and ends
    kParamDsound = 4,
    kParamImage = 5,  // fetches everything that the servers have, and ends
    kParamDx8 = 6,
    kParamNoFqdn = 8,       // looks the login servers up by names without a dot at the end
    kParamFqdn = 9,         // looks the file servers up by names with a dot at the end
    kParamMute = 12,        // silent, but sounds last as long as usual
    kParamNoDownload = 14,  // only tests can set it
    kParamNoShaders = 15,
    kParamNoSound = 16,
    kParamNoUi = 17,
    kParamPerf = 18,      // shows the performance display
    kParamOldAuth = 19,   // logs in without the account portal
    kParamMce = 21,       // never runs in a window
    kParamRepair = 22,    // looks for content on the installation discs
    kParamResetMap = 23,  // ignores the map on which the character was
    kParamSndAsio = 24,
    kParamSndFastBuf = 25,
    kParamSndWinMm = 26,
    kParamUninstall = 29,
    kParamUpdate = 30,   // does the same as kParamRepair
    kParamNewAuth = 31,  // logs in through the account portal
    kParamWindowed = 32,
    kParamExit = 33,  // ends at once
    kParamFlagCount = 34,
};
enum ParamString : uint32_t {
    kParamAuthSrv = 35,
    kParamCharacter = 36,
    kParamEmail = 37,
    kParamMap = 38,  // not used
    kParamPassword = 40,
    kParamPlayback = 41,   // only tests set it
    kParamPortalDll = 43,  // not used
    kParamPortal = 44,
    kParamRecord = 45,  // only tests set it
};
enum ParamInt : uint32_t {
    kParamPort = 46,      // not used
    kParamFps = 47,       // the most frames per second; 0: no limit
    kParamStartMap = 48,  // not on the command line
};

void ParamParse();
uint32_t ParamGetFlag(uint32_t id);
void ParamSetFlag(uint32_t id, uint32_t value);
const char16_t* ParamGetString(uint32_t id);              // empty if it wasn't given
void ParamSetString(uint32_t id, const char16_t* value);  // erases the old value, which may be a password
uint32_t ParamGetInt(uint32_t id);
