/// Beams of light across the way. A lamp sends one up to the next wall; who crosses it is hurt, or calls a script.
/// Lamps may slide to and fro, and can be switched.
#pragma once

#include "game/props/props.hpp"

namespace game {

/// Both the lamp and its beam; false when there was no room for them.
bool spawn_beam_emitter(Ptr<PropPlacement> placement, s32 memory, s32 number);
GUEST_ROUTINE(0x800D49A0, spawn_beam_emitter);

union BeamLamp {
    /// Besides what all props have.
    enum Flag : u8 {
        starts_dark = 0x01,
        slides = 0x02,
        hurts = 0x04, // or calls a script
        is_silent = 0x08,
        slides_upwards = 0x10,
        is_harmless = 0x20,
    };
    enum State : s16 { starts = 0, watches = 1, only_shines = 3 };
    u8 bytes[576];
    Inner<0x000, Prop> prop;
    BODY_MEMBERS;
    Inner<0x00C, Vector> slide; // in a frame
    Inner<0x018, Vector> beam_start;
    Inner<0x06C, Vector> first_place;
    Inner<0x078, Vector> beam_end;
    Field<0x1C0, s16> has_heard; // a message, which is left for a frame
    Field<0x1CC, s16> hum_timer;
    Field<0x1D4, float> length;
    Field<0x1D8, float> tilt; // positive is upwards
};
static_assert(fits(&BeamLamp::slide, &BeamLamp::beam_start, &BeamLamp::first_place, &BeamLamp::beam_end,
                   &BeamLamp::has_heard, &BeamLamp::hum_timer, &BeamLamp::length, &BeamLamp::tilt));

union BeamLine {
    u8 bytes[40];
    Field<0x00, s16> in_use;
    Field<0x02, s16> is_hidden;
    Array<0x08, Vertex, 2> line;
};
static_assert(fits(&BeamLine::in_use, &BeamLine::is_hidden, &BeamLine::line));

void beam_emitter_update(Ptr<ObjectSlot> lamp);
GUEST_ROUTINE(0x800D5094, beam_emitter_update);
void beam_emitter_draw(Ptr<ObjectSlot> lamp);
GUEST_ROUTINE(0x800D500C, beam_emitter_draw);
void beam_update(Ptr<ObjectSlot> beam); // its owner is the lamp
GUEST_ROUTINE(0x800D5A88, beam_update);
void beam_draw(Ptr<ObjectSlot> beam);
GUEST_ROUTINE(0x800D5884, beam_draw);

// --- steps -----------------------------------------------------------------------------------------------------------

void beam_emitter_messages(Ptr<ObjectSlot> lamp);
GUEST_ROUTINE(0x800D5C7C, beam_emitter_messages);
void beam_emitter_aim(Ptr<ObjectSlot> lamp); // finds out how far the beam goes
GUEST_ROUTINE(0x800D5418, beam_emitter_aim);
void beam_clip(Ptr<ObjectSlot> lamp);
GUEST_ROUTINE(0x800D5600, beam_clip);
void beam_emitter_slide(Ptr<ObjectSlot> lamp);
GUEST_ROUTINE(0x800D5B38, beam_emitter_slide);
void beam_vertex_colour(Ptr<BeamLine> beam, s32 vertex, s32 look);
GUEST_ROUTINE(0x800D5DAC, beam_vertex_colour);

// --- data ------------------------------------------------------------------------------------------------------------

inline constexpr Ptr<DisplayCommand> beam_lamp_model(0x0100A130);

union BeamLook {
    u8 bytes[6];
    Array<0, u8, 4> colour;
    Field<4, u16> width;
};
enum BeamLookNumber : s32 { hurting_beam = 0, calling_beam = 1 };
inline constexpr GlobalArray<0x80111DA0, BeamLook, 2> beam_looks;

union BeamConstants {
    u8 bytes[112];
    Field<0x00, double> half_turn; // in degrees
    Field<0x08, double> turn;      // in radians; a beam leaves against the lamp's heading
    Field<0x10, double> level_tilt;
    Field<0x18, double> reach;
    Field<0x20, double> start;
    Field<0x28, double> slide_turn;
    Field<0x30, double> heard_within;
    // The same again, for lamps that slide.
    Field<0x38, double> turn_again;
    Field<0x40, double> reach_again;
    Field<0x48, double> start_again;
    Field<0x50, double> seen_within;
    Field<0x58, double> wide_within;
    Field<0x60, double> slide_way;
    Field<0x68, double> level_slide_factor;
};
static_assert(fits(&BeamConstants::half_turn, &BeamConstants::turn, &BeamConstants::level_tilt, &BeamConstants::reach,
                   &BeamConstants::start, &BeamConstants::slide_turn, &BeamConstants::heard_within,
                   &BeamConstants::turn_again, &BeamConstants::reach_again, &BeamConstants::start_again,
                   &BeamConstants::seen_within, &BeamConstants::wide_within, &BeamConstants::slide_way,
                   &BeamConstants::level_slide_factor));
inline constexpr Global<0x8011B900, BeamConstants> beam_constants;

} // namespace game
