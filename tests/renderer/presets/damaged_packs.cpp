/// What the fuzzer for texture packs and presets begins with, damaged a little in every test run.
#include "tests/fuzz/texture_packs.cpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>

// The fixed seed gives the same sequence of random numbers in every run; the environment variable
// just raises the number of rounds.
TEST(DamagedPacks, DoNoHarm) {
    std::mt19937 random(1);
    const int rounds = std::getenv("KESTRUN_LONG_TESTS") ? 100'000 : 500;
    for (const auto& entry : std::filesystem::directory_iterator(source_path("tests/renderer/textures/corpus"))) {
        std::ifstream file(entry.path(), std::ios::binary);
        const std::vector<char> whole(std::istreambuf_iterator<char>(file), {});
        for (int i = 0; i < rounds; ++i) {
            std::vector<uint8_t> bytes(whole.begin(), whole.end());
            // Round 0 feeds the file as it is, later ones make one to four changes in a fresh
            // copy. Byte 0 is never touched, and about one change in three writes 255.
            for (uint32_t changes = i ? random() % 4 + 1 : 0; changes; --changes)
                bytes[1 + random() % (bytes.size() - 1)] = uint8_t(random() % 3 ? random() : -1);
            LLVMFuzzerTestOneInput(bytes.data(), bytes.size());
        }
    }
}
