/// The fonts' images, as game/two_d/fonts.hpp lays them out. They are drawn from one alphabet, art/screen_letters.
#pragma once

#include "cartridge/image.hpp"

namespace cartridge {

// Among the initialised data.
Bytes small_font_image();
Bytes tiny_digits_image();
Bytes tall_digits_image();
void put_letter_measures(); // of the proportional font
void put_font_signs();
void put_escape_sprites(); // the buttons that texts can show

// In the block of common data.
Bytes proportional_font_image();
Bytes medium_digits_image();
Bytes large_digits_image();
Bytes large_digits_colours();
Bytes wide_letter_images();
Bytes wide_letter_codes();

// In the archive of 2D art.
Bytes alternate_small_font_image(); // with the logos, where game::alternate_small_font lies once they are loaded
Bytes escape_pictures();            // all of entry 15

} // namespace cartridge
