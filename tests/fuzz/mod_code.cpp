/// A fuzzer for mods' symbol files and code; scripts/fuzz builds and runs it.
#include "tests/N64Trelix/damaged_mods.hpp"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    static DamagedMods mods;
    mods.run({bytes, size});
    return 0;
}
