#include "cartridge/sound/songs.hpp"

#include "game/events/event_archive.hpp"
#include "game/sound/requests.hpp"

namespace cartridge {

void frame_data();
void graphics_task_data();
void math_data();
void serial_device_data();
void sound_data();
void sound_library_data();
void stages_data();
void system_data();

static constexpr Data data[]{
    {"frame", frame_data},
    {"graphics tasks", graphics_task_data},
    {"math", math_data},
    {"serial devices", serial_device_data},
    {"sound", sound_data},
    {"sound library", sound_library_data},
    {"stages", stages_data},
    {"system", system_data},
};

Bytes event_scripts();
Bytes effect_table();
Bytes effect_bank();
Bytes effect_samples();
Bytes song_bank();
Bytes song_samples();
Bytes song_data();

static constexpr Asset blocks[]{
    {"event scripts", game::event_archives, event_scripts},
    {"sound effects", game::effect_table_place, effect_table},
    {"samples of effects", game::effect_bank_place, effect_bank},
    {"data of effects", game::effect_samples_place, effect_samples},
    {"samples of songs", game::song_bank_place, song_bank},
    {"data of songs", game::song_samples_place, song_samples},
    {"songs", songs_place, song_data},
};

extern const std::span<const Data> initialised_data = data;
extern const std::span<const Asset> assets = blocks;

} // namespace cartridge
