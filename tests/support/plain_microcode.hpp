/// The audio microcode once more, a sample at a time and as plainly as it can be said: what rsp/audio.cpp is measured
/// against, in its results and in its speed.
#pragma once

#include "rsp/audio.hpp"

#include <algorithm>
#include <array>

class PlainMicrocode {
public:
    std::array<u8, 0x1000> memory{}; // in the console's order
    // Each 32-bit word lies here with its bytes reversed, hence the ^ 3 in read and write.
    u8* guest;

    explicit PlainMicrocode(u8* g) : guest(g) {}

    void execute(u32 w0, u32 w1) {
        // Places count from 0x4F0 and may pass the end of memory; whoever uses them wraps them to
        // 12 bits.
        const u32 code = w0 >> 24, first = place(w0), second = place(w1 >> 16), third = place(w1);
        const s16 value = s16(w0);
        switch (code) {
        case 0x01: return decode(w0, w1, third);
        // A size of 0 counts as 1, which clear then rounds up to 16 bytes; move does likewise.
        case 0x02: return clear(first, std::max(1u, w1 & 0xFFFF));
        case 0x03: return mix_voice(w0 >> 16 & 1, value, w1);
        case 0x04: return read(first, w1, w0 >> 12 & 0xFFF);
        case 0x05: return resample(w0, w1 >> 30, w1 >> 14 & 0xFFFF, place(w1 >> 2), w1 & 3 ? 0x660 : 0x4F0);
        case 0x06: return write(first, w1, w0 >> 12 & 0xFFF);
        case 0x09: return set_volume(w0 >> 16 & 6, value, w1);
        case 0x0A: return move(first, second, std::max(1u, w1 & 0xFFFF));
        // Loads the coefficients that decode looks up at 0x3F0.
        case 0x0B: return read(0x3F0, w1, w0 & 0xFFFF);
        case 0x0C: return mix(second, third, value);
        case 0x0D: return interleave();
        case 0x0F: loop_state = w1; return;
        }
    }

private:
    // They take 0x170 bytes, which is the distance from one buffer to the next: 0x4F0 and 0x660,
    // 0x9D0 and 0xB40.
    static constexpr u32 samples = 184;
    u32 loop_state = 0;

    static u32 place(u32 offset) { return 0x4F0 + (offset & 0xFFF); }
    static s16 saturate(s64 value) { return s16(std::clamp<s64>(value, -32768, 32767)); }

    s16 get(u32 at) const { return s16(memory[at & 0xFFF] << 8 | memory[(at + 1) & 0xFFF]); }
    void put(u32 at, s16 value) {
        memory[at & 0xFFF] = u8(value >> 8);
        memory[(at + 1) & 0xFFF] = u8(value);
    }
    void read(u32 to, u32 from, u32 size) {
        // The mask aligns the guest address to 8 bytes and drops the top byte, so callers may pass
        // a whole command word, as decode's state is.
        for (u32 i = 0; i < size; ++i) memory[(to + i) & 0xFFF] = guest[((from & 0xFFFFF8) + i) ^ 3];
    }
    void write(u32 from, u32 to, u32 size) {
        for (u32 i = 0; i < size; ++i) guest[((to & 0xFFFFF8) + i) ^ 3] = memory[(from + i) & 0xFFF];
    }

    void clear(u32 to, u32 size) {
        for (u32 i = 0; i < (size + 15) / 16 * 16; ++i) memory[(to + i) & 0xFFF] = 0;
    }
    void move(u32 from, u32 to, u32 size) {
        // Each block is read whole before it is written. If the target lies 16 bytes behind the
        // source, the first block is therefore repeated all the way.
        for (u32 block = 0; block < size; block += 16) {
            std::array<u8, 16> bytes;
            for (u32 i = 0; i < 16; ++i) bytes[i] = memory[(from + block + i) & 0xFFF];
            for (u32 i = 0; i < 16; ++i) memory[(to + block + i) & 0xFFF] = bytes[i];
        }
    }

    // Output begins with the 16 samples before it, from the state, the loop's state or zeros; new
    // ones follow behind these 32 bytes. Each round takes 9 bytes and gives 16 samples, even if
    // fewer are left to do.
    void decode(u32 state, u32 w1, u32 output) {
        u32 input = 0x4F0 + (w1 >> 12 & 15);
        if (w1 >> 28 & 1) clear(output, 32);
        else read(output, w1 >> 29 & 1 ? loop_state : state, 32);
        for (s32 left = w1 >> 16 & 0xFFF; left > 0; left -= 32) {
            const u8 header = memory[input++ & 0xFFF];
            const u32 book = 0x3F0 + 32 * (header & 15);
            for (u32 group = 0; group < 2; ++group) {
                // The new samples go 32 bytes behind output, so these are the two just before
                // them, in the second group too.
                const s64 second_last = get(output + 28), last = get(output + 30);
                std::array<s64, 8> values;
                for (u32 i = 0; i < 8; ++i) {
                    const u8 both = memory[(input + i / 2) & 0xFFF];
                    const s32 value = i % 2 ? both & 15 : both >> 4;
                    // Four bits with a sign, times a power of two: with a header of 0x30, 15 means
                    // -1 and becomes -8.
                    values[i] = (value < 8 ? value : value - 16) * (1 << std::min(header >> 4, 12));
                }
                input += 4;
                for (u32 i = 0; i < 8; ++i) {
                    // Coefficients are in 2048ths. The second row of the book also weighs the
                    // group's earlier values, the nearest with its first entry: for i = 3, values
                    // 2, 1, 0 take entries 0, 1, 2.
                    s64 sum = get(book + 2 * i) * second_last + get(book + 16 + 2 * i) * last + values[i] * 2048;
                    for (u32 j = 0; j < i; ++j) sum += get(book + 16 + 2 * (i - 1 - j)) * values[j];
                    put(output + 32 + 2 * i, saturate(sum >> 11));
                }
                output += 16;
            }
        }
        // Output has moved on with each group, so these are the last 16 samples. They go to state
        // even if the loop's state was read.
        write(output, state, 32);
    }

    // Positions count 0x8000 to a sample, so that is the pitch which changes nothing. The state
    // holds the four samples before the input and the fraction of the position.
    void resample(u32 state, u32 flags, u32 pitch, u32 input, u32 output) {
        if (flags) clear(0xFA0, 16);
        else read(0xFA0, state, 16);
        for (u32 i = 0; i < 4; ++i) put(input - 8 + 2 * i, get(0xFA0 + 2 * i));
        // Copied first, since the output may lie over the input. The pitch stays below two
        // samples, so 184 steps and the four taps end within 376.
        std::array<s16, 376> all;
        for (u32 i = 0; i < all.size(); ++i) all[i] = get(input - 8 + 2 * i);
        u32 position = u16(get(0xFA8));
        for (u32 i = 0; i < samples; ++i, position += pitch) {
            // Rounds to the nearest of 257 rows: a fraction of 0x4000 takes row 128, and 0x7FFF
            // takes row 256.
            const auto& row = rsp::interpolation[((position & 0x7FFF) + 64) / 128];
            s64 sum = 0x2000;
            for (u32 tap = 0; tap < 4; ++tap) sum += all[position / 0x8000 + tap] * row[tap];
            put(output + 2 * i, saturate(sum >> 14));
        }
        for (u32 i = 0; i < 4; ++i) put(0xFA0 + 2 * i, all[position / 0x8000 + i]);
        put(0xFA8, s16(position & 0x7FFF));
        write(0xFA0, state, 16);
    }

    // Selector 6 sets the first side's start and both gains; 4 sets the second side's target and
    // rate, lower ones the first side's. mix_voice reads them there.
    void set_volume(u32 selector, s16 value, u32 pair) {
        const u32 to = selector < 4 ? 0xFE0 : 0xFE6;
        put(selector == 6 ? 0xFF0 : to, value);
        put(selector == 6 ? 0xFEC : to + 2, s16(pair >> 16));
        put(selector == 6 ? 0xFEE : to + 4, s16(pair));
    }

    void mix(u32 input, u32 output, s64 gain) {
        for (u32 step = 0; step < 2 * samples; step += 16) {
            std::array<s16, 8> sums;
            for (u32 i = 0; i < 8; ++i) {
                const s64 old = get(output + step + 2 * i), added = get(input + step + 2 * i);
                // The gain is in 32768ths: 100 and 1000 at 0x4000 give 600. All eight sums come
                // before the first is stored, as the buffers may overlap.
                sums[i] = saturate((old * 0x10000 + 0x8000 + 2 * added * gain) >> 16);
            }
            for (u32 i = 0; i < 8; ++i) put(output + step + 2 * i, sums[i]);
        }
    }

    void interleave() {
        for (u32 i = 0; i < samples; ++i) {
            put(0x4F0 + 4 * i, get(0x9D0 + 2 * i));
            put(0x4F2 + 4 * i, get(0xB40 + 2 * i));
        }
    }

    void mix_voice(bool is_new, s16 right_start, u32 state) {
        // The 80 bytes hold both sides' volumes, targets and rates, and the gains, so a voice that
        // goes on replaces what set_volume has put there. The starts lie behind them and count for
        // a new voice only.
        if (!is_new) read(0xFA0, state, 80);
        const std::array<s16, 2> starts{get(0xFF0), right_start};
        const std::array<s64, 2> gains{std::max<s64>(get(0xFEC), -32767), std::max<s64>(get(0xFEE), -32767)};
        for (u32 side = 0; side < 2; ++side) {
            const u32 volumes = 0xFA0 + 32 * side, block = 0xFE0 + 6 * side;
            const s64 target = s64(get(block)) * 0x10000;
            const s64 rate = s64(get(block + 2)) * 0x10000 + u16(get(block + 4));
            const auto limited = [&](s64 volume) {
                // The target is a floor for a falling volume and a ceiling for a rising one.
                return rate < 0 ? std::max(volume, target) : std::min(volume, target);
            };
            for (u32 i = 0; i < samples; ++i) {
                // Eight volumes take turns, each moving by the full rate every eight samples. From
                // 0 with a rate of 8, they start as 1 to 8, and the first then becomes 9. As 184
                // is a multiple of 8, the next call begins with the first again.
                const u32 whole = volumes + i % 8 * 2, fraction = whole + 16;
                s64 volume = s64(get(whole)) * 0x10000 + u16(get(fraction));
                if (is_new && i < 8) volume = limited(starts[side] * s64(0x10000) + rate * (i + 1) / 8);
                for (u32 wet = 0; wet < 2; ++wet) {
                    // Four buffers: both sides dry at 0x9D0 and 0xB40, then both wet at 0xCB0 and
                    // 0xE20. Voices add to what is there, so clear them before the first one.
                    const u32 output = 0x9D0 + 0x170 * side + 0x2E0 * wet + 2 * i;
                    const s64 gain = saturate(((volume >> 16) * gains[wet] + 0x4000) >> 15);
                    put(output, saturate(get(output) + ((get(0x4F0 + 2 * i) * gain + 0x4000) >> 15)));
                }
                volume = limited(volume + rate);
                put(whole, s16(volume >> 16));
                put(fraction, s16(volume));
            }
        }
        write(0xFA0, state, 80);
    }
};
