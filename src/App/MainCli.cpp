#include "App/MainCli.h"

#include "App/Param.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Base/rtl/Time.h"
#include "Engine/Event/Evt.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"
#include "Platform/ExeWatchdog.h"
#include "Platform/OsCmd.h"
#include "Platform/Path.h"

namespace {

LogCursor* s_runLog;  // open for the whole run, so that a crash report has all its messages

void AppShutdownCallback(const EvtInfo&, const void*) {}

void SeedRandom() {
    uint64_t time = TimeGetFileTime();
    uint32_t a = uint32_t(time >> 10) ^ ~uint32_t(time), b = ~uint32_t(time >> 32) ^ uint32_t(time);
    RandomSeedThread(HashComputeBytes(&a, sizeof a), HashComputeBytes(&b, sizeof b));
}

// On the game thread.
void AppInitCallback(const EvtInfo&, const void*) {
    EvtHandlerAdd(EvtType::kQuit, AppShutdownCallback);
    SeedRandom();
}

// False: there is nothing to run.
bool ClientStartup() {
    OsPathSetCurrentDirToProgram();
    s_runLog = LogCursorOpen(0);
    ExeWatchdogStart();
    ParamParse();
    if (ParamGetFlag(kParamExit)) return false;
    EvtSetFrameRate(ParamGetInt(kParamFps));
    EvtRunMain(AppInitCallback, {});
    return true;
}

}  // namespace

int MainRun(int argc, char** argv) {
    OsCmdStart(argc, argv);
    EdReportStart();
    EvtRegister();
    if (!ClientStartup()) EvtQuit();
    ExeRunMain();
    LogCursorClose(s_runLog);
    return 0;
}
