/// Draws what the players see of the map: the models of the areas that they are in, each with its own fog and light.
/// Models have their points where the map has them.
#pragma once

#include "game/objects/object_pool.hpp"
#include "game/world/areas.hpp"

namespace game {

/// Has a player's view show the map from now on, and gives all areas their models and their light. Once for each stage
/// and view, when the map is loaded.
void spawn_area_draw_object(Ptr<ObjectSlot> player);
GUEST_ROUTINE(0x8003C11C, spawn_area_draw_object);

/// The first object draws what lies behind all else, the second one the rest. Their owner is the player.
void area_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x8003B7D4, area_draw);
void area_overlay_draw(Ptr<ObjectSlot> object);
GUEST_ROUTINE(0x8003BAE8, area_overlay_draw);
bool spawn_area_overlay_object(Ptr<ObjectSlot> player); // the second one
GUEST_ROUTINE(0x8003E564, spawn_area_overlay_object);

union AreaDrawing {
    u8 bytes[136];
    Field<0x80, u16> in_use;
};

/// Scenery and areas; dialogs have it too. Nobody meets or hits them.
inline constexpr ObjectRole backdrop_role = dialog_role;

// Lists that stand around the textured models of areas.
inline constexpr Ptr<DisplayCommand> area_model_begin(0x010016B8), area_model_end(0x01001698);

// --- where an area's models are --------------------------------------------------------------------------------------

/// Fills the models of all areas: those of some sets of stage data are known, the others are looked for.
void area_display_lists_set(s16 set);
GUEST_ROUTINE(0x8003CC30, area_display_lists_set);
/// Looks through the set's data, which has no table of its lists, and gives each to the area that it fills.
void area_models_find(u32 data, u32 size);

// --- fog and light ---------------------------------------------------------------------------------------------------

/// What is drawn from now on lies in this area.
void view_entry_update(s16 area);
GUEST_ROUTINE(0x8003E5E0, view_entry_update);

/// Its fog alone. Returns the area.
s16 area_fog_set(s16 area);
GUEST_ROUTINE(0x8003E614, area_fog_set);
/// Its light, with the lamp in the player's hand.
void area_lights_set(s16 area);
GUEST_ROUTINE(0x8003E860, area_lights_set);
/// The same light for textured models, in one of two sets that the frame's list refers to.
void area_lights_emit(s16 area, s16 set);
GUEST_ROUTINE(0x8003B260, area_lights_emit);
inline constexpr GlobalArray<0x801C1258, LightSet<3>, 2> area_model_lights;

// The tables have 16 rows for each style of a map: see `stage_area_style`.
union LightRow {
    u8 bytes[6];
    Array<0, u8, 3> ambient;
    Array<3, u8, 3> light; // of the lit rows also the colour of sky and fog, for areas without a ceiling
};
static_assert(fits(&LightRow::ambient, &LightRow::light));
inline constexpr GlobalArray<0x80103DB0, LightRow, 64> lit_rows;
inline constexpr GlobalArray<0x80103F30, LightRow, 64> unlit_rows;

union FogRow {
    u8 bytes[8];
    Array<0, u8, 3> colour;
    // In thousandths of the depth, as the screen has it: most of a room lies beyond 980.
    Field<4, s16> start;
    Field<6, s16> end;
};
static_assert(fits(&FogRow::colour, &FogRow::start, &FogRow::end));
inline constexpr GlobalArray<0x801040B0, FogRow, 64> fog_rows;

} // namespace game
