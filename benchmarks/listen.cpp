/// bench_listen FOLDER: plays the sample cartridge's songs and sound effects as the game does, into files to listen to,
/// and says what that cost.
#include "platform/clock.hpp"
#include "tests/support/sounding_console.hpp"
#include "tests/support/wav_file.hpp"

#include <cstdio>

using namespace game;

static std::string folder;

static void write(const char* kind, int number) {
    const std::string name = folder + '/' + kind + std::to_string(number) + ".wav";
    if (!write_wav(name.c_str(), SoundingConsole::heard, SoundingConsole::rate)) std::perror(name.c_str());
    SoundingConsole::heard.clear();
}

int main(int argument_count, char** arguments) {
    if (argument_count != 2) {
        std::fprintf(stderr, "usage: bench_listen FOLDER\n");
        return 2;
    }
    folder = arguments[1];
    SoundingConsole console;
    console.play([] {
        constexpr u16 sounds[]{0,  1,   28,  29,  30,  32,  33,  34,  35,  37,  38,  39,  40,  41,  44,  45, 46,
                               49, 52,  53,  55,  60,  62,  65,  66,  67,  69,  72,  77,  78,  82,  88,  93, 95,
                               96, 105, 119, 120, 124, 125, 132, 133, 136, 137, 141, 144, 155, 160, 172, 174};
        constexpr u16 sounds_of_places[]{100, 101, 111, 112, 113}; // the first and the last come round in that time
        const auto write_sound = [](u16 sound, double seconds) {
            sound_play(4, sound, 127, 64, 12);
            SoundingConsole::listen(seconds);
            write("sound", sound);
        };
        for (const u16 sound : sounds) write_sound(sound, 1.7);
        for (const u16 sound : sounds_of_places) write_sound(sound, 12);
        sound_stop(4, 0);
        for (const u16 song : {0, 1}) {
            constexpr double seconds = 70;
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
