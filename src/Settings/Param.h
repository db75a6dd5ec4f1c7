// The program's own command line, parsed once at the start and read by number from anywhere.
#pragma once

#include "Base/rtl/Types.h"

enum ParamFlag : uint32_t {
    kParamBmp = 1,
    kParamDiag = 3,
    kParamDsound = 4,
    kParamImage = 5,
    kParamDx8 = 6,
    kParamNoFqdn = 8,
    kParamFqdn = 9,
    kParamMute = 12,
    kParamNoDownload = 14,  // no name on the command line: for tests
    kParamNoShaders = 15,
    kParamNoSound = 16,
    kParamNoUi = 17,
    kParamPerf = 18,
    kParamOldAuth = 19,
    kParamMce = 21,
    kParamRepair = 22,
    kParamResetMap = 23,
    kParamSndAsio = 24,
    kParamSndFastBuf = 25,
    kParamSndWinMm = 26,
    kParamUninstall = 29,
    kParamUpdate = 30,
    kParamNewAuth = 31,
    kParamWindowed = 32,
    kParamExit = 33,
    kParamFlagCount = 34,
};
enum ParamString : uint32_t {
    kParamAuthSrv = 35,
    kParamCharacter = 36,
    kParamEmail = 37,
    kParamMap = 38,
    kParamPassword = 40,
    kParamPlayback = 41,  // no name
    kParamPortalDll = 43,
    kParamPortal = 44,
    kParamRecord = 45,  // no name
};
enum ParamInt : uint32_t { kParamPort = 46, kParamFps = 47, kParamStartMap = 48 /* no name */ };

void ParamParse();
uint32_t ParamGetFlag(uint32_t id);
void ParamSetFlag(uint32_t id, uint32_t value);
const char16_t* ParamGetString(uint32_t id);              // empty when not given
void ParamSetString(uint32_t id, const char16_t* value);  // what stood there, such as a password, is erased
uint32_t ParamGetInt(uint32_t id);
