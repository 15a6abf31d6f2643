/*
 * Turns the game's requests into calls on the sound driver. Each channel, and the one song, is
 * remembered by the handle of what was started last, and later calls reach the sound through that
 * handle after fitting volume, pan and reverb to the driver's units. Banks, the effect table and
 * the current song are read from the cartridge into fixed places in memory. Calls that must see
 * silence or a new frame yield in a loop, bounded by a shared time mark.
 */
#include "game/sound/requests.hpp"

#include "game/sound/driver/playing.hpp"
#include "game/sound/driver/tick.hpp"
#include "game/sound/output_filter.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/cartridge_reads.hpp"

#include <algorithm>

namespace game {
namespace {

// The blocks lie one behind the other, so each must fit before the next begins: the song bank
// takes 0x11CB0 of 0x12000 bytes and the effect bank 0x78C0 of 0x8000.
constexpr Global<0x80362400, EffectTable> effect_table;
constexpr Global<0x80364C00, SoundBank> song_bank;
constexpr Global<0x80376C00, SoundBank> effect_bank;
constexpr Global<0x8037EC00, SongHeader> song_buffer;
// The heap starts 0xE400 bytes after song_buffer, which is the most that a song can take up there.
constexpr u32 heap = 0x8038D000, heap_length = 0x28000;

// --- waiting ---------------------------------------------------------------------------------------------------------

template <class Condition> void wait_until(Condition is_met) {
    // Each wait sets the mark anew and so gets the full time. It ends without telling whether the
    // condition was met or the time ran out; a condition met at the start costs no yield.
    sound_timeout_start();
    while (!is_met() && sound_timeout_running()) vesperin::yield_self();
}

// --- units -----------------------------------------------------------------------------------------------------------

/// From 0 to 255 where the caller has 0 to 127.
u16 to_driver_pan(s32 pan) { return pan == 0 ? 0 : (2 * pan & 0xFF) + 1; }
// 0 to 256 pass unchanged, and 257 wraps to 0.
u16 to_driver_volume(u16 volume) { return volume % 257; }
// The level goes into the high byte with the low one filled: 100 becomes 0x64FF, and 127 or more
// gives the full 0x7FFF.
u16 to_driver_level(u16 volume) { return volume == 0 ? 0 : volume < 128 ? u16(volume << 8 | 0xFF) : 0x7FFF; }

/// The handle of what plays on the channel; 0 when nothing does.
u32 active_handle(u16 channel) { return sound_channel_is_active(channel) ? channel_handles[channel].value() : 0; }

} // namespace

void sound_timeout_start() { sound_wait_start = osGetTime_trelix(); }
bool sound_timeout_running() { return osGetTime_trelix() - sound_wait_start <= 20'000'000; }

// --- set-up ----------------------------------------------------------------------------------------------------------

static void load_bank(Ptr<SoundBank> bank, CartridgeOffset place, u32 size, CartridgeOffset samples) {
    sound_rom_read(place, bank.as<u8>(), size);
    // The flag lies inside the data just read, so it can only be cleared after the read and has to
    // be before the setup.
    bank->flags.clear(SoundBank::set_up);
    snd_bank_setup(bank, samples);
}

// The driver is set up before the banks and the table are handed to it, and the table gets its
// bank once both are loaded. The count comes last, as it is taken from the finished table;
// sound_play refuses numbers from there on.
void sound_init() {
    const Local<SoundConfig> config;
    config->voice_count = 32;
    config->priority = 70;
    config->heap = Ptr<u8>(heap);
    config->heap_length = heap_length;
    config->bank = song_bank.address;
    config->samples = song_samples_place;
    config->effect_table = effect_table.address;
    config->ring_entries = 64;
    config->event_count = 256;
    config->output_rate = 22050;
    config->longest_list = 2048;
    config->retraces = 1;
    config->fetch_buffers = 64;
    config->fetch_size = 1024;
    sound_reset_state();
    snd_driver_setup(config);
    snd_set_frame_hook(callback<snd_reset_hook>);

    load_bank(song_bank, song_bank_place, song_bank_size, song_samples_place);
    load_bank(effect_bank, effect_bank_place, effect_bank_size, effect_samples_place);
    sound_rom_read(effect_table_place, Ptr<u8>(effect_table.address), effect_table_size);
    effect_table->is_set_up = 0;
    snd_effects_setup(effect_table);
    snd_table_set_bank(effect_table, effect_bank);
    sound_count = snd_table_get_effect_count(effect_table);
}

void sound_reset_state() {
    sound_random_state = 1;
    audio_frame_count = 0;
    sound_wait_start = 0;
    // Only the value 1 lets sound_frame_tick count, so this starts the count and sound_reset halts
    // it.
    audio_frames_counted = 1;
}

void sound_reset() {
    sound_stop_everything(0);
    audio_frames_counted = 0;
    audio_frame_count = 0;
    frames_since_reset = 0;
}

// An odd length is rounded up, 5 to 6 for example, so the destination needs room for one byte
// more.
void sound_rom_read(CartridgeOffset from, Ptr<u8> to, u32 bytes) { rom_read_dma(from, to, (bytes + 1) & ~1u); }

// --- effects ---------------------------------------------------------------------------------------------------------

bool sound_play(u16 channel, u16 sound, s32 volume, s32 pan, s32 reverb) {
    if (channel >= sound_channel_count || sound >= sound_count) return false;
    // The old sound has to be stopped while its handle is still here; the new handle replaces it
    // below.
    snd_handle_stop(channel_handles[channel], 0);
    // Doubling brings 0 to 127 up to 0 to 254, with the middle at 128.
    const u16 pan_scale = sound_pan_for_output(2 * pan & 0xFF);
    const u32 handle = snd_start_effect(sound, volume & 0x7F, s16(pan_scale), true, default_priority);
    channel_handles[channel] = handle;
    // The result is that of setting the reverb on the new handle, not of the start itself.
    return snd_handle_set_fx_send(handle, reverb & 0x7F) != 0;
}

void sound_stop(u16 channel, u16 fade_length) {
    if (channel < sound_channel_count) snd_handle_stop(channel_handles[channel], fade_length);
}

void sound_channel_stop_now(u16 channel) {
    if (channel >= sound_channel_count) return;
    // Muted first, then stopped without a fade, and only then waited for.
    snd_handle_set_volume(channel_handles[channel], 0);
    snd_handle_stop(channel_handles[channel], 0);
    wait_until([&] { return !sound_channel_is_active(channel); });
}

bool sound_channel_is_active(u16 channel) {
    // A handle stays in channel_handles after its sound has ended, so the driver is asked whether
    // anything still belongs to it.
    return channel < sound_channel_count && snd_handle_count(channel_handles[channel]) != 0;
}

bool sound_channel_set_volume(u16 channel, u16 volume) {
    // For a channel that is idle or out of range, active_handle gives 0 and doesn't read the array
    // beyond its end.
    return snd_handle_set_volume(active_handle(channel), s16(to_driver_volume(volume))) != 0;
}
bool sound_channel_set_pan(u16 channel, s32 pan) {
    // The middle, 64, becomes 129 here but 128 in sound_play; in stereo the steps bring both to
    // 128.
    return snd_handle_set_pan(active_handle(channel), s16(sound_pan_for_output(to_driver_pan(pan)))) != 0;
}
bool sound_channel_set_pitch(u16 channel, float semitones) {
    const float lowest = float(lowest_sound_pitch), highest = float(highest_sound_pitch);
    return snd_handle_set_pitch(active_handle(channel), std::clamp(semitones, lowest, highest)) != 0;
}
bool sound_channel_set_reverb(u16 channel, s32 reverb) {
    return snd_handle_set_fx_send(active_handle(channel), reverb & 0x7F) != 0;
}

// --- songs -----------------------------------------------------------------------------------------------------------

bool sound_play_song(u16 song, u16 volume, s32 pan, s32 reverb) {
    if (song >= song_count) return false;
    const CartridgeOffset start = song_starts[song], end = song_ends[song];
    // The order is tested first, so the unsigned difference can't wrap to a huge length. The
    // length is then held against the room, since the read below would otherwise run past the
    // buffer.
    if (end <= start || end.value - start.value > SongHeader::room) {
        report_cartridge_fault("song %u at 0x%06X is damaged and doesn't start", song, start.value);
        return false;
    }
    // All songs share song_buffer, so the one that plays is stopped and waited for before its data
    // is overwritten.
    if (sound_song_is_active()) {
        snd_handle_stop(song_handle, 0);
        wait_until([] { return !sound_song_is_active(); });
    }
    sound_rom_read(start, Ptr<u8>(song_buffer.address), end.value - start.value);
    // As with the banks, this mark is part of the data just read and is cleared before the driver
    // gets the song.
    song_buffer->is_set_up = 0;
    song_number = song;
    song_handle = snd_start_song(song_buffer);
    snd_handle_set_volume(song_handle, s16(volume));
    snd_handle_set_pan(song_handle, s16(sound_pan_for_output(2 * pan & 0xFF)));
    return snd_handle_set_fx_send(song_handle, reverb & 0x7F) != 0;
}

void sound_song_stop(s32 fade_length) { snd_handle_stop(song_handle, fade_length); }
void sound_song_stop_now() {
    sound_song_set_volume(0);
    snd_handle_stop(song_handle, 0);
    wait_until([] { return !sound_song_is_active(); });
}
bool sound_song_is_active() { return snd_handle_count(song_handle) != 0; }

u16 sound_song_get_volume() { return u16(snd_handle_get_volume(song_handle)); }
bool sound_song_set_volume(u16 volume) {
    return snd_handle_set_volume(song_handle, s16(to_driver_volume(volume))) != 0;
}
s32 sound_song_get_pan() {
    const s32 pan = snd_handle_get_pan(song_handle);
    // Halving undoes to_driver_pan: 129 gives 64 again. A value with any of bits 8 to 16 set
    // counts as 127.
    return pan & 0x1FF00 ? 127 : pan >> 1;
}
bool sound_song_set_pan(s32 pan) { return snd_handle_set_pan(song_handle, s16(to_driver_pan(pan))) != 0; }
u16 sound_song_get_tempo() { return u16(snd_handle_get_tempo_scale(song_handle)); }
bool sound_song_set_tempo(u16 tempo) { return snd_handle_set_tempo(song_handle, tempo % 257) != 0; }
bool sound_song_set_reverb(s32 reverb) { return snd_handle_set_fx_send(song_handle, reverb & 0x7F) != 0; }

// --- everything ------------------------------------------------------------------------------------------------------

void sound_stop_effects(s32 fade_length) { snd_stop_all(of_effects, fade_length); }
void sound_stop_songs(s32 fade_length) { snd_stop_all(of_songs, fade_length); }
void sound_stop_everything(s32 fade_length) { snd_stop_all(of_effects | of_songs, fade_length); }
bool sound_any_playing() { return !snd_all_idle(); }

void sound_set_effect_master_volume(u16 volume) { snd_set_master_volume(of_effects, to_driver_level(volume)); }
void sound_set_song_master_volume(u16 volume) { snd_set_master_volume(of_songs, to_driver_level(volume)); }
// The high byte holds the level that to_driver_level put there, so 0x64FF reads as 100.
s32 sound_get_song_master_volume() { return snd_get_master_volume(of_songs) >> 8 & 0x7F; }

u16 sound_set_output_mode(u16 mode) {
    // Numbers wrap around: 3 is stereo again and 4 is mono.
    output_mode = OutputMode(mode % 3);
    return sound_get_output_mode();
}
u16 sound_get_output_mode() { return u16(output_mode.value()); }

void sound_apply_output_mode() {
    // Only mono moves what already plays to the middle. The other modes take effect with the next
    // pan that is set.
    if (output_mode != OutputMode::mono) return;
    constexpr s32 centre = 64;
    sound_song_set_pan(centre);
    for (u16 channel = 0; channel < sound_channel_count; ++channel) sound_channel_set_pan(channel, centre);
}

u16 sound_pan_for_output(u16 pan) {
    // Stereo keeps to seven steps of 32, from 32 to 224: 100 becomes 96, 10 becomes 32 and 255
    // becomes 224.
    return output_mode == OutputMode::stereo ? std::clamp<u16>(pan, 32, 224) & 0xFFE0 : pan;
}

// --- the sound of a place --------------------------------------------------------------------------------------------

void sound_select_acoustics(s16 entry) {
    // Choosing the same entry again leaves the filter alone, including a preset or set chosen
    // directly since then. Entries go from 0 to 14.
    if (entry == selected_acoustics) return;
    selected_acoustics = entry;
    const Acoustics& place = acoustics[u32(entry)];
    sound_set_filter_preset(place.filter_preset);
    sound_set_filter_set(place.filter_set);
}
s16 sound_get_acoustics_reverb() { return acoustics[u32(selected_acoustics.value())].reverb; }

// --- time and chance -------------------------------------------------------------------------------------------------

s32 sound_random() {
    // A linear congruential generator, wrapping at 32 bits. The result is taken from bits 16 to
    // 30, as the low bits of such a generator repeat soon; from the state 1 the first number is
    // 16838.
    sound_random_state = sound_random_state * 1103515245u + 12345u;
    return sound_random_state >> 16 & 0x7FFF;
}

void sound_frame_tick() {
    if (audio_frames_counted == 1) ++audio_frame_count;
}
void sound_wait_frame() {
    const s32 frame = audio_frame_count;
    wait_until([&] {
        sound_random(); // so that numbers depend on how long the player takes
        // Any change will do, since several frames may pass between two looks at the counter.
        return audio_frame_count != frame;
    });
}
void sound_wait_frames(s32 count, s32 more) {
    // Each frame has its own time limit, so the longest wait grows with the sum; a sum of 0 or
    // less returns at once.
    for (s32 i = 0; i < count + more; ++i) sound_wait_frame();
}

extern const std::span<const RoutineEntry> sound_request_routines{
    routines<sound_init, sound_reset_state, sound_reset, sound_rom_read, sound_play, sound_stop, sound_channel_stop_now,
             sound_channel_is_active, sound_channel_set_volume, sound_channel_set_pan, sound_channel_set_pitch,
             sound_channel_set_reverb, sound_play_song, sound_song_stop, sound_song_stop_now, sound_song_is_active,
             sound_song_get_volume, sound_song_set_volume, sound_song_get_pan, sound_song_set_pan, sound_song_get_tempo,
             sound_song_set_tempo, sound_song_set_reverb, sound_stop_effects, sound_stop_songs, sound_stop_everything,
             sound_any_playing, sound_set_effect_master_volume, sound_set_song_master_volume,
             sound_get_song_master_volume, sound_set_output_mode, sound_get_output_mode, sound_apply_output_mode,
             sound_pan_for_output, sound_select_acoustics, sound_get_acoustics_reverb, sound_random, sound_frame_tick,
             sound_wait_frame, sound_wait_frames, sound_timeout_start, sound_timeout_running>};

} // namespace game
