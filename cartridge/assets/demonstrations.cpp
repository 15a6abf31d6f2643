/// What the game's demonstrations press, step by step: a walk through the hall and over its gallery, and one to the top
/// of the tower.
#include "cartridge/image.hpp"

#include "game/stage/pad_reading.hpp"

namespace cartridge {

using namespace game;

namespace {

struct Leg {
    u32 steps; // 30 a second
    s8 stick_x = 0, stick_y = 0;
    u16 held = 0;
    u16 tapped = 0; // again and again
};

Bytes demonstration(std::initializer_list<Leg> legs) {
    // It has to last until the picture has faded, and someone else plays then.
    constexpr u32 length = demo_fades + 30;
    Bytes bytes;
    u16 held = 0;
    const auto put = [&](const Leg& leg, u32 step = 0) {
        const u16 now = leg.held | (step % 8 < 2 ? leg.tapped : u16(0)), pressed = u16(now & ~held);
        held = now;
        for (const u8 byte :
             {u8(held >> 8), u8(held), u8(leg.stick_x), u8(leg.stick_y), u8(0), u8(0), u8(pressed >> 8), u8(pressed)})
            bytes.push_back(byte);
    };
    for (const Leg& leg : legs)
        for (u32 i = 0; i < leg.steps; ++i) put(leg, i);
    while (bytes.size() < length * sizeof(DemoStep)) put({});
    for (u32 i = 0; i < sizeof(DemoStep); ++i) bytes.push_back(u8(DemoStep::end_mark));
    return bytes;
}

/// The stick's directions are those of the picture: another floor plan or camera needs others.
constexpr Leg go(s8 x, s8 y, u32 steps) { return {steps, x, y}; }
constexpr Leg act(s8 x, s8 y, u32 steps) { return {steps, x, y, pad_a}; }
constexpr Leg rest(u32 steps) { return {steps}; }
constexpr Leg aim(u32 steps) { return {steps, 0, 0, pad_r}; }
constexpr Leg shoot(u32 steps) { return {steps, 0, 0, pad_r, pad_a}; }

} // namespace

Bytes demonstrations() {
    const Bytes hall = demonstration(
        {// The captain hasn't seen her yet.
         rest(45), aim(12), shoot(84), rest(30),
         // Up to the gallery.
         go(49, 49, 20), go(28, 63, 10), go(14, 70, 10), go(7, 70, 10), go(0, 70, 10), go(-35, 63, 10), go(-28, 63, 10),
         go(7, 70, 10), go(14, 70, 10), go(56, 42, 10), go(49, 49, 10), go(21, 63, 10), go(63, -28, 10),
         go(56, -42, 10), go(70, 0, 10), go(63, 28, 10), go(49, 49, 10), go(42, 56, 10), go(28, 63, 10), go(7, 70, 10),
         go(0, 70, 10), go(-7, 70, 20), rest(30),
         // And down over its edge.
         go(-7, -70, 20), go(63, -28, 10), go(63, 28, 10), act(56, 42, 4), rest(110), go(28, -63, 20), go(35, -63, 10),
         go(42, -56, 10), go(70, -21, 10), go(63, 28, 10), go(35, 63, 10), go(7, 70, 10), rest(10)});
    const Bytes tower = demonstration(
        {// To the first gallery.
         rest(45), go(0, 70, 30), go(-7, 70, 10), go(0, 70, 40), go(70, -7, 10), go(70, 0, 10), go(63, 28, 10),
         go(49, 49, 10), go(35, 63, 10), go(21, 70, 10), go(7, 70, 10), go(-7, 70, 10), rest(40),
         // To the second, where a guard comes.
         go(49, 49, 10), go(42, 56, 10), go(21, 63, 10), go(63, 28, 10), go(56, 42, 10), go(42, 56, 10), go(21, 63, 10),
         go(7, 70, 10), go(35, 63, 10), go(21, 70, 10), rest(20), aim(12), shoot(110), rest(60),
         // And towards the roof.
         go(21, 70, 20), go(14, 70, 10), go(7, 70, 10), go(0, 70, 10), go(-14, 70, 10), rest(60)});
    return pack_archive(std::array{hall, tower});
}

} // namespace cartridge
