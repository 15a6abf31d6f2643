/*
 * Handles charges from the throw until they explode or are picked up. While a charge lies, each
 * update first lets blasts damage it, then asks whether it is set off, and otherwise offers a
 * player's charge to the players. Detonation only marks the charge as over, and the next update
 * frees the slot. A bit among the thrower's intents says that his charge is still out, and both
 * ways of losing it clear that bit.
 */
#include "game/weapons/charges.hpp"

#include "game/effects/flames.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/player/training.hpp"
#include "game/props/pickups.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/sound/requests.hpp"
#include "game/stage/progress.hpp"
#include "game/system/pad_input.hpp"
#include "game/upward_calls.hpp"
#include "game/versus/match_settings.hpp"
#include "game/weapons/blasts.hpp"
#include "game/world/areas.hpp"
#include "game/world/character_states.hpp"
#include "game/world/noises.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"

#include <algorithm>
#include <cmath>

namespace game {
namespace {

constexpr u32 has_charge_out = 0x80; // among a character's intents
constexpr u16 detonation_button = 0x0400;
constexpr s16 fuse = 300; // of an enemy's, in frames

Character& thrower_of(Ptr<ObjectSlot> charge) { return *charge->owner->record.as<Character>(); }

// An enemy's charge goes off by damage or by its fuse, a player's by damage or by the button.
// While a player's charge is being taken, neither counts.
bool is_set_off(Ptr<ObjectSlot> slot, const Charge& charge) {
    const Missile& missile = *charge.missile;
    if (charge.thrower_role == enemy_role) return missile.hit_points <= 0 || missile.frames++ > fuse;
    if (!slot->drawable || missile.state != Charge::nobody_there) return false;
    // As an unsigned number, -1 becomes 65535 and fails the range test, which must come before the
    // indexing.
    const u32 player = u16(missile.number);
    const bool pressed =
        player < input_pressed.count && input_pressed[player].has(detonation_button) && !event_camera_on;
    return missile.hit_points <= 0 || pressed;
}

/// False when a player has taken it.
bool offer_to(u32 player, Ptr<ObjectSlot> slot, const Charge& charge) {
    const Ptr<Character> character = player_records[player];
    // A player who is missing or in another area can't take it, which counts as still lying there.
    if (!character || character->area != charge.missile->area) return true;
    return pickup_interaction_step(slot, character, charge.item + 1, charge.item);
}

} // namespace

bool spawn_charge(Ptr<ObjectSlot> thrower) {
    const Ptr<ObjectSlot> slot = missile_alloc(thrower, Missile::charge, target_role, 2, Tracked::yes);
    if (!slot) return false;
    const Ptr<Charge> charge = slot->record.as<Charge>();
    const Ptr<Missile> missile = charge.as<Missile>();
    const Character& character = *thrower->record.as<Character>();
    slot->update = callback<charge_update>;
    slot->draw = callback<charge_draw>;

    missile->model = charge_model;
    missile->zone = character.zone;
    missile->area = character.area;
    missile->number = character.number;
    missile->presence = Body::untouchable;
    missile->hit_points = 1;
    // The same record is also seen as a Prop. The views share their bytes, so check the layouts
    // before adding or reordering writes here.
    const Prop& thing = *slot->record.as<Prop>();
    thing.kind = PropKind::charges;
    thing.flags = PropPlacement::breaks;
    thing.behaviour = PropPlacement::is_trigger;
    thing.memory = 0xFFFF; // the stage doesn't remember it
    missile->shooter_number = character.number;
    // Kept in the charge, so the choice between fuse and button doesn't depend on the thrower
    // later on.
    charge->thrower_role = thrower->role;
    constexpr s32 item = 3;
    charge->item = item;

    // Only x and z come from the hand; the height is measured from the thrower's own position,
    // however high the hand is.
    const Point hand = character.joints[Bone::right_hand];
    *missile->position = {hand.x, float(character.position->y + charge_constants->height), hand.z};
    missile->heading = float(character.heading + charge_constants->turn);
    missile_shape(missile, {10, 10, 20});
    return true;
}

void charge_update(Ptr<ObjectSlot> slot) {
    const Ptr<Charge> charge = slot->record.as<Charge>();
    if (charge->end_state == Charge::is_over) {
        object_free(slot);
        return;
    }
    if (charge->end_state == Charge::lies) {
        // Runs before is_set_off, so a blast sets this charge off in the same frame. It also
        // overwrites the shooter's number with the blast's owner, who then owns the follow-up
        // blast when there are more players. The number that picks the pad stays as it was.
        damage_zone_thing_test(charge.as<Missile>());
        const bool by_player = charge->thrower_role != enemy_role;
        if (is_set_off(slot, *charge)) {
            if (by_player) event_trigger_in_training(set_off_charge);
            charge_detonate(slot);
        } else if (by_player) {
            // The second player is asked only in a two-player game, and only if the first hasn't
            // taken it.
            const bool left =
                offer_to(0, slot, *charge) && (!player_mode_bits.has(two_players) || offer_to(1, slot, *charge));
            if (!left) {
                // It is the thrower's bit that is cleared, even if the other player took the
                // charge.
                thrower_of(slot).intents.clear(has_charge_out);
                return;
            }
        }
    }
    slot->drawable = 1;
}

void charge_detonate(Ptr<ObjectSlot> slot) {
    const Charge& charge = *slot->record.as<Charge>();
    const Missile& missile = *charge.missile;
    const Vector& place = *missile.position;
    constexpr u8 charges_alone = 4;
    spawn_fire_burst(missile.position, null);
    play_explosion(place);
    const u8 owner = player_mode_bits.has(one_player) ? charges_alone : u8(missile.shooter_number);
    // The spared role is 0, so the thrower is hurt like anyone else in reach.
    spawn_large_blast(place.x, place.y, place.z, missile.area, 0, owner);
    // This noise is made at once, even if no blast could be spawned; the blast adds its own in its
    // sixth frame.
    noise_event_add(place.x, place.y, place.z, blast_noise, missile.area);

    missile.hit_points = 0;
    const Character& thrower = thrower_of(slot);
    // The bit is tested before it is cleared, so the use is recorded only for a player whose
    // charge still counted as out.
    if (charge.thrower_role == player_role && thrower.intents.has(has_charge_out)) {
        stage_progress->weapons_used = 1;
        thrower.intents.clear(has_charge_out);
    }
    charge.end_state = Charge::is_over;
}

void charge_draw(Ptr<ObjectSlot> slot) {
    // A charge outside the viewed areas isn't drawn, but its update goes on and it can still
    // explode.
    if (viewed_areas().has(slot->record.as<Missile>()->area)) missile_draw(slot);
}

void point_stun_character(Ptr<Vector> place, Ptr<Character> character, float radius, s32 damage) {
    // Written as negated comparisons so that a distance that is not a number also leaves the
    // character alone.
    if (!(radius > plan_distance(*place, *character->hip)) ||
        !(charge_constants->stun_height > std::abs(place->y - character->position->y)))
        return;
    const u8 match = match_settings->type;
    // In match types 2 to 4 the character loses no health but still staggers and cries out.
    // Elsewhere health stops at 0: 30 less 40 leaves 0.
    if (match < 2 || match > 4) character->health = s8(std::max(character->health - damage, 0));
    character->state = PlayerState::is_shot;
    constexpr s32 first_cry = 125, cries = 6;
    // The place picks one of six cries: x = 2.5 gives 250, remainder 4, so sound 129.
    sound_play(2, u16(first_cry + to_s32(place->x * 100) % cries), 127, 64, sound_get_acoustics_reverb());
}

extern const std::span<const RoutineEntry> charge_routines{
    routines<spawn_charge, charge_update, charge_detonate, charge_draw, point_stun_character>};

} // namespace game
