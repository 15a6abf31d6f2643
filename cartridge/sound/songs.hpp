/// The sample cartridge's music, as the game's song table has it.
#pragma once

#include "cartridge/sound/notation.hpp"

namespace cartridge {

enum SongIndex { title_tune, quiet_tune, castle_tune, worried_tune, danger_tune, defeat_tune, tune_count };
extern const Song songs[tune_count];

inline constexpr CartridgeOffset songs_place{0xC00000}; // one after the other, in whole words
const Bytes& compiled_song(SongIndex song);

} // namespace cartridge
