# How every part of the house is built: one language level, one set of warnings, one function per kind of target.
set(CMAKE_CXX_STANDARD 20)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1 -DNDEBUG")

# What one checkout compiled serves all others: paths count from the checkout's folder, also in precompiled headers. These
# must be made of the very same files, so comments count, too: that is what CCACHE_DEPEND is for.
find_program(CCACHE ccache)
if(CCACHE AND NOT CMAKE_CXX_COMPILER_LAUNCHER)
    set(CMAKE_CXX_COMPILER_LAUNCHER ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1
        CCACHE_DEPEND=1 CCACHE_SLOPPINESS=pch_defines,time_macros ${CCACHE})
    set(CMAKE_C_COMPILER_LAUNCHER ${CMAKE_CXX_COMPILER_LAUNCHER})
endif()

# Game code relies on exact floats, wrapping integers, records laid over raw memory, and entries that can be patched.
# Warnings stop the build in CI alone: newer compilers see mistakes where there are none.
add_compile_options(
    -Wall -Wextra $<$<BOOL:$ENV{CI}>:-Werror> -Wno-missing-field-initializers
    -ffp-contract=off -fno-strict-aliasing -fwrapv -fcf-protection=none -fno-optimize-sibling-calls
    -fmacro-prefix-map=${CMAKE_SOURCE_DIR}/= -fdebug-prefix-map=${CMAKE_SOURCE_DIR}=.)
if(CMAKE_CXX_COMPILER_ID STREQUAL Clang)
    # It doesn't know noipa. Without these it would inline routines that mods replace.
    add_compile_options(-fPIC -fsemantic-interposition -fvisibility-inlines-hidden -Wno-unknown-attributes)
endif()

if(KESTRUN_SANITIZE)
    # Warnings don't stop these builds: the checks' own code makes GCC see mistakes where there are none.
    add_compile_options(-fsanitize=${KESTRUN_SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer -Wno-error)
    add_link_options(-fsanitize=${KESTRUN_SANITIZE})
endif()

# A library of all sources in a folder (and its subfolders), with the modules and packages it stands on. The folder's name
# with _ for / is the library's. Folders named "tools" hold programs of their own, and d3d12 is built with the tests.
function(house_module folder)
    string(REPLACE / _ name ${folder})
    file(GLOB_RECURSE sources RELATIVE ${CMAKE_CURRENT_SOURCE_DIR} CONFIGURE_DEPENDS ${folder}/*.cpp)
    list(FILTER sources EXCLUDE REGEX "/(tools|d3d12)/")
    if(sources)
        add_library(${name} STATIC ${sources})
        set(use PUBLIC)
    else()
        add_library(${name} INTERFACE) # headers alone
        set(use INTERFACE)
    endif()
    target_include_directories(${name} ${use} ${CMAKE_SOURCE_DIR})
    target_link_libraries(${name} ${use} ${ARGN})
endfunction()

# house_shader(MODULE NAME SOURCE ENTRY [DEFINITION...]): compiles a GLSL source (its ending names the stage) for Vulkan and
# offers its words to the module's sources: uint32_t words[] = {
# #include "shaders/NAME.inc"
# };
function(house_shader module name source entry)
    find_program(GLSLANG glslangValidator REQUIRED)
    find_program(SPIRV_OPT spirv-opt REQUIRED)
    set(result ${CMAKE_BINARY_DIR}/shaders/${name})
    list(TRANSFORM ARGN PREPEND -D)
    add_custom_command(OUTPUT ${result}.spv ${result}.inc # the first is what the dependency file names
        COMMAND ${CMAKE_COMMAND} -E make_directory ${CMAKE_BINARY_DIR}/shaders
        COMMAND ${GLSLANG} --quiet -V --target-env vulkan1.1 -e ${entry} --source-entrypoint main ${ARGN}
            --depfile ${result}.d -o ${result}.spv ${source}
        COMMAND ${SPIRV_OPT} --target-env=vulkan1.1 --strip-debug -O ${result}.spv -o ${result}.spv
        COMMAND ${CMAKE_COMMAND} -D INPUT=${result}.spv -D OUTPUT=${result}.inc -P ${CMAKE_SOURCE_DIR}/cmake/WordsOf.cmake
        DEPENDS ${source} DEPFILE ${result}.d
        COMMENT "Shader ${name}" VERBATIM)
    target_sources(${module} PRIVATE ${result}.inc)
    target_include_directories(${module} PRIVATE ${CMAKE_BINARY_DIR})
endfunction()
