/*
 * Finds what each aiming character's weapon points at and shows it. A line belongs to the
 * character through its slot's owner, and the mark at its end belongs to the line in the same way.
 * In an update the line is first cast along the heading and pitch stored by an earlier one, then
 * takes the barrel's new direction, and copies its end, surface angles and result to the
 * character. The mark copies the same end and angles. Both objects free themselves once the
 * character leaves.
 */
#include "game/weapons/aim_line.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/stances.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/placements.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"

namespace game {
namespace {

constexpr u32 line_colour = 0xFF462896;

/// Whom a line belongs to; his aim line's slot has the character's as its owner.
const Character& aimer_of(Ptr<ObjectSlot> line) { return *line->owner->record.as<Character>(); }
bool plays(const Character& character) { return character.slot->role == player_role; }

bool wants_to_aim(const Character& character) {
    if (plays(character)) return character.flags.has(Character::wants_to_aim);
    return character.slot->role == enemy_role && character.traits.has(CharacterPlacement::wants_to_aim);
}

/// A launcher's line gives way to the sign on whom it has found.
bool launcher_has_target(const Character& character) {
    // Through u16 a number below 0 becomes a large one, -1 gives 65535, so the one comparison with
    // count guards both ends of the arrays.
    const u32 number = u16(character.number);
    return character.weapon == Weapon::launcher && number < locked_targets.count &&
           (locked_targets[number] || aimed_bodies[number]);
}

s32 cast_or_rest(Ptr<ObjectSlot> slot, const AimLine& line, const Character& character) {
    if (!character.flags.has(Character::lamp_on)) {
        // Without the lamp the result of the cast is dropped: the character's aim_result is 0 even
        // if the line has met a wall.
        if (wants_to_aim(character)) aim_line_cast(slot);
        else line.state = AimLine::idle;
        return 0;
    }
    const float frame = character.upper_frame;
    if (character.flags.has(Character::fires) && frame > aim_line_constants->frame_hidden_with_lamp &&
        frame <= character.upper_last_frame) {
        line.state = AimLine::idle;
        return 0;
    }
    return aim_line_cast(slot);
}

/// While a player's weapon kicks, his line stays where it was.
void hold_during_shot(const AimLine& line, const Character& character) {
    if (!plays(character)) return;
    const float frame = character.upper_frame;
    if (character.flags.has(Character::wants_to_aim) && frame > aim_line_constants->frame_held &&
        frame < character.upper_last_frame) {
        line.held = 1;
        character.intents |= Character::holds_aim_line;
    } else if (line.held) {
        // The release takes two updates: held goes first, the intent in the next one.
        // aim_line_is_seen tests both, so the line stays hidden one frame longer.
        line.held = 0;
    } else {
        character.intents.clear(Character::holds_aim_line);
    }
}

// Runs after the cast, since the mark's size needs the new end. The direction stored here, from
// the muzzle to a point further along the barrel, serves the next cast.
void follow_barrel(const AimLine& line, const Character& character) {
    const AimLineConstants& constants = *aim_line_constants;
    const Muzzle& muzzle = muzzle_of_weapon(character.weapon);
    const Point start = point_at_hand(character, muzzle.x, muzzle.y);
    const Bearing bearing =
        bearing_between(start, matrix_point(float(muzzle.x + constants.barrel), float(muzzle.y), 0.0f));
    *line.muzzle = start;
    line.heading = bearing.heading;
    line.pitch = bearing.pitch;
    line.mark_size = plays(character)
                         ? float(distance_between(start, *line.end) / constants.mark_growth + constants.mark_size)
                         : 0.5f;
}

float view_heading(u32 view) { return view < cameras.count && cameras[view] ? float(cameras[view]->yaw) : 0; }

// The mark isn't drawn for a lost line, yet end keeps the far point set by the caller, so the line
// itself can still be drawn at full reach. met and detail keep their old values.
s32 lose(const AimLine& line) {
    *line.surface = {0, view_heading(0), line.surface->z};
    line.result = AimLine::lost;
    return 0;
}

/// Whom or what it points at. Rockets fly there, the display shows it, and enemies step aside.
void notice_body(const AimLine& line, const Character& character, const Ray& ray) {
    const ObjectSlot& hit = *ray.slot;
    const bool alone = player_mode_bits.has(one_player);
    // With one player the line looks for enemies; with more, only for players, and enemies are not
    // noted as characters met.
    if (is_player(*character.slot) && hit.role & (alone ? enemy_role : player_role)) {
        const Character& target = *hit.record.as<Character>();
        line.met = AimLine::character;
        line.detail = target.index;
        // The angle of the body's side is replaced by the heading of a camera, so the mark goes by
        // the view: view 0 alone, else the shooter's own.
        line.surface->y = view_heading(alone ? 0 : u32(character.number));
        if (alone) target.notices |= Character::in_line_of_fire;
        character.intents |= Character::aims_at_player;
    }
    if (!(hit.role & target_role)) return;

    line.met = AimLine::thing;
    const Prop& thing = *hit.record.as<Prop>();
    const bool harmless =
        thing.kind == PropKind::jar || (thing.kind == PropKind::crate && thing.flags.has(PropPlacement::explodes));
    // Such a thing still counts as met but isn't passed on as a target: neither the intent nor the
    // distance is set, and aimed_bodies stays null for a player.
    if (!thing.flags.has(PropPlacement::breaks) || thing.role & door_thing || harmless) return;
    character.intents |= Character::aims_at_thing;
    character.target_distance = ray.distance;
    if (character.role == Character::player) aimed_bodies[u32(character.number)] = hit.record.as<Body>();
}

} // namespace

bool spawn_aim_line(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = missile_alloc(character, Missile::aim_line, dialog_role, 128);
    if (!slot) return false;
    slot->update = callback<aim_line_update>;
    slot->draw = callback<aim_line_draw>;

    const Ptr<AimLine> line = slot->record.as<AimLine>();
    line->state = AimLine::idle;
    line->result = AimLine::lost;
    constexpr u8 red[]{255, 0, 0, 32};
    for (s32 end = 0; end < 2; ++end)
        for (s32 i = 0; i < 4; ++i) line->line[end].colour[i] = red[i];

    const u32 number = u16(character->record.as<Character>()->number);
    if (number < aim_line_records.count) aim_line_records[number] = line;
    if (is_player(*character) && number < aim_lines.count) aim_lines[number] = slot;
    aim_mark_spawn(slot);
    return true;
}

void aim_line_update(Ptr<ObjectSlot> slot) {
    const AimLine& line = *slot->record.as<AimLine>();
    const Character& character = aimer_of(slot);
    if (character.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    const bool lamp_on = character.flags.has(Character::lamp_on);

    // aim_line_draw wants the line on at the end of two updates in a row, so one that has just
    // come on stays unseen for a frame.
    line.old_state = line.state;
    if (line.state == AimLine::idle) {
        line.turn = 0;
        line.result = AimLine::lost;
        if (lamp_on || wants_to_aim(character)) line.state = AimLine::on;
    }
    const s32 result = cast_or_rest(slot, line, character);
    hold_during_shot(line, character);
    // A held line without the lamp keeps its old muzzle and direction. With the lamp it follows
    // the barrel even while held, and held then only hides it.
    if (!line.held || lamp_on) follow_barrel(line, character);

    copy(character.aim_point, line.end);
    character.aim_surface_pitch = line.surface->x;
    character.aim_surface_heading = line.surface->y;
    character.aim_result = u8(result);
    if (lamp_on && !wants_to_aim(character)) line.held = 1;
    aim_line_check_muzzle(slot);
    slot->drawable = 1;
}

s32 aim_line_cast(Ptr<ObjectSlot> slot) {
    const AimLine& line = *slot->record.as<AimLine>();
    const AimLineConstants& constants = *aim_line_constants;
    const Character& character = aimer_of(slot);
    // The last cast's findings are cleared before the return below, so a one-handed weapon has no
    // target while it fires, though end and result stay as they were.
    if (character.role == Character::player) aimed_bodies[u32(character.number)] = null;
    character.intents.clear(Character::aims_at_player | Character::aims_at_thing);
    if (character.flags.has(Character::fires) && weapon_class_of(character) == Weapon::one_hand) return 0;

    constexpr double behind_hand = -40; // so that it also meets what the barrel sticks in
    const Point start = point_at_hand(character, behind_hand, muzzle_of_weapon(character.weapon).y);
    const Bearing bearing{line.pitch, line.heading + line.turn};
    const Point far_end = moved(start, way_along(bearing, float(constants.reach)));
    Ray ray(start, far_end);
    constexpr s32 searches = 4; // for walls, whatever the reach
    Ray walls(start, moved(start, way_along(bearing, float(searches * constants.search_length))));
    walls.meet_walls(searches);
    if (walls.met == Ray::wall) ray.meet(Ray::wall, walls.place, walls.index);
    ray.meet_boxes();
    ray.meet_bodies(slot, swept_players | swept_foes | swept_things);
    ray.meet_slopes();

    // Area -1 has no floor, and that test must come first, or -1 would be used as an index.
    // area_level_test gives true while the height hasn't reached the ceiling.
    const s16 area = character.area, above = area_of_ceiling(character);
    const auto within_area = [&](float height) {
        return (area == -1 || height > stage_areas[u32(area)].floor) && area_level_test(height, above);
    };
    // Sets only what all hits share; detail, face and surface are left to the branches. hit_place
    // is the exact point, end lies one unit nearer.
    const auto end_at = [&](Point place, AimLine::Met met) {
        line.result = AimLine::found;
        *line.hit_place = place;
        *line.end = moved(place, way_along(bearing, -1));
        line.met = met;
    };

    *line.end = far_end;
    if (ray.met == Ray::nothing && within_area(far_end.y)) return lose(line);
    // A wall met beyond the floor or ceiling doesn't count, because the line crosses that level
    // first: with the floor at 0 and a wall met at -20, control falls through to the level test at
    // the end, and the line stops on the floor.
    if (ray.met == Ray::wall && within_area(ray.place.y)) {
        end_at(ray.place, AimLine::wall);
        line.surface->x = 0;
        line.surface->y = float(wall_heading(ray.index) + constants.wall_turn);
        line.detail = ray.index;
        return 1;
    }
    if (ray.met == Ray::area_box && within_area(ray.place.y)) {
        end_at(ray.place, AimLine::area_box);
        face_bit_to_angles(line.surface, ray.face);
        // face_bit_to_angles writes the angles of the face alone, so the box's own turn must be
        // added after it; 90 degrees add about 1.571.
        line.surface->y += area_boxes[u32(ray.index)].turn * constants.radians_per_degree;
        line.face = ray.face;
        line.detail = ray.index;
        return 2;
    }
    if (ray.met == Ray::body) {
        end_at(ray.place, AimLine::Met(s16(line.met)));
        face_bit_to_angles(line.surface, ray.face);
        line.surface->y += ray.slot->record.as<Body>()->heading;
        // Comes last because it may replace the surface heading and the kind met, which end_at was
        // given unchanged.
        notice_body(line, character, ray);
        return 3;
    }
    if (ray.met == Ray::slope) {
        end_at(ray.place, AimLine::slope);
        face_bit_to_angles(line.surface, top_face);
        return 0;
    }

    // The floor or the ceiling of the area.
    if (area == -1) return lose(line);
    const bool below = far_end.y <= stage_areas[u32(area)].floor;
    if (!below && area_level_test(far_end.y, above)) return lose(line);
    const s16 height = below ? stage_areas[u32(area)].floor : stage_areas[u32(above)].ceiling;
    // The end is where the line crosses that height: going from 100 down to -300 with a floor at
    // 0, it is a quarter of the way along.
    end_at(place_at_height(start, far_end, height), AimLine::level);
    line.detail = below ? top_face : bottom_face;
    face_bit_to_angles(line.surface, u8(line.detail));
    return 0;
}

// Tests a box along the axes, from 50 behind the hand to the muzzle. With a slanted weapon it also
// holds points beside the weapon.
void aim_line_check_muzzle(Ptr<ObjectSlot> slot) {
    const AimLine& line = *slot->record.as<AimLine>();
    const Character& character = aimer_of(slot);
    const Muzzle& muzzle = muzzle_of_weapon(character.weapon);
    constexpr double stock = -50;
    const Point back = point_at_hand(character, stock, muzzle.y), front = point_at_hand(character, muzzle.x, muzzle.y);
    const Point end = *line.end;
    line.within_weapon =
        between(end.x, back.x, front.x) && between(end.y, back.y, front.y) && between(end.z, back.z, front.z);
}

bool aim_line_is_seen(const AimLine& line, const Character& character) {
    // These two hide anybody's line; the kick and the launcher's target below hide only a
    // player's.
    if (line.held || line.within_weapon) return false;
    return !plays(character) || !(character.intents.has(Character::holds_aim_line) || launcher_has_target(character));
}

void aim_line_draw(Ptr<ObjectSlot> slot) {
    const AimLine& line = *slot->record.as<AimLine>();
    if (line.state == AimLine::idle || line.old_state == AimLine::idle || !aim_line_is_seen(line, aimer_of(slot)))
        return;
    line_end_set(line.line[0], *line.muzzle);
    line_end_set(line.line[1], *line.end);
    append(main_gfx_pointer,
           {gfx::load_matrix(fixed_identity_matrix), gfx::call(aim_line_setup), gfx::primitive_colour(line_colour, 255),
            gfx::load_vertices(line.line, 2), gfx::line(0, 1, 0), gfx::pipe_sync(), gfx::low_mode(0, 2, 0)});
}

// --- the mark --------------------------------------------------------------------------------------------------------

bool aim_mark_spawn(Ptr<ObjectSlot> line) {
    const Ptr<ObjectSlot> slot = object_alloc(2, 4, 8);
    if (!slot) return false;
    const EffectRecord& mark = *slot->record.as<EffectRecord>();
    slot->role = dialog_role;
    slot->enable_bits |= event_is_updated;
    slot->owner = line;
    slot->update = callback<aim_mark_update>;
    slot->draw = callback<aim_mark_draw>;
    mark.in_use = 4;
    mark.model = aim_mark_model;
    *mark.placement->angles = {0, 0, 0};
    *mark.placement->scale = {1, 1, 1};
    return true;
}

void aim_mark_update(Ptr<ObjectSlot> slot) {
    const Ptr<EffectRecord> mark = slot->record.as<EffectRecord>();
    const AimLine& line = *slot->owner->record.as<AimLine>();
    if (aimer_of(slot->owner).flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    copy(mark->placement->position, line.end);
    copy(mark->placement->angles, line.surface);
    *mark->placement->scale = {line.mark_size, line.mark_size, 1};
    effect_matrix_build(mark);
    slot->drawable = 1;
}

void aim_mark_draw(Ptr<ObjectSlot> slot) {
    const AimLine& line = *slot->owner->record.as<AimLine>();
    // The mark goes by result instead of state: the update of an idle line sets lost, and that
    // takes the mark away.
    if (line.result != AimLine::lost && aim_line_is_seen(line, aimer_of(slot->owner)))
        effect_draw_model(slot->record.as<EffectRecord>());
}

extern const std::span<const RoutineEntry> aim_line_routines{
    routines<spawn_aim_line, aim_line_update, aim_line_draw, aim_line_cast, aim_line_check_muzzle, aim_mark_spawn,
             aim_mark_update, aim_mark_draw>};

} // namespace game
