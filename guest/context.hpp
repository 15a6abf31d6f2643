/// The console's registers, as code that is built apart from us (mods, translated code) expects them.
#pragma once

#include "guest/types.hpp"

#include <cstddef>

#define TRELIX_CONTEXT // libtrelix/mod.h, which has the same for C, leaves it out then
struct trelix_context {
    union Float {
        float fl;
        double d;
        u32 u32l;
        u64 bits;
    };

    u64 r[32]; // 32-bit values are kept sign-extended
    Float f[32];
    u64 reserved[2];
    u32* f_odd; // odd float register n is the word f_odd[(n - 1) * 2]
    u32 status;
    bool float_mode; // status bit 26: odd float registers have slots of their own
};
static_assert(sizeof(trelix_context) == 544 && offsetof(trelix_context, f) == 256 &&
              offsetof(trelix_context, f_odd) == 528 && offsetof(trelix_context, float_mode) == 540);

/// A native function that stands for guest code: guest memory and the registers of the thread that runs it.
using TranslatedFunction = void(u8* memory, trelix_context* context);

namespace guest {

constexpr u64 sign_extend(u32 word) { return u64(s64(s32(word))); }

/// Zeroes the registers and sets them up as a thread finds them: the given stack, odd floats in the even ones' halves.
void reset_context(trelix_context& context, u32 stack_pointer = 0, u32 argument = 0);

} // namespace guest

/// The console's status register. Only its float-mode bit may change; anything else ends the process.
u64 cop0_status_read(const trelix_context* context);
void cop0_status_write(trelix_context* context, u32 value);
