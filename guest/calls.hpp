/// The console's calling convention: typed C++ calls in and out of registers, and the guest stack.
///
/// Argument words 0 to 3 are a0 to a3, later ones lie on the guest stack at sp + 4 * word. 64-bit values start at an
/// even word. Only while every argument so far is floating point do the first two travel in f12 and f14.
#pragma once

#include "guest/context.hpp"
#include "guest/function_table.hpp"
#include "guest/memory.hpp"

namespace guest {

extern constinit thread_local trelix_context* context; // registers of the guest thread that runs here

// Guest threads end by an exception, so whatever a call changes is put back by a destructor.
template <class T> struct Restore {
    T& place;
    T value;
    explicit Restore(T& p) : place(p), value(p) {}
    Restore(T& p, T now) : place(p), value(std::exchange(p, now)) {}
    Restore(const Restore&) = delete;
    ~Restore() { place = value; }
};

/// The same for a place in guest memory: `const Restore view(view_index, 0);`.
template <class P>
requires requires { typename P::Value; }
struct Restore<P> {
    explicit Restore(const P& p) : place(p), value(p.value()) {}
    Restore(const P& p, typename P::Value now) : Restore(p) { place = now; }
    Restore(const Restore&) = delete;
    ~Restore() { place = value; }

private:
    std::conditional_t<std::is_copy_constructible_v<P>, const P, const P&> place; // fields and globals are their place
    typename P::Value value;
};
template <class P>
requires requires { typename P::Value; }
Restore(const P&)->Restore<P>;
template <class P>
requires requires { typename P::Value; }
Restore(const P&, typename P::Value)->Restore<P>;

/// The unnamed arguments of a text routine, read one after the other: a word each, 64-bit values at even words.
struct VariableArguments {
    u32 address = 0;

    template <class T> T next() {
        if constexpr (sizeof(T) == 8) address = (address + 7) & ~7u;
        const u32 at = std::exchange(address, address + (sizeof(T) == 8 ? 8 : 4));
        if constexpr (std::is_integral_v<T> && sizeof(T) < 4) return T(load<u32>(host(at)));
        else return load<T>(host(at));
    }
};

/// A result that reaches v0 without its sign: translated code sees a positive 64-bit value.
struct ZeroExtended {
    u32 value = 0;
    constexpr operator u32() const { return value; }
};

/// A number that comes back twice: in v0, and as a float in f0. Callers take either.
struct WordAndFloat {
    s32 value = 0;
    constexpr operator s32() const { return value; }
};

namespace convention {

inline constexpr u32 variable_words = 16; // how many unnamed arguments are passed on to a replacement

struct Position {
    bool in_float_register;
    u8 index; // of the register or of the argument word
};

/// Where each argument travels; the last entry's index is the number of argument words.
template <class... Args> constexpr auto positions() {
    std::array<Position, sizeof...(Args) + 1> result{};
    u32 word = 0, n = 0;
    bool only_floats = true;
    [[maybe_unused]] const auto add = [&](bool is_float, bool is_variable, u32 size) {
        if (size == 8) word = (word + 1) & ~1u;
        only_floats = only_floats && is_float;
        result[n] = only_floats && n < 2 ? Position{true, u8(12 + 2 * n)} : Position{false, u8(word)};
        word += is_variable ? variable_words : size == 8 ? 2 : 1;
        ++n;
    };
    (add(std::is_floating_point_v<Args>, std::is_same_v<Args, VariableArguments>, sizeof(Args)), ...);
    result[n] = {false, u8(word)};
    return result;
}

template <class T> T from_word(u32 word) {
    if constexpr (std::is_same_v<T, bool>) return word != 0; // the game's truth values are whole words
    else if constexpr (sizeof(T) == 1) return T(u8(word));   // narrow parameters keep the low bits
    else if constexpr (sizeof(T) == 2) return T(word);
    else return std::bit_cast<T>(word);
}
template <class T> u32 to_word(T value) {
    if constexpr (sizeof(T) < 4) return u32(value);
    else return std::bit_cast<u32>(value);
}

inline u8* argument_area(const trelix_context& c, u32 word) { return host(u32(c.r[29]) + 4 * word); }

inline u32 argument_word(const trelix_context& c, u32 word) {
    return word < 4 ? u32(c.r[4 + word]) : load<u32>(argument_area(c, word));
}
inline void set_argument_word(trelix_context& c, u32 word, u32 value) {
    if (word < 4) c.r[4 + word] = sign_extend(value);
    else store<u32>(argument_area(c, word), value);
}

template <class T> T argument(const trelix_context& c, Position p) {
    if constexpr (std::is_same_v<T, VariableArguments>) {
        // The caller leaves room for the register words in front of the others, so that they can be read in one row.
        for (u32 word = p.index; word < 4; ++word) store<u32>(argument_area(c, word), u32(c.r[4 + word]));
        return {u32(c.r[29]) + 4 * p.index};
    } else if constexpr (sizeof(T) == 8) {
        if (p.in_float_register) return std::bit_cast<T>(c.f[p.index].bits);
        return std::bit_cast<T>(u64(argument_word(c, p.index)) << 32 | argument_word(c, p.index + 1u));
    } else {
        return from_word<T>(p.in_float_register ? c.f[p.index].u32l : argument_word(c, p.index));
    }
}

template <class T> void set_argument(trelix_context& c, Position p, T value) {
    if constexpr (std::is_same_v<T, VariableArguments>) {
        for (u32 i = 0; i < variable_words; ++i)
            set_argument_word(c, p.index + i, load<u32>(host(value.address + 4 * i)));
    } else if constexpr (sizeof(T) == 8) {
        const u64 bits = std::bit_cast<u64>(value);
        if (p.in_float_register) {
            c.f[p.index].bits = bits;
        } else {
            set_argument_word(c, p.index, u32(bits >> 32));
            set_argument_word(c, p.index + 1u, u32(bits));
        }
    } else if (p.in_float_register) {
        c.f[p.index].u32l = to_word(value);
    } else {
        set_argument_word(c, p.index, to_word(value));
    }
}

// Two results come back as a struct of two words, in v0 and v1.
template <class R> inline constexpr bool is_pair = std::is_class_v<R> && sizeof(R) == 8;

template <class R> void set_result(trelix_context& c, R value) {
    if constexpr (std::is_same_v<R, float>) {
        c.f[0].fl = value;
    } else if constexpr (std::is_same_v<R, double>) {
        c.f[0].d = value;
    } else if constexpr (std::is_same_v<R, ZeroExtended>) {
        c.r[2] = value;
    } else if constexpr (std::is_same_v<R, WordAndFloat>) {
        c.r[2] = sign_extend(to_word(value));
        c.f[0].fl = float(value);
    } else if constexpr (is_pair<R>) {
        const auto words = std::bit_cast<std::array<u32, 2>>(value);
        c.r[2] = sign_extend(words[0]);
        c.r[3] = sign_extend(words[1]);
    } else if constexpr (sizeof(R) == 8) {
        c.r[2] = sign_extend(u32(u64(value) >> 32));
        c.r[3] = sign_extend(u32(u64(value)));
    } else {
        c.r[2] = sign_extend(to_word(value));
    }
}

template <class R> R result(const trelix_context& c) {
    if constexpr (std::is_same_v<R, float>) return c.f[0].fl;
    else if constexpr (std::is_same_v<R, double>) return c.f[0].d;
    else if constexpr (is_pair<R>) return std::bit_cast<R>(std::array{u32(c.r[2]), u32(c.r[3])});
    else if constexpr (sizeof(R) == 8) return R(u64(u32(c.r[2])) << 32 | u32(c.r[3]));
    else return from_word<R>(u32(c.r[2]));
}

} // namespace convention

/// Calls native code for a guest routine with typed arguments, on the running guest thread's registers and stack.
template <class R, class... Args> R call(TranslatedFunction* function, Args... args) {
    constexpr auto at = convention::positions<Args...>();
    constexpr u32 words = at[sizeof...(Args)].index < 4 ? 4 : at[sizeof...(Args)].index;
    trelix_context& c = *context;
    const Restore<u64> stack(c.r[29]);
    c.r[29] = sign_extend((u32(c.r[29]) - 4 * words) & ~7u);
    [&]<size_t... I>(std::index_sequence<I...>) { (convention::set_argument<Args>(c, at[I], args), ...); }
    (std::index_sequence_for<Args...>{});
    function(memory, &c);
    if constexpr (!std::is_void_v<R>) return convention::result<R>(c);
}

/// The other way round: runs a typed function for guest code, which left its arguments in these registers and looks for
/// the result there.
template <class R, class... Args> [[gnu::always_inline]] inline void answer(trelix_context* c, const auto& function) {
    constexpr auto at = convention::positions<Args...>();
    const Restore<trelix_context*> outer(context, c);
    [&]<size_t... I>(std::index_sequence<I...>) {
        if constexpr (std::is_void_v<R>) function(convention::argument<Args>(*c, at[I])...);
        else convention::set_result(*c, function(convention::argument<Args>(*c, at[I])...));
    }
    (std::index_sequence_for<Args...>{});
}

/// A routine's guest address, stored in a record or a table and called with its types.
template <class Signature> struct Callback;
template <class R, class... Args> struct Callback<R(Args...)> {
    u32 address = 0;

    constexpr Callback() = default;
    constexpr Callback(Null) {}
    explicit constexpr Callback(u32 a) : address(a) {}

    explicit constexpr operator bool() const { return address != 0; }
    friend constexpr bool operator==(Callback, Callback) = default;
    R operator()(Args... args) const { return call<R, Args...>(trelix::get_function(address), args...); }
};

/// Zeroed memory on the guest stack, for routines that hand out the address of a local: one value or record, or
/// several.
template <class T, u32 Count = 1> struct Local {
    Local() : outer(context->r[29]), place((u32(outer.value) - size) & ~7u) {
        context->r[29] = sign_extend(place.address);
        std::memset(host(place.address), 0, size);
    }

    operator Ptr<T>() const { return place; }
    T* operator->() const requires Record<T> { return place.operator->(); }
    decltype(auto) operator*() const { return *place; }
    decltype(auto) operator[](s32 index) const { return place[index]; }
    template <class Other> Ptr<Other> as() const { return place.template as<Other>(); }

private:
    static constexpr u32 size = (u32(sizeof(T)) * Count + 7) & ~7u;
    Restore<u64> outer;
    Ptr<T> place;
};

/// Unnamed arguments for a text routine, laid out as its caller on the console would behind that many named words:
/// format_text(out, format, PackedArguments<2>(5, 1.5)). A float travels as a double, as in C.
template <u32 NamedWords> struct PackedArguments {
    template <class... Args> explicit PackedArguments(Args... args) : outer(context->r[29]) {
        const u32 base = (u32(outer.value) - 4 * (NamedWords + 2 * u32(sizeof...(Args)) + 1)) & ~7u;
        context->r[29] = sign_extend(base);
        first.address = base + 4 * NamedWords;
        [[maybe_unused]] u32 at = first.address;
        (put(at, args), ...);
    }
    operator VariableArguments() const { return first; }

private:
    template <class T> static void put(u32& at, T value) {
        if constexpr (std::is_same_v<T, float>) {
            put(at, double(value));
        } else if constexpr (sizeof(T) == 8) {
            at = (at + 7) & ~7u;
            store(host(at), value);
            at += 8;
        } else {
            store(host(at), convention::to_word(value));
            at += 4;
        }
    }
    Restore<u64> outer;
    VariableArguments first;
};

} // namespace guest
