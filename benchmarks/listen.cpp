/// bench_listen FOLDER: plays the sample cartridge's songs and sound effects as the game does, into files to listen to,
/// and says what that cost.
#include "game/sound/driver/playing.hpp"
#include "game/sound/driver/records.hpp"
#include "platform/clock.hpp"
#include "tests/support/sounding_console.hpp"
#include "tests/support/wav_file.hpp"

#include <cstdio>
#include <set>

using namespace game;

static std::string folder;

static void write(const char* kind, int number) {
    const std::string name = folder + '/' + kind + std::to_string(number) + ".wav";
    if (!write_wav(name.c_str(), SoundingConsole::heard, SoundingConsole::rate)) std::perror(name.c_str());
    SoundingConsole::heard.clear();
}

static bool still_sounds() {
    constexpr size_t moment = SoundingConsole::rate / 5 * 2;
    const auto is_heard = [](s16 sample) { return std::abs(sample) > 100; };
    return std::ranges::any_of(std::span(SoundingConsole::heard).last(moment), is_heard);
}

int main(int argument_count, char** arguments) {
    if (argument_count != 2) {
        std::fprintf(stderr, "usage: bench_listen FOLDER\n");
        return 2;
    }
    folder = arguments[1];
    SoundingConsole console;
    console.play([] {
        const EffectTable& effects = *snd_get_default_effects();
        std::set<u32> known; // many numbers stand for the same sound
        for (s32 sound = 0; sound < effects.effect_count; ++sound) {
            if (!known.insert(effects.entries()[sound].notes.value().address).second) continue;
            sound_play(4, u16(sound), 127, 64, 12);
            SoundingConsole::listen(1.7);
            if (still_sounds()) SoundingConsole::listen(10); // as places do, which come round in that time
            sound_stop(4, 0);
            write("sound", sound);
        }
        std::set<u32> tunes;
        for (u16 song = 0; song < song_count; ++song) {
            if (!tunes.insert(song_starts[song].value().value).second) continue;
            constexpr double seconds = 130; // until the longest one begins again
            sound_play_song(song, 127, 64, 0);
            const u64 start = platform::nanoseconds();
            SoundingConsole::listen(seconds);
            const double cost = double(platform::nanoseconds() - start) / (seconds * 1e9);
            std::printf("song %d takes %.2f %% of a core\n", song, 100 * cost);
            write("song", song);
            sound_song_stop(0);
            SoundingConsole::listen(1);
            SoundingConsole::heard.clear();
        }
    });
}
