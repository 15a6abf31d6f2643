/*
 * Exercises the sound driver's stream commands, and the note, envelope and wobble steps that work
 * with the same channel fields, on a small driver of eight channels. Most checks write operand
 * bytes to the start of one scratch stream, call a handler on the first channel with a voice, and
 * compare the bytes consumed and the fields changed. Channel state carries over from call to call
 * within a test, so the order of commands matters there; googletest builds a new fixture for the
 * next test.
 */
#include "game/sound/driver/stream_commands.hpp"

#include "game/sound/driver/playing.hpp"
#include "game/sound/driver/tick.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <numbers>

using namespace game;

namespace {

using Channel = SoundChannel;

struct StreamCommands : testing::Test {
    // Declared first, so it is constructed before the initialisers of the pointers below run, and
    // destroyed after them.
    GameMachine machine;
    const Ptr<u8> stream = GameMachine::scratch<u8>();
    const Ptr<SongHeader> song = GameMachine::scratch<SongHeader>(0x1000);

    StreamCommands() {
        SoundDriver& driver = *sound_driver;
        driver.tick_rate = 60;
        driver.channel_count = 8;
        driver.channels = GameMachine::scratch<Channel>(0x2000);
        driver.channels_with_voice = driver.channels + SoundDriver::voiceless_channels;
        // A fixed seed keeps the random volume draws the same from run to run.
        driver.random_state = 0x12345678;
        for (Channel& channel : SoundChannels()) snd_channel_reset(pointer_to(channel));
        first().song = song;
    }
    static Channel& first() { return *sound_driver->channels_with_voice.value(); }

    /// Runs a command on the first channel; returns how many bytes of operands it took.
    template <auto Command> s32 run(std::initializer_list<u8> operands) const {
        // Operands go to the start of the stream each time, overwriting those of the command
        // before.
        write_bytes(stream.address, {operands.begin(), operands.size()});
        // The handler returns the position after its operands, so the difference is the count
        // consumed.
        return callback<Command>(pointer_to(first()), stream) - stream;
    }
};

TEST_F(StreamCommands, SetWhatNotesAreLike) {
    // A set high bit marks a two-byte number: 0x81, 0x02 gives 1 * 256 + 2 = 0x102. Without it the
    // first byte stands alone, so below the 0x02 is left unread.
    EXPECT_EQ(run<snd_cmd_instrument>({0x81, 0x02}), 2);
    EXPECT_EQ(first().instrument, 0x102);
    EXPECT_EQ(run<snd_cmd_instrument>({0x7F, 0x02}), 1);
    EXPECT_EQ(first().instrument, 127);

    EXPECT_EQ(run<snd_cmd_envelope>({4, 20, 10, 120, 50, 70, 25}), 7);
    EXPECT_EQ(first().inverse_speed, 256u);
    // The steps are level differences over lengths: (120 - 20) / 10 = 10 for the attack, (50 -
    // 120) / 70 = -1 for the decay, and 1 / 25 = 0.04 for the release.
    EXPECT_EQ(first().attack_step, 10.0f);
    EXPECT_EQ(first().decay_step, -1.0f);
    EXPECT_EQ(first().release_step, 0.04f);
    song->envelopes = (stream + 0x100).as<EnvelopeRecord>();
    // Records are 7 bytes long, so index 1 starts at offset 7; its last byte becomes the release
    // length.
    write_bytes(stream.address + 0x100 + 7, std::array<u8, 7>{0, 1, 2, 3, 4, 5, 6});
    EXPECT_EQ(run<snd_cmd_envelope_index>({1}), 1);
    EXPECT_EQ(first().envelope_speed, 1);
    EXPECT_EQ(first().release_length, 6);

    EXPECT_EQ(run<snd_cmd_release_after_start>({0x12, 0x34}), 2);
    EXPECT_EQ(first().release_after_start, 0x1234);
    EXPECT_EQ(run<snd_cmd_release_before_end>({9}), 1);
    // Setting a release before the end cancels the one counted from the start.
    EXPECT_EQ(first().release_after_start, 0);
    EXPECT_EQ(first().release_before_end, 9);

    song->drums = (stream + 0x200).as<DrumRecord>();
    EXPECT_EQ(run<snd_cmd_drums>({2}), 1);
    // Index 2 lies 12 bytes in, at 6 bytes a record.
    EXPECT_EQ(first().drums.value().address, stream.address + 0x200 + 12);

    first().pitch_offset = 3; // of which the game has set all
    EXPECT_EQ(run<snd_cmd_pitch_offset>({50}), 1);
    EXPECT_EQ(run<snd_cmd_pitch_offset>({u8(-100)}), 1);
    // Operands are signed hundredths, and a new one replaces the last command's share while
    // keeping the game's: 3 + 0.5 = 3.5, then 3 - 1 = 2.
    EXPECT_EQ(first().pitch_offset, 2.0f);

    first().bend_value = 32;
    EXPECT_EQ(run<snd_cmd_bend_range>({12}), 1);
    // Changing the range recomputes the bend at once from the value already held: 12 * 32 / 64 =
    // 6.
    EXPECT_EQ(first().bend, 6.0f);
    EXPECT_EQ(run<snd_cmd_vibrato_down>({5, 16, 50}), 3);
    EXPECT_EQ(first().vibrato_depth, -0.5f);
    const double divisor = vibrato_up_constants[0];
    vibrato_up_constants[0] = vibrato_up_constants[1].value();
    vibrato_up_constants[1] = divisor;
    run<snd_cmd_vibrato_up>({5, 16, 50});
    EXPECT_EQ(first().vibrato_depth, 0.5f) << "the constants may stand in either order";
    // The second operand is the period: a full turn of 2 pi over 16 steps is pi / 8.
    EXPECT_FLOAT_EQ(first().vibrato_step, std::numbers::pi_v<float> / 8);
    EXPECT_EQ(run<snd_cmd_pan>({200}), 1);
    EXPECT_EQ(first().pan, 100);

    for (u32 i = 0; i < 200; ++i) {
        EXPECT_EQ(run<snd_cmd_random_volume>({20, 60}), 2);
        // The first operand is the whole width of the spread, so 20 around 60 means 50 to 70.
        EXPECT_NEAR(first().volume, 60, 10);
    }
}

TEST_F(StreamCommands, VelocitiesComeWithTheNotesOrStay) {
    constexpr u8 note = 60, rest = 96, length = 4;
    const struct {
        const char* name;
        // Whether a velocity byte stands between the note and its length.
        bool follows;
        std::vector<u8> bytes;
        u8 velocity, default_velocity;
    } cases[]{{"a note's own", true, {note, 50, length}, 50, 70},
              {"a rest's own doesn't count", true, {rest, 50, length}, 30, 70},
              {"a note's own for all that follow", true, {note, 0x80 | 50, length}, 50, 50},
              {"a rest's own for all that follow", true, {rest, 0x80 | 50, length}, 30, 50},
              {"a note with that of all", false, {note, length}, 70, 70},
              {"a rest, through which the note before sounds on", false, {rest, length}, 70, 70}};
    for (const auto& c : cases) {
        // Differs from the default of 70, which tells a velocity left alone (30) from one taken
        // from the default.
        first().velocity = 30;
        first().default_velocity = 70;
        first().velocity_follows = c.follows;
        first().notes = stream;
        write_bytes(stream.address, c.bytes);
        take_note(first());
        EXPECT_EQ(first().velocity, c.velocity) << c.name;
        EXPECT_EQ(first().default_velocity, c.default_velocity) << c.name;
        // A velocity with its high bit set becomes the default and ends the velocity bytes. In
        // this table a default still at 70 means that no such byte was read.
        EXPECT_EQ(first().velocity_follows, c.follows && c.default_velocity == 70) << c.name;
        EXPECT_EQ(first().notes.value(), stream + s32(c.bytes.size())) << c.name;
    }
}

TEST_F(StreamCommands, NotesWithoutASampleAreRests) {
    song->instruments = (stream + 0x100).as<u16>();
    song->instruments[0] = 500;
    first().bank = GameMachine::scratch<SoundBank>(0x1800);
    // The instrument's entry, 500, lies beyond the bank's 10 waves, so the note has no sample.
    first().bank->wave_count = 10;
    first().notes = stream;
    write_bytes(stream.address, std::array<u8, 2>{60, 8});
    snd_stream_step(pointer_to(first()), 0);
    EXPECT_EQ(first().notes.value(), stream + 2) << "the song goes on";
    EXPECT_EQ(first().envelope_phase, EnvelopePhase::release);
}

TEST_F(StreamCommands, NotesAreReleasedBeforeTheirEnd) {
    for (const auto& [before_end, released] : {std::pair{u16(2), true}, {u16(12), false}}) { // that would be before 0
        first().note_length = 8;
        // Times count in 256ths of a tick, unlike the note length.
        first().next_note = 8 * 256;
        first().release_before_end = before_end;
        snd_envelope_start(pointer_to(first()));
        // With 2, release is due at 8 - 2 = 6, which tick 7 has passed. With 12 it would fall at
        // -4, and the note must go on sounding instead of being released at once.
        first().time = 7 * 256;
        snd_envelope_step(pointer_to(first()));
        EXPECT_EQ(first().envelope_phase == EnvelopePhase::release, released) << before_end;
    }
}

TEST_F(StreamCommands, WobblesAreOnAndOffForTheirTicks) {
    for (const u8 off : {10, 0}) {
        run<snd_cmd_wobble>({3, 5, off});
        first().wobble_offset = 0;
        // Begin in the off phase with its full length ahead.
        first().wobble_countdown = off;
        // Ten periods of 10 + 5 ticks give 50 ticks on; with 0 taken as 256, two periods of 256 +
        // 5 give 10.
        s32 on = 0, ticks = off ? 150 : 2 * (256 + 5);
        for (s32 i = 0; i < ticks; ++i) on += snd_wobble(pointer_to(first())) != 0;
        EXPECT_NEAR(on, off ? 50 : 10, 1) << "0 are 256";
    }
}

TEST_F(StreamCommands, TempoIsTheWholeSongsOrTheEffectsOwn) {
    Channel& other = sound_driver->channels[0];
    other.song = song;
    other.tempo_scale = 64;
    EXPECT_EQ(run<snd_cmd_tempo>({240}), 1);
    // Tempo 240 is twice 120, which gives 0x6000 / 60 at this tick rate. The other channel plays
    // the same song, so it changes too, at half the value for its scale of 64.
    EXPECT_EQ(first().scaled_tempo, 0x6000 * 2 / 60);
    EXPECT_EQ(other.scaled_tempo, first().scaled_tempo / 2);

    // Without a song the command concerns this channel alone: the other keeps its 0x6000 / 60.
    first().song = null;
    first().effects = GameMachine::scratch<EffectTable>(0x1800);
    run<snd_cmd_tempo>({60});
    EXPECT_EQ(first().scaled_tempo, 0x6000 / 2 / 60);
    EXPECT_EQ(other.scaled_tempo, 0x6000 / 60);
}

TEST_F(StreamCommands, LoopsComeBackAsOftenAsTheySay) {
    const struct {
        const char* name;
        u8 count;
        u32 passes;
    } cases[]{{"once", 1, 1}, {"three times", 3, 3}, {"for ever", 255, 1000}, {"for ever, too", 0, 1000}};
    for (const auto& c : cases) {
        first().volume = 50;
        first().bend_value = 16;
        run<snd_cmd_loop_start>({c.count});
        u32 passes = 0;
        Ptr<u8> next;
        do {
            first().volume = 90; // as streams change it
            first().bend_value = 0;
            // Going back leads to stream + 1, just after the count byte; a finished loop goes on
            // from the position passed in.
            next = callback<snd_cmd_loop_end>(pointer_to(first()), stream + 50);
            ++passes;
            // The volume held at the loop's start returns with each jump back, but the last pass
            // keeps what the stream set.
            EXPECT_EQ(first().volume, next == stream + 1 ? 50 : 90) << c.name;
        } while (next == stream + 1 && passes < 1000);
        EXPECT_EQ(passes, c.passes) << c.name;
        // Endless loops are cut off at 1000 passes and still hold their level, hence the reset
        // below.
        EXPECT_EQ(first().loop_depth, c.passes == 1000 ? 1 : 0) << c.name;
        first().loop_depth = 0;
    }

    // A fifth loop in one another is none, and neither is an end without a beginning.
    for (u32 i = 0; i < 5; ++i) EXPECT_EQ(run<snd_cmd_loop_start>({2}), 1);
    EXPECT_EQ(first().loop_depth, 4);
    first().loop_depth = 0;
    EXPECT_EQ(run<snd_cmd_loop_end>({}), 0);
}

TEST_F(StreamCommands, JumpsTakeAllStreamsAlong) {
    first().notes_start = stream;
    first().volumes_start = stream + 1000;
    first().volume_countdown = 99;
    // Three big-endian offsets, for notes, volumes and bends, each counted from the start of its
    // own stream: 256, 5 and 7.
    write_bytes(stream.address, std::array<u8, 6>{1, 0, 0, 5, 0, 7});
    EXPECT_EQ(snd_cmd_jump(pointer_to(first()), stream), stream + 256);
    EXPECT_EQ(first().volumes.value(), stream + 1005);
    // A countdown of 1 replaces the old 99, so the wait from before the jump doesn't hold up the
    // new position.
    EXPECT_EQ(first().volume_countdown, 1);
    EXPECT_FALSE(first().bends) << "it has no such stream";
}

TEST_F(StreamCommands, MarkersReachTheGame) {
    // Static because the handler below captures nothing; cleared because it outlives a single run
    // of the test.
    static std::vector<u32> heard;
    heard.clear();
    constexpr u32 place = 0x80030700;
    trelix::add_function_to_map(place, [](u8*, trelix_context* c) {
        for (u32 i = 0; i < 3; ++i) heard.push_back(convention::argument_word(*c, i));
    });
    snd_set_marker_callback(Callback<void(u32, u8, u16)>(place));
    first().handle = 77;
    for (const u32 flags : {0u, 1u, 2u, 3u}) {
        first().flags = flags;
        // The operands are consumed under all four flag combinations, though just one reaches the
        // callback. The last two bytes use the two-byte form: 0x81, 0x00 is 256.
        EXPECT_EQ(run<snd_cmd_marker>({5, 0x81, 0x00}), 3);
    }
    EXPECT_EQ(heard, (std::vector<u32>{77, 5, 256})) << "once: where markers are reported and nothing is paused";
}

} // namespace
