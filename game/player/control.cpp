/*
 * Once a frame and for one player, turns pad input into changes of his state, phase, flags and
 * intents. A Control object takes the stick and buttons when it is built; run() then notes the old
 * state and phase, lets a blow override the state, and hands over to the method for the state that
 * results. Those methods share the player's record as their memory: a flag, intent or phase left
 * by one frame decides what the next may do. Buttons, reloads and aiming are tried in a fixed
 * order, since an earlier step can rule out a later one.
 */
#include "game/player/control.hpp"

#include "game/front_end/title_codes.hpp"
#include "game/game_state.hpp"
#include "game/math/angles.hpp"
#include "game/player/action_button.hpp"
#include "game/player/aiming.hpp"
#include "game/player/gait.hpp"
#include "game/player/reloading.hpp"
#include "game/player/targets.hpp"
#include "game/player/training.hpp"
#include "game/stage/progress.hpp"
#include "game/system/pad_input.hpp"
#include "game/upward_calls.hpp"
#include "game/world/character_states.hpp"

namespace game {
namespace {

/// One frame's control of one player.
class Control {
public:
    // The buttons and the push of the stick are read once here, so the whole frame decides on the
    // same input. The player is held by reference, so what a helper changes in his record is seen
    // by the lines after it.
    explicit Control(Ptr<Character> at)
        : at(at),
          player(*at),
          number(u32(player.number)),
          held(pad_input[number].held),
          pressed(input_pressed[number]),
          is_pushed(stick_of(player).length > 0) {}

    void run() const {
        // Saved before anything below can change them. move() and stop() judge by old_phase what
        // he was doing when the frame began.
        player.old_state = player.state;
        player.old_phase = player.phase;
        player.flags.clear(Character::keeps_motion);
        if (!player.flags.has(Character::at_wall)) event_trigger_in_training(is_off_wall);
        if (player_mode_bits.has(one_player) && first_code_entered != 0 && (pressed & pad_l)) player.health = 100;
        // Has to come before the switch: is_shot has no case there, so in the frame of a blow
        // stick and buttons move nothing.
        take_blow();

        switch (player.state) {
        case PlayerState::stands: return stand();
        case PlayerState::moves: return move();
        case PlayerState::raises_weapon: return raise_weapon();
        case PlayerState::aims: return aim();
        case PlayerState::leans_out: return lean_out();
        }
    }

private:
    // A blow during a crawl is dropped. Otherwise the damage stays in the record and only the
    // state changes; were it still there at the next call, hits_taken would count once more.
    void take_blow() const {
        if (player.damage == 0) return;
        if (player.state == PlayerState::crawls_through) {
            player.damage = 0;
        } else {
            player.state = s16(PlayerState::is_shot);
            ++stage_progress->hits_taken;
        }
    }

    void use_buttons() const {
        // A reload, a roll, and the turning and stepping phases of a walk shut out the buttons
        // altogether.
        if (reloads() || player.flags.has(Character::may_not_aim) || player.phase == MovePhase::turns ||
            player.phase == MovePhase::steps)
            return;
        if (pressed & button_assignments[number].reload) player_reload_start(at);
        if (reloads()) return; // one thing at a time, as in every later frame of it
        if (pressed & pad_c_up) player_weapon_cycle(at);
        if (pressed & pad_down) player_throw_start(at);
    }

    // --- standing ----------------------------------------------------------------------------------------------------

    void stand() const {
        player.flags |= Character::idle;
        if (!player.intents.has(Character::may_fidget)) sway();

        // A reload that was put off goes before aiming and walking. The intent is cleared first,
        // so that it starts one reload and not another in the next frame.
        if (player.intents.has(Character::will_reload)) {
            player.flags.clear(Character::ends_lean | Character::leans_out);
            player.intents.clear(Character::will_reload);
            return player_reload_start(at);
        }
        // When aim_enter refuses, he can still walk or use the buttons in this frame.
        if ((held & pad_r) && aim_enter(at)) return;
        if (player.intents.has(Character::turns_first)) turn_first();
        else if (is_pushed) start_walk();
        else use_buttons();
    }

    // Yaw drifts by a quarter of the breath rate: 0.4 adds 0.1. Pitch moves against the sign of
    // the rate, so a negative rate raises a negative pitch towards zero, and a positive one lowers
    // a pitch above slightly_down. Those two cases have divisors of their own.
    void sway() const {
        const ControlConstants& constants = *control_constants;
        const float pitch = player.aim_pitch, breath = player.breath_rate;
        const double share = pitch < 0 && breath < 0                         ? constants.sway_when_up
                             : pitch > constants.slightly_down && breath > 0 ? constants.sway_when_down
                                                                             : constants.sway;
        player.aim_yaw += breath * 0.25f;
        player.aim_pitch = float(pitch - breath / share);
    }

    /// A sharp turn has stopped him for a moment.
    void turn_first() const {
        player.intents.clear(Character::turns_first);
        // With the stick still pushed he goes straight into the turn, without the frames that
        // start_walk() waits.
        if (is_pushed) {
            player.state = s16(PlayerState::moves);
            player.phase = u8(MovePhase::turns);
        } else {
            player.phase = u8(MovePhase::starts);
            const bool crouches = player.flags.has(Character::crouches);
            request_beside_reload(player, (crouches ? *crouching : *standing).of(player));
        }
    }

    void start_walk() const {
        // A walk needs three pushed frames when both records begin at zero. With lengths 20, 40
        // and 60, the first frame stores 20 as the last push, the second moves 20 to pushes_before
        // and stores 40, and the third finds pushes_before set and goes on.
        if (pushes_before[number] == 0) {
            if (last_pushes[number] != 0) pushes_before[number] = last_pushes[number];
            last_pushes[number] = stick_of(player).length;
            return;
        }
        player.turn_frames = 0;
        player.turn_step = player.aim_pitch = player.aim_yaw = 0.0f;
        player_stick_heading(at);
        player_gait_select(at);
        player.state = s16(PlayerState::moves);
        // During a reload he skips the turning phase and walks at once.
        player.phase = u8(reloads() ? MovePhase::walks : MovePhase::turns);
        if (reloads()) player.flags |= Character::other_foot;
        const ControlConstants& constants = *control_constants;
        // A turn at or beyond either bound takes him off the wall already walking; between the two
        // he keeps the phase chosen above.
        if (player.flags.has(Character::at_wall) &&
            (player.turn >= constants.off_wall_left || player.turn <= constants.off_wall_right))
            player.phase = u8(MovePhase::walks);
        // Whatever was done to the heading above, he sets off from the old one.
        player.heading = player.old_heading;
    }

    // --- moving ------------------------------------------------------------------------------------------------------

    void move() const {
        player.flags.clear(Character::idle);
        if ((held & pad_r) && aim_enter(at)) return;
        // While he rolls, the stick and the crouch button are ignored; aiming alone is tried
        // before this.
        if (player.flags.has(Character::may_not_aim)) return end_roll();

        // Letting go stands him up only while he moves: stand() does not look at this button.
        if (!(held & pad_z)) {
            player.flags.clear(Character::crouches | Character::may_not_aim);
        } else if (!player.flags.has(Character::on_stairs | Character::crouches)) {
            player.flags |= Character::crouches;
            player.crouch_timer = 5;
        }
        // Without a push, the first frame runs stop(), which sets the phase to starts. The next
        // frame finds that in old_phase and makes him stand.
        if (is_pushed) use_buttons();
        else if (player.old_phase == MovePhase::starts) player.state = s16(PlayerState::stands);
        else stop();
    }

    void end_roll() const {
        // Until the animation has ended, nothing here changes. Then the phase becomes starts, so
        // without a push the next frame takes him to standing.
        if (!player.flags.has(Character::ended)) return;
        request_animation(player, player_stance_id(at));
        player.phase = u8(MovePhase::starts);
        player.turn_frames = 0;
        player.turn_step = 0.0f;
        player.flags |= Character::other_foot;
        player.heading = player.old_heading;
        player.breath_slowness = 0.2f;
        event_trigger_in_training(rolled);
    }

    /// He finishes the turn that his last step was to make.
    void stop() const {
        request_beside_reload(player, player_stance_id(at));
        player.phase = u8(MovePhase::starts);
        const ControlConstants& constants = *control_constants;
        // Has to look at old_phase, because phase was overwritten just above.
        switch (player.old_phase) {
        case MovePhase::turns: {
            const bool crouches = player.flags.has(Character::crouches);
            // The heading first takes in what the hip has already turned. With an old heading of
            // 100, a last turn of 60 and a heading now of 130, 30 is left, and nine frames each
            // make settling_share of it. Wrapping keeps the rest on the short way round.
            player.heading += hip_turn(player) + (crouches ? constants.crouched_settling : constants.settling);
            const float rest = wrapped_angle(player.old_heading + player.last_turn - player.heading);
            player.turn_step = float(constants.settling_share * rest);
            player.turn_frames = 9;
            break;
        }
        case MovePhase::steps: character_heading_add_offset(at); break;
        case MovePhase::walks:
            player.turn_frames = 0;
            player.turn_step = 0.0f;
            break;
        }
    }

    // --- aiming ------------------------------------------------------------------------------------------------------

    void raise_weapon() const {
        if (!player.flags.has(Character::upper_ended)) return;
        player.intents |= Character::holds_aim_line;
        player.countdown = 0;
        player.flags |= Character::wants_to_aim;
        player.state = s16(PlayerState::aims);

        // An aim that was held goes on with its target and counters. Otherwise the counters start
        // again and a target is chosen.
        if (player.intents.has(Character::holds_aim)) {
            player.intents.clear(Character::holds_aim);
        } else {
            if (!player.intents.has(Character::keeps_target)) player.intents |= Character::has_aimed;
            player.aim_frame = player.lock_timer = 0;
            player.aim_frames = 6;
            player.intents.clear(Character::changes_target);
            player_choose_lock_on_target(at);
        }
        // Cleared after the test above has read it, so it holds for one raising of the weapon.
        player.intents.clear(Character::keeps_target);
        event_trigger_in_training(took_aim);
    }

    // Letting go of the aim button during a reload sends him back to standing, where the reload
    // goes on. While it is held, the reload advances here and aim_enter is tried after each step.
    void aim() const {
        if (reloads() && !(held & pad_r)) {
            // Standing, he makes this frame's step of the reload: a second one would take another magazine.
            player.state = s16(PlayerState::stands);
            player.flags.clear(Character::wants_to_aim);
        } else if (reloads()) {
            reload_step(at);
            if (aim_enter(at)) return;
        }
        // Asks about the reload again, since the step above may have finished it; a press in that
        // same frame can then begin the next.
        if ((pressed & button_assignments[number].reload) && !reloads()) player_reload_start(at);
    }

    void lean_out() const {
        if (!player.flags.has(Character::upper_ended | Character::ended)) return;
        // Two flags make the row: standing is 0 or 1, crouching 2 or 3, the odd ones for leaning
        // far. Crouched and leaning far gives 2 + 1 = 3, the last row. The weapon's shot class
        // picks the column.
        const s32 row = 2 * player.flags.has(Character::crouches) + player.flags.has(Character::leans_far);
        const s16 animation = leaning_aims[u32(row)].by_shot_class[shot_classes[player.weapon]];
        // The sign of the heading tells the side, and exactly zero counts with the positive ones.
        if (player.heading >= 0) player.heading -= control_constants->lean_from_left.value();
        else player.heading += control_constants->lean_from_right.value();
        player.state = s16(PlayerState::raises_weapon);
        request_animation(player, animation);
        // From the next frame on, run() reports him as off the wall.
        player.flags.clear(Character::at_wall);
        player.aim_pitch = -player.aim_pitch;
    }

    bool reloads() const { return player.intents.has(Character::reloads); }

    const Ptr<Character> at;
    const Character& player;
    const u32 number;
    const u16 held, pressed;
    const bool is_pushed;
};

} // namespace

void player_control_update(Ptr<Character> player) { Control(player).run(); }

extern const std::span<const RoutineEntry> player_control_routines{routines<player_control_update>};

} // namespace game
