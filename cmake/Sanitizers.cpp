// Settings of the sanitizers, for every program that is built with them.

#include <link.h>

#include <cstring>

// Allocations return null when the heap is exhausted, so that the program itself can report this.
extern "C" const char* __asan_default_options() { return "allocator_may_return_null=1"; }
extern "C" const char* __tsan_default_options() { return "allocator_may_return_null=1"; }

// System libraries keep some memory for the life of the process, which isn't a leak. Libraries stay loaded, so that the
// report of a leak can name them.
extern "C" int dlclose(void*) { return 0; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdbus\n"
           "leak:libEGL\n"
           "leak:libGLX\n"
           "leak:_dri.so\n";
}

// Turns the leak detector off while the software renderer is loaded: it crashes on threads of the renderer that are
// just ending.
extern "C" int __lsan_is_turned_off() {
    auto isRenderer = [](dl_phdr_info* library, size_t, void*) {
        return int(strstr(library->dlpi_name, "_dri.so") || strstr(library->dlpi_name, "libgallium"));
    };
    return dl_iterate_phdr(isRenderer, nullptr);
}
