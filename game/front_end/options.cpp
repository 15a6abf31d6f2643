/*
 * Sets the options to their defaults and passes the sound settings on to the sound code, with a
 * few small helpers beside that.
 */
#include "game/front_end/options.hpp"

#include "game/sound/music_tracks.hpp"
#include "game/sound/requests.hpp"

namespace game {

void player_kind_default(s32 player) { options->player_kinds[player] = 23; }

void options_block_init() {
    // Has to come first, as it would wipe the defaults set below. The sound mode stays 0.
    fill_memory(options.address, 0, sizeof(Options));
    options->difficulty = options->gauntlet_difficulty = options->arsenal_difficulty = 1;
    options->music_level = options->effect_level = 96;
    for (s32 player = 0; player < 4; ++player) player_kind_default(player);
    stage_audio_reset();
}

void stage_audio_reset() {
    sound_set_master_level(options->effect_level);
    music_track_set_level(options->music_level);
    // The mode is in bits 4 and 5: 0x20 gives 2.
    sound_set_mode_index(options->sound_mode >> 4 & 3);
}

// Rounds up: 33 becomes 64, while 0 and 32 stay.
s32 align_to_32(s32 size) { return (size + 31) / 32 * 32; }
bool is_maker_tag(Ptr<char> tag) { return read_text(tag, 4) == "VUSH"; }

extern const std::span<const RoutineEntry> option_routines{
    routines<options_block_init, player_kind_default, align_to_32, is_maker_tag, stage_audio_reset>};

} // namespace game
