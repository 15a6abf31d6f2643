#include "cartridge/image.hpp"

#include "game/events/event_archive.hpp"

namespace cartridge {

void frame_data();
void graphics_task_data();
void math_data();
void serial_device_data();
void sound_library_data();
void stages_data();
void system_data();

static constexpr Data data[]{
    {"frame", frame_data},
    {"graphics tasks", graphics_task_data},
    {"math", math_data},
    {"serial devices", serial_device_data},
    {"sound library", sound_library_data},
    {"stages", stages_data},
    {"system", system_data},
};

Bytes event_scripts();

static constexpr Asset blocks[]{
    {"event scripts", game::event_archives, event_scripts},
};

extern const std::span<const Data> initialised_data = data;
extern const std::span<const Asset> assets = blocks;

} // namespace cartridge
