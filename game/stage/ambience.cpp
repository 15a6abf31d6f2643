/*
 * Keeps one background sound per stage, either lasting or repeated at intervals.
 * spawn_ambience_object picks the first sound and sets the state; from then on ambience_update
 * lets choose_sound switch between the two ways each frame, and goes_on decides which of them is
 * served. The lasting sound has its own channel, and plays tells whether it was started. While one
 * goes on, sound_restart_hook points to ambience_restart.
 */
#include "game/stage/ambience.hpp"

#include "game/effects/sheets.hpp"
#include "game/game_state.hpp"
#include "game/math/random.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"

#include <algorithm>

namespace game {
namespace {

enum Channel : u16 { single_sounds = 5, lasting_sound = 6 };
enum : u16 { fade = 32 };

bool is_one_of(s32 value, std::initializer_list<s32> values) {
    return std::ranges::find(values, value) != values.end();
}

/// Whether one of these areas is seen now, through an open door too.
bool hears_areas(std::initializer_list<s32> areas) {
    const CurrentAreas& now = current_areas[0];
    // The second area counts only while the door is open.
    return is_one_of(now.first, areas) || (doors_open[0] && is_one_of(now.second, areas));
}

/// A script's counter: the machines run.
bool machines_run() { return event_progress->counters[20] != 0; }

// --- the sound that goes on ------------------------------------------------------------------------------------------

void play_lasting(s32 volume) { sound_play(lasting_sound, ambience->sound, volume, 64, sound_get_acoustics_reverb()); }
void be_heard(s32 volume) {
    // Callers ask every frame; without this the sound would start over each time. A new volume has
    // no effect either while it plays.
    if (ambience->plays) return;
    play_lasting(volume);
    ambience->plays = true;
}
void be_silent() {
    if (ambience->plays) sound_stop(lasting_sound, fade);
    ambience->plays = false;
}

void go_on_with(BackgroundSound sound, s32 volume) {
    ambience->sound = sound;
    ambience->goes_on = true;
    sound_restart_hook = callback<ambience_restart>;
    be_heard(volume);
}
void come_back_with(BackgroundSound sound) {
    ambience->sound = sound;
    ambience->goes_on = false;
    // Clears the hook only if it is the one set here.
    if (sound_restart_hook == callback<ambience_restart>) sound_restart_hook = null; // others have theirs there, too
    be_silent();
}

// --- each frame ------------------------------------------------------------------------------------------------------

/// Some maps change their sound with the area, or as their scripts say.
void choose_sound(const Character& player) {
    // The order matters: map 0 has its own rule, by the player's height, and the rule for set 0 is
    // left for its other maps. Where no rule fits, the sound stays as it was.
    const s16 map = current_map, set = stage_data_index;
    if (map == 0) player.position->y < 0 ? go_on_with(water_sound, 90) : come_back_with(owl_sound);
    else if (set == 0) hears_areas({5}) ? go_on_with(wind_sound, 90) : come_back_with(owl_sound);
    else if (set == 7) hears_areas({5, 6, 7, 8}) ? go_on_with(water_sound, 90) : come_back_with(wind_sound);
    else if (is_one_of(map, {32, 34, 35, 39})) machines_run() ? go_on_with(wind_sound, 127) : come_back_with(owl_sound);
}

void follow_machines() {
    const BackgroundSound wanted = machines_run() ? wind_sound : hum_sound;
    const s32 volume = machines_run() ? 127 : 55;
    if (!ambience->plays) {
        ambience->sound = wanted;
        be_heard(volume);
    } else if (ambience->sound != wanted && is_one_of(ambience->sound, {wind_sound, hum_sound})) {
        // be_heard would do nothing now, as plays is set, so the new sound is started directly on
        // the same channel.
        ambience->sound = wanted;
        play_lasting(volume);
    }
}

void update_lasting_sound() {
    if (stage_data_index == 10) hears_areas({3, 5, 6}) ? be_heard(70) : be_silent();
    else if (stage_data_index == 1) hears_areas({0}) ? be_heard(90) : be_silent();
    else if (is_one_of(current_map, {46, 48, 49, 52, 56, 59})) follow_machines();
    else be_heard(60);
}

/// Whether so many frames have passed since the last time.
bool is_time_after(u32 frames) {
    ++ambience->counter;
    // A multiple is enough, so a shorter wait takes hold soon: with the counter at 200, a wait of
    // 30 ends at 210.
    if (ambience->counter % frames != 0) return false;
    ambience->counter = 0;
    return true;
}

void update_single_sounds(const Character& player) {
    constexpr s32 basic_wait = 300;
    if (current_map == 17 && rising_sheet_active && hears_areas({9})) {
        if (is_time_after(30)) sound_play(single_sounds, bubbles_sound, 100, 64, sound_get_acoustics_reverb());
        return;
    }
    if (!is_time_after(u32(basic_wait + ambience->added_wait))) return;

    // The remainder keeps its sign, so chance runs from -2 to 2 when the top bit of the random
    // number can be set.
    const s32 chance = s32(random_u32()) % 3;
    // A negative area is no index into the table, so it is ruled out first and counts as outdoors.
    const bool indoors = player.area >= 0 && stage_areas[u32(player.area)].flags.has(Area::closed);
    s32 volume = 100;
    if (ambience->sound == drips_sound) {
        if (indoors) volume = 40;
        // Gives 100 or 50 outdoors, 40 or 20 indoors.
        if (chance % 2 == 0) volume /= 2;
    } else {
        if (indoors) volume = 50;
        if (chance % 2 != 0) volume = to_s32(volume * quieter);
    }
    sound_play(single_sounds, ambience->sound, u8(volume), 64, 6);
    // A chance of 0, 1 or 2 makes the next wait 300, 330 or 360 frames. Negative ones wrap in the
    // u8: -1 adds 226 and -2 adds 196.
    ambience->added_wait = u8(30 * chance);
}

} // namespace

bool spawn_ambience_object() {
    // Done before the early returns, so that a hook from an earlier stage does not outlive it
    // where no object is made.
    sound_restart_hook = null;
    if (!player_mode_bits.has(one_player)) return false;
    const s16 set = stage_data_index;
    if (set < 0 || set > 21) return false;
    const Ptr<ObjectSlot> object = object_alloc(5, 4, not_drawn);
    if (!object) return false;
    object->role = dialog_role;
    object->enable_bits |= event_is_updated;
    object->update = callback<ambience_update>;
    object->draw = null;
    *object->record.as<s16>() = 64; // in use
    object->drawable = true;

    ambience->plays = false;
    // With the wait of 300 + 30, the first repeated sound comes after 30 updates instead of 330.
    ambience->counter = 300;
    ambience->added_wait = 30;
    ambience->goes_on = set >= 17 || is_one_of(set, {1, 7, 8, 10});
    ambience->sound = set >= 17                   ? machines_run() ? wind_sound : hum_sound
                      : set == 10                 ? water_sound
                      : is_one_of(set, {1, 7, 8}) ? wind_sound
                      : is_one_of(set, {4, 5, 6}) ? drips_sound
                                                  : owl_sound;
    // The other sounds need no restart, since they come back by themselves.
    if (ambience->goes_on) sound_restart_hook = callback<ambience_restart>;
    return true;
}

void ambience_update(Ptr<ObjectSlot>) {
    if (!player_records[0]) return;
    const Character& player = *player_records[0];
    choose_sound(player);
    if (ambience->goes_on) update_lasting_sound();
    else update_single_sounds(player);
}

void ambience_restart() {
    const s16 area = player_records[0]->area;
    // Starts the sound without asking plays, which can still be set from before the pause although
    // nothing is heard.
    const auto only_in = [area](std::initializer_list<s32> areas, s32 volume) {
        is_one_of(area, areas) ? play_lasting(volume) : sound_stop(lasting_sound, fade);
    };
    switch (stage_data_index) {
    case 0:
        if (current_map == 0) play_lasting(90);
        return;
    case 1: return only_in({0}, 90);
    case 7: return only_in({5, 6, 7, 8}, 70);
    case 10: return only_in({3, 5, 6}, 70);
    }
    const bool by_machines = is_one_of(current_map, {32, 34, 35, 39, 48, 49, 56, 59});
    // 60 is the usual volume; on the machines' maps it is 127 while they run and 55 while they
    // stand.
    play_lasting(!by_machines ? 60 : machines_run() ? 127 : 55);
}

extern const std::span<const RoutineEntry> ambience_routines{
    routines<spawn_ambience_object, ambience_update, ambience_restart>};

} // namespace game
