/// What native mods are written with in C++, beside the headers in game/. docs/mods tells how. Compile them with GCC:
///
///     g++ -std=c++20 -O2 -fPIC -shared -Wl,-Bsymbolic -I. code.cpp -o code.so
///
/// The game's routines, and guest::memory and guest::context that they work on, are the program's own.
#pragma once

#include "guest/calls.hpp"
#include "libtrelix/mod.h"

namespace trelix {
template <class R, class... Args> void run_for_game(trelix_context* context, R (*function)(Args...)) {
    guest::answer<R, Args...>(context, function);
}
} // namespace trelix

/// Lets mod.json name a function that takes and returns what a routine of the game does. Stands behind it.
#define TRELIX_FUNCTION(function)                                                                                      \
    static constexpr auto typed_##function = function;                                                                 \
    extern "C" void function(u8*, trelix_context* context) { trelix::run_for_game(context, typed_##function); }
