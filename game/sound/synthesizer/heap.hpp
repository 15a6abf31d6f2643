/// The sound library's memory: a block that is handed out from front to back and never taken back.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union AudioHeap {
    u8 bytes[16];
    Field<0x00, Ptr<u8>> base;
    Field<0x04, Ptr<u8>> current; // the next free byte
    Field<0x08, s32> length;
    Field<0x0C, s32> count; // stays 0
};
static_assert(fits(&AudioHeap::base, &AudioHeap::current, &AudioHeap::length, &AudioHeap::count));

void audio_heap_init(Ptr<AudioHeap> heap, Ptr<u8> block, s32 length);
GUEST_ROUTINE(0x800F2CF0, audio_heap_init);

/// Memory for that many elements, not cleared; null when there isn't enough left. The first two words are not used.
Ptr<u8> audio_heap_alloc(u32, u32, Ptr<AudioHeap> heap, s32 count, s32 size);
GUEST_ROUTINE(0x800F2D30, audio_heap_alloc);

template <class T> Ptr<T> allocate(Ptr<AudioHeap> heap, s32 count = 1) {
    return audio_heap_alloc(0, 0, heap, count, sizeof(T)).as<T>();
}

void audio_byte_copy(Ptr<u8> from, Ptr<u8> to, s32 count);
GUEST_ROUTINE(0x800F2D80, audio_byte_copy);

} // namespace game
