// Settings of the sanitizers, for every program that is built with them.

#include <link.h>

#include <cstring>

// An exhausted heap is for the program to report.
extern "C" const char* __asan_default_options() { return "allocator_may_return_null=1"; }
extern "C" const char* __tsan_default_options() { return "allocator_may_return_null=1"; }

// What libraries of the system keep for the life of the process. They stay loaded, so that a leak can name its owner.
extern "C" int dlclose(void*) { return 0; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdbus\n"
           "leak:libEGL\n"
           "leak:libGLX\n"
           "leak:_dri.so\n";
}

// The detector crashes over threads of the software renderer that are just ending.
extern "C" int __lsan_is_turned_off() {
    auto isRenderer = [](dl_phdr_info* library, size_t, void*) {
        return int(strstr(library->dlpi_name, "_dri.so") || strstr(library->dlpi_name, "libgallium"));
    };
    return dl_iterate_phdr(isRenderer, nullptr);
}
