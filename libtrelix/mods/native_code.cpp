/*
 * Loads a mod's native library and joins it to the game through the library's own symbols.
 * load_native_code() gets the library from the mod's files, takes guest memory for the functions
 * that need an address there, and wraps both in a handle. The handle looks up the functions at
 * once, while the variables are filled later through its set_ methods and enter_functions().
 * Missing symbols are complained of, yet the handle is still returned, so a caller has to heed the
 * complaints and not just a null.
 */
#include "guest/function_table.hpp"
#include "libtrelix/mods/code.hpp"
#include "platform/library.hpp"

namespace trelix::mods {

namespace {

/// A library has a variable for each function that it calls, and finds all its functions by name.
class NativeCodeHandle : public ModCodeHandle {
public:
    NativeCodeHandle(std::unique_ptr<platform::Library> loaded, const NativeCode& all, u32 first_address)
        : library(std::move(loaded)), code(all), first_address(first_address) {
        for (const std::string& name : code.functions) functions.push_back(function(name));
    }

    const N64Trelix::ModDeclarations& declarations() const override { return code.declarations; }
    // The index is a place in NativeCode::functions. The result is null when the library lacks
    // that function.
    TranslatedFunction* get_function(u32 index) const override { return functions[index]; }
    std::vector<u32> get_routines() const override {
        std::vector<u32> addresses;
        for (const auto& [name, address] : code.routines) addresses.push_back(address);
        return addresses;
    }
    void set_import(u32 index, TranslatedFunction* to) override { set(declarations().import_symbols[index].name, to); }
    void set_routine(u32 index, TranslatedFunction* to) override { set(code.routines[index].name, to); }
    void set_event(u32 index, TranslatedFunction* to) override { set(declarations().event_symbols[index], to); }

    // Gives each listed function a guest address of its own, four bytes after the last, and puts
    // it both into the library's variable and into the function table. From 0x80800000 on, three
    // functions get 0x80800000, 0x80800004 and 0x80800008. This must match the four bytes for each
    // that load_native_code() takes.
    void enter_functions() const override {
        u32 address = first_address;
        for (const auto& [variable, number] : code.addresses) {
            set(variable, address);
            add_function_to_map(address, functions[number]);
            address += 4;
        }
    }

    // Goes through all symbols instead of stopping at the first, so that they are told together.
    // The variables for addresses hold a u32, the others a pointer, and the size is part of the
    // search.
    void complain_of_missing_symbols(const Complain& complain) const {
        for (size_t i = 0; i < functions.size(); ++i)
            if (!functions[i]) complain(ModLoadErrorCode::missing_symbol, code.functions[i]);
        const auto variable = [&](const std::string& name, size_t size = sizeof(TranslatedFunction*)) {
            if (!library->find_variable(name, size)) complain(ModLoadErrorCode::missing_symbol, "the variable " + name);
        };
        for (const auto& import : declarations().import_symbols) variable(import.name);
        for (const std::string& event : declarations().event_symbols) variable(event);
        for (const auto& [name, address] : code.routines) variable(name);
        for (const auto& [name, function] : code.addresses) variable(name, sizeof(u32));
    }

private:
    TranslatedFunction* function(const std::string& name) const {
        return reinterpret_cast<TranslatedFunction*>(library->find_function(name));
    }
    template <class T> void set(const std::string& variable, T value) const {
        // Without such a variable nothing is written; complain_of_missing_symbols() is what tells
        // of it.
        if (void* const place = library->find_variable(variable, sizeof value)) *static_cast<T*>(place) = value;
    }

    // Held as long as the handle, because the pointers in functions lead into it.
    const std::unique_ptr<platform::Library> library;
    // Not a copy: the manifest's NativeCode must outlive the handle.
    const NativeCode& code;
    const u32 first_address;
    std::vector<TranslatedFunction*> functions;
};

} // namespace

std::unique_ptr<ModCodeHandle> load_native_code(const ModFileHandle& files, const NativeCode& code, ModMemory& memory,
                                                const Complain& complain) {
    const std::string name = code.library + ".so";
    std::string reason = "there is no " + name;
    std::unique_ptr<platform::Library> library;
    if (files.is_folder()) { // from where it lies, for debuggers
        if (files.has_file(name)) library = platform::Library::load(files.path() / name, reason);
    } else if (const auto bytes = files.read_file(name)) {
        library = platform::Library::load(name, *bytes, reason);
    } else if (files.has_file(name)) {
        // The file is there but couldn't be read, so the first reason would be false.
        reason = name + " is damaged or too large";
    }
    if (!library) {
        complain(ModLoadErrorCode::bad_library, reason);
        return nullptr;
    }
    const auto address = memory.take(4 * code.addresses.size());
    if (!address) {
        complain(ModLoadErrorCode::too_large, "");
        return nullptr;
    }
    auto handle = std::make_unique<NativeCodeHandle>(std::move(library), code, *address);
    handle->complain_of_missing_symbols(complain);
    return handle;
}

} // namespace trelix::mods
