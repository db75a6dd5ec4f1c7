# module(FOLDER [MODULES...] [THREADED]) builds src/FOLDER as one static library on top of MODULES,
# test/FOLDER as its tests and bench/FOLDER as its benchmarks. The tests of a THREADED module also run
# under the thread sanitizer.
#
# program(NAME MODULE) builds the program NAME from src/MODULE's main file, Main.cpp.

set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
if(NOT CMAKE_BUILD_TYPE)
    set(CMAKE_BUILD_TYPE Release)
endif()

set(SANITIZE "" CACHE STRING "Sanitizers to build with, as for -fsanitize=")
option(WARNINGS_ARE_ERRORS "Stop at the first warning" OFF)

find_program(CCACHE ccache)
if(CCACHE)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

# Times compare by signed overflow, records are reached through other types, rounding must repeat, and the
# crash report walks the stack by its frame pointers.
add_compile_options(-fwrapv -fno-strict-aliasing -ffp-contract=off -fno-omit-frame-pointer -Wall -Wextra -Wno-missing-field-initializers
    -ffile-prefix-map=${CMAKE_SOURCE_DIR}/=)
if(WARNINGS_ARE_ERRORS)
    add_compile_options(-Werror)
endif()
if(SANITIZE)
    add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all -g1)
    add_link_options(-fsanitize=${SANITIZE})
endif()

enable_testing()
find_package(GTest REQUIRED)
find_package(benchmark REQUIRED)
find_package(Threads REQUIRED)
include(GoogleTest)
add_custom_target(threaded-tests)

function(module FOLDER)
    cmake_parse_arguments(PARSE_ARGV 1 ARG "THREADED" "" "")
    string(REPLACE "/" "-" NAME ${FOLDER})
    string(REPLACE "/" "-" BELOW "${ARG_UNPARSED_ARGUMENTS}")

    file(GLOB SOURCES CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/src/${FOLDER}/*.cpp)
    list(REMOVE_ITEM SOURCES ${CMAKE_SOURCE_DIR}/src/${FOLDER}/Main.cpp)
    if(SOURCES)
        add_library(${NAME} STATIC ${SOURCES})
        set(SCOPE PUBLIC)
    else()
        add_library(${NAME} INTERFACE)
        set(SCOPE INTERFACE)
    endif()
    target_include_directories(${NAME} ${SCOPE} ${CMAKE_SOURCE_DIR}/src)
    target_link_libraries(${NAME} ${SCOPE} ${BELOW} Threads::Threads)

    file(GLOB TESTS CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/test/${FOLDER}/*.cpp)
    if(TESTS)
        add_executable(test-${NAME} ${TESTS})
        target_include_directories(test-${NAME} PRIVATE ${CMAKE_SOURCE_DIR})
        target_link_libraries(test-${NAME} ${NAME} GTest::gtest_main)
        set(LABEL ${NAME})
        if(ARG_THREADED)
            add_dependencies(threaded-tests test-${NAME})
            string(PREPEND LABEL threaded-)
        endif()
        gtest_discover_tests(test-${NAME} DISCOVERY_MODE PRE_TEST
            PROPERTIES LABELS ${LABEL} TIMEOUT 120)
    endif()

    file(GLOB BENCHES CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/bench/${FOLDER}/*.cpp)
    if(BENCHES)
        add_executable(bench-${NAME} ${BENCHES})
        target_link_libraries(bench-${NAME} ${NAME} benchmark::benchmark_main)
    endif()
endfunction()

function(program NAME MODULE)
    string(REPLACE "/" "-" LIBRARY ${MODULE})
    add_executable(${NAME} ${CMAKE_SOURCE_DIR}/src/${MODULE}/Main.cpp)
    target_link_libraries(${NAME} ${LIBRARY})
endfunction()
