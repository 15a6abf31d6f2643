/*
 * Puts the areas that a view shows into the frame's display list, each under its own fog and
 * light. Set-up gives a player two backdrop objects, and their draw callbacks divide the lists
 * between them. Fog and lights are appended before an area's lists are called, because that state
 * holds for whatever follows. Colours go from the tables into the area's own light set, then
 * through flash and tint, and from there into a second set for the main models. During set-up,
 * area_states has to be filled before colours are worked out from it.
 */
#include "game/world/area_drawing.hpp"

#include "game/camera/camera.hpp"
#include "game/events/game_flags.hpp"
#include "game/graphics/frame.hpp"
#include "game/graphics/lights.hpp"
#include "game/math/bearings.hpp"
#include "game/stage/stages.hpp"
#include "game/world/character.hpp"
#include "game/world/character_states.hpp"
#include "game/world/lights.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/markers.hpp"

namespace game {

// --- fog -------------------------------------------------------------------------------------------------------------

static u32 row(u32 number) { return u32(stage_area_style()) * 16 + number; }

// The default strength is what a row with start 995 and end 999 would give: 128000 / 4 = 32000, or
// 0x7D00, and (128000 - 256 * 995) / 4 = -31680, which is 0x8440 as an s16. When view_has_fog()
// holds, it stays, together with the shared fog_colour.
s16 area_fog_set(s16 index) {
    // Outdoors it's far away and has the sky's colour.
    DisplayCommand strength = gfx::fog(0x7D00, s16(0x8440));
    u32 red = fog_colour->red, green = fog_colour->green, blue = fog_colour->blue;
    if (!view_has_fog()) {
        const FogRow& fog = fog_rows[row(stage_areas[u32(index)].fog)];
        red = fog.colour[0], green = fog.colour[1], blue = fog.colour[2];
        // A row whose start equals its end would divide by zero, so it keeps the default strength
        // but still has its own colour. Start 980 and end 1000 give 128000 / 20 = 6400 and (128000
        // - 250880) / 20 = -6144.
        if (const s32 depth = fog.end - fog.start)
            strength = gfx::fog(s16(128000 / depth), s16((128000 - 256 * fog.start) / depth));
    }
    append(main_gfx_pointer, {gfx::fog_colour(red << 24 | green << 16 | blue << 8 | 0xFF), strength});
    return index;
}

// --- light -----------------------------------------------------------------------------------------------------------

static LightColour colour_from(const Array<0, u8, 3>& values) { return {values[0], values[1], values[2]}; }
static LightColour colour_from(const Array<3, u8, 3>& values) { return {values[0], values[1], values[2]}; }

/// The colours of an area's tables. Those of lit ones bring the sky's along.
static void light_colours_reset(s16 index) {
    const Area& area = stage_areas[u32(index)];
    const s16 state = area_states[u32(index)];
    // The bright steps of a flicker take the lit row and the dark ones the unlit row, so a change
    // in area_states is enough to make the light jump.
    const bool lit = state == area_lit || state == area_flickers_bright;
    // With style 2 and light 5 this is row 2 * 16 + 5 = 37.
    const LightRow& light = lit ? lit_rows[row(area.light)] : unlit_rows[row(area.light_when_dark)];
    light_colour_set(*area.lights->ambient, colour_from(light.ambient));
    light_colour_set(area.lights->lights[0], colour_from(light.light));
    if (!lit) return;

    // There is one fog_colour, so it follows what the view shows and not index: the first viewed
    // area that isn't closed decides, with its fog number used as a row of lit_rows. If both are
    // closed, the previous colour stays.
    const AreaPair viewed = viewed_areas();
    for (const s16 seen : {viewed.first, viewed.second}) {
        const Area& open = stage_areas[u32(seen)];
        if (open.flags.has(Area::closed)) continue;
        const LightColour sky = colour_from(lit_rows[row(open.fog)].light);
        fog_colour->red = sky.red, fog_colour->green = sky.green, fog_colour->blue = sky.blue;
        break;
    }
}

/// The way towards an area's light, 127 long.
static Point way_to_light(const Area& area) {
    // The fallback for the default mode, for a marker that isn't found and for a way without
    // length.
    const auto& over_the_shoulder = turning_lights[0].lights[0].direction;
    const Point standard{float(over_the_shoulder[0]), float(over_the_shoulder[1]), float(over_the_shoulder[2])};
    const Local<Marker> marker;
    if (area.light_mode == Area::default_direction || !find_lamp_marker(area.lamp, marker)) return standard;

    Point way;
    if (area.light_mode == Area::from_lamp) {
        const Vector &low = *area.box->low, &high = *area.box->high, &lamp = *marker->position;
        // From the middle of the floor to the lamp, since the direction points at the source of
        // the light.
        way = {lamp.x - (low.x + high.x) / 2, lamp.y - area.floor, lamp.z - (low.z + high.z) / 2};
    } else {
        matrix_start();
        matrix_rotate_x(marker->angles->x);
        matrix_rotate_y(marker->angles->y);
        const Point ahead = current_matrix->axes[2];
        // The light travels the way the marker faces, so its source lies the opposite way.
        way = {-ahead.x, -ahead.y, -ahead.z};
    }
    const float length = distance_between({}, way);
    // A lamp exactly in the middle of the floor gives no direction, and the division below would
    // be by zero. Otherwise (0, 300, 400), which is 500 long, becomes (0, 76.2, 101.6).
    if (length == 0) return standard;
    return {way.x * 127 / length, way.y * 127 / length, way.z * 127 / length};
}

static constexpr LightColour lamp_colour{70, 85, 95};

/// Adds the lamp in the first player's hand to an area's light, if it is on.
static bool lamp_add(const Light& light) {
    const Ptr<Character> player = player_with_lamp();
    // The light is written only when the result is true. Callers add one to their number of lights
    // in that case alone, so an old lamp left in the slot isn't counted.
    if (!player || player->state == PlayerState::leaves_by_tool) return false;
    light_colour_set(light, lamp_colour);
    light_direction_set(light, way_into_lamp(*player));
    return true;
}

// Colours start from the tables again while area_light_changes is 1, or when neither a flash in
// this area nor a tint is under way. With flashing_area at 4, a call for area 4 from
// area_overlay_draw keeps the colours that the last call left.
void area_lights_set(s16 index) {
    const Area& area = stage_areas[u32(index)];
    const LightSet<2>& lights = *area.lights;
    // What flashes and tints have made of the light stays until they are reckoned anew.
    if (area_light_changes == 1 || (flashing_area != index && !area_is_tinted)) light_colours_reset(index);

    // Reads the ambient light afresh for each routine, so the tint starts from what the flash has
    // left.
    const auto change = [&](auto routine) {
        const LightColour ambient = light_colour(*lights.ambient);
        routine(pointer_to(area), index, ambient.red, ambient.green, ambient.blue);
    };
    change(area_light_flash);
    change(area_light_tint);
    light_direction_set(lights.lights[0], way_to_light(area));
    lights_append(lights, lamp_add(lights.lights[1]) ? 2 : 1);
}

// The number indexes stage_areas unchecked, so the draw routines rule out -1 before they call
// this.
void view_entry_update(s16 area) {
    area_fog_set(area);
    area_lights_set(area);
}

// Copies what area_lights_set has left in the area's own set, flash and tint included, so that has
// to run first. Two areas in one frame need different sets: the display list refers to them, and
// filling one again would change the light of the earlier model too.
void area_lights_emit(s16 index, s16 set) {
    const LightSet<2>& from = *stage_areas[u32(index)].lights;
    const LightSet<3>& lights = area_model_lights[u32(set)];
    const LightColour ambient = light_colour(*from.ambient);
    light_colour_set(*lights.ambient, ambient);
    copy(lights.lights[0], from.lights[0]);
    // A weak light from a fixed side, at a quarter of the ambient one: 100 becomes 25.
    light_colour_set(lights.lights[1], {u8(ambient.red >> 2), u8(ambient.green >> 2), u8(ambient.blue >> 2)});
    light_direction_set(lights.lights[1], {80, 98, 80});
    lights_append(lights, lamp_add(lights.lights[2]) ? 3 : 2);
}

// --- models ----------------------------------------------------------------------------------------------------------

/// In some sets of stage data the main models are the ground on which all else is drawn.
static bool models_lie_below() {
    const s16 set = stage_data_index;
    return set == 0 || set == 2 || set == 9 || set == 13;
}

static void call_model(Ptr<DisplayCommand> model) {
    if (model) append(main_gfx_pointer, {gfx::call(model)});
}

// The number of the player's body serves as the number of his view, and below as the index into
// current_areas.
static s16 view_of(Ptr<ObjectSlot> object) { return object->owner->record.as<Body>()->number; }

void area_draw(Ptr<ObjectSlot> object) {
    const s16 view = view_of(object);
    // When views share areas, area_overlay_draw calls the models as well, so nothing is left to do
    // here.
    if (view != view_index || views_share_areas()) return;
    const CurrentAreas& areas = current_areas[u32(view)];
    const s16 first = areas.first, second = areas.second;

    const auto draw = [](s16 area) {
        constexpr u32 without_depth = 0xC8112048;
        append(main_gfx_pointer, {gfx::call(area_model_begin), gfx::render_mode(without_depth),
                                  gfx::call(stage_areas[u32(area)].model), gfx::call(area_model_end)});
    };
    // Makes area_lights_set begin with the colours of the tables. It goes back to 0 at the end, so
    // that a later area_overlay_draw keeps the colours of a running flash or tint.
    area_light_changes = 1;
    // Happens even if the model is left to area_overlay_draw, as the colours are renewed here.
    if (first != -1) view_entry_update(first);
    // The exact opposite of draws_models in area_overlay_draw, so that one of the two objects
    // calls the models and never both. A change to one condition needs the same change in the
    // other.
    if (models_lie_below() || second == -1) {
        append(main_gfx_pointer, {gfx::load_matrix(fixed_identity_matrix)});
        if (first != -1 && stage_areas[u32(first)].model) {
            area_lights_emit(first, 0);
            draw(first);
        }
        if (second != -1) {
            view_entry_update(second);
            if (stage_areas[u32(second)].model) draw(second);
        }
    }
    area_light_changes = 0;
}

void area_overlay_draw(Ptr<ObjectSlot> object) {
    const s16 view = view_of(object);
    // With three players, the view with index 3 is drawn by the object of whichever player
    // fourth_view_player names.
    const bool follows_somebody = player_mode_bits.has(three_players) && view_index == 3;
    if (view != (follows_somebody ? s16(fourth_view_player) : s16(view_index))) return;

    append(main_gfx_pointer, {gfx::load_matrix(fixed_identity_matrix)});
    // Here the first entry alone is drawn, and its second area is left out.
    if (views_share_areas()) {
        if (current_areas[0].first == -1) return;
        const Area& area = stage_areas[u32(current_areas[0].first)];
        view_entry_update(current_areas[0].first);
        call_model(area.underlay);
        call_model(area.model);
        call_model(area.overlay);
        return;
    }
    const CurrentAreas& areas = current_areas[u32(view)];
    const bool draws_models = areas.second != -1 && !models_lie_below();
    s16 lights = 0;
    for (const s16 index : {s16(areas.first), s16(areas.second)}) {
        // Counts skipped entries too, so the first area has light set 0 and the second has set 1.
        const s16 set = lights++;
        if (index == -1) continue;
        const Area& area = stage_areas[u32(index)];
        view_entry_update(index);
        // These two come before area_lights_emit, which replaces the lights of view_entry_update
        // for the main model.
        call_model(area.underlay);
        call_model(area.overlay);
        if (!draws_models || !area.model) continue;
        area_lights_emit(index, set);
        call_model(area.model);
    }
}

// --- set-up ----------------------------------------------------------------------------------------------------------

static bool spawn(Ptr<ObjectSlot> player, s16 draw_key, Callback<void(Ptr<ObjectSlot>)> draw) {
    const Ptr<ObjectSlot> object = object_alloc(4, not_updated, draw_key);
    if (!object) return false;
    object->role = backdrop_role;
    object->record.as<AreaDrawing>()->in_use = 1;
    object->update = null;
    object->draw = draw;
    // view_of goes through the owner at each draw, so this must be set before the object is drawn.
    object->owner = player;
    object->enable_bits |= event_is_updated;
    object->drawable = true;
    return true;
}

bool spawn_area_overlay_object(Ptr<ObjectSlot> player) { return spawn(player, 4, callback<area_overlay_draw>); }

void spawn_area_draw_object(Ptr<ObjectSlot> player) {
    spawn(player, 1, callback<area_draw>);
    spawn_area_overlay_object(player);

    scene_zone = second_scene_zone = flashing_area = -1;
    flash_frame = area_is_tinted = 0;
    // Must come before area_display_lists_set: area_models_find puts a list only where the place
    // is still null, so pointers from an earlier map would keep the new ones out.
    for (s32 i = 0; i < area_count; ++i)
        stage_areas[u32(i)].overlay = stage_areas[u32(i)].model = stage_areas[u32(i)].underlay = null;
    area_display_lists_set(stage_data_index);
    for (s32 i = 0; i < area_count; ++i) {
        const bool dark = stage_areas[u32(i)].lit_later && !game_flag_test(areas_lit_flag);
        // Written before light_colours_reset, which chooses its table by this state.
        area_states[u32(i)] = s16(dark ? area_dark : area_lit);
        area_timers[u32(i)] = 0;
        light_colours_reset(s16(i));
        // Things can be drawn before their area: when that first comes into view, they would be dark for a frame.
        light_direction_set(stage_areas[u32(i)].lights->lights[0], {127, 127, 127});
    }
}

extern const std::span<const RoutineEntry> area_drawing_routines{
    routines<spawn_area_draw_object, spawn_area_overlay_object, area_draw, area_overlay_draw, area_display_lists_set,
             view_entry_update, area_fog_set, area_lights_set, area_lights_emit>};

} // namespace game
