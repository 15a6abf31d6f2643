# Writes a source that lists the game's variables: those that headers name, with their room, and all other addresses that
# sources mention.
file(GLOB_RECURSE headers RELATIVE ${FOLDER} ${FOLDER}/game/*.hpp)
file(GLOB_RECURSE sources ${FOLDER}/game/*.cpp ${FOLDER}/vesperin/*.?pp ${FOLDER}/libtrelix/*.?pp)
list(SORT headers)
foreach(header ${headers})
    file(STRINGS ${FOLDER}/${header} lines REGEX "^inline constexpr Global.*> [a-z_0-9]+;")
    if(lines)
        string(APPEND includes "#include \"${header}\"\n")
    endif()
    foreach(line IN LISTS lines)
        string(REGEX REPLACE ".*> ([a-z_0-9]+);.*" "\\1" name "${line}")
        string(APPEND places "    named(\"${name}\", ${name}),\n")
    endforeach()
    list(APPEND sources ${FOLDER}/${header})
endforeach()
foreach(source ${sources})
    file(READ ${source} text)
    string(REGEX MATCHALL "0x80[12][0-9A-F][0-9A-F][0-9A-F][0-9A-F][0-9A-F]" found "${text}")
    list(APPEND mentioned ${found})
endforeach()
list(REMOVE_DUPLICATES mentioned)
list(JOIN mentioned ", " mentioned)
file(WRITE ${OUTPUT} "${includes}#include \"tests/support/nobodys_memory.hpp\"
namespace game {
static constexpr NamedPlace places[]{
${places}};
}
static constexpr u32 mentioned[]{${mentioned}};
extern const std::span<const NamedPlace> named_places = game::places;
extern const std::span<const u32> mentioned_addresses = mentioned;
")
