# house_tests(FOLDER [LIBRARY...]): one GoogleTest program of all sources in tests/FOLDER. It links the library of the same
# name, if there is one, and those given. CTest runs every case in a process and an empty folder of its own.
find_package(GTest REQUIRED)
include(GoogleTest)

function(house_tests folder)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${folder}/*.cpp)
    if(NOT sources)
        return()
    endif()
    string(REPLACE / _ module ${folder})
    string(REPLACE / . subject ${folder})
    set(program ${module}_tests)
    add_executable(${program} ${sources})
    target_link_libraries(${program} PRIVATE checkout ${ARGN} $<TARGET_NAME_IF_EXISTS:${module}> GTest::gtest_main)
    target_precompile_headers(${program} PRIVATE <gtest/gtest.h>)
    # CMake's name for a program that starts others; it serves at home as well as for foreign machines.
    set_target_properties(${program} PROPERTIES CROSSCOMPILING_EMULATOR ${CMAKE_SOURCE_DIR}/tests/in_own_folder)
    # The cases are listed when they are run: a program with sanitizers is no part of the build.
    gtest_discover_tests(${program}
        TEST_PREFIX ${subject}.
        DISCOVERY_MODE PRE_TEST
        DISCOVERY_TIMEOUT 60
        PROPERTIES LABELS ${subject})
endfunction()
