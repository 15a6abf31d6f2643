/*
 * Loads a game's mods and ties their code together, all of them or none. load_mods_at reads the
 * mods in the given order into a LoadedMods; Binding then gathers their hooks, replacements and
 * events, makes an entry stub for each changed routine, and connects imports, callbacks and calls
 * of the game. Errors collect in one list, and the game's function table is changed only if that
 * list stays empty. The global pointer is set before binding, as questions about dependencies go
 * through it, and later serves the stubs and exports that running mods call.
 */
#include "libtrelix/mods/loader.hpp"

#include "guest/errors.hpp"
#include "guest/function_table.hpp"
#include "guest/stubs.hpp"
#include "libtrelix/mods/code.hpp"
#include "libtrelix/mods/routine_slots.hpp"
#include "libtrelix/runtime.hpp"

#include <algorithm>
#include <cstdio>
#include <map>

namespace trelix::mods {

namespace {

using Function = TranslatedFunction*;

// A mod's place in the list is its number, which stubs carry and exports receive, so the order
// must not change once binding has begun.
struct LoadedMod {
    std::shared_ptr<const OpenMod> mod;
    std::unique_ptr<ModCodeHandle> code; // null when it has none, or none that works
    // Where its events begin in the numbering through all mods: after a single mod with 3 events
    // the next one begins at 3, and its second event is number 4.
    u64 first_event = 0;
};

struct LoadedMods {
    std::vector<LoadedMod> list;
    // Stubs hold the addresses of these slots, so the container must leave its elements in place
    // when it grows, as a map does.
    std::map<u32, RoutineSlot> slots;             // by the routines' addresses
    std::vector<std::vector<Function>> callbacks; // by the events' numbers, which run through all mods
    guest::Stubs stubs;

    // Done by hand from the back, since a vector's own destructor promises no order.
    ~LoadedMods() {
        while (!list.empty()) list.pop_back(); // later ones may refer to earlier ones
    }
};
LoadedMods* loaded = nullptr; // never destroyed once it works: guest threads may run in it when the process ends

std::string hex(u32 address) {
    // Room for "0x", eight digits and the closing zero.
    char text[11];
    std::snprintf(text, sizeof text, "0x%08X", address);
    return text;
}

void trelix_trigger_event(u8* memory, trelix_context* context, u64 event) {
    // Callbacks run in the order in which their mods were loaded, because they were added mod by
    // mod from the front of the list. An event without callbacks does nothing.
    for (const Function callback : loaded->callbacks[event]) run_aside(callback, memory, *context);
}

/// What an import of an optional dependency leads to that isn't there.
void unmet_dependency_handler(u8*, trelix_context*, u64 mod_and_import) {
    // One number holds two: the mod in the upper 32 bits, the import in the lower. Mod 2 with
    // import 5 makes 0x200000005.
    const LoadedMod& caller = loaded->list[mod_and_import >> 32];
    const auto& declarations = caller.code->declarations();
    const auto& import = declarations.import_symbols[u32(mod_and_import)];
    std::fprintf(stderr, "[mods] %s called %s of %s, which isn't there\n", caller.mod->manifest.id.c_str(),
                 import.name.c_str(), declarations.dependencies[import.dependency_index].c_str());
    vesperin::end_process(1);
}

/// Binds code that is in memory. Until the last step only the mods themselves change.
class Binding {
public:
    Binding(LoadedMods& all, std::vector<ModLoadError>& errors) : all(all), errors(errors) {}

    // The order of the passes matters. All slots must be complete before stubs are made for them,
    // and the stubs must exist before bind_routines hands them out. Conflicts come last, when the
    // other errors are known. A mod with errors whose code could be read is still bound, so that
    // one start reports as much as it can.
    void run() {
        for (size_t number = 0; number < all.list.size(); ++number)
            if (all.list[number].code) take_changes(number);
        for (const auto& [address, slot] : all.slots)
            entries[address] = all.stubs.make(run_slot, reinterpret_cast<u64>(&slot));
        for (size_t number = 0; number < all.list.size(); ++number) {
            if (!all.list[number].code) continue;
            bind_imports(number);
            bind_callbacks(number);
            bind_routines(number);
        }
        tell_conflicts();
    }

    // To be called only after a run that left no errors, since nothing here is undone. Afterwards
    // the addresses of changed routines lead to the stubs of their slots.
    void change_the_game() const {
        for (const LoadedMod& mod : all.list)
            if (mod.code) mod.code->enter_functions();
        for (const auto& [address, entry] : entries) add_function_to_map(address, entry);
    }

private:
    static constexpr size_t nobody = size_t(-1);

    void complain(size_t number, ModLoadErrorCode error, const std::string& detail) {
        errors.push_back({all.list[number].mod->manifest.id, error, detail});
    }
    // Goes by the id and sees errors from loading as well as those from binding so far, so the
    // answer can change while binding runs.
    bool has_error(size_t number) const {
        return std::ranges::find(errors, all.list[number].mod->manifest.id, &ModLoadError::mod_id) != errors.end();
    }

    RoutineSlot* slot_at(size_t number, u32 address) {
        // The first change makes the slot with the game's own function. Later ones, from whichever
        // mod, get the same slot, because try_emplace leaves an existing entry alone.
        if (const Function routine = find_game_function(address))
            return &all.slots.try_emplace(address, RoutineSlot{routine}).first->second;
        complain(number, ModLoadErrorCode::changes_no_routine, hex(address));
        return nullptr;
    }

    /// Hooks, replacements and events.
    void take_changes(size_t number) {
        LoadedMod& mod = all.list[number];
        const auto& declarations = mod.code->declarations();
        // With the flag a hook goes after the routine, without it before. Hooks of one routine
        // stand in the order in which their mods were loaded.
        for (const auto& hook : declarations.hooks)
            if (RoutineSlot* const slot = slot_at(number, hook.host_vram))
                (hook.flag ? slot->after : slot->before).push_back(mod.code->get_function(hook.function_index));
        for (const auto& replacement : declarations.replacements) {
            RoutineSlot* const slot = slot_at(number, replacement.host_vram);
            if (!slot) continue;
            // Without the flag a replacement yields to an earlier one and is noted as a conflict;
            // with it, it takes over the slot. If mods 0 and 1 replace the same routine, the slot
            // stays with mod 0 unless the entry of mod 1 has the flag.
            if (slot->replaced_by && !replacement.flag) {
                conflicts.push_back({number, *slot->replaced_by, replacement.host_vram});
                continue;
            }
            slot->replaced_by = number;
            slot->target = mod.code->get_function(replacement.function_index);
        }
        for (u32 i = 0; i < declarations.event_symbols.size(); ++i)
            mod.code->set_event(i, all.stubs.make(trelix_trigger_event, mod.first_event + i));
    }

    /// Against a mod that is turned off anyway there is no conflict.
    void tell_conflicts() {
        // A complaint made here counts for has_error at once, so after a mod's first conflict its
        // others are passed over.
        for (const auto& [number, other, address] : conflicts)
            if (!has_error(number) && !has_error(other))
                complain(number, ModLoadErrorCode::routine_is_taken,
                         hex(address) + ", as does " + all.list[other].mod->manifest.id);
    }

    /// The mod that a name in another's code means; nobody when an optional one isn't there.
    struct Dependency {
        size_t number = nobody;
        bool is_optional = false;
    };
    // No result means that the manifest doesn't name the id, which has been complained about
    // already, so callers just go on. The id "." is the mod itself. A required dependency counts
    // as met without a look at the list, so whoever calls load_mods_at must have put it there.
    std::optional<Dependency> find_dependency(size_t number, const std::string& id) {
        const ModManifest& manifest = all.list[number].mod->manifest;
        if (id == ".") return Dependency{number};
        const bool is_optional = manifest.optional_dependencies.contains(id);
        if (!is_optional && !manifest.dependencies.contains(id)) {
            complain(number, ModLoadErrorCode::unnamed_dependency, id);
            return std::nullopt;
        }
        if (!is_dependency_met(number, id)) return Dependency{nobody, is_optional};
        const auto found = std::ranges::find(all.list, id, [](const LoadedMod& m) { return m.mod->manifest.id; });
        return Dependency{size_t(found - all.list.begin()), is_optional};
    }

    // An import ends in one of three ways: a function is set, a complaint is made, or it is passed
    // over because the cause has been reported already.
    void bind_imports(size_t number) {
        ModCodeHandle& code = *all.list[number].code;
        const auto& declarations = code.declarations();
        for (u32 i = 0; i < declarations.import_symbols.size(); ++i) {
            const auto& [name, dependency_index] = declarations.import_symbols[i];
            const std::string& id = declarations.dependencies[dependency_index];
            Function function = nullptr;
            if (id == "*") {
                function = find_base_export(name);
                if (!function) function = find_export(name);
                // The stub adds the number of the calling mod, which the function gets as its
                // first argument; therefore each mod needs a stub of its own.
                if (function) function = all.stubs.make(guest::as_numbered(function), number);
            } else {
                const auto dependency = find_dependency(number, id);
                if (!dependency) continue;
                if (dependency->number != nobody) {
                    // No result here means that the other mod offers no such name: the function
                    // stays null and leads to the complaint below.
                    const auto exported = find_exported(dependency->number, name);
                    if (exported && !*exported) continue; // the other mod has said what it lacks
                    function = exported.value_or(nullptr);
                } else if (dependency->is_optional) {
                    // An unmet optional import is no error. The mod loads, and only the call
                    // itself ends the program, so a mod should ask trelix_is_dependency_met before
                    // it.
                    function = all.stubs.make(unmet_dependency_handler, u64(number) << 32 | i);
                }
            }
            if (function) code.set_import(i, function);
            else complain(number, ModLoadErrorCode::missing_function, name + " of " + id);
        }
    }

    /// Null for a function that the mod would have, weren't it broken.
    std::optional<Function> find_exported(size_t number, const std::string& name) const {
        const ModCodeHandle* const code = all.list[number].code.get();
        if (!code) return has_error(number) ? std::optional<Function>(nullptr) : std::nullopt;
        const auto& list = code->declarations().exported_functions;
        const auto found = std::ranges::find(list, name, &N64Trelix::ExportedFunction::name);
        return found == list.end() ? std::nullopt : std::optional(code->get_function(found->function_index));
    }

    void bind_callbacks(size_t number) {
        const ModCodeHandle& code = *all.list[number].code;
        const auto& declarations = code.declarations();
        for (const auto& callback : declarations.callbacks) {
            const auto& [event, dependency_index] = declarations.dependency_events[callback.dependency_event_index];
            const std::string& id = declarations.dependencies[dependency_index];
            std::vector<Function>* callbacks = nullptr;
            if (id != "*") { // the game itself triggers nothing
                const auto dependency = find_dependency(number, id);
                // A callback for an optional mod that isn't there is dropped without complaint, as
                // its event can never be triggered.
                if (!dependency || (dependency->number == nobody && dependency->is_optional)) continue;
                // The events of a broken mod can't be looked up, and its own error has been noted,
                // so a second one here would blame the wrong mod.
                if (dependency->number != nobody && !all.list[dependency->number].code && has_error(dependency->number))
                    continue;
                if (dependency->number != nobody) callbacks = find_event(dependency->number, event);
            }
            if (callbacks) callbacks->push_back(code.get_function(callback.function_index));
            else complain(number, ModLoadErrorCode::missing_event, event + " of " + id);
        }
    }

    std::vector<Function>* find_event(size_t number, const std::string& name) {
        const LoadedMod& mod = all.list[number];
        if (!mod.code) return nullptr;
        const auto& names = mod.code->declarations().event_symbols;
        const auto found = std::ranges::find(names, name);
        // The pointer stays valid while binding, as the outer vector got its full size when the
        // mods were loaded.
        return found == names.end() ? nullptr : &all.callbacks[mod.first_event + u64(found - names.begin())];
    }

    /// A mod reaches what the game's own calls reach; but where its own replacement is in force, the game's own body.
    /// So a replacement can call what it replaces.
    void bind_routines(size_t number) {
        ModCodeHandle& code = *all.list[number].code;
        const std::vector<u32> addresses = code.get_routines();
        for (u32 i = 0; i < addresses.size(); ++i) {
            const auto slot = all.slots.find(addresses[i]);
            // A slot that nobody has replaced counts as well, so a mod that only hooks a routine
            // reaches it with all hooks. If mod 1 replaces a routine, mod 2 gets the stub and mod
            // 1 the game's own body; with the stub, mod 1 would end up in itself again.
            const bool as_the_game = slot != all.slots.end() && slot->second.replaced_by != number;
            if (const Function own = find_game_function(addresses[i]))
                code.set_routine(i, as_the_game ? entries.at(addresses[i]) : own);
            else complain(number, ModLoadErrorCode::calls_no_routine, hex(addresses[i]));
        }
    }

    struct Conflict {
        // The first is the later mod, which gets the complaint; the second held the slot when it
        // came.
        size_t number, other;
        u32 address;
    };
    LoadedMods& all;
    std::vector<ModLoadError>& errors;
    std::vector<Conflict> conflicts;
    std::map<u32, Function> entries; // to the slots
};

} // namespace

// Needs loaded mods and a number within their list.
const OpenMod& get_loaded_mod(u64 number) { return *loaded->list[number].mod; }

bool is_dependency_met(u64 number, const std::string& dependency) {
    const ModManifest& manifest = get_loaded_mod(number).manifest;
    if (manifest.dependencies.contains(dependency)) return true;
    const auto wanted = manifest.optional_dependencies.find(dependency);
    // A mod that the manifest doesn't name counts as unmet, even if it is loaded.
    if (wanted == manifest.optional_dependencies.end()) return false;
    // Here "*" means the program itself, whose version takes the place of a mod's.
    if (dependency == "*") return is_at_least(get_project_version(), wanted->second);
    return std::ranges::any_of(loaded->list, [&](const LoadedMod& other) {
        const ModManifest& found = other.mod->manifest;
        return found.id == dependency && is_at_least(found.version, wanted->second);
    });
}

LoadResult load_mods_at(const OpenMods& mods, u32 start) {
    LoadResult result;
    delete loaded; // of a game that tests have started before
    auto all = std::make_unique<LoadedMods>();
    // Set this early because is_dependency_met reads it during binding. The local pointer still
    // owns the object, until success is certain.
    loaded = all.get();
    ModMemory memory(start);
    for (const auto& mod : mods) {
        const ModManifest& manifest = mod->manifest;
        // Should the mod take the process down, this is the last line.
        std::printf("[mods] loading %s %s\n", manifest.id.c_str(), to_text(manifest.version).c_str());
        const Complain complain = [&](ModLoadErrorCode error, const std::string& detail) {
            result.errors.push_back({manifest.id, error, detail});
        };
        // A mod without code gets an entry too, since others may ask whether it is there. The
        // reference holds only until the next entry is added.
        LoadedMod& now = all->list.emplace_back(mod, nullptr, all->callbacks.size());
        if (manifest.native) now.code = load_native_code(mod->files, *manifest.native, memory, complain);
        else if (has_console_code(mod->files)) now.code = load_translated_code(mod->files, memory, complain);
        if (now.code) all->callbacks.resize(now.first_event + now.code->declarations().event_symbols.size());
    }
    Binding binding(*all, result.errors);
    binding.run();
    // A single error in one mod rejects them all, as the others may already be bound to its
    // functions.
    if (result.errors.empty()) {
        binding.change_the_game();
        result.size = memory.used();
        // From here on the global pointer alone keeps the object alive.
        all.release();
    } else {
        // The pointer is cleared before its object goes, and the code goes before its memory is
        // zeroed. The game's function table hasn't been touched yet, so nothing has to be taken
        // back there.
        loaded = nullptr;
        all.reset();
        memory.clear();
    }
    return result;
}

} // namespace trelix::mods
