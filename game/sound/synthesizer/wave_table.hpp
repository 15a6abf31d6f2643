/// Sounds as they lie in a sound bank, and how their data gets into guest memory.
#pragma once

#include "guest/calls.hpp"

namespace game {
using namespace guest;

union AdpcmBook {
    u8 bytes[8 + 8 * 32];
    Field<0x00, s32> order;
    Field<0x04, s32> predictors;
    Array<0x08, s16, 8 * 16> coefficients;
};
static_assert(fits(&AdpcmBook::order, &AdpcmBook::predictors, &AdpcmBook::coefficients));

union WaveLoop {
    u8 bytes[44];
    Field<0x00, s32> start; // in samples
    Field<0x04, s32> end;
    Field<0x08, s32> count;    // how often it is played again; -1: for ever
    Array<0x0C, u8, 32> state; // the decoder's at the start
};
static_assert(fits(&WaveLoop::start, &WaveLoop::end, &WaveLoop::count, &WaveLoop::state));

enum class WaveKind : u8 { adpcm, raw };

union WaveTable {
    u8 bytes[20];
    Field<0x00, u32> data; // where the fetch routine finds it
    Field<0x04, s32> length;
    Field<0x08, WaveKind> kind;
    Field<0x09, bool> is_set_up;     // whether what follows are addresses already, and no offsets in a bank
    Field<0x0C, Ptr<WaveLoop>> loop; // null: played once
    Field<0x10, Ptr<AdpcmBook>> book;
};
static_assert(fits(&WaveTable::data, &WaveTable::length, &WaveTable::kind, &WaveTable::is_set_up, &WaveTable::loop,
                   &WaveTable::book));

/// Whether a record or stream could lie there. What a damaged cartridge leads to is not read.
template <class T> bool is_usable(Ptr<T> pointer) {
    return pointer.address - memory_start <= usable_memory_size - 0x10000;
}

/// Returns where in guest memory the data can be loaded from. Each voice has a word for the routine's own use.
using FetchRoutine = u32(u32 data, s32 bytes, u32 state);
using FetchSetup = Callback<FetchRoutine>(Ptr<u32> state);

} // namespace game
