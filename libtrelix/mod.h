/* What native mods are written with; those in C++ include libtrelix/mod.hpp. docs/mods tells how. Compile a mod in C as
   a library of plain names:

     cc -O2 -fPIC -shared -Wl,-Bsymbolic -I. code.c -o code.so

   Without -Bsymbolic a variable named "send" would be the C library's function.

   All functions, the mod's own and those it calls, have the type trelix_function. They run on threads of the game's,
   which end by an exception: no "noexcept" and no "catch (...)" may stand in its way. Threads of the mod's own must
   leave the game's memory alone, and call nothing here. */
#ifndef TRELIX_MOD_H
#define TRELIX_MOD_H

#include <stdint.h>
#include <string.h>

#ifdef __cplusplus
extern "C" {
#endif

/* The console's registers. r[4] to r[7] hold the first arguments, r[2] the result, r[29] the stack pointer. */
#ifndef TRELIX_CONTEXT /* the game's headers have it, too */
typedef struct trelix_context {
    uint64_t r[32]; /* 32-bit values are kept sign-extended */
    union {
        float fl;
        double d;
        uint32_t u32l;
        uint64_t bits;
    } f[32];
    uint64_t reserved[2];
    uint32_t* f_odd;
    uint32_t status;
    uint8_t float_mode;
} trelix_context;
#endif

typedef void trelix_function(uint8_t* memory, trelix_context* context);

/* --- the game's memory: words lie in the host's order, so smaller values lie elsewhere in them --- */

static inline void* trelix_place(uint8_t* memory, uint32_t address) { return memory + (address - 0x80000000u); }

#define TRELIX_ACCESS(type, name, flip)                                                                                \
    static inline type trelix_load_##name(uint8_t* memory, uint32_t address) {                                         \
        type value;                                                                                                    \
        memcpy(&value, trelix_place(memory, address ^ (flip)), sizeof value);                                          \
        return value;                                                                                                  \
    }                                                                                                                  \
    static inline void trelix_store_##name(uint8_t* memory, uint32_t address, type value) {                            \
        memcpy(trelix_place(memory, address ^ (flip)), &value, sizeof value);                                          \
    }
TRELIX_ACCESS(uint32_t, u32, 0)
TRELIX_ACCESS(uint16_t, u16, 2)
TRELIX_ACCESS(uint8_t, u8, 3)
TRELIX_ACCESS(int32_t, s32, 0)
TRELIX_ACCESS(int16_t, s16, 2)
TRELIX_ACCESS(int8_t, s8, 3)
TRELIX_ACCESS(float, float, 0)
#undef TRELIX_ACCESS

/* --- arguments and results --------------------------------------------------------------------------------------- */

/* An argument by its word, from 0 on; a 64-bit one takes two words from an even one on. Before the first argument that
   is no float, the first two floats are in context->f[12].fl and context->f[14].fl instead. */
static inline uint32_t trelix_argument(uint8_t* memory, const trelix_context* context, unsigned word) {
    return word < 4 ? (uint32_t)context->r[4 + word] : trelix_load_u32(memory, (uint32_t)context->r[29] + 4 * word);
}
static inline void trelix_return(trelix_context* context, uint32_t value) {
    context->r[2] = (uint64_t)(int64_t)(int32_t)value;
}
static inline void trelix_return_float(trelix_context* context, float value) { context->f[0].fl = value; }

/* Calls a function with so many words. A float result is in context->f[0].fl afterwards, a double in context->f[0].d.
   The caller's own arguments are where they were. */
static inline uint32_t trelix_call(uint8_t* memory, trelix_context* context, trelix_function* function, unsigned count,
                                   const uint32_t* words) {
    const uint64_t stack = context->r[29], f12 = context->f[12].bits, f14 = context->f[14].bits;
    const uint32_t lower = ((uint32_t)stack - 4 * (count < 4 ? 4 : count)) & ~7u;
    uint64_t arguments[4];
    unsigned i;
    memcpy(arguments, &context->r[4], sizeof arguments);
    context->r[29] = (uint64_t)(int64_t)(int32_t)lower;
    for (i = 0; i < count; ++i)
        if (i < 4) context->r[4 + i] = (uint64_t)(int64_t)(int32_t)words[i];
        else trelix_store_u32(memory, lower + 4 * i, words[i]);
    function(memory, context);
    context->r[29] = stack;
    context->f[12].bits = f12;
    context->f[14].bits = f14;
    memcpy(&context->r[4], arguments, sizeof arguments);
    return (uint32_t)context->r[2];
}
/* TRELIX_CALL(memory, context, function, argument, ...); one without arguments gets a 0. */
#define TRELIX_CALL(memory, context, function, ...)                                                                    \
    trelix_call(memory, context, function, sizeof((const uint32_t[]){__VA_ARGS__}) / 4, (const uint32_t[]){__VA_ARGS__})

/* --- texts ------------------------------------------------------------------------------------------------------- */

/* Puts a text where the game can read it, on the stack. Keep context->r[29] before and restore it when you are done. */
static inline uint32_t trelix_push_text(uint8_t* memory, trelix_context* context, const char* text) {
    const uint32_t size = (uint32_t)strlen(text) + 1, address = ((uint32_t)context->r[29] - size) & ~7u;
    uint32_t i;
    for (i = 0; i < size; ++i) trelix_store_u8(memory, address + i, (uint8_t)text[i]);
    context->r[29] = (uint64_t)(int64_t)(int32_t)address;
    return address;
}
/* Calls a function whose only argument is a text. */
static inline uint32_t trelix_call_with_text(uint8_t* memory, trelix_context* context, trelix_function* function,
                                             const char* text) {
    const uint64_t stack = context->r[29];
    const uint32_t address = trelix_push_text(memory, context, text),
                   result = trelix_call(memory, context, function, 1, &address);
    context->r[29] = stack;
    return result;
}
static inline void trelix_read_text(uint8_t* memory, uint32_t address, char* text, uint32_t room) {
    uint32_t i = 0;
    while (i + 1 < room && (text[i] = (char)trelix_load_u8(memory, address + i)) != 0) ++i;
    if (room) text[i] = 0;
}

/* --- drawing ----------------------------------------------------------------------------------------------------- */

/* Display lists only reach the game's own memory. While this is on, pictures and models may lie in what trelix_alloc
   gave as well; it ends with the list's task at the latest. `list` is where the address of the list's end is kept. */
static inline void trelix_far_addresses(uint8_t* memory, uint32_t list, int on) {
    const uint32_t commands[4] = {0xE0554C56, 0x10000064, 0x6400002C, on != 0}, end = trelix_load_u32(memory, list);
    unsigned i;
    for (i = 0; i < 4; ++i) trelix_store_u32(memory, end + 4 * i, commands[i]);
    trelix_store_u32(memory, list, end + 16);
}

#ifdef __cplusplus
}
#endif
#endif
