/*
 * Turns parts written as text into the byte streams that the sound driver plays. Reader and
 * read_drum make a Score of timed notes and levels; for a song, SongWriter deals the notes out to
 * voices, writes a looping stream for each voice and one of volumes for each part, and finally the
 * tables that point to them from the header. An effect becomes a single stream without tables.
 * Times are counted in 192nds of a bar throughout, and mistakes in the text are thrown as
 * std::runtime_error with the instrument's name wherever the part is known.
 */
#include "cartridge/sound/notation.hpp"

#include "cartridge/sound/blocks.hpp"
#include "game/sound/driver/stream_commands.hpp"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

namespace cartridge {
namespace {

// --- commands --------------------------------------------------------------------------------------------------------

constexpr u32 routines[]{
    // A routine's place here makes its byte in the streams: this one is 0x80, the next 0x81.
    // command_routines hands out the same list, so whoever calls the routines by it agrees with
    // byte_of; streams compiled with another order no longer fit.
    game::address_of<game::snd_cmd_end>,
    game::address_of<game::snd_cmd_loop_start>,
    game::address_of<game::snd_cmd_loop_end>,
    game::address_of<game::snd_cmd_jump>,
    game::address_of<game::snd_cmd_marker>,
    game::address_of<game::snd_cmd_start_effect>,
    game::address_of<game::snd_cmd_skip1>,
    game::address_of<game::snd_cmd_skip2>,
    game::address_of<game::snd_cmd_tempo>,
    game::address_of<game::snd_cmd_fixed_length>,
    game::address_of<game::snd_cmd_fixed_length_off>,
    game::address_of<game::snd_cmd_next_length>,
    game::address_of<game::snd_cmd_instrument>,
    game::address_of<game::snd_cmd_drums>,
    game::address_of<game::snd_cmd_drums_off>,
    game::address_of<game::snd_cmd_legato_on>,
    game::address_of<game::snd_cmd_legato_off>,
    game::address_of<game::snd_cmd_envelope>,
    game::address_of<game::snd_cmd_envelope_index>,
    game::address_of<game::snd_cmd_envelope_hold>,
    game::address_of<game::snd_cmd_envelope_retrigger>,
    game::address_of<game::snd_cmd_release_before_end>,
    game::address_of<game::snd_cmd_release_after_start>,
    game::address_of<game::snd_cmd_transpose>,
    game::address_of<game::snd_cmd_transpose_ignore>,
    game::address_of<game::snd_cmd_random_transpose>,
    game::address_of<game::snd_cmd_pitch_offset>,
    game::address_of<game::snd_cmd_bend_range>,
    game::address_of<game::snd_cmd_portamento>,
    game::address_of<game::snd_cmd_portamento_off>,
    game::address_of<game::snd_cmd_vibrato_up>,
    game::address_of<game::snd_cmd_vibrato_down>,
    game::address_of<game::snd_cmd_vibrato_off>,
    game::address_of<game::snd_cmd_wobble>,
    game::address_of<game::snd_cmd_wobble_off>,
    game::address_of<game::snd_cmd_volume>,
    game::address_of<game::snd_cmd_random_volume>,
    game::address_of<game::snd_cmd_velocity>,
    game::address_of<game::snd_cmd_velocity_on>,
    game::address_of<game::snd_cmd_velocity_off>,
    game::address_of<game::snd_cmd_pan>,
    game::address_of<game::snd_cmd_random_pan>,
    game::address_of<game::snd_cmd_pan_sweep>,
    game::address_of<game::snd_cmd_fx_send>,
    game::address_of<game::snd_cmd_fx_preset>,
};
// The command must stand in the list. For one that doesn't, find returns the list's end, and the
// byte would belong to no routine.
template <auto Command>
constexpr u8 byte_of = u8(0x80 + (std::ranges::find(routines, game::address_of<Command>) - std::begin(routines)));

// --- from text to notes ----------------------------------------------------------------------------------------------

constexpr u32 whole = 192, bar = whole; // in 48ths of a beat
// Written in place of a pitch, so notes must stay below it: c8 would give 12 * 8 + 0 = 96 as well.
constexpr u8 rest = 96;

// Start and length are in the units of whole, and end() is the first moment after the note.
struct Note {
    u32 start, length;
    u8 pitch, velocity;
    u32 end() const { return start + length; }
};

struct LevelMark {
    u32 time;
    double level;           // from 0 to 1
    bool is_reached_slowly; // from the mark before
};

struct Score {
    std::vector<Note> notes;
    std::vector<LevelMark> marks;
    u32 length = 0;

    // Relies on the marks being in order of time, which Reader keeps since its time only grows.
    // Before the first mark everything is at full level. With 0.55 marked at 192 and 0.89 reached
    // slowly at 384, time 288 gets 0.72. The division is by more than zero, because the next mark
    // lies after the time and the last one doesn't.
    double level(u32 time) const {
        const auto next = std::ranges::find_if(marks, [&](const LevelMark& mark) { return mark.time > time; });
        if (next == marks.begin()) return 1;
        const LevelMark& last = next[-1];
        if (next == marks.end() || !next->is_reached_slowly) return last.level;
        return std::lerp(last.level, next->level, double(time - last.time) / (next->time - last.time));
    }
};

[[noreturn]] void refuse(const Part& part, const std::string& what) {
    throw std::runtime_error(std::string(part.instrument.name) + ": " + what);
}

/// Writes out what is to be repeated.
std::string unfold(std::string text) {
    // The first ")*" and the nearest bracket before it enclose a repetition without another
    // inside, so nested ones are unfolded from within. "(c d)*2" becomes "c d c d " with a space
    // after each round, or the last word would run into the next first one. A count of 0 removes
    // the text.
    for (size_t close; (close = text.find(")*")) != std::string::npos;) {
        const size_t open = text.rfind('(', close);
        if (open == std::string::npos) throw std::runtime_error("a repetition has no beginning: " + text);
        size_t digits;
        const int times = std::stoi(text.substr(close + 2), &digits);
        std::string repeated;
        for (int i = 0; i < times; ++i) repeated += text.substr(open + 1, close - open - 1) + ' ';
        text.replace(open, close + 2 + digits - open, repeated);
    }
    return text;
}

/// The driver is silent for notes more than an octave above their sample's own.
void check_pitches(const Part& part, const Score& score) {
    // Kept from call to call, so that a wave is made only once for its frequency, however many
    // parts use it.
    static std::map<MakeWave*, double> frequencies;
    const auto [own, is_new] = frequencies.try_emplace(part.instrument.wave);
    if (is_new) own->second = part.instrument.wave().frequency;
    // Pitch 57 is a4, at 440 Hz. The limit is 2.01 instead of 2 so that a note exactly an octave
    // up isn't refused for a rounding error.
    for (const Note& note : score.notes)
        if (440 * std::exp2((note.pitch - 57) / 12.0) > 2.01 * own->second)
            refuse(part, "nobody would hear its high notes: " + part.notes);
}

// Reads one part's text, word by word. Length, octave and a pending slow change carry over from
// one word to the next. Each Reader is good for one read(), which moves the score out, and the
// part must outlive it.
class Reader {
public:
    explicit Reader(const Part& p) : part(p) {}

    Score read() {
        // Repetitions are unfolded before anything else, so the bar lines within them are checked
        // in each round.
        std::istringstream words(unfold(part.notes));
        for (std::string word; words >> word;) {
            // A bar line may stand alone or right before a note. After the last one is taken the
            // word may be empty; word[0] is then the null character, which ends the loop.
            for (; word[0] == '|'; word.erase(0, 1)) check_bar();
            if (word.empty()) continue;
            if (word[0] == '@') read_level(word.substr(1));
            else read_notes(word);
        }
        check_pitches(part, score);
        return std::move(score);
    }

private:
    const Part& part;
    Score score;
    // A quarter note in the fourth octave, until a note names something else.
    u32 length = whole / 4;
    s32 octave = 4;
    bool is_reached_slowly = false;

    // A bar line writes nothing, it only checks the time so far: at 240 units the message names
    // bar 2.
    void check_bar() {
        if (score.length % bar != 0) refuse(part, "bar " + std::to_string(score.length / bar + 1) + " isn't full");
    }

    void read_level(const std::string& word) {
        static const std::map<std::string, double> levels{{"pp", 0.42}, {"p", 0.55}, {"mp", 0.66},
                                                          {"mf", 0.78}, {"f", 0.89}, {"ff", 1}};
        if (word == "<" || word == ">") {
            // Both signs do the same: they repeat the present level here, so that the change
            // starts at this point and not at the mark before. Whether it gets louder or softer
            // follows from the next level named. If none comes, the level stays.
            if (score.marks.empty()) refuse(part, "it must be known how loud it is before that changes");
            score.marks.push_back({score.length, score.marks.back().level, false});
            is_reached_slowly = true;
            return;
        }
        const auto level = levels.find(word);
        if (level == levels.end()) refuse(part, "how loud is @" + word + "?");
        // The exchange uses up the pending change, so the level after this one is reached at once
        // again.
        score.marks.push_back({score.length, level->second, std::exchange(is_reached_slowly, false)});
    }

    /// Takes a number from the beginning of the text.
    static s32 take_number(std::string_view& text, s32 otherwise) {
        s32 number = 0;
        const size_t before = text.size();
        for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1))
            number = 10 * number + text[0] - '0';
        // Without any digit the text is untouched and the caller's default holds.
        return text.size() < before ? number : otherwise;
    }

    u8 take_pitch(std::string_view& text) {
        static constexpr s32 semitones[]{9, 11, 0, 2, 4, 5, 7}; // of a to g above c
        s32 pitch = semitones[text[0] - 'a'];
        text.remove_prefix(1);
        // The first letter is already taken, so in "bb3" the second b is a flat: 12 * 3 + 11 - 1 =
        // 46.
        for (; !text.empty() && (text[0] == '#' || text[0] == 'b'); text.remove_prefix(1))
            pitch += text[0] == '#' ? 1 : -1;
        // The octave is remembered: after "c#5", which is 61, a plain "d" is 62.
        octave = take_number(text, octave);
        return u8(12 * octave + pitch);
    }

    // Reads a rest or a chord such as "c4+e+g/2.": pitches joined by +, then perhaps a length,
    // which also holds for the words after it.
    void read_notes(const std::string& word) {
        std::string_view text = word;
        std::vector<u8> pitches;
        if (text[0] == 'r') {
            text.remove_prefix(1);
        } else {
            do {
                if (text[0] == '+') text.remove_prefix(1);
                if (text.empty() || text[0] < 'a' || text[0] > 'g') refuse(part, "what is " + word + "?");
                pitches.push_back(take_pitch(text));
            } while (!text.empty() && text[0] == '+');
        }
        // Must be looked for before the numbers, as the branch below would leave the ~ over and
        // refuse it.
        if (text == "/~") {
            text = "";
            length = game::SoundChannel::held;
        } else if (!text.empty() && text[0] == '/') {
            text.remove_prefix(1);
            // "/8" makes 24 units and "/8." 36; "/3" makes 64, a third of a bar. A slash without a
            // number means a whole note.
            length = whole / u32(std::max(1, take_number(text, 0)));
            if (!text.empty() && text[0] == '.') {
                text.remove_prefix(1);
                length += length / 2;
            }
        }
        // What nobody has taken by now is a mistake in the text.
        if (!text.empty()) refuse(part, "what is " + word + "?");

        const u32 start = score.length, beat = whole / 4;
        // The first note of a bar is the loudest, those on the other beats come next, and those
        // between are softest.
        const u8 velocity = start % bar == 0 ? 118 : start % beat == 0 ? 110 : 100;
        // A chord's notes share start and length, and time moves on once for all of them. A rest
        // has no pitches, so for it only the time moves.
        for (const u8 pitch : pitches) score.notes.push_back({start, length, pitch, velocity});
        score.length += length;
    }
};

// Each sign is a sixteenth, 12 units, so 16 of them fill a bar; spaces don't count. The drum's
// number is stored as the pitch.
Score read_drum(const Part& part, u8 number) {
    constexpr u32 sixteenth = whole / 16;
    Score score;
    for (const char sign : unfold(part.notes)) {
        if (sign == ' ') continue;
        if (sign == '|') {
            if (score.length % bar != 0) refuse(part, "bar " + std::to_string(score.length / bar + 1) + " isn't full");
            continue;
        }
        // Velocity 0 marks both the silent "." and unknown signs, which the next lines tell apart.
        const u8 velocity = sign == 'X' ? 122 : sign == 'x' ? 98 : sign == 'o' ? 68 : 0;
        if (velocity != 0) score.notes.push_back({score.length, sixteenth, number, velocity});
        else if (sign != '.') refuse(part, std::string("what is ") + sign + "?");
        score.length += sixteenth;
    }
    return score;
}

// --- from notes to streams -------------------------------------------------------------------------------------------

/// Deals a score's notes out to the part's voices, each time to the one that has been silent for longest.
std::vector<std::vector<Note>> deal_out(const Part& part, const Score& score) {
    std::vector<std::vector<Note>> result(part.instrument.voices);
    for (const Note& note : score.notes) {
        const auto end = [](const std::vector<Note>& notes) { return notes.empty() ? 0 : notes.back().end(); };
        std::vector<Note>& voice = *std::ranges::min_element(result, {}, end);
        // If even the voice that ended first still sounds, so do all the others. Among equals the
        // lowest number is taken, so a chord's notes fill the voices in the order they are
        // written.
        if (end(voice) > note.start)
            refuse(part, "more notes than voices in bar " + std::to_string(note.start / bar + 1));
        voice.push_back(note);
    }
    return result;
}

// One byte up to 127, otherwise two with the top bit set in the first: 200 becomes 0x80 0xC8.
// Numbers can't exceed 0x7FFF.
void put_number(Block& stream, u32 number) {
    if (number < 0x80) stream.put(u8(number));
    else stream.put(u16(0x8000 | number));
}
void put_note(Block& stream, u8 pitch, u8 velocity, u32 length) {
    stream.put(pitch);
    stream.put(velocity);
    put_number(stream, length);
}

// Notes must come in order and without overlap, as deal_out leaves them. The streams hold no start
// times, only lengths, so every gap must be written as a rest. The last rest reaches the score's
// end; without it a looping voice would come back too early and drift from the others.
void put_notes(Block& stream, const std::vector<Note>& notes, u32 length) {
    u32 time = 0;
    const auto rest_until = [&](u32 end) {
        if (time < end) put_note(stream, rest, 0, end - time);
        time = end;
    };
    for (const Note& note : notes) {
        rest_until(note.start);
        put_note(stream, note.pitch, note.velocity, note.length);
        time = note.end();
    }
    rest_until(length);
}

void put_envelope(Block& stream, const Envelope& e) {
    for (const u8 value : {e.speed, e.start, e.attack, e.peak, e.decay, e.sustain, e.release}) stream.put(value);
}

// The wave must be in the bank: for any other the result is the bank's size, an index past its
// end.
u16 index_of(MakeWave* wave, std::span<MakeWave* const> bank) {
    return u16(std::ranges::find(bank, wave) - bank.begin());
}

/// A chord's notes stand side by side, each in the place of the note that it takes over from.
u8 pan_of(const Instrument& instrument, u32 voice) {
    // Half the voices make a row, so that a chord and the one before it, still fading, can use a
    // row each: of eight voices, 0 and 4 share a place. With pan 64 and spread 30 the four places
    // are 34, 54, 74 and 94. Fewer than four voices stay in the middle, which also avoids dividing
    // by zero.
    const u32 places = instrument.voices / 2;
    if (places < 2) return instrument.pan;
    return u8(instrument.pan - instrument.spread + 2 * instrument.spread * (voice % places) / (places - 1));
}

void put_instrument(Block& stream, const Instrument& instrument, std::span<MakeWave* const> bank, u32 voice = 0) {
    stream.put(byte_of<game::snd_cmd_instrument>);
    put_number(stream, index_of(instrument.wave, bank));
    stream.put(byte_of<game::snd_cmd_envelope>);
    put_envelope(stream, instrument.envelope);
    stream.put(byte_of<game::snd_cmd_pan>);
    stream.put(u8(2 * pan_of(instrument, voice)));
    // Length 0 means no vibrato. Whatever is to be written for every instrument must come before
    // this return.
    if (instrument.vibrato.length == 0) return;
    stream.put(byte_of<game::snd_cmd_vibrato_up>);
    for (const u8 value : {instrument.vibrato.delay, instrument.vibrato.length, instrument.vibrato.depth})
        stream.put(value);
}

Bytes volume_stream(const Instrument& instrument, const Score& score) {
    // The longest stretch that put_number can hold, given that put takes 2 off.
    constexpr u32 longest = 0x7FFF + 2;
    Block stream;
    // A stretch of one unit is the volume alone; the top bit announces that a length follows.
    // Volume 100 for 50 units is 0xE4 0x30. Volumes must therefore stay below 128.
    const auto put = [&](u8 volume, u32 units) {
        if (units == 1) return void(stream.put(volume));
        stream.put(u8(volume | 0x80));
        put_number(stream, units - 2);
    };
    const auto volume = [&](u32 time) { return u8(std::lround(instrument.volume * score.level(time))); };
    for (u32 time = 0, end; time < score.length; time = end) {
        // Compares rounded volumes, so a slow change becomes a row of short stretches, one for
        // each step that can be heard in the result.
        for (end = time + 1; end < score.length && volume(end) == volume(time);) ++end;
        put(volume(time), end - time);
    }
    put(volume(score.length - 1), longest); // the notes decide where it begins again
    return stream.bytes;
}

// Builds a song in one block, where every offset counts from the block's beginning. The streams
// are written first and their places collected; the header is filled in last. It keeps a reference
// to the song, which must outlive it.
class SongWriter {
public:
    // Leaves room for the header, so that nothing else is put at offset 0.
    explicit SongWriter(const Song& s) : song(s) { block.bytes.resize(sizeof(game::SongHeader)); }

    Bytes write() {
        for (const Part& part : song.parts) {
            const Score score = Reader(part).read();
            // All voices of a part share this one stream of volumes.
            const u32 volumes = block.put(volume_stream(part.instrument, score));
            u32 voice = 0;
            for (const auto& notes : deal_out(part, score)) {
                Block stream;
                put_instrument(stream, part.instrument, song_waves, voice++);
                add_channel(part, score, stream, notes, volumes);
            }
        }
        for (const Part& drum : song.drums) {
            // The drum's number is its distance from the vector's beginning, so the loop must go
            // by reference; a copy's address would give nonsense. Its sixteenths follow each other
            // without overlap, so one channel is enough and nothing is dealt out.
            const Score score = read_drum(drum, u8(&drum - song.drums.data()));
            const u32 volumes = block.put(volume_stream(drum.instrument, score));
            Block stream;
            stream.put(byte_of<game::snd_cmd_drums>);
            put_number(stream, 0);
            add_channel(drum, score, stream, score.notes, volumes);
        }
        write_tables();
        block.align(4);
        return block.bytes;
    }

private:
    const Song& song;
    Block block;
    std::vector<u32> all_notes, all_volumes;
    u32 length = 0;

    void add_channel(const Part& part, const Score& score, Block& stream, const std::vector<Note>& notes, u32 volumes) {
        // The first channel sets the song's length, and all others must match it, because each
        // loops by itself.
        if (length == 0) length = score.length;
        if (score.length != length)
            refuse(part, std::to_string(score.length / bar) + " bars instead of " + std::to_string(length / bar));
        stream.put(byte_of<game::snd_cmd_fx_send>);
        stream.put(part.instrument.reverb);
        // What was put into the stream before this point, such as the instrument, is outside the
        // loop and isn't sent again in every round.
        stream.put(byte_of<game::snd_cmd_loop_start>);
        stream.put(u8(255));
        put_notes(stream, notes, length);
        stream.put(byte_of<game::snd_cmd_loop_end>);
        all_notes.push_back(block.put(stream.bytes));
        all_volumes.push_back(volumes);
    }

    // Words are aligned to four bytes; the table's offset is taken after the filling.
    u32 put_table(const std::vector<u32>& words) {
        const u32 table = block.align(4);
        for (const u32 word : words) block.put(word);
        return table;
    }

    void write_tables() {
        using game::SongHeader;
        block.set(0, &SongHeader::channel_count, all_notes.size());
        block.set(0, &SongHeader::notes, put_table(all_notes));
        block.set(0, &SongHeader::volumes, put_table(all_volumes));
        // One entry of zero for each channel, since no stream of bends is written.
        block.set(0, &SongHeader::bends, put_table(std::vector<u32>(all_notes.size())));

        block.set(0, &SongHeader::drums, block.align(4));
        // The second value is the drum's own number, and the envelopes below are written in the
        // same order, so the two loops must stay alike.
        for (const Part& drum : song.drums) {
            constexpr u8 as_recorded = 48;
            block.put(index_of(drum.instrument.wave, song_waves));
            block.put(u16(&drum - song.drums.data()));
            block.put(u8(2 * drum.instrument.pan));
            block.put(as_recorded);
        }
        block.set(0, &SongHeader::envelopes, block.size());
        for (const Part& drum : song.drums) put_envelope(block, drum.instrument.envelope);

        // Instrument n is simply wave n. That is why put_instrument can write a wave's index as
        // the instrument's number.
        block.set(0, &SongHeader::instruments, block.align(4));
        for (u16 wave = 0; wave < std::size(song_waves); ++wave) block.put(wave);

        block.set(0, &SongHeader::master, block.size());
        for (const u8 byte : {byte_of<game::snd_cmd_tempo>, song.tempo, byte_of<game::snd_cmd_end>}) block.put(byte);
    }
};

} // namespace

Bytes compile(const Song& song) { return SongWriter(song).write(); }

// Writes everything into one stream without dealing it out, so the part should have one note at a
// time: a chord's notes would sound one after another.
Bytes compile_effect(const Part& part, std::span<const u16> companions) {
    Score score = Reader(part).read();
    for (Note& note : score.notes) note.velocity = 127; // no beat, no accents
    Block stream;
    // Companions are started before the effect's own notes, so that none of them has to wait for
    // these to pass.
    for (const u16 effect : companions) {
        stream.put(byte_of<game::snd_cmd_start_effect>);
        put_number(stream, effect);
    }
    put_instrument(stream, part.instrument, effect_waves);
    // The volume is set once for the whole effect; marks such as @p in its text have no influence
    // here.
    stream.put(byte_of<game::snd_cmd_volume>);
    stream.put(part.instrument.volume);
    stream.put(byte_of<game::snd_cmd_velocity_on>);
    put_notes(stream, score.notes, score.length);
    stream.put(byte_of<game::snd_cmd_end>);
    return stream.bytes;
}

std::vector<u32> command_routines() { return {std::begin(routines), std::end(routines)}; }

} // namespace cartridge
