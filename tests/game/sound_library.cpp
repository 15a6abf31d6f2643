/*
 * Runs a synthesizer library's heap, lists, filters and driver inside an emulated guest machine
 * and checks the results. A pull or a frame build writes a command list into guest memory, and the
 * list is copied out. It is then either compared word for word or executed by a small interpreter
 * whose samples are compared with a simple model. Callbacks reach the library as guest addresses,
 * so the fixture registers them before a test body runs. The callbacks and tests share the request
 * log, the wave to play and the library's global driver pointer, so these must be set before the
 * pull that uses them.
 */
#include "game/sound/unused_library/sub_frame.hpp"
#include "game/sound/unused_library/synth_driver.hpp"
#include "tests/support/game_machine.hpp"

#include <gtest/gtest.h>

#include <iomanip>
#include <numeric>
#include <random>

using namespace game;

// --- what a game hands to the library --------------------------------------------------------------------------------

namespace game {

// Returns the address it was given, so the load commands in a list point straight at the sound's
// own data and can be predicted from it.
u32 fetch_in_place(u32 data, s32 bytes, u32 state);
GUEST_ROUTINE(0x80030100, fetch_in_place);
u32 fetch_in_place(u32 data, s32, u32) { return data; }

Callback<FetchRoutine> set_up_fetch(Ptr<u32> state);
GUEST_ROUTINE(0x80030200, set_up_fetch);
Callback<FetchRoutine> set_up_fetch(Ptr<u32>) { return callback<fetch_in_place>; }

/// A source without commands, which remembers how many samples it was asked for.
FilterPull note_request;
GUEST_ROUTINE(0x80030300, note_request);
// Sample counts in the order of the pulls. noting_source() empties the log, so a test sees only
// what was asked for since it made its source.
static std::vector<s32> requests;
Ptr<AudioCommand> note_request(Ptr<AudioFilter>, Ptr<s16>, s32 samples, s32, Ptr<AudioCommand> end) {
    requests.push_back(samples);
    return end;
}

/// Starts a sound at once and wants to be called again in a second.
s32 play_sound(Ptr<SynthClient> client);
GUEST_ROUTINE(0x80030400, play_sound);
// PlaysAVoice sets this before it builds a frame with a client, because play_sound reads it in the
// middle of that build.
static Ptr<WaveTable> played_wave;
s32 play_sound(Ptr<SynthClient>) {
    const Ptr<UpdateEvent> event = audio_update_alloc();
    // The client's current time makes the event due at the first sample of the frame, so no silent
    // stretch is mixed before the voice.
    event->time = synth_driver->client_time;
    event->change = SoundChange::start_sound;
    event->unity_pitch = 0;
    // The value field is an integer, so the pitch travels as the bit pattern of the float. A plain
    // conversion would turn 1.5 into 1.
    event->value = std::bit_cast<u32>(1.5f);
    event->volume = 0x7FFF;
    event->pan = 0;
    event->effect_mix = 127;
    event->start_ramp_length = 0;
    event->wave = played_wave;
    // Takes the voice at the head of the free list without removing it from there. PlaysAVoice
    // looks up the same head beforehand to know which state addresses to expect.
    const Ptr<AudioFilter> voice = synth_driver->free_voices->next.as<PhysVoice>()->last_filter;
    voice->change(voice, SoundChange::add_event, event.address);
    // The delay is in microseconds: at 16000 samples a second it puts the client's next call at
    // sample 16000.
    return 1'000'000;
}

// GoogleTest finds this overload through the argument's namespace, so it has to stay beside the
// command type. The width is set twice because it lasts for one output only.
static void PrintTo(AudioCommand command, std::ostream* out) {
    *out << std::hex << std::setfill('0') << std::setw(8) << command.w0 << ' ' << std::setw(8) << command.w1;
}

} // namespace game

// --- a microcode, as far as these tests need one ---------------------------------------------------------------------

using Commands = std::vector<AudioCommand>;

// Keeps the buffer registers, table and loop address between commands, as a list sets them once
// and later commands rely on them. Samples lie in memory as big-endian byte pairs. Most accesses
// go through at(), so a wild offset throws and fails the test.
struct Microcode {
    std::array<u8, 4096> memory{};
    u32 input = 0, output = 0, bytes = 0;
    Ptr<u8> loop;
    Ptr<s16> table;

    // The high byte comes first: bytes 0x01 and 0x02 make 0x0102, or 258. The cast then gives
    // values from 0x8000 on their negative sign.
    s16 sample(u32 place) const { return s16(memory.at(place) << 8 | memory.at(place + 1)); }
    void put(u32 place, s32 value) {
        memory.at(place) = u8(value >> 8);
        memory.at(place + 1) = u8(value);
    }
    std::vector<s16> samples(u32 place, s32 count) const {
        std::vector<s16> result;
        for (s32 i = 0; i < count; ++i) result.push_back(sample(place + 2 * i));
        return result;
    }

    /// Frames here name themselves: their first byte counts them, and their samples go on from 16 times that.
    void decode(u32 continuation, Ptr<u8> state) {
        // The 32 bytes at the output receive the previous frame, and new samples start behind
        // them. That is why a reader of decoded sound begins at the output plus 32 or later.
        const std::span<u8> last_frame(&memory[output], 32);
        // A start wins over a loop when both flags are set, so a fresh sound has silence as its
        // history whatever the state holds.
        if (continuation & audio::from_start) std::ranges::fill(last_frame, u8(0));
        else read_bytes(last_frame, (continuation & audio::from_loop ? loop : state).address);
        u32 place = output;
        // Nine bytes of input give sixteen samples, or 32 bytes: a length of 96 uses 27 bytes of
        // input and makes three frames. A length that is no multiple of 32 still ends with a whole
        // frame.
        for (u32 done = 0; done < bytes; done += 32, input += 9) {
            place += 32;
            for (u32 i = 0; i < 16; ++i) put(place + 2 * i, memory.at(input) * 16 + i);
        }
        // Here the place is that of the last frame decoded, which becomes the history of the next
        // call. With a length of zero it is still the history just read, so the state is kept.
        write_bytes(state.address, {&memory[place], 32});
    }

    // Each output mixes the input with the output before it, in 0x4000ths. With gain and table[8]
    // both 0x2000, a steady 1000 gives 500, 750, 875 and so on. The last output lives in guest
    // memory, so the filter goes on smoothly in the next sub-frame.
    void filter(u32 continuation, s16 gain, Ptr<s16> last) {
        if (continuation & audio::from_start) *last = 0;
        for (u32 i = 0; i < bytes; i += 2) {
            *last = s16((gain * sample(input + i) + table[8] * *last) / 0x4000);
            put(output + i, *last);
        }
    }

    void run(const Commands& commands) {
        // Bindings go by position and not by name: the word with the command number is the second
        // one. Exchanging the names would still compile, but operands would be taken for commands.
        for (const auto [w1, w0] : commands) {
            // Many commands pack two buffer offsets, or an offset and a length, into one word:
            // 0x06C00140 splits into 0x6C0 and 320.
            const u32 high = w1 >> 16, low = w1 & 0xFFFF, flags = w0 >> 16 & 0xFF;
            // Some commands carry addresses without the top bits, such as 0x00123450 for
            // 0x80123450. The OR restores them and leaves a complete address as it is.
            const u32 address = w1 | memory_start;
            switch (w0 >> 24) {
            case 0x01: decode(flags, Ptr<u8>(address)); break;
            case 0x02: std::fill_n(&memory.at(w0 & 0xFFFFFF), w1, u8(0)); break;
            case 0x04: read_bytes({&memory.at(input), bytes}, address); break;
            case 0x06: write_bytes(address, {&memory.at(output), bytes}); break;
            case 0x08: input = w0 & 0xFFFF, output = high, bytes = low; break;
            // The destination is in the second word and the source in the first. The two ranges
            // may overlap, which memmove allows.
            case 0x0A: std::memmove(&memory.at(high), &memory.at(w0 & 0xFFFFFF), low); break;
            case 0x0B: table = Ptr<s16>(address); break;
            // Adds the first buffer to the second with a signed gain in 0x8000ths, so 0x7FFF is
            // just short of one: 10000 becomes 9999. The sum is clamped because put() would
            // otherwise keep the low 16 bits and wrap around.
            case 0x0C:
                for (u32 i = 0; i < bytes; i += 2)
                    put(low + i, std::clamp(sample(low + i) + ((sample(high + i) * s16(w0)) >> 15), -0x8000, 0x7FFF));
                break;
            case 0x0E: filter(flags, s16(w0), Ptr<s16>(address)); break;
            case 0x0F: loop = Ptr<u8>(address); break;
            // Lists with commands not handled above, such as resampling or voice mixing, can't be
            // run here. Their tests compare the commands instead.
            default: throw std::runtime_error("unexpected command");
            }
        }
    }
};

// --- tests -----------------------------------------------------------------------------------------------------------

struct SoundLibrary : testing::Test {
    // Members are constructed in the order of declaration, so the machine has to come before the
    // guest pointers below and outlives them.
    GameMachine machine;
    const Ptr<AudioHeap> heap = GameMachine::scratch<AudioHeap>();
    const Ptr<s16> place = GameMachine::scratch<s16>(0x20);
    const Ptr<AudioCommand> list = GameMachine::scratch<AudioCommand>(0x100);

    SoundLibrary() {
        // Enters the callbacks under their guest addresses. A routine added above has to be added
        // to this list too before its address can be called.
        for (const RoutineEntry& routine : routines<fetch_in_place, set_up_fetch, note_request, play_sound>)
            trelix::add_function_to_map(routine.address, routine.function);
        audio_heap_init(heap, GameMachine::scratch<u8>(0x10000), 0x40000);
    }

    // Copies the commands out of guest memory, since the next pull writes over the same list from
    // its start.
    Commands written(Ptr<AudioCommand> end) const {
        Commands commands;
        for (Ptr<AudioCommand> command = list; command < end; ++command) commands.push_back(*command);
        return commands;
    }
    Commands pull(Ptr<AudioFilter> filter, s32 samples, s32 time = 0) const {
        return written(filter->pull(filter, place, samples, time, list));
    }

    // The source adds no commands and leaves the place alone, so a list pulled through it holds
    // only what the filter under test wrote. Making a second source empties the log of the first.
    Ptr<AudioFilter> noting_source() const {
        requests.clear();
        const auto source = allocate<AudioFilter>(heap);
        audio_filter_header_init(source, callback<note_request>, callback<audio_fx_source_param>, FilterKind::loader);
        return source;
    }

    /// A sound whose samples count from 16 on, at an address that no transfer can begin at.
    Ptr<WaveTable> counting_wave(WaveKind kind, s32 samples, s32 loop_start, s32 loop_end, s32 loop_count) const {
        const auto wave = allocate<WaveTable>(heap);
        // The heap hands out multiples of 16, so the data begins 6 bytes past a multiple of 8 and
        // the loader has to start its transfer earlier. The 16 spare bytes cover this shift.
        const auto data = allocate<u8>(heap, 2 * samples + 16) + 6;
        wave->data = data.address;
        wave->kind = kind;
        wave->book = allocate<AdpcmBook>(heap);
        // Two orders times four predictors times 16 bytes make the 128 bytes of table that
        // PlaysAVoice expects to be loaded.
        wave->book->order = 2;
        wave->book->predictors = 4;
        if (kind == WaveKind::raw) {
            wave->length = 2 * samples;
            for (s32 i = 0; i < samples; ++i) data.as<s16>()[i] = s16(16 + i);
        } else {
            wave->length = samples / 16 * 9 + 5; // what is no whole frame is not played
            // Only the first byte of a frame matters to Microcode::decode. Frame 0 holds 1 and
            // decodes to 16 to 31, frame 1 to 32 to 47, so both kinds of wave yield 16 + i at
            // sample i. The byte limits this to 255 frames.
            for (s32 i = 0; i < samples / 16; ++i) data[9 * i] = u8(1 + i);
        }
        // A null loop marks a sound that plays once, so it must be set before the early return.
        wave->loop = null;
        if (loop_count == 0) return wave;
        wave->loop = allocate<WaveLoop>(heap);
        wave->loop->start = loop_start;
        wave->loop->end = loop_end;
        wave->loop->count = loop_count;
        // The loop state holds the decoded frame in which the loop starts, as the decoder would
        // have left it. For a start at 37 that is the frame from sample 32, with values 48 to 63,
        // from which the samples from 37 on can be taken.
        const Ptr<s16> state = Ptr<u8>(wave->loop->state).as<s16>();
        for (s32 i = 0; i < 16; ++i) state[i] = s16(16 + loop_start / 16 * 16 + i);
        return wave;
    }
};

// Pins down the bits of each command. Negative arguments must fill just their own 16 bits, as
// -9597 becomes 0xDA83 without touching the command number. Table, loop and state addresses lose
// their top bits, while load and save keep the address as given.
TEST_F(SoundLibrary, CommandsAsTheMicrocodeReadsThem) {
    const Ptr<u8> state(0x80123450);
    const struct {
        const char* name;
        AudioCommand command;
        u32 w0, w1;
    } cases[]{
        {"sub-frame", audio::begin_sub_frame(), 0x07000000, 0},
        {"clear", audio::clear(0x6C0, 320), 0x020006C0, 0x00000140},
        {"move", audio::move(0x800, 0x6C0, 320), 0x0A000800, 0x06C00140},
        {"mix", audio::mix(-9597, 0x6C0, 0x440), 0x0C00DA83, 0x06C00440},
        {"interleave", audio::interleave(0x440, 0x580), 0x0D000000, 0x04400580},
        {"buffers", audio::use_buffers(0x160, 0x280, 320), 0x08000160, 0x02800140},
        {"voice outputs", audio::use_voice_outputs(0x580, 0x6C0, 0x800), 0x08080580, 0x06C00800},
        {"load", audio::load(0x80200008), 0x04000000, 0x80200008},
        {"save", audio::save(0x00200008), 0x06000000, 0x00200008},
        {"table", audio::load_table(state.as<s16>(), 128), 0x0B000080, 0x00123450},
        {"loop", audio::set_loop(state), 0x0F000000, 0x00123450},
        {"decode", audio::decode(audio::from_start | audio::from_loop, state), 0x01030000, 0x00123450},
        {"resample", audio::resample(audio::from_start, 0xFFFE, state), 0x0501FFFE, 0x00123450},
        {"filter", audio::filter(audio::from_state, 0x2000, state), 0x0E002000, 0x00123450},
        {"left volume", audio::left_volume(-2), 0x0906FFFE, 0},
        {"right volume", audio::right_volume(7), 0x09040007, 0},
        {"left ramp", audio::left_ramp(0x1234, 0x00018000), 0x09021234, 0x00018000},
        {"right ramp", audio::right_ramp(-1, 0x7FFFFFFF), 0x0900FFFF, 0x7FFFFFFF},
        {"effect mix", audio::effect_mix(0x1111, -1), 0x09081111, 0x0000FFFF},
        {"voice", audio::mix_voice(false, state), 0x03080000, 0x00123450},
        {"changed voice", audio::mix_voice(true, state), 0x03090000, 0x00123450},
    };
    for (const auto& c : cases) {
        const Ptr<AudioCommand> end = append(list, {c.command});
        EXPECT_EQ(end - list, 1);
        EXPECT_EQ(*list.as<u32>(), c.w0) << c.name;
        EXPECT_EQ(list.as<u32>()[1], c.w1) << c.name;
    }
}

TEST_F(SoundLibrary, HeapHandsOutWholeSixteens) {
    // The block starts 8 bytes off a multiple of 16, so initialising the heap has to move its base
    // up to start.
    const Ptr<u8> block = GameMachine::scratch<u8>(0x60008), start = block + 8;
    audio_heap_init(heap, block, 64);
    // Sizes are rounded up to 16 and the 64 bytes count from the moved base: 16 + 0 + 32 + 16
    // fills them exactly. An empty request gets an address but uses nothing. The refused request
    // for 17 bytes takes nothing either, so the 16 bytes after it still fit.
    const struct {
        s32 count, size;
        Ptr<u8> result;
    } cases[]{{3, 5, start}, {0, 9, start + 16}, {1, 17, start + 16}, {1, 17, null}, {2, 8, start + 48}, {1, 1, null}};
    for (const auto& c : cases) EXPECT_TRUE(audio_heap_alloc(9, 9, heap, c.count, c.size) == c.result) << c.size;

    audio_heap_init(heap, start, 64);
    EXPECT_TRUE(heap->base == start);
}

TEST_F(SoundLibrary, ListsGrowAtTheFront) {
    const auto nodes = GameMachine::scratch<ListNode>(0x60000);
    // Walks the list from the head node, which is not listed itself, and checks each back link on
    // the way. A wrong previous pointer therefore shows up even where the forward order is right.
    const auto members = [&] {
        std::string names;
        for (Ptr<ListNode> node = nodes->next, last = nodes; node; last = node, node = node->next) {
            EXPECT_TRUE(node->previous == last);
            names += char('0' + (node - nodes));
        }
        return names;
    };
    list_unlink(nodes); // without neighbours, nothing happens
    for (s32 i = 1; i <= 4; ++i) list_link_after(nodes + i, nodes);
    EXPECT_EQ(members(), "4321");
    // Removes a node from the middle, then the last, the first and the only one, as each case has
    // different neighbours to mend.
    for (const auto& [node, rest] : {std::pair(3, "421"), {1, "42"}, {4, "2"}, {2, ""}}) {
        list_unlink(nodes + node);
        EXPECT_EQ(members(), rest);
    }
}

TEST_F(SoundLibrary, SoundsAreLoadedSampleBySample) {
    const struct {
        const char* name;
        WaveKind kind;
        s32 samples, loop_start, loop_end, loop_count;
    } cases[]{
        {"ADPCM", WaveKind::adpcm, 800, 0, 0, 0},
        {"ADPCM, for ever", WaveKind::adpcm, 800, 37, 301, -1},
        {"ADPCM, whole frames", WaveKind::adpcm, 800, 32, 320, -1},
        {"ADPCM, tiny loop", WaveKind::adpcm, 800, 70, 91, -1},
        {"ADPCM, three times", WaveKind::adpcm, 800, 100, 450, 3},
        {"raw", WaveKind::raw, 801, 0, 0, 0},
        {"raw, for ever", WaveKind::raw, 800, 37, 301, -1},
        {"raw, tiny loop", WaveKind::raw, 800, 70, 91, -1},
        {"raw, three times", WaveKind::raw, 800, 100, 450, 3},
    };
    // The fixed seed gives the same pull lengths on every run, so a failure can be repeated.
    std::mt19937 random(5);
    for (const auto& c : cases) {
        const auto loader = allocate<LoaderFilter>(heap);
        audio_loader_create(loader, callback<set_up_fetch>, heap);
        const Ptr<WaveTable> wave = counting_wave(c.kind, c.samples, c.loop_start, c.loop_end, c.loop_count);
        audio_loader_param(loader->filter, SoundChange::wave_table, wave.address);

        Microcode microcode;
        s32 position = 0, loops = c.loop_count;
        for (s32 played = 0; played < 20000;) {
            const s32 count = s32(random() % (2 * longest_sub_frame) + 1); // as for the highest pitch
            std::vector<s16> expected;
            // The model jumps back before it reads the sample at the loop's end, so that sample is
            // first heard when no loops are left. A count of 3 means three jumps: samples 100 to
            // 449 sound four times, then 450 to 799, then silence. A count of -1 is not
            // decremented and loops for ever.
            for (s32 i = 0; i < count; ++i, ++position) {
                if (loops != 0 && position == c.loop_end) {
                    position = c.loop_start;
                    if (loops > 0) --loops;
                }
                expected.push_back(position < c.samples ? s16(16 + position) : s16(0));
            }
            *place = second_work;
            microcode.run(pull(loader->filter, count));
            // The pull may move the place, since a loop or a transfer can leave the first wanted
            // sample off the buffer's start. The samples are therefore read from where it points
            // afterwards.
            ASSERT_EQ(microcode.samples(u32(*place), count), expected) << c.name << " after " << played;
            // The interpreter's memory starts zeroed and the loader has no business in the main
            // buffer, so anything found there has run over the end of the work area.
            ASSERT_EQ(microcode.samples(main_left, 100), std::vector<s16>(100)) << c.name << " after " << played;
            played += count;
        }
    }
}

TEST_F(SoundLibrary, ResamplerCarriesTheFraction) {
    const auto resampler = allocate<ResamplerFilter>(heap);
    audio_resampler_create(resampler, heap);
    audio_resampler_param(resampler->filter, SoundChange::source, noting_source().address);
    // The ratio is sent in 0x8000ths, so 1.5 is 0xC000. One sample at 1.5 needs 1 and carries 0.5,
    // and the next needs 2 and carries nothing. Six at 0.25 need 1 and carry 0.5, which two more
    // bring up to 1. A ratio of 2.5 is limited to 0xFFFE, just under 2, so 100 samples need 199.
    const struct {
        float ratio;
        s32 samples, needed;
        AudioCommand command;
    } cases[]{
        {1.5f, 1, 1, audio::resample(audio::from_start, 0xC000, resampler->state)},
        {1.5f, 1, 2, audio::resample(audio::from_state, 0xC000, resampler->state)},
        {0.25f, 6, 1, audio::resample(audio::from_state, 0x2000, resampler->state)},
        {0.25f, 2, 1, audio::resample(audio::from_state, 0x2000, resampler->state)},
        {2.5f, 100, 199, audio::resample(audio::from_state, 0xFFFE, resampler->state)},
    };
    *place = 0x40;
    for (const auto& c : cases) {
        audio_resampler_param(resampler->filter, SoundChange::pitch, std::bit_cast<u32>(c.ratio));
        EXPECT_EQ(pull(resampler->filter, c.samples),
                  (Commands{audio::use_buffers(second_work, 0x40, u32(2 * c.samples)), c.command}));
        EXPECT_EQ(requests.back(), c.needed) << c.ratio;
    }
    // At unity pitch there is nothing to resample, and a plain move of 160 samples, or 320 bytes,
    // takes the place of both commands.
    audio_resampler_param(resampler->filter, SoundChange::unity_pitch, 0);
    EXPECT_EQ(pull(resampler->filter, 160), (Commands{audio::move(second_work, 0x40, 320)}));
}

TEST_F(SoundLibrary, RampsReachTheirTargets) {
    const Ptr<u16> fraction = GameMachine::scratch<u16>(0x40);
    for (const auto& [start, target] : {std::pair(1, 32000), {32000, 1}, {1000, 1000}, {900, 20000}, {0, 0}}) {
        for (const s32 samples : {160, 1600, 44100}) {
            const s16 rate = audio_ramp_rate(start, target, samples, fraction);
            // Volumes below 1 count as 1 here and in the target, because a ramp works by ratios
            // and the logarithm of zero would be useless.
            const float reached = audio_ramp_volume(float(std::max(start, 1)), samples, rate, *fraction);
            // The rate is kept to 65536ths, and the ratio of the volumes to a sixteenth.
            EXPECT_NEAR(std::log(reached / float(std::max(target, 1))), 0, 0.13 + samples / 8 / 65536.0)
                << start << " to " << target << " in " << samples;
        }
    }
    // A ramp over no samples has no finite rate, so it gets an extreme one: the largest for a
    // target that isn't lower, zero for a lower one.
    EXPECT_EQ(audio_ramp_rate(5, 5, 0, fraction), 0x7FFF);
    EXPECT_EQ(*fraction, 0xFFFF);
    EXPECT_EQ(audio_ramp_rate(5, 4, 0, fraction), 0);
    EXPECT_EQ(*fraction, 0);
}

TEST_F(SoundLibrary, PlaysAVoice) {
    const auto config = allocate<SynthConfig>(heap);
    // Fields that aren't set below must read as zero, whatever the heap's memory held before.
    fill_memory(config.address, 0, sizeof(SynthConfig));
    config->voice_count = 2;
    config->event_count = 2;
    config->set_up_fetch = callback<set_up_fetch>;
    config->heap = heap;
    config->output_rate = 16000;
    const auto driver = allocate<SynthDriver>(heap);
    audio_system_init(driver, config);

    const auto command_count = GameMachine::scratch<s32>(0x40);
    // This frame leaves the driver's time alone too: the final check finds 432, which is only the
    // 32 and 400 samples built once there is a client.
    EXPECT_TRUE(audio_frame_build(list, command_count, 0x200000, 32) == list) << "no clients, no sound";
    EXPECT_EQ(*command_count, 0);

    const auto client = allocate<SynthClient>(heap);
    client->next = null;
    client->serve = callback<play_sound>;
    client->next_time = 0;
    driver->clients = client;
    played_wave = counting_wave(WaveKind::adpcm, 800, 0, 0, 0);

    const Ptr<PhysVoice> voice = driver->free_voices->next.as<PhysVoice>();
    // Transfers begin at multiples of 8, so the load starts 6 bytes before the data and decoding
    // starts at offset 6. Three frames of 9 bytes plus these 6 are 33 bytes, rounded up to 40.
    const u32 data = played_wave->data, before = data % 8;
    const Commands expected{
        audio::begin_sub_frame(),
        audio::clear(main_left, 64),
        audio::clear(main_right, 64),
        audio::clear(aux_left, 64),
        audio::clear(aux_right, 64),
        // 32 samples at one and a half times the pitch are 48 samples, which are three frames.
        audio::load_table(played_wave->book->coefficients, 128),
        audio::use_buffers(0, 0, 40),
        audio::load(data - before),
        audio::use_buffers(s32(before), second_work, 96),
        audio::decode(audio::from_start, voice->loader->reader->decoder_state),
        audio::use_buffers(second_work + 32, first_work, 64),
        audio::resample(audio::from_start, 0xC000, voice->resampler->state),
        audio::use_buffers(first_work, main_left, 64),
        audio::use_voice_outputs(main_right, aux_left, aux_right),
        audio::left_volume(0x7FFD),
        audio::right_volume(0),
        audio::left_ramp(0x7FFD, 0x7FFFFFFF),
        audio::right_ramp(0, 0x7FFFFFFF),
        audio::effect_mix(0, 0x7FFF),
        audio::mix_voice(true, voice->mixer->state),
        audio::use_length(64),
        audio::mix(0x7FFF, aux_left, main_left),
        audio::mix(0x7FFF, aux_right, main_right),
        audio::use_length(64),
        audio::interleave(main_left, main_right),
        audio::use_length(128),
        audio::save(0x200000),
    };
    EXPECT_EQ(written(audio_frame_build(list, command_count, 0x200000, 32)), expected);
    EXPECT_EQ(*command_count, s32(expected.size()));
    EXPECT_EQ(client->next_time, 16000);

    std::vector<u32> saved;
    // A frame is split into sub-frames of at most 160 samples, each with its own save. A stereo
    // sample takes four bytes, so the addresses are 640 apart.
    for (const AudioCommand command : written(audio_frame_build(list, command_count, 0x200000, 400)))
        if (command.w0 == audio::save(0).w0) saved.push_back(command.w1);
    EXPECT_EQ(saved, (std::vector<u32>{0x200000, 0x200000 + 640, 0x200000 + 1280})) << "160, 160 and 80 samples";
    EXPECT_EQ(driver->time, 432);

    // The second voice is still in the free list, next to the one that played. Releasing it takes
    // it out at once, and the empty frame below puts it back at the front.
    const Ptr<ListNode> other = voice->node->next;
    audio_voice_release(driver, other.as<PhysVoice>());
    EXPECT_TRUE(!voice->node->next) << "free only when the frame is done";
    EXPECT_TRUE(audio_frame_build(list, command_count, 0x200000, 0) == list);
    EXPECT_TRUE(driver->free_voices->next == other && other->next == voice->node);
}

TEST_F(SoundLibrary, EventsHappenWithinAPull) {
    const auto driver = allocate<SynthDriver>(heap);
    // The list of free events starts empty, so at the end it holds just what the mixer has given
    // back.
    driver->free_events = null;
    synth_driver = driver;
    const auto mixer = allocate<EnvmixerFilter>(heap);
    audio_envmixer_create(mixer, heap);
    const Ptr<AudioFilter> filter = mixer->filter, source = noting_source();
    audio_envmixer_param(filter, SoundChange::source, source.address);
    audio_envmixer_param(filter, SoundChange::start, 0);

    const auto events = allocate<UpdateEvent>(heap, 4);
    // The pull covers times 100 to 163. The event at 90 takes effect at once, the one at 116 after
    // 16 samples and the one at 148 after 48, while the one at 180 has to stay queued.
    const struct {
        s32 time;
        SoundChange change;
        u32 value;
    } changes[]{{90, SoundChange::pan, 0}, // late
                {116, SoundChange::volume, 0x4000},
                {148, SoundChange::stop, 0},
                {180, SoundChange::pan, 64}};
    for (s32 i = 0; i < 4; ++i) {
        events[i].next = null;
        events[i].time = changes[i].time;
        events[i].change = changes[i].change;
        events[i].value = changes[i].value;
        events[i].ramp_length = 1600;
        audio_envmixer_param(filter, SoundChange::add_event, (events + i).address);
    }

    const auto fraction = GameMachine::scratch<u16>(0x40);
    const u32 up = u32(audio_ramp_rate(1, 0x1FFF, 1600, fraction)) << 16 | *fraction;
    const u32 steady = u32(audio_ramp_rate(1, 1, 1600, fraction)) << 16 | *fraction;
    // Each stretch between events gets its own set of commands. The second starts 32 bytes further
    // on, which is 16 samples, and ramps the left side only, as pan 0 leaves nothing for the
    // right. After the stop no commands follow.
    const Commands expected{
        audio::use_buffers(0, main_left, 32),
        audio::use_voice_outputs(main_right, aux_left, aux_right),
        audio::left_volume(1),
        audio::right_volume(1),
        audio::left_ramp(0, 0),
        audio::right_ramp(0, 0),
        audio::effect_mix(0, 0),
        audio::mix_voice(true, mixer->state),
        audio::use_buffers(32, main_left + 32, 64),
        audio::use_voice_outputs(main_right + 32, aux_left + 32, aux_right + 32),
        audio::left_volume(1),
        audio::right_volume(1),
        audio::left_ramp(0x1FFF, up),
        audio::right_ramp(0, steady),
        audio::effect_mix(0, 0),
        audio::mix_voice(true, mixer->state),
    };
    EXPECT_EQ(pull(filter, 64, 100), expected) << "16 samples, 32 louder ones, and silence";
    // The source isn't asked for the last 16 samples, so a stopped voice doesn't use up its sound.
    EXPECT_EQ(requests, (std::vector<s32>{16, 32}));
    EXPECT_TRUE(mixer->first_event == events + 3 && mixer->last_event == events + 3);
    // Finished events go to the front of the free list, so the latest one comes first.
    EXPECT_TRUE(driver->free_events == events + 2 && events[2].next == events + 1);
}

// The base class is constructed first, so the heap is ready when these members allocate from it.
struct SoundEffects : SoundLibrary {
    const Ptr<SynthConfig> config = allocate<SynthConfig>(heap);
    const Ptr<FxFilter> effect = allocate<FxFilter>(heap);
    Microcode microcode;

    // Has to run before click(). For a custom effect, the parameters must already be in the
    // configuration.
    void create(EffectKind kind) const {
        config->output_rate = 22050;
        config->effect = kind;
        audio_fx_create(effect, config, heap);
        audio_fx_source_param(effect.as<AudioFilter>(), SoundChange::source, noting_source().address);
    }

    /// What becomes of a click, heard in sub-frames of different lengths.
    std::vector<s16> click(s32 length) {
        std::vector<s16> result;
        // The lengths alternate after the first sub-frame, so the delay line wraps at varying
        // points. Whole sub-frames are added, so the result can be longer than asked for.
        for (s32 samples = longest_sub_frame; s32(result.size()) < length; samples = samples == 80 ? 160 : 80) {
            // The effect reads its input from the auxiliary buffers and leaves its output there.
            // Without clearing, the last output would be fed in again as new input.
            std::fill_n(&microcode.memory[aux_left], 2 * samples, u8(0));
            std::fill_n(&microcode.memory[aux_right], 2 * samples, u8(0));
            if (result.empty()) microcode.put(aux_left, 10000), microcode.put(aux_right, 10000);
            microcode.run(pull(effect.as<AudioFilter>(), samples));
            EXPECT_EQ(microcode.samples(aux_left, samples), microcode.samples(aux_right, samples));
            const std::vector<s16> heard = microcode.samples(aux_left, samples);
            result.insert(result.end(), heard.begin(), heard.end());
        }
        return result;
    }
};

TEST_F(SoundEffects, EchoesComeBackSofter) {
    const auto parameters = allocate<EffectParameters>(heap, 1 + 4);
    parameters->section_count = 1;
    parameters->length = 500; // so that the line's end falls anywhere
    const SectionParameters& section = *parameters->sections();
    // With the other fields zero, the section has no filter or modulation and its input tap is at
    // the line's start.
    fill_memory(pointer_to(section).address, 0, sizeof section);
    section.output_tap = 320;
    section.feedback = 0x4000;
    section.gain = 0x7FFF;
    config->custom_effect = parameters;
    create(EffectKind::custom);

    const std::vector<s16> heard = click(2000);
    for (s32 i = 0; i < 2000; ++i) {
        // Both sides of the click go into one line at about 0.707 each: 20000 times that is 14142.
        // A feedback of 0x4000 halves each repeat, giving 14142 at sample 320, 7071 at 640 and
        // 3535 at 960. Sample 0 is silent because only the delayed sound is heard.
        const s32 echo = i > 0 && i % 320 == 0 ? 14142 >> (i / 320 - 1) : 0;
        ASSERT_NEAR(heard[u32(i)], echo, 3) << i;
    }
}

TEST_F(SoundEffects, RoomsFallSilent) {
    for (const EffectKind kind : {EffectKind::room, EffectKind::hall, EffectKind::echo}) {
        create(kind);
        const std::vector<s16> heard = click(10 * 22050);
        const auto loudest = [](auto first, auto last) {
            return std::accumulate(first, last, 0,
                                   [](s32 most, s16 sample) { return std::max<s32>(most, std::abs(sample)); });
        };
        // Without a lower bound, an effect that puts out nothing at all would pass as having
        // fallen silent.
        EXPECT_GT(loudest(heard.begin(), heard.end()), 1000) << u32(kind);
        EXPECT_LT(loudest(heard.end() - 22050, heard.end()), 5) << u32(kind);
    }
}

TEST_F(SoundEffects, ModulatedTapsStayInPlace) {
    for (const EffectKind kind : {EffectKind::chorus, EffectKind::flanger}) {
        create(kind);
        const DelaySection& section = *effect->sections;
        s32 lowest = 0, highest = 0;
        // The commands are only inspected here and not run, which keeps 20000 sub-frames cheap.
        // They cover 3.2 million samples, about 145 seconds, enough for a slow modulation to swing
        // both ways.
        for (s32 i = 0; i < 20000; ++i) {
            for (const AudioCommand command : pull(effect.as<AudioFilter>(), 160))
                ASSERT_TRUE(command.w0 != audio::load(0).w0 || command.w1 % 8 == 0) << command.w1;
            lowest = std::min<s32>(lowest, section.modulated_by);
            highest = std::max<s32>(highest, section.modulated_by);
        }
        EXPECT_GT(highest - lowest, 20) << u32(kind);
        // The highest modulation gives the shortest delay, which must still exceed one sub-frame
        // of 160 samples. The lowest gives the longest, which together with a sub-frame must fit
        // in the line.
        EXPECT_LT(highest + 160, section.output_tap) << u32(kind) << " reads what isn't complete";
        EXPECT_LT(section.output_tap - lowest + 160, effect->length) << u32(kind);
    }
}

TEST_F(SoundEffects, ParametersCanBeChanged) {
    create(EffectKind::hall);
    const auto value = GameMachine::scratch<s32>(0x40);
    const DelaySection& last = effect->sections[3];
    const auto set = [&](s32 parameter, s32 to) {
        *value = to;
        // Parameters are numbered through the whole effect: two general ones, then eight for each
        // section. Parameter 7 of section 3 is therefore number 33.
        audio_fx_set_param(effect, 2 + 3 * 8 + parameter, value);
    };
    set(0, 815);
    set(1, 4007);
    set(2, 1);
    set(3, -2);
    set(4, 3);
    set(5, 1000); // without an open synthesizer there is no rate to go by
    set(7, 0x4000);
    // Both taps are rounded down to multiples of 8, 815 to 808 and 4007 to 4000, while the gains
    // below are stored as given.
    EXPECT_EQ(last.input_tap, 808);
    EXPECT_EQ(last.output_tap, 4000);
    EXPECT_EQ(last.feedback, 1);
    EXPECT_EQ(last.feed_forward, -2);
    EXPECT_EQ(last.gain, 3);

    const LowpassFilter& lowpass = *last.lowpass.value();
    EXPECT_EQ(lowpass.gain, 0x2000);
    // The upper eight coefficients halve from 0x2000 down to 0x40, one for each further step back
    // to the last output. The gain and the first of them add up to 0x4000, so a steady signal
    // keeps its level.
    for (u32 i = 0; i < 16; ++i) EXPECT_EQ(lowpass.coefficients[i], i < 8 ? 0 : 0x2000 >> (i - 8)) << i;
}
