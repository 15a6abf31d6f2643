/*
 * Answers the game's requests for controllers, rumble paks and sound by way of the product's
 * callbacks, with a default where one is missing. Controller queries and reads come in two steps:
 * a start function posts the SI event at once, and the matching get function then fills the
 * records. Controllers count only after init_controllers has run, and a pak takes rumble only
 * after motor_init has succeeded.
 */
#include "vesperin/devices.hpp"

#include "vesperin/callbacks.hpp"
#include "vesperin/messages.hpp"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <numbers>

namespace vesperin {

// --- controllers -----------------------------------------------------------------------------------------------------

constexpr u32 ports = 4;
static u32 controller_count = 0; // none before the game has initialised them

static ConnectedDevice connected(u32 controller) {
    const auto info = callbacks().input.get_connected_device_info;
    return info ? info(controller) : ConnectedDevice{};
}

u8 init_controllers(Ptr<ControllerStatus> statuses) {
    controller_count = ports;
    return fill_controller_status(statuses);
}

u8 fill_controller_status(Ptr<ControllerStatus> statuses) {
    constexpr u16 standard_controller = 5;
    constexpr u8 has_pak = 1, no_response = 8;

    u8 pattern = 0;
    for (u32 i = 0; i < controller_count; ++i) {
        ControllerStatus& status = statuses[s32(i)];
        const ConnectedDevice there = connected(i);
        if (there.device == Device::none) {
            // Type and status keep what they held. With controllers in ports 0 and 2 alone, the
            // returned pattern is 5.
            status.error = no_response;
            continue;
        }
        status.type = there.device == Device::controller ? standard_controller : 0;
        status.status = there.pak == Pak::none ? 0 : has_pak;
        status.error = 0;
        pattern |= u8(1 << i);
    }
    return pattern;
}

void start_query() { post_si_event(); }
void get_query(Ptr<ControllerStatus> statuses) { fill_controller_status(statuses); }

void start_read_data() {
    // Polled before the event is posted, so that a game woken by it reads fresh input.
    if (const auto poll = callbacks().input.poll_input) poll();
    post_si_event();
}

void get_read_data(Ptr<ControllerPad> pads) {
    const auto get_input = callbacks().input.get_input;
    if (!get_input) return;
    for (u32 i = 0; i < controller_count; ++i) {
        u16 buttons = 0;
        float x = 0, y = 0;
        if (!get_input(i, buttons, x, y)) continue;
        const StickPosition stick = map_stick_to_octagon(x, y);
        ControllerPad& pad = pads[s32(i)];
        pad.buttons = buttons;
        pad.stick_x = stick.x;
        pad.stick_y = stick.y;
        pad.error = 0;
    }
}

StickPosition map_stick_to_octagon(float x, float y) {
    constexpr double gate_angle = 1.3941457;  // between an axis and the gate's edge that starts there
    constexpr double gate_distance = 80.7239; // of each edge from the centre

    const double angle = std::atan2(double(y), double(x));
    // Folds every direction into 0 to 45 degrees from the nearest axis, so that one edge stands
    // for all eight. By the law of sines a full push along an axis then reaches 80.7239 /
    // sin(1.3941457) = 82, and one at 45 degrees about 98.4, which is 69.6 on each axis.
    const double from_axis = std::abs(std::remainder(angle, std::numbers::pi / 2));
    const double gate = gate_distance / std::sin(from_axis + gate_angle);
    // Input from a square range reaches 1.41 in the corners, hence the limit. A centred stick has
    // no tilt and gives 0, 0.
    const double tilt = std::min(1.0, std::hypot(double(x), double(y))) * gate;
    return {guest::to_s8(std::cos(angle) * tilt), guest::to_s8(std::sin(angle) * tilt)};
}

// --- rumble ----------------------------------------------------------------------------------------------------------

PakResult motor_init(Ptr<GuestMessageQueue> queue, Ptr<PakHandle> pak, u32 controller) {
    // Cleared before the checks, so that motor_set refuses the pak after a failed init.
    pak->status = 0;
    pak->queue = queue;
    pak->controller = controller;
    pak->active_bank = 0xFF;

    const ConnectedDevice there = connected(controller);
    if (there.device != Device::controller) return PakResult::no_controller;
    if (there.pak == Pak::none) return PakResult::no_pak;
    if (there.pak != Pak::rumble) return PakResult::other_device;
    pak->status = PakHandle::is_rumble_pak;
    return PakResult::success;
}

PakResult motor_set(Ptr<PakHandle> pak, bool on) {
    if (!pak->status.has(PakHandle::is_rumble_pak)) return PakResult::not_initialised;
    if (const auto set_rumble = callbacks().input.set_rumble) set_rumble(pak->controller, on);
    return PakResult::success;
}

// --- audio interface -------------------------------------------------------------------------------------------------

static std::atomic<u32> sample_rate = 48000;

void set_audio_frequency(u32 rate) {
    if (const auto set_frequency = callbacks().audio.set_frequency) set_frequency(rate);
    sample_rate = rate;
}

void queue_audio_buffer(Ptr<s16> samples, u32 bytes) {
    const u32 count = bytes / sizeof(s16);
    const auto queue_samples = callbacks().audio.queue_samples;
    if (count != 0 && queue_samples) queue_samples(samples, count);
}

u32 get_remaining_audio_bytes() {
    constexpr u32 frame_size = 2 * sizeof(s16);
    const auto get_frames_remaining = callbacks().audio.get_frames_remaining;
    const u32 queued = get_frames_remaining ? frame_size * get_frames_remaining() : 100;
    const u32 kept_back = sample_rate / 60; // so that the game stays ahead of the host
    // At 48000 Hz, 1000 frames are 4000 bytes, and 800 less makes 3200. With 800 bytes or fewer
    // the result is 0, as the unsigned difference would wrap below that.
    return queued > kept_back ? queued - kept_back : 0;
}

} // namespace vesperin
