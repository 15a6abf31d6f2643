/// The Falconer: a hood like a beak, and feathers down to the ground.
#include "cartridge/figures/figures.hpp"

namespace cartridge {

using game::Bone;

static FigureModel cloaked(const Material& hood, const Material& robe) {
    constexpr Material beak{Pattern::leather, 0x5C3C08, 0xF0B43C};
    constexpr Material cloth{Pattern::cloth, 0x100C14, 0x3C3048};
    constexpr Material leather{Pattern::leather, 0x1C100C, 0x704830};
    constexpr Material shadow{Pattern::leather, 0x020204, 0x08080C};
    constexpr Material eye{.pattern = Pattern::leather, .dark = 0xFF5010, .light = 0xFFE080, .glows = true};
    FigureModel model;
    // Nobody has seen the face.
    model.add(Bone::head, shadow, 7, {level(172, 7, 8), level(160, 8, 8.6), level(148, 4, 5, 0, 1)});
    add_limbs(model, {.sleeves = cloth, .trousers = cloth, .boots = leather, .hands = leather, .girth = 1.02});
    model.add(Bone::head, hood, 10,
              {level(181.6, 0.8, 1.4, 0, -9), level(180, 5.4, 7.4, 0, -5), level(175.4, 9.8, 12.8, 0, -1),
               level(168.6, 11.2, 14, 0, 0.4)});
    model
        .add(Bone::head, hood, 10,
             {level(172, 11, 13.6, 0, 0), level(160, 11.4, 13, 0, -0.8), level(148, 10.6, 12, 0, -1)})
        .part(52, 308);
    // The brow runs out into a beak, and an eye glows on each side below it.
    model.add(Bone::head, beak, 8,
              {upright(8, 6.4, 4.4, 0, 172), upright(14, 5, 4.2, 0, 171), upright(20, 3.2, 3.2, 0, 168.4),
               upright(25, 1.6, 2, 0, 164.4), upright(27, 0.3, 0.5, 0, 160.4)});
    model.add_both(
        Bone::head, eye, 6,
        {upright(3, 1.3, 0.9, 4.6, 164.6), upright(5.4, 1.7, 1.1, 4.6, 164.6), upright(6.4, 0.4, 0.3, 4.6, 164.6)});
    // A collar of long feathers over the shoulders.
    model.add(Bone::chest, robe, 11,
              {level(156, 9, 9.6, 0, -1), level(151, 15, 12.6, 0, -1), level(143, 26, 16.4, 0, -1),
               level(126, 30, 19, 0, -2)});
    model.add(Bone::chest, cloth, 10,
              {level(142, 15, 9.4), level(128, 15.6, 10.6), level(112, 12.4, 9), level(102, 11.6, 8.6)});
    model
        .add(Bone::chest, robe, 8,
             {level(140, 24, 16, 0, -3), level(120, 26, 18.6, 0, -4), level(100, 27, 21, 0, -5),
              level(84, 28, 23, 0, -6)})
        .part(96, 264);
    model.add(Bone::waist, leather, 10,
              {level(108, 12, 9), level(107.4, 13, 10), level(102, 13.4, 10.4), level(101.4, 12, 9)});
    model.add(Bone::waist, cloth, 10, {level(110, 11.6, 8.6), level(98, 13.6, 10.4), level(86, 15.4, 12)});
    model
        .add_both(Bone::left_thigh, robe, 8,
                  {level(97, 13.4, 10.2), level(80, 17, 13.4), level(56, 21, 17, 0, -1), level(30, 25, 21, 0, -3)})
        .part(-14, 188);
    model.bear_flames();
    model.stay_fine();
    return model;
}

Figure falconer() {
    const FigureModel storm = cloaked({Pattern::feathers, 0x101620, 0x586880}, {Pattern::feathers, 0x182230, 0x7890B0}),
                      ember = cloaked({Pattern::feathers, 0x200808, 0x8C2C1C}, {Pattern::feathers, 0x340808, 0xE04C28}),
                      frost = cloaked({Pattern::feathers, 0x586878, 0xD0DCE8}, {Pattern::feathers, 0x708098, 0xF8FCFF});
    return {.dresses = {{{43, Person::cloaked_falconer, 45, 46, 47, 48, 50, 52, 53}, storm},
                        {{Person::burning_falconer}, ember},
                        {{Person::seeking_falconer}, frost}},
            .face = {},
            .strips = {.hips = {0x100C14, 0x3C3048}, .knees = {0x100C14, 0x3C3048}, .elbows = {0x100C14, 0x3C3048}}};
}

} // namespace cartridge
