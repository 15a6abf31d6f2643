#include "tests/renderer/hle/damaged_lists.hpp"
#include "tests/support/checkout.hpp"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <vector>

/// Small lists that once did harm, or that reach far into the interpreter. The fuzzer starts from them.
TEST(DamagedLists, DoNoHarm) {
    DamagedLists lists;
    size_t count = 0;
    for (const auto& file : std::filesystem::directory_iterator(source_path("tests/renderer/hle/corpus"))) {
        SCOPED_TRACE(file.path());
        std::ifstream stream(file.path(), std::ios::binary);
        const std::vector<char> bytes{std::istreambuf_iterator<char>(stream), {}};
        lists.run({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
        ++count;
    }
    EXPECT_GT(count, 0u);
}
