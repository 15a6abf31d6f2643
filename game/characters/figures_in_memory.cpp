/*
 * Loads figures from the cartridge and gives characters the models in them. A figure has a plain
 * block and two packed ones, a and b; figures of one family share the packed pair of the first
 * that is listed. resident_load measures the wanted kinds, keeps those that fit and sets the
 * bases, then resident_load_data fills the areas and notes where each figure starts.
 * character_setup_model_set turns these starts into a character's segments, while load_screen_data
 * gives one character a room of his own. Both finish in wear_models, which checks the lists of
 * models before they are worn.
 */
#include "game/characters/figures_in_memory.hpp"

#include "game/characters/animations.hpp"
#include "game/characters/strips.hpp"
#include "game/game_state.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/two_d/message_window.hpp"
#include "game/world/character_kinds.hpp"

#include <array>
#include <optional>

namespace game {
namespace {

constexpr u32 figures_start = 0x8025CA00, figures_end = 0x8029C600; // then come pictures of texts

/// Where the next area may begin: there is always a gap.
u32 pad8(u32 end) { return (end & ~7u) + 8; }

bool is_sound(const CartridgeRange& block, u32 room) {
    return block.start.value() <= block.end.value() && block.size() <= room;
}

// Sizes of the three areas, which lie in the order plain, a, b. A plain area of 0x100 bytes at
// 0x8025CA00 ends at 0x8025CB00, so a starts at 0x8025CB08: even an aligned end moves on by 8.
struct Sizes {
    u32 plain = 0, a = 0, b = 0;

    Sizes operator+(Sizes more) const { return {plain + more.plain, a + more.a, b + more.b}; }
    u32 a_start(u32 start) const { return pad8(start + plain); }
    u32 b_start(u32 start) const { return pad8(a_start(start) + a); }
    bool fit(u32 start, u32 end) const { return b_start(start) + b <= end; }
};

/// Finds out how large a figure is; packed blocks have to be unpacked for that.
std::optional<Sizes> measure(u8 kind, bool with_packed, u32 room, u32 end) {
    // Here room is the address where the free space starts, so end - room is its length.
    if (kind >= character_kind_count || !is_sound(figure_blocks_7[kind], end - room)) return {};
    Sizes sizes{figure_blocks_7[kind].size()};
    if (!with_packed) return sizes;
    // Both blocks are unpacked to the same place, one over the other, because only their sizes
    // matter. This overwrites the start of the room, so measuring has to be finished before
    // anything is loaded there.
    const std::optional<u32> a = rom_unpack(figure_blocks_9[kind], room, end),
                             b = rom_unpack(figure_blocks_8[kind], room, end);
    if (!a || !b) return {};
    sizes.a = *a;
    sizes.b = *b;
    return sizes;
}

void complain(u8 kind) { report_cartridge_fault("the figure of kind %u is damaged, or there is no room for it", kind); }

/// Nothing must still be shown of what was there: pictures, or the lines of a roll of names.
void make_room(u32 start, u32 end) {
    wait_for_graphics_tasks();
    message_window_free_within(start, end);
}

s32 place_in_list(auto matches) {
    for (s32 place = 0; place < most_figures && resident_list[u32(place)] != CharacterKind::none; ++place)
        if (matches(resident_list[u32(place)])) return place;
    return -1;
}

} // namespace

/// Gives a character his kind's models, once their block is in memory.
static void wear_models(const Character& character);

// --- loading ---------------------------------------------------------------------------------------------------------

void resident_load(Ptr<u8> kinds) {
    // Works on a copy, since the caller may pass resident_list itself, which the loop below
    // rewrites. The last entry is forced to none so that the list always ends.
    std::array<u8, most_figures + 1> wanted{};
    read_bytes(wanted, kinds.address);
    wanted.back() = CharacterKind::none;

    make_room(figures_start, figures_end);
    resident_first_not_34 = player_figures[0] != CharacterKind::player;
    resident_groups = 0;
    Sizes all;
    u32 count = 0;
    for (const u8 kind : wanted) {
        if (kind == CharacterKind::none) break;
        // Measuring claims the family for this kind. If the figure is then refused, the old claims
        // come back, so that a later figure of the family brings the packed blocks instead.
        const u8 groups = resident_groups;
        const auto sizes = measure(kind, resident_group_claim(kind), figures_start, figures_end);
        // The total so far is tested together with the new figure, because every plain block comes
        // before the a area and every a block before the b area. A refused figure adds nothing, so
        // a smaller one after it can still fit.
        if (sizes && (all + *sizes).fit(figures_start, figures_end)) {
            all = all + *sizes;
            resident_list[count++] = kind;
        } else {
            resident_groups = groups;
            complain(kind);
        }
    }
    resident_list[count] = CharacterKind::none;
    resident_bases->plain = figures_start;
    resident_bases->a = all.a_start(figures_start);
    resident_bases->b = all.b_start(figures_start);
    // resident_load_data claims the families again in the same order. Without this reset it would
    // find them taken and skip their packed blocks.
    resident_groups = 0;
    resident_load_data();
    if (!stage_is_loading) character_records_refresh();
}

void resident_load_data() {
    u32 plain = resident_plain_ptr[0] = resident_bases->plain.value();
    u32 a = resident_a_ptr[0] = resident_bases->a.value();
    u32 b = resident_b_ptr[0] = resident_bases->b.value();
    for (u32 i = 0; i < u32(most_figures) && resident_list[i] != CharacterKind::none; ++i) {
        const u8 kind = resident_list[i];
        const CartridgeRange& block = figure_blocks_7[kind];
        rom_read_chunked(block.start, Ptr<u8>(plain), block.size());
        plain += block.size();
        // Only the first figure of a family unpacks a and b. For the others both addresses stay
        // where they are, and find_resident_group leads to the first one's place.
        if (resident_group_claim(kind)) {
            a += rom_unpack(figure_blocks_9[kind], a, figures_end).value_or(0);
            b += rom_unpack(figure_blocks_8[kind], b, figures_end).value_or(0);
        }
        // Entry i + 1 is both the end of figure i and the start of the next, so a place in
        // resident_list also indexes these three arrays.
        resident_plain_ptr[i + 1] = plain;
        resident_a_ptr[s32(i) + 1] = a;
        resident_b_ptr[i + 1] = b;
    }
}

// Keeps the present list so that resident_load_saved can bring the same figures back.
void resident_load_player_only() {
    for (u32 i = 0; i < resident_list.count; ++i) resident_list_saved[i] = resident_list[i].value();
    resident_list[0] = CharacterKind::player;
    resident_list[1] = CharacterKind::none;
    resident_load(resident_list);
}
void resident_load_saved() { resident_load(resident_list_saved); }

void load_screen_data(Ptr<Character> character, s32 place) {
    // Place 0 lies inside the area of the resident figures, so loading there overwrites whatever
    // they had in that part. Places 1 and up follow each other from other_start: place 2 begins at
    // 0x80334400.
    constexpr u32 first_start = 0x8027CA00, other_start = 0x80322400, room = 0x12000;
    const u32 start = place == 0 ? first_start : other_start + u32(place - 1) * room, end = start + room;
    const u8 kind = character->kind;
    make_room(start, end);
    // Always measures the packed blocks as well, since this room shares nothing with the resident
    // figures.
    const auto sizes = measure(kind, true, start, end);
    if (!sizes || !sizes->fit(start, end)) {
        character->models = null;
        return complain(kind);
    }
    character->segment_7 = start;
    character->segment_9 = sizes->a_start(start);
    character->segment_8 = sizes->b_start(start);
    // The blocks are read only now, over what measuring left at the start of the room.
    rom_read_chunked(figure_blocks_7[kind].start, Ptr<u8>(start), sizes->plain);
    rom_unpack(figure_blocks_9[kind], character->segment_9, end);
    rom_unpack(figure_blocks_8[kind], character->segment_8, end);
    wear_models(*character);
    character_records_refresh();
}

void reload_player_assets(Ptr<u8> kinds) {
    resident_load(kinds);
    const Ptr<Character> player = player_records[0];
    // Loading may have moved the figure, so the player's segments have to be set again from the
    // new starts.
    character_setup_model_set(player);
    if (player->strip_slot == -1) tex3d_slot_load(player);
}

// --- where they are --------------------------------------------------------------------------------------------------

u8 resident_group_of(u8 kind) { return kind >= 3 && kind <= 17 ? kind % 3 : kind; }

// True when this figure has to bring its own packed blocks. Kinds up to 17 fall into three
// families by their remainder: 4 and 7 both give 1, so whichever asks first gets true and the
// other false. The grouping must match resident_group_of, or a figure would be sent to the wrong
// packed blocks.
bool resident_group_claim(u8 kind) {
    constexpr u8 last_shared = 17;
    if (kind > last_shared) return true;
    const u8 family = u8(1 << kind % 3);
    if (resident_groups.has(family)) return false;
    resident_groups |= family;
    return true;
}

// When the kind isn't loaded, the answer is place 0 if the first player's figure is the player
// kind, and -1 otherwise. A caller who needs this very kind must compare the entry at that place.
s32 find_resident_asset(u8 kind) {
    const s32 place = place_in_list([kind](u8 other) { return other == kind; });
    return place == -1 && player_figures[0] == CharacterKind::player ? 0 : place;
}
s32 find_resident_group(u8 kind) {
    const u8 group = resident_group_of(kind);
    return std::max(place_in_list([group](u8 other) { return resident_group_of(other) == group; }), 0);
}
ResidentPlace resident_asset_lookup(u8 kind) {
    const s32 place = find_resident_asset(kind);
    return place == -1 ? ResidentPlace{0, 0} : ResidentPlace{place, -1};
}

void resident_debug_stub() {}

// --- what a character wears ------------------------------------------------------------------------------------------

static bool is_in_memory(u32 address) {
    return address % 4 == 0 && address >= memory_start && address < memory_start + console_memory_size;
}

/// Whether each bone has a list that can be drawn: one in memory, or in the figure's plain block.
static bool lists_are_sound(Ptr<Ptr<DisplayCommand>> models, u32 plain_size) {
    if (!is_in_memory(models.address)) return false;
    for (s32 i = 0; i < s32(bone_model_count); ++i) {
        const u32 list = models[i].value().address;
        // The top byte of a list's address is its segment if it is below 16. 0x07000120 means
        // offset 0x120 in segment 7, the plain block, and has to lie within that block's size.
        const u32 segment = list >> 24, offset = list & 0xFFFFFF;
        if (list == no_bone_model.address) continue;
        if (list % 8 != 0 || (segment >= 16 && !is_in_memory(list)) || (segment == 7 && offset >= plain_size))
            return false;
    }
    return true;
}

/// False when the models for that distance are damaged; then he keeps those that he wears.
static bool wear_detail(const Character& character, u8 detail) {
    const u8 kind = character.kind;
    // Details count from 1, the sets of models from 0.
    const Ptr<Ptr<DisplayCommand>> models = model_sets[kind]->models[detail - 1];
    if (!lists_are_sound(models, figure_blocks_7[kind].size())) {
        report_cartridge_fault("the figure of kind %u has no sound models for distance %u", kind, detail);
        return false;
    }
    character.detail = detail;
    character.models = models;
    return true;
}

void character_show_detail(const Character& character, u8 detail) {
    // A character whose models were refused has null here and stays without any.
    if (character.models && character.kind < character_kind_count) wear_detail(character, detail);
}

static void wear_models(const Character& character) {
    const u8 kind = character.kind;
    // Cleared first, so that a failure doesn't leave him with the models of an earlier kind.
    character.models = null;
    const Ptr<ModelSet> set = kind < character_kind_count ? model_sets[kind].value() : null;
    if (!is_in_memory(set.address)) return complain(kind);

    character.limb_layout = u8(set->limb_layout);
    const bool is_near = !game_mode_bits.has(play_is_updated) &&
                         game_mode_bits.has(screen_is_updated | title_is_updated | event_is_updated);
    // Tries the preferred detail first, then all three in order, and stops at the first sound one.
    // If none is sound, the models stay null.
    for (const u8 detail : {is_near ? 1 : 2, 1, 2, 3})
        if (wear_detail(character, detail)) return;
}

void character_setup_model_set(Ptr<Character> character) {
    const u8 kind = character->kind;
    const s32 place = find_resident_asset(kind);
    // The place found may hold another kind, since find_resident_asset can fall back to 0.
    if (place == -1 || resident_list[u32(place)] != kind) {
        character->models = null;
        return complain(kind);
    }
    character->segment_7 = resident_plain_ptr[u32(place)].value();
    // The packed segments come from the first loaded figure of the family, which may be a
    // different kind: with 4 listed before 7, kind 7 uses the a and b blocks at the place of 4.
    const auto group = u32(find_resident_group(kind));
    character->segment_9 = resident_a_ptr[s32(group)].value();
    character->segment_8 = resident_b_ptr[group].value();
    wear_models(*character);
}

extern const std::span<const RoutineEntry> figure_routines{
    routines<resident_load, resident_load_data, resident_load_player_only, resident_load_saved, load_screen_data,
             reload_player_assets, resident_group_of, resident_group_claim, find_resident_asset, find_resident_group,
             resident_asset_lookup, resident_debug_stub, character_setup_model_set>};

} // namespace game
