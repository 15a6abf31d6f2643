/*
 * Turns a sound's level into a volume and a pan from the character's first bearing and distance;
 * outside one-player mode the level passes through unchanged.
 */
#include "game/characters/character_sounds.hpp"

#include "game/game_state.hpp"

#include <algorithm>

namespace game {

void character_sound_volume_pan(Ptr<Character> character, u16 level, Ptr<s16> volume, Ptr<s16> pan) {
    if (!player_mode_bits.has(one_player)) {
        constexpr s16 middle = 64;
        *volume = s16(level);
        *pan = middle;
        return;
    }

    const CharacterSoundConstants& constants = *character_sound_constants;
    const float bearing = character->view_bearings[0], distance = character->view_distances[0];
    // The loss is multiplied by the level too, so distance takes off a share of it. The result can
    // fall below 0, which ends as silence.
    float loudness = float(float(constants.at_camera * level) - constants.loss * (distance * level));
    if (bearing >= 0 ? bearing > constants.muffled_on_left : -bearing > constants.muffled_on_right)
        loudness = float(loudness * constants.muffled_share);
    *volume = loudness < 0 ? s16(0) : loudness > constants.loudest ? s16(127) : to_s16(loudness);

    const auto along = [bearing](const CharacterSoundConstants::Slope& slope, double sign) {
        return float(slope.addend + sign * (bearing * slope.factor / slope.divisor));
    };
    // A bearing between the two limits, or exactly on one, uses the piece ahead, whose term is
    // subtracted. The clamp keeps every piece within 0 to 127.
    const float side = bearing > constants.behind_on_left    ? along(*constants.left, 1)
                       : bearing < constants.behind_on_right ? along(*constants.right, 1)
                                                             : along(*constants.ahead, -1);
    *pan = s16(std::clamp(to_s32(side), 0, 127));
}

extern const std::span<const RoutineEntry> character_sound_routines{routines<character_sound_volume_pan>};

} // namespace game
