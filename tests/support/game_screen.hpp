/// What the game draws, as the renderer shows it: runs the display lists of its graphics tasks.
#pragma once

#include "game/graphics/frame.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/graphics/microcodes.hpp"
#include "tests/support/reference_pictures.hpp"
#include "vesperin/rsp.hpp"

class GameScreen {
public:
    /// Pictures may be so many times as large as the console's, to be looked at, or as wide as televisions of today.
    explicit GameScreen(u32 times = 1, bool wide = false)
        : screen(guest::memory, (wide ? 426 : game::screen_width) * times, game::screen_height * times,
                 game::drawable_bytes) {
        auto& settings = screen.application.userConfig;
        if (times > 1) settings.resolution = Ulvo::ResolutionMode::WindowIntegerScale;
        if (wide) settings.aspectRatio = settings.extAspectRatio = Ulvo::AspectRatioMode::Expand;
    }

    /// Needs the game's data in memory, with the microcodes.
    void start() {
        screen.start();
        const auto bytes = [](u32 place) { return std::span(guest::host(place), game::sample_microcodes::size); };
        for (const auto& [microcode, family] : {std::pair(game::triangle_microcode, Ulvo::GBIFamily::F3DEX2),
                                                std::pair(game::line_microcode, Ulvo::GBIFamily::L3DEX2)}) {
            const game::Microcode& place = game::graphics_microcodes[u32(microcode)];
            screen.application.addMicrocode({"Sample", family, {}}, bytes(place.code), bytes(place.data));
        }
    }

    /// A frame of several lists.
    Picture show(std::span<const vesperin::OSTask> lists) {
        draw(lists);
        return screen.picture();
    }
    void draw(std::span<const vesperin::OSTask> lists) {
        constexpr u32 console_addresses = 0x03FFFFFF;
        u32 image = 0;
        for (const vesperin::OSTask& task : lists) {
            const guest::Ptr<game::DisplayCommand> list(task.data);
            for (u32 i = 0; i < task.data_size / sizeof(game::DisplayCommand); ++i)
                if (const game::DisplayCommand command = list[s32(i)];
                    command.w0 == game::gfx::colour_image(game::screen_width, 0).w0)
                    image = command.w1;
            screen.application.loadMicrocode(task.microcode & console_addresses,
                                             task.microcode_data & console_addresses);
            screen.application.processDisplayLists(guest::memory, task.data & console_addresses, 0, true);
        }
        screen.update(image);
    }

    Ulvo::Application& renderer() { return screen.application; }

private:
    OffscreenScreen screen;
};
