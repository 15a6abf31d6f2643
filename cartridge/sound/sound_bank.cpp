/*
 * Runs each maker, compresses the wave it gives and lays out two blocks: a bank of tables, and the
 * compressed frames one after the other. The bank begins with its header and one offset for each
 * wave; the tunings follow, then each wave's loop, book and table. Parts refer to each other by
 * offsets, not by pointers, so these hold while the blocks grow.
 */
#include "cartridge/sound/sound_bank.hpp"

#include "cartridge/sound/adpcm.hpp"
#include "cartridge/sound/blocks.hpp"
#include "game/sound/driver/records.hpp"

#include <cmath>

namespace cartridge {

using game::SoundBank, game::WaveLoop, game::WaveTable;

static Adpcm encode(const Wave& wave) {
    std::vector<s16> samples;
    // Needs samples from -1 to 1, as s16 would not hold more; a peak of 0.9 comes to 29490.
    for (const double sample : wave.samples) samples.push_back(s16(std::lround(sample * 32767)));
    return encode(samples);
}

/// The decoder goes on behind the frame in which a loop begins, and finds that one here.
static u32 put_loop(Block& bank, const Wave& wave, const Adpcm& sound) {
    const u32 loop = bank.align(4);
    bank.put(u32(wave.loop_start));
    bank.put(u32(wave.samples.size()));
    bank.put(s32(-1));
    const auto first = size_t(wave.loop_start) / Adpcm::frame_samples * Adpcm::frame_samples;
    for (size_t i = 0; i < Adpcm::frame_samples; ++i) bank.put(sound.decoded[first + i]);
    return loop;
}

static u32 put_book(Block& bank, const Adpcm& sound) {
    const u32 book = bank.align(8);
    const auto rows = sound.book();
    bank.put(s32(2));
    bank.put(s32(rows.size()));
    for (const auto& row : rows)
        for (const s16 value : row) bank.put(value);
    return book;
}

BankParts make_bank(std::span<MakeWave* const> makers) {
    std::vector<Wave> waves;
    for (MakeWave* make : makers) waves.push_back(make());
    const u32 count = u32(waves.size()), header = sizeof(SoundBank);
    Block bank, samples;
    bank.bytes.resize(header + 4 * count);
    bank.set(0, &SoundBank::wave_count, count);

    // Notes are semitones from a very low C; a wave's tuning takes the note that it sounds at to 0.
    Bytes semitones, fractions;
    for (const Wave& wave : waves) {
        constexpr double a4 = 57, unchanged = 48;
        // A wave at 450 hertz is 0.39 semitones above a4, so its tuning is 48 - 57.39 = -9.39. It
        // is kept as -10 semitones and 78 of 128 parts, because rounding down leaves a fraction
        // that is not negative.
        const double tuning = unchanged - (a4 + 12 * std::log2(wave.frequency / 440));
        semitones.push_back(u8(s8(std::floor(tuning))));
        fractions.push_back(u8((tuning - std::floor(tuning)) * 128));
    }
    bank.set(0, &SoundBank::semitones, bank.put(semitones));
    bank.set(0, &SoundBank::fractions, bank.put(fractions));

    for (u32 i = 0; i < count; ++i) {
        const Adpcm sound = encode(waves[i]);
        // 0 can stand for no loop, since the header is at that offset.
        const u32 loop = waves[i].loop_start == Wave::no_loop ? 0 : put_loop(bank, waves[i], sound);
        const u32 book = put_book(bank, sound), wave = bank.align(4);
        bank.bytes.resize(wave + sizeof(WaveTable));
        bank.set(wave, &WaveTable::data, samples.put(sound.frames));
        bank.set(wave, &WaveTable::length, sound.frames.size());
        bank.set(wave, &WaveTable::kind, u64(game::WaveKind::adpcm));
        bank.set(wave, &WaveTable::loop, loop);
        bank.set(wave, &WaveTable::book, book);
        bank.set(header + 4 * i, wave);
    }
    return {bank.bytes, samples.bytes};
}

} // namespace cartridge
