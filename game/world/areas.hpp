/// Areas: the rooms of a map. Each has some of its zones, its own models, light and fog, one height for its floor and
/// one for its ceiling. Of all areas only those count in which a player is, two at most: see `current_areas`.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"
#include "game/world/body.hpp"

namespace game {

union Character;

union Area {
    enum Flag : u8 {
        closed = 0x01, // the ceiling counts, and the room has a colour of fog of its own
    };
    /// Where the light comes from.
    enum LightMode : u8 {
        default_direction = 0, // over the viewer's shoulder
        along_marker = 1,      // as the marker faces
        from_lamp = 2,         // from the marker to the middle of the floor
        along_marker_too = 3,
    };

    u8 bytes[88];
    // Models: what is drawn over the main one, the main one, and what is drawn before both. Null is none.
    Field<0x00, Ptr<DisplayCommand>> overlay;
    Field<0x04, Ptr<DisplayCommand>> model;
    Field<0x08, Ptr<DisplayCommand>> underlay;
    Field<0x0C, s16> first_zone; // in `area_zones`
    Field<0x0E, s16> zone_count;
    Field<0x10, s16> ceiling;
    Field<0x12, s16> floor;
    Bits<0x14, u8, 0, 1> lit_later; // not before a game flag says so
    Bits<0x14, u8, 1, 2> light_mode;
    Bits<0x14, u8, 3, 5> lamp; // id of the light's marker
    Field<0x15, u8> flags;
    Bits<0x15, u8, 1, 4> fog; // row of the fog table
    // Rows of the light tables.
    Bits<0x16, u8, 0, 4> light;
    Bits<0x16, u8, 4, 4> light_when_dark;
    Inner<0x18, Box> box;            // without y
    Inner<0x30, LightSet<2>> lights; // as they are now: the room's, and the lamp in the player's hand
};
static_assert(fits(&Area::overlay, &Area::model, &Area::underlay, &Area::first_zone, &Area::zone_count, &Area::ceiling,
                   &Area::floor, &Area::flags, &Area::box, &Area::lights));

inline constexpr GlobalArray<0x801D3750, Area, 30> stage_areas;
inline constexpr Global<0x8016A396, s16> area_count;
inline constexpr GlobalArray<0x80165A20, s16, 500> area_zones; // indices of zones, area after area

/// How far an area's light has come. One that flickers counts frames until it is lit.
enum AreaState : s16 { area_dark = 0, area_flickers_dark = 1, area_flickers_bright = 2, area_lit = 3 };
inline constexpr GlobalArray<0x8011D408, s16, 30> area_states;
inline constexpr GlobalArray<0x8011D448, s16, 30> area_timers;

/// By view: a door moves or stands open near the player. Doors say so anew in each frame.
inline constexpr GlobalArray<0x801BF9B8, u8, 2> doors_open;

// --- the areas that count now ----------------------------------------------------------------------------------------

struct AreaPair {
    s16 first, second;
    bool has(s16 area) const { return area != -1 && (area == first || area == second); }
};
/// Finds out where a player, or whom a scene shows in his place, is now: his area, and the one beyond the opening or
/// the open door that he stands at.
void area_flags_update(Ptr<Character> viewer);
GUEST_ROUTINE(0x8003C58C, area_flags_update);

// A scene names two zones, and their areas count instead; -1 is none.
inline constexpr Global<0x8011D4C6, s16> scene_zone;
inline constexpr Global<0x8011D4C4, s16> second_scene_zone;
void scene_zone_set(s16 zone);
GUEST_ROUTINE(0x8003F5FC, scene_zone_set);
void second_scene_zone_set(s16 zone);
GUEST_ROUTINE(0x8003F608, second_scene_zone_set);

/// Those that the view's player is in, for all that is drawn: `if (!viewed_areas().has(body.area)) return;`. Never -1.
AreaPair viewed_areas();
/// Those in which bodies meet each other and shots hit. -1 is none.
AreaPair areas_in_play();
/// With three or four players all views show the first one's areas.
bool views_share_areas();

// --- whether they are lit --------------------------------------------------------------------------------------------

inline constexpr u8 areas_lit_flag = 98; // of the game: areas that are lit later are

/// Once a frame, for an area that is seen: brings its light a step further.
void group_state_timer_step(s16 area);
GUEST_ROUTINE(0x8003F4A8, group_state_timer_step);

void group_state_set_flickering(s16 area);
GUEST_ROUTINE(0x8003F614, group_state_set_flickering, group_state_set1);
void group_state_set_lit(s16 area);
GUEST_ROUTINE(0x8003F684, group_state_set_lit, group_state_set3);
void group_state_set_dark(s16 area);
GUEST_ROUTINE(0x8003F69C, group_state_set_dark, group_state_set0);
/// Lights all areas, and from now on those that are lit later at once.
void group_states_reset();
GUEST_ROUTINE(0x8003F62C, group_states_reset);

/// Which quarter of the tables of light and fog the map has.
s16 stage_area_style();
GUEST_ROUTINE(0x8003F6B0, stage_area_style);

/// Whether the player's lamp works where he is: in dark places of some maps.
bool player_area_range_test();
GUEST_ROUTINE(0x8003F704, player_area_range_test);

} // namespace game
