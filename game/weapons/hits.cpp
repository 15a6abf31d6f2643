/*
 * Moves the question of what a missile hits through one frame and applies the result. A step
 * gathers the missile's way into a flight, lets the ray look for obstacles, either guided by the
 * player's aim line or along the barrel, and then hands what was met to the handler for walls,
 * boxes, slopes or bodies. Floor and ceiling are asked only if the ray met nothing. The handlers
 * leave marks, flashes and sounds and write the damage into the record of whoever was hit, so the
 * search has to be finished before they run.
 */
#include "game/weapons/hits.hpp"

#include "game/effects/flames.hpp"
#include "game/effects/ripples.hpp"
#include "game/effects/sparks.hpp"
#include "game/game_state.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/props/pieces.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/hand/hit_glow.hpp"
#include "game/weapons/hit_marks.hpp"
#include "game/weapons/impact_flash.hpp"
#include "game/weapons/ray.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "game/world/sweeps.hpp"
#include "game/world/things.hpp"
#include "game/world/weapons.hpp"

#include <algorithm>
#include <initializer_list>
#include <numbers>

namespace game {
namespace {

bool is_one_of(s16 value, std::initializer_list<s16> values) {
    return std::ranges::find(values, value) != values.end();
}

/// A missile's way in this frame, and whatever is asked about it again and again.
struct Flight {
    // The members below are initialised from those above them, beginning with the slot, so their
    // order matters.
    Ptr<ObjectSlot> slot;
    const Shot& shot = *slot->record.as<Shot>();
    const Missile& missile = *shot.missile;
    Ptr<ObjectSlot> shooter = slot->owner;
    Point from = *missile.position, to = moved(from, *missile.motion);
    Ray ray{from, to};
    // Where the aim line ended on the floor or the ceiling, and the shot has come there.
    bool reached_level = false;
    bool heeds_ceilings = true;

    explicit Flight(Ptr<ObjectSlot> missile_slot) : slot(missile_slot) {}
};

// --- what it may hit -------------------------------------------------------------------------------------------------

u32 bodies_for(bool alone) { return (alone ? swept_foes : swept_players) | swept_things; }

void look_everywhere(Flight& flight) {
    const bool alone = player_mode_bits.has(one_player);
    flight.ray.meet_walls();
    flight.ray.meet_boxes();
    flight.ray.meet_bodies(flight.slot, bodies_for(alone));
    // Slopes are tested only with several players or on these two maps.
    if (!alone || is_one_of(current_map, {44, 62})) flight.ray.meet_slopes();
    // Set again because a shot that loses its target arrives here after the aimed search has
    // turned it off.
    flight.heeds_ceilings = true;
}

/// Shots of turrets, of enemies, and of opponents that a player plays.
void look_along_barrel(Flight& flight) {
    const s16 set = stage_data_index, map = current_map;
    flight.ray.meet_walls();
    // Aimed shots of anybody but enemies take this branch. They meet walls and characters, and
    // things too in the listed stages, but neither boxes nor slopes.
    if (!(flight.shooter->role & enemy_role) && flight.missile.state != Shot::not_aimed) {
        if (is_one_of(set, {3, 12, 17, 20, 21}) || map == 16)
            flight.ray.meet_bodies(flight.slot, swept_players | swept_foes | swept_things);
        else flight.ray.meet_characters(flight.slot, swept_characters);
        return;
    }
    const bool alone = player_mode_bits.has(one_player);
    // Boxes are left out elsewhere, so a shot along the barrel passes through them there.
    if (is_one_of(set, {0, 12, 18}) || (set == 3 && map != 4) || is_one_of(map, {16, 21, 26, 39, 48, 58, 59}))
        flight.ray.meet_boxes();
    flight.ray.meet_bodies(flight.slot, bodies_for(alone));
    if (!alone) flight.ray.meet_slopes();
}

/// Whether the aimed place lies within this frame's way, as on a floor plan.
bool arrives(const Flight& flight) {
    const Point aimed = *flight.shot.aimed_place, from = flight.from, to = flight.to;
    return (aimed.x - to.x) * (aimed.x - from.x) + (aimed.z - to.z) * (aimed.z - from.z) <= 0;
}

/// Whom or what the player aimed at may have moved. Then the shot flies on like any other.
void look_for_target(Flight& flight, bool there) {
    const u32 target = u32(flight.shot.aimed_detail);
    if (flight.shot.aimed_at == AimLine::thing) {
        // Before the aimed place is reached, the flag is 1 for this sweep; from there on it keeps
        // the value it had.
        const Restore spared(sweeps_spare_things, there ? u32(sweeps_spare_things) : 1u);
        flight.ray.meet_bodies(flight.slot, bodies_for(player_mode_bits.has(one_player)));
    } else if (target < characters.count && characters[target].slot) {
        flight.ray.meet_character(pointer_to(characters[target]));
    }
    if (!there || flight.ray.met != Ray::nothing) return;
    // Written into the shot's own record, so in later frames the aimed search goes straight to its
    // default case and looks everywhere.
    flight.shot.aimed_at = AimLine::nothing;
    look_everywhere(flight);
}

// The aim line has already found the wall, box or slope, so that result is taken over once the
// shot arrives instead of being searched for again. What the detail means depends on what was
// aimed at: the index of a wall, box or character, or the face for a floor or ceiling.
void look_where_aimed(Flight& flight) {
    const Shot& shot = flight.shot;
    const Point aimed = *shot.aimed_place;
    const s16 index = s16(shot.aimed_detail);
    const bool there = arrives(flight);
    flight.heeds_ceilings = false;
    switch (shot.aimed_at) {
    case AimLine::wall:
        if (there) flight.ray.meet(Ray::wall, aimed, index);
        break;
    case AimLine::area_box:
        if (there) flight.ray.meet(Ray::area_box, aimed, index, u8(shot.aimed_face));
        break;
    // Nothing is given to the ray here; the flag is read after the search, when the ray has met
    // nothing.
    case AimLine::level: flight.reached_level = there; break;
    case AimLine::slope:
        if (there) flight.ray.meet(Ray::slope, aimed, 0, top_face);
        break;
    case AimLine::thing:
    case AimLine::character: return look_for_target(flight, there);
    default: return look_everywhere(flight);
    }
    // Opponents are looked for in each frame of such a flight, since one may have come between the
    // shooter and the aimed place.
    flight.ray.meet_characters(flight.slot, swept_opponents);
}

// --- what is seen and heard of it ------------------------------------------------------------------------------------

/// Just before the surface, or it would hide what is put there.
Point before_surface(const Flight& flight, Point place) {
    constexpr float share = 50;
    const Vector& motion = *flight.missile.motion;
    return {place.x - motion.x / share, place.y - motion.y / share, place.z - motion.z / share};
}

bool is_bullet(const Missile& missile) { return missile.role & (Missile::shot | Missile::seeking_shot); }

void show_flash(const Missile& missile, Point at, Ptr<Vector> angles) {
    const Local<Vector> place;
    *place = at;
    if (is_bullet(missile)) spawn_impact_flash(place, angles);
    else spawn_fire_burst(place, angles);
}

void leave_mark(const Missile& missile, Point at, Ptr<ObjectSlot> on, Ptr<Vector> angles, s16 depth, u8 material) {
    // Seeking shots count as bullets for the flash but leave no mark, and neither do rockets.
    if (!(missile.role & Missile::shot)) return;
    const Local<Vector> place;
    *place = at;
    spawn_hit_mark(place, on, angles, depth, material);
}

void play_plain_hit(const Flight& flight) {
    constexpr s32 hit_on_earth = 66;
    sound_kind_request(sound_by_number, flight.from.x, flight.from.z, hit_on_earth);
}

// --- the map ---------------------------------------------------------------------------------------------------------

void hit_surface(const Flight& flight, Ptr<Vector> angles, u8 material) {
    leave_mark(flight.missile, flight.ray.place, null, angles, HitMark::on_surface, material);
    show_flash(flight.missile, before_surface(flight, flight.ray.place), angles);
    impact_sound_request(material, flight.missile.position);
}

void hit_wall(const Flight& flight) {
    const Local<Vector> angles;
    const u16 flags = stage_nodes[u32(flight.ray.index)].flags;
    // The first flag that is set wins, in this order, and a wall with none of them is material 2.
    // The numbers are those that the marks use, with wood as 0 and iron as 4.
    const u8 material = flags & Node::wood ? 0 : flags & Node::earth ? 1 : flags & Node::iron ? 4 : 2;
    angles->y = float(wall_heading(flight.ray.index) + std::numbers::pi + hit_constants->wall_turn);
    hit_surface(flight, angles, material);
}

void hit_box(const Flight& flight) {
    const Local<Vector> angles;
    const AreaBox& box = area_boxes[u32(flight.ray.index)];
    face_bit_to_angles(angles, flight.ray.face);
    // The face's angles are those of an unturned box, so the box's own turn, kept in degrees, is
    // added.
    angles->y += box.turn * hit_constants->radians_per_degree * hit_constants->box_turn;
    // The material is in the top four bits of the kind: 0x4012 gives 4, iron.
    hit_surface(flight, angles, u8(u16(box.kind) >> 12));
}

void hit_slope(const Flight& flight) {
    const Local<Vector> angles;
    // A slope is treated as a level surface seen from above, whatever its incline, and takes no
    // mark.
    face_bit_to_angles(angles, top_face);
    show_flash(flight.missile, before_surface(flight, flight.ray.place), angles);
    play_plain_hit(flight);
}

void hit_level(const Flight& flight, Point place, u8 face) {
    const Missile& missile = flight.missile;
    const Local<Vector> angles;
    face_bit_to_angles(angles, face);
    place = before_surface(flight, place);

    const bool has_water = current_map == 0 || is_one_of(stage_data_index, {10, 24});
    // A bullet that ends at or below the water makes a ripple where its way crosses the surface,
    // instead of a flash on the ground. Rockets flash there all the same.
    if (face == top_face && is_bullet(missile) && has_water && place.y <= water_height) {
        const Local<Vector> surface;
        *surface = place_at_height(flight.from, place, water_height);
        spawn_splash_ripple(surface);
    } else {
        show_flash(missile, place, angles);
    }
    // Runs after a ripple too, so the ground under water still gets its mark.
    leave_mark(missile, place, null, angles, HitMark::over_surface, 1);
    play_plain_hit(flight);
}

/// The floor and the ceiling of the shooter's area.
bool hits_level(const Flight& flight) {
    const Point from = flight.from, to = flight.to, aimed = *flight.shot.aimed_place;
    const s16 area = flight.shooter->record.as<Body>()->area;
    // An aimed floor or ceiling comes first, at the exact aimed place, and needs no area.
    if (flight.reached_level) {
        hit_level(flight, aimed, u8(flight.shot.aimed_detail));
        return true;
    }
    // Without an area there is no floor or ceiling to compare with, so the shot flies on.
    if (area == -1) return false;
    const float floor = stage_areas[u32(area)].floor;
    // The end of the way lies below the floor, so the hit is put back to the height where the way
    // crosses it.
    if (to.y < floor) {
        hit_level(flight, place_at_height(from, to, floor), top_face);
        return true;
    }
    if (!flight.heeds_ceilings) return false;
    const Ptr<Character> shooter = character_of(flight.shooter);
    // A shooter that is no character, such as a turret, has no ceiling area of its own to ask for
    // and uses the area it stands in.
    const s16 above = shooter ? area_of_ceiling(*shooter) : area;
    // Areas that aren't closed have no ceiling to hit, and shots leave them upwards.
    if (above == -1 || !stage_areas[u32(above)].flags.has(Area::closed)) return false;
    const float ceiling = stage_areas[u32(above)].ceiling;
    if (to.y <= ceiling) return false;
    hit_level(flight, place_at_height(from, to, ceiling), bottom_face);
    return true;
}

// --- bodies ----------------------------------------------------------------------------------------------------------

void damage_player(const Flight& flight, const Character& player) {
    const Missile& missile = flight.missile;
    // Rockets and seeking shots do no damage by their direct hit here, though the shooter and his
    // weapon are still noted below.
    const u32 full =
        missile.role & (Missile::rocket | Missile::seeking_shot) ? 0 : 2u * shot_damages[u32(missile.weapon)];
    const u8 difficulty = stage_progress->difficulty;
    // With a shot damage of 8, full is 16, and the player takes 8, 16 or 24 by difficulty. The cap
    // below keeps larger sums from wrapping around in the byte.
    const u32 damage = difficulty == 0 ? full / 2 : difficulty == 1 ? full : full + full / 2;
    player.damage = u8(std::min(damage, 255u));
    player.shooter_number = u8(flight.shooter->record.as<Body>()->number);
    player.shooter_weapon = weapon_of(flight.shooter);
}

void damage_opponent(const Flight& flight, const Character& opponent) {
    enum : u8 { was_hit = 0x08, unhurt = 0x10 };
    const u8 damage = shot_damages[u32(flight.missile.weapon)];
    // Of rockets only the blast hurts. Were 0 what the last hit took, no other would hit him.
    if (damage != 0 && !(opponent.phase & unhurt)) {
        // Only 10 and 40 are lessened. The result replaces the field instead of being subtracted
        // from it. For the tougher kinds 8 becomes 16, and other values are multiplied by the
        // share: a 40 becomes 5 and then 5 times the share.
        const u8 lessened = damage == 10 ? 4 : damage == 40 ? 5 : damage;
        const bool tougher =
            opponent.kind == CharacterKind::first_opponent || opponent.kind == CharacterKind::cloaked_opponent;
        opponent.phase |= was_hit;
        opponent.health = !tougher        ? s8(lessened)
                          : lessened == 8 ? s8(16)
                                          : to_s8(lessened * hit_constants->opponents_share);
    }
    const Point place = *opponent.position;
    // The last argument is 1 if the head is among the bones that were hit, otherwise 0.
    if (opponent.kind == CharacterKind::wandering_opponent) sound_kind_request(enemy_low_cry, place.x, place.z, 0);
    else sound_kind_request(enemy_shot, place.x, place.z, opponent.hit_bones >> Bone::head & 1);
}

void hit_character(const Flight& flight, const Character& character) {
    const Missile& missile = flight.missile;
    const Local<Vector> place, angles;
    *place = flight.ray.place;
    // Where the shot flies, relative to where the character faces: 0 for one that goes the way he
    // faces and so comes from behind, half a turn for one from straight ahead.
    character.shot_direction =
        wrapped_angle(atan2_f32(missile.motion->x, missile.motion->z) - (character.heading + character.aim_yaw));
    character.shooter = flight.shooter;

    hit_glow_spawn(pointer_to(character), place->x, place->y, place->z);
    const s16 area = character.area;
    if (is_bullet(missile))
        hit_spray_spawn(place->x, place->y, place->z,
                        area == -1 ? character.position->y : stage_areas[u32(area)].floor);
    else spawn_flame_sprite(place, angles, 0, 1.8f, 1);

    // Players and opponents have rules of their own, and the order counts, as the first test asks
    // the slot's role and the second the record's. Others get the damage in a byte whose top bit
    // tells that a player fired: 8 becomes 0x88. Damages therefore have to stay below 0x80.
    if (character.slot->role == player_role) return damage_player(flight, character);
    if (character.role == Character::opponent) return damage_opponent(flight, character);
    constexpr u8 by_player = 0x80;
    const bool fired_by_player = flight.shot.shooter_role == float(player_role);
    character.damage = u8(shot_damages[u32(missile.weapon)] | (fired_by_player ? by_player : 0));
}

/// Whether the shot leaves a mark on it.
bool damage_thing(const Flight& flight, const Prop& thing) {
    const s16 role = thing.role;
    if (!(role & prop_thing)) {
        // Things that fly lose a hit point and take no mark; others of this sort are only marked.
        const bool flies = role & Missile::bursts_on_hit;
        if (flies) --thing.hit_points;
        return !flies;
    }
    // A trigger notes who shot it. Most kinds lose no hit points by that and are marked; the three
    // listed lose one and get no mark.
    if (thing.behaviour & PropPlacement::is_trigger) {
        thing.user_number = flight.shooter->record.as<Body>()->number;
        if (!is_one_of(thing.kind, {PropKind::coloured_token, PropKind::caught_token, PropKind::charges}))
            return true; // charges are among those that break
        --thing.hit_points;
        return false;
    }
    // In this mode, or with a launcher, one hit takes all hit points, otherwise each hit takes
    // one.
    const bool at_once = player_mode_bits.has(one_hit_mode) || weapon_of(flight.shooter) == Weapon::launcher;
    if (at_once) thing.hit_points = 0;
    else --thing.hit_points;
    return true;
}

void hit_thing(const Flight& flight, const Prop& thing) {
    const Missile& missile = flight.missile;
    const Local<Vector> angles;
    const u8 material = u8(thing.options >> 12);
    face_bit_to_angles(angles, flight.ray.face);
    impact_sound_request(material, missile.position);
    thing.shooter_number = missile.shooter_number;
    // False leaves out the flash as well as the mark, while the sound and the shooter's number
    // have been dealt with already.
    if (!damage_thing(flight, thing)) return;
    leave_mark(missile, flight.ray.place, flight.ray.slot, angles, HitMark::on_surface, material);
    // The heading is added only after the mark is made. The mark's angles are relative to the
    // thing and are turned with it later, so adding it earlier would turn the mark twice; the
    // flash needs the angles in the world.
    angles->y += thing.heading;
    show_flash(missile, before_surface(flight, flight.ray.place), angles);
}

void hit_breakable(const Flight& flight, const Breakable& thing) {
    const Local<Vector> angles;
    show_flash(flight.missile, flight.ray.place, angles);
    // Noted with each hit, even if the thing is already broken or is to stay whole.
    thing.breaker = flight.missile.shooter_number;
    constexpr u8 keeps_whole = 0x20;
    const u16 memory = thing.memory;
    const u8 remembered = memory < stage_progress->props.count ? u8(stage_progress->props[memory]) : 0;
    // Only the first hit on an unbroken thing changes its state. A thing without an entry in the
    // stage's memory counts as having none of the remembered bits.
    if (thing.state != not_broken || remembered & keeps_whole) return;
    thing.state = was_hit;
    thing.shooter = flight.shooter;
}

void hit_body(const Flight& flight) {
    const ObjectSlot& slot = *flight.ray.slot;
    // The slot's kind tells which type its record has, so it must be asked before the record is
    // read. A body of another kind takes no effect, but the step still reports a hit.
    switch (slot.kind) {
    case 0: return hit_character(flight, *slot.record.as<Character>());
    case 1: return hit_thing(flight, *slot.record.as<Prop>());
    case 7: return hit_breakable(flight, *slot.record.as<Breakable>());
    }
}

} // namespace

// True means that the missile has hit something in this frame, false that it is still on its way.
bool projectile_step(Ptr<ObjectSlot> slot) {
    Flight flight(slot);
    // Only a player's missile in the flying state follows the aim line; turrets, enemies and
    // missiles in other states are searched for along the barrel.
    const bool aimed = is_player(*flight.shooter) && flight.missile.state == Missile::flying;
    if (aimed) look_where_aimed(flight);
    else look_along_barrel(flight);

    switch (flight.ray.met) {
    case Ray::nothing: return hits_level(flight);
    case Ray::wall: hit_wall(flight); break;
    case Ray::area_box: hit_box(flight); break;
    case Ray::body: hit_body(flight); break;
    case Ray::slope: hit_slope(flight); break;
    }
    return true;
}

extern const std::span<const RoutineEntry> hit_routines{routines<projectile_step>};

} // namespace game
