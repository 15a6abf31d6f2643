/*
 * Sets up a guest thread's registers and keeps the place of the odd floats in step with the status
 * register's mode bit.
 */
#include "guest/context.hpp"

#include "guest/calls.hpp"
#include "guest/errors.hpp"

#include <cstdio>

static constexpr u32 float_mode_bit = 0x04000000;

static void set_float_mode(trelix_context& context, bool on) {
    context.float_mode = on;
    // Float register 3 is `f_odd[4]`: the first word of `f[3]` with the mode on, the second word
    // of `f[2]` with it off.
    context.f_odd = on ? &context.f[1].u32l : &context.f[0].u32l + 1;
}

constinit thread_local trelix_context* guest::context = nullptr;

void guest::reset_context(trelix_context& context, u32 stack_pointer, u32 argument) {
    context = {};
    context.r[29] = sign_extend(stack_pointer);
    context.r[4] = sign_extend(argument);
    // Must follow the clearing above, which leaves `f_odd` null.
    set_float_mode(context, false);
}

u64 cop0_status_read(const trelix_context* context) { return guest::sign_extend(context->status); }

void cop0_status_write(trelix_context* context, u32 value) {
    const u32 changed = value ^ context->status;
    if (changed & float_mode_bit) set_float_mode(*context, value & float_mode_bit);
    if (const u32 unhandled = changed & ~float_mode_bit) {
        std::printf("Unhandled status register bits changed: 0x%08X\n", unhandled);
        vesperin::end_process(1);
    }
    context->status = value;
}
