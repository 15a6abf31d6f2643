/*
 * Checks how the controller, rumble and audio routines turn the host's answers into what the game
 * finds in its memory and as return values. The fixture registers a callback that reports devices
 * from a table which tests fill; tests that need further callbacks add them and register the whole
 * set again. Results are compared as raw guest bytes where the layout counts. Memory is filled
 * with a pattern beforehand, so bytes that must stay untouched show as well.
 */
#include "vesperin/devices.hpp"
#include "tests/vesperin/console.hpp"
#include "vesperin/callbacks.hpp"

#include <gtest/gtest.h>

#include <cmath>

using namespace vesperin;

// Keeps its contents from one test to the next in the same process, unlike the fixture.
static ConnectedDevice connected[4];

struct Devices : testing::Test {
    Console console;
    Callbacks callbacks;
    const Ptr<ControllerStatus> statuses{0x80200000};
    const Ptr<ControllerPad> pads{0x80200100};
    const Ptr<PakHandle> pak{0x80200200};

    Devices() {
        callbacks.input.get_connected_device_info = [](u32 controller) {
            return controller < 4 ? connected[controller] : ConnectedDevice{};
        };
        set_callbacks(callbacks);
    }
    static std::vector<u8> bytes(u32 address, u32 size) {
        std::vector<u8> result(size);
        guest::read_bytes(result, address);
        return result;
    }
};

TEST_F(Devices, StatusOfEachController) {
    // Four statuses take 16 bytes. The other 4 lie behind them and must keep the pattern.
    guest::fill_memory(statuses.address, 0xEE, 20);
    connected[0] = {Device::controller, Pak::rumble};
    connected[2] = {Device::controller, Pak::none};
    connected[3] = {Device(2), Pak(2)};
    EXPECT_EQ(fill_controller_status(statuses), 0) << "there are none before they are initialised";
    // One bit for each controller, the first one lowest: 0, 2 and 3 are there, 1 is missing. Of a
    // missing one only the error byte is written.
    EXPECT_EQ(init_controllers(statuses), 0b1101);
    EXPECT_EQ(bytes(statuses.address, 20), (std::vector<u8>{0,    5,    1,    0,       // with a rumble pak
                                                            0xEE, 0xEE, 0xEE, 8,       // missing
                                                            0,    5,    0,    0,       // without a pak
                                                            0,    0,    1,    0,       // another device
                                                            0xEE, 0xEE, 0xEE, 0xEE})); // not ours

    // Without a callback to ask, all four count as missing.
    set_callbacks({});
    EXPECT_EQ(init_controllers(statuses), 0);
    for (s32 i = 0; i < 4; ++i) EXPECT_EQ(statuses[i].error, 8) << i;
}

TEST_F(Devices, ReadsPadsThatHaveInput) {
    set_event_message(event_si, console.queue, 11);
    static int polls = 0;
    callbacks.input.poll_input = [] { ++polls; };
    callbacks.input.get_input = [](u32 controller, u16& buttons, float& x, float& y) {
        // Controller 0 gives 0x8001 and controller 3 gives 0x8004, so a mix-up of pads would show
        // in the bytes.
        buttons = u16(0x8001 + controller);
        x = controller == 0 ? 1.0f : 0.0f;
        y = controller == 0 ? 0.0f : -1.0f;
        return controller == 0 || controller == 3;
    };
    set_callbacks(callbacks);
    guest::fill_memory(pads.address, 0xEE, 24);
    get_read_data(pads);
    EXPECT_EQ(bytes(pads.address, 24), std::vector<u8>(24, 0xEE)) << "there are none before they are initialised";

    init_controllers(statuses);
    // Polls the host once and reports the end through the serial event, here with message 11.
    start_read_data();
    EXPECT_EQ(polls, 1);
    EXPECT_EQ(console.received(), std::vector<u32>{11});
    get_read_data(pads);
    // Each pad has 6 bytes: buttons with the high byte first, stick x and y, error, and one that
    // is left alone. Controllers 1 and 2 return false, so theirs keep the pattern.
    EXPECT_EQ(bytes(pads.address, 24),
              (std::vector<u8>{0x80, 0x01, 81,   0,    0,    0xEE, 0xEE, 0xEE, 0xEE, 0xEE,        0xEE, 0xEE,
                               0xEE, 0xEE, 0xEE, 0xEE, 0xEE, 0xEE, 0x80, 0x04, 0,    u8(s8(-81)), 0,    0xEE}));
}

TEST_F(Devices, StickStaysInItsOctagon) {
    const struct {
        float x, y;
        StickPosition stick;
    } cases[]{
        {0, 0, {0, 0}},
        {1, 0, {81, 0}},
        {0, 1, {0, 81}},
        {-1, 0, {-81, 0}},
        {0, -1, {0, -81}},
        {0.5f, 0, {40, 0}},
        {0.7071068f, 0.7071068f, {69, 69}},
        {-0.7071068f, 0.7071068f, {-69, 69}},
        {1, 1, {69, 69}}, // no further than the gate
    };
    // A point may be off by one for rounding; only the full push to the right is compared exactly,
    // below.
    for (const auto& c : cases) {
        const StickPosition stick = map_stick_to_octagon(c.x, c.y);
        EXPECT_NEAR(stick.x, c.stick.x, 1) << c.x << ", " << c.y;
        EXPECT_NEAR(stick.y, c.stick.y, 1) << c.x << ", " << c.y;
    }
    EXPECT_EQ(map_stick_to_octagon(1, 0), (StickPosition{81, 0}));

    // The gates are straight: between two corners all points lie on one line.
    for (float angle = 0; angle < 0.785f; angle += 0.05f) {
        const StickPosition stick = map_stick_to_octagon(std::cos(angle), std::sin(angle));
        // The line runs from (82, 0) to (69.5, 69.5), where x + y * 12.5 / 69.5 is 82. The corner
        // (69, 69) gives 81.4 and (81, 0) gives 81, both within the tolerance. The angles stop
        // just short of 45 degrees.
        EXPECT_NEAR(stick.x + stick.y * (82 - 69.5) / 69.5, 82, 1.5) << angle;
    }
}

TEST_F(Devices, RumbleCodes) {
    const struct {
        const char* name;
        ConnectedDevice device;
        PakResult init, set;
    } cases[]{
        {"rumble pak", {Device::controller, Pak::rumble}, PakResult(0), PakResult(0)},
        {"no pak", {Device::controller, Pak::none}, PakResult(1), PakResult(5)},
        {"another pak", {Device::controller, Pak(2)}, PakResult(11), PakResult(5)},
        {"no controller", {Device::none, Pak::none}, PakResult(4), PakResult(5)},
        {"a pak in no controller", {Device::none, Pak::rumble}, PakResult(4), PakResult(5)},
        {"a pak in another device", {Device(2), Pak::rumble}, PakResult(4), PakResult(5)},
    };
    static std::vector<std::pair<u32, bool>> rumbles;
    callbacks.input.set_rumble = [](u32 controller, bool on) { rumbles.emplace_back(controller, on); };
    set_callbacks(callbacks);
    for (const auto& c : cases) {
        connected[2] = c.device;
        // Set anew for each case, so no case sees the status that the one before left.
        pak->status = 0xFF;
        EXPECT_EQ(motor_init(console.queue, pak, 2), c.init) << c.name;
        EXPECT_EQ(motor_set(pak, true), c.set) << c.name;
    }
    // Of the six cases only the rumble pak reaches the host, and starting the motor up sends it
    // nothing.
    EXPECT_EQ(rumbles, (std::vector<std::pair<u32, bool>>{{2, true}}));
    EXPECT_TRUE(pak->queue == console.queue);
    EXPECT_EQ(*Ptr<u8>(pak.address + 0x65), 0xFF);

    set_callbacks({});
    // The same code as for a missing controller.
    EXPECT_EQ(motor_init(console.queue, pak, 2), PakResult(4));
}

TEST_F(Devices, AudioBuffers) {
    static u32 rate, frames;
    static std::vector<s16> queued;
    callbacks.audio = {
        [](Ptr<s16> samples, u32 count) {
            for (u32 i = 0; i < count; ++i) queued.push_back(samples[s32(i)]);
        },
        [] { return frames; },
        [](u32 r) { rate = r; },
    };
    set_callbacks(callbacks);
    const Ptr<s16> samples(0x80200000);
    for (s32 i = 0; i < 4; ++i) samples[i] = s16(i - 2);
    // The size is in bytes and a sample has two: 1 byte holds no whole sample, 7 bytes hold three.
    queue_audio_buffer(samples, 1);
    EXPECT_EQ(queued, std::vector<s16>{});
    queue_audio_buffer(samples, 7);
    EXPECT_EQ(queued, (std::vector<s16>{-2, -1, 0}));

    // A 240th of a second is held back, and a frame has 4 bytes. At 48000 Hz that is 200 frames,
    // so 201 leave 4 bytes. At 32000 Hz it is 133.3, so 200 leave 66.7 frames or 267 bytes. With
    // less than that queued the answer is 0, not a negative number.
    const struct {
        u32 rate, frames, remaining;
    } cases[]{{48000, 200, 0}, {48000, 199, 0}, {48000, 201, 4}, {32000, 200, 267}, {22050, 0, 0}};
    for (const auto& c : cases) {
        frames = c.frames;
        set_audio_frequency(c.rate);
        EXPECT_EQ(rate, c.rate);
        EXPECT_EQ(get_remaining_audio_bytes(), c.remaining) << c.rate << " Hz, " << c.frames;
    }
}
