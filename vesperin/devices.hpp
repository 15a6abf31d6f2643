/// Controllers, rumble paks and the audio interface.
#pragma once

#include "guest/memory.hpp"

namespace vesperin {

union GuestMessageQueue;

// --- controllers -----------------------------------------------------------------------------------------------------

union ControllerStatus {
    u8 bytes[4];
    guest::Field<0x00, u16> type;  // 5: a standard controller
    guest::Field<0x02, u8> status; // 1: there is a pak in it
    guest::Field<0x03, u8> error;  // 8: nothing connected
};
static_assert(guest::fits(&ControllerStatus::type, &ControllerStatus::status, &ControllerStatus::error));

union ControllerPad {
    u8 bytes[6];
    guest::Field<0x00, u16> buttons;
    guest::Field<0x02, s8> stick_x;
    guest::Field<0x03, s8> stick_y;
    guest::Field<0x04, u8> error;
};
static_assert(guest::fits(&ControllerPad::buttons, &ControllerPad::stick_x, &ControllerPad::stick_y,
                          &ControllerPad::error));

/// These fill one record per controller and return a bit for each that is connected.
u8 init_controllers(guest::Ptr<ControllerStatus> statuses);
u8 fill_controller_status(guest::Ptr<ControllerStatus> statuses);

void start_query(); // the answer's arrival is announced by the SI event
void get_query(guest::Ptr<ControllerStatus> statuses);
void start_read_data();
/// Pads without input keep their values.
void get_read_data(guest::Ptr<ControllerPad> pads);

/// A stick position as the console's octagonal gate lets its stick report it.
struct StickPosition {
    s8 x, y;
    bool operator==(const StickPosition&) const = default;
};
StickPosition map_stick_to_octagon(float x, float y);

// --- rumble ----------------------------------------------------------------------------------------------------------

union PakHandle {
    static constexpr u32 is_rumble_pak = 8; // bit of status

    u8 bytes[0x68];
    guest::Field<0x00, u32> status;
    guest::Field<0x04, guest::Ptr<GuestMessageQueue>> queue;
    guest::Field<0x08, u32> controller;
    guest::Field<0x65, u8> active_bank;
};
static_assert(guest::fits(&PakHandle::status, &PakHandle::queue, &PakHandle::controller, &PakHandle::active_bank));

enum class PakResult : s32 { success = 0, no_pak = 1, no_controller = 4, not_initialised = 5, other_device = 11 };

PakResult motor_init(guest::Ptr<GuestMessageQueue> queue, guest::Ptr<PakHandle> pak, u32 controller);
PakResult motor_set(guest::Ptr<PakHandle> pak, bool on);

// --- audio interface -------------------------------------------------------------------------------------------------

void set_audio_frequency(u32 rate);
void queue_audio_buffer(guest::Ptr<s16> samples, u32 bytes);
/// Bytes still to be played, kept a little low so that the game stays ahead.
u32 get_remaining_audio_bytes();

} // namespace vesperin
