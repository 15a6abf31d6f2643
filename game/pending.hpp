/// Routines that finished modules call in modules that aren't built yet. Each does the least that lets the game go on.
/// This file shrinks with every module and goes with the last.
#pragma once

#include "game/math/vector.hpp"
#include "game/objects/object_pool.hpp"
#include "game/upward_calls.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

union Body;
union Character;

// --- characters ------------------------------------------------------------------------------------------------------

/// Has a character act on new options and orders, of which the mask tells.
void ai_apply_option_bits(Ptr<Character> character, u32 mask);
GUEST_ROUTINE(0x800CDF50, ai_apply_option_bits);

// What a player has with him. False: there is no room for it.
bool lamp_beam_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A23C0, lamp_beam_spawn);
bool lamp_glow_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A2440, lamp_glow_spawn);
bool lamp_spot_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A24C0, lamp_spot_spawn);
bool lamp_glare_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800A2540, lamp_glare_spawn);
/// Points to the other player of a match.
bool pointer_arrow_spawn(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x80076F40, pointer_arrow_spawn);
bool cloth_flap_spawn(Ptr<ObjectSlot> character);
GUEST_ROUTINE(0x800737F0, cloth_flap_spawn);

/// Makes the object that brings the enemies of an area when a player comes near.
bool spawn_enemy_keeper();
GUEST_ROUTINE(0x80034364, spawn_enemy_keeper);

/// Has an enemy make a motion between what he does. False: he is dead.
bool character_action_request(Ptr<Character> enemy, s32 animation);
GUEST_ROUTINE(0x800CB4F4, character_action_request);
/// Keeps enemies from coming: of a class, with an id or all, as the filter says.
void map_entries_disable(s32 filter, s32 value);
GUEST_ROUTINE(0x80034538, map_entries_disable);
s32 count_characters_in_state2(); // enemies in play
GUEST_ROUTINE(0x800347AC, count_characters_in_state2);

// --- what a stage consists of. False: there is no room for it, or the map has none ------------------------------------

bool spawn_water();
GUEST_ROUTINE(0x800C6A58, spawn_water);
/// The sheet of haze under the ceiling, which follows a player.
bool spawn_ceiling_sheet(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x800C52BC, spawn_ceiling_sheet);
inline constexpr Global<0x801BF9BA, s16> rising_sheet_active; // another one, on map 17
/// What a figure's feet leave in water: 4 is the left one, 7 the right one.
void spawn_step_ripple(Ptr<ObjectSlot> character, s32 foot);
GUEST_ROUTINE(0x800C81B0, spawn_step_ripple);
bool spawn_fire_grid_a();
GUEST_ROUTINE(0x80082A7C, spawn_fire_grid_a);

// --- what shots leave behind, in the air and where they hit. False: there is no room for another one -----------------

/// The flame behind something that flies.
bool trail_flame_spawn(Ptr<ObjectSlot> rocket, float x, float y, float z, Ptr<Vector> angles);
GUEST_ROUTINE(0x80072D50, trail_flame_spawn);
bool rising_puff_spawn(Ptr<Vector> place, s16 image);
GUEST_ROUTINE(0x800A22B4, rising_puff_spawn);
/// What flies off there and falls to the floor.
bool hit_spray_spawn(float x, float y, float z, float floor);
GUEST_ROUTINE(0x80084778, hit_spray_spawn);
bool spawn_splash_ripple(Ptr<Vector> place);
GUEST_ROUTINE(0x800C8FA0, spawn_splash_ripple);
/// A spark that a bomb or a seeking shot leaves on its way.
bool flight_spark_spawn(float x, float y, float z);
GUEST_ROUTINE(0x800C1B54, flight_spark_spawn);

bool spawn_flame_sprite(Ptr<Vector> place, Ptr<Vector> unused, s32 start, float size, s32 look);
GUEST_ROUTINE(0x80097948, spawn_flame_sprite);
bool spawn_fire_burst(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097EAC, spawn_fire_burst);
bool spawn_fire_burst_alt(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097F38, spawn_fire_burst_alt);
bool spawn_rising_smoke_puff(Ptr<Vector> place, Ptr<Vector> unused, s32 look, s32 start, float size);
GUEST_ROUTINE(0x8009771C, spawn_rising_smoke_puff);

/// Dark smoke, or light one.
bool spawn_smoke_sprite(Ptr<Vector> place, Ptr<Vector> unused, s32 look, s32 start, float size);
GUEST_ROUTINE(0x80097334, spawn_smoke_sprite);
bool spawn_fire_burst_dark_smoke(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097D54, spawn_fire_burst_dark_smoke);
bool spawn_smoke_pair(Ptr<Vector> place, Ptr<Vector> unused);
GUEST_ROUTINE(0x80097FC4, spawn_smoke_pair);
bool spawn_area_glow(Ptr<Vector> place, float width, float height, u32 unused, s16 area);
GUEST_ROUTINE(0x800983CC, spawn_area_glow);
/// From the place of a machine's record, and an offset.
bool spawn_drifting_smoke(Ptr<Body> machine, Ptr<Vector> offset, float pitch, float heading, s32 speed, s32 mode);
GUEST_ROUTINE(0x80098AE0, spawn_drifting_smoke);
bool spawn_spark_line(Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x800831D8, spawn_spark_line);
bool spawn_debris_burst(Ptr<Vector> place, Ptr<Vector> angles, float cone, Ptr<Vector> size, float distance,
                        float speed, u32 red, u32 green, u32 blue, u32 alpha);
GUEST_ROUTINE(0x800837DC, spawn_debris_burst);

// What goes with the cradle, a machine of the eyrie.
void fire_grid_b_clear();
GUEST_ROUTINE(0x80082BDC, fire_grid_b_clear);
bool spawn_fire_grid_b();
GUEST_ROUTINE(0x80082B28, spawn_fire_grid_b);
bool spawn_flare(u8 variant);
GUEST_ROUTINE(0x800C1654, spawn_flare);
bool spawn_pulse(float x, float y, float z);
GUEST_ROUTINE(0x800BF090, spawn_pulse);
bool spawn_follow_marker();
GUEST_ROUTINE(0x800C0170, spawn_follow_marker);
bool spawn_follow_marker_b();
GUEST_ROUTINE(0x800C0560, spawn_follow_marker_b);

/// Ends the fight against the featured opponent: he has lost.
void opponent_defeat();
GUEST_ROUTINE(0x800B4288, opponent_defeat);
/// Changes what an enemy does, if his state allows it.
void character_set_action_state(Ptr<Character> enemy, s32 state);
GUEST_ROUTINE(0x8002C53C, character_set_action_state);

// --- matches ---------------------------------------------------------------------------------------------------------

/// Referees a match; who plays alone has none.
bool spawn_flow_object();
GUEST_ROUTINE(0x800B57A8, spawn_flow_object);

union Prop;
union PropPlacement;
/// Whether a thing of a match belongs to another kind of match than the one that is played, if any.
bool match_item_not_in_play(Ptr<PropPlacement> item);
GUEST_ROUTINE(0x800B7174, match_item_not_in_play);
void match_item_place(Ptr<Prop> item);
GUEST_ROUTINE(0x800B7234, match_item_place);
// A frame of a carried token, of one of seven colours, and of a light to catch.
void match_item_update_2(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800B74AC, match_item_update_2);
void match_item_update_3(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800B78A4, match_item_update_3);
void match_item_update_4(Ptr<ObjectSlot> item);
GUEST_ROUTINE(0x800B80B4, match_item_update_4);

void versus_match_setup();
GUEST_ROUTINE(0x800B466C, versus_match_setup);
void flow_settings_restore(); // after a match
GUEST_ROUTINE(0x800B4434, flow_settings_restore);
void flow_reset_counters();
GUEST_ROUTINE(0x800B42D0, flow_reset_counters);

// --- screens and menus -----------------------------------------------------------------------------------------------

bool spawn_main_screen_object();
GUEST_ROUTINE(0x800808E8, spawn_main_screen_object);
/// The head-up display.
bool spawn_hud_object();
GUEST_ROUTINE(0x800D23AC, spawn_hud_object);
bool spawn_scene_view();
GUEST_ROUTINE(0x8008131C, spawn_scene_view);

union MenuRecord;
/// -1 is the middle. Returns where the next menu's record can lie.
Ptr<MenuRecord> menu_open(s32 menu, Ptr<ObjectSlot> host, Ptr<MenuRecord> record, s32 x, s32 y, s32 parameter);
GUEST_ROUTINE(0x800DB8F0, menu_open);
/// A menu on an object of its own; 0 is the countdown.
bool spawn_menu_host(s32 menu);
GUEST_ROUTINE(0x800DD388, spawn_menu_host);

// --- controller paks -------------------------------------------------------------------------------------------------

inline constexpr u8 no_pak = 255;
inline constexpr Global<0x8010DD31, u8> save_pak;              // that has the game's file
inline constexpr GlobalArray<0x801BFBE0, u32, 4> pak_statuses; // as the last look found them
inline constexpr Global<0x8010D614, s32> problem_pak;          // to be looked at next
inline constexpr Global<0x8010DCF4, s32> shown_notes;          // the pak whose files are listed

union SaveSlot {
    u8 bytes[160];
    Field<0x6E, u8> player_mode;
    Field<0x74, u32> frames; // of play; 0 in a free slot
};
inline constexpr s32 save_slot_count = 10;
inline constexpr Global<0x8010DD10, Ptr<SaveSlot>> save_slots;
/// Writes down how the player is now.
void slot_fill_from_progress(Ptr<SaveSlot> slot);
GUEST_ROUTINE(0x800923F0, slot_fill_from_progress);

bool pak_probe_channel(u32 pak);
GUEST_ROUTINE(0x80092140, pak_probe_channel);
bool pak_read_slots(u32 pak);
GUEST_ROUTINE(0x80092680, pak_read_slots);
bool pak_verify_options_block(u32 pak);
GUEST_ROUTINE(0x80093098, pak_verify_options_block);
bool pak_repair_channel(u32 pak);
GUEST_ROUTINE(0x800932CC, pak_repair_channel);

/// Opens a dialog about the next pak that doesn't work, if there is one.
bool pak_report_next_problem();
GUEST_ROUTINE(0x80090394, pak_report_next_problem);
/// Looks for the game's file or room for it, and says so in a dialog.
void pak_startup_check();
GUEST_ROUTINE(0x80090144, pak_startup_check);

// The list of all files on a pak. False when there is none to show.
bool note_manager_open();
void note_manager_step();

} // namespace game
