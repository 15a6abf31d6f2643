/*
 * Switches a player's weapons and carries his reload through from the request to its end.
 * player_reload_start asks may_reload, sets the reloads intent and requests the arms' animation.
 * reload_step then follows that animation, lets move_rounds change the counts at fixed frames, and
 * calls end_reload when the arms have finished or make another motion. What a lone player carries
 * is read and written through carried, while may_reload and put_empty_weapon_away look at the
 * reserves in a match.
 */
#include "game/player/reloading.hpp"

#include "game/camera/camera.hpp"
#include "game/game_state.hpp"
#include "game/player/gait.hpp"
#include "game/player/training.hpp"
#include "game/stage/progress.hpp"
#include "game/system/pad_input.hpp"
#include "game/weapons/hand/casings.hpp"
#include "game/world/character_states.hpp"

#include <algorithm>

namespace game {

// Hands out a reference, so refills and spent rounds assigned through it land in stage_progress
// itself.
Reference<u8> carried(s32 item) { return stage_progress->items[item]; }
bool has_endless_rounds() { return player_mode_bits.has(arsenal_mode); }

// --- weapons ---------------------------------------------------------------------------------------------------------

static void hold(const Character& player, Weapon::Number weapon) {
    player.weapon = u8(weapon);
    if (weapon == Weapon::quiet_gun) player.intents |= Character::has_quiet_gun;
    else player.intents.clear(Character::has_quiet_gun);
}

/// Refills what never runs out, once it is empty.
static bool has_rounds_for(StageProgress::Item item, u8 full) {
    if (carried(item) == 0 && has_endless_rounds()) carried(item) = full;
    return carried(item) != 0;
}
static bool has_launcher() { return has_rounds_for(StageProgress::shots_of_weapon_3, full_launcher); }
static bool has_quiet_gun() { return has_rounds_for(StageProgress::shots_of_weapon_20, full_quiet_gun); }

void player_weapon_cycle(Ptr<Character> at) {
    if (!player_mode_bits.has(one_player)) return;
    const Character& player = *at;
    // Both are asked before the switch, as asking also refills: with endless rounds an empty
    // launcher goes to 4 and an empty quiet gun to 7, whichever weapon he holds.
    const bool can_take_launcher = has_launcher(), can_take_quiet_gun = has_quiet_gun();
    switch (player.weapon) {
    case Weapon::hand_gun: hold(player, Weapon::repeater); break;
    case Weapon::repeater: hold(player, Weapon::scatter_gun); break;
    case Weapon::scatter_gun:
        if (can_take_launcher) {
            hold(player, Weapon::launcher);
            // Taking the launcher ends his stay at the wall: the turn is dropped and his standing
            // state starts afresh. The check for that state below then requests a stance in the
            // same call.
            if (player.flags.has(Character::at_wall)) {
                player.last_turn = 0.0f;
                player.state = s16(PlayerState::stands);
                player.phase = u8(MovePhase::starts);
                player.flags.clear(Character::at_wall);
            }
            break;
        }
        [[fallthrough]];
    // The scatter gun falls through to here when the launcher has no shots, so empty weapons are
    // passed over: with 0 for the launcher and 3 for the quiet gun he goes straight to the quiet
    // gun.
    case Weapon::launcher: hold(player, can_take_quiet_gun ? Weapon::quiet_gun : Weapon::hand_gun); break;
    case Weapon::quiet_gun: hold(player, Weapon::hand_gun); break;
    }
    if (player.state == PlayerState::stands) request_animation(player, player_stance_id(at));
    event_trigger_in_training(changed_weapon);
}

void put_empty_weapon_away(const Character& player) {
    if (!player_mode_bits.has(one_player)) {
        const auto number = u32(player.number);
        if ((player.weapon == Weapon::scatter_gun && player.scatter_gun_rounds == 0 &&
             scatter_gun_reserves[number] < 1) ||
            (player.weapon == Weapon::repeater && player.repeater_rounds == 0 && repeater_reserves[number] < 1))
            player.weapon = u8(Weapon::hand_gun);
    } else if (player.weapon == Weapon::quiet_gun && !has_quiet_gun()) {
        hold(player, Weapon::hand_gun);
    } else if (player.weapon == Weapon::launcher && !has_launcher()) {
        // Getting here means that has_launcher failed, which it can't with endless rounds, so the
        // plain count is enough for the quiet gun.
        hold(player, carried(StageProgress::shots_of_weapon_20) != 0 ? Weapon::quiet_gun : Weapon::hand_gun);
    }
}

// --- reloading -------------------------------------------------------------------------------------------------------

static bool may_reload(const Character& player) {
    if (player.flags.has(Character::has_own_animations)) return false;
    const auto number = u32(player.number);
    if (!player_mode_bits.has(one_player))
        return player.weapon == Weapon::repeater      ? repeater_reserves[number] > 0
               : player.weapon == Weapon::scatter_gun ? scatter_gun_reserves[number] > 0
                                                      : true;
    switch (player.weapon) {
    case Weapon::hand_gun: return true;
    case Weapon::repeater: return carried(StageProgress::shots_of_weapon_1) != 0 || has_endless_rounds();
    case Weapon::scatter_gun: return carried(StageProgress::shots_of_weapon_2) != 0 || has_endless_rounds();
    // For a lone player the launcher and the quiet gun have no reload motion: endless rounds fill
    // them on the spot, and the answer stays no.
    case Weapon::launcher:
        if (has_endless_rounds()) carried(StageProgress::shots_of_weapon_3) = full_launcher;
        return false;
    case Weapon::quiet_gun:
        if (has_endless_rounds()) carried(StageProgress::shots_of_weapon_20) = full_quiet_gun;
        return false;
    default: return false;
    }
}

void player_reload_start(Ptr<Character> at) {
    const Character& player = *at;
    if (!may_reload(player)) return;
    // While a lean is being ended, the wish is only noted in will_reload; animation, aim and
    // camera stay untouched.
    if (player.flags.has(Character::ends_lean) && player.flags.has(Character::leans_out)) {
        player.intents |= Character::will_reload;
        return;
    }
    const auto number = u32(player.number);
    player.intents |= Character::reloads;
    // wants_to_aim has to go, since step_counter_step would otherwise end its wait at once.
    // holds_aim remembers that he was aiming, until reload_step sees the button released.
    if (player.flags.has(Character::wants_to_aim)) {
        player.flags.clear(Character::wants_to_aim);
        player.flags |= Character::counts_steps;
        player.intents |= Character::holds_aim;
    } else {
        aim_return_start(player, aim_return_to_reload);
    }
    if (player.flags.has(Character::leans_out)) {
        cameras[number]->aside = -cameras[number]->aside;
        player.flags.clear(Character::leans_out);
    }
    const bool crouches_along = player.flags.has(Character::crouches) && player.state == PlayerState::moves;
    const Weapon::Class weapon = weapon_class_of(player);
    player.requested_upper_animation = crouches_along ? reloading_crouched[weapon] : reloading[weapon];
    if (player.flags.has(Character::at_wall) && player.flags.has(Character::touches_wall))
        player.motion->x = player.motion->z = 0.0f;
    player.turn_frames = 0;
    player.turn_step = 0.0f;
    // player_choose_lock_on_target keeps a target that is set, so this must be empty for a new one
    // to be sought.
    locked_targets[number] = null;
    aimed_bodies[number] = null;
}

namespace {

// Serves a finished reload and a broken one alike; rounds moved up to then stay moved.
void end_reload(const Character& player) {
    player.intents.clear(Character::reloads);
    event_trigger_in_training(reloaded);
    aim_return_start(player, reloading_constants->aim_return);
    if (player.flags.has(Character::at_wall)) player.requested_upper_animation = player_stance_id(pointer_to(player));
    player.flags.clear(Character::ends_lean | Character::leans_out);
    if (player.state == PlayerState::reloads) player.state = s16(PlayerState::stands);
}

/// The round in the barrel stays.
void take_magazine_out(const Character& player, const auto& rounds) {
    if (!player.intents.has(Character::drops_no_magazine)) dropped_magazine_spawn(pointer_to(player));
    rounds = u8(rounds != 0);
}

// One round may stay in the barrel on top of a full magazine: 1 + 8 gives 9, 0 + 8 gives 8. If the
// frame that takes the old magazine out was missed, 5 + 8 is still cut to 9.
void put_magazine_in(const auto& rounds, s32 magazine) { rounds = u8(std::min(rounds + magazine, magazine + 1)); }

void put_shells_in(const Character& player) {
    constexpr s32 room = 8;
    const s32 carries = carried(StageProgress::shots_of_weapon_2);
    // Fills up to 8 from what he carries: with 3 loaded and 4 carried all 4 go in, with 6 loaded
    // only 2. The lower bound of 0 keeps a count above 8 from giving shells back.
    const s32 shells = std::min(carries, std::max(0, room - player.scatter_gun_rounds));
    player.scatter_gun_rounds += shells;
    if (!has_endless_rounds()) carried(StageProgress::shots_of_weapon_2) = u8(carries - shells);
}

// Frames are compared for equality, so a playback that steps over a constant moves nothing, and
// one that shows it in two steps moves rounds twice.
void move_rounds(const Character& player) {
    const double frame = player.upper_frame;
    const ReloadingConstants& constants = *reloading_constants;
    switch (weapon_class_of(player)) {
    case Weapon::one_hand:
        if (frame == constants.magazine_out) take_magazine_out(player, player.hand_gun_rounds);
        else if (frame == constants.magazine_in)
            put_magazine_in(player.hand_gun_rounds, carried(StageProgress::large_magazine) == 0 ? 8 : 14);
        break;
    case Weapon::long_gun:
        if (frame == constants.repeaters_magazine_out) take_magazine_out(player, player.repeater_rounds);
        else if (frame == constants.repeaters_magazine_in) {
            put_magazine_in(player.repeater_rounds, 30);
            // This counts magazines, not rounds: one goes for up to 30 rounds. For a lone player
            // may_reload has just made sure that it isn't 0.
            if (!has_endless_rounds()) --carried(StageProgress::shots_of_weapon_1);
        }
        break;
    case Weapon::scatter:
        if (frame == constants.shells_in) put_shells_in(player);
        break;
    case Weapon::launcher_class: break;
    }
}

} // namespace

bool arms_reload(const Character& player) {
    const Weapon::Class weapon = weapon_class_of(player);
    const s16 requested = player.requested_upper_animation;
    const s16 motion = requested != 0 ? requested : player.upper_animation.value();
    return motion == reloading[weapon] || motion == reloading_crouched[weapon];
}

void reload_step(Ptr<Character> at) {
    const Character& player = *at;
    player.flags.clear(Character::fires);
    if (player.requested_upper_animation == 0) {
        // A scene or a drop from a ledge may have taken his arms. Other motions' frames would cost rounds.
        if (player.flags.has(Character::upper_ended) || !arms_reload(player)) end_reload(player);
        else if (may_reload(player)) move_rounds(player); // in a match he may have come past another weapon
    }
    const auto number = u32(player.number);
    // Letting go of the aim button during the reload starts the aim's return now, without waiting
    // for end_reload.
    if (player.intents.has(Character::holds_aim) && !pad_input[number].held.has(pad_r)) {
        player.intents.clear(Character::holds_aim);
        aim_return_start(player, reloading_constants->aim_return_when_released);
        locked_targets[number] = null;
    }
}

extern const std::span<const RoutineEntry> reloading_routines{
    routines<player_reload_start, reload_step, player_weapon_cycle>};

} // namespace game
