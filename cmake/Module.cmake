# module(FOLDER [MODULES...] [THREADED] [SERVERS] [LIBRARIES...] [RIVALS...] [TESTED_WITH...]) builds src/FOLDER as one
# static library on top of MODULES, test/FOLDER as its tests and bench/FOLDER as its benchmarks. The tests of a THREADED
# module also run under the thread sanitizer. Those of a SERVERS module start the stand-in servers, as its benchmarks do.
# LIBRARIES are the system's; only the module itself can include them. RIVALS are libraries with which the benchmarks
# compare it. TESTED_WITH are modules above this one that its tests need.
#
# program(NAME MODULE) builds the program NAME from the main file of MODULE, Main.cpp.
#
# Tools are outside src: module(sample/pack) builds the folder sample/pack.
#
# A file test/FOLDER/NAMEFuzz.cpp, with a function LLVMFuzzerTestOneInput, looks for input that breaks the module.
# "cmake -G Ninja -B build/fuzz -DFUZZ=ON" and "cmake --build build/fuzz --target NAMEFuzz" build a program from it. As
# a test it makes the same short run each time; for a longer one run it by hand: build/fuzz/NAMEFuzz -max_total_time=60
# FUZZ_RUNS N, in the line of its module, shortens the run of a slow one.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release)
endif()

set(SANITIZE "" CACHE STRING "Sanitizers to build with, as for -fsanitize=")
option(WARNINGS_ARE_ERRORS "Stop at the first warning" OFF)

option(FUZZ "Build the fuzzers instead of the tests" OFF)
if(FUZZ)
    set(SANITIZE address,undefined,fuzzer-no-link)
endif()

# With these settings, all checkouts on a computer share what they have compiled, including precompiled headers.
find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_DEPEND=1
        CCACHE_INODECACHE=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
    file(RELATIVE_PATH WAY_TO_SOURCES ${CMAKE_BINARY_DIR} ${CMAKE_SOURCE_DIR})
    add_compile_options(-ffile-prefix-map=${WAY_TO_SOURCES}=
        "$<$<CXX_COMPILER_ID:Clang>:SHELL:-Xclang -fno-pch-timestamp>")
endif()

# The code compares times by signed overflow, accesses records through other types, and needs the same rounding
# everywhere. Crash reports walk the stack by its frame pointers.
add_compile_options(-fwrapv -fno-strict-aliasing -ffp-contract=off -fno-omit-frame-pointer
    -Wall -Wextra -Wno-missing-field-initializers -ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
# GCC doesn't see that an element on the stack removes itself from its list.
add_compile_options($<$<CXX_COMPILER_ID:GNU>:-Wno-dangling-pointer>)
if(WARNINGS_ARE_ERRORS)
    add_compile_options(-Werror)
endif()
# The fuzzers and the tests with sanitizers also stop at a wrong index into a container. In the players' program, this
# check would cost up to a tenth of the time in the innermost loops. That program has the protections that Linux
# distributions give to theirs: they turn memory errors that could be exploited into crashes.
if(SANITIZE)
    add_compile_options(-D_GLIBCXX_ASSERTIONS)
else()
    add_compile_options(-fstack-protector-strong -fstack-clash-protection
        -U_FORTIFY_SOURCE $<$<NOT:$<CONFIG:Debug>>:-D_FORTIFY_SOURCE=3>)
    add_link_options(-Wl,-z,now)
endif()
# After a small change, most of the time is spent on linking.
find_program(LLD ld.lld)
if(LLD)
    add_link_options(-fuse-ld=lld)
endif()
if(SANITIZE)
    add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all -g1)
    add_link_options(-fsanitize=${SANITIZE})
    # The sanitizers' tables hold millions of addresses, which would have to be relocated each time a test starts.
    add_link_options($<$<STREQUAL:$<TARGET_PROPERTY:TYPE>,EXECUTABLE>:-no-pie>)
    set(SANITIZER_SETTINGS ${CMAKE_SOURCE_DIR}/cmake/Sanitizers.cpp)
endif()

enable_testing()
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
find_package(Threads REQUIRED)
include(GoogleTest)
add_custom_target(tests)
add_custom_target(threaded-tests)

# Compilers would spend most of their time reading the standard library. So all files share precompiled headers.
foreach(NAME Standard Testing)
    file(CONFIGURE OUTPUT ${NAME}.cpp CONTENT "")
    add_library(${NAME} OBJECT EXCLUDE_FROM_ALL ${CMAKE_BINARY_DIR}/${NAME}.cpp)
    target_precompile_headers(${NAME} PRIVATE <algorithm> <array> <bit> <chrono> <cmath> <cstring> <deque> <functional>
        <map> <memory> <mutex> <optional> <span> <string> <unordered_map> <variant> <vector>)
endforeach()
target_precompile_headers(Testing PRIVATE <filesystem> <fstream> <random> <thread> <gtest/gtest.h>)
target_link_libraries(Testing GTest::gtest)
# The tested code is optimised; its tests needn't be. _FORTIFY_SOURCE only works in optimised code. Without "SHELL:",
# CMake would leave out the second -U_FORTIFY_SOURCE.
set(TEST_OPTIONS "SHELL:-O0 -U_FORTIFY_SOURCE")
target_compile_options(Testing PRIVATE ${TEST_OPTIONS})

# Finds the suites in these test files that use a real window, and returns them as a filter.
function(find_window_suites FILTER)
    set(SUITES "")
    foreach(FILE ${ARGN})
        file(READ ${FILE} TEXT)
        if(TEXT MATCHES "#include \"test/(Host/Screen|App/[A-Za-z]+)\\.h\"")
            string(REGEX MATCHALL "\nTEST(_[FP])?\\([A-Za-z0-9]+" FOUND "${TEXT}")
            list(TRANSFORM FOUND REPLACE ".*\\((.*)" "\\1.*")
            list(APPEND SUITES ${FOUND})
        endif()
    endforeach()
    list(REMOVE_DUPLICATES SUITES)
    list(JOIN SUITES ":" SUITES)
    set(${FILTER} "${SUITES}" PARENT_SCOPE)
endfunction()

function(find_sources PATH FOLDER)
    if(FOLDER MATCHES "^(sample|test)/")
        set(${PATH} ${CMAKE_SOURCE_DIR}/${FOLDER} PARENT_SCOPE)
    else()
        set(${PATH} ${CMAKE_SOURCE_DIR}/src/${FOLDER} PARENT_SCOPE)
    endif()
endfunction()

function(module FOLDER)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "THREADED;SERVERS" FUZZ_RUNS "LIBRARIES;RIVALS;TESTED_WITH")
    string(REPLACE "/" "-" NAME ${FOLDER})
    string(REPLACE "/" "-" BELOW "${ARG_UNPARSED_ARGUMENTS}")
    string(REPLACE "/" "-" ABOVE "${ARG_TESTED_WITH}")

    find_sources(PATH ${FOLDER})
    file(GLOB SOURCES CONFIGURE_DEPENDS ${PATH}/*.cpp)
    list(REMOVE_ITEM SOURCES ${PATH}/Main.cpp)
    if(SOURCES)
        add_library(${NAME} STATIC ${SOURCES})
        target_precompile_headers(${NAME} REUSE_FROM Standard)
        set(SCOPE PUBLIC)
    else()
        add_library(${NAME} INTERFACE)
        set(SCOPE INTERFACE)
    endif()
    target_include_directories(${NAME} ${SCOPE} ${CMAKE_SOURCE_DIR}/src ${CMAKE_SOURCE_DIR})
    target_link_libraries(${NAME} ${SCOPE} ${BELOW} Threads::Threads)
    if(ARG_LIBRARIES)
        target_link_libraries(${NAME} PRIVATE ${ARG_LIBRARIES})
    endif()

    file(GLOB FUZZERS CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/test/${FOLDER}/*Fuzz.cpp)
    if(FUZZ)
        set_target_properties(${NAME} PROPERTIES EXCLUDE_FROM_ALL ON)
        fuzzers("${ABOVE};${NAME}" "${ARG_FUZZ_RUNS}" ${FUZZERS})
        return()
    endif()

    file(GLOB TESTS CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/test/${FOLDER}/*.cpp)
    if(FUZZERS)
        list(REMOVE_ITEM TESTS ${FUZZERS})
    endif()
    if(TESTS)
        add_executable(test-${NAME} ${TESTS} ${SANITIZER_SETTINGS})
        target_precompile_headers(test-${NAME} REUSE_FROM Testing)
        target_compile_options(test-${NAME} PRIVATE ${TEST_OPTIONS})
        target_link_libraries(test-${NAME} ${ABOVE} ${NAME} GTest::gtest_main)
        if(ARG_SERVERS)
            add_dependencies(test-${NAME} QmServers)
        endif()
        set(LABEL ${NAME})
        if(ARG_THREADED)
            add_dependencies(threaded-tests test-${NAME})
            string(PREPEND LABEL threaded-)
        endif()
        add_dependencies(tests test-${NAME})
        find_window_suites(WITH_WINDOW ${TESTS})
        gtest_discover_tests(test-${NAME} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 TEST_FILTER "*-${WITH_WINDOW}"
            PROPERTIES LABELS ${LABEL} TIMEOUT 900)
        if(WITH_WINDOW)
            gtest_discover_tests(test-${NAME} DISCOVERY_MODE PRE_TEST DISCOVERY_TIMEOUT 60 TEST_FILTER "${WITH_WINDOW}"
                PROPERTIES LABELS ${LABEL}-window TIMEOUT 900)
        endif()
    endif()

    file(GLOB BENCHES CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/${FOLDER}/*.cpp)
    if(BENCHES)
        add_executable(bench-${NAME} ${BENCHES})
        target_link_options(bench-${NAME} PRIVATE -rdynamic)  # bench/Profile.h finds functions by their names
        target_include_directories(bench-${NAME} PRIVATE ${CMAKE_SOURCE_DIR})
        target_link_libraries(bench-${NAME} ${ABOVE} ${NAME} ${ARG_RIVALS} benchmark::benchmark_main)
        if(ARG_SERVERS)
            add_dependencies(bench-${NAME} QmServers)
        endif()
    endif()
endfunction()

function(program NAME MODULE)
    if(FUZZ)
        return()
    endif()
    string(REPLACE "/" "-" LIBRARY ${MODULE})
    find_sources(PATH ${MODULE})
    add_executable(${NAME} ${PATH}/Main.cpp ${SANITIZER_SETTINGS})
    target_link_libraries(${NAME} ${LIBRARY})
endfunction()

function(fuzzers LIBRARIES RUNS)
    if(NOT RUNS)
        set(RUNS 50000)
    endif()
    foreach(SOURCE ${ARGN})
        get_filename_component(NAME ${SOURCE} NAME_WE)
        add_executable(${NAME} ${SOURCE} ${CMAKE_SOURCE_DIR}/cmake/Fuzzer.cpp)
        target_link_libraries(${NAME} ${LIBRARIES} Base-rtl GTest::gtest -fsanitize=fuzzer)
        add_test(NAME ${NAME} COMMAND ${NAME} -seed=1 -runs=${RUNS})
    endforeach()
endfunction()
