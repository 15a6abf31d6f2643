/// Lights for what is drawn next.
#pragma once

#include "game/graphics/display_list.hpp"
#include "game/math/fixed_matrix.hpp"

namespace game {

/// Appends the first lights of a set, and its ambient one, to the frame's list. The set is read when the list is drawn.
template <u32 Count> void lights_append(const LightSet<Count>& set, u32 count = Count) {
    append(main_gfx_pointer, {gfx::light_count(count)});
    for (u32 i = 0; i < count; ++i) append(main_gfx_pointer, {gfx::light(i + 1, pointer_to(set.lights[s32(i)]))});
    append(main_gfx_pointer, {gfx::light(count + 1, set.ambient)});
}

} // namespace game
