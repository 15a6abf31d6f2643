/*
 * Lets mods read their own files and read or override a controller's state. Each function is
 * registered under a name, takes the calling mod first and returns larger results through guest
 * pointers.
 */
#include "product/mod_exports.hpp"

#include "libtrelix/disk.hpp"
#include "libtrelix/mods/exports.hpp"
#include "libtrelix/mods/loader.hpp"
#include "product/input.hpp"

#include <algorithm>
#include <bit>

namespace kestrun {

using guest::Ptr;

/// Returns the file's whole size, however much of it there was room for; -1 when the mod has no such file.
static s32 kestrun_mod_read_file(u64 mod, Ptr<char> name, Ptr<u8> to, u32 size) {
    const std::string path = guest::read_text(name);
    std::optional<std::vector<u8>> bytes;
    // The lambda fills a local by reference, so this relies on the call returning only after it
    // has run.
    trelix::do_on_disk_thread([&] { bytes = trelix::mods::get_loaded_mod(mod).files.read_file(path); });
    if (!bytes) return -1;
    // With room for 100 bytes and a file of 250, 100 are copied and 250 returned.
    guest::write_bytes(to.address, std::span(*bytes).first(std::min<size_t>(size, bytes->size())));
    return s32(bytes->size());
}

static void kestrun_mod_pad_read(u64, u32 pad, Ptr<u32> to) {
    for (const u32 word : std::bit_cast<std::array<u32, sizeof(PadReport) / 4>>(read_pad_state(pad))) *to++ = word;
}

static void kestrun_mod_pad_set(u64, u32 pad, u32 buttons, float x, float y) {
    // Only the lower 16 bits of the buttons count.
    set_pad_override(pad, u16(buttons), x, y);
}

void register_mod_exports() {
    using trelix::mods::mod_export;
    trelix::register_export("kestrun_mod_read_file", mod_export<kestrun_mod_read_file>);
    trelix::register_export("kestrun_mod_pad_read", mod_export<kestrun_mod_pad_read>);
    trelix::register_export("kestrun_mod_pad_set", mod_export<kestrun_mod_pad_set>);
}

} // namespace kestrun
