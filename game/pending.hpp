/// Routines that finished modules call in modules that aren't built yet. Each does the least that lets the game go on.
/// This file shrinks with every module and goes with the last.
#pragma once

#include "game/math/vector.hpp"
#include "game/objects/object_pool.hpp"
#include "game/upward_calls.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

union Character;

// --- events ----------------------------------------------------------------------------------------------------------

void event_system_init();
GUEST_ROUTINE(0x8009C6D8, event_system_init);
bool sequence_state_reset();
GUEST_ROUTINE(0x8009E100, sequence_state_reset);

// --- sounds of the world ---------------------------------------------------------------------------------------------

/// From which side a sound at this place is heard, for `sound_play`.
u8 position_to_sound_pan(float x, float z);
GUEST_ROUTINE(0x8002C060, position_to_sound_pan);

// --- characters ------------------------------------------------------------------------------------------------------

/// Has a character act on new options and orders, of which the mask tells.
void ai_apply_option_bits(Ptr<Character> character, u32 mask);
GUEST_ROUTINE(0x800CDF50, ai_apply_option_bits);

// --- stages ----------------------------------------------------------------------------------------------------------

/// Without them the front end shows its logos and the title only. Its tests know them already.
inline bool stages_exist = false;

void stage_load();
GUEST_ROUTINE(0x8004C438, stage_load);
void stage_setup();
GUEST_ROUTINE(0x8004BD7C, stage_setup);

void versus_match_setup();
GUEST_ROUTINE(0x800B466C, versus_match_setup);
void flow_settings_restore(); // after a match
GUEST_ROUTINE(0x800B4434, flow_settings_restore);
void flow_reset_counters();
GUEST_ROUTINE(0x800B42D0, flow_reset_counters);

s32 player_button_assignment_set(s32 player);
GUEST_ROUTINE(0x800AD8F0, player_button_assignment_set);

// --- screens and menus -----------------------------------------------------------------------------------------------

/// What lies over the whole picture: texts and the fade. It also starts music that was asked for.
bool spawn_overlay_object();
GUEST_ROUTINE(0x80094728, spawn_overlay_object);
void overlay_2d_update(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800944E0, overlay_2d_update);
void overlay_2d_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x800943AC, overlay_2d_draw);

bool spawn_main_screen_object();
GUEST_ROUTINE(0x800808E8, spawn_main_screen_object);
bool spawn_scene_view();
GUEST_ROUTINE(0x8008131C, spawn_scene_view);

void text_page_show_centered(u32 unused, s32 y, u8 text_entry, u8 page, s32 line_height);
GUEST_ROUTINE(0x8009A2FC, text_page_show_centered);
void text_page_record_remove();
GUEST_ROUTINE(0x8009A4E0, text_page_record_remove);

union MenuRecord;
/// -1 is the middle. Returns where the next menu's record can lie.
Ptr<MenuRecord> menu_open(s32 menu, Ptr<ObjectSlot> host, Ptr<MenuRecord> record, s32 x, s32 y, s32 parameter);
GUEST_ROUTINE(0x800DB8F0, menu_open);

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
