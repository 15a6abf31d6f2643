/*
 * Implements what the runtime offers to mods by name: their options, facts about the mod itself,
 * logging, the save file, and what a hooked routine has returned. The calling mod's number comes
 * first, and manifest_of turns it into a manifest; mod_export wraps the functions for calls with
 * guest registers. The two register functions enter them as base exports, which must happen before
 * mods are bound, or imports of these names won't find them. Texts go out through give_text.
 */
#include "libtrelix/mods/exports.hpp"

#include "libtrelix/guest_heap.hpp"
#include "libtrelix/mods.hpp"
#include "libtrelix/mods/loader.hpp"
#include "libtrelix/mods/options.hpp"
#include "libtrelix/mods/routine_slots.hpp"
#include "libtrelix/saves.hpp"

#include <cstdio>
#include <set>

namespace trelix::mods {

using guest::Ptr;

static const ModManifest& manifest_of(u64 mod) { return get_loaded_mod(mod).manifest; }

Ptr<char> give_text(const std::string& text) {
    const u32 room = u32(text.size()) + 1;
    // The room counts the closing zero, so an empty text still takes one byte. A null pointer from
    // the heap is passed on to the mod with nothing written.
    const Ptr<char> place(guest_heap_alloc(room));
    if (place) guest::write_text(place, text, room);
    return place;
}

// --- options ---------------------------------------------------------------------------------------------------------

/// Zero or an empty text when the mod has no such option, or one of another type.
template <class T> static T option_of(u64 mod, Ptr<char> name) {
    const ModManifest& manifest = manifest_of(mod);
    const std::string id = guest::read_text(name);
    const ConfigValue value = get_option(manifest, id);
    // An option that is on or off can be read as a number too, as 1 or 0. Its value holds a bool,
    // which the test for u32 below wouldn't match.
    if constexpr (std::is_same_v<T, u32>)
        if (const bool* const on = std::get_if<bool>(&value)) return *on;
    if (const T* const found = std::get_if<T>(&value)) return *found;
    // As this is a template, each type has its own set, and a wrong option is reported once for
    // each mod, name and type. Otherwise a mod that asks in every frame would flood the output.
    static std::set<std::pair<u64, std::string>> told; // only one guest thread runs at a time
    if (told.emplace(mod, id).second)
        std::printf("[mods] %s: no option \"%s\" of this type\n", manifest.id.c_str(), id.c_str());
    return {};
}

static u32 trelix_get_config_u32(u64 mod, Ptr<char> option) { return option_of<u32>(mod, option); }
static double trelix_get_config_double(u64 mod, Ptr<char> option) { return option_of<double>(mod, option); }
static Ptr<char> trelix_get_config_string(u64 mod, Ptr<char> option) {
    return give_text(option_of<std::string>(mod, option));
}

// --- the mod itself --------------------------------------------------------------------------------------------------

static u32 trelix_is_dependency_met(u64 mod, Ptr<char> id) { return is_dependency_met(mod, guest::read_text(id)); }
static Ptr<char> trelix_get_mod_id(u64 mod) { return give_text(manifest_of(mod).id); }
static Ptr<char> trelix_get_mod_path(u64 mod) { return give_text(get_loaded_mod(mod).files.path()); }
static Ptr<char> trelix_get_mod_folder_path(u64) { return give_text(get_mod_folder_path()); }
static void trelix_get_mod_version(u64 mod, Ptr<u32> three) {
    const Version& version = manifest_of(mod).version;
    // Writes three words in a row, so the mod must provide 12 bytes; version 1.2.3 is stored as 1,
    // 2, 3.
    for (const s32 number : {version.major, version.minor, version.patch}) *three++ = u32(number);
}
static void trelix_log(u64 mod, Ptr<char> text) {
    std::printf("[mods] %s: %s\n", manifest_of(mod).id.c_str(), guest::read_text(text).c_str());
}
static u32 trelix_change_save_file(u64, Ptr<char> folder, Ptr<char> name) {
    return change_save_file(guest::read_text(folder), guest::read_text(name));
}

void register_config_exports() {
    register_base_export("trelix_get_config_u32", mod_export<trelix_get_config_u32>);
    register_base_export("trelix_get_config_double", mod_export<trelix_get_config_double>);
    register_base_export("trelix_get_config_string", mod_export<trelix_get_config_string>);
    register_base_export("trelix_is_dependency_met", mod_export<trelix_is_dependency_met>);
    register_base_export("trelix_get_mod_id", mod_export<trelix_get_mod_id>);
    register_base_export("trelix_get_mod_path", mod_export<trelix_get_mod_path>);
    register_base_export("trelix_get_mod_folder_path", mod_export<trelix_get_mod_folder_path>);
    register_base_export("trelix_get_mod_version", mod_export<trelix_get_mod_version>);
    register_base_export("trelix_log", mod_export<trelix_log>);
    register_base_export("trelix_change_save_file", mod_export<trelix_change_save_file>);
}

// --- what a hooked routine has returned ------------------------------------------------------------------------------

static s32 trelixhook_get_return_s32(u64) {
    const trelix_context* const returned = get_returned_registers();
    // Guest code returns integers in register 2, which is v0, and floating point numbers in f0.
    // When there are no returned registers the answer is zero, which a mod can't tell from a zero
    // that the routine returned.
    return returned ? s32(returned->r[2]) : 0;
}
static float trelixhook_get_return_float(u64) {
    const trelix_context* const returned = get_returned_registers();
    // The registers don't say what type they hold, so the mod must call the function that fits the
    // hooked routine: this one reads f0 as a single, the next one as a double.
    return returned ? returned->f[0].fl : 0;
}
static double trelixhook_get_return_double(u64) {
    const trelix_context* const returned = get_returned_registers();
    return returned ? returned->f[0].d : 0;
}

void register_hook_exports() {
    register_base_export("trelixhook_get_return_s32", mod_export<trelixhook_get_return_s32>);
    register_base_export("trelixhook_get_return_float", mod_export<trelixhook_get_return_float>);
    register_base_export("trelixhook_get_return_double", mod_export<trelixhook_get_return_double>);
}

} // namespace trelix::mods
