/// Images of effects, in the block that all stages unpack. The game finds each by its address there.
#include "cartridge/compress.hpp"
#include "cartridge/models/effects.hpp"
#include "cartridge/models/hand_weapons.hpp"
#include "cartridge/models/muzzle_flash.hpp"

#include "game/characters/shadows.hpp"
#include "game/effects/glows.hpp"
#include "game/effects/sheets.hpp"
#include "game/stage/stage_data.hpp"
#include "game/weapons/hand/hit_glow.hpp"

#include <algorithm>
#include <cmath>

namespace cartridge {
namespace {

/// The spot under a player, half a byte for each texel: dark in the middle, and gone before the edge.
Bytes shadow() {
    constexpr int size = 16;
    constexpr double darkest = 12;
    const auto texel = [](int x, int y) {
        const double from_middle = std::hypot(x + 0.5 - size / 2, y + 0.5 - size / 2) / (size / 2 - 1);
        return u8(std::lround(darkest * std::clamp(1.4 * (1 - from_middle), 0.0, 1.0)));
    };
    Bytes bytes;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; x += 2) bytes.push_back(u8(texel(x, y) << 4 | texel(x + 1, y)));
    return bytes;
}

struct Image {
    u32 address;
    Bytes (*make)();
};
constexpr Image images[]{
    {game::shadow_texture.address, shadow},
    {game::hit_glow_image, hit_glow_bytes},
    {muzzle_flash_images, muzzle_flash_bytes},
    {weapons_block_start, weapons_block},
    {game::drifting_image, drifting_image_bytes},
    {game::flight_spark_image, flight_spark_bytes},
    {flame_frames.start, sprite_images},
    {light_models_start, light_models},
};

} // namespace

Bytes effect_images() {
    Bytes block;
    for (const Image& image : images) {
        const Bytes bytes = image.make();
        const size_t start = image.address - game::effect_images_start;
        block.resize(std::max(block.size(), start + bytes.size()));
        std::ranges::copy(bytes, block.begin() + long(start));
    }
    return compress(block);
}

} // namespace cartridge
