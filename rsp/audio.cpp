/*
 * Runs the RSP's audio tasks: aspMain copies the command list from guest memory window by window
 * and gives each command to Microcode::execute, which chooses the work by the top byte. Commands
 * pass sound to each other through fixed places in the data memory, so the list's order matters: a
 * code book has to be read before decoding, and set_volume has to precede the new voice it is for.
 * What a voice needs for its next sub-frame goes back to guest memory at an address from the
 * command, while loop_state is kept in a static member.
 */
#include "rsp/audio.hpp"

#include "rsp/data_memory.hpp"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <span>

namespace rsp {
namespace {

// 23 steps of 16 bytes make 368 bytes. resample, mix, interleave and mix_voice work on this fixed
// length, while clear, move and decode take a size from the command.
constexpr u32 sub_frame_steps = 23, sub_frame_size = sub_frame_steps * Samples::size; // a buffer of 184 samples

// Where things lie in the data memory. Commands count from the first buffer.
enum Place : u32 {
    // The window's 320 bytes end at 0x3F0, exactly where the code book begins, so it can't grow
    // without moving what follows.
    command_window = 0x2B0,
    code_book = 0x3F0,
    buffers = 0x4F0,
    second_buffer = buffers + sub_frame_size,
    // The four outputs of mix_voice lie 0x170 bytes apart, which is sub_frame_size. It counts from
    // dry_left to reach them, so they have to stay adjacent and in this order.
    dry_left = 0x9D0,
    dry_right = 0xB40,
    wet_left = 0xCB0,
    wet_right = 0xE20,
    state = 0xFA0, // of the command that runs
    task_data = 0xFF0,
    task_data_size = 0xFF4,

    // The volumes for the next voice are kept where the envelope mixer's state ends.
    left_target = 0xFE0,
    // A rate takes four bytes, read as one word from an address that four doesn't divide; the
    // right side's target follows directly at 0xFE6.
    left_rate = 0xFE2,
    right_target = 0xFE6,
    right_rate = 0xFE8,
    dry_gain = 0xFEC,
    wet_gain = 0xFEE,
    // Shares its address with task_data, so aspMain has to read that before the first command
    // runs. It lies just past the 80 bytes of mixer state, which end at 0xFEF, and so isn't kept
    // with a voice.
    left_start = 0xFF0,
};
constexpr u32 command_window_size = 320;

struct Command {
    u32 w0, w1;

    // Takes `width` bits, fewer than 32, from bit `first` upward: with w0 = 0x04170123, high(12,
    // 12) is 0x170.
    u32 high(u32 first, u32 width) const { return w0 >> first & ((1u << width) - 1); }
    u32 low(u32 first, u32 width) const { return w1 >> first & ((1u << width) - 1); }
};

// Drops the top byte and the lowest three bits, which leaves an offset into guest memory in
// multiples of eight: 0x80123457 becomes 0x123450.
constexpr u32 guest_address(u32 word) { return word & 0xFFFFF8; }

s16 saturate(s32 value) { return s16(std::clamp<s32>(value, -0x8000, 0x7FFF)); }

/// A sample times a gain whose one is 0x8000.
s32 scale(s16 sample, s16 gain) { return (sample * gain + 0x4000) >> 15; }

class Microcode {
public:
    Microcode(u8* g, DataMemory d) : guest(g), memory(d) {}

    // False for an unknown top byte, and then nothing has been changed.
    bool execute(Command command) {
        switch (command.w0 >> 24) {
        case 0x01: decode(command); break;
        case 0x02: clear(command); break;
        case 0x03: mix_voice(command); break;
        case 0x04: memory.read(place(command.w0), guest, guest_address(command.w1), command.high(12, 12)); break;
        case 0x05: resample(command); break;
        case 0x06: memory.write(place(command.w0), guest, guest_address(command.w1), command.high(12, 12)); break;
        case 0x09: set_volume(command); break;
        case 0x0A: move(command); break;
        case 0x0B: memory.read(code_book, guest, guest_address(command.w1), command.high(0, 16)); break;
        case 0x0C: mix(command); break;
        case 0x0D: interleave(); break;
        // Only notes the address; a later decode with bit 29 of its second word set starts from
        // the samples there.
        case 0x0F: loop_state = guest_address(command.w1); break;
        case 0x00:
        case 0x07:
        case 0x08:
        case 0x0E: break; // it has no filter
        default: return false;
        }
        return true;
    }

private:
    // Offset 0x4E0, for example, leads to 0x9D0, which is dry_left.
    static u32 place(u32 offset) { return buffers + (offset & 0xFFF); }

    /// Both work on whole steps, and on one at least.
    void clear(Command command) const {
        const u32 to = place(command.w0), size = std::max(1u, command.low(0, 16));
        for (u32 i = 0; i < size; i += Samples::size) memory.store(to + i, {});
    }
    void move(Command command) const {
        const u32 from = place(command.w0), to = place(command.w1 >> 16), size = std::max(1u, command.low(0, 16));
        // Goes upward one step at a time, so if the target begins inside the source, later steps
        // copy what earlier ones have written.
        for (u32 i = 0; i < size; i += Samples::size) memory.store(to + i, memory.load(from + i));
    }

    // --- sound data --------------------------------------------------------------------------------------------------

    /// What a frame of sound data is decoded with. A value reaches into the samples after it, weighed by the second row
    /// of coefficients; `reach` is that row with the value's own weight before it.
    struct Predictor {
        static constexpr u32 fraction_bits = 11;

        Samples older, newer; // weights of the two samples before
        std::array<s16, 2 * Samples::count> reach;
        s32 highest_weight, weight_of_values;

        void load(DataMemory memory, u32 number) {
            const u32 from = code_book + 2 * Samples::size * number;
            older = memory.load(from);
            newer = memory.load(from + Samples::size);
            reach.fill(0);
            // The row becomes seven zeros, 2048 and the eight weights of `newer`. Read from index
            // 7 - n, it gives value n no effect on the lanes before it, its full weight in lane n,
            // and the weights of `newer` in those after.
            reach[Samples::count - 1] = 1 << fraction_bits;
            std::ranges::copy(newer.values, reach.begin() + Samples::count);
            highest_weight = 0;
            weight_of_values = 1 << fraction_bits;
            each_lane(
                [&](u32 i) { highest_weight = std::max(highest_weight, std::abs(older[i]) + std::abs(newer[i])); });
            each_lane([&](u32 i) { weight_of_values += std::abs(newer[i]); });
        }

        /// Whether all sums fit 32 bits, as they do for any but the strangest sounds.
        bool is_tame(s32 highest_value) const {
            // The bound for the worst lane: both earlier samples at 0x8000 in size, and all eight
            // values at their highest with every weight counted as positive. Only then may predict
            // use 32-bit sums, which give the same result as 64-bit ones.
            return s64(0x8000) * highest_weight + s64(highest_value) * weight_of_values <=
                   std::numeric_limits<s32>::max();
        }

        template <class Sum> Samples predict(const Samples& values, s16 second_last, s16 last) const {
            std::array<Sum, Samples::count> sums;
            // The first product is widened before the addition, because two products of 2^30 each
            // would already overflow 32 bits.
            each_lane([&](u32 i) { sums[i] = Sum(older[i] * second_last) + newer[i] * last; });
            for (u32 from = 0; from < Samples::count; ++from) {
                // Works out all eight lanes at once: instead of waiting for the sample before it,
                // each lane takes the share of every earlier value directly.
                const s16* const weights = &reach[Samples::count - 1 - from];
                each_lane([&](u32 i) { sums[i] += weights[i] * values[from]; });
            }
            Samples samples;
            each_lane([&](u32 i) { samples[i] = s16(std::clamp<Sum>(sums[i] >> fraction_bits, -0x8000, 0x7FFF)); });
            return samples;
        }
    };

    // Each frame takes nine bytes, a header and sixteen 4-bit values, and gives sixteen samples.
    // The frame before the first one is put at the output's start, so new samples begin 32 bytes
    // after it. The size is rounded up to whole frames: 368 bytes take twelve.
    void decode(Command command) const {
        constexpr u32 frame_size = 2 * Samples::size;
        u32 input = buffers + command.low(12, 4), output = place(command.w1);
        const u32 decoder_state = guest_address(command.w0);

        if (command.low(28, 1)) {
            memory.store(output, {});
            memory.store(output + Samples::size, {});
        } else {
            memory.read(output, guest, command.low(29, 1) ? loop_state : decoder_state, frame_size);
        }
        Samples last = memory.load(output + Samples::size);
        std::array<Predictor, 16> predictors;
        u32 loaded = 0; // a bit for each
        for (u32 done = 0; done < command.low(16, 12); done += frame_size) {
            const u8 header = memory.byte(input++);
            Predictor& predictor = predictors[header % 16];
            // Predictors are taken from the code book when a header first names them, so each is
            // prepared at most once in a command.
            if (!(loaded >> header % 16 & 1)) predictor.load(memory, header % 16);
            loaded |= 1 << header % 16;
            const s16 scale = s16(1 << std::min(header >> 4, 12)); // more doesn't fit a sample
            // A value is -8 to 7 times the scale, so 8 * scale is the largest size it can have. At
            // the highest scale, 4096, that is 32768, and -32768 still fits a sample.
            const bool is_tame = predictor.is_tame(8 * scale);
            for (u32 half = 1; half <= 2; ++half) {
                Samples values;
                for (u32 i = 0; i < Samples::count; i += 2) {
                    const u8 both = memory.byte(input++);
                    values[i] = s16((s8(both) >> 4) * scale);
                    // Shifting the low half up first lets the shift back extend its sign. The byte
                    // 0x9F gives -7 and then -1; at a scale of 8 that is -56 and -8.
                    values[i + 1] = s16((s8(both << 4) >> 4) * scale);
                }
                last = is_tame ? predictor.predict<s32>(values, last[6], last[7])
                               : predictor.predict<s64>(values, last[6], last[7]);
                output += Samples::size;
                // `output` trails one step behind what is stored, so after the loop it points at
                // the last whole frame, which is the state for next time. With a size of zero that
                // is the frame loaded above.
                memory.store(output + Samples::size, last);
            }
        }
        memory.write(output, guest, decoder_state, frame_size);
    }

    /// The state holds the last four samples, and how far behind the second of them the next place lies.
    void resample(Command command) const {
        constexpr u32 taps = 4, fraction_bits = 15, row_shift = fraction_bits - std::countr_zero(interpolation_steps);
        // A pitch of 0x8000 takes one input sample for each output sample; 0x4000 takes half of
        // one and so plays an octave lower.
        const u32 resampler_state = guest_address(command.w0), pitch = command.low(14, 16);
        const u32 input = place(command.low(2, 12)) - 2 * taps;
        const u32 output = command.low(0, 2) ? second_buffer : buffers;

        if (command.low(30, 2)) memory.store(state, {});
        else memory.read(state, guest, resampler_state, Samples::size);
        // The kept samples go directly before the new input, so that the curve runs on across the
        // border between sub-frames. This has to happen before the input is copied below.
        for (u32 i = 0; i < taps; ++i) memory.set_half(input + 2 * i, memory.half(state + 2 * i));
        u32 position = memory.half(state + 2 * taps);

        // Below a pitch of two, 184 outputs move at most 368 samples ahead, which 46 steps hold;
        // the last step is for the taps beyond. As this is a copy, the output may overwrite the
        // input.
        std::array<Samples, 2 * sub_frame_steps + 1> samples; // the highest pitch needs two for each
        for (u32 i = 0; i < samples.size(); ++i) samples[i] = memory.load(input + i * Samples::size);
        const auto around = [&](u32 place) { return samples[0].values.data() + (place >> fraction_bits); };

        for (u32 i = 0; i < sub_frame_size; i += Samples::size) {
            std::array<s32, Samples::count> sums;
            for (s32& sum : sums) {
                const u32 fraction = position % (1 << fraction_bits);
                const s16* const taken = around(position);
                // Rounds to the nearest row. A fraction close to one rounds up to the row after
                // the last step, which is why the table has interpolation_steps + 1 rows.
                const auto& weights = interpolation[(fraction + (1 << row_shift) / 2) >> row_shift];
                sum = taken[0] * weights[0] + taken[1] * weights[1] + taken[2] * weights[2] + taken[3] * weights[3];
                position += pitch;
            }
            Samples resampled;
            each_lane([&](u32 lane) {
                resampled[lane] = saturate((sums[lane] + (1 << interpolation_bits >> 1)) >> interpolation_bits);
            });
            memory.store(output + i, resampled);
        }

        // Keeps the four samples around the next place and only the fraction of the position,
        // since the whole part is already in the choice of samples.
        for (u32 i = 0; i < taps; ++i) memory.set_half(state + 2 * i, u16(around(position)[i]));
        memory.set_half(state + 2 * taps, u16(position % (1 << fraction_bits)));
        memory.write(state, guest, resampler_state, Samples::size);
    }

    // --- mixing ------------------------------------------------------------------------------------------------------

    void mix(Command command) const {
        // The gain is the low half of the first word: 0x4000 adds half of the source, and 0x8000,
        // being negative, subtracts all of it.
        const u32 from = place(command.w1 >> 16), into = place(command.w1);
        Samples gains;
        gains.values.fill(s16(command.w0));
        for (u32 i = 0; i < sub_frame_size; i += Samples::size) add(into + i, memory.load(from + i), gains);
    }
    void add(u32 into, const Samples& input, const Samples& gains) const {
        Samples output = memory.load(into);
        each_lane([&](u32 i) { output[i] = saturate(output[i] + scale(input[i], gains[i])); });
        memory.store(into, output);
    }

    void interleave() const {
        for (u32 i = 0; i < sub_frame_size; i += Samples::size) {
            const Samples left = memory.load(dry_left + i), right = memory.load(dry_right + i);
            std::array<Samples, 2> both;
            for (u32 half = 0; half < 2; ++half) {
                each_lane<Samples::count / 2>([&](u32 frame) {
                    both[half][2 * frame] = left[half * Samples::count / 2 + frame];
                    both[half][2 * frame + 1] = right[half * Samples::count / 2 + frame];
                });
                // Eight samples of each side fill two steps. The result takes 0x2E0 bytes and ends
                // at 0x7D0, below dry_left, so it doesn't touch what is still to be read.
                memory.store(buffers + 2 * i + half * Samples::size, both[half]);
            }
        }
    }

    // Bit 18 clear sets the left target and rate. Bit 18 set with bit 17 clear sets the right
    // ones. With both set, the left start and the dry and wet gains are set; the right start comes
    // with mix_voice.
    void set_volume(Command command) const {
        const auto set = [&](Place value, Place pair) {
            memory.set_half(value, u16(command.w0));
            memory.set_half(pair, u16(command.w1 >> 16));
            memory.set_half(pair + 2, u16(command.w1));
        };
        if (!command.high(18, 1)) set(left_target, left_rate);
        else if (!command.high(17, 1)) set(right_target, right_rate);
        else set(left_start, dry_gain);
    }

    /// One side's volume on its way to the target, for each lane, in 65536ths.
    struct Ramp {
        std::array<s32, Samples::count> volumes;
        s32 target, rate; // for a step

        Ramp(DataMemory memory, Place target_place, Place rate_place)
            : target(memory.half(target_place) << 16), rate(s32(memory.word(rate_place))) {}

        void start(s16 volume) {
            for (u32 i = 0; i < Samples::count; ++i) {
                // Spreads the first step's change over its eight lanes. From volume 0x1000 with a
                // rate of 0x0800 a step, the lanes begin at 0x1100, 0x1200 and so on to 0x1800,
                // unless the target stops them.
                const s64 moved = (s64(volume) << 16) + s64(rate) * (i + 1) / Samples::count;
                volumes[i] = s32(rate < 0 ? std::max<s64>(moved, target) : std::min<s64>(moved, target));
            }
        }
        // A lane that would reach or pass the target lands exactly on it: 0x7000 plus 0x0800 with
        // a target of 0x7400 gives 0x7400. has_arrived relies on that, as it compares for
        // equality.
        void advance() {
            each_lane([&](u32 i) {
                const s32 volume = volumes[i], next = volume + rate; // on the wrong side of `volume` if it overflowed
                const bool on_its_way = rate < 0 ? next > target && next < volume : next < target && next >= volume;
                volumes[i] = on_its_way ? next : target;
            });
        }
        bool has_arrived() const {
            return std::ranges::all_of(volumes, [&](s32 volume) { return volume == target; });
        }
        Samples gains(s16 part) const {
            Samples gains;
            each_lane([&](u32 i) { gains[i] = s16(scale(s16(volumes[i] >> 16), part)); });
            return gains;
        }

        void load(DataMemory memory, u32 from) {
            // Whole parts and fractions lie in separate steps, so one side's volumes take 32
            // bytes.
            const Samples whole = memory.load(from), fraction = memory.load(from + Samples::size);
            each_lane([&](u32 i) { volumes[i] = whole[i] << 16 | u16(fraction[i]); });
        }
        void store(DataMemory memory, u32 to) const {
            Samples whole, fraction;
            each_lane([&](u32 i) { whole[i] = s16(volumes[i] >> 16); });
            each_lane([&](u32 i) { fraction[i] = s16(volumes[i]); });
            memory.store(to, whole);
            memory.store(to + Samples::size, fraction);
        }
    };

    /// The state holds both sides' volumes, and then what set_volume has left.
    void mix_voice(Command command) const {
        constexpr u32 left_volumes = state, right_volumes = state + 2 * Samples::size, state_size = 80;
        const u32 mixer_state = guest_address(command.w1);
        const bool is_new = command.high(16, 1);

        // This also replaces the targets, rates and gains with those the voice began with, so
        // set_volume has an effect only on a new voice. The ramps have to be made after it, as
        // they read these places.
        if (!is_new) memory.read(state, guest, mixer_state, state_size);
        Ramp left(memory, left_target, left_rate), right(memory, right_target, right_rate);
        if (is_new) {
            left.start(s16(memory.half(left_start)));
            right.start(s16(command.w0));
        } else {
            left.load(memory, left_volumes);
            right.load(memory, right_volumes);
        }

        const auto gain = [&](Place place) { return std::max<s16>(s16(memory.half(place)), -0x7FFF); }; // lest it wraps
        const s16 dry = gain(dry_gain), wet = gain(wet_gain);
        std::array<Samples, 4> gains;
        bool is_moving = true;
        for (u32 i = 0; i < sub_frame_size; i += Samples::size) {
            if (is_moving) {
                gains = {left.gains(dry), right.gains(dry), left.gains(wet), right.gains(wet)};
                // Asked before advancing, so the gains just worked out are already those of the
                // target when this turns false. They then hold for the remaining steps, since
                // advancing from the target stays there.
                is_moving = !left.has_arrived() || !right.has_arrived();
                left.advance();
                right.advance();
            }
            const Samples input = memory.load(buffers + i);
            for (u32 output = 0; output < gains.size(); ++output)
                add(dry_left + output * sub_frame_size + i, input, gains[output]);
        }
        left.store(memory, left_volumes);
        right.store(memory, right_volumes);
        memory.write(state, guest, mixer_state, state_size);
    }

    u8* guest;
    // The const methods store through this, so their const doesn't mean that the data memory stays
    // as it is.
    DataMemory memory;
    static inline u32 loop_state = 0; // kept from task to task
};

/// A cubic curve through the samples.
constexpr auto make_interpolation() {
    std::array<std::array<s16, 4>, interpolation_steps + 1> rows;
    constexpr double one = 1 << interpolation_bits;
    for (u32 step = 0; step <= interpolation_steps; ++step) {
        const double t = double(step) / interpolation_steps;
        // Halfway between the middle samples, the four weights are -0.0625, 0.5625, 0.5625 and
        // -0.0625. At t = 0 everything comes from the second sample, at t = 1 from the third.
        const double before = t * (-1 + t * (2 - t)) / 2, third = t * (1 + t * (4 - 3 * t)) / 2;
        const double after = t * t * (t - 1) / 2;
        auto& row = rows[step];
        // The outer weights are never positive and the third is never negative, so half is taken
        // off or added to round to the nearest when the conversion cuts off the fraction.
        row[0] = s16(before * one - 0.5);
        row[2] = s16(third * one + 0.5);
        row[3] = s16(after * one - 0.5);
        row[1] = s16(one - row[0] - row[2] - row[3]); // so that a constant stays one
    }
    return rows;
}

} // namespace

// Without extern, a constexpr variable would be visible in this source file only.
extern constexpr std::array<std::array<s16, 4>, interpolation_steps + 1> interpolation = make_interpolation();

u32 aspMain(u8* guest_memory, u32) {
    constexpr u32 exit_unhandled = 3;
    const DataMemory memory(vesperin::rsp_data_memory);
    Microcode microcode(guest_memory, memory);

    // Both are copied before any command runs, because set_volume may write the left start over
    // task_data.
    u32 list = memory.word(task_data), remaining = memory.word(task_data_size);
    while (remaining > 0) {
        const u32 size = std::min(remaining, command_window_size);
        memory.read(command_window, guest_memory, guest_address(list), size);
        std::array<Command, command_window_size / sizeof(Command)> commands; // lest they write over each other
        // Bytes that don't make up a whole command are left out: 180 bytes give 22 commands, and
        // the last four are ignored.
        const u32 count = size / sizeof(Command);
        for (u32 i = 0; i < count; ++i) {
            const u32 place = command_window + i * sizeof(Command);
            commands[i] = {memory.word(place), memory.word(place + 4)};
        }
        for (const Command command : std::span(commands).first(count)) {
            if (microcode.execute(command)) continue;
            std::fprintf(stderr, "Unhandled jump target 0x%04X in microcode aspMain, coming from [%s:%d]\n",
                         command.w0 >> 24, "generated/rsp/aspMain", __LINE__);
            std::fprintf(stderr, "Register dump: %08X %08X\n", command.w0, command.w1);
            // Gives up the rest of the list; what the earlier commands wrote stays.
            return exit_unhandled;
        }
        list += size;
        remaining -= size;
    }
    return vesperin::rsp_exit_broke;
}

} // namespace rsp
