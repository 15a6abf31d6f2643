/*
 * Fills the options with their defaults and passes those for sound on to the sound system.
 * options_apply_to_sound reads the stored values, so it has to follow each change to them.
 */
#include "game/stage/options.hpp"

#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"

namespace game {

void control_options_default(s32 player) { options->control_options[player] = 23; }

void options_block_init() {
    // Has to come first: what is not set below starts as 0.
    fill_memory(options.address, 0, sizeof(Options));
    options->difficulty = options->gauntlet_difficulty = options->arsenal_difficulty = 1;
    options->music_level = options->effect_level = 96;
    for (s32 player = 0; player < 4; ++player) control_options_default(player);
    options_apply_to_sound();
}

void options_apply_to_sound() {
    sound_set_effect_master_volume(options->effect_level);
    music_track_set_volume(options->music_level);
    // The mode is in bits 4 and 5: 0x25 gives 2.
    sound_set_output_mode(options->sound_mode >> 4 & 3);
}

// Rounds up: 33 becomes 64, while 32 and 0 stay.
s32 align_to_32(s32 size) { return (size + 31) / 32 * 32; }
bool is_maker_tag(Ptr<char> tag) { return read_text(tag, 4) == "VUSH"; }

extern const std::span<const RoutineEntry> option_routines{
    routines<options_block_init, control_options_default, align_to_32, is_maker_tag, options_apply_to_sound>};

} // namespace game
