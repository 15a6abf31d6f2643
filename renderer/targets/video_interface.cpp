/*
 * Turns raw video registers into values a renderer can use, and keeps short rings of past states
 * and frame lengths. VideoInterface computes from its fields at each call and stores no results,
 * so answers follow a changed register at once. A zero yScale makes its factor infinite, which
 * viewRectangle turns into an empty picture. VideoHistory steps an index before writing, so the
 * index names the newest item.
 */
#include "renderer/targets/video_interface.hpp"

#include <algorithm>
#include <cmath>

namespace Ulvo {

// Starts and ends of the picture, in hStart and vStart.
static uint32_t startOf(uint32_t reg) { return reg >> 16 & 0x3FF; }
static uint32_t endOf(uint32_t reg) { return reg & 0x3FF; }

constexpr uint32_t spanMask = 0x03FF03FF;
constexpr uint32_t scaleMask = 0x0FFF0FFF;
constexpr uint32_t widthMask = 0x0FFF;

uint32_t VideoInterface::pixelType() const {
    const uint32_t type = status & 3;
    return type >= 2 ? type : 0;
}

uint32_t VideoInterface::framebufferAddress() const {
    const uint32_t type = pixelType();
    if (type == 0) return origin;
    // Bytes in a line: 320 texels take 640 at type 2 and 1280 at type 3. In the odd interlaced
    // field the step is two lines.
    uint32_t line = (width & widthMask) << (type - 1);
    if (isSerrate() && (current & 1)) line *= 2;
    return origin >= line ? origin - line : origin;
}

uint2 VideoInterface::viewRectangle() const {
    const uint32_t stored = width & widthMask;
    uint32_t shown = stored;
    if (isSerrate()) {
        // The lines of both fields lie side by side when a row holds far more than the screen shows.
        const float reached = float(int32_t(endOf(hStart) - startOf(hStart))) / xScaleFactor();
        if (float(shown) / 1.875f > reached) shown /= 2;
    }
    if (shown == 0) return {0, 0};

    const float lines = float(int32_t(endOf(vStart) - startOf(vStart)));
    // With shown equal to stored, a span of 474 at factor 1 gives 237 rows; 239 / 4 then rounds to
    // 60, and the height is 240.
    const long rows = std::lround(lines / (float(shown) / float(stored) * 2 * yScaleFactor()));
    if (rows <= 0) return {0, 0};
    return {shown, 4 * uint32_t(std::lround(float(rows + 2) * 0.25f))};
}

float VideoInterface::xScaleFactor() const { return 1024.0f / float(xScale & 0xFFF); }
float VideoInterface::yScaleFactor() const { return 1024.0f / float(yScale & 0xFFF); }
float VideoInterface::xScaleOffset() const { return float(xScale >> 16 & 0xFFF) / 1024.0f; }
float VideoInterface::yScaleOffset() const { return float(yScale >> 16 & 0xFFF) / 1024.0f; }

bool VideoInterface::isDisplaying() const { return pixelType() != 0 && startOf(hStart) != 0; }

bool VideoInterface::sameView(const VideoInterface& other) const {
    // Bits outside the mask may differ.
    const auto same = [](uint32_t a, uint32_t b, uint32_t mask) { return ((a ^ b) & mask) == 0; };
    return width == other.width && same(hStart, other.hStart, spanMask) && same(vStart, other.vStart, spanMask) &&
           same(xScale, other.xScale, scaleMask) && same(yScale, other.yScale, scaleMask);
}

float VideoInterface::gamma() const { return status & 8 ? 0.45454544f : 1.0f; }

void VideoHistory::pushRegisters(const VideoInterface& vi, uint32_t width) {
    entryIndex = (entryIndex + 1) % entries.size();
    entries[entryIndex] = {vi, width};
}

void VideoHistory::pushFrameLength(uint32_t screenUpdates) {
    lengthIndex = (lengthIndex + 1) % frameLengths.size();
    frameLengths[lengthIndex] = screenUpdates;
}

uint32_t VideoHistory::frameRate() const {
    // The lengths begin as 0, so no rate comes out before three are pushed. 3, 3, 3 gives 20; 2,
    // 3, 2 gives 0.
    const uint32_t length = frameLengths[0];
    const bool steady = std::ranges::all_of(frameLengths, [&](uint32_t l) { return l == length; });
    return steady && length != 0 ? 60 / length : 0;
}

} // namespace Ulvo
