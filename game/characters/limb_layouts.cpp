/*
 * Corrects the ends of legs and arms when a character's limb_layout differs from his
 * upper_animation_mode. Both routines set up the frame of the bone that the limbs hang on;
 * fit_limb then measures each limb in old_track_values and writes its new end to track_values.
 * They work in the shared current_matrix and leave it on the animation's waist or chest.
 */
#include "game/characters/limb_layouts.hpp"

#include "game/characters/animation_data.hpp"
#include "game/characters/animation_tracks.hpp"
#include "game/characters/skeleton.hpp"
#include "game/math/bearings.hpp"

namespace game {
namespace {

/// Puts the current matrix on waist or chest: at the hip, turned and aimed as these tracks say.
void start_on_bone(Ptr<float> points, Ptr<float> turns, s32 bone_turns, s32 bone_aim) {
    // Points and turns are passed apart so that the legs can join the figure's own heights to the
    // animation's turns.
    matrix_start();
    matrix_move(track_point(points, Track::hip));
    matrix_turn_by_values(turns + Track::hip_turns);
    matrix_turn_by_values(turns + bone_turns);
    const Point aim = track_point(points, bone_aim);
    matrix_aim_at_point(aim.x, aim.y, aim.z);
}

/// Moves one limb's end: it begins where this figure has it, and goes the same way, as far as its own limbs reach.
void fit_limb(const Character& character, const LimbFit& fit, s32 end, Ptr<Matrix> animated, Ptr<Matrix> own) {
    const Point animated_end = track_point(character.old_track_values, end);
    const Local<float, 4> turns;
    const Ptr<float> turn = turns;
    matrix_copy(current_matrix, animated);
    matrix_move(fit.animated->along.value(), 0.0, fit.animated->aside.value());
    const float reach = distance_between(*current_matrix->translation, animated_end);
    aim_sincos_at_point(animated_end.x, animated_end.y, animated_end.z, turn, turn + 1, turn + 2, turn + 3);

    const LimbFit::Own& limb = character.limb_layout == 2 ? *fit.layout_2 : *fit.other_layout;
    // The direction was measured in the animation's frame; now it is applied in the figure's own,
    // from where its own limb begins.
    matrix_copy(current_matrix, own);
    matrix_move(limb.begin->along.value(), 0.0, limb.begin->aside.value());
    matrix_rotate_z_sincos(turn[0], turn[1]);
    matrix_rotate_y_sincos(turn[2], turn[3]);
    // The limb stays stretched by the same share: 30 of an animated reach of 40 becomes 15 when
    // its own reach is 20.
    const Point place = matrix_point(float(reach * limb.reach / fit.animated_reach), 0.0f, 0.0f);
    character.track_values[end] = place.x;
    character.track_values[end + 1] = place.y;
    character.track_values[end + 2] = place.z;
}

} // namespace

void skeleton_fit_legs(Ptr<Character> at) {
    const Character& character = *at;
    const u8 layout = character.limb_layout;
    if (layout == character.upper_animation_mode) return;
    const Ptr<float> values = character.track_values, animated_values = character.old_track_values;
    // The heights are scaled in place, so a second call on the same values would scale them again.
    // It comes before the matrices because the figure's own waist is built from these values.
    // Layout 0 keeps its heights.
    if (layout == 1 || layout == 2)
        for (const s32 height : {Track::hip + 1, Track::waist + 1})
            values[height] *= layout == 1 ? leg_fits->layout_1_height : leg_fits->layout_2_height;

    const Local<Matrix> own, animated;
    start_on_bone(values, animated_values, Track::waist_turns, Track::waist);
    // fit_limb moves current_matrix, so both frames are kept aside for the second leg.
    matrix_copy(own, current_matrix);
    start_on_bone(animated_values, animated_values, Track::waist_turns, Track::waist);
    matrix_copy(animated, current_matrix);
    fit_limb(character, *leg_fits->left, Track::left_leg + Track::end, animated, own);
    fit_limb(character, *leg_fits->right, Track::right_leg + Track::end, animated, own);
    matrix_copy(current_matrix, animated);
}

void skeleton_fit_arms(Ptr<Character> at) {
    const Character& character = *at;
    if (character.limb_layout == character.upper_animation_mode) return;
    const Ptr<float> values = character.old_track_values;
    const Local<Matrix> chest;
    // Points and turns are both the animation's here, so one frame serves as both, and only the
    // arm's beginning and length differ.
    start_on_bone(values, values, Track::chest_turns, Track::chest);
    matrix_copy(chest, current_matrix);
    fit_limb(character, *arm_fits->left, Track::left_arm + Track::end, chest, chest);
    fit_limb(character, *arm_fits->right, Track::right_arm + Track::end, chest, chest);
    matrix_copy(current_matrix, chest);
}

extern const std::span<const RoutineEntry> limb_layout_routines{routines<skeleton_fit_legs, skeleton_fit_arms>};

} // namespace game
