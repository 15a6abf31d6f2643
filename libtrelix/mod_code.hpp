/// A mod's code once it is in memory, be it a native library or translated console code.
#pragma once

#include "N64Trelix/context.hpp"
#include "guest/context.hpp"

#include <vector>

namespace trelix {

/// What the loader works with: it reads the lists and fills the places that the code calls through. Nothing of the code
/// may run before all of them are bound.
class ModCode {
public:
    virtual ~ModCode() = default;

    const N64Trelix::ModDeclarations& declarations() const { return declared; }
    const std::vector<u32>& routines() const { return called_routines; } // guest addresses of the game's that it calls

    /// The function of that number in the lists. Null when a library lacks it.
    virtual TranslatedFunction* function(u32 index) const = 0;

    // By the place in the list; false when a library lacks the variable.
    virtual bool bind_import(u32 index, TranslatedFunction* function) = 0;
    virtual bool bind_routine(u32 index, TranslatedFunction* function) = 0;
    virtual bool bind_event(u32 index, TranslatedFunction* trigger) = 0;

    /// Lets the game call functions by the guest addresses that the code knows them by.
    virtual void add_to_function_table() const {}

protected:
    N64Trelix::ModDeclarations declared;
    std::vector<u32> called_routines;
};

} // namespace trelix
