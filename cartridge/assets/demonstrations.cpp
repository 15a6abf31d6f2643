/// What the game's demonstrations press, step by step: a walk through the hall, and one through the tower.
#include "cartridge/image.hpp"

#include "game/stage/pad_reading.hpp"

namespace cartridge {

using namespace game;

namespace {

struct Leg {
    u32 steps; // 30 a second
    s8 stick_x = 0, stick_y = 0;
    u16 held = 0;
};

Bytes demonstration(std::initializer_list<Leg> legs) {
    // It has to last until the picture has faded, and someone else plays then.
    constexpr u32 length = demo_fades + 30;
    Bytes bytes;
    u16 held = 0;
    const auto put = [&](const Leg& leg) {
        const u16 pressed = u16(leg.held & ~held);
        held = leg.held;
        for (const u8 byte :
             {u8(held >> 8), u8(held), u8(leg.stick_x), u8(leg.stick_y), u8(0), u8(0), u8(pressed >> 8), u8(pressed)})
            bytes.push_back(byte);
    };
    for (const Leg& leg : legs)
        for (u32 i = 0; i < leg.steps; ++i) put(leg);
    while (bytes.size() < length * sizeof(DemoStep)) put({});
    for (u32 i = 0; i < sizeof(DemoStep); ++i) bytes.push_back(u8(DemoStep::end_mark));
    return bytes;
}

} // namespace

Bytes demonstrations() {
    const Bytes hall = demonstration({{60}, {120, 0, 70}, {30}, {60, 60, 40}, {90, -50, 50}, {60}, {150, 0, 75}});
    const Bytes tower = demonstration({{45}, {90, 0, 70}, {45, -60, 30}, {60}, {120, 40, 60}, {60}, {90, 0, 75}});
    return pack_archive(std::array{hall, tower});
}

} // namespace cartridge
