/// Models that the game finds by their address in a block that stages load, such as rockets and marks. Each subject has
/// a builder, and stage_models.cpp calls them all:
///
///     void rocket_models(ModelBlock& block) {
///         Solid rocket;
///         rocket.turned(iron, {{0, -30}, {5, -28}, {5, 15}, {0, 30}});
///         block.put(game::rocket_model, rocket);
///     }
///
/// What doesn't fit between one model and the next, as well as vertices and textures, goes where the block is free.
#pragma once

#include "cartridge/image.hpp"
#include "cartridge/points.hpp"
#include "game/graphics/display_list.hpp"

#include <array>
#include <vector>

namespace cartridge {

using Commands = std::vector<game::DisplayCommand>;

/// Places and colours in a row, as one corner after the other has them.
struct ModelCorner {
    Point place;
    std::array<float, 2> texel{};
    std::array<u8, 4> colour{255, 255, 255, 255}; // or its normal, and alpha
};
using ModelTriangle = std::array<ModelCorner, 3>;

/// A thing in plain colours, lit by its place.
class Solid {
public:
    /// RGB.
    using Paint = u32;
    /// What a profile describes that turns about z: radius and z, from behind on.
    void turned(Paint paint, const std::vector<std::array<float, 2>>& profile, int sides = 8, Point middle = {});
    void box(Paint paint, Point low, Point high);
    /// What one sees from the right, looking along x: z and y of its corners, against the clock. Its edges are rounded.
    void plate(Paint paint, const std::vector<std::array<float, 2>>& outline, float half_width, float edge = 0.3f);
    /// A flat face, seen from where its corners run against the clock.
    void face(Paint paint, const std::vector<Point>& corners);

    struct Part {
        Paint paint;
        std::vector<ModelTriangle> triangles;
    };
    std::vector<Part> parts;

private:
    std::vector<ModelTriangle>& part(Paint paint);
};

class ModelBlock {
public:
    struct Range {
        u32 start, end;
    };
    /// The block's segment address and size, and where it is free for vertices and textures.
    ModelBlock(Range range, std::vector<Range> free_ranges);

    /// Puts a list where the game calls it, and an end behind it.
    void put(guest::Ptr<game::DisplayCommand> place, u32 room, const Commands& commands);
    void put(guest::Ptr<game::DisplayCommand> place, u32 room, const Solid& solid);
    /// The same to sixteenths of a unit, for what is seen from near.
    void put_fine(guest::Ptr<game::DisplayCommand> place, u32 room, Solid solid);
    /// Puts bytes at an address that tables name.
    void put_bytes(u32 address, const Bytes& bytes);

    /// Puts them where there is room, and says where.
    u32 add(const Bytes& bytes);
    /// Adds the vertices to the block, and to the commands what draws them.
    void draw(Commands& commands, const std::vector<ModelTriangle>& triangles);

    const Bytes& bytes() const { return content; }

private:
    u32 take_room(u32 size);
    Commands commands_of(const Solid& solid);

    Range range;
    u32 fine_matrix = 0; // once there is one
    std::vector<Range> free;
    Bytes content;
    std::vector<bool> taken;
};

/// Faces +z, with a texture of this size across it.
std::vector<ModelTriangle> upright_square(float half, float texels, std::array<u8, 4> colour = {255, 255, 255, 255});
/// The same for a disc without one.
std::vector<ModelTriangle> disc(float radius, int sides);

/// Brings back the state that all models in a view find.
extern const Commands view_state;
void operator+=(Commands& commands, const Commands& more);

/// What segment 1 has here lies behind all that a frame shows: nothing in stages, and the night behind menus.
inline constexpr guest::Ptr<game::DisplayCommand> behind_everything(0x01004000);
void night_behind_menus(ModelBlock& block);

// Every stage's models; see segment 1 in game/graphics/frame.hpp.
Bytes stage_models();

// The subjects' builders.
void area_brackets(ModelBlock& block);
void effect_models(ModelBlock& block);
void shot_models(ModelBlock& block);
void hand_weapon_models(ModelBlock& block);
void prop_models_of_all_stages(ModelBlock& block);

} // namespace cartridge
