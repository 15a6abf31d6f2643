/*
 * Turns pictures and masks into the bytes of texels. Colour pictures take the longer way: a
 * function that picks the nearest colour a texel can show goes into `dither`, which calls it texel
 * by texel; that function also writes the texel down, while `dither` spreads what is left of the
 * difference. `indexed` has to build its palette and round it before it can dither with it. Masks
 * need neither palette nor dithering: their values are rounded to 15ths and packed as half bytes.
 */
#include "cartridge/art/textures.hpp"

#include <algorithm>
#include <array>
#include <cmath>

namespace cartridge::art {
namespace {

constexpr int levels = 32;
// Differences of two colours. What can't be seen would only sprinkle plain areas; what the palette hasn't got would end
// in spots of quite another colour.
constexpr float smallest_visible = 4e-5f, largest_difference = 2e-3f;

// Squared, with green weighing most and blue least. The weights add up to 1, so a difference d in
// all three channels gives d * d: `smallest_visible` stands for about 0.0063, a fifth of the step
// of 1/31 between two levels.
float distance(Colour a, Colour b) {
    const Colour d = a + b * -1;
    return d.red * d.red * 0.3f + d.green * d.green * 0.5f + d.blue * d.blue * 0.2f;
}

Colour rounded(Colour colour) {
    const auto round = [](float value) {
        return float(std::lround(std::clamp(value, 0.0f, 1.0f) * (levels - 1))) / (levels - 1);
    };
    return {round(colour.red), round(colour.green), round(colour.blue)};
}

/// Gives each texel the colour that `nearest` says; the texels around it make up for the difference.
template <class Nearest> void dither(Picture picture, Nearest nearest) {
    for (int y = 0; y < picture.height; ++y) {
        const int step = y % 2 ? -1 : 1; // there and back, so that the grain has no direction
        for (int x = step > 0 ? 0 : picture.width - 1; x >= 0 && x < picture.width; x += step) {
            // `picture` is a copy, so the caller's stays as it was, and `wanted` already holds
            // what earlier texels passed on.
            const Colour wanted = picture.at(x, y), missing = wanted + nearest(x, y, wanted) * -1;
            const float amount = distance(missing, {});
            // Rounding to levels misses a channel by 1/62 at most, which gives 0.00026. For
            // colours between 0 and 1 the upper bound therefore matters only with a palette.
            if (amount < smallest_visible || amount > largest_difference) continue;
            const auto pass_on = [&](int right, int down, float share) {
                // `right` follows the direction of the row, so the shares are mirrored in odd
                // rows. `down` is 0 or 1, hence no lower bound for `j`. Shares that would leave
                // the picture are dropped.
                const int i = x + right * step, j = y + down;
                if (i >= 0 && i < picture.width && j < picture.height)
                    picture.at(i, j) = picture.at(i, j) + missing * share;
            };
            pass_on(1, 0, 7 / 16.0f);
            pass_on(-1, 1, 3 / 16.0f);
            pass_on(0, 1, 5 / 16.0f);
            pass_on(1, 1, 1 / 16.0f);
        }
    }
}

// The high byte goes first, whatever the order on the machine that runs this.
void put(Bytes& bytes, u16 value) {
    bytes.push_back(u8(value >> 8));
    bytes.push_back(u8(value));
}

// --- palettes --------------------------------------------------------------------------------------------------------

using Palette = std::array<Colour, 256>;

size_t nearest_in(const Palette& palette, Colour colour) {
    const auto found = std::ranges::min_element(palette, {}, [=](const Colour& c) { return distance(c, colour); });
    return size_t(found - palette.begin());
}

/// Halves the group of colours that is spread widest, again and again.
Palette first_palette(std::vector<Colour> colours) {
    struct Group {
        size_t start, end;
        int channel;
        float spread;
    };
    static constexpr float Colour::*channels[]{&Colour::red, &Colour::green, &Colour::blue};
    const auto measured = [&](size_t start, size_t end) {
        Group group{start, end, 0, 0};
        for (int c = 0; c < 3; ++c) {
            float sum = 0, squares = 0;
            for (size_t i = start; i < end; ++i) {
                const float value = colours[i].*channels[c];
                sum += value;
                squares += value * value;
            }
            // The sum of the squared distances from the mean, not their average, so a large group
            // is halved before a small one of the same variety. The values 0 and 1 give 1 - 1 * 1
            // / 2 = 0.5.
            const float spread = squares - sum * sum / float(end - start);
            if (spread > group.spread) group = {start, end, c, spread};
        }
        return group;
    };
    std::vector<Group> groups{measured(0, colours.size())};
    while (groups.size() < Palette().size()) {
        const auto widest = std::ranges::max_element(groups, {}, &Group::spread);
        // A copy, because `*widest` is overwritten with the lower half before the upper half is
        // measured. Adding to `groups` may then move its elements, after which `widest` must not
        // be used.
        const Group group = *widest;
        const size_t middle = (group.start + group.end) / 2;
        // Stable, or colours that are alike would lie as each library likes it.
        std::ranges::stable_sort(colours.begin() + long(group.start), colours.begin() + long(group.end), {},
                                 channels[group.channel]);
        *widest = measured(group.start, middle);
        groups.push_back(measured(middle, group.end));
    }
    Palette palette;
    for (size_t i = 0; i < palette.size(); ++i) {
        Colour sum{};
        for (size_t j = groups[i].start; j < groups[i].end; ++j) sum = sum + colours[j];
        palette[i] = sum * (1 / float(groups[i].end - groups[i].start));
    }
    return palette;
}

/// Moves each colour to the middle of those that are nearest to it.
void settle(Palette& palette, const std::vector<Colour>& colours) {
    // The same texels are taken in each round, so the rounds work towards one result. A colour
    // that no sampled texel is nearest to stays where it is.
    constexpr size_t sample = 13; // one in so many
    std::array<Colour, Palette().size()> sums{};
    std::array<float, Palette().size()> counts{};
    for (size_t i = 0; i < colours.size(); i += sample) {
        const size_t nearest = nearest_in(palette, colours[i]);
        sums[nearest] = sums[nearest] + colours[i];
        ++counts[nearest];
    }
    for (size_t i = 0; i < palette.size(); ++i)
        if (counts[i] > 0) palette[i] = sums[i] * (1 / counts[i]);
}

} // namespace

u16 to_texel(Colour colour) {
    const auto bits = [](float value) { return unsigned(std::lround(std::clamp(value, 0.0f, 1.0f) * (levels - 1))); };
    // Red is in the top five bits, and the lowest bit is set for any colour. A red of 0.5 becomes
    // 15.5, rounded to 16, so with no green or blue the texel is 0x8001.
    return u16(bits(colour.red) << 11 | bits(colour.green) << 6 | bits(colour.blue) << 1 | 1);
}

Bytes full_colour(const Picture& picture) {
    std::vector<u16> texels(picture.texels.size());
    dither(picture, [&](int x, int y, Colour wanted) {
        // `to_texel` and `rounded` have to round alike, or `dither` would make up for a difference
        // that the texel doesn't have.
        texels[size_t(y * picture.width + x)] = to_texel(wanted);
        return rounded(wanted);
    });
    Bytes bytes;
    for (const u16 texel : texels) put(bytes, texel);
    return bytes;
}

Bytes light_and_cover(const Mask& light, const Mask& cover) {
    Bytes bytes;
    // Both masks need the same size and values from 0 to 1, as more cover than 1 would spill into
    // the bits of the light. Light 0.5 and cover 1 give 0x8F.
    for (size_t i = 0; i < cover.cover.size(); ++i)
        bytes.push_back(u8(std::lround(light.cover[i] * 15) << 4 | std::lround(cover.cover[i] * 15)));
    return bytes;
}

Indexed indexed(const Picture& picture) {
    Palette palette = first_palette(picture.texels);
    for (int i = 0; i < 8; ++i) settle(palette, picture.texels);
    // Before dithering, so that the differences are measured from the colours that `to_texel` will
    // really store.
    for (Colour& colour : palette) colour = rounded(colour);
    Indexed result;
    result.texels.resize(picture.texels.size());
    dither(picture, [&](int x, int y, Colour wanted) {
        const size_t nearest = nearest_in(palette, wanted);
        result.texels[size_t(y * picture.width + x)] = u8(nearest);
        return palette[nearest];
    });
    for (const Colour& colour : palette) put(result.palette, to_texel(colour));
    return result;
}

Bytes halves(const std::vector<int>& levels) {
    Bytes texels;
    // The first of two texels takes the high half. The number of levels has to be even, and each
    // must be from 0 to 15.
    for (size_t i = 0; i < levels.size(); i += 2) texels.push_back(u8(levels[i] << 4 | levels[i + 1]));
    return texels;
}
Bytes grey(const Mask& mask) {
    std::vector<int> levels; // half the cover needs more than half the level
    // The level counts twice, as light and as cover, so its square should be the cover. A cover of
    // 0.5 gives level 11, and 11/15 squared is about 0.54.
    for (const float cover : mask.cover) levels.push_back(int(std::lround(std::sqrt(cover) * 15)));
    return halves(levels);
}

} // namespace cartridge::art
