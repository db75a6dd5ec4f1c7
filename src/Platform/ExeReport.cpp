#include "Platform/ExeReport.h"

#include <atomic>

#include "Base/rtl/Str.h"
#include "Platform/Path.h"

namespace {

char16_t s_folder[kPathSize];
std::atomic<uint32_t> s_flag = 0;

}  // namespace

void ExeSetReportFolder(const char16_t* path) {
    if (*s_folder) return;
    StrCopyW(s_folder, path, kPathSize);
    PathCreateDirectory(s_folder, kPathParents);
}

void ExeGetReportFolder(char16_t* out, size_t size) {
    if (!*s_folder) PathGetModuleDir(s_folder, kPathSize);
    StrCopyW(out, s_folder, size);
}

void ExeSetReportInfo(uint32_t flag) { s_flag = flag; }
uint32_t ExeGetReportFlag() { return s_flag; }
