#include "Base/rtl/EdAssert.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>

namespace {

std::atomic<EdReporter> s_reporter;

}  // namespace

void EdSetReporter(EdReporter reporter) { s_reporter = reporter; }

void EdAssert(const char* expression, const char* file, int line) {
    if (EdReporter reporter = s_reporter) reporter(expression, file, line);
    std::fprintf(stderr, "Assertion: %s\n%s(%d)\n", expression, file, line);
    std::_Exit(1);
}
