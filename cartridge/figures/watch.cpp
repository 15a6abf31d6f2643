/// The watch: grey hoods over mail, and a plume for the captain.
#include "cartridge/figures/figures.hpp"

namespace cartridge {

using game::Bone;

// Builds the body that both dresses in watch() share, as nested shells of rings, each hung on one
// bone. A level gives height, half-width and half-depth, then any shift sideways and forwards, so
// an outer layer needs larger numbers than what it covers at that height.
static FigureModel watchman() {
    constexpr Material hood{Pattern::cloth, 0x24242C, 0x74747C};
    constexpr Material mail{Pattern::feathers, 0x181C24, 0x9098A4};
    constexpr Material leather{Pattern::leather, 0x1C1410, 0x5C4434};
    constexpr Material tabard{Pattern::cloth, 0x2C1018, 0x7C303C};
    constexpr Material iron{Pattern::metal, 0x20242C, 0xA8B0BC};
    FigureModel model;
    add_head(model, hood);
    add_limbs(model, {.sleeves = mail, .trousers = hood, .boots = leather, .hands = leather, .girth = 1.06});
    // The hood stands off the face and falls to a point behind.
    model
        .add(Bone::head, hood, 10,
             {level(181, 1, 1.4, 0, -8), level(178, 6.6, 8.4, 0, -2.4), level(171, 10.4, 12.4, 0, -0.8),
              level(161, 11, 12.6, 0, -1), level(150, 10.4, 11.6, 0, -1.4)})
        .part(44, 316);
    // This shell goes all the way round, while the one before leaves 44 degrees open on either
    // side of the face: it closes the hood over the brow.
    model.add(Bone::head, hood, 10,
              {level(181, 1, 1.4, 0, -8), level(178.4, 6.4, 8.2, 0, -2), level(170.6, 10.6, 12.8, 0, -0.4)});
    model.add(Bone::chest, hood, 12,
              {level(153, 8, 8), level(148, 13, 10.6), level(141, 19.6, 13), level(134, 21, 14)});
    model.add(Bone::chest, mail, 10,
              {level(142, 15.6, 9.6), level(130, 16.4, 11.4), level(116, 14, 10.4), level(102, 12.6, 9.4)});
    // Only the front 96 degrees, and just outside the mail: at 102 it measures 13 by 10.2 against
    // 12.6 by 9.4.
    model.add(Bone::chest, tabard, 4, {level(136, 16.6, 12.2), level(118, 14.6, 11.4), level(102, 13, 10.2)})
        .part(-48, 48);
    model.add(Bone::waist, leather, 10,
              {level(107, 12.6, 9.8), level(106.4, 13.8, 10.8), level(101, 14, 11), level(100.4, 13, 10)});
    // Starts at 108 though the chest's mail reaches down to 102: they hang on different bones, and
    // the overlap hides the joint.
    model.add(Bone::waist, mail, 10,
              {level(108, 12.4, 9.4), level(96, 14.4, 11), level(80, 16.4, 13), level(70, 17.4, 14)});
    model.add(Bone::waist, tabard, 4, {level(101, 14.6, 11.6), level(82, 16.8, 13.6), level(60, 18.4, 15.4)})
        .part(-40, 40);
    model
        .add_both(
            Bone::left_upper_arm, iron, 7,
            {level(149, 1, 1, 17), level(147.4, 5.6, 6, 17.4), level(141, 7.6, 7.8, 18), level(136, 7.2, 7.4, 18)})
        .until(2);
    return model;
}

Figure watch() {
    constexpr Material plume{Pattern::feathers, 0x5C0C10, 0xF04838};
    constexpr Material iron{Pattern::metal, 0x20242C, 0xC0C8D4};
    FigureModel captain = watchman();
    captain.add(Bone::head, iron, 10,
                {level(183, 1, 1, 0, -1), level(181, 7, 8.4, 0, -1), level(173, 11.4, 13.4, 0, -0.6),
                 level(169, 12.4, 14.6, 0, -0.4)});
    // The rings stand upright and run from front to back. The tallest, centred at 187 and reaching
    // 7 each way, spans 180 to 194, so its foot sinks into the helmet, whose top is at 183.
    captain.add(Bone::head, plume, 6,
                {upright(8, 0.6, 2, 0, 182), upright(4, 1.6, 6, 0, 186), upright(-4, 1.8, 7, 0, 187),
                 upright(-12, 1.8, 7, 0, 182), upright(-18, 1.5, 6, 0, 173), upright(-20, 0.5, 2, 0, 164)});
    // The strips repeat the colours of hood and mail from watchman() as plain numbers; change them
    // together.
    return {.dresses = {{{Person::watchman}, watchman()}, {{Person::captain}, captain}},
            .face = FaceLook{.skin = 0xD8A888,
                             .shade = 0x8C5C48,
                             .hair = 0x2C201C,
                             .iris = 0x4C5C6C,
                             .lips = 0xA06054,
                             .brows = 2.4,
                             .stubble = true},
            .strips = {.hips = {0x24242C, 0x74747C}, .knees = {0x24242C, 0x74747C}, .elbows = {0x181C24, 0x9098A4}}};
}

} // namespace cartridge
