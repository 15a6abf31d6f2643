/// Guest memory and typed access to it.
///
/// The console is big-endian. Its words are kept in host order, so a word is an ordinary load, while a byte lies at its
/// address ^ 3 and a halfword at its address ^ 2. Nobody outside this file needs to know: records are unions of fields
/// laid over guest memory, game variables are `Global`s, and both read and write like plain C++ variables.
#pragma once

#include "guest/types.hpp"

#include <algorithm>
#include <array>
#include <bit>
#include <cassert>
#include <compare>
#include <cstring>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>

namespace guest {

inline constexpr u32 memory_start = 0x80000000;
inline constexpr u32 console_memory_size = 0x00800000; // what the game knows of
inline constexpr u32 usable_memory_size = 0x20000000;  // with the runtime's own areas and mods behind it

extern u8* memory; // the host's address of memory_start

inline u8* host(u32 address) { return memory + (address - memory_start); }
inline u32 address_of_host(const void* place) { return u32(static_cast<const u8*>(place) - memory) + memory_start; }

template <class T>
concept Record = std::is_union_v<T>;

// --- single values ---------------------------------------------------------------------------------------------------

/// Where the host keeps a value of this size. Memory starts at a page, so swizzling a host address is as good.
template <class T> inline u8* swizzled(u8* place) {
    constexpr std::uintptr_t bits = sizeof(T) == 1 ? 3 : sizeof(T) == 2 ? 2 : 0;
    return reinterpret_cast<u8*>(reinterpret_cast<std::uintptr_t>(place) ^ bits);
}

/// Whether the console could read or write such a value here in one go. Where it can't, use read_packed.
template <class T> inline bool is_aligned(const u8* place) {
    return reinterpret_cast<std::uintptr_t>(place) % (sizeof(T) < 4 ? sizeof(T) : 4) == 0;
}

template <class T> inline T load(const u8* place) {
    assert(is_aligned<T>(place));
    if constexpr (std::is_same_v<T, bool>) {
        return load<u8>(place) != 0;
    } else if constexpr (sizeof(T) == 8) { // the high word comes first
        return std::bit_cast<T>(u64(load<u32>(place)) << 32 | load<u32>(place + 4));
    } else {
        T value;
        std::memcpy(&value, swizzled<T>(const_cast<u8*>(place)), sizeof value);
        return value;
    }
}

template <class T> inline void store(u8* place, T value) {
    assert(is_aligned<T>(place));
    if constexpr (sizeof(T) == 8) {
        const u64 bits = std::bit_cast<u64>(value);
        store<u32>(place, u32(bits >> 32));
        store<u32>(place + 4, u32(bits));
    } else {
        std::memcpy(swizzled<T>(place), &value, sizeof value);
    }
}

// --- places: fields, elements and globals ----------------------------------------------------------------------------

/// What every place in guest memory can do. `Self` says how to `get` and `put` its value. Like a pointer, a place can
/// be const and still be written through.
template <class Self, class T> struct Place {
    using Value = T;

    operator T() const { return value(); }
    T value() const { return self().get(); }

    T operator->() const requires requires(T pointer) { pointer.operator->(); }
    { return value(); }
    decltype(auto) operator*() const requires requires(T pointer) { *pointer; }
    { return *value(); }
    decltype(auto) operator[](s32 index) const requires requires(T pointer) { pointer[0]; }
    { return value()[index]; }
    template <class... Args> decltype(auto) operator()(Args&&... args) const requires requires(T callback) {
        callback(std::forward<Args>(args)...);
    }
    { return value()(std::forward<Args>(args)...); }
    /// What the pointer here means to one who knows better: slot->record.as<Door>().
    template <class Other> auto as() const { return value().template as<Other>(); }
    explicit operator bool() const requires std::is_class_v<T> { return bool(value()); }
    auto operator+(s32 count) const requires std::is_class_v<T> { return value() + count; }
    auto operator-(s32 count) const requires std::is_class_v<T> { return value() - count; }

    /// Whether any of these bits is set.
    bool has(T bits) const { return (value() & bits) != 0; }
    void clear(T bits) const { self().put(T(value() & ~bits)); }

    // As in C, the operation is done in the wider type and the result cut to the place's own.
    void operator+=(const auto& other) const { self().put(T(value() + other)); }
    void operator-=(const auto& other) const { self().put(T(value() - other)); }
    void operator*=(const auto& other) const { self().put(T(value() * other)); }
    void operator/=(const auto& other) const { self().put(T(value() / other)); }
    void operator%=(const auto& other) const { self().put(T(value() % other)); }
    void operator|=(const auto& other) const { self().put(T(value() | other)); }
    void operator&=(const auto& other) const { self().put(T(value() & other)); }
    void operator^=(const auto& other) const { self().put(T(value() ^ other)); }
    void operator<<=(const auto& other) const { self().put(T(value() << other)); }
    void operator>>=(const auto& other) const { self().put(T(value() >> other)); }
    T operator++() const { return *this += 1, value(); }
    T operator--() const { return *this -= 1, value(); }
    T operator++(int) const {
        const T old = value();
        return *this += 1, old;
    }
    T operator--(int) const {
        const T old = value();
        return *this -= 1, old;
    }

private:
    const Self& self() const { return static_cast<const Self&>(*this); }
};

template <class P>
concept PointerPlace = std::is_class_v<typename P::Value> && std::is_base_of_v<Place<P, typename P::Value>, P>;
template <PointerPlace A, PointerPlace B> bool operator==(const A& a, const B& b) { return a.value() == b.value(); }
template <PointerPlace A> bool operator==(const A& a, const typename A::Value& b) { return a.value() == b; }

template <PointerPlace A> s32 operator-(const A& a, const typename A::Value& b) { return a.value() - b; }

/// Assigning one place to another copies the value, not the C++ object.
#define GUEST_PLACE_ASSIGNMENT(Self, T)                                                                                \
    const Self& operator=(T value) const { return this->put(value), *this; }                                           \
    const Self& operator=(const Self& other) const { return this->put(other.get()), *this; }

/// One value at a host address: what indexing an array or following a pointer to a plain type gives. `auto old =
/// text[0]` keeps naming the place, and nothing can forbid it; write `char old = text[0]`.
template <class T> struct Reference : Place<Reference<T>, T> {
    explicit Reference(u8* p) : place(p) {}
    Reference(const Reference&) = default;
    GUEST_PLACE_ASSIGNMENT(Reference, T)

    T get() const { return load<T>(place); }
    void put(T value) const { store<T>(place, value); }

private:
    u8* place;
};

template <class T> decltype(auto) element(u8* place) {
    if constexpr (Record<T>) return *reinterpret_cast<T*>(place);
    else return Reference<T>(place);
}

// --- pointers --------------------------------------------------------------------------------------------------------

struct Null {};
inline constexpr Null null;

/// A guest address with the type of what lies there, as the game stores it.
template <class T> struct Ptr {
    u32 address = 0;

    constexpr Ptr() = default;
    constexpr Ptr(Null) {}
    explicit constexpr Ptr(u32 a) : address(a) {}

    explicit constexpr operator bool() const { return address != 0; }
    friend constexpr auto operator<=>(Ptr, Ptr) = default;

    constexpr Ptr operator+(s32 count) const { return Ptr(address + u32(count) * u32(sizeof(T))); }
    constexpr Ptr operator-(s32 count) const { return *this + -count; }
    constexpr s32 operator-(Ptr other) const { return s32(address - other.address) / s32(sizeof(T)); }
    constexpr Ptr& operator+=(s32 count) { return *this = *this + count; }
    constexpr Ptr& operator-=(s32 count) { return *this = *this - count; }
    constexpr Ptr& operator++() { return *this += 1; }
    constexpr Ptr& operator--() { return *this -= 1; }
    constexpr Ptr operator++(int) { return std::exchange(*this, *this + 1); }
    constexpr Ptr operator--(int) { return std::exchange(*this, *this - 1); }

    decltype(auto) operator*() const { return element<T>(host(address)); }
    decltype(auto) operator[](s32 index) const { return *(*this + index); }
    T* operator->() const requires Record<T> { return reinterpret_cast<T*>(host(address)); }

    template <class Other> constexpr Ptr<Other> as() const { return Ptr<Other>(address); }
};

template <Record T> Ptr<T> pointer_to(const T& record) { return Ptr<T>(address_of_host(&record)); }

// --- records: unions of the members below, each at its own offset ----------------------------------------------------

/// A value in a record: `Field<0x30, s16> draw_key;`. All members of the union start at the record's first byte.
template <u32 Offset, class T> struct Field : Place<Field<Offset, T>, T> {
    static constexpr u32 offset = Offset, size = sizeof(T);

    Field() = default;
    Field(const Field&) = delete; // `auto old = slot->kind` would copy the overlay; write `s16 old = slot->kind`
    GUEST_PLACE_ASSIGNMENT(Field, T)

    T get() const { return load<T>(reinterpret_cast<const u8*>(this) + Offset); }
    void put(T value) const { store<T>(reinterpret_cast<u8*>(const_cast<Field*>(this)) + Offset, value); }
};

/// A few bits of a value, the lowest being `First`: `Bits<0x36, u16, 4, 3> colour;`.
template <u32 Offset, class T, u32 First, u32 Width> struct Bits : Place<Bits<Offset, T, First, Width>, T> {
    static constexpr T mask = T(((u64(1) << Width) - 1) << First);

    Bits() = default;
    Bits(const Bits&) = delete;
    GUEST_PLACE_ASSIGNMENT(Bits, T)

    T get() const { return T((whole() & mask) >> First); }
    void put(T value) const { whole() = T((whole() & ~mask) | ((value << First) & mask)); }

private:
    Reference<T> whole() const { return Reference<T>(reinterpret_cast<u8*>(const_cast<Bits*>(this)) + Offset); }
};

/// A record inside a record: `Inner<0x40, Vector> position;`, then `slot->position->x`. Converts to its address.
template <u32 Offset, Record T> struct Inner {
    using Inside = T;
    static constexpr u32 offset = Offset, size = sizeof(T);

    Inner() = default;
    Inner(const Inner&) = delete;
    Inner& operator=(const Inner&) = delete; // copy(to, from) copies whole records

    T* operator->() const { return reinterpret_cast<T*>(reinterpret_cast<u8*>(const_cast<Inner*>(this)) + Offset); }
    T& operator*() const { return *operator->(); }
    operator Ptr<T>() const { return pointer_to(**this); }
};

/// Values or records in a row: `Array<0x10, s16, 4> corners;`. Converts to the address of the first.
template <u32 Offset, class T, u32 Count, u32 Stride = sizeof(T)> struct Array {
    static constexpr u32 offset = Offset, size = (Count - 1) * Stride + sizeof(T), count = Count;

    Array() = default;
    Array(const Array&) = delete;
    Array& operator=(const Array&) = delete;

    decltype(auto) operator[](s32 index) const { return element<T>(start() + index * s32(Stride)); }
    operator Ptr<T>() const { return Ptr<T>(address_of_host(start())); }

private:
    u8* start() const { return reinterpret_cast<u8*>(const_cast<Array*>(this)) + Offset; }
};

/// True when the members lie inside the record and none overlaps another: static_assert(fits(&Slot::kind,
/// &Slot::next)).
template <class R, class... Member> consteval bool fits(Member R::*...) {
    std::array<bool, sizeof(R)> used{};
    bool good = true;
    (
        [&] {
            for (u32 i = Member::offset; i < Member::offset + Member::size; ++i)
                good = good && i < sizeof(R) && !std::exchange(used[i], true);
        }(),
        ...);
    return good;
}

// --- the game's variables, constants and tables ----------------------------------------------------------------------

/// A variable at a fixed guest address: `inline constexpr Global<0x80134738, Ptr<ObjectSlot>> free_slots;`.
template <u32 Address, class T> struct Global : Place<Global<Address, T>, T> {
    static constexpr u32 address = Address;
    constexpr Global() = default;
    Global(const Global&) = delete; // `auto old = free_head` would name the variable anew, not keep its value
    GUEST_PLACE_ASSIGNMENT(Global, T)

    T get() const { return load<T>(host(Address)); }
    void put(T value) const { store<T>(host(Address), value); }
    constexpr operator Ptr<T>() const { return Ptr<T>(Address); }
};

/// A record at a fixed address: `game_state->mode`. Converts to its address.
template <u32 Address, Record T> struct Global<Address, T> {
    using Inside = T;
    static constexpr u32 address = Address;
    T* operator->() const { return reinterpret_cast<T*>(host(Address)); }
    T& operator*() const { return *operator->(); }
    constexpr operator Ptr<T>() const { return Ptr<T>(Address); }
};

template <u32 Address, class T, u32 Count, u32 Stride = sizeof(T)> struct GlobalArray {
    static constexpr u32 address = Address, count = Count;
    decltype(auto) operator[](u32 index) const { return element<T>(host(Address + index * Stride)); }
    constexpr Ptr<T> operator+(s32 index) const { return Ptr<T>(Address + u32(index) * Stride); }
    constexpr operator Ptr<T>() const { return Ptr<T>(Address); }
};

// --- bytes, texts and whole records ----------------------------------------------------------------------------------

void write_bytes(u32 to, std::span<const u8> bytes);
void read_bytes(std::span<u8> bytes, u32 from);
void copy_memory(u32 to, u32 from, u32 size); // the ranges may overlap
void fill_memory(u32 to, u8 value, u32 size);

/// A value of packed data, such as scripts, where numbers lie at any address: put together from its bytes.
template <class T> T read_packed(u32 from) {
    std::array<u8, sizeof(T)> bytes;
    read_bytes(bytes, from);
    std::ranges::reverse(bytes);
    return std::bit_cast<T>(bytes);
}

template <class T> Ptr<T> pointer_to(Ptr<T> pointer) { return pointer; }
template <class P>
requires requires { typename P::Inside; }
auto pointer_to(const P& place) { return Ptr<typename P::Inside>(place); }
template <class P>
requires requires { typename P::Value; }
auto pointer_to(const P& place) { return place.value(); }

/// Copies a whole record: copy(slot->position, other->position).
void copy(const auto& to, const auto& from) {
    const auto target = pointer_to(to);
    const decltype(target) source = pointer_to(from);
    static_assert(Record<std::remove_reference_t<decltype(*target)>>, "single values are assigned");
    copy_memory(target.address, source.address, sizeof(*target));
}

/// The text up to its zero byte, or to the limit if none comes before.
std::string read_text(Ptr<char> from, u32 limit = 4096);
/// Writes the text and a zero byte; what doesn't fit into the room is cut.
void write_text(Ptr<char> to, std::string_view text, u32 room);

/// A text among the game's data, with the bytes it has for itself.
template <u32 Address, u32 Room> struct GlobalText {
    static constexpr u32 address = Address, room = Room;
    constexpr operator Ptr<char>() const { return Ptr<char>(Address); }
    std::string value() const { return read_text(*this, Room); }
};

// --- numbers ---------------------------------------------------------------------------------------------------------

/// Float to integer as the game does it: towards zero; what doesn't fit, and NaN, gives the smallest integer.
template <class Float> constexpr s32 to_s32(Float value) {
    return value > Float(-2147483649.0) && value < Float(2147483648.0) ? s32(value) : -2147483647 - 1;
}
template <class Float> constexpr s16 to_s16(Float value) { return s16(to_s32(value)); }
template <class Float> constexpr u16 to_u16(Float value) { return u16(to_s32(value)); }
template <class Float> constexpr s8 to_s8(Float value) { return s8(to_s32(value)); }
template <class Float> constexpr u8 to_u8(Float value) { return u8(to_s32(value)); }
/// The same for a result that is unsigned: 2^31 and above fit too.
template <class Float> constexpr u32 to_u32(Float value) {
    return value >= Float(2147483648.0) ? u32(to_s32(value - Float(2147483648.0))) ^ 0x80000000u : u32(to_s32(value));
}

} // namespace guest
