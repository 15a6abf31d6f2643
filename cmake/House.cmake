# How every part of the house is built: one language level, one set of warnings, one function per kind of target.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")

find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    set(CMAKE_C_COMPILER_LAUNCHER ${CCACHE})
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CCACHE})
endif()

# Game code relies on exact floats, wrapping integers, records laid over raw memory, and entries that can be patched.
add_compile_options(
    -Wall -Wextra -Werror
    -ffp-contract=off -fno-strict-aliasing -fwrapv -fcf-protection=none -fno-optimize-sibling-calls
    -fmacro-prefix-map=${CMAKE_SOURCE_DIR}/=)

if(KESTRUN_SANITIZE)
    add_compile_options(-fsanitize=${KESTRUN_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
    add_link_options(-fsanitize=${KESTRUN_SANITIZE})
endif()

# A library of all sources in a folder (and its subfolders), with the modules and packages it stands on.
function(house_module name)
    file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${name}/*.cpp)
    add_library(${name} STATIC ${sources})
    target_include_directories(${name} PUBLIC ${CMAKE_SOURCE_DIR})
    target_link_libraries(${name} PUBLIC ${ARGN})
endfunction()
