/// A fuzzer for display lists; scripts/fuzz builds and runs it.
#include "tests/renderer/hle/damaged_lists.hpp"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    static DamagedLists lists;
    lists.run({bytes, size});
    return 0;
}
