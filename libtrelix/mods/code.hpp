/// Mods' code in memory, whatever it was made of.
#pragma once

#include "N64Trelix/context.hpp"
#include "guest/context.hpp"
#include "libtrelix/mods/errors.hpp"
#include "libtrelix/mods/files.hpp"
#include "libtrelix/mods/manifest.hpp"

#include <functional>
#include <memory>

namespace trelix::mods {

/// The part of guest memory that mods' code and data take, one after the other.
class ModMemory {
public:
    static constexpr u32 largest = u32(256) << 20; // the rest is for the heap

    explicit ModMemory(u32 start) : start(start), next(start) {}

    // Without a result when there is no room.
    std::optional<u32> take(u32 size);
    bool place(N64Trelix::TranslationContext& code); // and its data; sections may have places that they insist on

    u32 used() const { return next - start; }
    void clear(); // makes all that was taken zeroes again

private:
    struct Range {
        u32 address, size;
    };
    const u32 start;
    u32 next;
    std::vector<Range> fixed;
};

class ModCodeHandle {
public:
    virtual ~ModCodeHandle() = default;

    virtual const N64Trelix::ModDeclarations& declarations() const = 0;
    virtual TranslatedFunction* get_function(u32 index) const = 0;
    virtual std::vector<u32> get_routines() const = 0; // of the game, by address, that it calls

    // What it reaches when it calls others, by their places in those lists.
    virtual void set_import(u32 index, TranslatedFunction* function) = 0;
    virtual void set_routine(u32 index, TranslatedFunction* function) = 0;
    virtual void set_event(u32 index, TranslatedFunction* trigger) = 0;

    /// Lets the game call functions of the mod by guest addresses.
    virtual void enter_functions() const = 0;
};

/// Takes what is wrong with a mod.
using Complain = std::function<void(ModLoadErrorCode error, const std::string& detail)>;

// After complaints the code can't be used; when it could at least be read, it still tells what it declares.
std::unique_ptr<ModCodeHandle> load_native_code(const ModFileHandle& files, const NativeCode& code, ModMemory& memory,
                                                const Complain& complain);
std::unique_ptr<ModCodeHandle> load_translated_code(const ModFileHandle& files, ModMemory& memory,
                                                    const Complain& complain);

// The console's code, and what it consists of.
inline constexpr const char *code_image_name = "mod_binary.bin", *symbol_file_name = "mod_syms.bin";
inline bool has_console_code(const ModFileHandle& files) {
    return files.has_file(code_image_name) || files.has_file(symbol_file_name);
}

} // namespace trelix::mods
