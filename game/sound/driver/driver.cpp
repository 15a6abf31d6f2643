/*
 * Sets the driver up in guest memory and does its share of the work on the audio thread. Set-up
 * fills in the constant part of the signal processor's task, installs the callbacks, takes voices,
 * channels and the command ring from the sound heap, readies the bank and the effects, and only
 * then creates the audio manager and hooks `snd_tick` into the synthesizer. Banks and effect
 * tables are changed in place, from offsets to addresses, so a flag in each lets that happen only
 * once. On the audio thread, each frame waits for a retrace, then sends one task and waits for its
 * reply.
 */
#include "game/sound/driver/driver.hpp"

#include "game/sound/driver/playing.hpp"
#include "game/sound/driver/tick.hpp"
#include "game/system/cartridge_faults.hpp"

#include <algorithm>

namespace game {
namespace {

constexpr Global<0x801B0CD0, GuestMessageQueue> notices;
constexpr GlobalArray<0x801220C0, u32, 4> notice_messages;
constexpr Global<0x801390E0, GuestMessageQueue> replies;
constexpr GlobalArray<0x801220D0, u32, 1> reply_messages;
constexpr Global<0x801A8C64, SchedulerClient> scheduler_client;
constexpr Global<0x801586E0, TaskRequest> task_request; // the arrows of matches follow it

// Null when the heap is too full. The size is worked out in `s32`, so a count that comes from the
// cartridge has to be checked before it gets here.
template <class T> Ptr<T> allocate(s32 count) { return audio_alloc(count * s32(sizeof(T))).as<T>(); }

} // namespace

// --- set-up ----------------------------------------------------------------------------------------------------------

void snd_driver_setup(Ptr<SoundConfig> config) {
    // `snd_task_run` drops every task unless this is 1, so it is set before the audio thread can
    // start.
    audio_running = 1;
    vesperin::OSTask& task = *task_request->task;
    // These fields are the same for every task. The command list and the microcode change with
    // each request and are filled in by `snd_task_run`.
    task.type = vesperin::OSTask::audio;
    task.boot_code = 0x800FEA60;
    task.boot_code_size = 0xD0;
    task.microcode_data_size = 0x800;
    task.stack = task.stack_size = 0;
    task.output = task.output_end = 0;
    task.yield_buffer = task.yield_buffer_size = 0;
    task_request->reply_queue = replies;
    task_request->reply_message = 0;
    // Has to come before `snd_driver_init`, which creates the audio manager, and that expects the
    // callbacks to be in place.
    snd_set_audio_callbacks(driver_callbacks);
    snd_driver_init(config);
}

// The first four channels get no voice, so channel 4 owns voice 0, channel 5 voice 1, and so on.
// With 16 voices there are 20 channels.
static void create_channels(s16 priority) {
    const Local<VoiceConfig> voice_config;
    voice_config->priority = priority;
    const Ptr<SoundChannel> channels = sound_driver->channels;
    for (s32 i = 0; i < sound_driver->channel_count; ++i) {
        // `snd_channel_reset` carries this field over, so in fresh memory it needs a value first.
        channels[i].sounding = false;
        snd_channel_reset(channels + i);
        const s32 voice = i - SoundDriver::voiceless_channels;
        if (voice >= 0) synth_alloc_voice(sound_driver->voices + voice, voice_config);
    }
}

s32 snd_driver_init(Ptr<SoundConfig> config) {
    SoundDriver& driver = *sound_driver;
    second_cartridge = config->second_cartridge;
    sound_flags = config->flags;
    const s32 voice_count = config->voice_count;
    driver.channel_count = voice_count + SoundDriver::voiceless_channels;
    driver.tick_rate = television_type == pal ? 50 : 60;
    // 20000 for PAL; otherwise 16666, as the division drops the rest.
    driver.tick_length = 1'000'000 / driver.tick_rate;
    // Everything allocated below comes from this heap, so it must exist first.
    audio_heap_setup(config->heap, config->heap_length);
    snd_set_frame_hook(FrameHook(config->frame_hook));

    driver.voices = allocate<VirtualVoice>(voice_count);
    driver.channels = allocate<SoundChannel>(driver.channel_count);
    driver.channels_with_voice = driver.channels + SoundDriver::voiceless_channels;
    snd_ring_create(config->ring_entries);
    driver.next_bank = driver.default_bank = null;
    if (config->bank != 0 && config->samples.value().value != 0)
        snd_bank_setup(Ptr<SoundBank>(config->bank), config->samples);
    driver.next_effects = driver.default_effects = null;
    if (config->effect_table != 0) snd_effects_setup(Ptr<EffectTable>(config->effect_table));
    driver.marker_callback = null;

    constexpr EffectKind first_effect = EffectKind::hall;
    driver.preset = s32(first_effect);
    // This creates the synthesizer, so adding the client and allocating voices have to wait until
    // after it. The bank and the effects are ready by then, before the audio thread runs.
    audio_mgr_create(config, driver.tick_rate, first_effect);
    driver.song_master_volume = driver.effect_master_volume = 0x7FFF;
    // Handles start at 1 because 0 stands for no sound.
    driver.next_handle = 1;
    driver.random_state = 0x12345678;
    driver.client->next = null;
    driver.client->serve = callback<snd_tick>;
    synth_add_client(driver.client);
    create_channels(s16(config->priority));
    return audio_heap_used();
}

void snd_ring_create(s32 size) {
    SoundDriver& driver = *sound_driver;
    // One entry stays free to tell a full ring from an empty one, so the smallest ring holds 63
    // commands and the largest 1023.
    driver.ring_size = std::clamp(size, 64, 1024);
    driver.ring = allocate<DriverCommand>(driver.ring_size);
    driver.ring_read = driver.ring_write = 0;
}

// Clears the whole record except `sounding`, then puts in the values that aren't zero. The handle
// becomes 0, which no call on a handle ever matches.
void snd_channel_reset(Ptr<SoundChannel> channel) {
    const SoundDriver& driver = *sound_driver;
    const bool sounding = channel->sounding;
    fill_memory(channel.address, 0, sizeof(SoundChannel));
    channel->sounding = sounding;
    // A bank chosen for the next start wins over the default one. `snd_start_effect` relies on
    // this to pass on the table's bank.
    channel->bank = driver.next_bank ? driver.next_bank.value() : driver.default_bank.value();
    // Negative means that no fade is under way; 0 would be a fade that has run out.
    channel->fade = -1;

    channel->volume_countdown = channel->bend_countdown = 1;
    channel->tempo_scale = 128;
    // At 60 ticks a second this is 24576 / 60 = 409, at 50 it is 491. Both fields agree because a
    // tempo scale of 128 changes nothing.
    channel->tempo = channel->scaled_tempo = u16(0x6000 / driver.tick_rate);
    channel->note_length = 1;

    channel->bend_range = 0.03125f;
    channel->last_pitch = 99.9f; // none, so that the first note's is told

    channel->volume = channel->default_velocity = 127;
    channel->volume_scale = 128;
    channel->last_volume = 0xFFFF;
    channel->envelope_speed = 1;
    channel->inverse_speed = 1024;
    channel->peak_level = channel->sustain_level = 127;
    channel->attack_length = 1;
    channel->decay_length = 255;
    channel->release_length = 15;
    // Each step is one divided by the length of the same name, so the two must be changed
    // together.
    channel->attack_step = 1;
    channel->decay_step = 1 / 255.0f;
    channel->release_step = 1 / 15.0f;

    channel->pan = 64;
    channel->pan_scale = 128;
    channel->last_pan = channel->last_effect_send = 255;
}

// --- what comes from the cartridge -----------------------------------------------------------------------------------

template <class Place> static void make_absolute(const Place& offset, u32 base) {
    // Doing this twice would add the base twice, so each caller runs behind a set-up flag. An
    // offset of 0x40 in a bank at 0x80200000 becomes 0x80200040.
    offset = typename Place::Value(offset.value().address + base);
}

static void set_up(const WaveTable& wave, Ptr<SoundBank> bank, CartridgeOffset samples) {
    // Several table entries may lead to the same wave, which must still be moved only once.
    if (wave.is_set_up) return;
    wave.is_set_up = true;
    wave.data += samples.value;
    // An offset of 0 means there is none, and has to stay null rather than become the bank's own
    // address.
    if (wave.loop) make_absolute(wave.loop, bank.address);
    if (wave.book) make_absolute(wave.book, bank.address);
    // An ADPCM frame takes 9 bytes, so a length of 100 is cut to 99.
    if (wave.kind == WaveKind::adpcm) wave.length = wave.length / 9 * 9; // whole frames
}

/// Whether the synthesizer can play the wave.
static bool is_whole(const WaveTable& wave) {
    // Expects a wave that is already set up, as it follows the pointers. A loop may be absent, but
    // one that is there has to be readable.
    if (wave.loop && !is_usable<WaveLoop>(wave.loop)) return false;
    if (wave.kind == WaveKind::raw) return true;
    constexpr s32 order = 2, most_predictors = 8;
    const Ptr<AdpcmBook> book = wave.book;
    return wave.kind == WaveKind::adpcm && is_usable(book) && book->order == order && book->predictors > 0 &&
           book->predictors <= most_predictors;
}

/// Whether a wave of the bank can lie there: neither in its header nor in the table of all waves.
static bool has_wave(Ptr<SoundBank> bank, Ptr<Ptr<WaveTable>> table, Ptr<WaveTable> wave) {
    // Takes addresses, not offsets. An offset of 0 leads to the bank's header and so counts as no
    // wave.
    const bool in_table = wave.address >= table.address && wave.address < (table + bank->wave_count).address;
    return wave.address >= (bank + 1).address && belongs_to(wave, bank) && !in_table;
}

/// The table with the waves' offsets.
static Ptr<Ptr<WaveTable>> find_waves(Ptr<SoundBank> bank) {
    // Counts the entries of a possible table that lead to a believable wave. It adds the bank's
    // address itself, so it only works while the entries are still offsets.
    const auto waves_in = [&](Ptr<Ptr<WaveTable>> table) {
        s32 waves = 0;
        for (s32 i = 0; i < bank->wave_count; ++i) {
            const Ptr<WaveTable> wave(bank.address + table[i].value().address);
            waves += has_wave(bank, table, wave) && wave->kind <= WaveKind::raw;
        }
        return waves;
    };
    // The table either starts right behind the header, or the first word there is its offset. The
    // second reading is taken only if it is aligned, lies wholly in the bank and finds more waves;
    // a tie goes to the first.
    const auto behind_header = (bank + 1).as<Ptr<WaveTable>>();
    const Ptr<Ptr<WaveTable>> named(bank.address + behind_header[0].value().address);
    const bool is_table = named.address % 4 == 0 && belongs_to(named, bank, bank->wave_count);
    return is_table && waves_in(named) > waves_in(behind_header) ? named : behind_header;
}

static void set_up(Ptr<SoundBank> bank, CartridgeOffset samples) {
    const s32 count = bank->wave_count;
    make_absolute(bank->semitones, bank.address);
    make_absolute(bank->fractions, bank.address);
    constexpr s32 most_waves = SoundBank::room / 8;
    // A count out of range never reaches the heap: it gives a null pointer, which leads into the
    // fault below.
    const Ptr<float> tunings = count < 0 || count > most_waves ? Ptr<float>() : allocate<float>(count);
    if (!tunings || !is_usable<s8>(bank->semitones) || !is_usable<u8>(bank->fractions)) {
        report_cartridge_fault("the sound bank in front of 0x%06X is damaged and stays silent", samples.value);
        // The bank keeps its set-up flag, so it isn't tried again, and with a count of 0 it has no
        // waves to offer.
        bank->wave_count = 0;
        return;
    }

    const Ptr<Ptr<WaveTable>> waves = find_waves(bank);
    for (s32 i = 0; i < count; ++i) {
        // A semitone value of 48 with no fraction gives 0, and 60 gives 12.
        tunings[i] = float(bank->fractions[i] / tuning_scale + (bank->semitones[i] - 48));
        const auto wave = waves[i];
        make_absolute(wave, bank.address);
        if (has_wave(bank, waves, wave)) set_up(*wave, bank, samples);
    }
    bank->waves = waves;
    bank->tunings = tunings;

    s32 damaged = 0;
    // A pass of its own, so that waves are judged after the last write to any of them, even if
    // damaged records overlap.
    for (s32 i = 0; i < count; ++i) {
        const auto wave = waves[i];
        if (has_wave(bank, waves, wave) && is_whole(*wave)) continue;
        // `wave` stands for the entry in guest memory, so this clears it in the table itself.
        wave = Ptr<WaveTable>();
        ++damaged;
    }
    if (damaged > 0)
        report_cartridge_fault("%d of %d samples at 0x%06X are damaged and stay silent", damaged, count, samples.value);
}

void snd_bank_setup(Ptr<SoundBank> bank, CartridgeOffset samples) {
    if (!bank->flags.has(SoundBank::set_up)) {
        bank->flags |= SoundBank::set_up;
        set_up(bank, samples);
    }
    if (!sound_driver->default_bank) sound_driver->default_bank = bank;
}

void snd_effects_setup(Ptr<EffectTable> table) {
    if (!table->is_set_up) {
        table->is_set_up = 1;
        // A bank given to the table before this point is lost, so `snd_table_set_bank` has to come
        // after it.
        table->bank = null;
        make_absolute(table->instruments, table.address);
        constexpr s32 most_streams = 1024;
        if (table->stream_count < 0 || table->stream_count > most_streams) {
            report_cartridge_fault("the table of sounds is damaged and stays silent");
            // With both counts at 0 the loop below touches nothing.
            table->stream_count = table->effect_count = 0;
        }
        for (s32 i = 0; i < table->stream_count; ++i) make_absolute(table->entries()[i].notes, table.address);
    }
    if (!sound_driver->default_effects) sound_driver->default_effects = table;
}

// --- on the audio thread ---------------------------------------------------------------------------------------------

void snd_thread_setup() {
    // Both queues must exist before the scheduler knows of the client and can send to it. One
    // place is enough for replies, as only one task is ever under way.
    osCreateMesgQueue_trelix(notices, notice_messages, notice_messages.count);
    osCreateMesgQueue_trelix(replies, reply_messages, reply_messages.count);
    scheduler_add_client(scheduler_client, notices, Notice::retrace | Notice::reset);
}

static void report(FrameEvent event) {
    // The hook gets the count from before the increment: 0 with the reset, then 1 with the first
    // frame after it.
    if (frame_hook) frame_hook(event, frames_since_reset);
    ++frames_since_reset;
}

void snd_thread_wait() {
    for (;;) {
        const Ptr<Notice> notice(receive(notices));
        if (notice->type == Notice::retrace) return;
        // A reset is reported without ending the wait; only a retrace does that.
        if (notice->type == Notice::reset) report(FrameEvent::reset);
    }
}

void snd_task_run(Ptr<AudioTask> request) {
    if (audio_running != 1) return;
    vesperin::OSTask& task = *task_request->task;
    task.data = request->list.value().address;
    task.data_size = request->size;
    task.microcode = request->microcode;
    task.microcode_data = request->microcode_data;
    send(scheduler_rsp_task_queue(), task_request.address);
    // Waiting here is what lets the single `task_request` be filled in again for the next frame.
    receive(replies);
    // The count leaves 0 only when a reset is reported, so until then no frame is.
    if (frames_since_reset != 0) report(FrameEvent::frame);
}

void snd_set_audio_callbacks(Ptr<AudioCallbacks> callbacks) { audio_callbacks = callbacks; }
void snd_set_frame_hook(FrameHook hook) { frame_hook = hook; }

void snd_reset_hook(FrameEvent event, u8 frames) {
    constexpr s32 fade_length = 25;
    if (event == FrameEvent::reset) {
        snd_stop_all(of_songs, fade_length);
        snd_stop_all(of_effects, fade_length);
    } else if (frames == fade_length + 3) {
        audio_running = 0;
        scheduler_remove_client(scheduler_client);
    }
}

extern const std::span<const RoutineEntry> sound_driver_routines{
    routines<snd_driver_setup, snd_driver_init, snd_ring_create, snd_channel_reset, snd_bank_setup, snd_effects_setup,
             snd_thread_setup, snd_thread_wait, snd_task_run, snd_set_audio_callbacks, snd_set_frame_hook,
             snd_reset_hook>};

} // namespace game
