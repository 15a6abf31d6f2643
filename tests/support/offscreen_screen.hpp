/// The renderer with a console's memory but without a window: runs display lists and gives the picture.
#pragma once

#include "renderer/app/application.hpp"
#include "tests/support/vulkan_drivers.hpp"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>

/// Pixels of four bytes: red, green, blue, 255.
struct Picture {
    uint32_t width = 0, height = 0;
    std::vector<uint8_t> pixels;

    std::array<uint8_t, 3> at(uint32_t x, uint32_t y) const {
        const uint8_t* pixel = &pixels[(y * width + x) * 4];
        return {pixel[0], pixel[1], pixel[2]};
    }
};

class OffscreenScreen {
public:
    /// The microcode lies anywhere; nobody reads more than the first bytes of it.
    static constexpr uint32_t program = 0x700, data = 0x740, microcodeSize = 64;

    using DrawableBytes = decltype(Ulvo::ConsoleBindings::drawableBytes);

    /// Pictures have the given size. Settings can be changed before start().
    explicit OffscreenScreen(uint8_t* consoleMemory, uint32_t width = 320, uint32_t height = 240,
                             DrawableBytes drawableBytes = nullptr)
        : OffscreenScreen(consoleMemory, {.offscreenSize = Ulvo::uint2{width, height}}, nullptr, drawableBytes) {}
    /// Without an offscreen size it isn't one: then the renderer has the window, or opens one.
    OffscreenScreen(uint8_t* consoleMemory, const Ulvo::ApplicationOptions& options, SDL_Window* window = nullptr,
                    DrawableBytes drawableBytes = nullptr)
        : memory(consoleMemory), application(bindings(window, drawableBytes), options) {
        prepareVulkan();
        application.userConfig.resolution = Ulvo::ResolutionMode::Original;
        application.userConfig.idleWorkActive = false;
    }
    ~OffscreenScreen() { application.end(); }

    void start(Ulvo::GBIFamily family = Ulvo::GBIFamily::F3DEX2) {
        ASSERT_EQ(application.setup(), Ulvo::SetupResult::Success);
        keepVulkanDriversLoaded();
        for (uint32_t i = 0; i < 2 * microcodeSize; ++i) memory[program + i] = uint8_t(i * 7 + 1);
        application.addMicrocode({"Test", family, {}}, {memory + program, microcodeSize},
                                 {memory + data, microcodeSize});
    }

    /// Runs a graphics task; a list ends with a full sync. The frame is all lists until the next screen update.
    void run(uint32_t displayList) {
        application.loadMicrocode(program, data);
        application.processDisplayLists(memory, displayList & 0x3FFFFFF, 0, true);
        application.drawLists(); // many tests look at what is in memory then
    }

    /// The console shows an image of 320 by 240 pixels with 16 or 32 bits.
    void update(uint32_t image, uint32_t bits = 16) {
        constexpr uint32_t width = 320, antialiased = 0x3200;
        const uint32_t bytes = bits / 8;
        vi = {.status = antialiased | (bits == 16 ? 2u : 3u),
              .origin = (image & 0xFFFFFF) + width * bytes, // the console points a line further
              .width = width,
              .burst = vi.burst, // which tests change to have the same picture shown again
              .vSync = 525,
              .hStart = 0x006C02EC,
              .vStart = 0x002501FF,
              .xScale = 0x200,
              .yScale = 0x400};
        application.endFrame();
        application.updateScreen();
        application.waitForQueues();
    }

    /// What the player sees then.
    Picture show(uint32_t image, uint32_t bits = 16) {
        update(image, bits);
        return picture();
    }
    Picture picture() {
        Ulvo::RenderPicture shown = application.readPicture();
        for (size_t i = 0; i < shown.pixels.size(); i += 4) std::swap(shown.pixels[i], shown.pixels[i + 2]);
        return {shown.width, shown.height, std::move(shown.pixels)};
    }

    /// A pixel of a 16-bit image in console memory.
    uint16_t pixel(uint32_t image, uint32_t x, uint32_t y, uint32_t width = 320) const {
        uint16_t value;
        std::memcpy(&value, memory + ((image + (y * width + x) * 2) ^ 2), sizeof value);
        return value;
    }

    uint8_t* const memory;
    Ulvo::VideoInterface vi;
    uint32_t interrupts = 0;
    Ulvo::Application application;

private:
    Ulvo::ConsoleBindings bindings(SDL_Window* window, DrawableBytes drawableBytes) {
        Ulvo::ConsoleBindings core{};
        core.window = window;
        core.rdram = memory;
        core.miIntrReg = &interrupts;
        core.viStatusReg = &vi.status;
        core.viOriginReg = &vi.origin;
        core.viWidthReg = &vi.width;
        core.viIntrReg = &vi.intr;
        core.viCurrentReg = &vi.current;
        core.viBurstReg = &vi.burst;
        core.viVSyncReg = &vi.vSync;
        core.viHSyncReg = &vi.hSync;
        core.viLeapReg = &vi.leap;
        core.viHStartReg = &vi.hStart;
        core.viVStartReg = &vi.vStart;
        core.viVBurstReg = &vi.vBurst;
        core.viXScaleReg = &vi.xScale;
        core.viYScaleReg = &vi.yScale;
        core.checkInterrupts = [] {};
        core.drawableBytes = drawableBytes;
        return core;
    }
};
