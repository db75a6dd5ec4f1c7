// What crash reports need to know of this run.
#pragma once

#include "Base/rtl/Types.h"

// Where they go. It can be set once, before it is first asked for; otherwise it is the program's own folder.
void ExeSetReportFolder(const char16_t* path);  // made when missing
void ExeGetReportFolder(char16_t* out, size_t size);

void ExeSetReportInfo(uint32_t flag);
uint32_t ExeGetReportFlag();
