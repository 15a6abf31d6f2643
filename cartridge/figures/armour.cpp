/// The suit of plate that walks with its helmet closed.
#include "cartridge/figures/figures.hpp"

namespace cartridge {

using game::Bone;

Figure armour() {
    constexpr Material plate{Pattern::metal, 0x1C2430, 0xC4D0E0};
    constexpr Material dark_plate{Pattern::metal, 0x101418, 0x5C6470};
    constexpr Material black{Pattern::leather, 0x040408, 0x0C0C14};
    constexpr Material ember{.pattern = Pattern::leather, .dark = 0x2060C0, .light = 0xB0E8FF, .glows = true};
    constexpr Material gold{Pattern::metal, 0x5C3C10, 0xF0C860};
    FigureModel model;
    add_limbs(model,
              {.sleeves = dark_plate, .trousers = dark_plate, .boots = plate, .hands = dark_plate, .girth = 1.16});
    // The helmet: a barrel with a ridge, and something behind the slit.
    model.add(Bone::head, plate, 10,
              {level(182, 1, 1), level(180.6, 6.4, 7.4), level(175, 9.6, 11.4), level(164, 10.4, 12.6, 0, 0.6),
               level(154, 9.6, 12.4, 0, 1), level(147, 6.6, 9, 0, 1.6)});
    model.add(Bone::head, black, 6, {level(165.8, 10.6, 13, 0, 0.6), level(162.4, 10.6, 13, 0, 0.6)}).part(-56, 56);
    model.add_both(Bone::head, ember, 4, {level(165, 1.4, 0.6, 4, 12.4), level(163.2, 1.4, 0.6, 4, 12.4)}).until(2);
    model.add(Bone::head, gold, 4,
              {upright(13, 0.6, 2, 0, 172), upright(8, 0.9, 3, 0, 180), upright(0, 0.9, 3.4, 0, 183),
               upright(-10, 0.9, 3, 0, 178), upright(-14, 0.4, 1, 0, 168)});
    model.add(Bone::chest, dark_plate, 8, {level(152, 8.6, 8.6), level(144, 10, 9.6)});
    model.add(Bone::chest, plate, 12,
              {level(148, 8, 7), level(145, 15, 10.4), level(137, 18.4, 13.6, 0, 0.6), level(126, 17.6, 14.4, 0, 1.4),
               level(114, 13.6, 11, 0, 0.4), level(104, 12.4, 9.6)});
    model.add(Bone::waist, gold, 12,
              {level(108.6, 12.6, 9.8), level(108, 13.8, 11), level(104, 14, 11.2), level(103.4, 13, 10)});
    // Hoops of iron, each wider than the one above.
    for (int i = 0; i < 3; ++i) {
        const float top = 105 - 7 * float(i), out = 1.7 * float(i);
        model.add(Bone::waist, plate, 10,
                  {level(top, 13 + out, 10.2 + out), level(top - 8, 15.6 + out, 12.4 + out),
                   level(top - 8.4, 13 + out, 10 + out)});
    }
    model.add_both(Bone::left_upper_arm, plate, 8,
                   {level(153, 1, 1, 18), level(151, 6.4, 7, 18.4), level(144, 10, 9.8, 20), level(136, 9.6, 9.4, 20.6),
                    level(135.6, 5, 5, 19)});
    model.add_both(Bone::left_forearm, plate, 8,
                   {level(112, 5.4, 5.6, 17), level(100, 6, 6.4, 17), level(93, 7.6, 8, 17), level(92.6, 4, 4, 17)});
    model
        .add_both(Bone::left_thigh, plate, 8,
                  {level(84, 9.4, 9.8, 9), level(66, 8.2, 8.8, 9, 0.4), level(58, 8, 8.4, 9, 0.6)})
        .until(2);
    model
        .add_both(Bone::left_shin, gold, 6,
                  {level(56, 2, 2, 9, 6), level(53, 5, 3.6, 9, 5), level(48, 4.6, 3.4, 9, 5), level(44, 1, 1, 9, 5.6)})
        .until(2);
    return {.dresses = {{{Person::armour}, model}},
            .face = {},
            .strips = {.hips = {0x101418, 0x5C6470}, .knees = {0x101418, 0x5C6470}, .elbows = {0x101418, 0x5C6470}}};
}

} // namespace cartridge
