/// A fuzzer for mods' manifests and zip archives; scripts/fuzz builds and runs it.
#include "libtrelix/mods/files.hpp"
#include "libtrelix/mods/manifest.hpp"

#include <string>
#include <sys/mman.h>
#include <unistd.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    if (size && bytes[0] != 'P') { // no archive
        trelix::mods::read_manifest({bytes, size});
        return 0;
    }
    static const int file = memfd_create("mod", 0);
    if (ftruncate(file, 0) != 0 || pwrite(file, bytes, size, 0) != ssize_t(size)) return 0;
    const auto mod = trelix::mods::ModFileHandle::open("/proc/self/fd/" + std::to_string(file));
    if (!mod) return 0;
    mod->find_below("mod.json");
    for (const char* name : {"mod.json", "code.so", "a/b"}) mod->read_file(name, 1 << 20);
    return 0;
}
