/// Memory for mods inside the guest's address space: power-of-two blocks, allocated and released in constant time.
#pragma once

#include "guest/context.hpp"

namespace trelix {

/// A heap lies in the memory it manages, with 32-bit offsets from its start as links.
struct Heap;

struct HeapStatistics {
    u32 capacity;
    u32 allocated; // block headers and rounding included
    u32 peak_allocated;
    u32 peak_request;
    u64 out_of_memory_count;
};

/// Null when the memory isn't aligned to 16 bytes or is too small.
Heap* heap_init(void* base, u64 size);
/// Null when there is no block that large.
void* heap_alloc(Heap& heap, u32 amount);
/// False, with nothing changed, when the address is no live block. Null is released without effect.
bool heap_free(Heap& heap, void* block);
bool heap_invariants_hold(const Heap& heap);
HeapStatistics get_heap_statistics(const Heap& heap);

/// The heap for mods: from the given guest address to the end of usable guest memory.
void init_guest_heap(u32 start);
u32 guest_heap_alloc(u32 amount); // a guest address, 0 when there is no room
void guest_heap_free(u32 address);

// What mods call, by these names.
void trelix_alloc(u8* memory, trelix_context* context);
void trelix_free(u8* memory, trelix_context* context);
void register_heap_exports();

} // namespace trelix
