/*
 * Hands out a block by moving a pointer forward in steps of 16 bytes, which keeps each result
 * aligned to 16, and copies bytes one by one.
 */
#include "game/sound/synthesizer/heap.hpp"

namespace game {

static constexpr u32 round_up(u32 value) { return (value + 15) & ~15u; }

void audio_heap_init(Ptr<AudioHeap> heap, Ptr<u8> block, s32 length) {
    heap->base = Ptr<u8>(round_up(block.address));
    heap->current = heap->base;
    heap->length = length;
    heap->count = 0;
}

Ptr<u8> audio_heap_alloc(u32, u32, Ptr<AudioHeap> heap, s32 count, s32 size) {
    // Three elements of 12 bytes ask for 36 and take 48.
    const Ptr<u8> block = heap->current, end = block + s32(round_up(u32(count * size)));
    // A failed request leaves `current` alone, so a smaller one can still succeed.
    if (heap->base + heap->length < end) return null;
    heap->current = end;
    return block;
}

void audio_byte_copy(Ptr<u8> from, Ptr<u8> to, s32 count) {
    for (s32 i = 0; i < count; ++i) to[i] = from[i];
}

extern const std::span<const RoutineEntry> audio_heap_routines{
    routines<audio_heap_init, audio_heap_alloc, audio_byte_copy>};

} // namespace game
