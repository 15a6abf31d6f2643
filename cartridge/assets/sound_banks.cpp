/*
 * Builds one bank for songs and one for effects, each once when first needed, so that a bank and
 * its samples come from the same build.
 */
#include "cartridge/sound/sound_bank.hpp"

namespace cartridge {

static const BankParts& song_parts() {
    static const BankParts parts = make_bank(song_waves);
    return parts;
}
static const BankParts& effect_parts() {
    static const BankParts parts = make_bank(effect_waves);
    return parts;
}

Bytes song_bank() { return song_parts().bank; }
Bytes song_samples() { return song_parts().samples; }
Bytes effect_bank() { return effect_parts().bank; }
Bytes effect_samples() { return effect_parts().samples; }

} // namespace cartridge
