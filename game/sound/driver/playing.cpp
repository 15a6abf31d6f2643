/*
 * Lets the rest of the game start, stop and adjust sounds. A sound is known by its handle, which
 * all its channels carry, so most calls walk the channels and act on those that match; an unknown
 * handle simply matches none. Volume, pan, tempo and pitch are written straight into the channels,
 * while pausing, resuming and changing the effect preset go through a ring of commands to the
 * driver's tick. The bank and the effect table chosen for the next start are held in the driver,
 * and starting an effect uses them up.
 */
#include "game/sound/driver/playing.hpp"

#include "game/sound/driver/stream_commands.hpp"
#include "game/sound/driver/tick.hpp"

#include <algorithm>
#include <vector>

namespace game {

// Returns how many channels matched. Handle 0 is turned away because channels that were reset
// carry it too.
template <class Action> static s32 for_each_channel(u32 handle, Action act) {
    s32 count = 0;
    if (handle == 0) return count;
    for (SoundChannel& channel : SoundChannels()) {
        if (channel.handle != handle) continue;
        act(channel);
        ++count;
    }
    return count;
}

/// What `get` returns for the handle's first channel; 0 or null when there is none.
template <class Get> static auto from_first_channel(u32 handle, Get get) {
    for (SoundChannel& channel : SoundChannels())
        if (handle != 0 && channel.handle == handle) return get(channel);
    // `decltype` only asks for the type, so nothing is read through the null pointer. The getters
    // return plain values, not references to fields, so that this yields 0 or null.
    return decltype(get(*Ptr<SoundChannel>()))();
}

static bool is_of_kind(const SoundChannel& channel, u32 kinds) {
    // Whatever has no effect table counts as a song, even an idle channel, so callers also check
    // that `notes` is set.
    return kinds & (channel.effects ? of_effects : of_songs);
}

// --- starting and stopping -------------------------------------------------------------------------------------------

/// Lets all channels go on at the same tick.
static void resume_together(u32 handle) {
    // One command in the ring frees all channels in the same tick. If the ring is full, the flags
    // are cleared directly, so that the sound doesn't stay paused.
    if (snd_handle_resume(handle)) return;
    for_each_channel(handle, [](SoundChannel& channel) { channel.flags.clear(SoundChannel::paused); });
}

u32 snd_start_song(Ptr<SongHeader> song) {
    const u32 handle = snd_song_start(song);
    resume_together(handle);
    return handle;
}

enum class Search { found, stream_ended, given_up };

// Plays through the stream without sound: notes are taken and commands run, so the channel ends up
// with the settings it would have had by then.
static Search find_marker(SoundChannel& channel, u8 marker) {
    constexpr s32 most_steps = 100'000; // a stream may loop for ever and have no such marker
    for (s32 step = 0; step < most_steps; ++step) {
        if (!has_notes(channel)) return Search::stream_ended;
        const u8 byte = *channel.notes;
        if (byte < 0x80) {
            take_note(channel);
            continue;
        }
        // The marker is recognized before it is run, so the channel stops in front of it and the
        // command itself is still to come.
        const bool is_marker = command_of(byte) == callback<snd_cmd_marker>;
        if (is_marker && channel.notes[1] == marker) return Search::found;
        if (!run_command(channel)) return Search::stream_ended;
    }
    return Search::given_up;
}

u32 snd_start_song_at_marker(Ptr<SongHeader> song, u8 marker) {
    const u32 handle = snd_song_start(song);
    // Saves all channels right after the start, while each still stands at its beginning, so that
    // any of them can be put back.
    std::vector<u8> beginning(size_t(sound_driver->channel_count) * sizeof(SoundChannel));
    read_bytes(beginning, sound_driver->channels.value().address);
    const auto rewind = [&](SoundChannel& channel) {
        const auto offset = size_t(pointer_to(channel) - sound_driver->channels) * sizeof(SoundChannel);
        write_bytes(pointer_to(channel).address, std::span(beginning).subspan(offset, sizeof(SoundChannel)));
    };

    // The list is made before any stream is walked, so a channel can be rewound whatever the walk
    // does to its handle.
    std::vector<SoundChannel*> channels;
    for_each_channel(handle, [&](SoundChannel& channel) { channels.push_back(&channel); });
    bool found = false;
    for (SoundChannel* channel : channels) {
        const Search result = find_marker(*channel, marker);
        found = found || result == Search::found;
        // A stream that loops without the marker is of no use where the search stopped, so this
        // channel begins at its start.
        if (result == Search::given_up) rewind(*channel);
        // Moves the clock to the next note, then lets the volume and bend streams catch up. If
        // that note is at 480, changes due at 0 and 240 are taken now, and one due at 480 is left
        // for the tick.
        channel->time = channel->next_note;
        while (channel->volumes && channel->next_volume < channel->time) snd_volume_stream_step(pointer_to(*channel));
        while (channel->bends && channel->next_bend < channel->time) snd_bend_stream_step(pointer_to(*channel));
    }
    // One channel with the marker is enough to keep the new position. If none has it, the whole
    // song starts from the beginning.
    if (!found) std::ranges::for_each(channels, [&](SoundChannel* channel) { rewind(*channel); });
    resume_together(handle);
    return handle;
}

static Ptr<SoundChannel> find_effect(Ptr<EffectTable> table, s32 effect) {
    for (SoundChannel& channel : SoundChannels())
        if (channel.effects == table && channel.effect == effect) return pointer_to(channel);
    return null;
}

u32 snd_start_effect(s32 effect, s16 volume_scale, s16 pan_scale, bool restart, s32 priority) {
    SoundDriver& driver = *sound_driver;
    const Ptr<EffectTable> table = driver.next_effects ? driver.next_effects.value() : driver.default_effects.value();
    // The choice is used up even if nothing gets started.
    driver.next_effects = null;
    if (!table) return 0;
    // A bank chosen for this start comes first, then the table's own. If both are null,
    // `snd_channel_reset` falls back on the default bank.
    if (!driver.next_bank) driver.next_bank = table->bank;
    // A restart takes over the channel that already plays this effect; if there is none, the
    // effect starts as usual.
    const Ptr<SoundChannel> playing = restart ? find_effect(table, effect) : Ptr<SoundChannel>();
    const u32 handle = playing ? snd_effect_restart(playing, table, effect, volume_scale, pan_scale, priority)
                               : snd_effect_start(table, effect, volume_scale, pan_scale, priority);
    // Cleared because the bank may have come from the table, and would otherwise carry over to the
    // next sound.
    driver.next_bank = null;
    return handle;
}
// 128 is the scale that `snd_channel_reset` gives too, and leaves volume and pan as they are.
u32 snd_start_effect_default(s32 effect) { return snd_start_effect(effect, 128, 128, false, default_priority); }

/// A fade that is under way only gives way to a quicker one.
static void fade_out(SoundChannel& channel, s32 length) {
    // A paused channel is let go with a fade of 0, so it ends without being heard again.
    if (channel.flags.has(SoundChannel::paused)) {
        channel.flags.clear(SoundChannel::paused);
        length = 0;
    }
    length = std::clamp(length, 0, 0xFFFF);
    // With 10 left of a fade, a request for 25 changes nothing, while one for 5 takes over. A
    // negative `fade` means there is none yet.
    if (channel.fade >= 0 && channel.fade <= length) return;
    channel.fade = length;
    // At least 1 even for a fade of 0, so that the ratio of the two is always defined.
    channel.fade_length = std::max(length, 1);
}

void snd_stop_all(u32 kinds, s32 fade_length) {
    for (SoundChannel& channel : SoundChannels())
        if (channel.notes && is_of_kind(channel, kinds)) fade_out(channel, fade_length);
}
s32 snd_handle_stop(u32 handle, s32 fade_length) {
    // Returns the number of channels, so 0 tells that the handle no longer plays.
    return for_each_channel(handle, [&](SoundChannel& channel) { fade_out(channel, fade_length); });
}

s32 snd_count_playing(u32 kinds) {
    s32 count = 0;
    // Counts channels, not sounds: a song on eight channels adds eight.
    for (const SoundChannel& channel : SoundChannels()) count += channel.notes && is_of_kind(channel, kinds);
    return count;
}
bool snd_all_idle() { return snd_count_playing(of_effects | of_songs) == 0; }

// --- a sound that plays ----------------------------------------------------------------------------------------------

s32 snd_handle_count(u32 handle) {
    return for_each_channel(handle, [](SoundChannel&) {});
}

s32 snd_handle_set_volume(u32 handle, s16 scale) {
    return for_each_channel(handle, [&](SoundChannel& channel) { channel.volume_scale = scale; });
}
s32 snd_handle_set_pan(u32 handle, s16 scale) {
    return for_each_channel(handle, [&](SoundChannel& channel) {
        channel.pan_scale = scale;
        // No real pan has this value, so the new one differs from what was last told. The least
        // effect send below does the same.
        channel.last_pan = 255;
    });
}
s32 snd_handle_set_tempo(u32 handle, s32 scale) {
    // The limits allow up to twice the normal speed and never a scale of 0.
    return for_each_channel(handle, [scale = std::clamp(scale, 1, 256)](SoundChannel& channel) {
        channel.tempo_scale = u16(scale);
        // 128 is normal speed: a tempo of 409 at a scale of 192 gives 409 * 192 >> 7 = 613.
        channel.scaled_tempo = u16(scale * channel.tempo >> 7);
    });
}
s32 snd_handle_set_pitch(u32 handle, float semitones) {
    return for_each_channel(
        handle, [&](SoundChannel& channel) { channel.pitch_offset = channel.stream_pitch_offset + semitones; });
}
s32 snd_handle_set_fx_send(u32 handle, u8 amount) {
    return for_each_channel(handle, [&](SoundChannel& channel) { channel.effect_send = amount; });
}
s32 snd_handle_set_least_fx_send(u32 handle, s32 least_amount) {
    return for_each_channel(handle, [amount = u8(std::clamp(least_amount, 0, 127))](SoundChannel& channel) {
        channel.least_effect_send = amount;
        channel.last_effect_send = 255;
    });
}

s16 snd_handle_get_volume(u32 handle) {
    // The setters write the same scale to all of a handle's channels, so the first one can answer
    // for them.
    return from_first_channel(handle, [](SoundChannel& channel) { return channel.volume_scale.value(); });
}
s16 snd_handle_get_pan(u32 handle) {
    return from_first_channel(handle, [](SoundChannel& channel) { return channel.pan_scale.value(); });
}
s16 snd_handle_get_tempo_scale(u32 handle) {
    return from_first_channel(handle, [](SoundChannel& channel) { return s16(channel.tempo_scale); });
}
Ptr<SoundBank> snd_handle_get_bank(u32 handle) {
    return from_first_channel(handle, [](SoundChannel& channel) { return channel.bank.value(); });
}
u32 snd_handle_get_id(u32 handle) {
    return from_first_channel(handle, [](SoundChannel& channel) {
        // A channel without a song belongs to an effect, so the id is then that of the table, not
        // of the single effect.
        return channel.song ? channel.song->id.value() : channel.effects->id.value();
    });
}
Ptr<u16> snd_handle_get_instruments(u32 handle) {
    return from_first_channel(handle, [](SoundChannel& channel) {
        return channel.song ? channel.song->instruments.value() : channel.effects->instruments.value();
    });
}

// --- all sounds ------------------------------------------------------------------------------------------------------

u32 snd_set_master_volume(u32 kinds, u16 level) {
    if (kinds & of_effects) sound_driver->effect_master_volume = level;
    // The level comes back only if songs are among the kinds; for effects alone the result is 0.
    if (!(kinds & of_songs)) return 0;
    sound_driver->song_master_volume = level;
    return level;
}
u32 snd_get_master_volume(u32 kinds) {
    // Asked for both kinds, it answers for songs.
    if (kinds & of_songs) return sound_driver->song_master_volume;
    return kinds & of_effects ? sound_driver->effect_master_volume : 0;
}

void snd_set_marker_callback(Callback<void(u32, u8, u16)> callback) { sound_driver->marker_callback = callback; }

Ptr<SoundBank> snd_set_next_bank(Ptr<SoundBank> bank) {
    // A bank that isn't set up still holds offsets, so it is refused. The result is the bank now
    // in place, by which a caller can tell whether its own was taken.
    if (bank->flags.has(SoundBank::set_up)) sound_driver->next_bank = bank;
    return sound_driver->next_bank;
}
void snd_set_default_bank(Ptr<SoundBank> bank) {
    if (bank->flags.has(SoundBank::set_up)) sound_driver->default_bank = bank;
}
Ptr<SoundBank> snd_get_default_bank() { return sound_driver->default_bank; }

// Null takes the choice back, and the default table is used again.
void snd_set_next_effects(Ptr<EffectTable> table) { sound_driver->next_effects = table; }
void snd_set_default_effects(Ptr<EffectTable> table) { sound_driver->default_effects = table; }
Ptr<EffectTable> snd_get_default_effects() { return sound_driver->default_effects; }
s32 snd_table_get_effect_count(Ptr<EffectTable> table) { return table->effect_count; }
void snd_table_set_bank(Ptr<EffectTable> table, Ptr<SoundBank> bank) { table->bank = bank; }
Ptr<SoundBank> snd_table_get_bank(Ptr<EffectTable> table) { return table->bank; }

// --- for the next tick -----------------------------------------------------------------------------------------------

bool snd_ring_push(Ptr<DriverCommand> command) {
    SoundDriver& driver = *sound_driver;
    // In a ring of 64, an entry written at 63 is followed by 0. If the reader still stands there,
    // the ring is full with 63 commands and this one is turned down.
    const s32 next = (driver.ring_write + 1) % driver.ring_size;
    if (next == driver.ring_read) return false;
    copy(driver.ring + driver.ring_write, command);
    // Moved only once the entry is complete, as the reader goes by this index.
    driver.ring_write = next;
    return true;
}
static bool push(DriverCommand::Kind kind, u32 value) {
    // May live on the stack, because the ring keeps a copy.
    const Local<DriverCommand> command;
    command->kind = kind;
    command->value = value;
    return snd_ring_push(command);
}

// False if the handle is 0 or the ring is full; true only means that the command waits for the
// next tick.
bool snd_handle_pause(u32 handle) { return handle != 0 && push(DriverCommand::pause, handle); }
bool snd_handle_resume(u32 handle) { return handle != 0 && push(DriverCommand::resume, handle); }
bool snd_set_fx_preset(s32 preset) {
    // Remembered at once, though the change itself waits for the tick, so
    // `snd_set_song_fx_changes` can send it again.
    sound_driver->preset = preset;
    return push(DriverCommand::set_preset, u32(preset));
}
void snd_set_song_fx_changes(u32 allowed) {
    // Forbidding changes first asks for the driver's own preset again, in case a song has changed
    // it. If the ring has no room for that, the setting stays as it was.
    if (allowed || snd_set_fx_preset(sound_driver->preset)) sound_driver->songs_change_preset = allowed;
}

// A constant at namespace scope is private to its file unless it is declared `extern`.
extern const std::span<const RoutineEntry> sound_playing_routines{
    routines<snd_start_song, snd_start_song_at_marker, snd_start_effect, snd_start_effect_default, snd_stop_all,
             snd_handle_stop, snd_handle_pause, snd_handle_resume, snd_count_playing, snd_all_idle, snd_handle_count,
             snd_handle_set_volume, snd_handle_set_pan, snd_handle_set_tempo, snd_handle_set_pitch,
             snd_handle_set_fx_send, snd_handle_set_least_fx_send, snd_handle_get_volume, snd_handle_get_pan,
             snd_handle_get_tempo_scale, snd_handle_get_bank, snd_handle_get_id, snd_handle_get_instruments,
             snd_set_master_volume, snd_get_master_volume, snd_set_fx_preset, snd_set_song_fx_changes,
             snd_set_marker_callback, snd_set_next_bank, snd_set_default_bank, snd_get_default_bank,
             snd_set_next_effects, snd_set_default_effects, snd_get_default_effects, snd_table_get_effect_count,
             snd_table_set_bank, snd_table_get_bank, snd_ring_push>};

} // namespace game
