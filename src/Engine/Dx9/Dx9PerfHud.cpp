#include "Engine/Dx9/Dx9Dev.h"

GrDdiResult Dx9PerfOverlayShow(Dx9Device&, const GrCmdPerfHud&) { return GrDdiResult::kOk; }
void Dx9PerfOverlayAddSample(Dx9Device&, const GrCmdPerfSample&) {}
void Dx9PerfOverlayRemove(Dx9Device&, GrPerfGraphId) {}
void Dx9PerfOverlayDraw(Dx9Device&) {}
void Dx9PerfOverlayCycle(Dx9Device&, bool) {}
void Dx9PerfOverlayToggle(Dx9Device&, char16_t) {}
