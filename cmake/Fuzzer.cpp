// Part of every fuzzer: a failed check must look like a crash to it, or it wouldn't keep the input.

#include <cstdio>
#include <cstdlib>

#include "Base/rtl/EdAssert.h"

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    EdSetReporter([](const char* expression, const char* file, int line) {
        std::fprintf(stderr, "Assertion: %s\n%s(%d)\n", expression, file, line);
        std::abort();
    });
    return 0;
}
