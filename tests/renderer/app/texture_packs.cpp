/// A texture pack beside the program, as a player sees it.
#include "renderer/textures/texture_hash.hpp"
#include "tests/renderer/app/drawn_lists.hpp"
#include "tests/renderer/textures/png_file.hpp"

#include <fstream>

TEST(TexturePack, IsWornByTheGame) {
    FakeMemory memory;
    for (uint32_t i = 0; i < 16; ++i) memory.write16(texture + 2 * i, red);
    std::array<uint8_t, tmemSize> loaded{};
    for (uint32_t i = 0; i < 32; i += 2) loaded[i] = red >> 8, loaded[i + 1] = red & 0xFF;
    const uint64_t hash =
        hashTmemTexture(loaded, {.siz = Size16Bit, .line = 1, .cms = 2, .cmt = 2, .lrs = 12, .lrt = 12}, 4, 4, 0);

    std::filesystem::create_directories("packs/mine");
    std::vector<uint8_t> pixels;
    for (uint32_t i = 0; i < 64 * 64; ++i) pixels.insert(pixels.end(), {uint8_t(i % 64 < 32 ? 0 : 255), 255, 0, 255});
    const std::vector<uint8_t> file = pngFile(64, 64, pixels);
    std::ofstream("packs/mine/picture.png", std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), std::streamsize(file.size()));
    char name[17];
    std::snprintf(name, sizeof name, "%016llx", (unsigned long long)hash);
    std::ofstream("packs/mine/ulvo.json")
        << R"({"textures": [{"path": "picture", "hashes": {"ulvo": ")" << name << R"("}}]})";

    for (const bool hasPack : {false, true}) {
        OffscreenScreen screen(memory, {.texturePacksPath = hasPack ? "packs" : "", .offscreenSize = uint2{320, 240}});
        screen.start();
        // Four texels on 64 pixels.
        const Commands commands =
            begin + smallTexture + Commands{{0xE4180180, 0x00080080}, {0xE1000000, 0}, {0xF1000000, 0x00400040}} + end;
        Picture picture;
        for (int tries = 0; tries < 100; ++tries) {
            screen.memory[image + 4 * tries] ^= 1; // or nothing would have to be shown
            std::memcpy(memory + list, commands.data(), commands.size() * sizeof commands[0]);
            screen.run(list);
            picture = screen.show(image);
            if (!hasPack || picture.at(40, 60)[1] == 255) break;
        }
        using Color = std::array<uint8_t, 3>;
        EXPECT_EQ(picture.at(40, 60), (hasPack ? Color{0, 255, 0} : Color{255, 0, 0}));
        EXPECT_EQ(picture.at(88, 60), (hasPack ? Color{255, 255, 0} : Color{255, 0, 0}));
    }
}
