/* What translated C text is compiled with: the console's registers and memory as macros and small functions. */
#ifndef TRELIX_H
#define TRELIX_H

#include <fenv.h>
#include <math.h>
#include <stdint.h>

#define TRELIX_FUNC

/* --- registers ----------------------------------------------------------------------------------------------------- */

typedef uint64_t gpr; /* 32-bit values are kept sign-extended */

typedef union {
    float fl;
    double d;
    uint32_t u32l;
    uint64_t u64;
} trelix_float;

/* The same as in guest/context.hpp. */
typedef struct trelix_context {
    gpr r0, r1, r2, r3, r4, r5, r6, r7, r8, r9, r10, r11, r12, r13, r14, r15, r16, r17, r18, r19, r20, r21, r22, r23, r24,
        r25, r26, r27, r28, r29, r30, r31;
    trelix_float f0, f1, f2, f3, f4, f5, f6, f7, f8, f9, f10, f11, f12, f13, f14, f15, f16, f17, f18, f19, f20, f21, f22,
        f23, f24, f25, f26, f27, f28, f29, f30, f31;
    uint64_t reserved[2];
    uint32_t* f_odd; /* odd float register n is the word f_odd[(n - 1) * 2] */
    uint32_t status;
    uint8_t float_mode;
} trelix_context;

/* --- the runtime --------------------------------------------------------------------------------------------------- */

typedef void trelix_function(uint8_t* rdram, trelix_context* ctx);

uint64_t cop0_status_read(const trelix_context* ctx);
void cop0_status_write(trelix_context* ctx, uint32_t value);
void switch_error(const char* function, uint32_t address, uint32_t jump_table);
void do_break(uint32_t address);
void pause_self(uint8_t* rdram);
trelix_function* get_function(uint32_t address);
void trelix_syscall_handler(uint8_t* rdram, trelix_context* ctx, uint32_t address);
void trelix_trigger_event(uint8_t* rdram, trelix_context* ctx, uint32_t event);

extern uint32_t base_event_index;                   /* number of the code's first event */
extern const uint32_t* section_addresses;           /* where the code's own sections lie */
extern const uint32_t* reference_section_addresses; /* and those of the game */

#define LOOKUP_FUNC(address) get_function((uint32_t)(address))

/* --- numbers ------------------------------------------------------------------------------------------------------- */

#define S32(value) ((int32_t)(value))
#define U32(value) ((uint32_t)(value))
#define S64(value) ((int64_t)(value))
#define U64(value) ((uint64_t)(value))
#define SIGNED(value) ((int64_t)(value))

#define ADD32(a, b) S32(U32(a) + U32(b))
#define SUB32(a, b) S32(U32(a) - U32(b))

static inline void DMULT(int64_t a, int64_t b, uint64_t* lo, uint64_t* hi) {
    const __int128 product = (__int128)a * b;
    *lo = (uint64_t)product;
    *hi = (uint64_t)(product >> 64);
}
static inline void DMULTU(uint64_t a, uint64_t b, uint64_t* lo, uint64_t* hi) {
    const unsigned __int128 product = (unsigned __int128)a * b;
    *lo = (uint64_t)product;
    *hi = (uint64_t)(product >> 64);
}

/* Dividing by zero leaves the dividend, and -1, or 1 when that is negative. The smallest number by -1 stays as it is. */
static inline void DDIV(int64_t a, int64_t b, uint64_t* lo, uint64_t* hi) {
    *lo = (uint64_t)(b == 0 ? (a < 0 ? 1 : -1) : b == -1 ? (int64_t)(0 - (uint64_t)a) : a / b);
    *hi = (uint64_t)(b == 0 ? a : b == -1 ? 0 : a % b);
}
static inline void DDIVU(uint64_t a, uint64_t b, uint64_t* lo, uint64_t* hi) {
    *lo = b ? a / b : ~(uint64_t)0;
    *hi = b ? a % b : a;
}
static inline void DIV(int32_t a, int32_t b, uint64_t* lo, uint64_t* hi) {
    DDIV(a, b, lo, hi);
    *lo = (uint64_t)S32(*lo);
}
static inline void DIVU(uint32_t a, uint32_t b, uint64_t* lo, uint64_t* hi) {
    DDIVU(a, b, lo, hi);
    *lo = (uint64_t)S32(*lo);
    *hi = (uint64_t)S32(*hi);
}

/* --- floats -------------------------------------------------------------------------------------------------------- */

#define MUL_S(a, b) ((a) * (b))
#define MUL_D(a, b) ((a) * (b))
#define DIV_S(a, b) ((a) / (b))
#define DIV_D(a, b) ((a) / (b))

#define CVT_S_W(value) ((float)S32(value))
#define CVT_D_W(value) ((double)S32(value))
#define CVT_S_L(value) ((float)S64(value))
#define CVT_D_L(value) ((double)S64(value))
#define CVT_D_S(value) ((double)(value))
#define CVT_S_D(value) ((float)(value))

/* By the current rounding mode. */
#define CVT_W_S(value) S32(lrintf(value))
#define CVT_W_D(value) S32(lrint(value))
#define CVT_L_S(value) S64(llrintf(value))
#define CVT_L_D(value) S64(llrint(value))

/* Towards zero. What doesn't fit becomes the smallest integer. */
static inline int32_t TRUNC_W_D(double value) {
    return value > -2147483649.0 && value < 2147483648.0 ? (int32_t)value : INT32_MIN;
}
#define TRUNC_W_S(value) TRUNC_W_D(value)
static inline int64_t TRUNC_L_D(double value) {
    return value >= -9223372036854775808.0 && value < 9223372036854775808.0 ? (int64_t)value : INT64_MIN;
}
#define TRUNC_L_S(value) TRUNC_L_D(value)

/* The console numbers rounding modes: nearest, towards zero, up, down. */
static inline uint64_t get_cop1_cs(void) {
    switch (fegetround()) {
    case FE_TOWARDZERO: return 1;
    case FE_UPWARD: return 2;
    case FE_DOWNWARD: return 3;
    default: return 0;
    }
}
static inline void set_cop1_cs(uint64_t value) {
    static const int modes[4] = {FE_TONEAREST, FE_TOWARDZERO, FE_UPWARD, FE_DOWNWARD};
    fesetround(modes[value & 3]);
}

/* For builds that look for mistakes in the code. */
#define CHECK_FR(ctx, reg)
#define NAN_CHECK(value)
#define TRACE_ENTRY()
#define TRACE_RETURN()

/* --- memory -------------------------------------------------------------------------------------------------------- */

/* Words lie in the host's byte order, so bytes and halfwords have changed places. No address leaves the guest's 4 GiB. */
#define MEM_PLACE(type, offset, base, flip) (*(type*)(rdram + U32((U32(offset) + U32(base) - 0x80000000u) ^ (flip))))
#define MEM_W(offset, base) MEM_PLACE(int32_t, offset, base, 0)
#define MEM_WU(offset, base) MEM_PLACE(uint32_t, offset, base, 0)
#define MEM_H(offset, base) MEM_PLACE(int16_t, offset, base, 2)
#define MEM_HU(offset, base) MEM_PLACE(uint16_t, offset, base, 2)
#define MEM_B(offset, base) MEM_PLACE(int8_t, offset, base, 3)
#define MEM_BU(offset, base) MEM_PLACE(uint8_t, offset, base, 3)

/* The upper word comes first. */
#define LD(offset, base) ((uint64_t)MEM_WU(offset, base) << 32 | MEM_WU((offset) + 4, base))
#define SD(value, offset, base) trelix_store_double(rdram, value, U32(offset) + U32(base))
static inline void trelix_store_double(uint8_t* rdram, uint64_t value, uint32_t address) {
    MEM_WU(0, address) = U32(value >> 32);
    MEM_WU(4, address) = U32(value);
}

/* Data at odd addresses comes in two halves. "Left" is from the address to the end of its word, beside the register's
   highest byte; "right" from the word's start to the address, beside its lowest. */
#define TRELIX_LEFT(address, size) (8 * ((address) & ((size)-1)))
#define TRELIX_RIGHT(address, size) (8 * (~(address) & ((size)-1)))
static inline uint64_t do_lwl(uint8_t* rdram, uint64_t old, uint64_t base, int64_t offset) {
    const uint32_t address = U32(base + offset), shift = TRELIX_LEFT(address, 4), word = MEM_WU(0, address & ~3u);
    return U64(S64(S32(word << shift | (U32(old) & ~(~0u << shift)))));
}
static inline uint64_t do_lwr(uint8_t* rdram, uint64_t old, uint64_t base, int64_t offset) {
    const uint32_t address = U32(base + offset), shift = TRELIX_RIGHT(address, 4), word = MEM_WU(0, address & ~3u);
    return U64(S64(S32(word >> shift | (U32(old) & ~(~0u >> shift)))));
}
static inline uint64_t do_ldl(uint8_t* rdram, uint64_t old, uint64_t base, int64_t offset) {
    const uint32_t address = U32(base + offset), shift = TRELIX_LEFT(address, 8);
    return LD(0, address & ~7u) << shift | (old & ~(~(uint64_t)0 << shift));
}
static inline uint64_t do_ldr(uint8_t* rdram, uint64_t old, uint64_t base, int64_t offset) {
    const uint32_t address = U32(base + offset), shift = TRELIX_RIGHT(address, 8);
    return LD(0, address & ~7u) >> shift | (old & ~(~(uint64_t)0 >> shift));
}
static inline void do_swl(uint8_t* rdram, int64_t offset, uint64_t base, uint64_t value) {
    const uint32_t address = U32(base + offset), shift = TRELIX_LEFT(address, 4);
    MEM_WU(0, address & ~3u) = U32(value) >> shift | (MEM_WU(0, address & ~3u) & ~(~0u >> shift));
}
static inline void do_swr(uint8_t* rdram, int64_t offset, uint64_t base, uint64_t value) {
    const uint32_t address = U32(base + offset), shift = TRELIX_RIGHT(address, 4);
    MEM_WU(0, address & ~3u) = U32(value) << shift | (MEM_WU(0, address & ~3u) & ~(~0u << shift));
}
static inline void do_sdl(uint8_t* rdram, int64_t offset, uint64_t base, uint64_t value) {
    const uint32_t address = U32(base + offset), shift = TRELIX_LEFT(address, 8), start = address & ~7u;
    SD(value >> shift | (LD(0, start) & ~(~(uint64_t)0 >> shift)), 0, start);
}
static inline void do_sdr(uint8_t* rdram, int64_t offset, uint64_t base, uint64_t value) {
    const uint32_t address = U32(base + offset), shift = TRELIX_RIGHT(address, 8), start = address & ~7u;
    SD(value << shift | (LD(0, start) & ~(~(uint64_t)0 << shift)), 0, start);
}

/* --- addresses that are known when the code runs ------------------------------------------------------------------- */

/* Halves that give the whole address when the lower one is added as a signed number. */
#define TRELIX_HIGH_HALF(address) (((address) + 0x8000u) >> 16 & 0xFFFF)
#define TRELIX_LOW_HALF(address) ((int16_t)(address))
#define RELOC_HI16(section, offset) TRELIX_HIGH_HALF(section_addresses[section] + (offset))
#define RELOC_LO16(section, offset) TRELIX_LOW_HALF(section_addresses[section] + (offset))
#define REF_RELOC_HI16(section, offset) TRELIX_HIGH_HALF(reference_section_addresses[section] + (offset))
#define REF_RELOC_LO16(section, offset) TRELIX_LOW_HALF(reference_section_addresses[section] + (offset))

#endif
