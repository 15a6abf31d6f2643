/*
 * Places the slide, pump, magazine or barrels of a held weapon by a matrix of their own, apart
 * from the rest of it, and times the casing of a shot. The three fire updates first advance the
 * shot's count, then move `current_matrix` where the part has to shift, and store the result as
 * the moving part. The order matters, since the hand gun's slide reads the count.
 */
#include "game/weapons/hand/firing.hpp"

#include "game/weapons/hand/casings.hpp"
#include "game/weapons/missiles.hpp"
#include "game/world/character_states.hpp"

namespace game {
namespace {

void eject_casing(const HandWeapon& weapon, const Character& holder) {
    if (holder.slot->role != player_role) return;
    // Spawning the casing overwrites `current_matrix`, which the callers go on to move and store
    // as the moving part, so the scope has to hold on to the weapon's matrix.
    const MatrixScope placement;
    const u8 held = weapon_classes[holder.weapon];
    const HandPlace& port = casing_ports[held];
    const Point from =
        point_at_hand(holder, port.x, port.y, weapon.hand == HandWeapon::left ? Bone::left_hand : Bone::right_hand);
    shell_casing_spawn(pointer_to(holder), from.x, from.y, from.z, held);
}

struct ShotFrames {
    s16 last, ejects;
};
void count_shot_frames(const HandWeapon& weapon, const Character& holder, ShotFrames frames) {
    // A shot starts and advances in the same call. With last 5 and ejects 4 the frame goes 1, 2,
    // 3, 4 with the casing, 5, and then 0 as the shot ends; a flag still set starts the next one a
    // call later. As no caller ejects at 0, the reset throws nothing out.
    if (!weapon.fires && holder.flags.has(Character::fires)) {
        weapon.fires = 1;
        weapon.shot_frame = 0;
    }
    if (!weapon.fires) return;
    if (weapon.shot_frame >= frames.last) weapon.fires = weapon.shot_frame = 0;
    else ++weapon.shot_frame;
    if (weapon.shot_frame == frames.ejects) eject_casing(weapon, holder);
}

/// Only players take their magazines out.
bool is_reloading(const Character& holder) {
    return holder.slot->role == player_role &&
           (holder.intents.has(Character::reloads) || holder.state == PlayerState::reloads);
}

/// Players reload while they stand, move or aim. In the state of its own, which only mods set, no magazine falls.
bool keeps_magazine(const Character& holder) { return holder.state == PlayerState::reloads; }

s8 slide_place(const HandWeapon& weapon, const Character& holder) {
    const bool is_empty = holder.hand_gun_rounds == 0;
    if (weapon.fires) {
        const s32 frame = weapon.shot_frame - 1;
        // Shot frames 1 to 5 give indices 0 to 4, the whole of `slide_way`, so a longer shot would
        // read past it. An empty gun stops at index 2.
        return frame < 0 ? s8(0) : s8(slide_way[u32(is_empty && frame > slide_back ? slide_back : frame)]);
    }
    const bool is_closed = is_reloading(holder) && holder.upper_frame >= reload_frames->slide_closes;
    return is_empty && !is_closed ? s8(slide_way[u32(slide_back)]) : s8(0);
}

void keep_moving_part(const HandWeapon& weapon) {
    matrix_copy(pointer_to(weapon.parts[HandWeapon::moving]), current_matrix);
}

} // namespace

void hand_gun_fire_update(Ptr<HandWeapon> weapon, Ptr<Character> holder) {
    const ReloadFrames& frames = *reload_frames;
    count_shot_frames(*weapon, *holder, {.last = 5, .ejects = 4});
    if (holder->slot->role == player_role) matrix_move(0.0f, 0.0f, float(slide_place(*weapon, *holder)));
    if (is_reloading(*holder)) {
        if (holder->upper_frame == frames.magazine_out && keeps_magazine(*holder))
            holder->intents |= Character::drops_no_magazine;
        else if (holder->upper_frame == frames.magazine_in) holder->intents.clear(Character::drops_no_magazine);
    }
    keep_moving_part(*weapon);
}

void repeater_fire_update(Ptr<HandWeapon> weapon, Ptr<Character> holder) {
    const ReloadFrames& frames = *reload_frames;
    count_shot_frames(*weapon, *holder, {.last = 3, .ejects = 1});
    if (is_reloading(*holder)) {
        const float frame = holder->upper_frame;
        // A part count of 1 leaves the magazine undrawn. The frame that puts it back must lie
        // outside this range, or this branch would take it.
        if (frames.hidden_from < frame && frame < frames.hidden_until) {
            if (frame == frames.repeaters_magazine_out && keeps_magazine(*holder))
                holder->intents |= Character::drops_no_magazine;
            weapon->part_count = 1;
        } else if (frame == frames.repeaters_magazine_in) {
            holder->intents.clear(Character::drops_no_magazine);
            weapon->part_count = 2;
        }
    }
    matrix_move(*weapon->moving_part);
    keep_moving_part(*weapon);
}

void scatter_gun_fire_update(Ptr<HandWeapon> weapon, Ptr<Character> holder) {
    count_shot_frames(*weapon, *holder, {.last = 16, .ejects = 13});
    constexpr float last_pump_frame = first_pump_frame + s32(pump_way.count) - 1;
    const float frame = holder->upper_frame;
    // The pump follows the animation, not the shot's count. Frames 10 to 17 are used, and 12.5 is
    // cut to 12, which gives index 2.
    if (holder->flags.has(Character::fires) && first_pump_frame <= frame && frame <= last_pump_frame)
        matrix_move(0.0f, 0.0f, float(pump_way[u32(frame) - u32(first_pump_frame)]));
    keep_moving_part(*weapon);
}

void turning_barrels_update(Ptr<HandWeapon> weapon) {
    // The angle goes on changing whether or not the weapon fires.
    weapon->part_angle = float(weapon->part_angle - reload_frames->barrel_turn);
    matrix_copy(current_matrix, pointer_to(weapon->parts[HandWeapon::whole]));
    matrix_rotate_z(weapon->part_angle);
    keep_moving_part(*weapon);
}

extern const std::span<const RoutineEntry> weapon_firing_routines{
    routines<hand_gun_fire_update, repeater_fire_update, scatter_gun_fire_update, turning_barrels_update>};

} // namespace game
