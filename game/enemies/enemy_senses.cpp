#include "game/enemies/enemy_senses.hpp"

#include "game/enemies/enemy_animations.hpp"
#include "game/enemies/enemy_hits.hpp"
#include "game/enemies/enemy_states.hpp"
#include "game/enemies/enemy_turning.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/upward_calls.hpp"
#include "game/world/sight.hpp"

namespace game {

s32 range_band_of(s32 distance) {
    s32 band = -1;
    while (band + 1 < s32(range_bounds.count) && distance >= range_bounds[u32(band + 1)]) ++band;
    return band;
}

static void measure_range(const Character& enemy) {
    enemy.player_distance = plan_distance(*enemy.position, *player_of_enemies().position);
    enemy.old_range = enemy.range.value();
    enemy.range = u8(range_band_of(to_s32(enemy.player_distance.value())));
}

static void lose_sight(const Character& enemy) {
    if (enemy.notices.has(Character::sees_player)) enemy.notices |= Character::loses_sight;
    enemy.notices.clear(Character::sees_player);
}

bool ai_perceive_player(Ptr<Character> at) {
    const Character& enemy = *at;
    const auto& options = enemy.orders->options;
    if (options.has(Orders::never_reacts)) return true;
    measure_range(enemy);
    if (enemy.range != enemy.old_range) enemy.notices |= Character::range_changed | Character::range_changed_too;

    const bool out_of_reach = enemy.player_distance > enemy.fighting_range || event_camera_on;
    if (out_of_reach && !enemy.notices.has(Character::alarmed)) {
        lose_sight(enemy);
        return false;
    }
    const Point home{float(enemy.home_x), 0, float(enemy.home_z)};
    enemy.home_distance = plan_distance(home, *enemy.position);
    if (enemy.range == strike_range && enemy.state != EnemyState::is_at_ease && options.has(Orders::sleeps)) {
        options.clear(Orders::sleeps);
        enter(enemy, EnemyState::stands);
    }
    const auto heard = heard_noises[enemy.index];
    if (!enemy.notices.has(Character::sees_player) && !heard) {
        const Local<Ptr<Noise>> noise;
        if (noise_event_find_heard(at, noise) != no_noise) heard = *noise;
    }
    return true;
}

void ai_sight_test(Ptr<Character> at) {
    const Character& enemy = *at;
    const auto& options = enemy.orders->options;
    enemy.watched = null;
    const auto sees = [&] {
        if (!(std::abs(enemy.player_bearing) <= enemy.half_view_angle)) return false;
        if (options.has(Orders::seen_once)) {
            options.clear(Orders::seen_once);
            return true;
        }
        if (options.has(Orders::sees_far)) return true;
        const Local<Ptr<ObjectSlot>> thing;
        const Ptr<Vector> head = pointer_to(player_of_enemies().joints[Bone::head]);
        const s32 sight = line_of_sight_test_object(enemy.slot, pointer_to(enemy.joints[Bone::head]), head, thing);
        enemy.watched = *thing;
        return sight == sight_free;
    };
    if (!sees()) return lose_sight(enemy);
    if (!enemy.notices.has(Character::sees_player)) {
        enemy.notices |= Character::catches_sight;
        if (options.has(Orders::sleeps)) enemy.notices |= Character::was_woken;
    }
    enemy.notices |= Character::sees_player;
}

// --- reactions -------------------------------------------------------------------------------------------------------

namespace {

void react(const Character& enemy, Noticed noticed) { ai_call_reaction(pointer_to(enemy), s32(noticed), 0); }

/// True when it is all that he does in this frame.
bool react_to_player(const Character& enemy) {
    const auto& notices = enemy.notices;
    if (notices.has(Character::catches_sight)) {
        notices.clear(Character::catches_sight | Character::alarmed);
        if (enemy.search_timer != 0) return false;
        react(enemy, Noticed::player);
        event_trigger(EventTrigger::player_seen, enemy.event_id);
        return true;
    }
    if (!notices.has(Character::range_changed_too)) return false;
    notices.clear(Character::catches_sight | Character::alarmed | Character::range_changed_too);
    react(enemy, Noticed::range_changed);
    return true;
}

/// The same for one who doesn't see the player.
bool search(const Character& enemy) {
    constexpr s16 looks = 21;
    const auto& timer = enemy.search_timer;
    if (enemy.notices.has(Character::loses_sight)) {
        timer = looks;
        enemy.shots_left = enemy.orders->interval.value();
        enemy.notices.clear(Character::loses_sight);
        react(enemy, Noticed::player_lost);
        return true;
    }
    if (timer == 0) {
        const auto heard = heard_noises[enemy.index];
        if (!heard) return false;
        react(enemy, Noticed::noise);
        heard = null;
        event_trigger(EventTrigger::noise_heard, enemy.event_id);
        return true;
    }
    if (timer == 1) {
        react(enemy, Noticed::search_over);
        event_trigger(EventTrigger::player_lost, enemy.event_id);
        timer = 0;
        enemy.orders->options.clear(Orders::on_guard);
        return true;
    }
    if (!enemy.orders->options.has(Orders::searches_on)) --timer;
    return false;
}

void stop_standing(const Character& enemy) {
    const auto& notices = enemy.notices;
    const bool sees = notices.has(Character::sees_player);
    if (notices.has(Character::range_changed) || sees) { // who came back from a search sees him at the old distance
        notices.clear(Character::range_changed);
        enter(enemy, sees ? EnemyState::turns_to_target : EnemyState::looks_about);
    }
    if (notices.has(Character::was_woken)) {
        notices.clear(Character::was_woken);
        enter(enemy, EnemyState::turns_to_target);
        if (!sees) notices |= Character::loses_sight;
    }
}

} // namespace

void ai_react_to_sighting(Ptr<Character> at) {
    const Character& enemy = *at;
    const auto& options = enemy.orders->options;
    const auto& notices = enemy.notices;
    if (options.has(Orders::never_reacts)) return;
    if (notices.has(Character::alarmed)) {
        notices.clear(Character::alarmed);
        ai_enter_alarm_options(at);
        event_trigger(EventTrigger::alarm_raised, s16(enemy.event_id << 8 | enemy.orders->route));
        return;
    }
    const bool sees = notices.has(Character::sees_player);
    if (sees ? react_to_player(enemy) : search(enemy)) return;

    if (options.has(Orders::keeps_stance) && enemy.crouch_timer == 0 && enemy.flags.has(Character::ended))
        character_set_crouching(at, sees && notices.has(Character::in_line_of_fire));
    const bool watches = enemy.state == EnemyState::looks_about || enemy.state == EnemyState::guards;
    const bool stands_about = enemy.state == EnemyState::stands || (sees && watches);
    if (stands_about && !options.has(Orders::sleeps)) stop_standing(enemy);
}

void ai_call_reaction(Ptr<Character> enemy, s32 noticed, s32 argument) {
    if (enemy->health > 0 && !enemy->orders->options.has(Orders::sleeps)) {
        const Callback<void(Ptr<Character>, s32)> reaction = reactions[u32(noticed)];
        if (reaction) reaction(enemy, argument);
    }
    enemy->notices.clear(Character::range_changed | Character::range_changed_too);
}

void ai_end_turn(Ptr<Character> enemy) { enter(*enemy, EnemyState::ends_turn); }

void ai_choose_by_band(Ptr<Character> at) {
    const Character& enemy = *at;
    if (enemy.range != strike_range) {
        const bool is_far = enemy.range > last_shooting_range && !enemy.orders->options.has(Orders::stays);
        return enter(enemy, is_far ? EnemyState::pursues : EnemyState::turns_to_target);
    }
    const float higher = player_of_enemies().position->y - enemy.position->y;
    const bool in_reach = higher >= 0 ? higher < strike_reach_up : -higher < strike_reach_down;
    if (enemy.hold_timer != 0 || !in_reach) return enter(enemy, EnemyState::turns_to_target);
    enemy.hold_timer = 30;
    enter(enemy, EnemyState::strikes);
}

void ai_choose_by_bearing(Ptr<Character> at) {
    const Character& enemy = *at;
    const auto& options = enemy.orders->options;
    if (options.has(Orders::runs_after) && !options.has(Orders::stays)) return enter(enemy, EnemyState::pursues);
    if (std::abs(enemy.player_bearing) > enemy.half_view_angle) enter(enemy, EnemyState::stands);
    enter(enemy, EnemyState::turns_to_target);
}

void ai_go_to_alert(Ptr<Character> at) {
    const Character& enemy = *at;
    const Ptr<Noise> noise = heard_noises[enemy.index];
    if (!noise) return;
    const Point place = noise->kind == soft_noise ? Point(*player_of_enemies().position) : Point(*noise->position);
    character_goal_set(at, place.x, place.z);
    enter(enemy, EnemyState::turns_to_target);
    enemy.notices |= Character::loses_sight;
}

void ai_choose_ready_state(Ptr<Character> enemy) {
    if (enemy->orders->options.has(Orders::on_guard)) return enter(*enemy, EnemyState::guards);
    character_set_crouching(enemy, 0);
    enter(*enemy, EnemyState::stands);
}

void ai_turn_then_choose(Ptr<Character> enemy) {
    character_call_out(enemy);
    ai_choose_by_band(enemy);
}

// --- orders ----------------------------------------------------------------------------------------------------------

void ai_sight_init(Ptr<Character> enemy) {
    heard_noises[enemy->index] = null;
    measure_range(*enemy);
    enemy->old_range = enemy->range.value();
    const Point player = *player_of_enemies().position;
    character_goal_set(enemy, player.x, player.z);
    constexpr u32 all = 255;
    ai_apply_option_bits(enemy, all);
}

void ai_apply_option_bits(Ptr<Character> at, u32 mask) {
    const Character& enemy = *at;
    const Orders& orders = *enemy.orders;
    if (enemy.health <= 0) return;
    const auto set_notice = [&](u32 notice, bool on) {
        if (on) enemy.notices |= notice;
        else enemy.notices.clear(notice);
    };
    enum : u32 { of_options = 1, of_action = 2, of_route = 4 | 8 };
    if (mask & of_options) {
        character_set_crouching(at, orders.options.has(Orders::crouched));
        if (orders.options.has(Orders::sleeps)) enter(enemy, EnemyState::stands);
        if (orders.options.has(Orders::on_guard)) enter(enemy, EnemyState::guards);
        constexpr u32 option = 0x10, notice = 0x400; // nothing else reads it
        set_notice(notice, orders.options.has(option));
        if (orders.options.has(Orders::stays)) enter(enemy, EnemyState::stands);
    }
    if (mask & of_route) {
        set_notice(Character::goes_back, orders.route_end == Orders::nearest_point);
        if (orders.route_end != Orders::no_route) enter(enemy, EnemyState::patrols);
    }
    if (!(mask & of_action)) return;
    constexpr u8 none = 255;
    const u8 state = orders.action < ordered_states.count ? ordered_states[orders.action] : none; // as damaged maps say
    const bool is_idle = enemy.notices.has(Character::kneels) || enemy.state == EnemyState::is_at_ease;
    if (is_idle && orders.action == Orders::no_action) enter(enemy, EnemyState::stands);
    if (state == none) return;
    const bool goes_down = state == EnemyState::starts_down_ledge || state == EnemyState::starts_down_ledge_too;
    if (enemy.state == EnemyState::patrols && goes_down) enemy.notices |= Character::on_route;
    character_set_action_state(at, state);
}

void ai_enter_alarm_options(Ptr<Character> enemy) {
    if (enemy->health <= 0) return;
    enemy->orders->options = u16(Orders::stays | Orders::keeps_stance);
    enter(*enemy, EnemyState::stands);
}

void ai_wake_up(Ptr<Character> enemy) {
    if (enemy->health > 0 && !enemy->orders->options.has(Orders::never_reacts))
        enemy->orders->options.clear(Orders::sleeps | Orders::never_reacts);
}

extern const std::span<const RoutineEntry> enemy_sense_routines{
    routines<range_band_of, ai_perceive_player, ai_sight_test, ai_react_to_sighting, ai_sight_init,
             ai_apply_option_bits, ai_enter_alarm_options, ai_wake_up, ai_call_reaction, ai_end_turn, ai_choose_by_band,
             ai_choose_by_bearing, ai_go_to_alert, ai_choose_ready_state, ai_turn_then_choose>};

} // namespace game
