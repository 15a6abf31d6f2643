/* Small programs of the kinds that compilers turn into everything they know: computed jumps, calls through tables,
   recursion, floats, data at odd addresses, texts, numbers of 64 bits. They write what they found out to `out`.

   Compiled for the console, for the emulator that judges the translation, and for the host, which is measured. */
typedef unsigned char u8;
typedef unsigned short u16;
typedef unsigned int u32;
typedef int s32;
typedef unsigned long long u64;
typedef long long s64;

/* Where put writes next. run_programs and run_labels set it before anything is written. */
static u8* out;
/* Highest byte first whatever the machine's own order, so the outputs of console and host can be
   compared byte by byte. */
static void put(u32 value) {
    *out++ = (u8)(value >> 24);
    *out++ = (u8)(value >> 16);
    *out++ = (u8)(value >> 8);
    *out++ = (u8)value;
}

/* Must not be 0, which the shifts below would turn into 0 again. From 1 the next is 0x42021: 1 ^
   0x2000, nothing from the right shift, then ^ 0x40020. */
static u32 seed;
static u32 next_random(void) {
    seed ^= seed << 13;
    seed ^= seed >> 17;
    seed ^= seed << 5;
    return seed;
}

/* The compiler may call these wherever it likes. */
#ifdef __mips__
void* memcpy(void* to, const void* from, unsigned long size) {
    u8* t = (u8*)to;
    const u8* f = (const u8*)from;
    while (size--) *t++ = *f++;
    return to;
}
void* memset(void* to, int value, unsigned long size) {
    u8* t = (u8*)to;
    while (size--) *t++ = (u8)value;
    return to;
}
#else
#include <string.h>
#endif

/* --- texts --------------------------------------------------------------------------------------------------------- */

static char text_buffer[256];
/* One past the last character; no zero byte follows, so the length is text_end - text_buffer.
   add_char doesn't check for room: the six texts take 228 of the 256 bytes. */
static char* text_end;
static void add_char(char c) { *text_end++ = c; }
/* Collects the digits from the lowest up and writes them backwards. The do loop gives 0 a digit as
   well. Zeros fill up to width: 50 with width 3 gives 050. The buffer suits bases 10 and 16; a u32
   in base 2 would need 32 digits. */
static void add_number(u32 value, u32 base, int width) {
    char digits[12];
    int count = 0;
    do digits[count++] = "0123456789abcdef"[value % base];
    while ((value /= base));
    while (width-- > count) add_char('0');
    while (count) add_char(digits[--count]);
}
static void add_text(const char* format, ...) {
    __builtin_va_list arguments;
    __builtin_va_start(arguments, format);
    for (; *format; ++format) {
        if (*format != '%') {
            add_char(*format);
            continue;
        }
        switch (*++format) {
        case 'd': {
            const s32 value = __builtin_va_arg(arguments, s32);
            if (value < 0) add_char('-');
            /* Subtracting as unsigned also works for the lowest value, whose magnitude no s32
               holds: 0x80000000 gives 2147483648. */
            add_number(value < 0 ? 0u - (u32)value : (u32)value, 10, 0);
            break;
        }
        case 'u': add_number(__builtin_va_arg(arguments, u32), 10, 0); break;
        case 'x': add_number(__builtin_va_arg(arguments, u32), 16, 8); break;
        case 'c': add_char((char)__builtin_va_arg(arguments, int)); break;
        case 's': {
            const char* text = __builtin_va_arg(arguments, const char*);
            while (*text) add_char(*text++);
            break;
        }
        case 'f': { /* three places */
            double value = __builtin_va_arg(arguments, double);
            if (value < 0) add_char('-'), value = -value;
            add_number((u32)value, 10, 0);
            add_char('.');
            /* Cut off, not rounded: 1.0625 gives 1.062. The whole part must fit a u32. */
            add_number((u32)((value - (u32)value) * 1000.0), 10, 3);
            break;
        }
        default: add_char('%');
        }
    }
    __builtin_va_end(arguments);
}
static void texts(void) {
    static const char* const names[] = {"Lantern", "rope", "Key", "boots", "apple", "Zinc"};
    u32 hash = 5381;
    int i;
    text_end = text_buffer;
    for (i = 0; i < 6; ++i) add_text("%d %s %c %x %u %f; ", i - 3, names[i], 'a' + i, i * 0x1234567, ~0u - i, i * -1.25);
    /* The cast gives the same hash whether char is signed or not. */
    for (char* c = text_buffer; c < text_end; ++c) hash = hash * 33 + (u8)*c;
    put((u32)(text_end - text_buffer));
    put(hash);
}

/* --- computed jumps ------------------------------------------------------------------------------------------------ */

typedef s32 (*Handler)(s32, s32);
static s32 plus(s32 a, s32 b) { return a + b; }
static s32 minus(s32 a, s32 b) { return a - b; }
static s32 times(s32 a, s32 b) { return a * b; }
static s32 either(s32 a, s32 b) { return a ? a : b; }
static const Handler handlers[] = {plus, minus, times, either};
/* The mask keeps any operand inside the table of four. noinline keeps this a function of its own,
   with a call through the table. */
static __attribute__((noinline)) s32 dispatch(u32 which, s32 a, s32 b) { return handlers[which & 3](a, b); }

/* A little machine with one register: a dense switch in a loop, with ways out in its middle. */
static __attribute__((noinline)) s32 run_machine(const u8* code, s32 value, u32 limit) {
    s32 kept = 0;
    /* Limits the steps, since code 9 may go back again and again. */
    while (limit--) {
        const u8 operand = code[1];
        switch (*code) {
        case 0: return value;
        case 1: value += operand; break;
        case 2: value -= operand; break;
        case 3: value *= operand; break;
        case 4: value ^= value >> (operand & 31); break;
        case 5: kept = value; break;
        case 6: value += kept; break;
        case 7:
            if (value & 1) return value ^ kept;
            value = (s32)((u32)value >> 1);
            break;
        case 8: value = dispatch(operand, value, kept); break;
        case 9: code -= value & 6 ? 2 * (operand & 3) : 0; break;
        /* With the step of 2 below, an operand whose low bits are 0 goes on, 1 repeats this
           instruction, 2 goes to the one before and 3 to the one before that. */
        case 10: value = ~value; break;
        case 11: value = value < kept; break;
        default: return -1;
        }
        code += 2;
    }
    return value + kept;
}

static void jumps(void) {
    u8 code[64];
    u32 total = 0;
    int i, round;
    for (round = 0; round < 200; ++round) {
        for (i = 0; i < 64; i += 2) {
            code[i] = (u8)(next_random() % 12);
            code[i + 1] = (u8)next_random();
        }
        /* The 0 ends the program inside the array. Code 9 goes back by 4 bytes at most, and the
           four instructions set below are no jumps, so the first that can jump is at 8 and lands
           on 4 or later. */
        code[62] = 0;
        code[0] = code[2] = code[4] = 1; /* jumps back stay inside */
        code[6] = 5;
        total = total * 31 + (u32)run_machine(code, round * 77 - 5000, 200);
    }
    put(total);
}

/* --- recursion and sorting ----------------------------------------------------------------------------------------- */

static u32 queens(u32 rows, u32 columns, u32 left, u32 right) {
    /* A bit is a column; left and right hold the diagonals as they meet the current row. The mask
       also drops what was shifted off the board. rows must be below 32. */
    u32 free = ~(columns | left | right) & ((1u << rows) - 1), count = 0;
    if (columns == (1u << rows) - 1) return 1;
    while (free) {
        /* Isolates the lowest free column: 12 gives 4. */
        const u32 bit = free & (0u - free);
        free ^= bit;
        count += queens(rows, columns | bit, (left | bit) << 1, (right | bit) >> 1);
    }
    return count;
}
/* Compares instead of subtracting, which could overflow. */
static int by_value(const s32* a, const s32* b) { return (*a > *b) - (*a < *b); }
static int by_last_digit(const s32* a, const s32* b) { return (s32)((u32)*a % 10) - (s32)((u32)*b % 10); }
/* Quicksort in place, with last included. It calls itself for the lower part, and the loop goes on
   with the upper. */
static void sort(s32* first, s32* last, int (*compare)(const s32*, const s32*)) {
    while (first < last) {
        s32 *low = first, *high = last;
        /* A copy, since the exchanges may move this element while the scans still compare with it. */
        const s32 middle = first[(last - first) / 2];
        while (low <= high) {
            while (compare(low, &middle) < 0) ++low;
            while (compare(high, &middle) > 0) --high;
            if (low <= high) {
                const s32 kept = *low;
                *low++ = *high;
                *high-- = kept;
            }
        }
        sort(first, high, compare);
        first = low;
    }
}
static void recursion(void) {
    s32 numbers[300];
    u32 hash = 0;
    int i;
    /* The eight queens have 92 solutions. */
    put(queens(8, 0, 0, 0));
    for (i = 0; i < 300; ++i) numbers[i] = (s32)next_random();
    sort(numbers, numbers + 299, by_value);
    for (i = 0; i < 300; ++i) hash = hash * 31 + (u32)numbers[i];
    put(hash);
    /* Numbers with equal last digits may end up in any order, so just the digits go into the
       second hash. */
    sort(numbers, numbers + 299, by_last_digit);
    for (i = hash = 0; i < 300; ++i) hash = hash * 31 + (u32)numbers[i] % 10;
    put(hash);
}

/* --- floats -------------------------------------------------------------------------------------------------------- */

typedef struct {
    float x, y, z;
} Vector;
static __attribute__((noinline)) Vector cross(Vector a, Vector b) {
    const Vector result = {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
    return result;
}
static double sine(double x) {
    double term = x, sum = x;
    int i;
    /* Each term comes from the one before: times -x * x / 6, then / 20, then / 42. */
    for (i = 1; i < 12; ++i) sum += term *= -x * x / ((2 * i) * (2 * i + 1));
    return sum;
}
/* Gives the exact bits, so a difference in the last place shows. */
static u32 bits_of(float value) {
    union {
        float value;
        u32 bits;
    } both;
    both.value = value;
    return both.bits;
}
static void floats(void) {
    float matrix[4][4], product[4][4];
    Vector a = {1.5f, -2.25f, 0.125f}, b = {0.3f, 4.0f, -7.7f};
    double total = 0;
    int i, j, k, less = 0;
    for (i = 0; i < 4; ++i)
        for (j = 0; j < 4; ++j) matrix[i][j] = (float)(i * 3 - j) / 7.0f;
    for (i = 0; i < 4; ++i)
        for (j = 0; j < 4; ++j) {
            float sum = 0;
            for (k = 0; k < 4; ++k) sum += matrix[i][k] * matrix[k][j];
            product[i][j] = sum;
        }
    for (i = 0; i < 4; ++i) put(bits_of(product[i][3 - i]));
    for (i = 0; i < 50; ++i) {
        /* The length of the old a, taken before cross replaces it. A cross product is at most as
           long as both lengths multiplied, so after the division a is about as long as b at most
           and can't grow without bound. */
        const float length = __builtin_sqrtf(a.x * a.x + a.y * a.y + a.z * a.z);
        a = cross(a, b);
        a.x /= length, a.y /= length, a.z /= length;
        less += a.x < b.x;
        less += a.y <= a.z ? 2 : 0;
        less += a.z == b.z;
        total += sine(i * 0.1) * (double)a.x;
    }
    put(bits_of(a.x));
    put(bits_of((float)total));
    put((u32)less);
    put((u32)(s32)(total * -1000.0));
    /* The conversion cuts toward zero: -7, -3, 0, 3 and 7. */
    for (i = 0; i < 5; ++i) put((u32)(s32)(3.7f * (float)(i - 2)));
    put((u32)(3000000000.0 + total)); /* more than a signed word holds */
}

/* --- data at odd addresses, and numbers of 64 bits ----------------------------------------------------------------- */

typedef struct __attribute__((packed)) {
    /* Packed, value starts at byte 1, half at 5, wide at 7 and end at 15, which makes 16 bytes. */
    u8 kind;
    u32 value;
    u16 half;
    s64 wide;
    u8 end;
} Packed;
static Packed records[20];
static void odd_addresses(void) {
    u64 sum = 0;
    s64 mixed = -1;
    int i;
    for (i = 0; i < 20; ++i) {
        Packed* r = &records[i];
        r->kind = (u8)i;
        r->value = next_random();
        r->half = (u16)(r->value * 3);
        r->wide = (s64)r->value * -(s64)next_random();
        r->end = (u8)~i;
    }
    for (i = 0; i < 20; ++i) {
        /* 7 and 20 have no common divisor, so each record comes once: 0, 7, 14, 1 and so on. */
        const Packed copy = records[(i * 7) % 20];
        sum = (sum << 5 | sum >> 59) ^ (u64)copy.wide;
        sum += copy.value * (u64)copy.half + copy.kind;
        mixed = (mixed >> 3) - copy.wide;
        if (mixed < (s64)sum) mixed ^= copy.end;
    }
    put((u32)(sum >> 32));
    put((u32)sum);
    put((u32)(mixed >> 32));
    put((u32)mixed);
}

/* --- packing and unpacking ----------------------------------------------------------------------------------------- */

enum { plain_size = 4096 };
/* packed has room to spare: a literal takes one byte for one, a match three for at least four. */
static u8 plain[plain_size], packed[2 * plain_size], unpacked[plain_size];
/* The latest position noted for each key; 0xFFFF means none and can't be a position below 4096. */
static u16 last_seen[1024];
static u32 pack(void) {
    u32 from = 0, to = 0, i;
    for (i = 0; i < 1024; ++i) last_seen[i] = 0xFFFF;
    while (from < plain_size) {
        u32 length = 0, distance = 0;
        if (from + 3 < plain_size) {
            /* Different bytes may share a key, so the loop below compares them. It may run past
               `from`, into bytes that the match itself covers. */
            const u32 key = (plain[from] * 33u ^ plain[from + 1] * 129u ^ plain[from + 2]) & 1023, seen = last_seen[key];
            last_seen[key] = (u16)from;
            if (seen != 0xFFFF)
                while (from + length < plain_size && length < 66 && plain[seen + length] == plain[from + length]) ++length;
            distance = from - seen;
        }
        /* A match costs three bytes, so it pays from four on. With 66 as the longest, length - 4
           is at most 62 and leaves the top bit free as the mark. */
        if (length >= 4) {
            packed[to++] = (u8)(0x80 | (length - 4));
            packed[to++] = (u8)(distance >> 8);
            packed[to++] = (u8)distance;
            from += length;
        } else {
            /* The top bit must be clear, or unpack would take the literal for a match; packing
               therefore makes values of seven bits. */
            packed[to++] = plain[from++] & 0x7F;
        }
    }
    return to;
}
static u32 unpack(u32 size) {
    u32 from = 0, to = 0;
    while (from < size) {
        const u32 first = packed[from++];
        if (first & 0x80) {
            u32 length = (first & 0x7F) + 4;
            const u32 distance = (u32)packed[from] << 8 | packed[from + 1];
            from += 2;
            /* Byte by byte, as source and target may overlap: distance 1 and length 5 repeat the
               last byte five times. */
            for (; length--; ++to) unpacked[to] = unpacked[to - distance];
        } else {
            unpacked[to++] = (u8)first;
        }
    }
    return to;
}
static u32 checksum(const u8* bytes, u32 size) {
    /* Filled at the first call and kept. Entry 1 serves as the sign of that, because entry 0 is 0
       even when computed. */
    static u32 table[256];
    u32 i, bit, sum = ~0u;
    if (!table[1])
        for (i = 0; i < 256; ++i) {
            u32 value = i;
            for (bit = 0; bit < 8; ++bit) value = value & 1 ? value >> 1 ^ 0xEDB88320u : value >> 1;
            table[i] = value;
        }
    for (i = 0; i < size; ++i) sum = sum >> 8 ^ table[(sum ^ bytes[i]) & 255];
    return ~sum;
}
static void packing(void) {
    u32 i, size;
    /* Where (i * 3) % 500 isn't below i, the byte read is still that of the previous round, or 0
       in the first, so the data can depend on the number of rounds. */
    for (i = 0; i < plain_size; ++i)
        plain[i] = (u8)((next_random() % 5 ? plain[(i * 3) % 500] + (i >> 9) : next_random() >> 7) & 0x7F);
    size = pack();
    put(size);
    put(checksum(packed, size));
    put(unpack(size));
    /* Equal checksums cancel out, so a correct round trip writes 0. */
    put(checksum(unpacked, plain_size) ^ checksum(plain, plain_size));
}

/* Runs all of the above, and returns how many bytes it wrote. */
u32 run_programs(u8* to, u32 rounds) {
    /* Each round starts over at `to` with the same seed and overwrites the last one's output.
       rounds must be at least 1, as `out` is set inside the loop. */
    for (; rounds; --rounds) {
        out = to;
        seed = 0x2545F491;
        texts();
        jumps();
        recursion();
        floats();
        odd_addresses();
        packing();
    }
    /* One round calls put 28 times, which makes 112 bytes. */
    return (u32)(out - to);
}

/* --- addresses of labels ------------------------------------------------------------------------------------------- */

static __attribute__((noinline)) u32 walk_labels(u32 steps) {
    /* Addresses of labels are an extension of GNU C. From value 1 the first jump goes to turn,
       which makes 8; then 8 % 3 = 2 picks mix. */
    static const void* const places[] = {&&add, &&turn, &&mix, &&end};
    u32 value = 1;
next:
    /* Counts down before the jump, so mix adds the number of steps that are left. */
    if (!steps--) goto end;
    goto* places[value % 3];
add:
    value += 7;
    goto next;
turn:
    value = value << 3 | value >> 29;
    goto next;
mix:
    value = value * 2654435761u + steps;
    goto next;
end:
    return value;
}
u32 run_labels(u8* to) {
    out = to;
    put(walk_labels(1000));
    return 4;
}
