/// What the objects of flat screens have for themselves (kind 3).
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

union ScreenRecord {
    u8 bytes[12];
    Field<0xA, u16> in_use;
};

} // namespace game
