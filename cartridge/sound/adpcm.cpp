/*
 * Compresses 16-bit samples into frames of 9 bytes, a header and sixteen values of four bits.
 * encode pads the sound to whole frames, fits eight predictors to all of it, has them written as
 * the integer rows that decoding uses, and then tries every row with every scale on each frame,
 * keeping the attempt with the least squared error. Frames must be encoded in order, since each
 * starts from the last two decoded samples of the one before.
 */
#include "cartridge/sound/adpcm.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

namespace cartridge {
namespace {

// Stands for 1.0, so products with the book have 11 fraction bits. The shift by 11 in encode_frame
// must change with it.
constexpr s32 one = 2048; // in the book
constexpr s32 group = 8, frame = Adpcm::frame_samples;
// A predictor's number gets the lower four bits of a frame's header, so there is room for 16 at
// most.
constexpr size_t predictor_count = 8;

/// How alike samples are to themselves and to those one and two places before, as sums of products: [i][j] is that of
/// the samples i and j places back.
struct Likeness {
    double sums[3][3]{};

    // Sums of several frames can simply be added, so a predictor can be fitted to a whole group
    // without going over its samples again.
    void add(const Likeness& other) {
        for (u32 i = 0; i < 3; ++i)
            for (u32 j = 0; j < 3; ++j) sums[i][j] += other.sums[i][j];
    }
    // The squared error of the prediction over all samples, multiplied out so that only the sums
    // are needed. With last = 1 and second_last = 0 it is sums[0][0] - 2 * sums[0][1] +
    // sums[1][1], the squared steps between neighbours.
    double error(const Predictor& p) const {
        const double weights[]{1, -p.last, -p.second_last};
        double sum = 0;
        for (u32 i = 0; i < 3; ++i)
            for (u32 j = 0; j < 3; ++j) sum += weights[i] * weights[j] * sums[i][j];
        return sum;
    }
    /// The best predictor, kept from ringing: an error must die away.
    Predictor solve() const {
        // Least squares for two unknowns. The added 1 keeps the determinant from being zero in
        // silence: there a = c = 1 and b = 0, and both weights become 0.
        const double a = sums[1][1] + 1, b = sums[1][2], c = sums[2][2] + 1;
        const double determinant = a * c - b * b;
        Predictor p{(sums[0][1] * c - sums[0][2] * b) / determinant, (sums[0][2] * a - sums[0][1] * b) / determinant};
        // second_last comes first, because the bound for last depends on it: at -0.9 last may
        // reach 0.99 * 1.9 = 1.881, at 0.5 only 0.495.
        p.second_last = std::clamp(p.second_last, -0.97, 0.97);
        const double limit = 0.99 * (1 - p.second_last);
        p.last = std::clamp(p.last, -limit, limit);
        return p;
    }
};

std::vector<Predictor> choose_predictors(std::span<const s16> samples) {
    // Counts whole frames only, so the samples must be a multiple of 16, as encode makes them; the
    // loop below would otherwise index past the end.
    std::vector<Likeness> frames(samples.size() / frame);
    for (size_t i = 2; i < samples.size(); ++i)
        for (u32 j = 0; j < 3; ++j)
            for (u32 k = 0; k < 3; ++k) frames[i / frame].sums[j][k] += double(samples[i - j]) * samples[i - k];

    // Start with those of frames all over the sound, and let each become the best for the frames that prefer it.
    std::vector<Predictor> predictors(predictor_count);
    // Takes the middles of eight equal stretches: of 160 frames those numbered 10, 30, 50 and so
    // on up to 150. With fewer than eight frames some are taken twice.
    for (size_t i = 0; i < predictor_count; ++i)
        predictors[i] = frames[frames.size() * (2 * i + 1) / (2 * predictor_count)].solve();
    for (u32 round = 0; round < 12; ++round) {
        std::vector<Likeness> followers(predictor_count);
        for (const Likeness& f : frames) {
            const auto best = std::ranges::min_element(predictors, {}, [&](const Predictor& p) { return f.error(p); });
            followers[size_t(best - predictors.begin())].add(f);
        }
        // A predictor that no frame prefers, or only silent ones, keeps its weights for the next
        // round.
        for (size_t i = 0; i < predictor_count; ++i)
            if (followers[i].sums[0][0] > 0) predictors[i] = followers[i].solve();
    }
    return predictors;
}

struct Attempt {
    double error = 0;
    std::array<u8, 9> bytes{};
    std::array<s16, frame> decoded{};
};

/// Encodes a frame as the decoder will see it, so that errors don't add up.
Attempt encode_frame(const s16* samples, s16 second_last, s16 last, const std::array<s16, 16>& row, u8 predictor,
                     s32 scale) {
    Attempt result;
    // Scale 3 with predictor 5 gives 0x35.
    result.bytes[0] = u8(scale << 4 | predictor);
    std::array<s32, group> values;
    for (s32 i = 0; i < frame; ++i) {
        const s32 in_group = i % group;
        // The book reaches only eight samples ahead, so the second half starts afresh from the
        // decoded samples 6 and 7.
        if (in_group == 0 && i > 0) second_last = result.decoded[size_t(i) - 2], last = result.decoded[size_t(i) - 1];
        s64 sum = s64(row[size_t(in_group)]) * second_last + s64(row[size_t(in_group) + 8]) * last;
        // A value added earlier in the group goes on sounding like a last sample would, so the
        // row's second half serves for it too: for the fourth sample, the first value is weighted
        // with row[10] and the third with row[8].
        for (s32 j = 0; j < in_group; ++j) sum += s64(row[size_t(8 + in_group - 1 - j)]) * values[size_t(j)];

        const double missing = (samples[i] - double(sum) / one) / (1 << scale);
        // Four bits hold -8 to 7. What is cut off here counts as error, so that a larger scale
        // wins.
        const s32 value = std::clamp(s32(std::lround(missing)), -8, 7);
        values[size_t(in_group)] = value * (1 << scale);
        // The error must be measured on what decoding yields, with its rounding down and its
        // clipping, not on the ideal sum.
        const s64 decoded = (sum + s64(values[size_t(in_group)]) * one) >> 11;
        result.decoded[size_t(i)] = s16(std::clamp<s64>(decoded, -32768, 32767));
        const double error = samples[i] - result.decoded[size_t(i)];
        result.error += error * error;
        // The first of two values goes into the upper half of the byte. The masking turns -1 into
        // 15; the bytes start at zero, so or-ing is enough.
        result.bytes[size_t(1 + i / 2)] |= u8((value & 15) << (i % 2 ? 0 : 4));
    }
    return result;
}

} // namespace

std::vector<std::array<s16, 16>> Adpcm::book() const {
    std::vector<std::array<s16, 16>> rows;
    for (const Predictor& p : predictors) {
        // Runs the predictor on a lone 1 in either place and notes how it dies away. With last =
        // 0.5 and second_last = 0.25, row[0] is 512 and row[8] 1024, then row[1] is 256 and row[9]
        // 1024.
        double from_second_last[2]{1, 0}, from_last[2]{0, 1}; // after each step: the last two
        std::array<s16, 16>& row = rows.emplace_back();
        for (size_t i = 0; i < group; ++i) {
            for (double* both : {from_second_last, from_last}) {
                const double next = p.last * both[1] + p.second_last * both[0];
                both[0] = both[1];
                both[1] = next;
            }
            row[i] = s16(std::lround(from_second_last[1] * one));
            row[i + 8] = s16(std::lround(from_last[1] * one));
        }
    }
    return rows;
}

Adpcm encode(std::span<const s16> input) {
    std::vector<s16> samples(input.begin(), input.end());
    // 17 samples become 32.
    samples.resize((samples.size() + frame - 1) / frame * frame);

    Adpcm result;
    result.predictors = choose_predictors(samples);
    const auto book = result.book();
    s16 second_last = 0, last = 0;
    for (size_t start = 0; start < samples.size(); start += frame) {
        Attempt best;
        best.error = std::numeric_limits<double>::infinity();
        // Scales go up to 12 because -8 * 4096 is already -32768, the lowest sample. Among equal
        // errors the first attempt stays, so silence gets predictor 0 and scale 0.
        for (size_t predictor = 0; predictor < book.size(); ++predictor)
            for (s32 scale = 0; scale <= 12; ++scale)
                if (Attempt attempt =
                        encode_frame(&samples[start], second_last, last, book[predictor], u8(predictor), scale);
                    attempt.error < best.error)
                    best = attempt;
        result.frames.insert(result.frames.end(), best.bytes.begin(), best.bytes.end());
        result.decoded.insert(result.decoded.end(), best.decoded.begin(), best.decoded.end());
        second_last = best.decoded[frame - 2];
        last = best.decoded[frame - 1];
    }
    return result;
}

} // namespace cartridge
