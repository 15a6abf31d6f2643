/// How animations are stored. Each has a file in the cartridge with the keys of its tracks. How long it is, and what it
/// sets off, stands in the block of data that is always in memory; the game's tables name animations by their number,
/// from 1 on.
#pragma once

#include "game/graphics/frame.hpp"

namespace game {

inline constexpr u32 animation_count = 2387;

// --- tracks ----------------------------------------------------------------------------------------------------------

/// A track moves one number; those of a point or of three turns follow each other as x, y, z. Points lie in the
/// figure's own frame: x to its left, y up from the floor, z forward. The turns are in radians. The lower half has the
/// tracks below `upper_half`, and the upper one the others and the hip's place.
struct Track {
    enum Number : u8 {
        hip_turns = 0,
        hip = 3, // its way is the figure's own: it begins at x = z = 0
        waist_turns = 6,
        waist = 9, // where the bone points to
        left_leg = 12,
        right_leg = 21,
        upper_half = 30,
        chest_turns = 30,
        chest = 33, // where the spine points to
        head_turns = 36,
        look = 39, // what the head looks at
        left_arm = 42,
        right_arm = 51,
        count = 60,

        // Within a limb's nine.
        limb_turns = 0, // the side to which knee or elbow bends
        end_turns = 3,  // foot or hand
        end = 6,        // where it is
    };
};

/// The first word of a key. Frames count from 1. Slopes are floats, a change for each frame.
struct TrackKey {
    enum : u32 {
        has_two_slopes = 0x80000000, // two more words: the slope before the key, and the one after it
        is_flat = 0x40000000,        // no more words; without both bits there is one, for both sides
        is_negative = 0x20000000,
        frame_shift = 16, // 13 bits
        frame_mask = 0x1FFF,
        scale_shift = 14, // 0 to 3: the magnitude counts tenths, hundredths, thousandths, or ten thousandths
        scale_mask = 3,
        magnitude_mask = 0x3FFF,
    };
};

/// How a file begins. The keys follow in the order of the tracks, each at a multiple of 4.
union AnimationFile {
    u8 bytes[180];
    Array<0, u16, Track::count> keys; // where each track's begin, from the file's start
    Array<120, u8, Track::count> key_counts;
};
static_assert(fits(&AnimationFile::keys, &AnimationFile::key_counts));

/// Of a loaded half, with the first 120 bytes of the file. The lower one has all up to the first key of the upper half;
/// the upper one has the key counts, the keys of the tracks 0 to 5, and its own.
inline constexpr u32 largest_animation_half = 5000;

inline constexpr CartridgeOffset animation_files{0x53F990};
inline constexpr u32 animation_files_size = 3'140'016;
/// Where each file starts in them. One entry more than there are animations says where the last one ends.
inline constexpr GlobalArray<common_models + 0xCE1C, u32, animation_count + 1> animation_offset_table;
inline constexpr Global<0x80165E64, Ptr<u32>> animation_offsets; // the table, once the game runs

// --- length and events -----------------------------------------------------------------------------------------------

/// The events follow, those of both halves.
union AnimationInfo {
    u8 bytes[4];
    Bits<0, u16, 14, 2> limb_layout; // of the figures that it was made for
    Bits<0, u16, 0, 14> event_count; // three for each half at most
    Field<2, u16> last_frame;        // at least 16
};
union StoredEvent {
    u8 bytes[4];
    Bits<0, u16, 12, 4> kind;
    Bits<0, u16, 0, 12> frame;
    Field<2, s16> parameter;
};

/// Kinds from 8 on belong to the upper half.
struct AnimationEventKind {
    enum Number : s16 { sound = 1, step = 2, effect = 3, crawl = 4, upper_sound = 9, upper_effect = 11 };
    // Parameters with a meaning; other sounds are named by their number, and other steps are normal ones.
    enum Parameter : s16 { soft_step = 1001, first_crawl = 1003, last_crawl = 1006, hand_sound = 1007 };
};

/// The table has addresses in segment 2, and what they point to lies before it.
inline constexpr u32 animation_info_room = common_models + 0x7AD8, animation_info_room_end = common_models + 0xA8D0;
inline constexpr GlobalArray<common_models + 0xA8D0, u32, animation_count> animation_info_table;
inline constexpr Global<0x80165540, Ptr<u32>> animation_infos; // the table, once the game runs

} // namespace game
