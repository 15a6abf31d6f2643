/*
 * Shows a text page on an object and, for questions, opens a menu after a delay. spawn_dialog
 * keeps the flags and the earlier mode in one shared record, dialog_update counts the timer down,
 * and dialog_close undoes what spawning did. The answer passes through menu_result, whose earlier
 * value is kept in dialog_choice meanwhile.
 */
#include "game/menus/dialog.hpp"

#include "game/events/text_pages.hpp"
#include "game/game_state.hpp"
#include "game/menus/menus.hpp"

namespace game {
namespace {

union Dialog {
    u8 bytes[10];
    Field<0, Ptr<ObjectSlot>> object;
    Field<4, u16> flags;
    Field<6, u16> mode_before;
    Field<8, s16> menu_y;
};
constexpr Global<0x8011DA40, Dialog> dialog;
constexpr Global<0x8010DD34, s32> timer;

struct Question {
    DialogFlag flag;
    MenuId menu;
    bool shows_paks;
};
// The first entry whose flag is set decides, as dialog_update returns after it.
constexpr Question questions[]{{asks_menu_31, MenuId::pak_to_save, true},
                               {asks_menu_30, MenuId::pak_to_load, true},
                               {asks_menu_2, MenuId::yes_no, false},
                               {asks_menu_1, MenuId::ok, false}};

constexpr Ptr<MenuRecord> menu(0x802A3928);

} // namespace

bool spawn_dialog(u32 unused, s32 y, u8 text_entry, u8 page, u16 flags, s16 menu_y) {
    const Ptr<ObjectSlot> object = object_alloc(5, 4, 512);
    if (!object) return false;
    object->role = dialog_role;
    *object->record.as<u16>() = 256; // it is in use
    object->enable_bits = 0xFF2C;
    object->update = callback<dialog_update>;
    object->draw = null;
    dialog->object = object;

    if (flags & holds_world) {
        // dialog_close puts this back, so it must be read before the mode is changed.
        dialog->mode_before = game_mode_bits;
        game_mode_bits = (game_mode_bits & 0xFFD0) | dialog_is_updated;
    }
    dialog_page = page;
    dialog->flags = flags;
    dialog->menu_y = menu_y;
    text_page_show_centered(unused, y, text_entry, page, flags & close_lines ? 14 : 20);
    if (flags & closes_by_itself) {
        timer = 90;
    } else {
        timer = 30;
        // Kept here because the menu's answer will overwrite menu_result. dialog_update swaps the
        // two at the end.
        dialog_choice = menu_result;
    }
    object->drawable = true;
    return true;
}

/// Not called while the menu is open: that takes the object over.
void dialog_update(Ptr<ObjectSlot> object) {
    const u16 flags = dialog->flags;
    // The timer stays at 0 after closing, and the test for 0 keeps it from running below that and
    // closing again.
    if (flags & closes_by_itself && timer != 0 && --timer == 0) dialog_close();

    for (const Question& question : questions) {
        if (!(flags & question.flag)) continue;
        // A timer already at 0 means that the menu was opened in an earlier call and has given the
        // object back, so menu_result holds the answer. It goes to dialog_choice, and menu_result
        // gets its earlier value again.
        if (timer == 0) {
            const s32 result_before = dialog_choice;
            dialog_choice = menu_result;
            menu_result = result_before;
            // The 30th call brings the timer to 0 and opens the menu. The next call takes the
            // branch above.
            dialog_close();
        } else if (--timer == 0) {
            menu_open(question.menu, object, menu, -1, dialog->menu_y, question.shows_paks ? shown_paks : u8(0));
        }
        return;
    }
}

void dialog_close() {
    if (dialog->flags.has(holds_world)) game_mode_bits = dialog->mode_before;
    text_page_record_remove();
    object_free(dialog->object);
}

extern const std::span<const RoutineEntry> dialog_routines{routines<spawn_dialog, dialog_update, dialog_close>};

} // namespace game
