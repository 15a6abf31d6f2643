/// Wren, the heroine: a long blue coat, a red scarf, and a lamp at the belt.
#include "cartridge/figures/figures.hpp"

namespace cartridge {

using game::Bone;

namespace {

constexpr Material coat{Pattern::cloth, 0x121C44, 0x4A6CC0};
constexpr Material trim{Pattern::cloth, 0x8A6A28, 0xF0D080};
constexpr Material scarf{Pattern::cloth, 0x5C0C14, 0xE83C34};
constexpr Material hair{Pattern::hair, 0x2C140C, 0xA85C30};
constexpr Material trousers{Pattern::cloth, 0x14141C, 0x3C3C4C};
constexpr Material leather{Pattern::leather, 0x24140C, 0x80542C};
constexpr Material brass{Pattern::metal, 0x5C3C10, 0xF8D470};
constexpr Material light{.pattern = Pattern::leather, .dark = 0xFFB040, .light = 0xFFF4C0, .glows = true};
constexpr Material shirt{Pattern::cloth, 0x8C8478, 0xF0E8D8};

void add_hair(FigureModel& model) {
    // Parted over the brow, and tied at the back.
    model.add(Bone::head, hair, 12,
              {level(177.6, 0.8, 0.8, 0, -1), level(176, 6, 7, 0, -1), level(172.4, 8.6, 10.2, 0, -0.7),
               Ring{{0, 166.6, -0.8}, {9.6, 0, 0}, {0, 3, 10.8}}});
    model
        .add(Bone::head, hair, 8,
             {level(169, 8.8, 10.4, 0, -0.6), level(162, 9.5, 11.2, 0, -0.6), level(150.6, 7.4, 9, 0, -1.6)})
        .part(68, 292);
    // A lock before each ear.
    model
        .add_both(Bone::head, hair, 4,
                  {level(170, 1, 2, 7.4, 4), level(163, 1.4, 2.2, 8.4, 4.8), level(150, 0.3, 0.5, 7.6, 5.4)})
        .until(2);
    // The fringe falls to one side.
    model
        .add(Bone::head, hair, 6,
             {level(172, 5.2, 2.6, 1, 7.4), level(167.6, 6.4, 1.9, 2, 9.2), level(164.6, 4, 1, 4.2, 9),
              level(162, 0.6, 0.4, 6.8, 7.8)})
        .until(2);
    // The tail.
    model.add(Bone::head, hair, 7,
              {level(168, 1.6, 1.6, 0, -10), level(167, 3, 3, 0, -13), level(160, 3.8, 3.6, 0, -15.6),
               level(150, 3.2, 3, 0, -16.4), level(141, 1.8, 1.8, 0, -15.2), level(136, 0.2, 0.2, 0, -14)});
    model.add(Bone::head, scarf, 6, {level(168.6, 2.4, 2.2, 0, -11.6), level(165.4, 2.8, 2.6, 0, -13.2)}).until(1);
}

void add_coat(FigureModel& model) {
    model.add(Bone::chest, coat, 12,
              {level(149, 5, 5, 0, -1), level(145.6, 13, 7.8, 0, -1), level(139, 16.4, 9.8, 0, -0.2),
               level(129, 14.8, 10.6, 0, 0.5), level(113, 11.7, 8.8), level(102, 11, 8)});
    // The collar stands open over the shirt, and gold runs down both edges.
    model
        .add(Bone::chest, shirt, 4,
             {level(147, 6, 8.6, 0, -0.4), level(141, 9, 10.6, 0, -0.2), level(130, 3, 11.6, 0, 0.5)})
        .part(-50, 50)
        .until(2);
    for (const float side : {-1.0, 1.0}) {
        const float from = side > 0 ? 13.0 : -21.0;
        model
            .add(Bone::chest, trim, 1,
                 {level(140, 15.3, 9.9, 0, -0.6), level(131, 15.8, 11.2, 0, 0.4), level(119, 13.4, 9.9),
                  level(106, 11.8, 8.9)})
            .part(from, from + 8)
            .until(2);
    }
    // Closed below, where who crouches shows it.
    model.add(Bone::waist, coat, 12,
              {level(109, 11.4, 8.4), level(97, 13.4, 10.2), level(89, 14.9, 11.2), level(81, 13.6, 10.6),
               level(75, 4, 3)});
    model.add(Bone::waist, leather, 12, {level(107, 12.7, 9.8), level(102, 13.4, 10.4)});
    model
        .add(Bone::waist, brass, 4,
             {upright(9.4, 2.8, 2.4, 0, 104.6), upright(11, 2.6, 2.2, 0, 104.6), upright(11.2, 0.4, 0.4, 0, 104.6)})
        .boxy(1)
        .until(2);

    // Below the belt it is slit before and behind: each half swings with its leg. Who stands has slightly bent knees,
    // so it falls backwards along the thigh.
    model
        .add_both(Bone::left_thigh, coat, 8,
                  {level(97, 13, 9.8), level(86, 16.2, 12.4, 0, -0.8), level(62, 20.2, 15.8, 0, -4.2),
                   level(38, 23.6, 18.6, 0, -8.6)})
        .part(-14, 188);
    model.add_both(Bone::left_thigh, trim, 8, {level(41, 23.5, 18.5, 0, -8.1), level(37.6, 24, 19, 0, -8.7)})
        .part(-14, 188)
        .until(2);
    // Broad cuffs.
    model.add_both(Bone::left_forearm, coat, 8,
                   {level(104, 4.8, 5, 17), level(94.6, 5.9, 6.2, 17), level(94, 3.4, 3.6, 17)});
    model
        .add_both(Bone::left_forearm, trim, 8,
                  {level(104.6, 4.6, 4.8, 17), level(104, 5.3, 5.5, 17), level(102, 5.5, 5.7, 17)})
        .until(2);
}

void add_scarf(FigureModel& model) {
    model.add(Bone::chest, scarf, 10,
              {level(153.4, 6.6, 6.8), level(152, 8.6, 8.8, 0, 0.4), level(147, 10, 9.6, 0, 0.6),
               level(142.6, 7, 7, 0, 0.4)});
    // Two ends lie on her back, and leave it as soon as she leans into her run.
    const auto end = [&](float x, float out, float length) {
        const auto at = [&](float share, float width, float back) {
            return level(150 - length * share, width, 0.9, x + out * share, -8.4 - back);
        };
        model.add(Bone::chest, scarf, 4, {at(0, 2.4, 0), at(0.2, 3.2, 4), at(0.6, 4, 6.6), at(1, 4.6, 11)});
    };
    end(3, 4, 54);
    end(-2.4, -3, 38);
}

/// It hangs behind her left hip, where the player sees it, and swings with the leg.
void add_lamp(FigureModel& model) {
    constexpr float x = 17.6, z = -12;
    model.add(Bone::left_thigh, brass, 6,
              {level(93, 0.7, 0.7, x - 2, z), level(90, 0.8, 0.8, x, z), level(89.4, 2.4, 2.4, x, z),
               level(87, 3.4, 3.4, x, z), level(86.4, 2.6, 2.6, x, z)});
    model.add(Bone::left_thigh, light, 6,
              {level(86.6, 2.5, 2.5, x, z), level(83, 3, 3, x, z), level(79, 2.5, 2.5, x, z)});
    model.add(Bone::left_thigh, brass, 6,
              {level(79.4, 2.7, 2.7, x, z), level(78.6, 3.6, 3.6, x, z), level(76.6, 3.4, 3.4, x, z),
               level(76.2, 0.4, 0.4, x, z)});
}

} // namespace

Figure wren() {
    FigureModel model(0.82);
    add_head(model, {Pattern::leather, 0xB8805C, 0xF0C4A0});
    add_limbs(model, {.sleeves = coat, .trousers = trousers, .boots = leather, .hands = leather, .girth = 0.86});
    add_hair(model);
    add_coat(model);
    add_scarf(model);
    add_lamp(model);
    return {
        .dresses = {{{Person::wren}, model}},
        .face =
            FaceLook{
                .skin = 0xF4CCAC, .shade = 0xC08460, .hair = 0x5C2C18, .iris = 0x3C8C78, .lips = 0xC85C54, .brows = 1},
        .strips = {.hips = {0x121C44, 0x3A569C}, .knees = {0x14141C, 0x3C3C4C}, .elbows = {0x121C44, 0x4A6CC0}}};
}

} // namespace cartridge
