/*
 * Fills the tables for the devices on the serial line: a numbered module with its list of routines
 * for the controllers, the paks and the rumble motor, and the pairs of character and code used for
 * names.
 */
#include "cartridge/image.hpp"

#include "game/system/controller_paks.hpp"
#include "game/system/controllers.hpp"
#include "game/system/rumble.hpp"

namespace cartridge {

using namespace game;

// The table needs room for one entry more than there are routines, because a null is written after
// the last.
static void fill(const SerialModule& module, u16 id, const auto& table, std::initializer_list<SerialRoutine> routines) {
    module.id = id;
    module.routines = table;
    u32 i = 0;
    for (const SerialRoutine routine : routines) table[i++] = routine;
    table[i] = null;
}

void serial_device_data() {
    fill(*controller_module, 0x100, controller_routines,
         {callback<controller_read_periodic>, callback<controller_read_into>, callback<controller_read_now>,
          callback<controller_query>});
    // The first entry is null as well as the last, so pak_req_init stands at index 1 and a null
    // alone does not mark the end of this table.
    fill(*pak_module, 0x200, pak_module_routines,
         {null, callback<pak_req_init>, callback<pak_req_free>, callback<pak_req_open>, callback<pak_req_read_write>,
          callback<pak_req_delete>, callback<pak_req_state>, callback<pak_req_count>, callback<pak_req_check>});
    fill(*rumble_module, 0x300, rumble_module_routines,
         {callback<rumble_retrace_handler>, callback<rumble_req_init>, callback<rumble_req_start>,
          callback<rumble_req_stop>, callback<rumble_req_suspend>, callback<rumble_req_resume>});
    rumble_probe_period = 60;

    constexpr std::pair<char, u8> characters[]{{' ', 15}, {'!', 52}, {'"', 53}, {'#', 54}, {'\'', 55},
                                               {'*', 56}, {'+', 57}, {',', 58}, {'-', 59}, {'.', 60},
                                               {'/', 61}, {':', 62}, {'=', 63}, {'?', 64}, {'@', 65}};
    u32 i = 0;
    for (const auto& [text, code] : characters) {
        name_characters[i].text = u8(text);
        // The index goes up only here, in the second assignment, so that text and code land in the
        // same entry.
        name_characters[i++].code = code;
    }
}

} // namespace cartridge
