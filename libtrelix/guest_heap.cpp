/*
 * Manages one stretch of memory as fragments that tile it without gaps behind a Heap record, each
 * fragment holding its header in front of its block. Two sets of links run through them:
 * neighbours in memory, which splitting and merging follow, and the lists of free fragments by
 * size, which allocation takes from. heap_alloc cuts a free fragment down to a power of two and
 * files the rest; heap_free merges with free neighbours, so two free fragments never lie side by
 * side. The guest functions work on the one heap that init_guest_heap places, so that has to run
 * before them.
 */
#include "libtrelix/guest_heap.hpp"

#include "guest/function_table.hpp"
#include "guest/memory.hpp"

#include <algorithm>
#include <bit>
#include <cstdio>

namespace trelix {

// All links are offsets from the heap's start, 0 for none.
struct Heap {
    static constexpr u32 bin_count = 32;

    u32 bins[bin_count]; // lists of free fragments; bin i holds those from 32 << i bytes up to twice as many
    u32 non_empty;       // a bit for each bin
    u32 reserved;
    HeapStatistics statistics;
};

namespace {

struct Fragment {
    u32 next = 0, prev = 0; // neighbours in memory
    u32 size = 0;
    u8 used = 0;
    u32 next_free = 0, prev_free = 0; // in the same bin; while the fragment is used, its block begins here
};

constexpr u32 granule = 32; // every fragment's size and place is a multiple of it
constexpr u32 header_size = 16;
constexpr u32 first_fragment = sizeof(Heap);
// The record ends at 160, a multiple of 32, so that offsets from the heap's start stay multiples
// of the granule, as is_used_fragment demands.
static_assert(first_fragment == 160 && offsetof(Heap, statistics) == 136 && offsetof(Fragment, next_free) == 16);

Heap* guest_heap = nullptr;

template <class H> auto& fragment_at(H& heap, u32 offset) {
    if constexpr (std::is_const_v<H>)
        return *reinterpret_cast<const Fragment*>(reinterpret_cast<const u8*>(&heap) + offset);
    else return *reinterpret_cast<Fragment*>(reinterpret_cast<u8*>(&heap) + offset);
}

// 32 gives bin 0, 64 and 96 both give bin 1. The size must be at least one granule, or the
// subtraction wraps.
u32 bin_of(u32 size) { return u32(std::bit_width(size / granule)) - 1; }

void insert_free(Heap& heap, u32 offset) {
    Fragment& fragment = fragment_at(heap, offset);
    const u32 bin = bin_of(fragment.size);
    fragment.next_free = heap.bins[bin];
    fragment.prev_free = 0;
    if (fragment.next_free) fragment_at(heap, fragment.next_free).prev_free = offset;
    heap.bins[bin] = offset;
    heap.non_empty |= 1u << bin;
}

// The bin is worked out from the size again, so this has to come before anything changes the size
// that the fragment was filed with.
void remove_free(Heap& heap, u32 offset) {
    const Fragment& fragment = fragment_at(heap, offset);
    const u32 bin = bin_of(fragment.size);
    if (fragment.next_free) fragment_at(heap, fragment.next_free).prev_free = fragment.prev_free;
    if (fragment.prev_free) fragment_at(heap, fragment.prev_free).next_free = fragment.next_free;
    else heap.bins[bin] = fragment.next_free;
    if (!heap.bins[bin]) heap.non_empty &= ~(1u << bin);
}

void link(Heap& heap, u32 offset, u32 next) {
    fragment_at(heap, offset).next = next;
    if (next) fragment_at(heap, next).prev = offset;
}

// Takes the neighbour behind a fragment into it.
void absorb_next(Heap& heap, u32 offset) {
    Fragment& fragment = fragment_at(heap, offset);
    Fragment& next = fragment_at(heap, fragment.next);
    // The old header's bytes stay behind in the merged fragment; with a size of 0 they can't pass
    // for a fragment.
    fragment.size += std::exchange(next.size, 0);
    link(heap, offset, next.next);
}

// Whether a used fragment starts here, as far as it and its neighbours agree.
bool is_used_fragment(const Heap& heap, u64 offset) {
    const u64 end = first_fragment + u64(heap.statistics.capacity);
    // A block address below the heap wraps to a huge 64-bit distance, which the upper bound
    // refuses.
    const auto is_place = [&](u64 place) { return place >= first_fragment && place < end && place % granule == 0; };
    if (!is_place(offset)) return false;
    const Fragment& fragment = fragment_at(heap, u32(offset));
    if (fragment.used != 1 || fragment.size < granule || fragment.size % granule != 0) return false;

    // A fragment at 160 of size 64 needs its next at 224, and that one's prev at 160. is_place
    // comes first, so that no header outside the heap is read.
    const bool next_agrees = fragment.next ? fragment.next == offset + fragment.size && is_place(fragment.next) &&
                                                 fragment_at(heap, fragment.next).prev == offset
                                           : offset + fragment.size == end;
    const bool prev_agrees = fragment.prev ? is_place(fragment.prev) && fragment_at(heap, fragment.prev).next == offset
                                           : offset == first_fragment;
    return next_agrees && prev_agrees;
}

} // namespace

// --- the allocator ---------------------------------------------------------------------------------------------------

Heap* heap_init(void* base, u64 size) {
    if (!base || reinterpret_cast<std::uintptr_t>(base) % 16 != 0 || size < first_fragment + granule) return nullptr;
    Heap& heap = *static_cast<Heap*>(base);
    heap = {};
    // 1000 bytes leave 840 behind the record, rounded down to 832. The limit of 2 GiB keeps
    // offsets and rounded sizes within 32 bits.
    heap.statistics.capacity = u32(std::min<u64>(size - first_fragment, 0x80000000)) & ~(granule - 1);
    fragment_at(heap, first_fragment) = {.size = heap.statistics.capacity};
    insert_free(heap, first_fragment);
    return &heap;
}

void* heap_alloc(Heap& heap, u32 amount) {
    HeapStatistics& statistics = heap.statistics;
    statistics.peak_request = std::max(statistics.peak_request, amount);
    if (amount == 0) return nullptr;

    u32 candidates = 0, size = 0;
    // Besides refusing hopeless requests, this keeps the sum below from wrapping and bit_ceil
    // within 32 bits. Capacity is at least 32, so the difference can't wrap either.
    if (amount <= statistics.capacity - header_size) {
        // 16 bytes need 32 with the header, 17 already need 64.
        size = std::bit_ceil(amount + header_size);
        // As the size is a power of two, it is the least that its bin holds: whatever lies there
        // or higher fits, and no list has to be searched.
        candidates = heap.non_empty & (~0u << bin_of(size));
    }
    if (!candidates) {
        ++statistics.out_of_memory_count;
        return nullptr;
    }

    const u32 offset = heap.bins[std::countr_zero(candidates)];
    Fragment& fragment = fragment_at(heap, offset);
    remove_free(heap, offset);
    if (fragment.size > size) {
        const u32 rest = offset + size;
        fragment_at(heap, rest) = {.size = fragment.size - size};
        // The old neighbour has to be linked to the rest first, since the next line overwrites
        // fragment.next. Cutting 64 from 832 leaves 768.
        link(heap, rest, fragment.next);
        link(heap, offset, rest);
        insert_free(heap, rest);
    }
    fragment.size = size;
    fragment.used = 1;
    statistics.allocated += size;
    statistics.peak_allocated = std::max(statistics.peak_allocated, statistics.allocated);
    return reinterpret_cast<u8*>(&fragment) + header_size;
}

bool heap_free(Heap& heap, void* block) {
    if (!block) return true;
    u64 distance = reinterpret_cast<std::uintptr_t>(block) - reinterpret_cast<std::uintptr_t>(&heap) - header_size;
    if (!is_used_fragment(heap, distance)) return false;

    u32 offset = u32(distance);
    Fragment& fragment = fragment_at(heap, offset);
    fragment.used = 0;
    // Before the merges, which let the fragment's size grow.
    heap.statistics.allocated -= fragment.size;
    if (fragment.next && !fragment_at(heap, fragment.next).used) {
        remove_free(heap, fragment.next);
        absorb_next(heap, offset);
    }
    // The merged fragment begins at the earlier neighbour. 64 bytes released between free ones of
    // 32 and 96 become one of 192, filed in bin 2.
    if (fragment.prev && !fragment_at(heap, fragment.prev).used) {
        offset = fragment.prev;
        remove_free(heap, offset);
        absorb_next(heap, offset);
    }
    insert_free(heap, offset);
    return true;
}

// Looks at the record alone and walks no fragments: each bin's bit must match its list, and the
// statistics must fit each other.
bool heap_invariants_hold(const Heap& heap) {
    const HeapStatistics& s = heap.statistics;
    for (u32 bin = 0; bin < Heap::bin_count; ++bin)
        if ((heap.bins[bin] != 0) != ((heap.non_empty >> bin & 1) != 0)) return false;
    const bool sizes_fit = s.capacity >= granule && s.capacity <= 0x80000000 && s.capacity % granule == 0 &&
                           s.allocated % granule == 0 && s.peak_allocated % granule == 0 &&
                           s.allocated <= s.peak_allocated && s.peak_allocated <= s.capacity;
    // A request larger than everything that was ever allocated can only have failed.
    const bool largest_failed = s.peak_request != 0 && u64(s.peak_request) + header_size > s.peak_allocated;
    return sizes_fit && (!largest_failed || s.out_of_memory_count != 0);
}

HeapStatistics get_heap_statistics(const Heap& heap) { return heap.statistics; }

// --- the heap for mods -----------------------------------------------------------------------------------------------

void init_guest_heap(u32 start) {
    // Rounded up, as heap_init refuses a base that isn't aligned to 16: 0x80700001 becomes
    // 0x80700010.
    const u32 offset = ((start + 15) & ~15u) - guest::memory_start;
    const u32 size = guest::usable_memory_size - offset;
    std::printf("Initializing trelix heap at offset 0x%08X with size 0x%08X\n", offset, size);
    guest_heap = heap_init(guest::memory + offset, size);
}

u32 guest_heap_alloc(u32 amount) {
    const void* block = heap_alloc(*guest_heap, amount);
    return block ? guest::address_of_host(block) : 0;
}

void guest_heap_free(u32 address) {
    if (address != 0 && !heap_free(*guest_heap, guest::host(address)))
        std::fprintf(stderr, "Refused to release 0x%08X: no live block of the guest heap starts there\n", address);
}

void trelix_alloc(u8*, trelix_context* context) {
    // Registers keep 32-bit values sign-extended: 0x80700010 is returned as 0xFFFFFFFF80700010.
    context->r[2] = guest::sign_extend(guest_heap_alloc(u32(context->r[4])));
}
void trelix_free(u8*, trelix_context* context) { guest_heap_free(u32(context->r[4])); }

void register_heap_exports() {
    register_base_export("trelix_alloc", trelix_alloc);
    register_base_export("trelix_free", trelix_free);
}

} // namespace trelix
