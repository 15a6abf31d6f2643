/// Odo the landlord, a squire and a cook: round people who fight with nobody.
#include "cartridge/figures/figures.hpp"

namespace cartridge {

using game::Bone;

namespace {

// Each material has a pattern, a darker colour and a lighter one.
constexpr Material skin{Pattern::leather, 0xB07858, 0xECBC98};
constexpr Material linen{Pattern::cloth, 0x8C8070, 0xF0E6D4};
constexpr Material boots{Pattern::leather, 0x20140C, 0x6C4828};
// All three wear these. The strips of hips and knees repeat both colours as plain numbers at the
// end, so change them together.
constexpr Material breeches{Pattern::cloth, 0x2C2018, 0x74583C};

/// A round trunk in a shirt or jerkin.
void add_trunk(FigureModel& model, const Material& cloth) {
    // The chest reaches down to 98 and the waist up to 110, so the two overlap where the trunk
    // bends.
    model.add(Bone::chest, cloth, 10,
              {level(149, 5, 5, 0, -1), level(146, 11, 8, 0, -0.6), level(141, 15.6, 10.6), level(130, 18, 15, 0, 2),
               level(117, 21, 18.4, 0, 4), level(106, 20.4, 17.4, 0, 3.4), level(98, 17, 13.6, 0, 1.4)});
    model.add(Bone::waist, cloth, 10,
              {level(110, 20, 17, 0, 3), level(100, 19.4, 15.8, 0, 2), level(90, 16.4, 12.4), level(84, 15, 11)});
}

/// Cloth before belly and legs, from the chest down.
void add_apron(FigureModel& model, const Material& cloth) {
    // Its levels are a little wider than the trunk's, or the cloth would sink into it: 21.8 at
    // 116, against 21 at 117. The angles keep it to the front, 58 degrees to either side.
    model
        .add(Bone::chest, cloth, 6,
             {level(138, 16.6, 12.6, 0, 0.6), level(128, 19, 16.2, 0, 2.4), level(116, 21.8, 19.4, 0, 4),
              level(104, 21, 18.4, 0, 3.4)})
        .part(-58, 58);
    model
        .add(Bone::waist, cloth, 6,
             {level(108, 21, 18.6, 0, 3.4), level(92, 20, 17.4, 0, 2.4), level(66, 19, 16.4, 0, 1.6),
              level(52, 19.6, 17, 0, 1.4)})
        .part(-64, 64);
}

// What the three have in common. Sleeves take the shirt's material and the trunk its own, so the
// squire shows linen arms beside a wine-coloured body.
FigureModel dressed(const Material& shirt, const Material& trunk) {
    FigureModel model;
    add_head(model, skin);
    add_limbs(model, {.sleeves = shirt, .trousers = breeches, .boots = boots, .hands = skin, .girth = 1.12});
    add_trunk(model, trunk);
    return model;
}

// The hair goes round the back from 78 to 282 degrees and leaves 156 open for the face. `top` has
// to be above 167, the next level.
void add_short_hair(FigureModel& model, const Material& hair, float top) {
    model
        .add(Bone::head, hair, 10,
             {level(top, 7, 8, 0, -1.4), level(167, 9, 10.6, 0, -0.8), level(161, 9.1, 10.7, 0, -0.8),
              level(154, 7.6, 9.4, 0, -1.6)})
        .part(78, 282);
}

} // namespace

Figure townsfolk() {
    constexpr Material grey_hair{Pattern::hair, 0x4C4038, 0xA89888};
    constexpr Material fair_hair{Pattern::hair, 0x6C4818, 0xE0B060};
    constexpr Material leather{Pattern::leather, 0x3C2414, 0x9C6C3C};
    constexpr Material green{Pattern::cloth, 0x18301C, 0x5C9058};
    constexpr Material wine{Pattern::cloth, 0x38101C, 0x98405C};
    constexpr Material gold{Pattern::cloth, 0x8A6A28, 0xF0D080};

    FigureModel odo = dressed(green, green);
    add_apron(odo, leather);
    add_short_hair(odo, grey_hair, 170);
    // Beard.
    odo.add(Bone::head, grey_hair, 7,
            {level(157.4, 6.4, 3, 0, 6.2), level(153, 7, 4, 0, 5.6), level(147, 5, 3.4, 0, 6.4),
             level(141, 0.8, 0.8, 0, 7)});

    FigureModel squire = dressed(linen, wine);
    // A second layer, 1.4 wider than the trunk at 141, 130 and 117, so that it covers it.
    squire.add(Bone::chest, wine, 10,
               {level(147, 12.4, 9.8, 0, -0.6), level(141, 17, 12), level(130, 19.4, 16.4, 0, 2),
                level(117, 22.4, 19.8, 0, 4), level(104, 21.8, 18.8, 0, 3.4), level(96, 19, 16, 0, 2)});
    squire.add(Bone::waist, wine, 10, {level(113, 21.4, 18.4, 0, 3.2), level(90, 20, 16.6), level(70, 20, 16)});
    // A border on the lower edge of the coat: it starts level with the cloth at 73 and stands out
    // by 0.6 at 69.
    squire.add(Bone::waist, gold, 10, {level(73, 20, 16), level(69, 20.6, 16.6)});
    add_short_hair(squire, fair_hair, 172);
    // Goes all the way round, unlike the short hair, whose top at 172 lies inside it.
    squire.add(Bone::head, fair_hair, 12,
               {level(178, 0.8, 0.8, 0, -0.6), level(176.6, 6.4, 7.4, 0, -0.6), level(172.6, 9, 10.6, 0, -0.2),
                level(166.4, 9.8, 11.6)});

    FigureModel cook = dressed(linen, linen);
    add_apron(cook, linen);
    // The hair ends at 170, just inside the cap, which comes down to 169.
    add_short_hair(cook, grey_hair, 170);
    // A high cap.
    cook.add(Bone::head, linen, 10,
             {level(188, 1, 1, 0, -1), level(187, 9.6, 10, 0, -1), level(181, 11.4, 12, 0, -1), level(175, 8.8, 10),
              level(169, 9, 10.6)});

    // Dresses differ by person, but face and strips are given once for all three. The elbows'
    // strips have the colours of `green`, as Odo's sleeves do.
    return {
        .dresses = {{{Person::odo}, odo}, {{Person::squire}, squire}, {{Person::cook}, cook}},
        .face =
            FaceLook{
                .skin = 0xECB896, .shade = 0xB4785A, .hair = 0x6C5C50, .iris = 0x5C4428, .lips = 0xB86058, .brows = -1},
        .strips = {.hips = {0x2C2018, 0x74583C}, .knees = {0x2C2018, 0x74583C}, .elbows = {0x18301C, 0x5C9058}}};
}

} // namespace cartridge
