/*
 * Chooses the background track and changes songs in two steps. A request fades out a different
 * current song and notes the wanted track and volume as pending; music_track_start then plays a
 * track and records it as current. Picks for a stage go through the same request, and low health
 * can replace the stage's own track. The value no_track stands for nothing current or pending.
 */
#include "game/sound/music_tracks.hpp"

#include "game/math/random.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/options.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"

namespace game {

// The stages' tracks, in the order of the stages, and what is played in their place when the player is hurt.
enum StageTrack : u8 {
    first_stages = 14,
    second_stages = 13,
    third_stages = 4,
    fourth_stages = 10,
    hurt = 16,
    near_death = 15
};

static bool is_of_stages(u8 track) {
    return track == first_stages || track == second_stages || track == third_stages || track == fourth_stages;
}

void music_fade_out() {
    sound_song_stop(20);
    current_track = pending_track = no_track;
}

void music_track_request(u8 track) {
    // The fade has to come first: it also sets pending_track to no_track and would wipe out the
    // new request.
    if (current_track != no_track && current_track != track) music_fade_out();
    pending_track = track;
    pending_track_volume = options->music_level;
}

void music_track_start(u8 track, s32 volume) {
    if (track != no_track && track != current_track) {
        sound_play_song(track, u8(volume), 64, track_reverbs[track]);
        sound_song_set_reverb(track_reverbs[track]);
    }
    // Set before the volume call, which scales by current_track: a volume of 100 becomes 70 for
    // third_stages and 80 for the other three.
    current_track = track;
    music_track_set_volume(volume);
}

s32 music_track_set_volume(s32 volume) {
    switch (current_track) {
    case first_stages:
    case second_stages:
    case fourth_stages: volume = 4 * volume / 5; break;
    case third_stages: volume = 7 * volume / 10; break;
    }
    sound_song_set_volume(u16(volume));
    return volume;
}

static u8 track_of(u16 stage) {
    if (stage < 3) return first_stages;
    if (stage < 9) return second_stages;
    if (stage < 17) return third_stages;
    if (stage < 22) return fourth_stages;
    return last_stage_tracks[random_u32() % last_stage_tracks.count];
}

void music_track_pick_for_stage() {
    if (!stage_picks_music) return;
    u8 track = track_of(u16(stage_data_index));
    if (is_of_stages(track) && player_records[0]) {
        const s32 health = player_records[0]->health;
        // From 51 up the stage keeps its track, 26 to 50 gives hurt, and 25 or less near_death.
        if (health < 51) track = health < 26 ? near_death : hurt;
    }
    music_track_request(track);
}

extern const std::span<const RoutineEntry> music_track_routines{
    routines<music_fade_out, music_track_request, music_track_pick_for_stage, music_track_start,
             music_track_set_volume>};

} // namespace game
