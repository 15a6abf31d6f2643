/// The console's video interface: which image is on the screen, how large it is, and how often it changes.
#pragma once

#include "renderer/common/math.hpp"

#include <array>
#include <cstdint>

namespace Ulvo {

/// The registers in the hardware's order.
struct VideoInterface {
    uint32_t status = 0;
    uint32_t origin = 0;
    uint32_t width = 0;
    uint32_t intr = 0;
    uint32_t current = 0;
    uint32_t burst = 0;
    uint32_t vSync = 0;
    uint32_t hSync = 0;
    uint32_t leap = 0;
    uint32_t hStart = 0;
    uint32_t vStart = 0;
    uint32_t vBurst = 0;
    uint32_t xScale = 0;
    uint32_t yScale = 0;

    // What the console puts out, whatever the registers hold.
    static constexpr uint32_t outputWidth = 640, outputHeight = 480;

    /// The pixel size code of the image on the screen, 2 for 16 and 3 for 32 bits, or 0 when the screen is blank.
    uint32_t pixelType() const;

    /// The game points one line into the image to hide the hardware's first line; this is where the image starts.
    uint32_t framebufferAddress() const;

    /// Width and height of the image on the screen, both 0 when the registers show nothing.
    uint2 viewRectangle() const;

    // Pixels of the output for one of the image.
    float xScaleFactor() const;
    float yScaleFactor() const;

    float xScaleOffset() const;
    float yScaleOffset() const;

    bool isDisplaying() const;
    bool isSerrate() const { return status & 0x40; } // interlaced

    /// The same size and place on the screen; the image may be another.
    bool sameView(const VideoInterface& other) const;
    bool differs(const VideoInterface& other) const { return *this != other; }

    float gamma() const;

    bool operator==(const VideoInterface&) const = default;
};
static_assert(sizeof(VideoInterface) == 56);

/// The last three states of the screen, and how long the last three of the game's frames were shown.
class VideoHistory {
public:
    struct Entry {
        VideoInterface vi;
        uint32_t width = 0; // of the image shown
    };

    void pushRegisters(const VideoInterface& vi, uint32_t width);
    const Entry& current() const { return entries[entryIndex]; }

    void pushFrameLength(uint32_t screenUpdates);

    /// The game's frames per second when it keeps a steady pace, else 0.
    uint32_t frameRate() const;

    std::array<Entry, 3> entries;

private:
    uint32_t entryIndex = 0;
    std::array<uint32_t, 3> frameLengths{};
    uint32_t lengthIndex = 0;
};

} // namespace Ulvo
