/// The figures whose models and textures are in memory, and which of them a character wears. Each kind has a plain
/// block and two packed ones; the packed ones are shared within a family of kinds.
#pragma once

#include "game/characters/model_data.hpp"
#include "game/world/character.hpp"

namespace game {

inline constexpr GlobalArray<0x8010D59C, u8, 4> player_figures; // the kind of each player

/// Loads the figures of a list of kinds that ends with 255, in place of those that are there. What there is no room for
/// is left out, and told on standard error.
void resident_load(Ptr<u8> kinds);
GUEST_ROUTINE(0x8004D144, resident_load);
inline constexpr Global<0x8013A118, u8> stage_is_loading; // so no character wears one yet
inline constexpr s32 most_figures = 15;
inline constexpr GlobalArray<0x8011D4E0, u8, most_figures + 1> resident_list; // up to a 255

/// Gives a character the models of its kind, and the blocks that they lie in.
void character_setup_model_set(Ptr<Character> character);
GUEST_ROUTINE(0x800A8B10, character_setup_model_set);
/// Has him wear his models for a distance: 1 near, 2, 3 far. Damaged ones are left out, and who has none gets none.
void character_show_detail(const Character& character, u8 detail);

/// Loads figures for the stage, and dresses the player anew.
void reload_player_assets(Ptr<u8> kinds);
GUEST_ROUTINE(0x8004D66C, reload_player_assets);

// Screens that show the player make room for themselves, and bring the others back in the end.
void resident_load_player_only();
GUEST_ROUTINE(0x8004D2F4, resident_load_player_only, load_resident_set_a);
void resident_load_saved();
GUEST_ROUTINE(0x8004D350, resident_load_saved, load_resident_set_b);
inline constexpr GlobalArray<0x8011D4F0, u8, most_figures + 1> resident_list_saved;

/// Loads a character's figure into a place of its own, for screens.
void load_screen_data(Ptr<Character> character, s32 place);
GUEST_ROUTINE(0x8004D6E8, load_screen_data);

// --- where they are --------------------------------------------------------------------------------------------------

/// A kind's place in the list. Without one it is -1, or 0 when the player is the usual one: then his figure does.
s32 find_resident_asset(u8 kind);
GUEST_ROUTINE(0x8004D570, find_resident_asset);
/// The place of the first of its family, whose packed blocks it shares.
s32 find_resident_group(u8 kind);
GUEST_ROUTINE(0x8004D5D0, find_resident_group);
struct ResidentPlace {
    s32 place; // 0 when it isn't there
    s32 found; // -1 or 0
};
ResidentPlace resident_asset_lookup(u8 kind);
GUEST_ROUTINE(0x8004D6BC, resident_asset_lookup);

// By place in the list; the entry behind the last one is where its block ends. In segments 7, 9 and 8.
inline constexpr GlobalArray<0x801CC6B8, u32, most_figures + 1> resident_plain_ptr;
inline constexpr Ptr<u32> resident_a_ptr(segment_10.address); // so the first one is segment 10 as well
inline constexpr GlobalArray<0x80144E18, u32, most_figures + 1> resident_b_ptr;

// --- steps of the loader ---------------------------------------------------------------------------------------------

/// Reads the blocks, once their places are known.
void resident_load_data();
GUEST_ROUTINE(0x8004D39C, resident_load_data);
union ResidentBases {
    u8 bytes[12];
    Field<0, u32> plain;
    Field<4, u32> a;
    Field<8, u32> b;
};
inline constexpr Global<0x8011D500, ResidentBases> resident_bases;

/// Whether a kind brings packed blocks: the first of a family does.
bool resident_group_claim(u8 kind);
GUEST_ROUTINE(0x8004D8B0, resident_group_claim);
inline constexpr Global<0x8011D50C, u8> resident_groups; // a bit for each family that has them
/// The family, named by its first kind; kinds from 18 on are on their own.
u8 resident_group_of(u8 kind);
GUEST_ROUTINE(0x8004D864, resident_group_of);

inline constexpr Global<0x801AADD4, u32> resident_first_not_34; // the player has another figure than usual

void resident_debug_stub(); // nobody calls it
GUEST_ROUTINE(0x8004D130, resident_debug_stub);

} // namespace game
