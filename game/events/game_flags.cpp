/*
 * Keeps the game's one-bit flags and two-bit fields. A flag's number alone decides whether it lies
 * in the event progress, the options or the stage progress; testing and setting both go through
 * with_place_of and so agree on the place.
 */
#include "game/events/game_flags.hpp"

#include "game/stage/options.hpp"
#include "game/stage/progress.hpp"

namespace game {

/// Calls with the word or byte that holds the flag, and with the flag's bit.
template <class Use> static auto with_place_of(u8 flag, Use use) {
    const u32 bit = 1u << (flag & 31);
    // This is a single byte, so only numbers such as 128 to 135, whose lower five bits are below
    // 8, have a bit in it: 130 gives bit value 4.
    if (flag >= 128) return use(stage_progress->flags, u8(bit));
    // 64 is a multiple of 32, so the bit from above still fits: 97 is bit 1 of word 1. From 98 on,
    // numbers belong to the event progress again.
    if (flag >= 64 && flag < 98) return use(options->flags[(flag - 64) / 32], bit);
    return use(event_progress->flags[flag / 32], bit);
}

bool game_flag_test(u8 flag) {
    return with_place_of(flag, [](const auto& flags, auto bit) { return flags.has(bit); });
}
void game_flag_set(u8 flag, u8 on) {
    with_place_of(flag, [on](const auto& flags, auto bit) { on ? flags |= bit : flags.clear(bit); });
}
u8 game_flag_test_byte(u8 flag) { return game_flag_test(flag); }

s32 game_flags_count_44_45(s32 base) { return base + game_flag_test(44) + game_flag_test(45); }
void game_flags_debug_dump() {}

u8 one_hit_is_unlocked() { return game_flag_test(one_hit_unlocked); }
u8 gauntlet_is_unlocked() { return game_flag_test(gauntlet_unlocked); }
u8 arsenal_is_unlocked() { return game_flag_test(arsenal_unlocked); }

void game_field_set(u32 field, u32 value) {
    // Sixteen fields share the word, and field numbers wrap: 17 means 1. Field 5 with value 2
    // clears 0xC00 and puts in 0x800. The value has to be 0 to 3, as it is shifted in unmasked.
    const u32 shift = field % 16 * 2;
    stage_progress->fields = (stage_progress->fields & ~(3u << shift)) | value << shift;
}
u32 game_field_get(u32 field) { return stage_progress->fields >> (field % 16 * 2) & 3; }

extern const std::span<const RoutineEntry> game_flag_routines{
    routines<game_flag_test, game_flag_set, game_flag_test_byte, game_flags_count_44_45, game_flags_debug_dump,
             one_hit_is_unlocked, gauntlet_is_unlocked, arsenal_is_unlocked, game_field_set, game_field_get>};

} // namespace game
