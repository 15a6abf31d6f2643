/*
 * Carries out the commands that stand between the notes of a stream. Each handler gets the channel
 * and the address of its operands, writes what it finds into the channel, and returns where
 * reading goes on: past its operands, at another place for loops and jumps, or null at the end.
 * Operands therefore have to be stepped over even where a command has no effect, or the next
 * command would be read from the wrong byte. Most handlers touch only their own channel, but a
 * song's tempo reaches all channels of that song, and an effect started from a stream is joined to
 * the handle of the one that started it.
 */
#include "game/sound/driver/stream_commands.hpp"

#include "game/sound/driver/tick.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"

#include <cmath>
#include <numbers>

namespace game {

// --- the stream's course ---------------------------------------------------------------------------------------------

Ptr<u8> snd_cmd_end(Ptr<SoundChannel> channel, Ptr<u8>) {
    // The null returned next is also what notes holds in a free channel.
    free_channel(*channel);
    return null;
}

static constexpr u8 endless = 255;

// Opens a loop whose operand says how often its body is played in all. The volume and bend streams
// run beside the notes, so their places are kept along with that of the notes.
Ptr<u8> snd_cmd_loop_start(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    const u8 depth = channel->loop_depth;
    // Keeps depth within the arrays, which have room for four nested loops.
    if (depth >= SoundChannel::deepest_loop) return operands + 1;
    channel->loop_counts[depth] = operands[0].value();
    channel->loop_notes[depth] = operands + 1;
    channel->loop_volumes[depth] = channel->volumes.value();
    channel->loop_bends[depth] = channel->bends.value();
    channel->loop_volume_countdowns[depth] = channel->volume_countdown.value();
    channel->loop_bend_countdowns[depth] = channel->bend_countdown.value();
    channel->loop_channel_volumes[depth] = channel->volume.value();
    channel->loop_bend_values[depth] = channel->bend_value.value();
    channel->loop_depth = depth + 1;
    return operands + 1;
}

// Goes back to the start of the innermost loop, or on when its last round is over. With a count of
// 3, the first end leaves 2 and goes back, the second leaves 1 and goes back, and the third finds
// 1 and closes the loop.
Ptr<u8> snd_cmd_loop_end(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // An end without an open loop is passed over; the index below would be -1.
    if (channel->loop_depth == 0) return operands;
    const s32 loop = channel->loop_depth - 1;
    const u8 count = channel->loop_counts[loop];
    if (count == 1) {
        channel->loop_depth = u8(loop);
        return operands;
    }
    // A count of 0 wraps to 255 here at the first end and is left alone from then on.
    if (count != endless) channel->loop_counts[loop] = u8(count - 1); // 0 is endless, too
    channel->volumes = channel->loop_volumes[loop];
    channel->bends = channel->loop_bends[loop];
    channel->volume_countdown = channel->loop_volume_countdowns[loop];
    channel->bend_countdown = channel->loop_bend_countdowns[loop];
    // The countdowns put back above tell how long a value still stays, so the values they belong
    // to must come back with them. The bend range isn't kept by the loop, hence the bend is worked
    // out again with the range that holds now.
    channel->volume = channel->loop_channel_volumes[loop];
    channel->bend_value = channel->loop_bend_values[loop];
    channel->bend = channel->bend_value * channel->bend_range;
    return channel->loop_notes[loop];
}

// Takes three halfwords, the offsets into the streams of notes, volumes and bends in this order,
// each counted from the start of its stream.
Ptr<u8> snd_cmd_jump(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    const Ptr<u8> notes = channel->notes_start + reader.halfword();
    const u16 volumes = reader.halfword(), bends = reader.halfword();
    if (channel->volumes_start) channel->volumes = channel->volumes_start + volumes;
    if (channel->bends_start) channel->bends = channel->bends_start + bends;
    // The old countdowns belong to the places just left; with 1 they don't hold up the values at
    // the new ones.
    channel->volume_countdown = channel->bend_countdown = 1;
    return notes;
}

Ptr<u8> snd_cmd_marker(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    const u8 marker = reader.byte();
    const u16 value = reader.number();
    // Comparing both bits at once asks for markers_reported to be set and paused to be clear: 2
    // passes, while 0, 1 and 3 don't.
    const u32 flags = channel->flags & (SoundChannel::paused | SoundChannel::markers_reported);
    const auto callback = sound_driver->marker_callback.value();
    if (flags == SoundChannel::markers_reported && callback) callback(channel->handle, marker, value);
    return reader.at;
}

// Starts another effect of the same table with this channel's scales and a priority one higher,
// then gives its channels this channel's handle and fade, so that stopping or changing the handle
// reaches them too. In a song the number is read and nothing starts.
Ptr<u8> snd_cmd_start_effect(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    const u16 effect = reader.number();
    if (!channel->effects) return reader.at;
    const u32 own_handle = channel->handle;
    const u32 handle =
        snd_effect_start(channel->effects, effect, channel->volume_scale, channel->pan_scale, channel->priority + 1);
    // Has to be found out before the loop below, which gives this channel its old handle back.
    const bool took_this_channel = channel->handle != own_handle; // as all are in use
    for (SoundChannel& other : SoundChannels()) {
        // A handle of 0 means that nothing was started, and must not match channels that have
        // none.
        if (handle == 0 || other.handle != handle) continue;
        other.handle = own_handle;
        other.fade = channel->fade.value();
        other.fade_length = channel->fade_length.value();
    }
    // If the new effect has taken this channel, its notes already point into the new stream, and
    // returning reader.at would carry on with the old one.
    return took_this_channel ? channel->notes.value() : reader.at;
}

Ptr<u8> snd_cmd_skip1(Ptr<SoundChannel>, Ptr<u8> operands) { return operands + 1; }
Ptr<u8> snd_cmd_skip2(Ptr<SoundChannel>, Ptr<u8> operands) { return operands + 2; }

// --- tempo and lengths -----------------------------------------------------------------------------------------------

Ptr<u8> snd_cmd_tempo(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // The operand is in beats a minute. A beat is 48 units of 256, or 12288, so 120 beats a minute
    // pass 0x6000 = 24576 in a second. At 60 ticks a second, 120 gives 24576 / 60 = 409 for a
    // tick, the fraction being dropped.
    const s32 tempo = operands[0] * 0x6000 / 120 / sound_driver->tick_rate;
    // In an effect, the tempo holds for this channel alone and tempo_scale isn't applied.
    if (channel->effects) {
        channel->scaled_tempo = u16(tempo);
        return operands + 1;
    }
    for (SoundChannel& other : SoundChannels()) {
        if (other.song != channel->song) continue;
        other.tempo = u16(tempo);
        // The unscaled tempo is kept above, as each channel has its own scale: 409 at a scale of
        // 64 becomes 409 * 64 >> 7 = 204.
        other.scaled_tempo = u16(tempo * other.tempo_scale >> 7);
    }
    return operands + 1;
}

Ptr<u8> snd_cmd_fixed_length(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    // A length of 0 does the same as snd_cmd_fixed_length_off.
    channel->fixed_length = reader.number();
    return reader.at;
}
Ptr<u8> snd_cmd_fixed_length_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->fixed_length = 0;
    return operands;
}
Ptr<u8> snd_cmd_next_length(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->length_follows = true;
    return operands;
}

// --- instruments -----------------------------------------------------------------------------------------------------

Ptr<u8> snd_cmd_instrument(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    channel->instrument = reader.number();
    return reader.at;
}

Ptr<u8> snd_cmd_drums(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    const u16 first = reader.number();
    // Moves the start of the drum table, so that its first record is the song's record number
    // `first`. Effects have no song to take drums from and keep what they have.
    if (channel->song) channel->drums = channel->song->drums + first;
    return reader.at;
}
Ptr<u8> snd_cmd_drums_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->drums = null;
    return operands;
}

Ptr<u8> snd_cmd_legato_on(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->legato = true;
    return operands;
}
Ptr<u8> snd_cmd_legato_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->legato = false;
    return operands;
}

// Copies an envelope into the channel and works out its steps beforehand. Steps have a sign: with
// a `one` of 1, a peak of 127, a sustain level of 67 and a decay length of 20, the decay step is 1
// / 20 * -60 = -3.
void set_envelope(SoundChannel& channel, Ptr<EnvelopeRecord> envelope, double one) {
    if (!is_usable(envelope)) return give_up(channel, "its envelopes lie outside of memory");
    // A speed of 0 counts as 1, since the next line divides by it.
    channel.envelope_speed = envelope->speed ? envelope->speed.value() : u8(1);
    channel.inverse_speed = 1024u / channel.envelope_speed;
    channel.start_level = envelope->start;
    channel.attack_length = envelope->attack_length;
    channel.peak_level = envelope->peak;
    channel.decay_length = envelope->decay_length;
    channel.sustain_level = envelope->sustain;
    channel.release_length = envelope->release_length;
    channel.attack_step = float(one / envelope->attack_length * (envelope->peak - envelope->start));
    channel.decay_step = float(one / envelope->decay_length * (envelope->sustain - envelope->peak));
    // No level goes in here, because the release sets out from whatever level the note has reached
    // by then.
    channel.release_step = float(one / envelope->release_length);
}

// The record stands in the stream itself, so its seven bytes are the operands.
Ptr<u8> snd_cmd_envelope(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    const auto envelope = operands.as<EnvelopeRecord>();
    set_envelope(*channel, envelope, one_for_envelopes);
    return (envelope + 1).as<u8>();
}
Ptr<u8> snd_cmd_envelope_index(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    const u16 index = reader.number();
    // An effect has no envelope table and keeps its present envelope.
    if (channel->song) set_envelope(*channel, channel->song->envelopes + index, one_for_envelopes);
    return reader.at;
}
Ptr<u8> snd_cmd_envelope_hold(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->envelope_held = true;
    return operands;
}
Ptr<u8> snd_cmd_envelope_retrigger(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->envelope_held = false;
    return operands;
}

// The two ways to time the release exclude each other, so each command clears the other's field.
// This one takes a byte, the other a halfword.
Ptr<u8> snd_cmd_release_before_end(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->release_after_start = 0;
    channel->release_before_end = operands[0].value();
    return operands + 1;
}
Ptr<u8> snd_cmd_release_after_start(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    StreamReader reader{operands};
    channel->release_before_end = 0;
    channel->release_after_start = reader.halfword();
    return reader.at;
}

// --- pitch -----------------------------------------------------------------------------------------------------------

Ptr<u8> snd_cmd_transpose(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // The byte is signed: 0xF4 lowers notes by 12 semitones.
    channel->transpose = s8(operands[0]);
    return operands + 1;
}
Ptr<u8> snd_cmd_transpose_ignore(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->transpose_ignored = true;
    return operands;
}
/// Somewhere around the second operand, in the range of the first.
static s32 random_value(Ptr<u8> operands) { return snd_random(operands[0]) + operands[1]; }

Ptr<u8> snd_cmd_random_transpose(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // The sum is made from unsigned bytes and becomes negative only here: a second operand of 0xF4
    // and a random value of 2 make 246, which is -10.
    channel->transpose = s8(random_value(operands));
    return operands + 2;
}

Ptr<u8> snd_cmd_pitch_offset(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    const float offset = float(s8(operands[0]) / pitch_offset_divisor);
    // pitch_offset also holds the game's share, so only the stream's share is exchanged. With 2
    // from the game and 1 from the stream it is 3; a new stream offset of 0.5 adds -0.5 and leaves
    // 2.5.
    channel->pitch_offset += offset - channel->stream_pitch_offset;
    channel->stream_pitch_offset = offset;
    return operands + 1;
}
Ptr<u8> snd_cmd_bend_range(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->bend_range = float(operands[0] * bend_range_unit);
    // Applies the new range to a bend already in force, without waiting for the next value of the
    // bend stream.
    channel->bend = channel->bend_value * channel->bend_range;
    return operands + 1;
}

Ptr<u8> snd_cmd_portamento(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->portamento = operands[0].value();
    // Gliding takes over from the pitch the channel aims at now, not from one that an earlier
    // portamento left behind. An operand of 0 turns gliding off.
    if (channel->portamento) channel->glide_pitch = channel->target_pitch.value();
    return operands + 1;
}
Ptr<u8> snd_cmd_portamento_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->portamento = 0;
    return operands;
}

static Ptr<u8> set_vibrato(SoundChannel& channel, Ptr<u8> operands, Ptr<double> constants, float sign) {
    constexpr double whole_turn = 2 * std::numbers::pi;
    // The constants may begin with the whole turn or with the depth divisor. If the first is 2 pi
    // to within 0.001, the divisor is the second; otherwise it is the first.
    const double depth_divisor = constants[std::abs(constants[0] - whole_turn) < 0.001 ? 1 : 0];
    channel.vibrato_delay = operands[0].value();
    channel.vibrato_speed = operands[1].value();
    channel.vibrato_depth = sign * float(operands[2] / depth_divisor);
    // The speed is the number of units a full swing takes: 24 gives about 0.262, or 15 degrees,
    // for each.
    channel.vibrato_step = float(whole_turn / channel.vibrato_speed);
    return operands + 3;
}
Ptr<u8> snd_cmd_vibrato_up(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    return set_vibrato(*channel, operands, vibrato_up_constants, 1);
}
Ptr<u8> snd_cmd_vibrato_down(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    return set_vibrato(*channel, operands, vibrato_down_constants, -1);
}
Ptr<u8> snd_cmd_vibrato_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->vibrato_speed = 0;
    // Without this the pitch would stay where the last swing had moved it.
    channel->vibrato_offset = 0;
    return operands;
}

// Its times are in ticks, so unlike the vibrato, which goes by units, it keeps its pace when the
// tempo changes.
Ptr<u8> snd_cmd_wobble(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->wobble_amount = s8(operands[0]);
    channel->wobble_on = operands[1].value();
    channel->wobble_off = operands[2].value();
    return operands + 3;
}
Ptr<u8> snd_cmd_wobble_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->wobble_on = 0;
    return operands;
}

// --- volume, pan and effect ------------------------------------------------------------------------------------------

Ptr<u8> snd_cmd_volume(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->volume = operands[0].value();
    return operands + 1;
}
Ptr<u8> snd_cmd_random_volume(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->volume = u8(random_value(operands));
    return operands + 2;
}

Ptr<u8> snd_cmd_velocity(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->velocity_follows = false;
    channel->default_velocity = operands[0].value();
    return operands + 1;
}
Ptr<u8> snd_cmd_velocity_on(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    channel->velocity_follows = true;
    return operands;
}
Ptr<u8> snd_cmd_velocity_off(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // default_velocity is kept, so what snd_cmd_velocity set last counts again.
    channel->velocity_follows = false;
    return operands;
}

Ptr<u8> snd_cmd_pan(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // Streams give the pan in twice the channel's steps, as drum records do: 128 becomes 64, and
    // 255 becomes 127.
    channel->pan = operands[0] >> 1;
    return operands + 1;
}
Ptr<u8> snd_cmd_random_pan(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // Unlike in snd_cmd_pan the sum isn't halved, so both operands are in the channel's own steps.
    channel->pan = u8(random_value(operands));
    return operands + 2;
}
Ptr<u8> snd_cmd_pan_sweep(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // The phase and direction stay, so a sweep under way changes its speed from where it stands.
    channel->sweep_speed = operands[0].value();
    return operands + 1;
}

Ptr<u8> snd_cmd_fx_send(Ptr<SoundChannel> channel, Ptr<u8> operands) {
    // least_effect_send is left alone, so the floor that the game has set still holds.
    channel->effect_send = operands[0].value();
    return operands + 1;
}
Ptr<u8> snd_cmd_fx_preset(Ptr<SoundChannel>, Ptr<u8> operands) {
    // The preset belongs to the synthesizer and not to a channel, so the change is heard in all
    // that goes through the effect. The setting must be exactly 1.
    if (sound_driver->songs_change_preset == 1) synth_set_fx_preset(operands[0]);
    return operands + 1;
}

// Lists every handler above, and a new one has to be entered here as well. A const at namespace
// level is private to its file by default, hence the extern.
extern const std::span<const RoutineEntry> stream_command_routines{
    routines<snd_cmd_end, snd_cmd_loop_start, snd_cmd_loop_end, snd_cmd_jump, snd_cmd_marker, snd_cmd_start_effect,
             snd_cmd_skip1, snd_cmd_skip2, snd_cmd_tempo, snd_cmd_fixed_length, snd_cmd_fixed_length_off,
             snd_cmd_next_length, snd_cmd_instrument, snd_cmd_drums, snd_cmd_drums_off, snd_cmd_legato_on,
             snd_cmd_legato_off, snd_cmd_envelope, snd_cmd_envelope_index, snd_cmd_envelope_hold,
             snd_cmd_envelope_retrigger, snd_cmd_release_before_end, snd_cmd_release_after_start, snd_cmd_transpose,
             snd_cmd_transpose_ignore, snd_cmd_random_transpose, snd_cmd_pitch_offset, snd_cmd_bend_range,
             snd_cmd_portamento, snd_cmd_portamento_off, snd_cmd_vibrato_up, snd_cmd_vibrato_down, snd_cmd_vibrato_off,
             snd_cmd_wobble, snd_cmd_wobble_off, snd_cmd_volume, snd_cmd_random_volume, snd_cmd_velocity,
             snd_cmd_velocity_on, snd_cmd_velocity_off, snd_cmd_pan, snd_cmd_random_pan, snd_cmd_pan_sweep,
             snd_cmd_fx_send, snd_cmd_fx_preset>};

} // namespace game
