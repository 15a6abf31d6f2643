/// How much longer frames take while a texture pack loads: a thousand images of 1,024 by 1,024 texels, of which each
/// frame needs a new one. Frames during which the machine stood still are told apart. Ends with an error when loading
/// clearly costs more than it may, or when images take more memory than they may.
#include "renderer/replacement/replacement_database.hpp"
#include "renderer/textures/texture_hash.hpp"
#include "tests/renderer/app/drawn_lists.hpp"
#include "tests/support/standstills.hpp"

#include <cstdio>
#include <fstream>

// The pack has images for the textures 0 to 999. Those from 1000 on look alike but have none, and
// serve for comparison.
static constexpr uint32_t textures = 1000, side = 1024, shownAtOnce = 20, stretch = 50;
static constexpr double allowed = 3, alarming = 2 * allowed; // milliseconds

static void writeFile(const std::filesystem::path& path, const void* bytes, size_t size) {
    // The stream is a temporary, so the file is closed, and complete, at the end of this
    // statement.
    std::ofstream(path, std::ios::binary).write(static_cast<const char*>(bytes), std::streamsize(size));
}

/// Noise in the format that packs mostly have, with all levels.
static std::vector<uint8_t> packedImage() {
    // 148 bytes are the 4 of the magic word, 124 of the DDS header and 20 of its DX10 extension.
    // 11 levels lead from a side of 1,024 down to 1.
    constexpr uint32_t header = 148, levels = 11, bc7 = 98, flat = 3, everyChannel = 0x40;
    std::vector<uint8_t> file(header);
    const auto write = [&](size_t offset, uint32_t value) { std::memcpy(&file[offset], &value, sizeof value); };
    std::memcpy(file.data(), "DDS ", 4);
    write(12, side), write(16, side), write(28, levels), write(80, 4);
    std::memcpy(&file[84], "DX10", 4);
    write(128, bc7), write(132, flat), write(140, 1);
    uint32_t noise = 1;
    for (uint32_t level = 0; level < levels; ++level) {
        // A block covers four by four texels, and the smallest levels still need a whole one:
        // sides of 1024, 4, 2 and 1 give 256, 1, 1 and 1 blocks.
        const uint32_t blocks = std::max(side >> level, 4u) / 4;
        // Blocks have 16 bytes. The lowest bit set in the first one selects the mode, here 6,
        // which holds all four channels; without it, noise would pick the modes. The noise takes
        // the generator's top byte, as its low bits repeat soon.
        for (uint32_t i = 0; i < blocks * blocks * 16; ++i)
            file.push_back(i % 16 == 0 ? everyChannel : uint8_t((noise = noise * 1664525 + 1013904223) >> 24));
    }
    return file;
}

// 16 texels of two bytes each fill 32 bytes, so the textures lie side by side.
static uint32_t textureAddress(uint32_t number) { return texture + number * 32; }

/// Four by four texels, no two textures alike.
static uint64_t makeTexture(FakeMemory& memory, uint32_t number) {
    // Writes the texture to memory and also lays it out as it will be in texture memory, since the
    // hash that the pack lists is taken from there.
    std::array<uint8_t, tmemSize> loaded{};
    for (uint32_t i = 0; i < 16; ++i) {
        // Only the first texel depends on the number. The largest one used, 2049, gives 4099, so
        // 16 bits keep them all apart.
        const uint16_t texel = uint16_t(i ? i * 64 + 1 : number * 2 + 1);
        memory.write16(textureAddress(number) + 2 * i, texel);
        // In the second row, texel 4 goes from byte 8 to 12, and texel 6 from 12 to 8.
        const uint32_t place = (i * 2) ^ (i / 4 % 2 * 4); // the halves of every second row are exchanged
        loaded[place] = uint8_t(texel >> 8), loaded[place + 1] = uint8_t(texel);
    }
    return hashTmemTexture(loaded, {.siz = Size16Bit, .line = 1, .cms = 2, .cmt = 2, .lrs = 12, .lrt = 12}, 4, 4, 0);
}

// Shows twenty textures in a row, five across and four down. The next number's frame shares
// nineteen of them and so needs one new texture. The eighth (i = 7) is at x = 128, y = 60.
static Commands frame(uint32_t number) {
    Commands commands = begin;
    for (uint32_t i = 0; i < shownAtOnce; ++i) {
        Commands one = smallTexture;
        // Relies on the first command of `smallTexture` being the one that holds the texture's
        // address.
        one[0].w1 = textureAddress(number + i);
        const uint32_t x = i % 5 * 64, y = i / 5 * 60, width = 60, height = 56;
        commands = commands + one +
                   Commands{{0xE4000000 | (x + width) * 4 << 12 | (y + height) * 4, x * 4 << 12 | y * 4},
                            {0xE1000000, 0},
                            {0xF1000000, 0x00400040}};
    }
    return commands + end;
}

using Clock = StandstillWatch::Clock;

// The moments are kept beside the duration so that frames can later be matched with the machine's
// standstills.
struct Frame {
    double time; // milliseconds
    Clock::time_point begin, end;
};

/// The longest of the shortest frames that are this part of all.
static double longest(const std::vector<Frame>& frames, double part) {
    // The frames have to be sorted by time. Of 950 frames, a part of 0.95 picks index 901, and a
    // part of 1 the slowest.
    return frames.empty() ? 0 : frames[size_t(part * double(frames.size() - 1))].time;
}

static void print(const char* which, const std::vector<Frame>& without, const std::vector<Frame>& with) {
    std::printf("%s: %zu, and %zu while images load\n", which, without.size(), with.size());
    for (const auto& [name, part] :
         {std::pair{"half of them", 0.5}, {"95 of 100", 0.95}, {"99 of 100", 0.99}, {"all", 1.0}})
        std::printf("    %-12s take up to %5.1f ms, and %5.1f ms\n", name, longest(without, part), longest(with, part));
}

int main() {
    setenv("KESTRUN_GPU_VALIDATION", "0", true);
    const std::filesystem::path pack = std::filesystem::temp_directory_path() / "kestrun_large_pack";
    // Files left by an earlier run that was broken off would make creating the hard links fail.
    std::filesystem::remove_all(pack);
    std::filesystem::create_directories(pack);
    FakeMemory memory;
    const std::vector<uint8_t> image0 = packedImage();
    writeFile(pack / "0.dds", image0.data(), image0.size());
    for (uint32_t i = textures; i < 2 * textures + stretch; ++i) makeTexture(memory, i); // they keep their looks
    std::string list = R"({"textures": [)";
    for (uint32_t i = 0; i < textures; ++i) {
        const std::string name = std::to_string(i);
        // All names share the data of one file, so the pack takes little space on the disk
        // although it lists a thousand images. The first name is that file itself.
        if (i) std::filesystem::create_hard_link(pack / "0.dds", pack / (name + ".dds"));
        list += (i ? ",\n" : "\n") + (R"({"path": ")" + name) + R"(", "hashes": {"ulvo": ")" +
                formatTextureHash(makeTexture(memory, i)) + R"("}})";
    }
    list += "]}";
    writeFile(pack / "ulvo.json", list.data(), list.size());

    OffscreenScreen screen(memory, 640, 480);
    screen.application.userConfig.resolution = ResolutionMode::WindowIntegerScale;
    screen.start();
    TextureReplacements& images = screen.application.texturePackImages();
    uint64_t mostMemory = 0;
    StandstillWatch standstills(std::chrono::milliseconds(1));
    auto next = Clock::now();
    // The game makes sixty a second.
    const auto play = [&](uint32_t first, std::vector<Frame>& frames) {
        for (uint32_t i = 0; i < stretch; ++i) {
            const Commands commands = frame(first + i);
            // `::list` is the address in the console's memory; the string above hides its name
            // here.
            std::memcpy(memory + ::list, commands.data(), commands.size() * sizeof commands[0]);
            const auto begin = Clock::now();
            screen.run(::list);
            screen.update(image);
            const auto end = Clock::now();
            frames.push_back({std::chrono::duration<double, std::milli>(end - begin).count(), begin, end});
            mostMemory = std::max(mostMemory, images.getReplacementStats().totalMemory);
            // After a late frame the schedule goes on from that frame's beginning, so no burst of
            // frames follows to catch up.
            std::this_thread::sleep_until(next = std::max(next, begin) + std::chrono::microseconds(16'667));
        }
    };
    std::vector<Frame> without, with;
    images.loadReplacements({pack});
    images.waitForImages();
    // Plays one stretch of each kind just to warm up. Its frames are thrown away below, and the
    // measured stretches begin after it, at textures not shown yet.
    for (const uint32_t first : {0u, textures}) play(first, without);
    images.waitForImages();
    screen.application.waitForShaders();
    without.clear();
    // In turns, since others may use the machine as well.
    for (uint32_t first = stretch; first + stretch <= textures; first += stretch) {
        play(textures + first, without);
        play(first, with);
        // Images still on their way would otherwise burden the next stretch, which is to be played
        // without loading.
        images.waitForImages();
    }
    std::filesystem::remove_all(pack);

    const double limit = double(images.getReplacementStats().memoryLimit);
    std::printf("images took %.0f%% of their memory\n", 100 * double(mostMemory) / limit);
    // `longest` needs this order, and erasing frames below keeps it.
    for (std::vector<Frame>* frames : {&without, &with}) std::ranges::sort(*frames, {}, &Frame::time);
    print("All frames", without, with);
    for (std::vector<Frame>* frames : {&without, &with})
        std::erase_if(*frames, [&](const Frame& frame) { return standstills.saw_one_between(frame.begin, frame.end); });
    constexpr size_t enough = 10;
    // The slowest of just a few frames would say little, so this counts as a failure too.
    if (std::min(without.size(), with.size()) < enough) {
        std::printf("The machine is too busy to tell what images cost: it held up nearly all frames.\n");
        return 1;
    }
    print("Frames without a standstill of the machine", without, with);
    // Compares the slowest frames of both kinds. Only twice the allowed 3 ms is an error, and
    // memory may go a tenth over its limit.
    return longest(with, 1) - longest(without, 1) > alarming || double(mostMemory) > limit * 1.1;
}
