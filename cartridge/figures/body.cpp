#include "cartridge/figures/figures.hpp"

namespace cartridge {

using game::Bone;

void add_head(FigureModel& model, const Material& neck) {
    const Material face{.is_face = true};
    model.add(Bone::head, face, 12,
              {level(176, 0.5, 0.5, 0, -1), level(174, 5.4, 6.4, 0, -0.6), level(169.5, 7.8, 9.2),
               level(164, 8.3, 9.9, 0, 0.2), level(159, 8, 9.4, 0, 0.6), level(154.5, 6.6, 8, 0, 1.4),
               level(151, 4.2, 5.8, 0, 3), level(149.4, 1.6, 2.4, 0, 4.4)});
    // Nose.
    model
        .add(Bone::head, face, 4,
             {level(164, 0.5, 0.5, 0, 9.4), level(157.8, 2.1, 1.9, 0, 9.4), level(156.2, 0.5, 0.4, 0, 9)})
        .until(1);
    model.add(Bone::chest, neck, 7, {level(155, 4.2, 4.6, 0, -0.5), level(141, 5.4, 5.4, 0, -1)});
}

void add_limbs(FigureModel& model, const Clothes& clothes) {
    const float g = clothes.girth, x = 17;
    // Shoulders and elbows are round, so that no gap opens when they bend.
    model.add_both(Bone::left_upper_arm, clothes.sleeves, 8,
                   {level(147, 0.6, 0.6, 14), level(144.6, 5 * g, 5 * g, 15), level(139, 5.9 * g, 6 * g, 16.2),
                    level(116, 4.5 * g, 4.8 * g, x), level(112, 1.4, 1.4, x)});
    model.add_both(Bone::left_forearm, clothes.sleeves, 8,
                   {level(121, 1.6, 1.6, x), level(115, 4.6 * g, 4.9 * g, x), level(94, 3.7 * g, 3.9 * g, x)});
    model
        .add_both(Bone::left_hand, clothes.hands, 6,
                  {level(95, 2.6, 3, x), level(87, 2.4, 4.4, x, 0.5), level(79, 2.1, 3.7, x - 0.5, 1.1),
                   level(75.6, 0.7, 1.4, x - 1, 1.6)})
        .boxy(0.35);
    // Thumb.
    model
        .add_both(
            Bone::left_hand, clothes.hands, 4,
            {level(91, 1.2, 1.3, x - 1, 3.6), level(86, 1.3, 1.4, x - 1.6, 5.6), level(82.4, 0.6, 0.6, x - 1.8, 5.8)})
        .until(1);

    const float leg = 9;
    model.add_both(Bone::left_thigh, clothes.trousers, 8,
                   {level(96, 1, 1, leg - 1), level(91, 7.2 * g, 8 * g, leg - 1), level(66, 6.9 * g, 7.4 * g, leg, 0.3),
                    level(50, 5.5 * g, 5.9 * g, leg, 0.6), level(45.4, 1.6, 1.8, leg)});
    model.add_both(Bone::left_shin, clothes.boots, 8,
                   {level(54.6, 2, 2, leg), level(48, 5.6 * g, 6 * g, leg), level(37, 5.7 * g, 6.3 * g, leg, -1.3),
                    level(20, 4.5, 5, leg, -0.8), level(5, 4.2, 5, leg, -0.2)});
    model
        .add_both(Bone::left_foot, clothes.boots, 8,
                  {upright(-6.6, 1.6, 2, leg, 3), upright(-5, 3.4, 4.2, leg, 4.4), upright(2, 4.2, 5, leg, 5),
                   upright(11, 4.7, 2.9, leg, 2.9), upright(17.6, 3.9, 2.2, leg - 0.3, 2.2),
                   upright(20, 0.8, 0.8, leg - 0.6, 1.4)})
        .boxy(0.3);
}

} // namespace cartridge
