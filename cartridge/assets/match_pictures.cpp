/// Words over the views of a match, in white; each sprite has a tint of its own.
#include "cartridge/art/lettering.hpp"
#include "cartridge/art/textures.hpp"
#include "cartridge/sprites.hpp"
#include "game/versus/match.hpp"
#include "game/versus/match_display.hpp"

namespace cartridge {

using namespace game;

struct MatchWord {
    const char* text;
    const Sprite2D& sprite;
    u16 width, height;
    std::array<u8, 4> tint;

    // Two texels share a byte, so 64 x 20 takes 640 bytes. If this differed from what art::grey()
    // returns, the later sprites would point at wrong texels.
    u32 size() const { return width * height / 2u; }
    /// One who wins wears a crown.
    bool has_crown() const { return height > 20; }
};
// The order fixes the addresses, as match_pictures() stores the texels and match_pictures_data()
// counts them in this order: WON starts 640 bytes after LOST.
static std::vector<MatchWord> words() {
    constexpr std::array<u8, 4> gold{255, 214, 130, 255}, steel{170, 180, 206, 255}, white{255, 255, 255, 255};
    return {{"LOST", *lost_sign, 64, 20, steel},   {"WON", *won_sign, 64, 36, gold},
            {"DRAW", *drawn_sign, 64, 20, white},  {"UNHURT", *won_without_loss_sign, 96, 36, gold},
            {"PAUSE", *pause_sign, 80, 20, white}, {"TIME IS UP", *time_is_up_sign, 144, 20, white}};
}

static art::Mask draw(const MatchWord& word) {
    // The letters, 14 high, stand 3 above the lower edge. In a height of 36 they reach from 19 to
    // 33, clear of the crown, which ends at 14; in a height of 20 they begin at 3.
    const float width = word.width, foot = word.height - 3.0f, middle = width / 2;
    art::Shape shape = art::letters(word.text, {.height = 14}, {middle, foot});
    if (word.has_crown())
        art::add(shape, {{{middle - 11, 2},
                          {middle - 5, 8},
                          {middle, 1},
                          {middle + 5, 8},
                          {middle + 11, 2},
                          {middle + 9, 14},
                          {middle - 9, 14}}});
    return art::Picture(width, word.height).mask(shape);
}

Bytes match_pictures() {
    Bytes bytes;
    for (const MatchWord& word : words()) {
        const Bytes texels = art::grey(draw(word));
        bytes.insert(bytes.end(), texels.begin(), texels.end());
    }
    return bytes;
}

void match_pictures_data() {
    // The words lie one after another from here, without padding between them.
    u32 texels = match_art.address;
    for (const MatchWord& word : words()) {
        put(word.sprite, {.format = gfx::grey,
                          .texel_size = gfx::bits_4,
                          .width = word.width,
                          .height = word.height,
                          .texels = texels,
                          .colour = word.tint});
        texels += word.size();
    }
}

} // namespace cartridge
