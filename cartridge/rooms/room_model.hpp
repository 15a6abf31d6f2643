/// Models of rooms: faces and lamps in, the game's display lists out.
///
///     RoomModel yard(light_of(plan, 0));
///     yard.face(Surface::masonry, {3400, 0, 3800}, {0, 0, 2400}, {0, 400, 0});
///     yard.lamp({.place = {4700, 230, 6150}, .reach = 350});
///
/// A face is seen from the side where its corners run against the clock; `face` takes a corner and the two edges that
/// leave it, the right one first. Shadows and the light of lamps are reckoned here, once, for the corners of all faces:
/// the more there are, the finer the shadows.
#pragma once

#include "cartridge/art/surfaces.hpp"
#include "cartridge/points.hpp"
#include "game/graphics/display_list.hpp"

#include <functional>
#include <map>
#include <set>
#include <vector>

namespace cartridge {

/// A texture in two colours, and how much of a wall it covers.
enum class Surface : u8 {
    masonry,
    dark_masonry, // of what one only sees from afar
    warm_masonry, // indoors
    cobbles,
    flagstones,
    paving, // the same outdoors
    planks,
    beams,
    thatch,
    tiles,
    earth,
    grass,
    leaves,
    water,
    iron,
    carpet,
    banner,
    warm_window,
    moonlit_window,
    flame,
    moon,
    sky,
    count
};

/// Red, green, blue, and how much of it there is.
using Tint = std::array<u8, 4>;

class RoomModel {
public:
    /// The game's own light. It comes from one direction, which is the same everywhere.
    struct Daylight {
        Point towards;           // the way to it; zero when it follows the viewer
        bool from_lamps = false; // it stands for the lamps of the room, and is as strong as these are
    };
    explicit RoomModel(Daylight light) : daylight(light) {}

    // --- faces -------------------------------------------------------------------------------------------------------

    /// A parallelogram, with corners that are at most so far apart.
    void face(Surface surface, Point corner, Point right, Point up, float grain = 400);
    /// Any flat shape without dents.
    void shape(Surface surface, std::vector<Point> corners);

    /// The same, but it shines by itself, and no fog dims it.
    void glowing(Surface surface, std::vector<Point> corners, Tint tint = {255, 255, 255, 255});
    /// A picture that fills a parallelogram once, or the part of it that an outline leaves. The outline's points have
    /// the share of the way to the right and upwards.
    using Outline = std::vector<std::array<float, 2>>;
    void picture(Surface surface, Point corner, Point right, Point up, const Outline& outline = rectangle,
                 Tint tint = {255, 255, 255, 255});
    static const Outline rectangle, pointed_arch, disc;

    /// Light in the air, or a shade, from the middle of a disc to nothing at its rim.
    void haze(Point middle, Point right, Point up, Tint tint, int sides = 12);
    /// The sky: triangles with a colour at each corner.
    struct Coloured {
        Point place;
        Tint tint;
        std::array<float, 2> bearing; // along the horizon and upwards, for the stars
    };
    void sky(const std::array<Coloured, 3>& corners);

    struct Lamp {
        Point place;
        float reach = 400;
        Tint colour{255, 162, 80, 230};
    };
    /// Brightens the faces around it.
    void lamp(const Lamp& lamp) { lamps.push_back(lamp); }

    // --- the game's data ---------------------------------------------------------------------------------------------

    /// Adds vertices and a list that draws all. Both may go to the same block; the vertices' one lies at this address.
    /// Returns where the list begins in its block.
    u32 write(Bytes& lists, Bytes& vertices, u32 vertices_address) const;

    void add_textures_used(std::set<art::Texture::Name>& textures) const;

    /// Whether there is a face between them that is at least so large.
    bool hidden(Point from, Point to, float smallest = 0) const;
    /// Whether there is a face so near above or below this place.
    bool has_ground(Point place, float tolerance) const;

private:
    /// How triangles are drawn, in this order.
    enum class Pass : u8 { sky, lit, glowing, lamplight, haze };
    struct Corner {
        Point place;
        float s, t; // texels
        std::array<u8, 4> colour;
        bool operator==(const Corner& c) const {
            return place.x == c.place.x && place.y == c.place.y && place.z == c.place.z && s == c.s && t == c.t &&
                   colour == c.colour;
        }
    };
    using Triangle = std::array<Corner, 3>;
    using Triangles = std::map<std::pair<Pass, Surface>, std::vector<Triangle>>;

    struct Face {
        Surface surface;
        std::vector<Point> corners;
        float grain; // 0: it isn't divided
        Point normal() const { return unit(cross(corners[1] - corners[0], corners[2] - corners[0])); }
    };

    Triangles all_triangles() const;
    void add_lit(std::vector<Triangle>& list, const Face& face) const;
    void light_up(Triangles& triangles, const Lamp& lamp, const Face& face) const;
    float brightness(Point place, Point normal) const;
    std::array<u8, 4> lit_corner(Point place, Point normal) const;

    Daylight daylight;
    std::vector<Face> faces;
    std::vector<Lamp> lamps;
    Triangles unlit;
};

} // namespace cartridge
