#include "cartridge/display_list.hpp"
#include "cartridge/models/model_block.hpp"
#include "game/menus/pause_screen.hpp"
#include "game/world/area_drawing.hpp"

namespace cartridge {

/// What stands around textured models of areas, which bring their own colours.
void area_brackets(ModelBlock& block) {
    using namespace game::gfx;
    block.put(game::area_model_end, 32, {pipe_sync(), lit_texture, render_mode(surface_in_fog)});
    block.put(game::area_model_begin, 32, {pipe_sync(), texture(0x8000, 0x8000)});
}

/// Segment 1. Add your subject's line, and its builder's declaration in the header.
Bytes stage_models() {
    ModelBlock block(
        {0x01000000, 0x0100B150},
        {{0x01001800, 0x01003518}, {0x01004800, 0x01006640}, {0x01009500, 0x0100A130}, {0x0100A400, 0x0100B150}});
    block.put(behind_everything, 16, Commands());
    area_brackets(block);
    effect_models(block);
    shot_models(block);
    hand_weapon_models(block);
    prop_models_of_all_stages(block);
    return block.bytes();
}

/// What figures and their weapons need on screens, and what lies behind them.
Bytes paused_models() {
    ModelBlock block({0x01000000, 0x01000000 + game::paused_models_size},
                     {{0x01001800, 0x01003518}, {0x01004800, 0x01000000 + game::paused_models_size}});
    area_brackets(block);
    hand_weapon_models(block);
    night_behind_menus(block);
    return block.bytes();
}

} // namespace cartridge
