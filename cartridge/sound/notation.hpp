/// Music as text, and the compiler that makes the sound driver's streams of it.
///
///     @mf d5/4. e/8 f/4 a | g/4. f/8 d/2 | a3+d4+f4/1 |
///
/// A note is a letter, with # or b, and its octave; a length follows as a part of a whole note, with a dot for half as
/// much again. Octave and length stay until others are named. `+` joins the notes of a chord, and `r` rests. A `|` must
/// stand where a bar of four quarters is full. `c4/~` holds an effect's note until the sound is stopped.
/// `@pp` to `@ff` say how loud it is, and `@<` or `@>` that it gets there by and by. `(...)*3` repeats what it
/// encloses.
///
/// Drums have a line each, with a sign for a sixteenth: `X`, `x` and `o` are strokes from loud to soft, `.` is none.
#pragma once

#include "cartridge/image.hpp"
#include "cartridge/sound/waves.hpp"

#include <span>

namespace cartridge {

struct Envelope {
    u8 speed, start, attack, peak, decay, sustain, release; // lengths count 48ths of a beat times the speed
};

struct Instrument {
    const char* name;
    MakeWave* wave;
    Envelope envelope;
    u8 volume; // of its loudest notes, up to 127
    u8 pan = 64;
    u8 reverb = 0;
    u8 voices = 1; // how many notes can sound, with those that die away
    u8 spread = 0; // how far to both sides they stand
    struct {
        u8 delay, length, depth; // 48ths of a beat, and hundredths of a semitone
    } vibrato{};
};

struct Part {
    Instrument instrument;
    std::string notes;
};

struct Song {
    u8 tempo; // beats a minute
    std::vector<Part> parts;
    std::vector<Part> drums;
};

/// The song in the game's format, made to go on for ever. Throws when its text makes no sense.
Bytes compile(const Song& song);

/// A sound effect's notes as a stream of its own, at 120 beats a minute. It starts with other effects, by their
/// numbers.
Bytes compile_effect(const Part& part, std::span<const u16> companions);

/// Where the driver finds the routine of each command: the sample cartridge's own order.
std::vector<u32> command_routines();

} // namespace cartridge
