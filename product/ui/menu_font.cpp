/*
 * Builds the font file that KESTRUN_MENU_FONT names into read-only data and hands out the bytes
 * between its two labels.
 */
#include "product/ui/menu_font.hpp"

// clang-format off
asm(".pushsection .rodata\n"
    "menu_font_start: .incbin \"" KESTRUN_MENU_FONT "\"\n"
    "menu_font_end:\n"
    ".popsection");
// clang-format on

extern "C" const u8 menu_font_start[], menu_font_end[];

std::span<const u8> kestrun::menu_font() { return {menu_font_start, menu_font_end}; }
