/// Models of figures: shapes in, and out come the game's lists for each bone, near, in the middle and far.
///
///     FigureModel wren;
///     wren.add(Bone::head, hair, 12, {level(176, 6, 7), level(172, 8.6, 10.2), level(166, 9.6, 10.8)});
///     wren.add_both(Bone::left_thigh, coat, 8, {level(97, 13, 9.8), level(38, 23.6, 18.6)}).part(0, 180);
///
/// All shapes are rings that follow each other, with so many sides and a skin around them. They are where they would be
/// if the figure stood upright with its arms hanging: x to its left, y up from the floor, z forward, in centimetres.
#pragma once

#include "cartridge/points.hpp"
#include "cartridge/sound/blocks.hpp"
#include "game/characters/model_data.hpp"
#include "game/world/character.hpp"

#include <array>
#include <optional>
#include <vector>

namespace cartridge {

/// What the skin is like. Patterns are shades of grey; a material gives them two colours.
enum class Pattern : u8 { cloth, leather, hair, metal, feathers, count };

struct Material {
    Pattern pattern = Pattern::cloth;
    u32 dark = 0, light = 0; // RGB
    bool glows = false;
    bool is_face = false; // the figure's own picture, seen from the front
    bool operator==(const Material&) const = default;
};

/// An ellipse, with the ways from its middle to its left and its front.
struct Ring {
    Point middle, left, front;
};
constexpr Ring level(double height, double width, double depth, double x = 0, double z = 0) {
    return {{float(x), float(height), float(z)}, {float(width), 0, 0}, {0, 0, float(depth)}};
}
/// One that stands upright, as a foot's do. Its front is at the top.
constexpr Ring upright(double z, double width, double height, double x, double y) {
    return {{float(x), float(y), float(z)}, {float(width), 0, 0}, {0, float(height), 0}};
}

struct Shape {
    game::Bone::Number bone;
    Material material;
    int sides;
    std::vector<Ring> rings;
    bool is_mirrored_too = false;
    float from = 0, to = 360, corners = 0;
    int farthest = 3;

    /// Only a part of the way round, from the front over the left, in degrees. Such a skin is seen from both sides.
    Shape& part(float first, float last) { return from = first, to = last, *this; }
    /// With 1 the ellipses are boxes.
    Shape& boxy(float share) { return corners = share, *this; }
    /// The last level of detail in which it is drawn: 1 near, 2 in the middle.
    Shape& until(int detail) { return farthest = detail, *this; }
};

class FigureModel {
public:
    /// The finer, the more corners all rings have.
    explicit FigureModel(float share_of_corners = 0.64f) : fineness(share_of_corners) {}

    Shape& add(game::Bone::Number bone, const Material& material, int sides, std::vector<Ring> rings) {
        return shapes.emplace_back(bone, material, sides, std::move(rings));
    }
    /// And the same on the figure's right.
    Shape& add_both(game::Bone::Number left, const Material& material, int sides, std::vector<Ring> rings) {
        Shape& shape = add(left, material, sides, std::move(rings));
        shape.is_mirrored_too = true;
        return shape;
    }

    /// Opponents wear the middle models at any distance, so these are as fine as the near ones.
    void stay_fine() { stays_fine = true; }

    /// Who bears a flame thrower: the game calls a list for the fuel on his back, at a fixed place among his models.
    void bear_flames() { bears_flames = true; }

    /// Where the lists of the bones lie in a block, for each level of detail. Bones without any have none.
    using Lists = std::array<std::array<u32, game::bone_model_count>, 3>;
    static constexpr u32 nothing = 0xFFFFFFFF;
    /// Adds the models to a block of segment 7.
    Lists write(Block& block) const;

private:
    std::vector<Shape> whole() const; // with the mirrored ones

    std::vector<Shape> shapes;
    float fineness;
    bool bears_flames = false, stays_fine = false;
};

// --- textures --------------------------------------------------------------------------------------------------------

/// The block of segment 9 begins with what its strips wear; their offsets are the same for all figures.
struct FigureTextures {
    static constexpr u32 pattern_width = 32, pattern_height = 32, pattern_bytes = 512;
    static constexpr u32 face_width = 32, face_height = 64; // the left half of it
    // Seen from the front, the face reaches from the chin's height to the hair's, and so far from its middle.
    static constexpr float face_bottom = 149, face_top = 173, face_half = 8.8f;

    static constexpr u32 hips = 0, hip_colours = 512, knees = 544, knee_colours = 1056, elbows = 1568, patterns = 2080,
                         face = patterns + u32(Pattern::count) * pattern_bytes;
};

struct FaceLook {
    u32 skin, shade, hair, iris, lips;
    float brows = 0; // how much they frown
    bool stubble = false;
};

/// What cloth closes the joints, RGB from dark to light.
struct StripLook {
    std::array<u32, 2> hips, knees, elbows;
};

Bytes figure_textures(const std::optional<FaceLook>& face, const StripLook& strips);

} // namespace cartridge
