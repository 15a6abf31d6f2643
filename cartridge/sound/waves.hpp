/// Synthesised sounds: the instruments' samples, all made here from sines and noise.
#pragma once

#include <vector>

namespace cartridge {

/// A sound as an instrument plays it. What loops goes on from `loop_start` when it comes to the end.
struct Wave {
    static constexpr double rate = 22050;
    static constexpr int no_loop = -1;

    std::vector<double> samples; // between -1 and 1
    double frequency;            // of its tone; for noises that of the note that plays them as they are
    int loop_start = no_loop;
};
using MakeWave = Wave();

// Instruments.
Wave pad();    // many strings, warm and slow
Wave mallet(); // wooden bars over tubes
Wave bass();   // a plucked string, low
Wave flute();  // breathy, for melodies
Wave cello();  // bowed, for what answers them

// Drums.
Wave kick();
Wave snare(); // with brushes
Wave rim();
Wave shaker();
Wave cymbal();

// What the world sounds like.
Wave click();
Wave beep();
Wave scuff();
Wave gunshot();
Wave impact();
Wave hinge();
Wave latch();
Wave throwing();
Wave hand();
Wave shock();

// Places, as one hears them before one looks.
Wave wind();
Wave hum();
Wave drips();
Wave owl();
Wave water();
Wave bubbles();

// Weapons, each with its own mechanics.
Wave hand_gun_shot();
Wave repeater_shot();
Wave scatter_gun_shot(); // and the pump
Wave launch();
Wave blast();
Wave quiet_shot();
Wave magazine();
Wave casings();
Wave thick_casing();

// Voices.
Wave outcry(); // of who is hurt: a high voice
Wave grunt();  // and a low one
Wave groan();  // as he falls
Wave call();

// What the two sample banks consist of, in this order.
inline constexpr MakeWave* song_waves[]{pad, mallet, bass, flute, cello, kick, snare, rim, shaker, cymbal};
inline constexpr MakeWave* effect_waves[]{
    mallet, click,      beep,  outcry, grunt, groan, call,     gunshot, hand_gun_shot, repeater_shot, scatter_gun_shot,
    launch, quiet_shot, scuff, impact, hinge, latch, magazine, casings, thick_casing,  blast,         throwing,
    hand,   shock,      wind,  hum,    drips, owl,   water,    bubbles};

} // namespace cartridge
