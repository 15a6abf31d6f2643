/*
 * Plays songs and sound effects from byte streams by moving voices of the synthesizer on tick by
 * tick. snd_tick first carries out the commands waiting in the ring, then goes through the
 * channels: play_on advances a channel's own time by its tempo, read_streams reads notes, volumes
 * and bends due before that time, and update_voice turns envelope, pan, vibrato and glide into
 * pitch and volume for the voice. Starting a song or an effect merely fills in channels; their
 * sound begins in a later tick. The notes pointer is the shared sign of life: null means that the
 * channel is free, whether its stream ended, a fade ran out or damaged data made give_up end it.
 */
#include "game/sound/driver/tick.hpp"

#include "game/math/trigonometry.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/system/cartridge_faults.hpp"

#include <algorithm>
#include <limits>
#include <string>

namespace game {

constinit s32 song_number = -1;

// Times have eight bits below the unit, so a tick can advance a channel by a fraction of one. A
// note of 48 units lasts 48 * 256 = 12288.
static constexpr u32 unit = 256; // of length, as a time
// A rest takes up its length like any note, but releases what sounds instead of starting
// something.
static constexpr u8 rest = 96;   // the note

/// Times begin anew after two days of music.
static bool is_before(u32 time, u32 other) { return s32(other - time) > 0; }

// The number must not be negative. Channels without a voice count below 0, and play turns them
// back before a sample could start.
static Ptr<VirtualVoice> voice_number(s32 voice) { return sound_driver->voices + voice; }

// Null notes make the channel free for find_free, and handle 0 tells run_command that a command
// ended it. What the voice does is left as it is: snd_tick still needs sounding and last_volume to
// silence and stop it.
void free_channel(SoundChannel& channel) {
    channel.bends = channel.volumes = channel.notes = null;
    channel.song = null;
    channel.effects = null;
    channel.handle = 0;
    channel.pending_wave = null;
}

static std::string name_of(const SoundChannel& channel) {
    return channel.song ? "song " + std::to_string(song_number) : "sound " + std::to_string(channel.effect);
}
void give_up(SoundChannel& channel, const char* why) {
    // The report has to come first, since free_channel clears the song by which name_of tells
    // songs from effects.
    report_cartridge_fault("a channel of %s is damaged and ends: %s", name_of(channel).c_str(), why);
    free_channel(channel);
}

// --- numbers ---------------------------------------------------------------------------------------------------------

static double evaluate(const PowerSeries& series, double x) {
    double sum = series.constant, power = x;
    // After the loop power is x to the fifth, which the last two terms build on.
    for (u32 i = 0; i < 4; ++i, power *= x) sum += series.first_to_fourth[s32(i)] * power;
    return sum + series.fifth * power + series.sixth * power * x;
}

float snd_pitch_ratio(float octaves) {
    if (octaves == 0) return 1;
    if (octaves > 0) return float(evaluate(*upward_series, octaves));
    // Downward pitches are computed for the positive distance and then inverted, so neither series
    // is ever given a negative argument.
    return float(downward_series->constant / evaluate(*downward_series, -octaves));
}

s32 snd_random(s32 range) {
    // The new bit is the exclusive or of two: of the lower one alone, the numbers would repeat after seven.
    u32 state = sound_driver->random_state;
    // Eight steps of a shift register replace the low eight bits. A state of 0 would stay 0 for
    // good, so it has to begin with something else.
    for (u32 i = 0; i < 8; ++i) state = state << 1 | ((state >> 30 ^ state >> 27) & 1);
    sound_driver->random_state = state;
    // The state counts as signed, so results lie around 0 and reach half the range to either side:
    // a range of 100 gives -50 to 49. The product needs 64 bits.
    return s32(s64(range) * s32(state) / (s64(1) << 32));
}

// --- starting --------------------------------------------------------------------------------------------------------

static u32 take_handle() { return sound_driver->next_handle++; }

static bool set_up(Ptr<SongHeader> song) {
    // Rewrites an offset from the song's start as an address, in the song's own memory.
    const auto make_absolute = [&]<class Place>(const Place& offset) {
        offset = typename Place::Value(offset.value().address + song.address);
    };
    // The header stays changed after the first start. Adding the song's address a second time
    // would lead elsewhere, so is_set_up guards the header's fields here and the tables' entries
    // below.
    const bool is_new = !song->is_set_up;
    if (is_new) {
        make_absolute(song->notes);
        make_absolute(song->volumes);
        make_absolute(song->bends);
        make_absolute(song->envelopes);
        make_absolute(song->drums);
        make_absolute(song->instruments);
        make_absolute(song->master);
        song->is_set_up = 1;
    }
    const s32 count = song->channel_count;
    const Ptr<Ptr<u8>> tables[]{song->notes, song->volumes, song->bends};
    const auto is_own = [&](Ptr<Ptr<u8>> table) { return belongs_to(table, song, count); };
    // The count is checked before the tables, whose extent depends on it, and both before an entry
    // is read or rewritten below.
    if (count < 0 || count > sound_driver->channel_count || !std::ranges::all_of(tables, is_own)) {
        report_cartridge_fault("song %d is damaged and doesn't start", song_number);
        return false;
    }
    // A null entry means that the channel has no such stream. It must stay null, as snd_song_start
    // and read_streams test for that.
    for (const Ptr<Ptr<u8>> table : tables)
        for (s32 i = 0; is_new && i < count; ++i)
            if (table[i]) make_absolute(table[i]);
    return true;
}

// Sets up one channel of a song, paused: it stays still until a resume command with the song's
// handle reaches it. The reset comes before the fields, which it might otherwise undo. notes_start
// keeps the beginning of the stream, by which snd_channel_pick recognizes the channel later.
static Ptr<SoundChannel> start_song_channel(Ptr<SongHeader> song, s32 number, Ptr<u8> notes, u32 handle) {
    const Ptr<SoundChannel> channel = snd_channel_pick(song, number);
    snd_channel_reset(channel);
    channel->velocity_follows = true;
    channel->song = song;
    channel->flags = SoundChannel::paused;
    channel->handle = handle;
    channel->notes = channel->notes_start = notes;
    return channel;
}

// Starts a song on one channel for its master stream and one for each entry with notes. All of
// them share one handle, so a single pause or resume command reaches the whole song. Returns that
// handle, or 0 if the song is damaged.
u32 snd_song_start(Ptr<SongHeader> song) {
    if (!set_up(song)) return 0;
    const u32 handle = take_handle();
    start_song_channel(song, master_channel, song->master, handle)->flags |= SoundChannel::markers_reported;
    for (s32 i = 0; i < song->channel_count; ++i) {
        // Without notes no channel is taken, even if the song has volumes or bends for it.
        if (!song->notes[i]) continue;
        const Ptr<SoundChannel> channel = start_song_channel(song, i, song->notes[i], handle);
        channel->volumes = channel->volumes_start = song->volumes[i];
        channel->bends = channel->bends_start = song->bends[i];
    }
    sound_driver->next_bank = null;
    return handle;
}

/// The least important effect, if its priority isn't above the limit; of several the last.
static Ptr<SoundChannel> find_replaceable(s32 priority_limit) {
    Ptr<SoundChannel> found;
    const SoundChannels all;
    for (Ptr<SoundChannel> channel = sound_driver->channels_with_voice; channel != all.end(); ++channel) {
        // Songs have no effect table and are passed over. Each find lowers the limit to its own
        // priority: with a limit of 5 and priorities 7, 3, 5, 3 the fourth is found.
        if (!channel->effects || channel->priority > priority_limit) continue;
        priority_limit = channel->priority;
        found = channel;
    }
    return found;
}

// Returns null if all channels in the range have notes. A free one may still be sounding, as its
// voice is given back later, in snd_tick.
static Ptr<SoundChannel> find_free(Ptr<SoundChannel> first, Ptr<SoundChannel> end) {
    while (first != end && first->notes) ++first;
    return first != end ? first : Ptr<SoundChannel>();
}

// Finds a channel for a song at any price. The master stream tries the channels without a voice
// first; then come a free channel with a voice, the least important effect, and a channel that
// already plays this very stream. The song must be set up, since its stream addresses are
// compared.
Ptr<SoundChannel> snd_channel_pick(Ptr<SongHeader> song, s32 song_channel) {
    const SoundChannels all;
    const Ptr<SoundChannel> with_voice = sound_driver->channels_with_voice;
    if (song_channel == master_channel)
        if (const Ptr<SoundChannel> channel = find_free(all.begin(), with_voice)) return channel;
    if (const Ptr<SoundChannel> channel = find_free(with_voice, all.end())) return channel;
    if (const Ptr<SoundChannel> channel = find_replaceable(std::numeric_limits<s32>::max())) return channel;
    const Ptr<u8> notes = song_channel == master_channel ? song->master.value() : song->notes[song_channel].value();
    for (SoundChannel& channel : all)
        if (channel.song == song && channel.notes_start == notes) return pointer_to(channel);
    // The last resort takes over whatever plays there. With 16 voices, song channel 18 gets the
    // third of them, at index 2.
    return with_voice + song_channel % (all.end() - with_voice);
}

static bool has_effect(Ptr<EffectTable> table, s32 effect) { return effect >= 0 && effect < table->stream_count; }

// Starts an effect on a free channel with a voice, or in place of an effect whose priority is no
// higher than its own. Channels of songs are not taken from them. Returns 0 if the number doesn't
// exist or no channel can be had.
u32 snd_effect_start(Ptr<EffectTable> table, s32 effect, s16 volume_scale, s16 pan_scale, s32 priority) {
    if (!has_effect(table, effect)) return 0;
    if (priority == default_priority) priority = table->entries()[effect].priority;
    Ptr<SoundChannel> channel = find_free(sound_driver->channels_with_voice, SoundChannels().end());
    if (!channel) channel = find_replaceable(priority);
    return channel ? snd_effect_restart(channel, table, effect, volume_scale, pan_scale, priority) : 0;
}

// Starts an effect on the given channel whatever plays there, and gives it a new handle, so
// commands with the old one no longer reach it. The resolved priority is stored because
// find_replaceable compares it when later effects look for room.
u32 snd_effect_restart(Ptr<SoundChannel> channel, Ptr<EffectTable> table, s32 effect, s16 volume_scale, s16 pan_scale,
                       s32 priority) {
    if (!has_effect(table, effect)) return 0;
    const EffectEntry& entry = table->entries()[effect];
    snd_channel_reset(channel);
    channel->effect = u16(effect);
    channel->effects = table;
    channel->volume_scale = volume_scale;
    channel->pan_scale = pan_scale;
    channel->priority = priority == default_priority ? entry.priority.value() : priority;
    channel->handle = take_handle();
    // A table without a bank of its own leaves the channel the one it has after the reset.
    if (table->bank) channel->bank = table->bank;
    channel->notes = channel->notes_start = entry.notes;
    return channel->handle;
}

// --- notes -----------------------------------------------------------------------------------------------------------

bool has_notes(SoundChannel& channel) {
    // Null is the ordinary end of a stream and isn't reported; an address outside of memory is a
    // fault and ends the channel.
    if (is_usable<u8>(channel.notes)) return true;
    if (channel.notes) give_up(channel, "its notes lead out of memory");
    return false;
}

Callback<StreamCommand> command_of(u8 byte) {
    // Bit 7 marks a command and the rest is its index. With 74 entries, bytes 0x80 to 0xC9 have
    // one, and 0xCA to 0xFF yield an empty callback, which run_command treats as damage.
    const u32 command = byte & 0x7F;
    return command < stream_commands.count ? stream_commands[command].value() : Callback<StreamCommand>();
}

bool run_command(SoundChannel& channel) {
    if (const auto command = command_of(*channel.notes)) {
        const Ptr<u8> next = command(pointer_to(channel), channel.notes + 1);
        // If the returned address were stored regardless, it would replace the null of
        // free_channel, and a freed channel would be read on.
        channel.notes = channel.handle != 0 ? next : Ptr<u8>(); // the command may have given it up
    } else {
        give_up(channel, "it has a command that doesn't exist");
    }
    return bool(channel.notes);
}

// Reads a note, its velocity if velocities follow, and its length unless that is fixed. With both
// in the stream, the bytes 3C 64 81 00 are note 60, velocity 100 and a length of 256 units. The
// note also gets its place in time, which snd_envelope_start and play rely on.
u8 take_note(SoundChannel& channel) {
    StreamReader reader{channel.notes};
    const u8 note = reader.byte();
    if (channel.velocity_follows) {
        const u8 byte = reader.byte(), velocity = byte & 0x7F;
        // Bit 7 makes this the last velocity in the stream: after 0xE4, this note and the
        // following ones have velocity 100 without a byte for it.
        if (byte & 0x80) {
            channel.velocity_follows = false;
            channel.default_velocity = velocity;
        }
        // A rest has its velocity byte read but not applied, so the note that is fading out keeps
        // its loudness.
        if (note != rest) channel.velocity = velocity;
    } else {
        channel.velocity = channel.default_velocity.value();
    }

    // length_follows lets a single note bring its own length despite a fixed one, and is cleared
    // again right after.
    const bool has_length = channel.fixed_length == 0 || channel.length_follows;
    channel.note_length = has_length ? reader.number() : channel.fixed_length.value();
    channel.length_follows = false;
    channel.notes = reader.at;

    // Notes start where the last one ended, not at the tick that reads them, so the delay until a
    // tick never adds up.
    channel.note_start = channel.next_note;
    channel.next_note += channel.note_length * unit;
    channel.note_age = 0;
    channel.wobble_offset = 0;
    channel.wobble_countdown = channel.wobble_off;
    return note;
}

static void release(SoundChannel& channel, u32 time) {
    // A note that is already fading or over is left alone; otherwise a rest after an early release
    // would begin the fade anew.
    if (channel.envelope_phase >= EnvelopePhase::release) return;
    channel.envelope_phase = EnvelopePhase::release;
    channel.release_level = channel.envelope_level;
    // This is when the release was due, not when it was noticed. snd_envelope_step measures the
    // fade from here.
    channel.release_time = time;
}

/// What a note on the drums stands for.
static u8 choose_drum(SoundChannel& channel, u8 note) {
    const DrumRecord& drum = channel.drums[note];
    channel.instrument = drum.instrument;
    // Drums store their pan at twice the channel's scale: 128 becomes 64.
    channel.pan = drum.pan >> 1;
    set_envelope(channel, channel.song->envelopes + drum.envelope, one_for_drum_envelopes);
    return drum.note;
}

static void mute(SoundChannel& channel, s32 voice) {
    // The volume glides to 0 over one tick, which avoids a click. The voice goes on playing,
    // silently, until it is stopped or restarted.
    synth_set_volume(voice_number(voice), 0, sound_driver->tick_length);
    channel.last_volume = 0;
}

static void update_effect_send(SoundChannel& channel, s32 voice) {
    if (channel.last_effect_send == channel.effect_send) return;
    channel.last_effect_send = channel.effect_send;
    const s32 least = channel.least_effect_send;
    // Maps the send onto the span from the least value to 128. With a least of 32, a send of 64
    // gives (96 * 64 >> 7) + 32 = 80.
    synth_set_fx_mix(voice_number(voice), u8(((128 - least) * channel.effect_send >> 7) + least));
}

// Starts a note: picks its sample, restarts the envelope and sets the pitch to aim at. If there is
// no sample or no voice for it, the previous note is released and the new one passes in silence,
// with its length still counted.
static void play(SoundChannel& channel, s32 voice, u8 note) {
    if (channel.drums) {
        if (!is_usable<DrumRecord>(channel.drums)) return give_up(channel, "its drums lie outside of memory");
        note = choose_drum(channel, note);
        // The channel may have been given up while the drum was chosen. Its song would then be
        // null too, and the next lines would follow it.
        if (!channel.notes) return;
    }
    const Ptr<u16> instruments =
        channel.song ? channel.song->instruments.value() : channel.effects->instruments.value();
    if (!is_usable(instruments)) return give_up(channel, "its instruments lie outside of memory");
    const u16 wave = instruments[channel.instrument];
    if (wave == no_wave || voice < 0) return release(channel, channel.note_start);
    const Ptr<SoundBank> bank = channel.bank;
    // The bank's count has to be checked before the number serves as an index into its waves and
    // tunings.
    if (!bank || wave >= bank->wave_count) {
        report_cartridge_fault("an instrument of %s has no sample and stays silent", name_of(channel).c_str());
        return release(channel, channel.note_start);
    }
    if (!bank->waves[wave]) return release(channel, channel.note_start);

    if (!channel.envelope_held) snd_envelope_start(pointer_to(channel));
    if (channel.sweep_speed) {
        channel.sweep_phase = 0;
        channel.next_sweep = channel.note_start;
        // The sweep heads for the farther side first: from a pan of 64 or more it goes down, from
        // below that up.
        channel.sweeps_down = (channel.pan & 0x40) != 0;
    }
    // With legato no wave becomes pending, so the voice keeps its sample and merely moves to the
    // new pitch.
    if (!channel.legato) {
        channel.pending_wave = bank->waves[wave];
        // A voice that still sounds ends softly, and starts again at the next tick.
        if (channel.sounding && channel.last_volume != 0) mute(channel, voice);
        else snd_voice_start(pointer_to(channel), voice);
    }
    // All in semitones: note 60 with a tuning of -12 and a transpose of 2 aims at 50.
    channel.target_pitch = note + bank->tunings[wave] + (channel.transpose_ignored ? 0 : channel.transpose.value());
    update_effect_send(channel, voice);
}

void snd_stream_step(Ptr<SoundChannel> channel, s32 voice) {
    constexpr s32 most_commands = 1000; // a loop without a note would never end
    // Bytes from 0x80 on are commands and are run until a note comes. has_notes is asked again
    // before each byte, as a command can move or end the stream.
    for (s32 commands = 0; has_notes(*channel) && *channel->notes >= 0x80; ++commands) {
        if (commands == most_commands) return give_up(*channel, "it has commands, but no notes");
        run_command(*channel);
    }
    if (!channel->notes) return;

    // The new note glides from where the last one really got to, even if its own glide wasn't
    // finished.
    channel->previous_pitch = channel->glide_pitch;
    const u8 note = take_note(*channel);
    if (note == rest) release(*channel, channel->note_start);
    else play(*channel, voice, note);
}

// Needs a pending wave and a voice number of 0 or more. Clearing the pending wave afterwards is
// what lets update_voice send pitch and volume again.
void snd_voice_start(Ptr<SoundChannel> channel, s32 voice) {
    if (channel->sounding) synth_stop_voice(voice_number(voice));
    channel->sounding = true;
    synth_start_voice(voice_number(voice), channel->pending_wave);
    channel->pending_wave = null;
}

// --- the course of a note --------------------------------------------------------------------------------------------

void snd_envelope_start(Ptr<SoundChannel> channel) {
    const u32 start = channel->note_start;
    if (channel->note_length == SoundChannel::held) channel->release_time = start - 1; // never
    else if (channel->release_after_start) channel->release_time = start + channel->release_after_start * unit;
    else channel->release_time = channel->next_note - channel->release_before_end * unit;
    channel->note_speed = channel->envelope_speed;
    channel->envelope_level = channel->start_level;
    channel->envelope_phase = EnvelopePhase::attack;
}

void snd_envelope_step(Ptr<SoundChannel> channel) {
    // Whole units since a time, stretched by the envelope's speed: 1024 leaves them as they are,
    // and at 512 ten units count as five.
    const auto units_since = [&](u32 time) { return (channel->time - time) / unit * channel->inverse_speed / 1024; };
    // A release that would come before time 0 never does: the note sounds until the next one.
    if (channel->note_length != SoundChannel::held && channel->release_time < channel->time)
        release(*channel, channel->release_time);

    const u32 attack = channel->attack_length, decay = channel->decay_length;
    switch (channel->envelope_phase) {
    case EnvelopePhase::attack:
        if (const u32 age = units_since(channel->note_start); age >= attack) {
            channel->envelope_phase = EnvelopePhase::decay;
            channel->envelope_level = channel->peak_level;
        } else {
            // The level is computed from the note's age rather than added up, so it doesn't depend
            // on how many ticks went by.
            channel->envelope_level = u8(channel->start_level + to_s32(channel->attack_step * float(age)));
        }
        break;
    case EnvelopePhase::decay:
        // Decay is counted from the end of the attack, hence the subtraction.
        if (const u32 age = units_since(channel->note_start) - attack; age >= decay) {
            channel->envelope_phase = EnvelopePhase::sustain;
            channel->envelope_level = channel->sustain_level;
        } else {
            channel->envelope_level = u8(channel->peak_level + to_s32(channel->decay_step * float(age)));
        }
        break;
    case EnvelopePhase::release:
        if (const u32 age = units_since(channel->release_time); age < channel->release_length) {
            // The step is a share of the level at release, so loud and quiet notes fade in the
            // same time: from 100 with a step of 0.1, five units lose 50.
            const float lost = channel->release_level * channel->release_step * float(age);
            channel->envelope_level = u8(channel->release_level - to_s32(lost));
        } else {
            channel->envelope_phase = EnvelopePhase::ended;
            channel->envelope_level = 0;
        }
        break;
    default: break;
    }
}

// Moves the pan by one unit's worth of sweep. The speed is in 64ths of a step and the remainder is
// carried over: at speed 40 the first unit moves nothing, and the second makes 80, one step with
// 16 left.
void snd_pan_sweep(Ptr<SoundChannel> channel) {
    channel->next_sweep += unit;
    const u32 phase = channel->sweep_phase + channel->sweep_speed;
    channel->sweep_phase = phase & 63;
    const s32 steps = s32(phase >> 6);
    const s32 pan = channel->pan + (channel->sweeps_down ? -steps : steps);
    // At 0 the sweep turns as soon as it arrives, at the top when a step would pass 127. The clamp
    // below keeps the pan in range either way.
    if (pan <= 0 && channel->sweeps_down) channel->sweeps_down = false;
    if (pan > 127) channel->sweeps_down = true;
    channel->pan = u8(std::clamp(pan, 0, 127));
}

s32 snd_wobble(Ptr<SoundChannel> channel) {
    if (--channel->wobble_countdown == 0) { // 0 ticks are 256
        // An offset of 0 means that the stretch without it has just ended. With amount 12, 3 ticks
        // on and 2 off, a note has one tick at 0, three at 12, two at 0 and so on, since the first
        // call already counts.
        const bool on = channel->wobble_offset == 0;
        channel->wobble_offset = on ? channel->wobble_amount.value() : s8(0);
        channel->wobble_countdown = on ? channel->wobble_on : channel->wobble_off;
    }
    return channel->wobble_offset;
}

float snd_vibrato(Ptr<SoundChannel> channel) {
    const s32 age = channel->note_age - channel->vibrato_delay;
    // The swing starts from 0 when the delay is over, so the pitch doesn't jump.
    channel->vibrato_offset = age > 0 ? sin_f32(channel->vibrato_step * float(age)) * channel->vibrato_depth : 0;
    return channel->vibrato_offset;
}

void snd_pitch_update(Ptr<SoundChannel> channel, s32 voice, float offset) {
    const s32 glide = channel->portamento, age = channel->note_age;
    const float from = channel->previous_pitch, to = channel->target_pitch;
    // Glides in a straight line over the units of portamento: from 60 to 64 in 8 units, the pitch
    // at age 2 is 61. Testing for 0 first avoids a division by it. The result is kept without bend
    // and vibrato, because the next note glides from it.
    channel->glide_pitch = glide == 0 || glide < age ? to : from + (to - from) / float(glide) * float(age);

    const float pitch = offset + channel->bend + channel->glide_pitch;
    if (pitch == channel->last_pitch) return;
    channel->last_pitch = pitch;
    float ratio = snd_pitch_ratio(float(pitch * octaves_per_semitone));
    if (ratio > highest_pitch_ratio) {
        ratio = 2;
        // A pitch too high for the synthesizer call is silenced instead. This works within the
        // same tick because update_voice calls snd_volume_update after this.
        channel->velocity = 0;
    }
    synth_set_pitch(voice_number(voice), ratio);
}

void snd_volume_update(Ptr<SoundChannel> channel, s32 voice) {
    constexpr u32 most = 0x0FFFFFFF;
    // Four factors of 127 make 260144641, which the shift by 13 turns into 31755. The limit is the
    // largest product that still fits 0x7FFF after the shift.
    const u32 product =
        u32(channel->volume * channel->envelope_level * channel->velocity) * u32(channel->volume_scale.value());
    u32 volume = product > most ? 0x7FFF : product >> 13;
    volume = volume * (channel->effects ? sound_driver->effect_master_volume : sound_driver->song_master_volume) >> 15;
    // A negative fade means that none is running. Otherwise the volume is its share of the full
    // length, so 30 left of 120 gives a quarter; the length must not be 0 then.
    if (channel->fade >= 0) volume = volume * u32(channel->fade) / u32(channel->fade_length);
    if (volume != channel->last_volume) {
        channel->last_volume = u16(volume);
        synth_set_volume(voice_number(voice), s16(volume), sound_driver->tick_length);
    }

    // The scale counts in 128ths, so 128 leaves the pan as it is.
    const u8 pan = channel->pan_scale * channel->pan >> 7 & 0x7F;
    if (pan != channel->last_pan) {
        channel->last_pan = pan;
        synth_set_pan(voice_number(voice), pan);
    }
    update_effect_send(*channel, voice);
}

// --- the other streams -----------------------------------------------------------------------------------------------

/// A value, and for how many units it stays. Bit 7 says that their number follows.
struct StreamValue {
    // Still contains bit 7; those who use the value mask it off.
    u8 byte;
    u16 units;
};
static StreamValue take_value(const auto& stream) {
    StreamReader reader{stream};
    StreamValue value{reader.byte(), 1};
    // A lone byte already stands for one unit, so the number counts from two: E4 03 is the value
    // 100 for 5 units.
    if (value.byte & 0x80) value.units = u16(reader.number() + 2);
    stream = reader.at;
    return value;
}

// Counts down one unit and reads the next volume when the current one has run out. Damage here
// ends the whole channel, not just this stream.
void snd_volume_stream_step(Ptr<SoundChannel> channel) {
    channel->next_volume += unit;
    if (--channel->volume_countdown != 0) return;
    if (!is_usable<u8>(channel->volumes)) return give_up(*channel, "its volumes lead out of memory");
    const StreamValue value = take_value(channel->volumes);
    channel->volume_countdown = value.units;
    channel->volume = value.byte & 0x7F;
}

void snd_bend_stream_step(Ptr<SoundChannel> channel) {
    channel->next_bend += unit;
    if (--channel->bend_countdown != 0) return;
    if (!is_usable<u8>(channel->bends)) return give_up(*channel, "its bends lead out of memory");
    const StreamValue value = take_value(channel->bends);
    channel->bend_countdown = value.units;
    channel->bend_value = float((value.byte & 0x7F) - bend_centre);
    // A byte equal to the centre leaves the pitch alone; the range scales the distance from it to
    // semitones.
    channel->bend = channel->bend_value * channel->bend_range;
}

// --- ticks -----------------------------------------------------------------------------------------------------------

static void run(const DriverCommand& command) {
    const u32 value = command.value;
    if (command.kind == DriverCommand::set_preset) {
        if (s32(value) < effect_preset_count) synth_set_fx_preset(s32(value));
        return;
    }
    // Goes through all channels, since those of a song share a handle. A handle that has gone out
    // of use matches none, and the command does nothing.
    for (SoundChannel& channel : SoundChannels()) {
        if (channel.handle != value) continue;
        if (command.kind == DriverCommand::pause) channel.flags |= SoundChannel::paused;
        else if (command.kind == DriverCommand::resume) channel.flags.clear(SoundChannel::paused);
    }
}

static void run_ring() {
    SoundDriver& driver = *sound_driver;
    // Equal positions mean an empty ring. This side moves just the read position, and does so
    // after the command has been carried out.
    while (driver.ring_read != driver.ring_write) {
        run(driver.ring[driver.ring_read]);
        driver.ring_read = (driver.ring_read + 1) % driver.ring_size;
    }
}

static void read_streams(SoundChannel& channel, s32 voice) {
    constexpr s32 most_notes = 64;
    // Catches up with the channel's time, which can take several notes in one tick. Notes of
    // length 0 never move next_note on, hence the limit. A held note stops the reading of notes,
    // while volumes and bends go on.
    for (s32 notes = 0; channel.notes && channel.note_length != SoundChannel::held; ++notes) {
        if (!is_before(channel.next_note, channel.time)) break;
        if (notes == most_notes) return give_up(channel, "its notes have no length");
        snd_stream_step(pointer_to(channel), voice);
    }
    while (channel.volumes && is_before(channel.next_volume, channel.time)) snd_volume_stream_step(pointer_to(channel));
    while (channel.bends && is_before(channel.next_bend, channel.time)) snd_bend_stream_step(pointer_to(channel));
}

// Envelope and sweep come first because snd_volume_update sends their results in the same tick.
static void update_voice(SoundChannel& channel, s32 voice) {
    const Ptr<SoundChannel> pointer = pointer_to(channel);
    if (channel.envelope_phase != EnvelopePhase::none) snd_envelope_step(pointer);
    while (channel.sweep_speed && is_before(channel.next_sweep, channel.time)) snd_pan_sweep(pointer);
    float offset = channel.pitch_offset;
    if (channel.vibrato_speed) offset += snd_vibrato(pointer);
    if (channel.wobble_on) offset += float(snd_wobble(pointer));
    // The voice is still fading out its old sample. A volume sent now would bring that sample back
    // before the new one starts.
    if (channel.pending_wave) return;
    snd_pitch_update(pointer, voice, offset);
    snd_volume_update(pointer, voice);
}

static void play_on(SoundChannel& channel, s32 voice) {
    // The fade counts ticks. At 0 the volume is 0 too, so the channel is freed one tick after it
    // has fallen silent.
    if (channel.fade >= 0 && --channel.fade < 0) return free_channel(channel);
    // This must come before the streams are read: the voice was muted during the last tick, and a
    // note read now could replace the waiting sample.
    if (channel.pending_wave) snd_voice_start(pointer_to(channel), voice);
    channel.time += channel.scaled_tempo.value();
    read_streams(channel, voice);
    if (!channel.notes) return;
    if (channel.sounding) update_voice(channel, voice);
    // In units, for the glide and vibrato of the next tick; take_note sets it back to 0 for a new
    // note.
    channel.note_age = u16((channel.time - channel.note_start) / unit);
}

s32 snd_tick(Ptr<SynthClient>) {
    run_ring();
    // Channels without a voice come first and get negative numbers, so the first channel with a
    // voice has voice 0. The number must go up for every channel, even an idle one.
    s32 voice = -SoundDriver::voiceless_channels;
    for (SoundChannel& channel : SoundChannels()) {
        // The time of a paused channel stands still, so on resuming it goes on at the same place
        // in its streams.
        const bool paused = channel.flags.has(SoundChannel::paused);
        if (channel.notes && !paused) play_on(channel, voice);
        // Who has nothing more to play falls silent during this tick, and gives the voice back at the next. So does a
        // paused song, whose long notes would hum on for as long as the pause lasts; it keeps its voices.
        if (channel.sounding && (!channel.notes || paused)) {
            // Silencing and stopping take two ticks: the first finds a volume and mutes, the next
            // finds 0 and stops the voice. After a pause, the muted volume of 0 makes
            // snd_volume_update send the real one again.
            if (channel.last_volume != 0) {
                mute(channel, voice);
            } else if (!channel.notes) {
                synth_stop_voice(voice_number(voice));
                channel.sounding = false;
            }
        }
        ++voice;
    }
    return sound_driver->tick_length;
}

// A constant at namespace scope is private to its file by default; extern makes the table visible
// to others.
extern const std::span<const RoutineEntry> sound_tick_routines{
    routines<snd_tick, snd_song_start, snd_channel_pick, snd_effect_start, snd_effect_restart, snd_stream_step,
             snd_volume_stream_step, snd_bend_stream_step, snd_voice_start, snd_envelope_start, snd_envelope_step,
             snd_pan_sweep, snd_wobble, snd_vibrato, snd_pitch_update, snd_volume_update, snd_pitch_ratio, snd_random>};

} // namespace game
