#include "game/function_table.hpp"

#include "guest/routine.hpp"
#include "libtrelix/cartridge.hpp"
#include "libtrelix/paks.hpp"
#include "vesperin/os_routines.hpp"

#include <algorithm>
#include <vector>

namespace game {

// One line for each module's list, which stands at the end of its source file.
extern const std::span<const guest::RoutineEntry> object_pool_routines;
extern const std::span<const guest::RoutineEntry> matrix_routines;
extern const std::span<const guest::RoutineEntry> fixed_matrix_routines;
extern const std::span<const guest::RoutineEntry> trigonometry_routines;
extern const std::span<const guest::RoutineEntry> random_routines;
extern const std::span<const guest::RoutineEntry> wide_integer_routines;
extern const std::span<const guest::RoutineEntry> byte_routines;
extern const std::span<const guest::RoutineEntry> decimal_text_routines;
extern const std::span<const guest::RoutineEntry> bounded_value_routines;
extern const std::span<const guest::RoutineEntry> keyed_list_routines;
extern const std::span<const guest::RoutineEntry> menu_control_routines;
extern const std::span<const guest::RoutineEntry> formatted_text_routines;
extern const std::span<const guest::RoutineEntry> frame_scheduler_routines;
extern const std::span<const guest::RoutineEntry> graphics_task_routines;
extern const std::span<const guest::RoutineEntry> cartridge_read_routines;
extern const std::span<const guest::RoutineEntry> arc_tangent_routines;
extern const std::span<const guest::RoutineEntry> serial_manager_routines;
extern const std::span<const guest::RoutineEntry> controller_routine_list;
extern const std::span<const guest::RoutineEntry> controller_pak_routines;
extern const std::span<const guest::RoutineEntry> rumble_routines;
extern const std::span<const guest::RoutineEntry> task_scheduler_routines;
extern const std::span<const guest::RoutineEntry> console_service_routines;
extern const std::span<const guest::RoutineEntry> boot_routines;
extern const std::span<const guest::RoutineEntry> frame_routines;
extern const std::span<const guest::RoutineEntry> model_drawing_routines;
extern const std::span<const guest::RoutineEntry> audio_heap_routines;
extern const std::span<const guest::RoutineEntry> list_routines;
extern const std::span<const guest::RoutineEntry> audio_filter_routines;
extern const std::span<const guest::RoutineEntry> loader_routines;
extern const std::span<const guest::RoutineEntry> resampler_routines;
extern const std::span<const guest::RoutineEntry> envelope_mixer_routines;
extern const std::span<const guest::RoutineEntry> sound_bus_routines;
extern const std::span<const guest::RoutineEntry> sound_effect_routines;
extern const std::span<const guest::RoutineEntry> synth_driver_routines;
extern const std::span<const guest::RoutineEntry> pending_routines;

static const std::span<const guest::RoutineEntry>* const modules[]{
    &object_pool_routines,     &matrix_routines,          &fixed_matrix_routines,   &trigonometry_routines,
    &random_routines,          &wide_integer_routines,    &byte_routines,           &decimal_text_routines,
    &bounded_value_routines,   &keyed_list_routines,      &menu_control_routines,   &formatted_text_routines,
    &frame_scheduler_routines, &graphics_task_routines,   &cartridge_read_routines, &arc_tangent_routines,
    &serial_manager_routines,  &controller_routine_list,  &controller_pak_routines, &rumble_routines,
    &task_scheduler_routines,  &console_service_routines, &boot_routines,           &frame_routines,
    &model_drawing_routines,   &audio_heap_routines,      &list_routines,           &audio_filter_routines,
    &loader_routines,          &resampler_routines,       &envelope_mixer_routines, &sound_bus_routines,
    &sound_effect_routines,    &synth_driver_routines,    &pending_routines,
};
// What stands in for the console's OS has no guest code of its own.
static const std::span<const guest::RoutineEntry>* const replacements[]{
    &os_routines,
    &cartridge_routines,
    &pak_routines,
};

static constexpr u32 section_size = 0xD8E60;

static std::vector<trelix::FunctionEntry> collect_functions() {
    std::vector<trelix::FunctionEntry> functions;
    for (const auto* module : modules)
        for (const guest::RoutineEntry& routine : *module)
            functions.push_back({routine.function, routine.address - boot_address, 1, &routine});
    for (const auto* module : replacements)
        for (const guest::RoutineEntry& routine : *module)
            functions.push_back({routine.function, routine.address - boot_address, 0, &routine});
    std::ranges::sort(functions, {}, &trelix::FunctionEntry::offset);

    // Guest code lies without gaps, so a routine reaches up to the next one.
    u32 end = section_size;
    for (auto function = functions.rbegin(); function != functions.rend(); end = function++->offset)
        if (function->rom_size) function->rom_size = end - function->offset;
    return functions;
}

std::span<trelix::SectionEntry> sections() {
    static const std::vector<trelix::FunctionEntry> functions = collect_functions();
    static trelix::SectionEntry section{0x1000, boot_address, section_size, functions.data(), functions.size()};
    return {&section, 1};
}

std::span<const u32> overlays() {
    static constexpr u32 none[]{0xFFFFFFFF};
    return none;
}

} // namespace game
