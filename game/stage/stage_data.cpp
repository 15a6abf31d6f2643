/*
 * Loads what a stage needs from the cartridge into fixed parts of memory. stage_load finds the
 * kind of the current set, then loads tables, shared textures, figures, packed blocks and plain
 * blocks in turn. Packed blocks go to addresses that depend on the kind, while plain ones are
 * stacked upwards and the segment pointers note where each begins. A failed check in a helper
 * throws, and stage_load turns that into a message and a stage that is left.
 */
#include "game/stage/stage_data.hpp"

#include "game/characters/figures_in_memory.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/stage/stage_steps.hpp"
#include "game/stage/stages.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/versus/match_settings.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_tables.hpp"
#include "guest/errors.hpp"

#include <stdexcept>

namespace game {
namespace {

// Behind the plain blocks lie the figures, behind the packed ones the sounds.
constexpr u32 figures_start = 0x8025CA00, sounds_start = 0x80362400;

// The words end the sentence that stage_load shows, so they must read well after "can't be
// played:".
[[noreturn]] void refuse(const char* why) { throw std::runtime_error(why); }

// --- packed blocks ---------------------------------------------------------------------------------------------------

void unpack(const CartridgeRange& block, u32 to) {
    if (!rom_unpack(block, to, sounds_start)) refuse("its textures are damaged");
}

/// The kinds share out the memory for packed blocks in four ways.
u32 layout_of(s32 kind) {
    // Kind 12 alone has layout 2, where packed_block_4 and packed_block_5 have place 0 and are
    // skipped.
    constexpr u8 layouts[stage_kind_count]{0, 1, 3, 0, 1, 1, 3, 0, 1, 0, 1, 1, 2};
    return layouts[kind];
}
struct PackedBlock {
    KindBlock block;
    std::array<u32, 4> places; // by layout; 0: these kinds go without
};
constexpr PackedBlock packed_blocks[]{
    {packed_block_2, {0x802D8400, 0x802D8400, 0x802D8400, 0x802D8400}},
    {packed_block_4, {0x80312400, 0x80322400, 0, 0x80322400}},
    {packed_block_5, {0x8034A400, 0x80351930, 0, 0x8034A400}},
    {packed_block_7, {0x803346E0, 0x80335C80, 0x80322400, 0x80333570}},
    {packed_block_8, {0x80356750, 0x80358E60, 0x8034A400, 0x80356750}},
    {packed_block_10, {0x80345850, 0x8034A888, 0x80346DF0, 0x80341FD0}},
    {packed_block_11, {0x80360390, 0x8035FBC0, 0x80360390, 0x80360390}},
};

/// Two kinds have few blocks of their own, and borrow the others.
const CartridgeRange& block_of(KindBlock block, s32 kind) {
    // The >= leans on the order of KindBlock: kind 12 also owns packed_block_10, packed_block_11
    // and plain_block_12. So its packed_block_8 comes from row 1, but its packed_block_10 from row
    // 12.
    const bool is_own = block == packed_block_2 || block == packed_block_7 || (kind == 12 && block >= packed_block_10);
    return kind_blocks[block][(kind == 6 || kind == 12) && !is_own ? 1 : kind];
}

void load_packed_blocks(s32 set, s32 kind) {
    const u32 layout = layout_of(kind);
    unpack(set_textures[u32(set)], layout == 0 ? 0x802FA400 : 0x802FF400);
    for (const auto& [block, places] : packed_blocks)
        if (places[layout] != 0) unpack(block_of(block, kind), places[layout]);
}

// --- plain blocks ----------------------------------------------------------------------------------------------------

void load_plain_blocks(s32 set, s32 kind) {
    // The common data that title_start had loaded at segment_1 stays, and the stage's blocks begin
    // behind it.
    u32 next = segment_1 + stage_common_data_size;
    const auto read = [&](const CartridgeRange& block) {
        // The subtraction is unsigned, so next must not pass figures_start. Checking each block
        // before it is read keeps it so; a block that fills the room exactly is accepted.
        if (block.size() > figures_start - next) refuse("its models are larger than their room");
        rom_read_chunked(block.start, Ptr<u8>(next), block.size());
        next += block.size();
    };
    segment_3 = next;
    read(set_models[u32(set)]);
    segment_6 = next;
    // Without this block segment_6 and segment_4 get the same address.
    if (kind != 12) read(block_of(plain_block_6, kind));
    segment_4 = next;
    read(block_of(plain_block_9, kind));
    segment_5 = next;
    read(block_of(plain_block_12, kind));
}

// --- figures ---------------------------------------------------------------------------------------------------------

void load_figures(s32 kind) {
    if (player_mode_bits.has(one_player))
        return resident_load(kind < 3 ? Ptr<u8>(first_stage_figures) : Ptr<u8>(later_stage_figures));

    const MatchSettings& settings = *match_settings;
    // Room for the player's figure, one for each of four players, and the end mark.
    const Local<u8, 6> figures;
    s32 count = 0;
    figures[count++] = CharacterKind::player;
    for (s32 player = 0; player < player_count; ++player) {
        // Each player has three places in the list: player 2 with roster place 1 takes entry 7.
        const u8 figure = settings.rosters_loaded[3 * player + settings.roster_places[player]];
        player_figures[u32(player)] = figure;
        if (figure != CharacterKind::player) figures[count++] = figure;
    }
    figures[count] = CharacterKind::none;
    resident_load(figures);
}

} // namespace

void stage_load() {
    const s32 set = stage_data_index;
    try {
        if (set < 0 || u32(set) >= stage_set_count) refuse("the cartridge doesn't have it");
        const s32 kind = stage_kinds[u32(set)];
        // The kind indexes the layouts and the block tables, so it is checked before either is
        // used.
        if (u32(kind) >= stage_kind_count) refuse("nobody knows its kind");
        stage_data_kind = s16(kind);
        if (!load_stage_tables()) {
            stage_run_flags = stage_is_left;
            return;
        }
        unpack(shared_blocks[0], effect_images_start);
        unpack(shared_blocks[1], effect_images_end);
        if (!game_mode_bits.has(event_is_updated)) load_figures(kind);
        load_packed_blocks(set, kind);
        load_plain_blocks(set, kind);
    } catch (const std::runtime_error& error) {
        // Blocks loaded so far stay where they are. The assignment below also drops stage_runs, by
        // which stage_setup knows not to fill the stage.
        vesperin::show_error_message("Map " + std::to_string(current_map) + " can't be played: " + error.what() + '.');
        stage_run_flags = stage_is_left;
    }
}

extern const std::span<const RoutineEntry> stage_data_routines{routines<stage_load>};

} // namespace game
