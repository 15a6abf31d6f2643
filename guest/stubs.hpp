/// Small native functions, made while the program runs, that hand a number on to the function behind them. So one
/// function can stand at many places and know at which it was called: for whom, for what.
#pragma once

#include "guest/context.hpp"

#include <vector>

namespace guest {

using NumberedFunction = void(u8* memory, trelix_context* context, u64 number);

/// Makes stubs, and releases them all together. Exceptions pass through them. For one thread at a time.
class Stubs {
public:
    Stubs() = default;
    Stubs(const Stubs&) = delete;
    Stubs& operator=(const Stubs&) = delete;
    ~Stubs();

    /// Throws std::bad_alloc when there is no memory for it.
    TranslatedFunction* make(NumberedFunction* function, u64 number);

private:
    std::vector<u8*> blocks;
    u32 used = 0; // of the last one
};

/// The same for a function that may look at the number but needn't: to the processor both kinds are one.
inline NumberedFunction* as_numbered(TranslatedFunction* function) {
    return reinterpret_cast<NumberedFunction*>(reinterpret_cast<void*>(function));
}
inline TranslatedFunction* as_translated(NumberedFunction* function) {
    return reinterpret_cast<TranslatedFunction*>(reinterpret_cast<void*>(function));
}

} // namespace guest
