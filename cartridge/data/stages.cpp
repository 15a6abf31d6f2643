/*
 * Fills the tables that lead from a stage to its first map, from a map to its set, and from a set
 * to its blocks of models and textures in the cartridge. Defaults are written first and exceptions
 * over them, so the order of the steps counts. Sets without drawings of their own borrow those of
 * another. The figures that appear and the sides and loudness of sounds from places follow.
 */
#include "cartridge/stage_blocks.hpp"

#include "cartridge/image.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/characters/figures_in_memory.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/stage_setup.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"

#include <numbers>

namespace cartridge {

using namespace game;
using std::numbers::pi;

static void put_stages() {
    // What the last stages end with.
    constexpr u8 roof = 62, small_room = 38;
    for (u32 stage = 0; stage < stage_count; ++stage) first_maps[stage] = roof;
    first_maps[0] = 0;
    first_maps[1] = 17;
    first_maps[2] = 52;

    // All maps start with the small room, and the lists below overwrite single entries. Match
    // places come last, so they win where a map is in both lists.
    for (u32 map = 0; map < stage_data_indices.count; ++map) stage_data_indices[map] = small_room;
    struct Look {
        u8 map, set;
    };
    for (const auto& [map, set] : {Look{0, 22}, {16, 27}, {17, 16}, {52, 35}, {62, 36}, {63, 22}, {80, 39}, {81, 1}})
        stage_data_indices[map] = set;
    for (const MatchPlace& match : match_places) stage_data_indices[u32(match.map)] = u8(match.set);
    stage_names[2] = place_text("The Cellars");
    stage_names[3] = place_text("Grelmark");
}

// The end is the first offset after the block, so a size of 0 gives an empty range.
static void put_range(const CartridgeRange& range, CartridgeOffset start, u32 size) {
    range.start = start;
    range.end = start + size;
}

static void put_blocks() {
    put_range(shared_blocks[0], effects_block, shared_block_room);
    put_range(shared_blocks[1], water_block, shared_block_room);
    for (u32 set = 0; set < stage_set_count; ++set) {
        const bool is_drawn = number_of_set(int(set)) < drawn_sets.size();
        // Set 38 lends its models and textures to sets that are not drawn. It must be among the
        // drawn sets itself, or the lookup in drawn_sets would go past the end.
        const int like = is_drawn ? int(set) : 38;
        stage_kinds[set] = 1;
        put_range(set_models[set], models_of_set(like), models_room);
        put_range(set_textures[set], textures_of_set(like), drawn_sets[number_of_set(like)].textures_room);
    }
    // A block lies at the same place whatever the kind of stage.
    for (const auto& [block, place, room] : kind_block_places)
        for (s32 kind = 0; kind < s32(stage_kind_count); ++kind) put_range(kind_blocks[block][kind], place, room);

    player_figures[0] = CharacterKind::player;
    u32 i = 0;
    // Both tables need room for nine entries, the closing 255 included.
    for (const u8 figure : {34, 35, 3, 6, 41, 44, 49, 51, 255}) {
        first_stage_figures[i] = later_stage_figures[i] = figure;
        ++i;
    }
}

static void put_sounds_of_places() {
    const SoundSides& sides = *sound_sides;
    sides.highest = pi, sides.taken_off = 2 * pi;
    sides.lowest = -pi, sides.added = 2 * pi;
    sides.right_middle = sides.left_middle = pi / 2;
    // 127 - 63 is 64, the same as left_span, so the two sides meet at one number.
    sides.right = 127, sides.right_span = 63;
    sides.left_span = 64;
    nearby = 600;
    highest_closeness = 2;
    quieter = 0.7;
}

void stages_data() {
    put_stages();
    start_turn = entrance_turn = 0;
    put_blocks();
    put_sounds_of_places();
}

} // namespace cartridge
