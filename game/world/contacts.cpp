/*
 * Finds what a character runs into among doors and tracked objects, remembers the edges touched
 * and deals out harm from hot things. Each candidate goes through one lambda: a lift may answer
 * for itself, the others face a height test, then the footprint test, then the harm. The count of
 * edges is global while their ends are kept in the character, so one character's contacts have to
 * be finished before another's begin.
 */
#include "game/world/contacts.hpp"

#include "game/characters/damage.hpp"
#include "game/math/plan_geometry.hpp"
#include "game/props/lifts.hpp"
#include "game/sound/requests.hpp"
#include "game/world/areas.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"
#include "game/world/walls.hpp"
#include "game/world/zones.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr u8 character_roles = player_role | enemy_role;

// Compares the spans from position y to y plus size with strict signs: a body from 0 to 100 and
// one that begins at 100 don't meet, so standing exactly on top is no contact.
bool same_height(const Body& a, const Body& b) {
    return b.position->y < a.position->y + a.size->y && b.position->y + b.size->y > a.position->y;
}

/// Whether a character may bump into an object of the tracked list. Doors aren't meant: zones know theirs.
bool bumps_into(const ObjectSlot& slot, const Body& body, const ObjectSlot& other_slot, const Body& other) {
    const bool is_character = other_slot.role & character_roles;
    if (!is_character && !(other_slot.role & target_role && !other.role.has(door_thing))) return false;
    if (body.presence.has(Body::untouchable) || other.presence.has(Body::untouchable)) return false;
    // Passing through characters matters only between two characters, where it is enough that one
    // of them has it; against a thing it changes nothing.
    return !(is_character && slot.role & character_roles &&
             (body.presence.has(Body::passes_characters) || other.presence.has(Body::passes_characters)));
}

bool is_lift(Ptr<ObjectSlot> slot) {
    const Prop& thing = *slot->record.as<Prop>();
    return slot->role == target_role && thing.role == prop_thing && thing.kind == PropKind::lift;
}

void hurt_by_touch(Ptr<ObjectSlot> slot, Ptr<ObjectSlot> other) {
    enum HotFlag : u8 { hurts = 0x08, throws_back = 0x2E };
    constexpr s32 harm = 10;
    constexpr u16 burning = 174;

    const Ptr<Character> character = slot->record.as<Character>();
    const Prop& thing = *other->record.as<Prop>();
    if (other->role != target_role || thing.role != prop_thing || !thing.flags.has(hurts) || character->health <= 0)
        return;
    const float x = thing.position->x, z = thing.position->z;
    character_apply_damage(harm, character, nobody);
    // The flags have to equal 0x2E exactly: with one more bit set the harm stays but the throw
    // doesn't happen.
    if (thing.flags == throws_back && character->role == Character::player) character_hit_from_point(character, x, z);
    sound_play(slot->role & player_role ? 2 : 3, burning, 127, position_to_sound_pan(x, z),
               sound_get_acoustics_reverb());
}

} // namespace

u32 character_object_contact_damage(Ptr<ObjectSlot> slot) {
    const Character& character = *slot->record.as<Character>();
    const Body& body = *character.body;
    touched_edge_count = 0;
    character.touched_objects[0] = null;

    u32 touched = 0;
    const auto meet = [&](Ptr<ObjectSlot> other) {
        if (other && is_lift(other)) {
            // An empty answer leaves the lift to the ordinary tests below. True or false settles
            // it, and the footprint and harm are then skipped.
            if (const std::optional<bool> stopped = lift_edge_stops(character, other)) {
                touched |= *stopped;
                return;
            }
        }
        // The footprint test stores edges as it goes, so heights are compared first; otherwise
        // edges of things above or below would be remembered too.
        if (!other || !same_height(body, *other->record.as<Body>()) || !object_contact_test(slot, other)) return;
        touched = 1;
        hurt_by_touch(slot, other);
    };

    // The loop below turns doors away, so the zone's door is met here. Its owner may be null,
    // which the lambda lets pass.
    if (character.zone != -1 && stage_zones[u32(character.zone)].flags.has(Zone::door)) {
        const Ptr<ObjectSlot> door = stage_zones[u32(character.zone)].object;
        meet(door);
        if (door && door->record.as<Door>()->kind.has(door_slides_apart | door_swings_apart)) meet(door->owner);
    }

    AreaPair areas = areas_in_play();
    areas.first = std::max<s16>(areas.first, 0);
    for (Ptr<ObjectSlot> other = tracked_head; other; other = other->tracked->next) {
        const Body& other_body = *other->record.as<Body>();
        if (other != slot && bumps_into(*slot, body, *other, other_body) && areas.has(other_body.area)) meet(other);
    }
    return touched;
}

u32 object_contact_test(Ptr<ObjectSlot> slot, Ptr<ObjectSlot> other) {
    constexpr float margin = 100;
    constexpr u32 most_remembered = 5;
    const Character& character = *slot->record.as<Character>();
    const Body& body = *other->record.as<Body>();

    // A cheap way out before any edge is tested: the box around the four corners, widened by 100.
    // With corners from x 1000 to 1400, positions from 900 to 1500 go on.
    const auto within = [&](float value, auto coordinate) {
        const auto [low, high] = std::minmax({coordinate(body.corners[0]), coordinate(body.corners[1]),
                                              coordinate(body.corners[2]), coordinate(body.corners[3])});
        return value >= low - margin && value <= high + margin;
    };
    if (!within(character.position->x, [](const Vector& corner) { return corner.x.value(); }) ||
        !within(character.position->z, [](const Vector& corner) { return corner.z.value(); }))
        return 0;

    u32 touched = 0;
    const Local<PlanLine> edge;
    for (s32 i = 0; i < 4; ++i) {
        const Point from = body.corners[i], to = body.corners[(i + 1) % 4];
        *edge->from = from;
        *edge->to = to;
        if (!node_segment_contact(slot, edge)) continue;
        touched = 1;
        const s32 place = s32(touched_edge_count.value());
        // After five edges a sixth still makes the result 1 but isn't stored. An object touched on
        // two edges is listed twice, and the closing null needs one entry more than the edges do.
        if (place == most_remembered) continue;
        character.touched_objects[place] = other;
        character.touched_objects[place + 1] = null;
        character.touched_edge_xs[2 * place] = from.x;
        character.touched_edge_xs[2 * place + 1] = to.x;
        character.touched_edge_zs[2 * place] = from.z;
        character.touched_edge_zs[2 * place + 1] = to.z;
        ++touched_edge_count;
    }
    return touched;
}

extern const std::span<const RoutineEntry> contact_routines{
    routines<character_object_contact_damage, object_contact_test>};

} // namespace game
