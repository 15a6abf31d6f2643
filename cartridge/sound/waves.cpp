/*
 * Calculates sounds out of sines and noise. Each public function fills a vector with layers, or a
 * Loop with harmonics, and passes it, directly or through a helper, to one of two ends: `once` for
 * what dies away, or `after_attack` for what can be held. Both bring the peak to 0.9, so the
 * levels within a sound only count against each other. The frequency that goes with the samples is
 * the note at which they play unchanged. Noise and chance come from generators with fixed seeds,
 * so a sound is the same each time it is made.
 */
#include "cartridge/sound/waves.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <random>
#include <utility>

namespace cartridge {
namespace {

using Samples = std::vector<double>;
constexpr double rate = Wave::rate, circle = 2 * std::numbers::pi;
constexpr double c4 = 261.63, c5 = 523.25, a4 = 440, a2 = 110; // notes

// Rounds down to a multiple of 16. The lengths given to Loop are such multiples as well, so loops
// begin and end on one.
Samples silence(double seconds) { return Samples(size_t(seconds * rate) / 16 * 16); }

/// Calls `shape` with the time of each sample, in seconds, and adds what it returns.
template <class Shape> void add(Samples& samples, Shape shape) {
    for (size_t i = 0; i < samples.size(); ++i) samples[i] += shape(double(i) / rate);
}

/// A sine that dies away to a third in that time.
void add_ringing(Samples& samples, double frequency, double level, double time) {
    add(samples, [=](double t) { return level * std::exp(-t / time) * std::sin(circle * frequency * t); });
}

/// Filters of first order: what is slower than the frequency, or what is faster.
Samples low_pass(Samples samples, double frequency) {
    // The step is between 0 and 1 for a frequency above 0, so the filter cannot build up, and a
    // constant sound passes at its full level.
    const double step = 1 - std::exp(-circle * frequency / rate);
    double last = 0;
    for (double& sample : samples) sample = last += step * (sample - last);
    return samples;
}
Samples high_pass(Samples samples, double frequency) {
    const Samples slow = low_pass(samples, frequency);
    // What is slow is taken off, so the results of both filters add up to the input. One filter
    // after the other leaves a band.
    for (size_t i = 0; i < samples.size(); ++i) samples[i] -= slow[i];
    return samples;
}
Samples noise(double seconds, unsigned seed) {
    std::minstd_rand random(seed);
    Samples samples = silence(seconds);
    // Gives 65536 steps from -1 to just under 1. Two layers with the same seed would begin with
    // the same noise and reinforce each other instead of mixing.
    add(samples, [&](double) { return double(random() % 65536) / 32768 - 1; });
    return samples;
}
/// Adds a sound that rises and dies away, each in its time.
void add_burst(Samples& samples, const Samples& source, double level, double attack, double decay) {
    // A source may be shorter than the sound, and the burst then ends with it. Rise and decay are
    // multiplied, so the burst stays below `level`: with both at 0.03 seconds it peaks after 0.021
    // seconds at 0.5 * 0.5, a quarter.
    for (size_t i = 0; i < std::min(samples.size(), source.size()); ++i) {
        const double t = double(i) / rate;
        samples[i] += level * source[i] * (1 - std::exp(-t / attack)) * std::exp(-t / decay);
    }
}

void bring_to_full_level(Samples& samples) {
    double peak = 0;
    for (const double sample : samples) peak = std::max(peak, std::abs(sample));
    // Needs at least one sample that is not 0, since it divides by the peak.
    for (double& sample : samples) sample *= 0.9 / peak;
}

/// Rings at a frequency that may change.
class Resonance {
public:
    // Feeds back its last two results, so an instance serves one sound and takes the samples in
    // their order. `decay` stays below 1 while the width is above 0, which lets the ringing die; a
    // greater width makes it shorter. The factor (1 - b - c) lets a constant sound out at its own
    // level.
    double operator()(double sound, double frequency, double width) {
        const double decay = std::exp(-std::numbers::pi * width / rate);
        const double b = 2 * decay * std::cos(circle * frequency / rate), c = -decay * decay;
        const double now = (1 - b - c) * sound + b * last + c * before;
        before = std::exchange(last, now);
        return now;
    }

private:
    double last = 0, before = 0;
};
/// What of a noise is near a frequency, which is told for each time.
template <class Frequency> Samples around(Samples samples, double width, Frequency frequency) {
    Resonance resonance;
    for (size_t i = 0; i < samples.size(); ++i) samples[i] = resonance(samples[i], frequency(double(i) / rate), width);
    bring_to_full_level(samples);
    return samples;
}

/// A sound that is over some time. The driver takes a tick to open a voice, so what begins with a stroke waits for
/// that.
Wave once(Samples samples, double frequency) {
    constexpr double until_open = 0.0165;
    constexpr size_t fade = 400;
    bring_to_full_level(samples);
    // The last sample is multiplied by 0 and the one 399 places before it by 399/400, so that the
    // end does not click. This needs at least 400 samples.
    for (size_t i = 0; i < fade; ++i) samples[samples.size() - 1 - i] *= double(i) / fade;
    samples.insert(samples.begin(), size_t(until_open * rate), 0);
    return {std::move(samples), frequency};
}

/// A tone for loops: each of its sines comes round a whole number of times, so that the end leads into the beginning.
class Loop {
public:
    // The frequency gives way to the whole number. At a rate of 22050, 88 hertz over 8000 samples
    // would be 31.93 cycles; 32 are taken, and frequency() returns 88.2.
    Loop(int length, double frequency) : samples(size_t(length)), cycles(std::round(frequency * length / rate)) {}
    /// Of a noise: its last second fades into its beginning.
    explicit Loop(const Samples& noise) : Loop(int(noise.size()) - 22048, c4) {
        // The noise must have at least twice 22048 samples, or the fade would write past the end
        // of the loop.
        const size_t fade = noise.size() - samples.size();
        std::copy_n(noise.begin(), samples.size(), samples.begin());
        for (size_t i = 0; i < fade; ++i) {
            const double share = double(i) / double(fade);
            // At share 0 this is the noise that came right after the loop's last sample, so the
            // seam is not heard. The roots keep the strength even, as their squares add up to 1:
            // halfway, both parts have 0.71.
            samples[i] = std::sqrt(share) * noise[i] + std::sqrt(1 - share) * noise[samples.size() + i];
        }
    }

    double frequency() const { return cycles * rate / double(samples.size()); }

    /// A harmonic, or with `spread` a group of them, so many cycles apart, that beat against each other.
    void add_harmonic(int number, double level, int spread = 0) {
        // A spread of 2 gives sines at -2, 0 and 2 cycles, each at the full level. A spread of 0
        // gives one, and std::max keeps the step above 0, without which this would not end. The
        // offsets are whole cycles, so the loop still closes.
        for (int offset = -spread; offset <= spread; offset += std::max(spread, 1)) {
            // With the same phase for all, the harmonics would peak together, and levelling would
            // then leave the tone softer.
            const double phase = circle * double(random() % 1000) / 1000;
            const double step = circle * (cycles * number + offset) / double(samples.size());
            for (size_t i = 0; i < samples.size(); ++i) samples[i] += level * std::sin(phase + step * double(i));
        }
    }

    Samples samples;

private:
    double cycles;
    std::minstd_rand random{17};
};

/// Leads into a loop by way of its own end, with more to it at first.
Wave after_attack(const Loop& loop, const Samples& attack) {
    Samples samples(attack.size());
    const size_t length = loop.samples.size();
    // Counts back from the loop's start, so that the sample before it is the loop's last. With an
    // attack of 5 samples and a loop of 4, the indices are 3, 0, 1, 2, 3. The attack must have
    // faded by its end, as nothing of it goes on in the loop.
    for (size_t i = 0; i < attack.size(); ++i)
        samples[i] = attack[i] + loop.samples[(i + length - attack.size() % length) % length];
    samples.insert(samples.end(), loop.samples.begin(), loop.samples.end());
    // Attack and loop are levelled together; apart, they would meet with a step in loudness.
    bring_to_full_level(samples);
    return {std::move(samples), loop.frequency(), int(attack.size())};
}

/// A tone that is there at once. It still begins a little before its loop, as the encoder needs some samples to get
/// into its stride.
Wave sustained(const Loop& loop) { return after_attack(loop, silence(0.01)); }

} // namespace

// --- instruments -----------------------------------------------------------------------------------------------------

Wave pad() {
    // The levels fall quickly: the 4th harmonic has 0.19 * 0.72 = 0.14. The beating of the first
    // three repeats with each pass of the loop and that of the higher ones twice in a pass, so the
    // held tone keeps moving.
    Loop loop(22048, c4);
    for (int harmonic = 1; harmonic <= 14; ++harmonic)
        loop.add_harmonic(harmonic, std::pow(harmonic, -1.2) * std::exp(-harmonic / 12.0), harmonic < 4 ? 1 : 2);
    return sustained(loop);
}

Wave mallet() {
    Samples samples = silence(1.8);
    // The higher a partial is here, the sooner it dies, so the stroke is bright and what follows
    // is plain. The exception at 1.002 times the note beats with it, 0.88 times a second.
    add_ringing(samples, a4, 1, 0.42);
    add_ringing(samples, a4 * 1.002, 0.3, 0.5);
    add_ringing(samples, a4 * 3.98, 0.28, 0.09);
    add_ringing(samples, a4 * 9.4, 0.08, 0.025);
    add_burst(samples, low_pass(noise(0.05, 5), 2500), 0.25, 0.0005, 0.006);
    return once(std::move(samples), a4);
}

Wave bass() {
    Loop loop(3200, a2);
    const double levels[]{0.8, 0.62, 0.36, 0.18, 0.08}; // small speakers only have the upper ones
    for (int i = 0; i < 5; ++i) loop.add_harmonic(i + 1, levels[i]);
    Samples pluck = silence(0.7);
    for (int harmonic = 2; harmonic <= 16; ++harmonic)
        add(pluck, [&](double t) {
            // Reaches 0 where the loop takes over. The power makes the tone darker as it falls:
            // halfway, harmonic 2 has 0.5^4 = 0.06 of its level, and harmonic 16 has 0.5^18, next
            // to nothing. The sine uses the loop's own frequency, not a2, to stay in step with it.
            const double left = std::max(0.0, 1 - t / 0.7);
            return 0.9 / harmonic * std::pow(left, 2 + harmonic) * std::sin(circle * loop.frequency() * harmonic * t);
        });
    return after_attack(loop, pluck);
}

Wave flute() {
    Loop loop(11024, c5);
    const double levels[]{1, 0.32, 0.14, 0.05, 0.03};
    for (int i = 0; i < 5; ++i) loop.add_harmonic(i + 1, levels[i]);
    // Adds a weak group around the first harmonic, so that the tone swells a little with each pass
    // of the loop.
    loop.add_harmonic(1, 0.06, 1);
    Samples breath = silence(0.15);
    add_burst(breath, high_pass(low_pass(noise(0.15, 11), 3000), 700), 0.5, 0.012, 0.035);
    return after_attack(loop, breath);
}

Wave cello() {
    Loop loop(11024, c4);
    for (int harmonic = 1; harmonic <= 18; ++harmonic) {
        // Raises what is near 450 and 1200 hertz, whatever its number. The 1st harmonic, at 262
        // hertz, gets 1.46 and the 2nd, at 523, gets 1.76.
        const double body = 1 + 0.8 * std::exp(-std::pow((harmonic * c4 - 450) / 250, 2)) +
                            0.5 * std::exp(-std::pow((harmonic * c4 - 1200) / 400, 2));
        loop.add_harmonic(harmonic, body * std::pow(harmonic, -1.25) * std::exp(-harmonic / 10.0),
                          harmonic > 2 ? 1 : 0);
    }
    return sustained(loop);
}

// --- drums -----------------------------------------------------------------------------------------------------------

Wave kick() {
    Samples samples = silence(0.35);
    add(samples, [](double t) { // its pitch falls from 170 to 48 hertz
        // This is the sum of the pitch over time, for a pitch of 48 + 122 * exp(-t / 0.028).
        // Multiplying that pitch by the time instead would make it fall too far.
        const double angle = circle * (48 * t + 122 * 0.028 * (1 - std::exp(-t / 0.028)));
        return std::exp(-t / 0.1) * std::sin(angle);
    });
    add_burst(samples, low_pass(noise(0.02, 3), 1800), 0.3, 0.0005, 0.004);
    // c4 is not a pitch within the sound. It makes the bank's tuning come to about 0, so a drum is
    // played unchanged by that note.
    return once(std::move(samples), c4);
}
Wave snare() {
    Samples samples = silence(0.3);
    add_burst(samples, high_pass(low_pass(noise(0.3, 7), 6000), 900), 1, 0.004, 0.065);
    add_ringing(samples, 185, 0.35, 0.04);
    return once(std::move(samples), c4);
}
Wave rim() {
    Samples samples = silence(0.12);
    add_ringing(samples, 1650, 0.6, 0.008);
    add_ringing(samples, 540, 0.6, 0.015);
    add_burst(samples, noise(0.02, 9), 0.4, 0.0003, 0.002);
    return once(std::move(samples), c4);
}
Wave shaker() {
    Samples samples = silence(0.12);
    // The slow rise of 0.012 seconds keeps this from starting with a hard stroke.
    add_burst(samples, high_pass(noise(0.12, 13), 5000), 1, 0.012, 0.02);
    return once(std::move(samples), c4);
}
Wave cymbal() {
    Samples samples = silence(1.8);
    add_burst(samples, high_pass(noise(1.8, 15), 4000), 1, 0.002, 0.35);
    // These have no common fundamental, so they ring as metal and not as a note.
    for (const double frequency : {2217.0, 3121.0, 3970.0, 5231.0, 6412.0}) add_ringing(samples, frequency, 0.1, 0.4);
    return once(std::move(samples), c4);
}

// --- the world -------------------------------------------------------------------------------------------------------

Wave click() { // on a small wooden block
    Samples samples = silence(0.14);
    add_ringing(samples, 1175, 1, 0.032);
    add_ringing(samples, 587, 0.3, 0.035);
    add_ringing(samples, 2860, 0.35, 0.007);
    add_burst(samples, low_pass(noise(0.02, 33), 3500), 0.3, 0.0003, 0.002);
    // Names a4 although its strongest partial is at 1175 hertz: other notes shift the whole sound
    // from there.
    return once(std::move(samples), a4);
}
Wave beep() {
    Loop loop(4800, a4);
    // Odd harmonics at 1, 1/3, 1/5 and 1/7 are the levels of a square wave, which gives the hollow
    // tone.
    for (int harmonic = 1; harmonic <= 7; harmonic += 2) loop.add_harmonic(harmonic, 1.0 / harmonic);
    return sustained(loop);
}
Wave scuff() {
    Samples samples = silence(0.16);
    add_burst(samples, high_pass(low_pass(noise(0.16, 21), 1800), 250), 1, 0.003, 0.025);
    add_ringing(samples, 95, 0.5, 0.025);
    return once(std::move(samples), c4);
}
Wave gunshot() {
    Samples samples = silence(0.9);
    // Three layers of noise follow each other: each is duller than the one before, rises more
    // slowly and lasts longer.
    add_burst(samples, noise(0.9, 23), 0.9, 0.0002, 0.018);
    add_burst(samples, low_pass(noise(0.9, 25), 1400), 1.6, 0.002, 0.11);
    add_burst(samples, low_pass(noise(0.9, 27), 500), 1.2, 0.02, 0.25);
    add_ringing(samples, 72, 0.6, 0.07);
    return once(std::move(samples), c4);
}
Wave impact() {
    Samples samples = silence(0.4);
    add_burst(samples, low_pass(noise(0.4, 31), 900), 1.5, 0.001, 0.05);
    add_ringing(samples, 110, 0.8, 0.07);
    add_ringing(samples, 173, 0.4, 0.04);
    return once(std::move(samples), c4);
}
Wave hinge() { // a motor behind a panel
    Loop loop(8000, 88);
    // The 6th harmonic is the loudest with 1; the 4th and 8th have 0.5, and the 1st only 0.29.
    for (int harmonic = 1; harmonic <= 20; ++harmonic)
        loop.add_harmonic(harmonic, 1 / (1 + std::abs(harmonic - 6) * 0.5), 1);
    return sustained(loop);
}
Wave latch() {
    Samples samples = silence(0.35);
    for (const double frequency : {620.0, 1130.0, 1790.0, 2870.0}) add_ringing(samples, frequency, 0.4, 0.045);
    add_burst(samples, low_pass(noise(0.35, 37), 1200), 1, 0.0005, 0.02);
    add_ringing(samples, 130, 0.7, 0.05);
    return once(std::move(samples), c4);
}

Wave throwing() { // an arm, and what it lets go
    constexpr double seconds = 0.3;
    // Goes from 0 to 1 at 0.15 seconds and back. It moves the band from 450 to 1550 hertz, and
    // sets the loudness too. That has to come after `around`, which would otherwise level the
    // noise before the resonance had its shape.
    const auto speed = [](double t) { return std::pow(std::sin(std::numbers::pi * std::min(1.0, t / seconds)), 2); };
    Samples samples = around(noise(seconds, 91), 500, [&](double t) { return 450 + 1100 * speed(t); });
    for (size_t i = 0; i < samples.size(); ++i) samples[i] *= speed(double(i) / rate);
    return once(std::move(samples), c4);
}
Wave hand() { // on the ground, with a sleeve
    Samples samples = silence(0.2);
    add_ringing(samples, 140, 0.8, 0.018);
    add_burst(samples, high_pass(low_pass(noise(0.2, 93), 1400), 300), 1, 0.002, 0.012);
    add_burst(samples, high_pass(low_pass(noise(0.2, 95), 5000), 1500), 0.25, 0.03, 0.03);
    return once(std::move(samples), c4);
}
// --- places ----------------------------------------------------------------------------------------------------------

namespace {

/// Air under water: a tone that rises as it dies away.
struct Bubble {
    double after, pitch, level, time;
};
void add_bubble(Samples& samples, const Bubble& bubble) {
    // After six times its `time` a bubble is down to 0.0025 and can be cut off. One that starts
    // behind the end adds nothing.
    const size_t start = size_t(bubble.after * rate), length = size_t(6 * bubble.time * rate);
    for (size_t i = start; i < std::min(samples.size(), start + length); ++i) {
        const double t = double(i - start) / rate;
        // The pitch is the slope of this angle, pitch * (1 + 0.3 * t / time), so it is 30 percent
        // higher after one `time`: 1150 hertz become 1495.
        const double angle = circle * bubble.pitch * (t + 0.15 * t * t / bubble.time);
        samples[i] += bubble.level * (1 - std::exp(-t / 0.0008)) * std::exp(-t / bubble.time) * std::sin(angle);
    }
}

/// The same once more from walls far away, each time softer.
void add_echo(Samples& samples, double after, double level) {
    const size_t way = size_t(after * rate);
    // Works in place and forwards, so what it reads already has echoes in it. One call thus gives
    // repeats at level, level squared and so on, and the level must be below 1 for them to die
    // away.
    for (size_t i = way; i < samples.size(); ++i) samples[i] += level * samples[i - way];
}

} // namespace

Wave wind() { // round towers, in gusts
    constexpr double seconds = 9;
    // Stays between 0 and 1. Its periods of 4 and 1.6 seconds go twice and five times into the 8
    // seconds that Loop keeps of the noise, so the gusts come round with it.
    const auto gust = [](double t) { return 0.5 + 0.3 * std::sin(circle * t / 4) + 0.2 * std::sin(circle * t / 1.6); };
    Samples samples = around(noise(seconds, 101), 130, [&](double t) { return 300 + 260 * gust(t); });
    const Samples whistle = around(noise(seconds, 103), 25, [&](double t) { return 620 + 420 * gust(t + 0.2); });
    const Samples air = low_pass(noise(seconds, 105), 500);
    for (size_t i = 0; i < samples.size(); ++i) {
        const double strength = gust(double(i) / rate);
        // The square keeps the whistle for the gusts: at a strength of 0.5 it has 0.06, at 1 it
        // has 0.25.
        samples[i] = (0.35 + 0.65 * strength) * samples[i] + 0.25 * strength * strength * whistle[i] + 0.3 * air[i];
    }
    return sustained(Loop(samples));
}
Wave hum() { // of machines behind a wall
    Loop loop(44096, 55);
    // Odd harmonics have half the level, so the 2nd, with 0.67, is louder than the 1st, with 0.41.
    // The 1st has no spread and stays steady below the beating of the others.
    for (int harmonic = 1; harmonic <= 14; ++harmonic)
        loop.add_harmonic(harmonic, (harmonic % 2 ? 0.5 : 1) * std::exp(-harmonic / 5.0), harmonic > 1 ? 1 : 0);
    return sustained(loop);
}
Wave drips() { // in a vault
    Samples samples = silence(1.8);
    for (const Bubble& drop : {Bubble{0, 1150, 1, 0.022}, {0.33, 1420, 0.45, 0.016}, {0.41, 980, 0.3, 0.02}})
        add_bubble(samples, drop);
    // Each pass also repeats the echoes of the passes before it, so three of them fill the vault
    // with many.
    for (const auto& [after, level] : {std::pair(0.083, 0.34), {0.127, 0.3}, {0.211, 0.26}})
        add_echo(samples, after, level);
    return once(low_pass(std::move(samples), 3500), c4);
}
Wave owl() { // a long call, a short one, and one that trembles
    // Must be long enough for the last hoot, which ends at 1.36 + 1.25 = 2.61 seconds: the loop
    // below writes without a check.
    Samples samples = silence(3);
    struct Hoot {
        double after, seconds, pitch, trembling;
    };
    for (const auto& [after, seconds, pitch, trembling] :
         {Hoot{0, 0.7, 415, 0}, {1.1, 0.13, 395, 0}, {1.36, 1.25, 425, 0.75}}) {
        double phase = 0;
        const size_t start = size_t(after * rate), length = size_t(seconds * rate);
        for (size_t i = 0; i < length; ++i) {
            const double share = double(i) / double(length);
            // Peaks at 0.42 of the hoot, as 0.42^0.8 is 0.5, and falls more slowly than it rose.
            const double swell = std::pow(std::sin(std::numbers::pi * std::pow(share, 0.8)), 1.5);
            // Trembles 13 times a second. With 0.75 the level dips to a quarter at first, and the
            // dips fade out towards the end.
            const double shake = 1 - trembling * (1 - share) * (0.5 + 0.5 * std::sin(circle * 13 * seconds * share));
            // The pitch bends with the swell, so the phase is added up sample by sample; taking it
            // from the time would make it jump.
            phase += circle * pitch * (0.93 + 0.07 * swell) / rate;
            samples[start + i] +=
                swell * shake * (std::sin(phase) + 0.16 * std::sin(2 * phase) + 0.07 * std::sin(3 * phase));
        }
    }
    add_echo(samples, 0.19, 0.2);
    return once(std::move(samples), c4);
}
Wave water() { // that runs over stones
    constexpr double seconds = 6;
    Samples samples = silence(seconds);
    std::minstd_rand random(111);
    const auto chance = [&] { return double(random() % 1000) / 1000; };
    // Drops come 0.0055 seconds apart on average, about 1100 in all, and may fall together.
    for (double after = 0; after < seconds; after += 0.011 * chance()) {
        const double size = chance(); // small ones are high and short
        // A size of 0.25 gives 1400 hertz for 0.01 seconds. The fourth power leaves most drops
        // soft: a chance of 0.5 gives 0.2.
        add_bubble(samples,
                   {after, 2300 - 1800 * std::sqrt(size), 0.15 + 0.85 * std::pow(chance(), 4), 0.006 + 0.016 * size});
    }
    const Samples flow = high_pass(low_pass(noise(seconds, 113), 1500), 250);
    for (size_t i = 0; i < samples.size(); ++i) samples[i] += 0.9 * flow[i];
    return sustained(Loop(samples));
}
Wave bubbles() { // come up from below
    Samples samples = silence(0.8);
    std::minstd_rand random(115);
    // Later bubbles are higher and softer; this limit keeps their level above 0.45.
    for (double after = 0; after < 0.55; after += 0.03 + 0.07 * double(random() % 100) / 100)
        add_bubble(samples, {after, 260 + 500 * after + double(random() % 160), 1 - after, 0.03});
    return once(std::move(samples), c4);
}

// --- weapons ---------------------------------------------------------------------------------------------------------

namespace {

/// Metal on metal, after some time.
void add_clack(Samples& samples, double after, double pitch, double level) {
    // Made apart and then added at its place, so that its ringing starts from 0 there. What goes
    // past the end of the sound is dropped.
    Samples clack = silence(0.12);
    for (const double partial : {1.0, 1.71, 2.63, 3.9})
        add_ringing(clack, pitch * partial, 0.3, 0.014 / partial + 0.004);
    add_burst(clack, low_pass(noise(0.12, 61), 4500), 0.9, 0.0003, 0.005);
    const size_t start = size_t(after * rate);
    for (size_t i = 0; i < clack.size() && start + i < samples.size(); ++i) samples[start + i] += level * clack[i];
}

/// A blow whose pitch falls.
void add_thump(Samples& samples, double from, double to, double level, double time) {
    add(samples, [=](double t) {
        const double fall = time / 3;
        // Adds up a pitch that nears `to` with a time of a third of the whole, so the fall is over
        // while the blow can still be heard.
        const double angle = circle * (to * t + (from - to) * fall * (1 - std::exp(-t / fall)));
        return level * std::exp(-t / time) * std::sin(angle);
    });
}

/// As loud as it can be: what would stand out is pressed down.
Wave shot_of(Samples samples) {
    // Has to come first, as the pressing depends on the level: 0.9 becomes 0.99, but 0.3 becomes
    // 0.72. Soft tails thus come up towards the peak.
    bring_to_full_level(samples);
    for (double& sample : samples) sample = std::tanh(3 * sample);
    return once(std::move(samples), c4);
}

} // namespace

// Small speakers have nothing below 200 hertz: there must be a shot above that, too.

Wave hand_gun_shot() {
    Samples samples = silence(0.55);
    add_burst(samples, noise(0.55, 41), 1, 0.0002, 0.009);
    add_burst(samples, high_pass(low_pass(noise(0.55, 43), 1800), 350), 2.6, 0.001, 0.045);
    add_burst(samples, low_pass(noise(0.55, 45), 700), 0.8, 0.015, 0.13);
    add_thump(samples, 300, 110, 0.7, 0.04);
    // Comes after the shot and is soft here, but the pressing in shot_of brings it forward.
    add_clack(samples, 0.07, 1500, 0.22);
    return shot_of(std::move(samples));
}
Wave repeater_shot() { // dry, since the next one follows soon
    Samples samples = silence(0.3);
    add_burst(samples, high_pass(noise(0.3, 47), 1500), 0.9, 0.0002, 0.007);
    add_burst(samples, high_pass(low_pass(noise(0.3, 49), 1300), 300), 3, 0.001, 0.028);
    add_thump(samples, 380, 150, 0.6, 0.025);
    add_clack(samples, 0.05, 900, 0.4);
    return shot_of(std::move(samples));
}
Wave scatter_gun_shot() {
    Samples samples = silence(0.95);
    add_burst(samples, noise(0.95, 51), 1, 0.0003, 0.02);
    add_burst(samples, high_pass(low_pass(noise(0.95, 53), 1100), 200), 3, 0.002, 0.08);
    add_burst(samples, low_pass(noise(0.95, 55), 420), 1.8, 0.02, 0.19);
    add_thump(samples, 190, 62, 0.9, 0.09);
    add_clack(samples, 0.37, 620, 0.3); // back
    add_clack(samples, 0.52, 780, 0.36);
    return shot_of(std::move(samples));
}
Wave launch() {
    Samples samples = silence(1.1);
    add_thump(samples, 200, 62, 0.7, 0.08);
    add_burst(samples, high_pass(low_pass(noise(1.1, 57), 900), 200), 2, 0.03, 0.28);
    add_burst(samples, high_pass(low_pass(noise(1.1, 59), 3800), 900), 1.8, 0.07, 0.24);
    // Goes to `once` and not to shot_of, so the slow rise of the noise keeps its shape.
    return once(std::move(samples), c4);
}
Wave blast() { // and what comes down after it
    Samples samples = silence(1.7);
    add_burst(samples, noise(1.7, 71), 1, 0.0003, 0.03);
    add_burst(samples, high_pass(low_pass(noise(1.7, 73), 900), 150), 3, 0.003, 0.16);
    add_burst(samples, low_pass(noise(1.7, 75), 260), 3.2, 0.03, 0.45);
    add_thump(samples, 120, 40, 0.9, 0.2);
    std::minstd_rand random(77);
    // Pieces fall 0.03 to 0.13 seconds apart, and their level sinks from 0.18 at the first to
    // about 0.02 at the end.
    for (double after = 0.25; after < 1.3; after += 0.03 + 0.1 * double(random() % 100) / 100)
        add_clack(samples, after, 250 + double(random() % 500), 0.3 * std::exp(-2 * after));
    return shot_of(std::move(samples));
}
Wave quiet_shot() {
    Samples samples = silence(0.22);
    add_burst(samples, high_pass(low_pass(noise(0.22, 63), 3200), 500), 1, 0.002, 0.018);
    add_thump(samples, 190, 120, 0.35, 0.02);
    add_clack(samples, 0.05, 1300, 0.5);
    return once(std::move(samples), c4);
}
Wave shock() { // a spark that jumps over again and again
    Samples samples = silence(0.5);
    const Samples spark = high_pass(noise(0.5, 97), 400);
    std::minstd_rand random(99);
    for (double after = 0; after < 0.42; after += 0.004 + 0.01 * double(random() % 100) / 100) {
        const double level = (0.3 + 0.7 * double(random() % 100) / 100) * std::exp(-after / 0.3);
        const size_t start = size_t(after * rate);
        // 150 samples are enough, as exp(-5) leaves 0.007. Each spark reads the noise at its own
        // place, so that they differ.
        for (size_t i = 0; i < 150 && start + i < samples.size(); ++i)
            samples[start + i] += level * spark[start + i] * std::exp(-double(i) / 30);
    }
    return shot_of(std::move(samples));
}
Wave magazine() { // slides in, and catches
    Samples samples = silence(0.3);
    add_burst(samples, high_pass(low_pass(noise(0.3, 65), 2400), 600), 0.35, 0.02, 0.03);
    add_clack(samples, 0.085, 700, 1);
    return once(std::move(samples), c4);
}
Wave casings() { // it bounces twice more
    Samples samples = silence(0.4);
    struct Bounce {
        double after, level, pitch;
    };
    for (const auto& [after, level, pitch] : {Bounce{0, 1, 1}, {0.105, 0.55, 1.03}, {0.17, 0.3, 0.98}})
        add(samples, [&](double t) {
            // Before its bounce a partial would not be silent but huge, since the exponent would
            // be positive.
            if (t < after) return 0.0;
            double sum = 0;
            // Each partial falls to a third in 60 of its own cycles: 0.022 seconds for the lowest,
            // 0.011 for the highest.
            for (const double partial : {2750.0, 4180.0, 5630.0})
                sum += std::exp(-(t - after) / (60 / partial)) * std::sin(circle * partial * pitch * (t - after));
            return level * sum;
        });
    return once(std::move(samples), c4);
}
Wave thick_casing() { // hollow
    Samples samples = silence(0.3);
    for (const double after : {0.0, 0.12}) add_clack(samples, after, 430, after > 0 ? 0.4 : 1);
    add_ringing(samples, 640, 0.4, 0.03);
    return once(std::move(samples), c4);
}

// --- voices ----------------------------------------------------------------------------------------------------------

namespace {

/// Where mouth and throat resonate, in hertz.
using Vowel = std::array<double, 4>;
constexpr Vowel ah{730, 1090, 2440, 3500}, uh{560, 1050, 2300, 3400}, eh{550, 1770, 2490, 3600},
    ee{310, 2200, 2900, 3700};

struct Utterance {
    double seconds;
    Vowel from, to;
    double highest, lowest; // its pitch rises to the first soon, and falls to the other
    double breath;          // share of noise
    double size = 1;        // smaller heads resonate higher
};

/// What the vocal cords do, and then what the mouth makes of it.
Wave spoken(const Utterance& said) {
    Samples samples = silence(said.seconds);
    std::minstd_rand random(81);
    double phase = 0;
    std::array<Resonance, 4> mouth;
    for (size_t i = 0; i < samples.size(); ++i) {
        const double t = double(i) / rate, share = t / said.seconds;
        constexpr double rise = 0.15;
        // Starts at 0.7, is 1 after 15 percent of the time and falls to 0 at the end. From 300 to
        // 470 hertz, the voice starts at 419.
        const double height = share < rise ? 0.7 + 0.3 * share / rise : 1 - (share - rise) / (1 - rise);
        const double pitch = said.lowest + (said.highest - said.lowest) * height;
        // Counts in cycles and is kept from 0 to 1. Up to 2 percent of chance in each step
        // roughens the pitch.
        phase += pitch / rate * (1 + 0.02 * (double(random() % 1000) / 500 - 1));
        phase -= std::floor(phase);
        constexpr double open = 0.6; // the cords open slowly and close at once
        const double opened = std::min(phase / open, 1.0);
        // The pulse rises to 1/3, falls to -1 as the cords close and jumps to 0. This jump has the
        // overtones that the mouth needs. The breath is added before the mouth, so it takes on the
        // vowel as well.
        double sound = (opened < 1 ? opened * (2 - 3 * opened) : 0) + said.breath * (double(random() % 1000) / 500 - 1);

        // The resonances follow each other, each working on the result of the last, and glide from
        // one vowel to the other. Their state has to last for the whole utterance.
        for (size_t k = 0; k < mouth.size(); ++k) {
            const double frequency = (said.from[k] + (said.to[k] - said.from[k]) * share) / said.size;
            sound = mouth[k](sound, frequency, 60 + 40 * double(k));
        }
        // The cosine goes from 1 to 0 as the share goes to 1, and stays above 0 before that, as
        // the power of 0.7 needs.
        samples[i] = sound * (1 - std::exp(-t / 0.012)) * std::pow(std::cos(circle / 4 * share), 0.7);
    }
    return once(high_pass(std::move(samples), 250), c4);
}

} // namespace

// The size of 0.86 raises the resonances: the first one of `ah` goes from 730 to 849 hertz.
Wave outcry() { return spoken({0.32, ah, uh, 470, 300, 0.08, 0.86}); }
Wave grunt() { return spoken({0.24, uh, uh, 190, 110, 0.15}); }
Wave groan() { return spoken({0.7, ah, uh, 210, 80, 0.1}); }
// The first resonance falls from 550 to 310 hertz while the second climbs from 1770 to 2200.
Wave call() { return spoken({0.36, eh, ee, 250, 170, 0.05}); }

} // namespace cartridge
