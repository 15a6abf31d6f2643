/*
 * Runs one frame of a standing player. standing_state_handler first settles what may be left from
 * before, such as a crawling animation or a wish to idle, then matches his height to the crouch
 * button, advances the wait after a step and continues a timed turn. If character_node_follow_step
 * returns true, the frame ends there. Otherwise he may fidget, and last he reloads or gets his
 * arms back from a reload that is over.
 */
#include "game/player/standing.hpp"

#include "game/camera/camera.hpp"
#include "game/characters/motions.hpp"
#include "game/player/gait.hpp"
#include "game/player/reloading.hpp"
#include "game/player/walls.hpp"
#include "game/system/pad_input.hpp"

namespace game {

void step_counter_step(const Character& player) {
    if (!player.flags.has(Character::counts_steps)) return;
    // Calls 1 to 8 only raise step_counter; the ninth ends the wait and sets it back to 0. Wanting
    // to aim ends it at once.
    if (++player.step_counter < 9 && !player.flags.has(Character::wants_to_aim)) return;
    player.step_counter = 0;
    player.flags.clear(Character::counts_steps);
}

namespace {

void end_passage(const Character& player) {
    if (motions::crawls_in.has(player.animation) || motions::crawls_out.has(player.animation))
        request_animation(player, standing->of_weapon(player));
}

void return_to_idle(const Character& player) {
    if (!player.intents.has(Character::will_idle)) return;
    player.intents.clear(Character::will_idle);
    const Weapon::Class weapon = weapon_class_of(player);
    const bool crouches = player.flags.has(Character::crouches);
    if (player.flags.has(Character::at_wall))
        request_beside_reload(player, crouches ? crouching_at_wall[weapon] : standing_at_wall[weapon]);
    else request_beside_reload(player, (crouches ? *crouching : *standing).of_weapon(player));
}

/// He crouches as long as the button is held. When he has come here with the animation of the other height, he changes
/// that, too.
void follow_crouch_button(const Character& player) {
    const bool held = pad_input[u32(player.number)].held.has(pad_z);
    // On stairs he can't go down, but letting go of the button still lets him rise.
    if (held && player.flags.has(Character::on_stairs)) return;

    const bool changes = player.flags.has(Character::crouches) != held;
    const StanceAnimations& other_height = held ? *standing : *crouching;
    const Weapon::Class weapon = weapon_class_of(player);
    const s16 present = player.animation;
    const bool has_other_height = present == other_height.of(player) ||
                                  (!player.flags.has(Character::has_own_animations) &&
                                   present == (held ? standing_at_wall[weapon] : crouching_at_wall[weapon]));
    const bool has_right_height = present == player_stance_id(pointer_to(player)); // one may do for both
    // Without a change he acts only on an animation of the wrong height: if he crouches already
    // and the button is held, but he still shows the standing animation, he gets going_down. Where
    // one animation serves both heights, has_right_height keeps it from being requested again
    // every frame.
    if (!changes && (has_right_height || !has_other_height)) return;

    if (held) player.flags |= Character::crouches;
    else player.flags.clear(Character::crouches);
    if (player.flags.has(Character::at_wall))
        request_beside_reload(player, held      ? going_down_at_wall[weapon]
                                      : changes ? standing_at_wall[weapon]
                                                : rising_at_wall[weapon]);
    else request_beside_reload(player, (held ? *going_down : *rising).of(player));
}

void fidget(const Character& player) {
    if (player.flags.has(Character::at_wall | Character::has_own_animations) || cameras[u32(player.number)]->locked)
        return;
    constexpr s32 minute = 1800;
    const Stick& stick = stick_of(player);
    const bool did = player.intents.has(Character::may_fidget);
    // 1800 frames make a minute at 30 a second. Both counters must be past it, so 1800 isn't
    // enough yet and 1801 is.
    const bool may = stick.frames_at_rest > minute && stick.frames_without_buttons > minute;
    if (may) player.intents |= Character::may_fidget;
    else player.intents.clear(Character::may_fidget);

    // Both halves of the body must be done, so a new fidget waits for the motion before it.
    const bool has_ended = player.flags.has(Character::ended) && player.flags.has(Character::upper_ended);
    if (may && has_ended) request_animation(player, motions::fidgets.by_weapon(player));
    else if (did && !may) request_beside_reload(player, standing->of_weapon(player));
}

} // namespace

void standing_state_handler(Ptr<Character> at) {
    const Character& player = *at;
    end_passage(player);
    return_to_idle(player);
    follow_crouch_button(player);
    step_counter_step(player);
    timed_turn_step(player);
    player.flags.clear(Character::turns_camera | Character::fires);
    if (character_node_follow_step(at)) return;
    fidget(player);

    if (player.intents.has(Character::reloads)) return reload_step(at);
    const Weapon::Class weapon = weapon_class_of(player);
    // Away from a wall end_reload requests nothing for the arms, so a reloading animation that
    // outlasts the reload is replaced by the stance here.
    const s16 upper = player.upper_animation;
    if (upper == reloading[weapon] || upper == reloading_crouched[weapon])
        player.requested_upper_animation =
            (player.flags.has(Character::crouches) ? *crouching : *standing).by_weapon[weapon];
}

extern const std::span<const RoutineEntry> standing_routines{routines<standing_state_handler>};

} // namespace game
