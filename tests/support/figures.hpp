/// Characters with the sample cartridge's figures and animations, on a map of the test's own. The cartridge is read at
/// once, without threads.
#pragma once

#include "cartridge/figures/motions.hpp"
#include "game/characters/animations.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/characters/pose_update.hpp"
#include "game/characters/skeleton.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/world/character_kinds.hpp"
#include "tests/support/bodies.hpp"

#include <map>

// Puts figures on a map with no cartridge behind them. The constructor makes the wanted assets,
// copies those of the common data into guest memory and has the game's chunked cartridge reads
// answered from blocks. With that in place, figure sets up a character and frame brings its pose
// and then its skeleton up to date. The machine must therefore exist before either is called, and
// its destructor gives the routine back.
struct FigureMachine : PeopledMachine {
    FigureMachine() {
        for (const cartridge::Asset& asset : cartridge::assets) {
            if (!wanted(asset.offset)) continue;
            cartridge::Bytes& bytes = blocks[asset.offset.value];
            // The blocks are static, so an asset is made by the first machine and found ready by
            // later ones. The copy into guest memory below is still done by each.
            if (bytes.empty()) bytes = asset.make();
            const u32 common = asset.offset.value - game::common_data_place.value;
            // An asset that lies before the common data wraps round to a huge unsigned number, so
            // this one comparison keeps out both sides.
            if (common < game::common_data_size) guest::write_bytes(game::common_models + common, bytes);
        }
        game::animation_infos = game::animation_info_table;
        game::animation_offsets = game::animation_offset_table;
        guest::replace_routine(game::routines<game::rom_read_chunked>[0], read);
        game::game_mode_bits = game::mode_play | game::play_is_updated;
        game::player_figures[0] = game::CharacterKind::player;
    }
    ~FigureMachine() { guest::restore_routine(game::routines<game::rom_read_chunked>[0]); }

    /// One that stands, on its first frame.
    static const game::Character& figure(game::ObjectRole role, game::Point at, float heading = 0) {
        const auto slot = character(role, at);
        const game::Character& record = *slot->record.as<game::Character>();
        record.kind = game::CharacterKind::player;
        record.weapon = 1;
        record.heading = heading;
        record.zone = record.area = 0;
        request_animation(record, cartridge::Motion::stand);
        character_pose_init(guest::pointer_to(record));
        return record;
    }
    static void frame(const game::Character& figure) {
        character_pose_update(guest::pointer_to(figure));
        skeleton_pose_prepare(guest::pointer_to(figure));
    }

    /// What is in the cartridge, by offset.
    static inline std::map<u32, cartridge::Bytes> blocks;

private:
    // Only what passes here gets into blocks. A test that needs another asset has to let its
    // offset through; the upper bounds themselves are left out.
    static bool wanted(CartridgeOffset offset) {
        return offset == game::animation_files || offset == game::strip_files ||
               (offset >= CartridgeOffset{0x200000} && offset < CartridgeOffset{0x279D00}) ||
               (offset >= game::common_data_place && offset < game::stage_common_data_place);
    }

    // Takes cartridge offset, guest address and size from the first three argument registers and
    // copies in runs, so that a read may cross from one block into the next.
    static void read(u8*, trelix_context* c) {
        const u32 offset = u32(c->r[4]), to = u32(c->r[5]), size = u32(c->r[6]);
        for (u32 i = 0; i < size; ++i) { // what lies nowhere is 0
            // Finds the first block that starts after this byte; the one before it is the only one
            // that is tried.
            const auto block = blocks.upper_bound(offset + i);
            if (block == blocks.begin()) continue;
            const auto& [start, bytes] = *std::prev(block);
            const u32 place = offset + i - start;
            // As much as both the request and the block still have. With 16 bytes at 0x100, a read
            // of 12 from 0x108 copies a run of 8, then finds place 16 past the end and writes four
            // zeros one by one.
            const u32 run = place < bytes.size() ? std::min(size - i, u32(bytes.size()) - place) : 0;
            if (run == 0) {
                *guest::Ptr<u8>(to + i) = 0;
                continue;
            }
            guest::write_bytes(to + i, {&bytes[place], run});
            // One less than the run, as the loop adds the last one itself.
            i += run - 1;
        }
    }
};
