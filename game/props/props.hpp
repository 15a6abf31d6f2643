/// Props: whatever a map puts up besides its doors. Things that break, sheets, guns, beams and machines have modules of
/// their own; all others are plain props, which stand there, hear messages, can be shot to pieces and tell their zones
/// what one can do with them.
#pragma once

#include "game/math/angles.hpp"
#include "game/props/prop_kinds.hpp"
#include "game/world/placements.hpp"
#include "game/world/things.hpp"

namespace game {

/// Puts up all props that the map still has. False when there was no room for one; the rest stays away then.
bool stage_props_spawn();
GUEST_ROUTINE(0x800860F0, stage_props_spawn);

/// By kind of stage data, the lists of all models.
inline constexpr GlobalArray<0x8010D2F4, Ptr<Ptr<DisplayCommand>>, 13> prop_models;
Ptr<DisplayCommand> prop_model(u32 number);

// --- what all of them share ------------------------------------------------------------------------------------------

/// Takes over what the map says. Things that break begin like other props, up to the state. `memory` is the prop's
/// index in `stage_progress->props`.
void prop_take_placement(const Prop& prop, const PropPlacement& placement, s32 memory, s32 number);
/// Puts the footprint where the prop stands.
void prop_place_footprint(const Body& prop);
// What the stage remembers of it, as bits of PropMemory.
u8 prop_memory(s32 memory);
void prop_remember(s32 memory, u32 bits);
void prop_forget(s32 memory, u32 bits);

/// Has the zones that it drives know it.
void group_records_link_object(Ptr<ObjectSlot> prop, s16 number);
GUEST_ROUTINE(0x80086C70, group_records_link_object);
/// The prop that drives a zone, and what it lets one do there; -1 is nothing. Null: there is none.
Ptr<Prop> group_record_prop_state_get(s16 zone, Ptr<s32> state);
GUEST_ROUTINE(0x80086CD8, group_record_prop_state_get);
/// Gives a prop another model.
Ptr<DisplayCommand> prop_model_set(Ptr<Prop> prop, s32 model);
GUEST_ROUTINE(0x80087CD0, prop_model_set, stage_table_word_get);
/// By its number in the map.
Ptr<ObjectSlot> prop_find_by_number(s16 number);
GUEST_ROUTINE(0x80088EE0, prop_find_by_number);

// --- plain props -----------------------------------------------------------------------------------------------------

void prop_update(Ptr<ObjectSlot> prop);
GUEST_ROUTINE(0x800868B4, prop_update);
void prop_draw(Ptr<ObjectSlot> prop);
GUEST_ROUTINE(0x80086924, prop_draw);
inline constexpr GlobalArray<0x8010F82C, u8, 21> token_colours; // red, green and blue of each

/// Obeys one message. False: it is gone, and nothing else happens in this frame.
bool prop_messages_take(Ptr<ObjectSlot> prop);
GUEST_ROUTINE(0x80087A80, prop_messages_take);
void prop_damage_update(Ptr<ObjectSlot> prop); // of those that can be damaged
GUEST_ROUTINE(0x80086D40, prop_damage_update);
void prop_trigger_update(Ptr<ObjectSlot> prop); // of those that one takes or sets off
GUEST_ROUTINE(0x800871A0, prop_trigger_update);

/// Of those that circle round their owner.
void prop_orbit_update(Ptr<ObjectSlot> prop);
GUEST_ROUTINE(0x80087CFC, prop_orbit_update);
/// A box that sparks now and then.
void prop_spark_update(Ptr<ObjectSlot> prop);
GUEST_ROUTINE(0x80087EAC, prop_spark_update);
void prop_sound_play(u8 variant, Ptr<Vector> place);
GUEST_ROUTINE(0x80087A00, prop_sound_play);

// --- steps -----------------------------------------------------------------------------------------------------------

/// Puts up a prop of a kind with a module of its own. False when it is a plain one.
bool prop_spawn_special(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x80087D6C, prop_spawn_special);
void prop_record_init(Ptr<ObjectSlot> prop, Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x80088D0C, prop_record_init);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Global<0x80118950, HalfTurn> prop_turn;  // of their placements' headings
inline constexpr Global<0x801186A0, double> wreck_height; // of those that were broken when one comes back
inline constexpr Global<0x80118754, Vector> splinter_size;
inline constexpr Global<0x80118760, double> splinter_turn;
inline constexpr Global<0x80118768, double> explosion_height;
inline constexpr Global<0x80118828, double> lying_weapon_turn; // in a frame
union SparkBoxConstants {
    u8 bytes[24];
    Field<0x00, double> spread; // along the box
    Field<0x08, double> height_step;
    Field<0x10, double> heard_within;
};
static_assert(fits(&SparkBoxConstants::spread, &SparkBoxConstants::height_step, &SparkBoxConstants::heard_within));
inline constexpr Global<0x80118930, SparkBoxConstants> spark_box_constants;

} // namespace game
