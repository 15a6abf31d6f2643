/*
 * Plays songs and effects and judges them both by the samples that come out and by the driver's
 * state. Test code runs inside the console through play. There, listen clears the shared buffer of
 * heard samples, lets time pass and returns the loudness; tone and cents_above then examine the
 * same buffer, so they describe the latest listening. Songs of the tests' own are compiled from
 * notes and written over the cartridge's first one, which song number 0 then plays. The last tests
 * use a bare machine instead and call the driver and the output filter directly.
 */
#include "cartridge/sound/songs.hpp"
#include "game/menus/menu_controls.hpp"
#include "game/sound/driver/playing.hpp"
#include "game/sound/driver/tick.hpp"
#include "game/sound/music_tracks.hpp"
#include "game/sound/output_filter.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/stage/options.hpp"
#include "platform/clock.hpp"
#include "tests/support/sounding_console.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <set>

using namespace game;
using cartridge::Bytes;

namespace cartridge {
Bytes song_bank();
Bytes effect_bank();
Bytes effect_table();
} // namespace cartridge

namespace {

struct Sound : testing::Test {
    // The samples heard belong to the class and not to this object. That lets the helpers below be
    // static, so that lambdas without captures can call them.
    SoundingConsole console;

    void play(const std::function<void()>& code) { console.play(code); }

    // --- what is heard -----------------------------------------------------------------------------------------------

    struct Levels {
        double left, right;
        // This adds two levels, not their powers, so it serves for ratios and rough thresholds.
        double both() const { return left + right; }
    };
    /// How loud it is while that time passes.
    static Levels listen(double seconds) {
        SoundingConsole::heard.clear();
        SoundingConsole::listen(seconds);
        // The sums of the squares are kept here first; they become levels in the return.
        Levels levels{};
        const auto& heard = SoundingConsole::heard;
        for (size_t i = 0; i < heard.size(); i += 2) {
            levels.left += double(heard[i]) * heard[i];
            levels.right += double(heard[i + 1]) * heard[i + 1];
        }
        const double pairs = double(heard.size() / 2);
        return {std::sqrt(levels.left / pairs), std::sqrt(levels.right / pairs)};
    }

    /// How much there is of a tone in what was heard last.
    static double tone(double frequency) {
        const auto& heard = SoundingConsole::heard;
        const double step = 2 * std::numbers::pi * frequency / SoundingConsole::rate, count = double(heard.size() / 2);
        double real = 0, imaginary = 0;
        for (size_t i = 0; i < heard.size() / 2; ++i) {
            // The window fades both ends to zero. Without it, a tone whose periods don't fit the
            // listening time would spill over into the neighbouring frequencies and blur the
            // search for the loudest one.
            const double window = 1 - std::cos(2 * std::numbers::pi * double(i) / count);
            real += window * heard[2 * i] * std::cos(step * double(i));
            imaginary += window * heard[2 * i] * std::sin(step * double(i));
        }
        return std::hypot(real, imaginary) / count;
    }
    /// By how many cents the tone that was heard is higher than that frequency.
    static int cents_above(double frequency) {
        // The search covers 60 cents either way in steps of 2; for 440 that is up to about 455.5.
        // In silence no level exceeds 0, so -100 is returned, which fails any comparison with a
        // value near 0.
        int loudest = -100;
        double level = 0;
        for (int cents = -60; cents <= 60; cents += 2)
            if (const double now = tone(frequency * std::exp2(cents / 1200.0)); now > level)
                level = now, loudest = cents;
        return loudest;
    }

    // --- songs of the test's own -------------------------------------------------------------------------------------

    static constexpr cartridge::Instrument organ{
        .name = "organ", .wave = cartridge::flute, .envelope = {1, 127, 0, 127, 0, 127, 4}, .volume = 100};

    /// Puts a song in the place of the cartridge's first one.
    static void put(const Bytes& song) {
        const std::span<const u8> old = trelix::get_rom_image();
        std::vector<u8> image(old.begin(), old.end());
        std::ranges::copy(song, image.begin() + cartridge::songs_place.value);
        trelix::release_rom_image(std::move(image));
        song_starts[0] = cartridge::songs_place;
        song_ends[0] = cartridge::songs_place + u32(song.size());
    }
    // At a tempo of 240 a quarter lasts 0.25 seconds and a whole note one second. The handle
    // returned is the one that playing the song has left in song_handle.
    static u32 start(const char* notes, u8 tempo = 240) {
        put(cartridge::compile({tempo, {{organ, notes}}, {}}));
        EXPECT_TRUE(sound_play_song(0, 127, 64, 0));
        return song_handle;
    }
    // The reference is to the channel and not to the sound. Once the sound has ended, the same
    // channel may carry another one, so the handle should be looked up anew then.
    static SoundChannel& channel_of(u32 handle) {
        for (SoundChannel& channel : SoundChannels())
            if (channel.handle == handle) return channel;
        throw std::runtime_error("the sound has ended");
    }
};

// Numbers in the cartridge's data have their highest byte first: 0, 0, 1, 2 is 258. The first byte
// is widened before its shift, as 0x80 and above would otherwise run into the sign of an int.
static u32 word(const Bytes& bytes, size_t place) {
    return u32(bytes[place]) << 24 | u32(bytes[place + 1]) << 16 | u32(bytes[place + 2]) << 8 | bytes[place + 3];
}
static void put_word(Bytes& bytes, size_t place, size_t value) {
    for (size_t i = 0; i < 4; ++i) bytes[place + i] = u8(value >> (24 - 8 * i));
}

/// The same bank with so many waves, its own ones over and over. Their table lies at the end, with a pointer to it
/// behind the header.
static Bytes with_waves(const Bytes& bank, u32 count) {
    constexpr size_t wave_count = decltype(SoundBank::wave_count)::offset, header = sizeof(SoundBank);
    const u32 old_count = word(bank, wave_count);
    Bytes changed = bank;
    // The old table of wave pointers directly follows the header. It is emptied, and its first
    // word then receives the pointer to the new table.
    std::ranges::fill_n(changed.begin() + header, 4 * old_count, u8(0));
    put_word(changed, wave_count, count);
    // Each table is appended at a multiple of four, and its distance from the bank's start is
    // written into the word at pointer.
    const auto append_table = [&](size_t pointer, size_t old_table, size_t size) {
        while (changed.size() % 4) changed.push_back(0);
        put_word(changed, pointer, changed.size());
        for (u32 i = 0; i < count; ++i) {
            // Entries repeat in order: of three old waves, number 4 is number 1 again. They are
            // read from the untouched bank, because inserting may move the bytes of the changed
            // one.
            const auto old = bank.begin() + s64(old_table + i % old_count * size);
            changed.insert(changed.end(), old, old + s64(size));
        }
    };
    append_table(header, header, 4);
    // The tunings have one byte for each wave, so they must grow along with the waves.
    for (const size_t tuning : {decltype(SoundBank::semitones)::offset, decltype(SoundBank::fractions)::offset})
        append_table(tuning, word(bank, tuning), 1);
    return changed;
}

// --- songs -----------------------------------------------------------------------------------------------------------

TEST_F(Sound, SongsHaveTheirNotesAtTheirTimes) {
    play([] {
        start("a4/4 r c5 g3 |"); // a second
        SoundingConsole::listen(0.06);
        // The waits of a round add up to one second, which is the song's length. So the windows
        // stay at the same places in each round: the first note from 0 to 0.2, the rest from 0.3
        // to 0.4, the others from 0.5 and 0.75. A song that ran too fast or slow would drift out
        // of them.
        for (u32 round = 0; round < 3; ++round) {
            EXPECT_GT(listen(0.2).both(), 1000);
            EXPECT_NEAR(cents_above(440), 0, 4);
            SoundingConsole::listen(0.1);
            EXPECT_LT(listen(0.1).both(), 1) << "the rest";
            SoundingConsole::listen(0.1);
            listen(0.2);
            EXPECT_NEAR(cents_above(523.25), 0, 4);
            SoundingConsole::listen(0.05);
            listen(0.2);
            EXPECT_NEAR(cents_above(196), 0, 4);
            SoundingConsole::listen(0.05);
        }
    });
}

TEST_F(Sound, SongsDoWhatTheyAreTold) {
    play([] {
        const u32 song = start("a4/1 |");
        const Levels before = listen(0.5);
        EXPECT_NEAR(before.left, before.right, before.left * 0.1);

        EXPECT_TRUE(sound_song_set_volume(64));
        // The first listening after a change is thrown away, so that what was already on its way
        // to the output isn't measured. The same is done after the changes below.
        listen(0.1);
        // Half the volume gives 0.5 * 0.5 = 0.25 of the level.
        EXPECT_NEAR(listen(0.3).both() / before.both(), 0.25, 0.03) << "loudness goes by the square";
        EXPECT_EQ(sound_song_get_volume(), 64);
        sound_song_set_volume(128);

        EXPECT_TRUE(sound_song_set_pan(0));
        listen(0.1);
        EXPECT_LT(listen(0.2).right, before.right / 50);
        EXPECT_TRUE(sound_song_set_pan(64));
        EXPECT_EQ(sound_song_get_pan(), 64);

        snd_handle_set_pitch(song, 7);
        listen(0.1);
        listen(0.4);
        // Seven semitones above a4 are 440 * 2^(7/12) = 659.26.
        EXPECT_NEAR(cents_above(659.26), 0, 4);

        snd_handle_pause(song);
        SoundingConsole::listen(0.1);
        EXPECT_LT(listen(0.2).both(), 1);
        snd_handle_resume(song);
        SoundingConsole::listen(0.1);
        EXPECT_GT(listen(0.2).both(), 1000);

        music_fade_out();
        // The track is forgotten at once, although its song can still be heard fading below.
        EXPECT_EQ(current_track, no_track);
        // A braced list is evaluated from left to right, so these are three successive tenths of a
        // second.
        const double fading[]{listen(0.1).both(), listen(0.1).both(), listen(0.1).both()};
        EXPECT_GT(fading[0], fading[1]);
        EXPECT_GT(fading[1], fading[2]);
        EXPECT_GT(fading[2], 10);
        SoundingConsole::listen(0.1);
        EXPECT_FALSE(sound_song_is_active());
        EXPECT_EQ(snd_count_playing(of_songs), 0);
        EXPECT_LT(listen(0.2).both(), 1);
        // With no song playing there is nothing to set, and the request is refused.
        EXPECT_FALSE(sound_song_set_volume(100));
    });
}

TEST_F(Sound, AnotherSongTakesOverAtOnce) {
    play([] {
        const SoundingConsole::Television television;
        start("a4/1 |");
        for (const s32 fade : {0, 1000}) {
            for (u32 i = 0; i < 10; ++i) vesperin::yield_self();
            // The long fade is still under way when the next song is asked for. That must cut it
            // short instead of waiting for its end. In this second round song 1 takes over from
            // itself.
            if (fade != 0) sound_song_stop(fade);
            const u32 old = song_handle;
            const u64 begin = platform::nanoseconds();
            EXPECT_TRUE(sound_play_song(1, 127, 64, 0));
            // This measures real time and not the console's, since it is the caller who would be
            // held up.
            EXPECT_LT(double(platform::nanoseconds() - begin) / 1e9, 0.2) << fade;
            // When the call returns, the old song must be gone and the new one already be running.
            EXPECT_EQ(snd_handle_count(old), 0) << fade;
            EXPECT_GT(snd_handle_count(song_handle), 10) << fade;
        }
    });
}

TEST_F(Sound, SongsStartAtMarkers) {
    play([] {
        // The marker takes the bytes of the rest before the second note.
        const std::vector<u32> commands = cartridge::command_routines();
        // A command's byte in a stream is 0x80 plus its place in the table of routines, so the
        // place is looked up rather than written down here.
        const auto marker = std::ranges::find(commands, address_of<snd_cmd_marker>) - commands.begin();
        Bytes song = cartridge::compile({240, {{organ, "a4/4 r c5/2 |"}}, {}});
        const std::array<u8, 3> rest{96, 0, 48}, nine{u8(0x80 + marker), 9, 0};
        // Both sequences have three bytes, so nothing behind them moves and the song's offsets
        // stay right. The compiled song has to contain the rest in just this form, or the search
        // would find no place to write to.
        std::ranges::copy(nine, std::ranges::search(song, rest).begin());
        put(song);
        const Ptr<SongHeader> buffer(0x8037EC00);
        // Starting at a marker takes a song that is already in memory, so it is read there by
        // hand.
        sound_rom_read(song_starts[0], buffer.as<u8>(), u32(song.size()));
        const struct {
            u8 marker;
            double frequency;
        } cases[]{{9, 523.25}, {10, 440}, {9, 523.25}};
        for (const auto& c : cases) {
            const u32 handle = snd_start_song_at_marker(buffer, c.marker);
            SoundingConsole::listen(0.05);
            listen(0.15);
            EXPECT_NEAR(cents_above(c.frequency), 0, 6) << int(c.marker);
            snd_handle_stop(handle, 0);
            SoundingConsole::listen(0.1);
        }
    });
}

// --- effects ---------------------------------------------------------------------------------------------------------

constexpr u16 alarm = 96, door = 39, step = 0;

TEST_F(Sound, EffectsPlayOnTheirChannels) {
    play([] {
        // Every call begins and ends in silence, so each level belongs to one sound alone. The
        // channel must also report itself free again after the stop.
        const auto loudness = [](u16 sound, s32 volume, s32 pan) {
            EXPECT_TRUE(sound_play(3, sound, volume, pan, 0));
            EXPECT_TRUE(sound_channel_is_active(3));
            const Levels levels = listen(0.25);
            sound_stop(3, 0);
            SoundingConsole::listen(0.1);
            EXPECT_FALSE(sound_channel_is_active(3));
            EXPECT_LT(listen(0.1).both(), 1);
            return levels;
        };
        const Levels middle = loudness(alarm, 127, 64);
        EXPECT_GT(middle.both(), 1000);
        EXPECT_NEAR(middle.left, middle.right, middle.left * 0.1);
        // The level goes by the square of the volume here too: 64 / 127 squared is about 0.25.
        EXPECT_NEAR(loudness(alarm, 64, 64).both() / middle.both(), 0.25, 0.03);
        EXPECT_GT(loudness(alarm, 127, 10).left, 3 * loudness(alarm, 127, 10).right);
        EXPECT_GT(loudness(alarm, 127, 120).right, 3 * loudness(alarm, 127, 120).left);

        // Another sound takes the channel over, one on another channel joins in, and a song plays on below.
        start("a3/1 |");
        sound_play(3, door, 127, 64, 0);
        sound_play(3, alarm, 127, 64, 0);
        sound_play(5, step, 127, 64, 0);
        SoundingConsole::listen(0.05);
        // The alarm has replaced the door on channel 3 and the step plays on channel 5, which
        // makes two. The song is counted apart, and stopping the effects must not touch it.
        EXPECT_EQ(snd_count_playing(of_effects), 2);
        EXPECT_TRUE(sound_song_is_active());
        sound_stop_effects(0);
        SoundingConsole::listen(0.05);
        EXPECT_EQ(snd_count_playing(of_effects), 0);
        EXPECT_TRUE(sound_song_is_active());
    });
}

TEST_F(Sound, ImportantEffectsTakeTheChannelsOfOthers) {
    play([] {
        SoundDriver& driver = *sound_driver;
        const s32 voices = driver.channel_count - SoundDriver::voiceless_channels;
        // Every channel with a voice is filled, with importances of 10, 11, 12 and 13 in turn.
        for (s32 i = 0; i < voices; ++i) EXPECT_NE(snd_start_effect(door, 127, 128, false, 10 + i % 4), 0u);
        // An importance of 9 is below all that play, so nothing gives way. The next one has 10,
        // which equals the least, and that is enough to take a channel.
        EXPECT_EQ(snd_start_effect(alarm, 127, 128, false, 9), 0u);
        const u32 handle = snd_start_effect(alarm, 127, 128, false, 10);
        ASSERT_NE(handle, 0u);
        // Importance 10 was given to every fourth sound. With 16 voices those are 0, 4, 8 and 12,
        // and the last of them is 16 - 4. This needs a number of voices that is a multiple of
        // four.
        EXPECT_EQ(pointer_to(channel_of(handle)) - driver.channels_with_voice, voices - 4) << "the last of the least";
        // One sound went and one came, so the number is as before.
        EXPECT_EQ(snd_count_playing(of_effects), voices);

        // With songs on all channels there is no room at all.
        for (SoundChannel& channel : SoundChannels()) channel.effects = null;
        EXPECT_EQ(snd_start_effect(alarm, 127, 128, false, 1000), 0u);
    });
}

TEST_F(Sound, RequestsAreRefusedOrTakenToTheirRange) {
    play([] {
        // Channels go from 0 to 17, so 18 is the first that doesn't exist, just as sound_count is
        // the first number without a sound.
        EXPECT_FALSE(sound_play(18, alarm, 127, 64, 0));
        EXPECT_FALSE(sound_play(0, u16(sound_count), 127, 64, 0));
        EXPECT_FALSE(sound_play_song(20, 127, 64, 0));
        EXPECT_FALSE(sound_channel_is_active(18));
        EXPECT_FALSE(sound_channel_set_volume(0, 100)) << "nothing plays there";
        EXPECT_EQ(snd_count_playing(of_effects | of_songs), 0);

        sound_play(0, door, 127, 64, 0);
        // The reference stays on the channel while the sound plays, so each check below reads what
        // the request before it has changed.
        const SoundChannel& channel = channel_of(channel_handles[0]);
        // Volumes above 256 aren't held at the limit but reduced by 257: 257 becomes 0 and 300
        // becomes 43.
        for (const auto& [volume, scale] : {std::pair(257, 0), {300, 43}, {128, 128}}) {
            EXPECT_TRUE(sound_channel_set_volume(0, u16(volume)));
            EXPECT_EQ(channel.volume_scale, scale);
        }
        // Pitches, in contrast, stop at an octave up or down.
        for (const auto& [pitch, taken] : {std::pair(20.0f, 12.0f), {-20.0f, -12.0f}, {3.5f, 3.5f}}) {
            sound_channel_set_pitch(0, pitch);
            EXPECT_EQ(channel.pitch_offset, taken);
        }
        const struct {
            u16 mode;
            s32 pan, scale;
        } pans[]{{0, 127, 224}, {0, 1, 32}, {0, 64, 128}, {4, 127, 255}, {4, 0, 0}, {4, 1, 3}, {2, 64, 129}};
        for (const auto& p : pans) {
            // The mode comes before the pan, so that the scale read afterwards is the result of
            // both.
            sound_set_output_mode(p.mode);
            sound_channel_set_pan(0, p.pan);
            EXPECT_EQ(channel.pan_scale, p.scale) << p.mode << ' ' << p.pan;
        }
        // The tempo is held between 1 and 256.
        for (const auto& [scale, taken] : {std::pair(0, 1), {300, 256}, {77, 77}}) {
            snd_handle_set_tempo(channel_handles[0], scale);
            EXPECT_EQ(channel.tempo_scale, taken);
        }
        // The master level is the volume with a low byte of 0xFF, so 1 gives 0x1FF and 127 gives
        // 0x7FFF. Volume 0 is true silence, and 128 is taken as 127.
        for (const auto& [volume, level] : {std::pair(0, 0), {1, 0x1FF}, {127, 0x7FFF}, {128, 0x7FFF}}) {
            sound_set_effect_master_volume(u16(volume));
            EXPECT_EQ(snd_get_master_volume(of_effects), u32(level));
        }
    });
}

/// The title's whole tune, with the menus' sounds over it, at the volumes that a new game has.
TEST_F(Sound, SampleCartridgeIsAsLoudAsOtherGames) {
    play([] {
        // Decibels are counted from the greatest level that 16 bits can hold, so they are
        // negative: a level of 3277 is -20.
        const auto decibels = [](double level) { return 20 * std::log10(level / 32768); };
        options_block_init();
        music_fade_out(); // as at boot: no track plays
        music_track_start(title_track, options->music_level);
        EXPECT_NEAR(decibels(listen(65).left), -20, 2);

        constexpr double beat = 60 / 104.0;
        SoundingConsole::listen(20 * beat);
        SoundingConsole::heard.clear();
        // Sixty sounds at three quarters of a beat last 45 beats, about 26 seconds. With that
        // spacing they meet the tune at changing places within the beat.
        for (s32 i = 0; i < 60; ++i) {
            // If one branch of a conditional is void, the other must be too, so the cursor sound's
            // result is cast away.
            i % 3 == 0 ? play_choice_sound() : i % 3 == 1 ? play_back_sound() : void(play_cursor_sound());
            SoundingConsole::listen(0.75 * beat);
        }
        s32 loudest = 0;
        // The peak matters here and not the mean, because clipping strikes single samples. The
        // widening lets -32768 become 32768, which a 16-bit number can't hold.
        for (const s16 sample : SoundingConsole::heard) loudest = std::max(loudest, std::abs(s32(sample)));
        EXPECT_NEAR(decibels(loudest), -3, 2) << "more would be clipped, as would the game's louder moments";
    });
}

/// As they are heard at full volume: at once, as loud as they are in truth, and each with a length of its own.
TEST_F(Sound, WeaponsSoundLikeThemselves) {
    constexpr struct {
        const char* name;
        u16 shot;
        double decibels, seconds; // of its first tenth of a second; until a thirtieth of its level is left
    } weapons[]{{"hand gun", 28, -14, 0.28},
                {"repeater", 29, -15, 0.12},
                {"scatter gun", 30, -12, 0.55},
                {"launcher", 62, -16, 0.95},
                {"quiet gun", 34, -25, 0.1}};
    play([&] {
        for (const auto& weapon : weapons) {
            SCOPED_TRACE(weapon.name);
            SoundingConsole::heard.clear();
            sound_play(0, weapon.shot, 127, 64, 0);
            SoundingConsole::listen(1.5);
            // A block is five milliseconds, fine enough to place the attack; 1.5 seconds make
            // about 300 blocks.
            constexpr size_t block = SoundingConsole::rate / 200;
            std::vector<double> levels; // of each two hundredth of a second
            for (size_t i = 0; i + block <= SoundingConsole::heard.size() / 2; i += block) {
                double sum = 0;
                for (size_t k = i; k < i + block; ++k) sum += std::pow(SoundingConsole::heard[2 * k] / 32768.0, 2);
                levels.push_back(std::sqrt(sum / block));
            }
            const auto loudest = std::ranges::max_element(levels);
            // A thirtieth of the loudest level is about 30 decibels below it.
            const auto is_heard = [&](double level) { return level > *loudest / 30; };
            const auto first = std::ranges::find_if(levels, is_heard);
            // Searching backwards and taking base gives the place behind the last block that is
            // heard, so last - first is the number of blocks. From block 4 up to and including 59
            // that is 56, or 0.28 seconds.
            const auto last = std::find_if(levels.rbegin(), levels.rend(), is_heard).base();
            // Nine blocks are 45 milliseconds; the attack may then take another five blocks, or 25
            // milliseconds.
            EXPECT_LE(first - levels.begin(), 9) << "it comes late";
            EXPECT_LE(loudest - first, 5) << "it has no attack";
            EXPECT_NEAR(double(last - first) / 200, weapon.seconds, 0.2 * weapon.seconds);
            double energy = 0;
            // Twenty blocks are a tenth of a second. Levels can't be averaged as they are, so
            // their squares are, which is why the logarithm below is multiplied by 10 and not by
            // 20.
            for (auto level = first; level < first + 20; ++level) energy += *level * *level / 20;
            EXPECT_NEAR(10 * std::log10(energy), weapon.decibels, 2);
        }
    });
}

TEST_F(Sound, PlacesGoOnWithoutSeamsUntilTheyAreStopped) {
    constexpr u16 wind = 100, hum = 101, water = 113;
    play([] {
        for (const u16 sound : {wind, hum, water}) {
            SCOPED_TRACE(sound);
            sound_play(0, sound, 127, 64, 0);
            // The first second is left out, as a sound's beginning isn't a seam.
            SoundingConsole::listen(1);
            std::vector<s32> steps; // the greatest change of the slope in each second: a click has a great one
            for (int second = 0; second < 12; ++second) {
                SoundingConsole::heard.clear();
                EXPECT_GT(listen(1).left, 300);
                const auto& heard = SoundingConsole::heard;
                s32 greatest = 0;
                // This is the second difference of the left side: a steady slope such as 10, 20,
                // 30 gives 0, a jump such as 0, 0, 1000 gives 1000.
                for (size_t i = 4; i < heard.size(); i += 2)
                    greatest = std::max(greatest, std::abs(heard[i] - 2 * heard[i - 2] + heard[i - 4]));
                steps.push_back(greatest);
            }
            std::ranges::sort(steps);
            // The worst second is compared with the median one, so each sound sets its own
            // measure, however rough it is. A seam that falls in a few of the twelve seconds
            // raises the last entry but hardly the middle one.
            EXPECT_LT(steps.back(), 2 * steps[steps.size() / 2]);
            sound_stop(0, 32);
            SoundingConsole::listen(1);
            // After the fade it has to be entirely silent, not merely quiet.
            EXPECT_EQ(listen(1).left, 0);
        }
    });
}

TEST_F(Sound, ComesInGoodTime) {
    play([] {
        start("a4/1 |");
        const s32 before = audio_frame_count;
        u32 least = ~0u, most = 0; // that waits after a retrace, in samples
        for (u32 i = 0; i < 120; ++i) {
            // A little more than a sixtieth of a second passes each time, so the moment of
            // measuring moves on slowly against the retraces instead of hitting the same spot.
            SoundingConsole::listen(1.01 / 60);
            // The length is in bytes, and a pair of 16-bit samples has four.
            const u32 waiting = osAiGetLength_trelix() / 4;
            least = std::min(least, waiting);
            most = std::max(most, waiting);
        }
        // At least 60 milliseconds must be waiting, and at most 110. More would protect better
        // against gaps but delay every effect by as much.
        EXPECT_GT(least, SoundingConsole::rate * 6 / 100) << "a busy machine would leave gaps";
        EXPECT_LT(most, SoundingConsole::rate * 11 / 100) << "effects would come late";
        EXPECT_NEAR(audio_frame_count - before, 120, 1);
    });
}

// --- room ------------------------------------------------------------------------------------------------------------

TEST_F(Sound, SongsMayFillTheirRoom) {
    play([] {
        Bytes song = cartridge::compile({240, {{organ, "a4/4 c5 e a |"}}, {}});
        constexpr size_t notes = decltype(SongHeader::notes)::offset;
        const auto table = song.begin() + word(song, notes);
        // The table of streams has one pointer of four bytes for each channel. It is copied before
        // the resize, which may move the song's bytes and make the iterator useless.
        const Bytes streams(table, table + 4 * word(song, decltype(SongHeader::channel_count)::offset));
        song.resize(SongHeader::room);
        // The table is moved to the last bytes of the room. A song that was cut even slightly
        // short on loading would lose its streams and stay silent.
        std::ranges::copy(streams, song.end() - s64(streams.size()));
        put_word(song, notes, song.size() - streams.size());
        put(song);
        EXPECT_TRUE(sound_play_song(0, 127, 64, 0));
        EXPECT_GT(listen(0.2).both(), 1000);
    });
}

/// All sound has one heap. Cartridges may have banks and an echo for which there is just room on the console.
TEST_F(Sound, LargeBanksAndALongEchoFindRoom) {
    std::vector<u8> image = SoundingConsole::sample_sounds();
    const auto put_waves = [&](CartridgeOffset place, const Bytes& bank, u32 count) {
        std::ranges::copy(with_waves(bank, count), image.begin() + place.value);
    };
    // The banks grow through their tables; the waves themselves are shared by repeated entries.
    put_waves(song_bank_place, cartridge::song_bank(), 1000);
    put_waves(effect_bank_place, cartridge::effect_bank(), 400);
    trelix::release_rom_image(std::move(image));
    // It is static because the lambda below captures nothing, yet the comparison takes it by
    // reference.
    static constexpr s32 long_echo = 0x4000;
    effect_presets[1u].value()->length = long_echo;
    effect_presets[2u].value()->length = 2 * long_echo; // which must not take the voices' room
    play([] {
        synth_set_fx_preset(1);
        // The effect must have got its whole length and not a shortened one.
        EXPECT_EQ(synthesizer->effect_bus->effect->length, long_echo);
        start("a4/1 |");
        EXPECT_GT(listen(0.5).both(), 1000);
        sound_stop_everything(0);
        SoundingConsole::listen(3); // until the echo is over
        EXPECT_TRUE(sound_play(4, 1, 127, 64, 0));
        EXPECT_GT(listen(0.5).both(), 100);

        constexpr u32 far = 0x1000; // more than a buffer has
        s32 fetched = 0;
        // Each step lies farther on than a buffer reaches, so every lookup needs another buffer.
        // The loop ends when none is to be had, and the count tells how many the heap had room
        // for.
        for (u32 data = song_samples_place.value; dma_cache_lookup(data, 1); data += far) ++fetched;
        EXPECT_GE(fetched, 32) << "voices would fall silent when all play";
    });
}

// --- damage ----------------------------------------------------------------------------------------------------------

TEST_F(Sound, DamagedSongsPlayWhatIsWhole) {
    play([] {
        const Bytes whole = cartridge::compile({240, {{organ, "a4/4 c5 e a |"}}, {{organ, "x...x...x...x... |"}}});
        const struct {
            const char* name;
            size_t place;
            Bytes bytes;
            // This tells whether part of the song can still be heard in spite of the damage. If
            // not, it must have ended as well and not go on silently.
            bool has_more = false;
        } cases[]{
            {"more channels than there are", decltype(SongHeader::channel_count)::offset, {0x7F, 0xFF, 0xFF, 0xFF}},
            {"streams that lie nowhere", decltype(SongHeader::notes)::offset, {0x90, 0, 0, 0}},
            {"instruments that lie nowhere", decltype(SongHeader::instruments)::offset, {0x90, 0, 0, 0}},
            {"envelopes that lie nowhere", decltype(SongHeader::envelopes)::offset, {0x90, 0, 0, 0}, true},
            {"an end in the middle of nothing", decltype(SongHeader::master)::offset, {0x7F, 0xFF, 0, 0}, true},
        };
        for (const auto& c : cases) {
            // Each case starts from a whole song, so damages don't add up.
            Bytes song = whole;
            std::ranges::copy(c.bytes, song.begin() + s64(c.place));
            put(song);
            sound_play_song(0, 127, 64, 0);
            SoundingConsole::listen(0.1);
            EXPECT_EQ(listen(0.2).both() > 1, c.has_more) << c.name;
            EXPECT_EQ(snd_count_playing(of_songs) > 0, c.has_more) << c.name;
        }

        song_ends[0] = song_starts[0] + 0xE404;
        EXPECT_FALSE(sound_play_song(0, 127, 64, 0)) << "it would lie on all other sound";
        // The end now lies before the start, so there is no sensible size to read.
        song_ends[0] = CartridgeOffset{0};
        EXPECT_FALSE(sound_play_song(0, 127, 64, 0));

        // Starting puts a song again and so also restores the end that was changed above.
        start("a4/1 |");
        EXPECT_GT(listen(0.2).both(), 1000) << "a whole one still plays";
    });
}

// The variable's presence is what counts, not its value. With it, 120 rounds become 24000.
static u32 rounds(u32 count) { return std::getenv("KESTRUN_LONG_TESTS") ? 200 * count : count; }

TEST_F(Sound, StreamsOfAnyBytesEndOrGoOn) {
    play([&] {
        // The seed is fixed and this generator is laid down by the standard, so a round that fails
        // will fail again in the same way.
        std::minstd_rand random(5);
        for (u32 round = 0; round < rounds(120); ++round) {
            Bytes song = cartridge::compiled_song(round % 5 ? cartridge::quiet_tune : cartridge::title_tune);
            const size_t from = round % 4 == 0 ? 0 : sizeof(SongHeader); // headers are often refused at once
            // Odd rounds change up to 400 bytes and even ones up to 20. Few changes leave most of
            // the song playable, so the driver gets further into it.
            const u32 changes = 1 + random() % (round % 2 ? 400 : 20);
            for (u32 i = 0; i < changes; ++i) song[from + random() % (song.size() - from)] = u8(random());
            put(song);
            sound_play_song(0, 127, 64, 0);
            // In every third round the same damaged song is also started from a random marker,
            // whether it has one or not.
            if (round % 3 == 0) snd_start_song_at_marker(Ptr<SongHeader>(0x8037EC00), u8(random()));
            SoundingConsole::heard.clear(); // hours of it
            const u64 begin = platform::nanoseconds();
            SoundingConsole::listen(0.5);
            // Half a second of sound may take two real seconds. A stream that keeps the driver
            // busy without letting time pass would exceed that.
            ASSERT_LT(double(platform::nanoseconds() - begin) / 1e9, 2) << round;
            sound_stop_everything(0);
            SoundingConsole::listen(0.05);
            // Whatever the bytes were, stopping must end the song, or later rounds would run out
            // of channels.
            ASSERT_EQ(snd_count_playing(of_songs), 0) << round;
        }
        start("a4/1 |");
        EXPECT_GT(listen(0.2).both(), 1000) << "the driver is as good as new";
    });
}

TEST_F(Sound, BanksAndEffectTablesMayHoldAnyBytes) {
    play([] {
        std::minstd_rand random(7);
        // The heap's end is remembered here and restored in every round, because setting up the
        // same bank over and over would otherwise use the heap up.
        const Ptr<u8> heap_end = sound_heap->current;
        const Bytes bank = cartridge::effect_bank(), table = cartridge::effect_table();
        const auto put_damaged = [&](const Bytes& whole, u32 place, u32 most_changes) {
            Bytes bytes = whole;
            // The number of changes may also be 0, so now and then a whole bank or table is set
            // up.
            for (u32 i = random() % most_changes; i > 0; --i) bytes[random() % bytes.size()] = u8(random());
            write_bytes(place, bytes);
        };
        const Ptr<SoundBank> effect_bank(0x80376C00);
        const Ptr<EffectTable> effect_table(0x80362400);
        for (u32 round = 0; round < rounds(100); ++round) {
            sound_heap->current = heap_end;
            put_damaged(bank, effect_bank.address, 100);
            // A bank that is marked as set up would be skipped, and a random byte may have hit
            // that mark. So it is cleared after the damage, as the table's is below.
            effect_bank->flags = 0;
            snd_bank_setup(effect_bank, effect_samples_place);
            put_damaged(table, effect_table.address, 60);
            effect_table->is_set_up = 0;
            snd_effects_setup(effect_table);
            snd_table_set_bank(effect_table, effect_bank);
            for (u16 channel = 0; channel < 18; ++channel)
                sound_play(channel, u16(random() % 200), 127, s32(random() % 128), s32(random() % 128));
            SoundingConsole::listen(0.2);
            // All voices must be done before the next round, which writes over the bank that they
            // play from.
            sound_stop_effects(0);
            SoundingConsole::listen(0.15); // voices let go of their samples
            ASSERT_EQ(snd_count_playing(of_effects), 0) << round;
        }
    });
}

// --- the driver's odds and ends --------------------------------------------------------------------------------------

TEST(SoundDriver, KeepsToItsLimits) {
    const GameMachine machine;
    audio_heap_setup(GameMachine::scratch<u8>(), 0x20000);
    // Sizes are held between 64 and 1024.
    for (const auto& [size, taken] : {std::pair(10, 64), {100, 100}, {5000, 1024}}) {
        snd_ring_create(size);
        EXPECT_EQ(sound_driver->ring_size, taken);
    }
    snd_ring_create(64);
    EXPECT_FALSE(snd_handle_pause(0));
    // A ring of 64 takes 63 requests, as one place stays free to tell a full ring from an empty
    // one. Nothing empties it here, so the 64th is refused. Handle 0 was refused above and took no
    // place.
    for (u32 i = 1; i <= 63; ++i) EXPECT_TRUE(snd_handle_pause(i));
    EXPECT_FALSE(snd_handle_pause(64));

    sound_driver->random_state = 0x12345678;
    std::set<s32> numbers;
    // From -50 to 50 there are 101 numbers. A thousand draws should meet nearly all of them, so 90
    // leaves room for chance.
    for (u32 i = 0; i < 1000; ++i) numbers.insert(snd_random(100));
    EXPECT_GE(*numbers.begin(), -50);
    EXPECT_LE(*numbers.rbegin(), 50);
    EXPECT_GT(numbers.size(), 90u);

    for (const double octaves : {-2.0, -0.5, 0.0, 0.25, 1.0})
        EXPECT_NEAR(snd_pitch_ratio(float(octaves)), std::exp2(octaves), 0.0005);
}

static void set_up_twice(const Bytes& bytes) {
    const GameMachine machine;
    audio_heap_setup(GameMachine::scratch<u8>(0x40000), 0x1000);
    const auto bank = GameMachine::scratch<SoundBank>();
    write_bytes(bank.address, bytes);
    snd_bank_setup(bank, CartridgeOffset{0x1000});
    for (s32 i = 0; i < bank->wave_count; ++i) ASSERT_TRUE(bank->waves[i]) << i;
    const WaveTable& wave = *bank->waves[1].value();
    // The value is copied because wave refers to the bank itself and would show a second change.
    const u32 data = wave.data;
    // The setup has added the place of the samples, 0x1000, to what was an offset.
    EXPECT_GT(data, 0x1000u);
    EXPECT_NEAR(bank->tunings[1], -57, 0.01) << "a4 sounds as recorded";
    snd_bank_setup(bank, CartridgeOffset{0x1000});
    // Adding that place a second time would send the voice to the wrong samples.
    EXPECT_EQ(wave.data, data);
    EXPECT_EQ(snd_get_default_bank(), bank);
}

TEST(SoundDriver, SetsBanksUpOnce) {
    const Bytes bank = cartridge::effect_bank();
    // The second bank has the same number of waves, but its tables are reached through the pointer
    // at the end, so both layouts are tried. The count is taken from its lowest byte, which
    // suffices below 256.
    for (const Bytes& same : {bank, with_waves(bank, bank[decltype(SoundBank::wave_count)::offset + 3])})
        set_up_twice(same);
}

// --- the output filter -----------------------------------------------------------------------------------------------

TEST(OutputFilter, MakesMonoAndFilters) {
    const GameMachine machine;
    sound_driver->channel_count = 1;
    sound_driver->channels = GameMachine::scratch<SoundChannel>(0x1000);
    // A channel with notes counts as playing, and this address merely has to be other than null.
    sound_driver->channels->notes = Ptr<u8>(0x80700000);
    const auto buffer = GameMachine::scratch<s16>();
    const auto filter = [&](s16 left, s16 right) {
        buffer[0] = left;
        buffer[1] = right;
        // The buffer holds a single pair, which is filtered in place. What the filter remembers
        // carries over from call to call.
        sound_output_filter(buffer, 1);
        return std::pair<s32, s32>(buffer[0], buffer[1]);
    };
    using Pair = std::pair<s32, s32>;
    EXPECT_EQ(filter(100, -301), Pair(100, -301));
    sound_set_output_mode(1);
    // The mean of 100 and -301 is -100.5, which is rounded down to -101; an ordinary division
    // would give -100.
    EXPECT_EQ(filter(100, -301), Pair(-101, -101));
    sound_channel_set_pan(0, 0);
    sound_driver->channels->notes = null;
    EXPECT_EQ(filter(100, -301), Pair(100, -301)) << "nothing plays";
    sound_driver->channels->notes = Ptr<u8>(0x80700000);

    // A step passes the low-pass presets in the end, and leaves nothing behind the others.
    sound_set_output_mode(2);
    sound_set_filter_enabled(1);
    for (u16 preset = 0; preset < filter_preset_count; ++preset) {
        sound_set_filter_preset(preset);
        sound_set_filter_set(preset + 2);
        Pair last;
        // The filter needs time to settle, and after 2000 equal pairs just the steady part is
        // left. The sides have opposite signs, so any mixing of their memories would show as a
        // smaller result.
        for (u32 i = 0; i < 2000; ++i) last = filter(10000, -10000);
        // The first three presets let a steady input through, multiplied by the gain. The others
        // remove it.
        const double expected = preset < 3 ? 10000 * filter_gain : 0;
        EXPECT_NEAR(last.first, expected, 30) << preset;
        EXPECT_NEAR(last.second, -expected, 30) << preset;
    }

    // What would be too loud stays at the limit.
    filter_gain = 100;
    sound_set_filter_set(0);
    s32 highest = 0;
    // The input swings from one extreme to the other, which together with the gain goes far beyond
    // 16 bits. The result has to stop at 0x7FFF exactly and not wrap round to the other sign.
    for (u32 i = 0; i < 100; ++i) highest = std::max(highest, filter(i % 2 ? 30000 : -30000, 0).first);
    EXPECT_EQ(highest, 0x7FFF);
}

} // namespace
