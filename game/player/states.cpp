#include "game/player/states.hpp"

#include "game/player/gait.hpp"
#include "game/world/character_states.hpp"

namespace game {

static void stand_again(Ptr<Character> at) {
    const Character& player = *at;
    player.state = s16(PlayerState::stands);
    player.phase = u8(MovePhase::starts);
    player.damage = u8(0);
    player.flags.clear(Character::wants_to_aim | Character::in_the_air | Character::at_wall | Character::hidden);
    if (player.presence != Body::hit) player.presence = Body::normal;
    request_animation(player, player_stance_id(at));
}

void aim_raise_state_handler(Ptr<Character> player) { stand_again(player); }
void aiming_state_handler(Ptr<Character> player) { stand_again(player); }
void hit_reaction_state_handler(Ptr<Character> player) { stand_again(player); }
void recovery_state_handler(Ptr<Character> player) { stand_again(player); }
void passage_state_handler(Ptr<Character> player) { stand_again(player); }
void character_state_idle_noop(Ptr<Character>) {}
void character_state_approach_flag(Ptr<Character> player) { stand_again(player); }
void character_state_wall_slide(Ptr<Character> player) { stand_again(player); }
void character_state_zone_object_use(Ptr<Character> player) { stand_again(player); }
void player_aim_track_target(Ptr<Character> player) { stand_again(player); }
void character_state_wall_turn_end(Ptr<Character> player) { stand_again(player); }
void character_state_approach_exit(Ptr<Character> player) { stand_again(player); }
void character_state_turn_about(Ptr<Character> player) { stand_again(player); }
void character_state_track2_cut(Ptr<Character> player) { stand_again(player); }
void character_state_heal(Ptr<Character> player) { stand_again(player); }
void character_state_melee_strike(Ptr<Character> player) { stand_again(player); }
void character_state_hit_reaction(Ptr<Character> player) { stand_again(player); }
void character_state_throw(Ptr<Character> player) { stand_again(player); }
void character_state_drop_down(Ptr<Character> player) { stand_again(player); }
void character_state_approach_passage(Ptr<Character> player) { stand_again(player); }
void character_state_partner_action(Ptr<Character> player) { stand_again(player); }
void character_state_hidden(Ptr<Character> player) { stand_again(player); }
void character_light_toggle(Ptr<Character> player) { stand_again(player); }

extern const std::span<const RoutineEntry> player_state_routines{routines<
    aim_raise_state_handler, aiming_state_handler, hit_reaction_state_handler, recovery_state_handler,
    passage_state_handler, character_state_idle_noop, character_state_approach_flag, character_state_wall_slide,
    character_state_zone_object_use, player_aim_track_target, character_state_wall_turn_end,
    character_state_approach_exit, character_state_turn_about, character_state_track2_cut, character_state_heal,
    character_state_melee_strike, character_state_hit_reaction, character_state_throw, character_state_drop_down,
    character_state_approach_passage, character_state_partner_action, character_state_hidden, character_light_toggle>};

} // namespace game
