/*
 * Carries a breaking thing from its empty record to its flying pieces and the display commands
 * that draw them. The piece count and the bit mask `shown` tie the steps together: `pieces_begin`
 * sets both, `pieces_burst` shows all counted pieces, `pieces_fly_on` blinks them out and
 * `pieces_draw` obeys. Drawing reads the matrices, not the places, so these must be rebuilt after
 * each step of flight.
 */
#include "game/props/pieces.hpp"

#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/world/areas.hpp"

namespace game {

Ptr<PieceNumbers> piece_numbers() { return Ptr<PieceNumbers>(segment_1 + (piece_numbers_place & 0xFFFFFF)); }

Ptr<ObjectSlot> broken_thing_alloc(s16 draw_key) {
    constexpr s16 breaking_role = 4;
    const Ptr<ObjectSlot> slot = object_alloc(7, 4, draw_key);
    if (!slot) return null;
    slot->role = target_role;
    slot->owner = null;
    slot->enable_bits |= event_is_updated;
    // Clears the whole record, so the role has to be written after it.
    fill_memory(slot->record.value().address, 0, sizeof(BrokenThing));
    slot->record.as<BrokenThing>()->role = breaking_role;
    return slot;
}

// A list of 22 models needs no end mark, since counting stops at the size of the record's arrays.
void pieces_begin(const BrokenThing& thing, Ptr<Ptr<DisplayCommand>> models) {
    s32 count = 0;
    while (count < s32(thing.bounces.count) && models[count] != no_more_pieces) ++count;
    thing.count = u8(count);
    thing.piece_models = models;
    thing.shown = 1;
}

void pieces_burst(Ptr<ObjectSlot> slot) {
    const BrokenThing& thing = *slot->record.as<BrokenThing>();
    const Prop& prop = *thing.prop;
    prop_remember(prop.memory, PropMemory::broken);
    object_tracked_list_remove(slot);
    prop.state = pieces_fly;
    prop.presence = Body::gone;
    thing.model = prop_model(prop.wreck);
    // One bit for each piece: a count of 5 gives 0x1F.
    thing.shown = (1u << thing.count) - 1;
}

// --- flying ----------------------------------------------------------------------------------------------------------

void piece_fly(const Vector& place, const Vector& angles, const Vector& speed, const Vector& spin, double gravity) {
    speed.y -= gravity;
    place = {place.x + speed.x, place.y + speed.y, place.z + speed.z};
    angles = {angles.x + spin.x, angles.y + spin.y, angles.z + spin.z};
}

void piece_bounce(const Vector& speed, const Vector& spin, const Bounce& bounce) {
    speed.x *= bounce.flat, speed.y *= bounce.upward, speed.z *= bounce.flat;
    spin.x *= bounce.spin_x, spin.y *= bounce.spin_y, spin.z *= bounce.spin_z;
}

// With a last bounce of 4, pieces are steady at 0 and 1 bounces, shown two frames in four at 2 and
// 3, and gone at 4.
bool piece_is_shown(u32 bounces, u32 last_bounce, s32 frame) {
    constexpr u32 blinks_from = 2;
    return bounces < last_bounce && (bounces < blinks_from || frame % 4 < 2);
}

void pieces_fly_on(const BrokenThing& thing, double gravity, const Bounce& bounce, double floor, float lift) {
    constexpr u32 last_bounce = 4;
    for (s32 i = 0; i < thing.count; ++i) {
        const Vector& place = thing.places[i];
        piece_fly(place, thing.piece_angles[i], thing.speeds[i], thing.spins[i], gravity);
        // The first piece keeps its bit, as it stays behind as the wreck.
        if (i > 0) {
            if (piece_is_shown(thing.bounces[i], last_bounce, thing.frames)) thing.shown |= 1u << i;
            else thing.shown &= ~(1u << i);
        }
        if (place.y >= floor) continue;
        if (thing.bounces[i] < last_bounce) ++thing.bounces[i];
        piece_bounce(thing.speeds[i], thing.spins[i], bounce);
        place.y = lift;
    }
}

// --- drawing ---------------------------------------------------------------------------------------------------------

bool broken_thing_is_seen(const ObjectSlot& slot) {
    const Body& body = *slot.record.as<Body>();
    return slot.drawable && viewed_areas().has(body.area) && object_in_view_test(body.position, body_reach(body));
}

// Piece 0 takes `thing.model`, which `pieces_burst` has changed to the wreck, and not the first
// entry of the list.
void pieces_draw(const BrokenThing& thing, s32 first) {
    for (s32 i = first; i < thing.count; ++i) {
        if (!(thing.shown >> i & 1)) continue;
        const Ptr<FixedMatrix> matrix = pointer_to(thing.fixed_matrices[i]);
        matrix_to_fixed(pointer_to(thing.matrices[i]), matrix);
        append(main_gfx_pointer,
               {gfx::load_matrix(matrix), gfx::call(i == 0 ? thing.model.value() : thing.piece_models[i].value())});
    }
}

} // namespace game
