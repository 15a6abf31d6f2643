/// Functions that mods call by name. They are typed C++ functions whose first argument says which mod calls:
///
///     void trelix_log(u64 mod, guest::Ptr<char> text);
///     register_export("trelix_log", mod_export<trelix_log>);
#pragma once

#include "guest/calls.hpp"
#include "guest/stubs.hpp"

namespace trelix::mods {

template <auto Function> struct ModExport;
template <class R, class... Args, R (*Function)(u64, Args...)> struct ModExport<Function> {
    static void call(u8*, trelix_context* c, u64 mod) {
        guest::answer<R, Args...>(c, [mod](Args... args) { return Function(mod, args...); });
    }
};
template <auto Function> inline TranslatedFunction* const mod_export = guest::as_translated(ModExport<Function>::call);

/// Texts that mods are given lie on the guest heap, and are theirs to release.
guest::Ptr<char> give_text(const std::string& text);

/// What the runtime itself offers. Mods find it before anything of the same name that the product offers.
void register_config_exports();
void register_hook_exports();

} // namespace trelix::mods
