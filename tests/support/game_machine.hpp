/// A guest machine in which the game could run: the sample cartridge's data lies in memory, and every routine stands at
/// its address.
#pragma once

#include "cartridge/image.hpp"
#include "game/function_table.hpp"
#include "game/objects/object_pool.hpp"
#include "tests/support/guest_machine.hpp"

#include <vector>

struct GameMachine : GuestMachine {
    GameMachine() {
        cartridge::write_data(cartridge::initialised_data);
        for (const trelix::SectionEntry& section : game::sections())
            for (const trelix::FunctionEntry& routine : std::span(section.functions, section.function_count))
                trelix::add_function_to_map(section.ram + routine.offset, routine.function);
    }

    /// Room for what a test hands to routines.
    template <class T> static guest::Ptr<T> scratch(u32 offset = 0) { return guest::Ptr<T>(0x80700000 + offset); }

    static guest::Ptr<char> text(std::string_view text, u32 offset = 0) {
        guest::write_text(scratch<char>(offset), text, u32(text.size()) + 1);
        return scratch<char>(offset);
    }
};

namespace game {

/// All objects that this routine updates.
inline std::vector<Ptr<ObjectSlot>> all(Callback<void(Ptr<ObjectSlot>)> update) {
    std::vector<Ptr<ObjectSlot>> found;
    for (Ptr<ObjectSlot> slot = update_head; slot; slot = slot->updates->next)
        if (slot->update == update) found.push_back(slot);
    return found;
}

} // namespace game
