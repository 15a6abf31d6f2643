/*
 * Checks what the renderer works out from the registers of the video interface: the size of the
 * picture, the address of its image, and whether a picture is shown at all. Most tests start from
 * the registers of lowResolution and change a few, so each case shows the effect of its own
 * change. VideoHistory is then fed with frame lengths and register states, to see what it makes of
 * the last few.
 */
#include "renderer/targets/video_interface.hpp"

using namespace Ulvo;

namespace {

// Values of the status register: the first two are pixel sizes in its low bits, and the last is
// the bit for interlacing.
constexpr uint32_t sixteenBits = 2, thirtyTwoBits = 3, serrate = 0x40;

/// 320 by 240 on the whole screen of a console for NTSC.
VideoInterface lowResolution() {
    VideoInterface vi;
    vi.status = sixteenBits;
    vi.width = 320;
    // The start is in the upper half and the end in the lower: 748 - 108 = 640 columns. xScale has
    // 10 fractional bits, so 0x200 is one half and leaves 320 pixels.
    vi.hStart = 108 << 16 | 748;
    // Counts half lines: (511 - 37) / 2 = 237 lines, for which the view is expected to be 240
    // high.
    vi.vStart = 37 << 16 | 511;
    vi.xScale = 0x200;
    vi.yScale = 0x400;
    return vi;
}

struct ViewCase {
    const char* name;
    // A plain function pointer, so the lambdas below must not capture anything.
    void (*change)(VideoInterface& vi);
    uint2 view;
};

void PrintTo(const ViewCase& c, std::ostream* out) { *out << c.name; }

class View : public testing::TestWithParam<ViewCase> {};

} // namespace

TEST_P(View, HasTheSizeOfTheImage) {
    VideoInterface vi = lowResolution();
    GetParam().change(vi);
    EXPECT_EQ(vi.viewRectangle().x, GetParam().view.x);
    EXPECT_EQ(vi.viewRectangle().y, GetParam().view.y);
}

// Heights come out a little above the line count: 236 and 237 lines both give 240, and 240 lines
// give 244. Interlacing doubles the lines only if the width skips every other one: 1280 for a view
// of 640 gives 476, while 320 for 320 stays at 240. Ranges that are empty or reversed, and a width
// or scale of 0, give a view of 0 by 0.
INSTANTIATE_TEST_SUITE_P(
    VideoInterface, View,
    testing::Values(
        ViewCase{"low resolution", [](VideoInterface&) {}, {320, 240}},
        ViewCase{"two lines fewer", [](VideoInterface& vi) { vi.vStart = 39 << 16 | 511; }, {320, 240}},
        ViewCase{"four lines more", [](VideoInterface& vi) { vi.vStart = 31 << 16 | 511; }, {320, 244}},
        ViewCase{"half the height", [](VideoInterface& vi) { vi.yScale = 0x200; }, {320, 120}},
        ViewCase{"interlaced, every other line skipped",
                 [](VideoInterface& vi) {
                     vi.status |= serrate;
                     vi.width = 1280;
                     vi.xScale = 0x400;
                 },
                 {640, 476}},
        ViewCase{"interlaced, all lines", [](VideoInterface& vi) { vi.status |= serrate; }, {320, 240}},
        ViewCase{"bits that the register hasn't got", [](VideoInterface& vi) { vi.width |= 0xFFFFF000; }, {320, 240}},
        ViewCase{"no width", [](VideoInterface& vi) { vi.width = 0; }, {0, 0}},
        ViewCase{"a single interlaced pixel",
                 [](VideoInterface& vi) {
                     vi.status |= serrate;
                     vi.width = 1;
                     vi.hStart = 0;
                 },
                 {0, 0}},
        ViewCase{"ends before it starts", [](VideoInterface& vi) { vi.vStart = 511 << 16 | 37; }, {0, 0}},
        ViewCase{"no lines", [](VideoInterface& vi) { vi.vStart = 0; }, {0, 0}},
        ViewCase{"no scale", [](VideoInterface& vi) { vi.xScale = vi.yScale = 0; }, {0, 0}},
        ViewCase{"nothing set", [](VideoInterface& vi) { vi = {}; }, {0, 0}}));

TEST(VideoInterface, PointsOneLineIntoTheImage) {
    // One line is 320 * 2 = 0x280 bytes, or 0x500 with 32 bits, and is taken off the origin. An
    // interlaced picture with current at 1 loses two: 0x100280 - 0x500 = 0x0FFD80. The origin
    // stays as it is if it is smaller than a line, like 0x100, or if the pixel size is 0 or 1.
    struct {
        uint32_t status, current, origin, address;
    } const cases[] = {
        {sixteenBits, 0, 0x100280, 0x100000},
        {sixteenBits, 1, 0x100280, 0x100000},
        {sixteenBits | serrate, 1, 0x100280, 0x0FFD80},
        {sixteenBits | serrate, 0, 0x100280, 0x100000},
        {thirtyTwoBits, 0, 0x100500, 0x100000},
        {sixteenBits, 0, 0x100, 0x100},
        {0, 0, 0x100280, 0x100280},
        {1, 0, 0x100280, 0x100280},
    };
    for (const auto& c : cases) {
        VideoInterface vi = lowResolution();
        vi.status = c.status;
        vi.current = c.current;
        vi.origin = c.origin;
        EXPECT_EQ(vi.framebufferAddress(), c.address) << c.status << ", " << c.origin;
    }
}

TEST(VideoInterface, KnowsWhatChangesThePicture) {
    const VideoInterface vi = lowResolution();
    VideoInterface other = vi;
    // Origin, pixel size and vSync leave the view alone, yet they count as a difference.
    other.origin = 0x200000;
    other.status = thirtyTwoBits | 8;
    other.vSync = 524;
    other.hStart |= 0xFC00FC00; // bits that the register hasn't got
    EXPECT_TRUE(vi.sameView(other));
    EXPECT_TRUE(vi.differs(other));
    // Lies above the scale itself, in the upper half of the register, and still changes the view.
    other.yScale |= 1 << 16;
    EXPECT_FALSE(vi.sameView(other));

    EXPECT_TRUE(vi.isDisplaying());
    other.status = 0;
    EXPECT_FALSE(other.isDisplaying());
    other = vi;
    // Leaves the end at 748 but sets the start to 0, which counts as showing nothing.
    other.hStart = 748;
    EXPECT_FALSE(other.isDisplaying());
}

TEST(VideoHistory, TellsASteadyFrameRate) {
    VideoHistory history;
    EXPECT_EQ(history.frameRate(), 0u);
    // A rate appears once three lengths in a row agree, and is 60 divided by that length: 30 for
    // 2, and 60 for 1. One different length brings it back to 0.
    const std::pair<uint32_t, uint32_t> frames[] = {{2, 0}, {2, 0}, {2, 30}, {1, 0}, {1, 0}, {1, 60}, {3, 0}, {0, 0}};
    for (const auto& [length, rate] : frames) {
        history.pushFrameLength(length);
        EXPECT_EQ(history.frameRate(), rate);
    }
}

TEST(VideoHistory, KeepsThreeStates) {
    VideoHistory history;
    for (uint32_t i = 1; i <= 4; ++i) {
        VideoInterface vi;
        vi.origin = i;
        history.pushRegisters(vi, i * 10);
        EXPECT_EQ(history.current().vi.origin, i);
        EXPECT_EQ(history.current().width, i * 10);
    }
    uint32_t sum = 0;
    // The fourth state pushes out the first, so 2 + 3 + 4 remain. Adding them up keeps the test
    // independent of the order in which entries are stored.
    for (const VideoHistory::Entry& entry : history.entries) sum += entry.vi.origin;
    EXPECT_EQ(sum, 2u + 3 + 4);
}
