/// Blasts: a disc that grows for some frames and hurts whatever it reaches in its area. Where blasts are at the moment
/// stands in a table, and everybody who can be hurt looks there once a frame:
///
///     area_damage_apply(character);
///
/// The light that a blast throws on its area is game/world/lights.hpp's.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/matrix.hpp"
#include "game/objects/object_pool.hpp"

namespace game {

union Breakable;
union Character;
union Missile;

union BlastZone {
    enum HitBit : u8 { first_player = 0x01, opponent = 0x02 }; // and so on: << player
    u8 bytes[24];
    Field<0x00, s16> in_use;
    Field<0x02, s16> spared_role; // of characters; 0 is nobody's
    Inner<0x04, Vector> centre;
    Field<0x10, float> scale; // of the disc
    Field<0x14, u8> area;
    Field<0x15, u8> hurt; // whom it doesn't hurt again
    Field<0x17, u8> owner;
};
static_assert(fits(&BlastZone::in_use, &BlastZone::spared_role, &BlastZone::centre, &BlastZone::scale, &BlastZone::area,
                   &BlastZone::hurt, &BlastZone::owner));
inline constexpr GlobalArray<0x801653D8, BlastZone, 15> blast_zones;
void damage_zone_table_clear();
GUEST_ROUTINE(0x800A7520, damage_zone_table_clear);

// --- blasts ----------------------------------------------------------------------------------------------------------

enum class BlastSize : s16 { large = 0, small = 1 };

/// Nothing goes off in scenes. While there are too many blasts a new one hurts nobody.
bool blast_zone_spawn(float x, float y, float z, s16 area, s16 spared_role, BlastSize size, u8 owner);
GUEST_ROUTINE(0x800A7918, blast_zone_spawn);
bool spawn_large_blast(float x, float y, float z, s16 area, s16 spared_role, u8 owner);
GUEST_ROUTINE(0x800A7B14, spawn_large_blast);
bool spawn_small_blast(float x, float y, float z, s16 area, s16 spared_role, u8 owner);
GUEST_ROUTINE(0x800A7B4C, spawn_small_blast);

void blast_zone_update(Ptr<ObjectSlot> blast);
GUEST_ROUTINE(0x800A7544, blast_zone_update);
void blast_zone_draw(Ptr<ObjectSlot> blast);
GUEST_ROUTINE(0x800A7790, blast_zone_draw);

// --- whom they hurt --------------------------------------------------------------------------------------------------

void area_damage_apply(Ptr<Character> character);
GUEST_ROUTINE(0x800A7B88, area_damage_apply);
void damage_zone_prop_test(Ptr<Breakable> prop);
GUEST_ROUTINE(0x800A7DF0, damage_zone_prop_test);
/// For anything else that has hit points.
void damage_zone_thing_test(Ptr<Missile> thing);
GUEST_ROUTINE(0x800A7FB0, damage_zone_thing_test);

// --- data ------------------------------------------------------------------------------------------------------------

union Blast {
    u8 bytes[144];
    Field<0x00, s16> in_use;
    Field<0x02, BlastSize> size;
    Inner<0x04, Vector> centre;
    Inner<0x10, Matrix> matrix;
    Inner<0x40, FixedMatrix> fixed_matrix;
    Field<0x80, float> scale;
    Field<0x84, u8> frame;
    Field<0x85, u8> owner;
    Field<0x86, s16> zone; // -1: there was none left
    Field<0x88, s16> spared_role;
    Field<0x8A, s16> area;
};
static_assert(fits(&Blast::in_use, &Blast::size, &Blast::centre, &Blast::matrix, &Blast::fixed_matrix, &Blast::scale,
                   &Blast::frame, &Blast::owner, &Blast::zone, &Blast::spared_role, &Blast::area));

inline constexpr Ptr<DisplayCommand> disc_model(0x01006D78); // white, of radius 50

union BlastConstants {
    u8 bytes[72];
    Field<0x00, double> large_growth; // in a frame
    Field<0x08, double> small_growth;
    // A disc of scale 1 reaches so far, and hurts within a height: of characters around a share of theirs, of others
    // around their foot.
    Field<0x10, double> height_on_characters;
    Field<0x18, double> reach_on_characters;
    Field<0x20, double> middle_of_characters;
    Field<0x28, double> reach_on_props;
    Field<0x30, double> height_on_props; // in heights of theirs, as the last one
    Field<0x38, double> reach_on_things;
    Field<0x40, double> height_on_things;
};
static_assert(fits(&BlastConstants::large_growth, &BlastConstants::small_growth, &BlastConstants::height_on_characters,
                   &BlastConstants::reach_on_characters, &BlastConstants::middle_of_characters,
                   &BlastConstants::reach_on_props, &BlastConstants::height_on_props, &BlastConstants::reach_on_things,
                   &BlastConstants::height_on_things));
inline constexpr Global<0x80119BF0, BlastConstants> blast_constants;

} // namespace game
