/// Routines that finished modules call in modules that aren't built yet. Each does the least that lets the game go on.
/// This file shrinks with every module and goes with the last.
#pragma once

#include "game/math/vector.hpp"
#include "guest/routine.hpp"

namespace game {
using namespace guest;

union ModelRecord;

/// Lets the controllers rumble, or not.
void device_requests_switch(u32 on);
GUEST_ROUTINE(0x800936A8, device_requests_switch);

// --- events ----------------------------------------------------------------------------------------------------------

/// Tells events that wait for something of this kind that it has happened. False when none did.
bool kind_table_apply(u8 kind, u8 id);
GUEST_ROUTINE(0x80099C98, kind_table_apply);

/// The picture is covered: characters that fade can go.
void character_slot_fade_step_8009E0A4(s32 slot);
GUEST_ROUTINE(0x8009E0A4, character_slot_fade_step_8009E0A4);

// --- geometry --------------------------------------------------------------------------------------------------------

float distance_3d(Ptr<Vector> from, Ptr<Vector> to);
GUEST_ROUTINE(0x8004387C, distance_3d);
float atan2_f32(float y, float x);
GUEST_ROUTINE(0x8003F8D8, atan2_f32);

// --- characters and cameras ------------------------------------------------------------------------------------------

union CharacterRecord {
    u8 bytes[6528];
    Inner<0x0000, Vector> position;
    Field<0x176B, s8> health;
    Field<0x1958, u16> options;  // how it behaves while it is on its own
    Array<0x195A, u8, 5> orders; // what it does first, its posture, its route and the like
};
inline constexpr GlobalArray<0x801390C0, Ptr<CharacterRecord>, 2> player_records;

/// Has a character act on new options and orders, of which the mask tells.
void ai_apply_option_bits(Ptr<CharacterRecord> character, u32 mask);
GUEST_ROUTINE(0x800CDF50, ai_apply_option_bits);

union CameraRecord {
    enum Mode : s16 { gliding = 6 };
    u8 bytes[368];
    Inner<0x00, Vector> position;
    Field<0x10, float> yaw;
    Field<0x18, s16> view;
    Field<0xEC, s16> mode;
    Field<0x110, float> look_offset; // to the side, as the player wishes
    Field<0x132, u16> flags;
};
inline constexpr GlobalArray<0x80179280, Ptr<CameraRecord>, 4> cameras; // of the views

// --- areas -----------------------------------------------------------------------------------------------------------

union Area {
    enum Flags : u8 { unfogged = 1 };
    u8 bytes[88];
    Field<0x15, u8> flags;
};
inline constexpr GlobalArray<0x801D3750, Area, 30> stage_areas;

/// Has what is drawn from now on fade into an area's fog.
s16 area_fog_set(s16 area);
GUEST_ROUTINE(0x8003E614, area_fog_set);

/// Gives a model the lights of its place.
void object_lights_set(Ptr<ModelRecord> record);
GUEST_ROUTINE(0x80063510, object_lights_set);

// --- front end and stages --------------------------------------------------------------------------------------------

union FrontEnd {
    u8 bytes[20];
    Field<0x00, u8> state;
    Field<0x04, u32> counter; // frames in this state
    Field<0x08, u32> delay;   // frames before the state does anything
    Field<0x10, u8> title;
};
inline constexpr Global<0x8010DBE8, FrontEnd> front_end;

/// Fades to black and goes on in the given state with everything loaded anew.
void front_end_request_reload_state(u8 state);
GUEST_ROUTINE(0x8008F29C, front_end_request_reload_state);

/// Chooses the stage and its first map. Nothing is loaded yet.
void set_current_stage(u8 stage);
GUEST_ROUTINE(0x8008EEAC, set_current_stage);

void game_state_init();
GUEST_ROUTINE(0x8004D938, game_state_init);

// What the main loop does for the title and for a stage: prepares it, and has its step called on each retrace.
void stage_reset_and_load();
GUEST_ROUTINE(0x80073480, stage_reset_and_load);
void title_frame_step(u32 tasks_in_flight);
GUEST_ROUTINE(0x80073600, title_frame_step);
void stage_start();
GUEST_ROUTINE(0x8004B930, stage_start);
void stage_frame_step(u32 tasks_in_flight);
GUEST_ROUTINE(0x8004BA40, stage_frame_step);
inline constexpr Global<0x80105204, s32> logic_phase; // stages go on with every second retrace

// Frames are drawn while this holds. Its end waits until no task draws any more.
inline constexpr Global<0x80105201, u8> drawing_enabled;
bool hold_screen_updates();
GUEST_ROUTINE(0x8004DAAC, hold_screen_updates);
bool release_screen_updates();
GUEST_ROUTINE(0x8004DAC0, release_screen_updates);

/// Reads the pads.
void controller_step();
GUEST_ROUTINE(0x8004CE94, controller_step);

/// Forgets all progress, as for a new game.
void reset_stage_progress();
GUEST_ROUTINE(0x8008EF28, reset_stage_progress);
/// Goes back to what was saved at the last checkpoint.
void restore_checkpoint_state();
GUEST_ROUTINE(0x8009C998, restore_checkpoint_state);

} // namespace game
