/*
 * Turns the next stretch of a voice's sound data into list commands: a load from where the data
 * was fetched, then a decode. decoder_pull picks a routine by the wave's kind and hands it a
 * VoiceSource, whose methods lead back to load_data and decoder_chunk. The voice's reader is the
 * state they share, and decoder_param rewinds it or gives it a new wave.
 */
#include "game/sound/synthesizer/decoder.hpp"

#include "game/sound/synthesizer/wave_pulls.hpp"

namespace game {

s32 decoder_param(Ptr<PhysicalVoice> voice, SoundChange change, u32 value) {
    const WaveReader& reader = *voice->reader;
    if (change == SoundChange::reset) reader.rewind();
    if (change == SoundChange::wave_table) {
        reader.wave = Ptr<WaveTable>(value);
        if (value) reader.start(Ptr<WaveTable>(value));
    }
    return 0;
}
s32 decoder_param_entry(Ptr<PhysicalVoice> voice, SoundChange change, u32 value) {
    return decoder_param(voice, change, value);
}

/// Loads the next data to `place`, from whole 8 bytes on: returns how many of them lie before the data.
static s32 load_data(Ptr<AudioCommand>& end, const WaveReader& reader, s32 bytes, s32 place) {
    // Transfers start at whole 8 bytes and span whole 8 bytes. For 9 bytes at 0x1003, before is 3
    // and 16 bytes are loaded from 0x1000.
    const u32 address = reader.fetch(reader.next, bytes, reader.fetch_state);
    const s32 before = address % 8;
    end = append(end, {audio::load(place, (before + bytes + 7) & ~7, address - before)});
    return before;
}

Ptr<AudioCommand> decoder_chunk(Ptr<AudioCommand> end, Ptr<PhysicalVoice> voice, s32 samples, s32 bytes, s16 output,
                                s32 input, u32 continuation) {
    const WaveReader& reader = *voice->reader;
    // The data may begin up to 7 bytes after the place loaded to, so input moves on by as much.
    if (bytes > 0) input += load_data(end, reader, bytes, input);
    // The loop state has to be named before the decode that begins with it.
    if (continuation & audio::from_loop) end = append(end, {audio::set_loop(reader.loop_state)});
    reader.first = 0;
    return append(end, {audio::decode(continuation, input, output, 2 * samples, reader.decoder_state)});
}

namespace {
struct VoiceSource {
    Ptr<PhysicalVoice> voice;
    const WaveReader& reader = *voice->reader;

    s32 load(Ptr<AudioCommand>& end, s32 bytes, s32 place) const { return load_data(end, reader, bytes, place); }
    Ptr<AudioCommand> decode(Ptr<AudioCommand> end, s32 samples, s32 bytes, s16 output, s32 input,
                             u32 continuation) const {
        return decoder_chunk(end, voice, samples, bytes, output, input, continuation);
    }
};
} // namespace

Ptr<AudioCommand> decoder_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end) {
    if (samples == 0) return end;
    const VoiceSource source{voice};
    return source.reader.wave->kind == WaveKind::adpcm ? pull_adpcm(source, place, samples, end)
                                                       : pull_raw(source, place, samples, end);
}

extern const std::span<const RoutineEntry> decoder_routines{
    routines<decoder_param, decoder_param_entry, decoder_pull, decoder_chunk>};

} // namespace game
