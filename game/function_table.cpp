/*
 * Gathers the routine lists of the modules into one table of guest functions and hands it out
 * together with the section that they lie in. The names in GAME_MODULES are expanded twice, first
 * to declare each list and then to store its address. collect_functions reads the lists through
 * these addresses, turns guest addresses into offsets from boot_address, sorts them and derives
 * sizes from the distances. sections does this on its first call and keeps the result for the rest
 * of the run. overlays does not depend on the table.
 */
#include "game/function_table.hpp"

#include "guest/routine.hpp"
#include "libtrelix/cartridge.hpp"
#include "libtrelix/paks.hpp"
#include "vesperin/os_routines.hpp"

#include <algorithm>
#include <vector>

namespace game {

// Each module ends with the list of its routines: <name>_routines.
#define GAME_MODULES                                                                                                   \
    MODULE(object_pool)                                                                                                \
    MODULE(matrix)                                                                                                     \
    MODULE(fixed_matrix)                                                                                               \
    MODULE(trigonometry)                                                                                               \
    MODULE(random)                                                                                                     \
    MODULE(wide_integer)                                                                                               \
    MODULE(byte)                                                                                                       \
    MODULE(string)                                                                                                     \
    MODULE(decimal_text)                                                                                               \
    MODULE(bounded_value)                                                                                              \
    MODULE(keyed_list)                                                                                                 \
    MODULE(menu_control)                                                                                               \
    MODULE(formatted_text)                                                                                             \
    MODULE(frame_scheduler)                                                                                            \
    MODULE(graphics_task)                                                                                              \
    MODULE(cartridge_read)                                                                                             \
    MODULE(arc_tangent)                                                                                                \
    MODULE(serial_manager)                                                                                             \
    MODULE(controller_manager)                                                                                         \
    MODULE(controller_pak)                                                                                             \
    MODULE(rumble)                                                                                                     \
    MODULE(actor)                                                                                                      \
    MODULE(acting)                                                                                                     \
    MODULE(sequence)                                                                                                   \
    MODULE(scene_camera)                                                                                               \
    MODULE(view)                                                                                                       \
    MODULE(special_action)                                                                                             \
    MODULE(player_order)                                                                                               \
    MODULE(wall_beside)                                                                                                \
    MODULE(event_wait)                                                                                                 \
    MODULE(event_script)                                                                                               \
    MODULE(event_trigger)                                                                                              \
    MODULE(event_command)                                                                                              \
    MODULE(event_place)                                                                                                \
    MODULE(event_screen)                                                                                               \
    MODULE(text_page)                                                                                                  \
    MODULE(overlay_object)                                                                                             \
    MODULE(task_scheduler)                                                                                             \
    MODULE(console_service)                                                                                            \
    MODULE(boot)                                                                                                       \
    MODULE(frame)                                                                                                      \
    MODULE(model_drawing)                                                                                              \
    MODULE(audio_heap)                                                                                                 \
    MODULE(list)                                                                                                       \
    MODULE(audio_filter)                                                                                               \
    MODULE(loader)                                                                                                     \
    MODULE(resampler)                                                                                                  \
    MODULE(envelope_mixer)                                                                                             \
    MODULE(sound_bus)                                                                                                  \
    MODULE(sound_effect)                                                                                               \
    MODULE(synth_driver)                                                                                               \
    MODULE(plain_synthesizer)                                                                                          \
    MODULE(scheduled_audio)                                                                                            \
    MODULE(synthesizer)                                                                                                \
    MODULE(voice)                                                                                                      \
    MODULE(physical_voice)                                                                                             \
    MODULE(decoder)                                                                                                    \
    MODULE(audio_frame)                                                                                                \
    MODULE(effect_unit)                                                                                                \
    MODULE(delay_line)                                                                                                 \
    MODULE(audio_manager)                                                                                              \
    MODULE(sound_driver)                                                                                               \
    MODULE(sound_playing)                                                                                              \
    MODULE(sound_tick)                                                                                                 \
    MODULE(stream_command)                                                                                             \
    MODULE(sound_request)                                                                                              \
    MODULE(output_filter)                                                                                              \
    MODULE(music_track)                                                                                                \
    MODULE(archive)                                                                                                    \
    MODULE(clock)                                                                                                      \
    MODULE(decompressor)                                                                                               \
    MODULE(sprite)                                                                                                     \
    MODULE(rectangle)                                                                                                  \
    MODULE(overlay)                                                                                                    \
    MODULE(screen_fade)                                                                                                \
    MODULE(text)                                                                                                       \
    MODULE(font)                                                                                                       \
    MODULE(message_window)                                                                                             \
    MODULE(game_flag)                                                                                                  \
    MODULE(option)                                                                                                     \
    MODULE(map_table)                                                                                                  \
    MODULE(map_memory)                                                                                                 \
    MODULE(saved_enemy)                                                                                                \
    MODULE(enemy_keeper)                                                                                               \
    MODULE(enemy_update)                                                                                               \
    MODULE(enemy_state)                                                                                                \
    MODULE(enemy_animation)                                                                                            \
    MODULE(enemy_turning)                                                                                              \
    MODULE(enemy_wall)                                                                                                 \
    MODULE(enemy_way)                                                                                                  \
    MODULE(enemy_sense)                                                                                                \
    MODULE(enemy_hit)                                                                                                  \
    MODULE(enemy_duty)                                                                                                 \
    MODULE(enemy_fighting)                                                                                             \
    MODULE(enemy_fall)                                                                                                 \
    MODULE(opponent)                                                                                                   \
    MODULE(opponent_sense)                                                                                             \
    MODULE(opponent_phase)                                                                                             \
    MODULE(opponent_choice)                                                                                            \
    MODULE(opponent_state)                                                                                             \
    MODULE(opponent_attack)                                                                                            \
    MODULE(progress)                                                                                                   \
    MODULE(stage)                                                                                                      \
    MODULE(stage_step)                                                                                                 \
    MODULE(stage_data)                                                                                                 \
    MODULE(stage_setup)                                                                                                \
    MODULE(ambience)                                                                                                   \
    MODULE(pad_reading)                                                                                                \
    MODULE(match_setting)                                                                                              \
    MODULE(front_end)                                                                                                  \
    MODULE(front_end_drawing)                                                                                          \
    MODULE(main_menu)                                                                                                  \
    MODULE(dialog)                                                                                                     \
    MODULE(menu)                                                                                                       \
    MODULE(menu_choice)                                                                                                \
    MODULE(menu_drawing)                                                                                               \
    MODULE(menu_label)                                                                                                 \
    MODULE(menu_screen)                                                                                                \
    MODULE(versus_setting)                                                                                             \
    MODULE(versus_selection)                                                                                           \
    MODULE(versus_selection_drawing)                                                                                   \
    MODULE(versus_result)                                                                                              \
    MODULE(result)                                                                                                     \
    MODULE(countdown)                                                                                                  \
    MODULE(pause_screen)                                                                                               \
    MODULE(pause_page)                                                                                                 \
    MODULE(page_frame)                                                                                                 \
    MODULE(scene_view)                                                                                                 \
    MODULE(figure_on_screen)                                                                                           \
    MODULE(save_file)                                                                                                  \
    MODULE(pak_dialog)                                                                                                 \
    MODULE(note_list)                                                                                                  \
    MODULE(bearing)                                                                                                    \
    MODULE(body_box)                                                                                                   \
    MODULE(wall)                                                                                                       \
    MODULE(wall_search)                                                                                                \
    MODULE(line)                                                                                                       \
    MODULE(box_crossing)                                                                                               \
    MODULE(body_part)                                                                                                  \
    MODULE(sweep)                                                                                                      \
    MODULE(sight)                                                                                                      \
    MODULE(contact)                                                                                                    \
    MODULE(noise)                                                                                                      \
    MODULE(place_sound)                                                                                                \
    MODULE(zone)                                                                                                       \
    MODULE(area)                                                                                                       \
    MODULE(area_drawing)                                                                                               \
    MODULE(light)                                                                                                      \
    MODULE(scenery)                                                                                                    \
    MODULE(animation_track)                                                                                            \
    MODULE(animation)                                                                                                  \
    MODULE(skeleton)                                                                                                   \
    MODULE(limb_layout)                                                                                                \
    MODULE(body_pose)                                                                                                  \
    MODULE(pose_update)                                                                                                \
    MODULE(character_sound)                                                                                            \
    MODULE(damage)                                                                                                     \
    MODULE(stance)                                                                                                     \
    MODULE(figure)                                                                                                     \
    MODULE(strip)                                                                                                      \
    MODULE(strip_drawing)                                                                                              \
    MODULE(character_drawing)                                                                                          \
    MODULE(shadow)                                                                                                     \
    MODULE(part_matrix)                                                                                                \
    MODULE(camera)                                                                                                     \
    MODULE(camera_following)                                                                                           \
    MODULE(camera_height)                                                                                              \
    MODULE(player_look)                                                                                                \
    MODULE(lock_on)                                                                                                    \
    MODULE(chase)                                                                                                      \
    MODULE(aim_view)                                                                                                   \
    MODULE(leaning)                                                                                                    \
    MODULE(camera_swing)                                                                                               \
    MODULE(area_camera)                                                                                                \
    MODULE(gun_seat)                                                                                                   \
    MODULE(camera_obstacle)                                                                                            \
    MODULE(ray)                                                                                                        \
    MODULE(shot)                                                                                                       \
    MODULE(hit)                                                                                                        \
    MODULE(aim_line)                                                                                                   \
    MODULE(impact_flash)                                                                                               \
    MODULE(hit_mark)                                                                                                   \
    MODULE(blast)                                                                                                      \
    MODULE(trail)                                                                                                      \
    MODULE(rocket)                                                                                                     \
    MODULE(seeking_shot)                                                                                               \
    MODULE(bomb)                                                                                                       \
    MODULE(charge)                                                                                                     \
    MODULE(flame_stream)                                                                                               \
    MODULE(flame_puff)                                                                                                 \
    MODULE(hand_weapon)                                                                                                \
    MODULE(weapon_firing)                                                                                              \
    MODULE(casing)                                                                                                     \
    MODULE(weapon_attachment)                                                                                          \
    MODULE(muzzle_flash)                                                                                               \
    MODULE(animation_shot)                                                                                             \
    MODULE(hit_glow)                                                                                                   \
    MODULE(stick)                                                                                                      \
    MODULE(gait)                                                                                                       \
    MODULE(player_control)                                                                                             \
    MODULE(standing)                                                                                                   \
    MODULE(moving)                                                                                                     \
    MODULE(player_state)                                                                                               \
    MODULE(aim_turn)                                                                                                   \
    MODULE(hit_reaction)                                                                                               \
    MODULE(target)                                                                                                     \
    MODULE(reloading)                                                                                                  \
    MODULE(aiming)                                                                                                     \
    MODULE(blow)                                                                                                       \
    MODULE(player_wall)                                                                                                \
    MODULE(approach)                                                                                                   \
    MODULE(action_button)                                                                                              \
    MODULE(player_update)                                                                                              \
    MODULE(player_creation)                                                                                            \
    MODULE(door)                                                                                                       \
    MODULE(prop)                                                                                                       \
    MODULE(pickup)                                                                                                     \
    MODULE(lift)                                                                                                       \
    MODULE(breakable)                                                                                                  \
    MODULE(pane)                                                                                                       \
    MODULE(loose_sheet)                                                                                                \
    MODULE(beam)                                                                                                       \
    MODULE(turret)                                                                                                     \
    MODULE(machine)                                                                                                    \
    MODULE(cradle)                                                                                                     \
    MODULE(great_bird)                                                                                                 \
    MODULE(flying_machine)                                                                                             \
    MODULE(flame)                                                                                                      \
    MODULE(fire_grid)                                                                                                  \
    MODULE(ring)                                                                                                       \
    MODULE(ripple)                                                                                                     \
    MODULE(spark)                                                                                                      \
    MODULE(debris)                                                                                                     \
    MODULE(glow)                                                                                                       \
    MODULE(trail_flame)                                                                                                \
    MODULE(lamp_light)                                                                                                 \
    MODULE(cloth)                                                                                                      \
    MODULE(sheet)                                                                                                      \
    MODULE(water)                                                                                                      \
    MODULE(carried_model)                                                                                              \
    MODULE(display)                                                                                                    \
    MODULE(life_bar)                                                                                                   \
    MODULE(weapon_box)                                                                                                 \
    MODULE(ammunition)                                                                                                 \
    MODULE(target_mark)                                                                                                \
    MODULE(area_map)                                                                                                   \
    MODULE(match)                                                                                                      \
    MODULE(match_rule)                                                                                                 \
    MODULE(match_display)                                                                                              \
    MODULE(referee)                                                                                                    \
    MODULE(token)                                                                                                      \
    MODULE(pointer_arrow)

// The preprocessor expands GAME_MODULES where it is used and not where it is defined, so the list
// takes on whatever MODULE means at that point. Here each name becomes a declaration without a
// definition: MODULE(main_menu) declares main_menu_routines. The ## joins the two parts into one
// identifier, so a name in the list must match the module's variable to the letter, as option does
// for option_routines, although the source file there is called options.cpp.
#define MODULE(name) extern const std::span<const guest::RoutineEntry> name##_routines;
// A const variable at namespace scope is private to its source file unless it is declared extern,
// which is why the modules write extern in front of their definitions too. The expansion happens
// inside namespace game, so the lists must be defined there. A name without a matching list still
// compiles here but fails at linking, because the array below takes its address. The opposite slip
// gives no error: a module that has a list but is not named in GAME_MODULES is simply absent from
// the table.
GAME_MODULES
#undef MODULE

static const std::span<const guest::RoutineEntry>* const modules[]{
// The second meaning of the same list: MODULE(font) now becomes the address of font_routines and a
// comma. The comma after the last name is allowed in a braced initializer, so no name needs
// special treatment and new ones can go anywhere in the list. The #undef before it is needed,
// since a macro may not be defined again with a different body while the old one is in force.
#define MODULE(name) &name##_routines,
    // Addresses of the spans are stored, not copies. The order in which variables of different
    // source files are initialized is not fixed in general, so a copy made here might be taken
    // from a span that is still empty, whereas its address is settled before any code runs. The
    // length of the array follows from the number of names, so nothing has to be counted by hand.
    // The order of the names has no effect on the finished table as long as no two routines share
    // an address.
    GAME_MODULES
#undef MODULE
};
// What stands in for the console's OS has no guest code of its own.
static const std::span<const guest::RoutineEntry>* const replacements[]{
    &os_routines,
    &cartridge_routines,
    &pak_routines,
};

// In bytes, counted from boot_address: 0xD8E60 is 888416. It is used in two places that must
// agree: sections reports it as the size of the whole, and collect_functions takes it as the end
// of the last routine. Routine addresses are expected from boot_address up to, but not including,
// boot_address + section_size, or the subtractions below give no sensible offset or size. A
// different value here changes the size of the last routine at most, since the others end at their
// neighbours.
static constexpr u32 section_size = 0xD8E60;

// Works in three passes: collect, sort, measure. Both kinds of routine must be in the table before
// anything is measured, because the neighbour that ends a routine may come from any module, and
// measuring needs the table in order. For instance, main_menu_build_list and
// main_menu_extra_entry_id begin 0x9C bytes apart. If no other listed routine begins between them,
// the first one gets a size of 156.
static std::vector<trelix::FunctionEntry> collect_functions() {
    // The vector may move its storage while it grows, which does no harm here: the entries do not
    // refer to each other, and a pointer into the storage is taken only in sections, when the
    // table is finished. What the entries do point to, functions and routine descriptions, lies
    // outside the vector.
    std::vector<trelix::FunctionEntry> functions;
    // The 1 is a placeholder for a size not yet known. Any value but 0 would do, because the last
    // pass only asks whether there is a size and then overwrites it. The inner loop must go by
    // reference: the entry keeps the address of routine, which has to be the element in the
    // module's own list. With a copy, the entries would point to a loop variable that is gone
    // after each round. For the same reason the lists have to live as long as the table.
    for (const auto* module : modules)
        for (const guest::RoutineEntry& routine : *module)
            functions.push_back({routine.function, routine.address - boot_address, 1, &routine});
    // Here the size is 0 and stays 0, since the last pass leaves such entries alone. That is how a
    // replacement can be told from a routine with guest code once both are mixed in one table. Its
    // address still matters: it is sorted in with the others, and its offset ends the routine in
    // front of it. Giving these entries a 1 like the ones above would make them claim the bytes up
    // to their successor.
    for (const auto* module : replacements)
        for (const guest::RoutineEntry& routine : *module)
            functions.push_back({routine.function, routine.address - boot_address, 0, &routine});
    // The empty braces stand for the ordinary less-than comparison, and the last argument makes it
    // compare offsets alone, so the table rises by offset. The sort does not promise to keep equal
    // elements in their order. Two routines at the same address would therefore land in an open
    // order, and the one in front would be measured as 0 bytes if it came from a module, just like
    // a replacement. Each address should be listed once across modules and replacements together.
    std::ranges::sort(functions, {}, &trelix::FunctionEntry::offset);

    // Guest code lies without gaps, so a routine reaches up to the next one.
    u32 end = section_size;
    // Goes backwards, so that the start of the following routine is already known. The step of the
    // loop reads the offset of the entry just handled and then moves on, and it does so for
    // replacements too. Take offsets 0x100, 0x140 for a replacement, and 0x180 as the last: the
    // last one gets 0xD8E60 - 0x180 = 0xD8CE0, the replacement keeps 0, and the first gets 0x140 -
    // 0x100 = 0x40. Skipping replacements in the step would give the first one 0x80.
    for (auto function = functions.rbegin(); function != functions.rend(); end = function++->offset)
        if (function->rom_size) function->rom_size = end - function->offset;
    // Returning by value is cheap: the vector is built in the caller's place or moved there, not
    // copied element by element. The pointers inside the entries remain valid, because they lead
    // to the modules' lists and not into the vector.
    return functions;
}

// The span refers to storage that lasts for the rest of the run, so the caller may keep it and
// must not free it. Later calls return the same section and do not collect again. Its elements are
// not const: whatever a caller writes into the section is seen by the next one. The function table
// behind it is const.
std::span<trelix::SectionEntry> sections() {
    // Being local and static, the table is built when control first comes here, and the language
    // makes other threads wait until it is complete. Building it late also gives the lists in
    // other source files time to be initialized. A call from the initializer of a global variable
    // would give up that advantage. The const keeps the vector from growing afterwards, which
    // could move its storage away from under the section.
    static const std::vector<trelix::FunctionEntry> functions = collect_functions();
    // Must stand below functions, as it takes the address and the number of the finished entries.
    // Both are read once, at the first call, and are not renewed, so the table has to be complete
    // by then. The section only borrows the entries; the vector above owns them, and this is why
    // that one is static as well.
    static trelix::SectionEntry section{0x1000, boot_address, section_size, functions.data(), functions.size()};
    // A span made of an address and a count. It may leave the function because section is static;
    // with an ordinary local variable it would point to dead memory. The 1 is written by hand, so
    // a second section would need an array in place of the single variable and a count to match.
    return {&section, 1};
}

// The answer is constant and has nothing to do with the function table, so this may be called
// before or after sections, and it does not cause the table to be built. Unlike the span from
// sections, this one is read-only.
std::span<const u32> overlays() {
    // The static is needed although the array is constexpr: constexpr fixes the value but does not
    // extend the lifetime of a local variable, and the returned span still refers to the array
    // after the function has ended.
    static constexpr u32 none[]{0xFFFFFFFF};
    // The span takes its length from the array, so the caller receives one element and not an
    // empty span. Anyone who loops over the result meets 0xFFFFFFFF once and has to be ready for
    // that value.
    return none;
}

} // namespace game
