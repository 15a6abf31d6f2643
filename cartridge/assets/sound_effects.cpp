#include "cartridge/sound/blocks.hpp"
#include "cartridge/sound/notation.hpp"
#include "game/sound/driver/records.hpp"

#include <map>

namespace cartridge {

// Envelopes: as the sample goes, one for what hums until it is told to stop, and one for what is there by and by.
static constexpr Envelope natural{1, 127, 0, 127, 0, 127, 30}, humming{1, 0, 6, 127, 0, 127, 12},
    slowly{1, 0, 60, 127, 0, 127, 30};

struct SoundEffect {
    std::vector<u16> numbers; // by which the game asks for it
    s32 priority;
    std::vector<Part> parts; // that sound together
};

static Part part(MakeWave* wave, const Envelope& envelope, u8 volume, const char* notes) {
    return {{.name = "sound effect", .wave = wave, .envelope = envelope, .volume = volume}, notes};
}

/// By two voices: for sounds that the game asks for softly.
static std::vector<Part> twice(const Part& part) { return {part, part}; }

static const SoundEffect effects[]{
    // Menus: notes of the title's own chords.
    {{49}, 90, twice(part(click, natural, 127, "a4/16 r/8"))},                                // move, back
    {{124}, 90, {part(mallet, natural, 127, "a4/32 d5/4 r/2")}},                              // confirm
    {{119}, 90, {part(mallet, natural, 114, "d4/32 f a d5/4 r/2")}},                          // open
    {{120}, 90, {part(mallet, natural, 114, "d5/32 a4 f d/4 r/2")}},                          // close
    {{96}, 95, {part(beep, {1, 0, 1, 127, 0, 127, 4}, 84, "(a4/16 r/32 e/16 r/32)*2 r/16")}}, // alarm
    {{44}, 80, {part(mallet, natural, 120, "d4/32 a d5 a/4 r/2")}},                           // something found

    // Steps: right foot, left foot.
    {{0, 2, 4, 6, 8, 10, 12, 14, 16, 18, 20, 22, 24, 26}, 20, {part(scuff, natural, 110, "c4/8 r/16")}},
    {{1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 23, 25, 27}, 20, {part(scuff, natural, 110, "b3/8 r/16")}},

    // Shots: hand gun, repeater, scatter gun, launcher, quiet gun; then those of enemies and turrets.
    {{28}, 75, {part(hand_gun_shot, natural, 127, "c4/2 r/8")}},
    {{29}, 75, {part(repeater_shot, natural, 120, "c4/4 r/8")}},
    {{30}, 75, {part(scatter_gun_shot, natural, 127, "c4/1 r/8")}},
    {{31, 62}, 75, {part(launch, natural, 127, "c4/1 r/8")}},
    {{34}, 75, {part(quiet_shot, natural, 92, "c4/4 r/8")}},
    {{32}, 72, {part(hand_gun_shot, natural, 118, "a3/2 r/8")}},
    {{33}, 72, {part(repeater_shot, natural, 118, "a3/4 r/8")}},
    {{55}, 70, {part(gunshot, natural, 127, "c4/2 r/8")}},
    // An empty weapon; a magazine comes out, goes in, falls down; casings.
    {{72}, 60, {part(latch, natural, 112, "a4/8 r/8")}},
    {{40}, 60, {part(magazine, natural, 100, "f4/4 r/8")}},
    {{41}, 60, {part(magazine, natural, 122, "c4/4 r/8")}},
    {{93}, 40, {part(latch, natural, 108, "e4/4 r/8")}},
    {{77}, 30, twice(part(casings, natural, 110, "c4/4 r/8"))},
    {{82}, 30, twice(part(thick_casing, natural, 110, "c4/4 r/8"))},
    {{53, 54}, 60, {part(impact, natural, 122, "c4/4 r/8")}},
    // Shots that hit stone, earth, wood, iron.
    {{65}, 60, {part(impact, natural, 116, "f4/4 r/8"), part(click, natural, 120, "f3/16 r/8")}},
    {{66}, 60, {part(impact, natural, 116, "f3/4 r/8")}},
    {{67}, 60, {part(impact, natural, 122, "c4/4 r/8"), part(latch, natural, 100, "d3/8 r/8")}},
    {{69}, 60, {part(latch, natural, 122, "b4/4 r/8"), part(mallet, natural, 100, "g5/8 r/8")}},
    // Blasts, near and far.
    {{84, 85, 86, 87, 88, 89}, 75, {part(blast, natural, 127, "c4/1 r/2")}},
    {{78}, 40, {part(latch, natural, 104, "a4/8 r/16")}}, // something thrown touches the ground

    // Voices. Who is hurt cries out, each time another way; enemies call when they see somebody.
    {{125, 128}, 70, {part(outcry, natural, 106, "c4/4 r/8")}},
    {{126, 129}, 70, {part(outcry, natural, 106, "b3/4 r/8")}},
    {{127, 130}, 70, {part(outcry, natural, 106, "d4/4 r/8")}},
    {{137, 138}, 70, {part(grunt, natural, 113, "g3/4 r/8")}},
    {{141, 145, 149, 153, 157}, 65, {part(grunt, natural, 110, "c4/4 r/8")}},
    {{142, 146, 150, 154}, 65, {part(grunt, natural, 110, "d4/4 r/8")}},
    {{143, 147, 151}, 65, {part(grunt, natural, 110, "a3/4 r/8")}},
    {{148, 152, 156}, 65, {part(groan, natural, 106, "e4/4 r/8")}},
    {{144}, 65, {part(groan, natural, 106, "g4/4 r/8")}}, // hit on the head
    {{133}, 60, {part(call, natural, 106, "c4/4 r/8")}},
    {{134}, 60, {part(call, natural, 106, "d4/8 f/4 r/8")}},
    {{135}, 60, {part(call, natural, 110, "f4/4 r/8")}},
    {{136}, 60, {part(call, natural, 110, "a#3/8 d4/4 r/8")}},
    {{132}, 60, {part(call, natural, 106, "c4/8. c/8 e/4 r/8")}}, // to the others
    // Opponents, when they attack and when they fall.
    {{139, 160, 161, 162, 163, 164}, 70, {part(call, natural, 113, "g3/4 r/8")}},
    {{140, 155, 165, 166, 167, 168, 169, 170, 171}, 70, {part(groan, natural, 113, "c4/2 r/4")}},

    // Machines. Doors have a motor, and the latch before it or behind it.
    {{60, 178}, 15, {part(hinge, {1, 0, 20, 127, 0, 127, 30}, 70, "d2/1 r/8")}},
    {{105, 176, 177}, 50, {part(hinge, humming, 84, "f2/8 g/2 f/8 r/8")}},
    // Doors on hinges, light and heavy, and such that rise.
    {{45},
     50,
     {part(latch, natural, 112, "e4/8 r/16"), part(hinge, {1, 0, 3, 127, 0, 127, 12}, 64, "r/16 c3/8 d/8 c/8 r/8")}},
    {{35},
     50,
     {part(latch, natural, 122, "b3/8 r/16"), part(hinge, {1, 0, 4, 127, 0, 127, 14}, 78, "r/8 e3/4 f/4 e/8 r/8")}},
    {{46}, 50, {part(impact, natural, 104, "a4/8 r/8"), part(latch, natural, 112, "r/32 e4/8 r/8")}},
    {{37}, 50, {part(impact, natural, 118, "c4/4 r/8"), part(latch, natural, 122, "r/32 a3/4 r/8")}},
    {{50, 102}, 50, {part(latch, natural, 122, "f3/8 r/8"), part(hinge, humming, 84, "r/16 d2/2 e/2 r/8")}},
    {{51, 103, 104}, 50, {part(impact, natural, 118, "f3/4 r/8"), part(latch, natural, 118, "r/32 d3/4 r/8")}},
    // Glass, sparks, a beam that burns, and the engine of what flies.
    {{92},
     60,
     {part(mallet, natural, 110, "g5/32 d5 f5 c5/16 g5/32 e5/8 r/4"),
      part(click, natural, 127, "g5/32 d5 r/32 f#5 r/8")}},
    {{181, 182}, 30, {part(click, natural, 120, "g5/32 r/32 d5/32 f5 r/8"), part(scuff, natural, 96, "b4/16 r/8")}},
    {{179}, 70, {part(beep, {1, 0, 2, 127, 0, 127, 6}, 76, "b4/16 a/16 r/16"), part(scuff, natural, 118, "f4/4 r/8")}},
    {{116}, 60, {part(hinge, humming, 96, "(d2/16 f/16)*120 r/8")}},
    {{38}, 50, {part(latch, natural, 120, "c4/4"), part(hinge, humming, 84, "r/16 f2/8 g/2 r/8")}},
    {{39}, 50, {part(hinge, humming, 84, "g2/2 f/8 r/8"), part(latch, natural, 124, "r/2 r/8 a3/4")}},
    // A throw, a hand on the ground, and what burns whom it touches.
    {{95}, 50, {part(throwing, natural, 110, "c4/4 r/8")}},
    {{52}, 20, {part(hand, natural, 100, "c4/8 r/8")}},
    {{174}, 70, {part(shock, natural, 100, "c4/4 r/8")}},

    // What places sound like. The game stops what goes on.
    {{100}, 10, {part(wind, slowly, 80, "c4/~")}},
    {{101}, 10, {part(hum, slowly, 44, "a1/~")}},
    {{113}, 10, {part(water, slowly, 76, "c4/~")}},
    {{111}, 10, {part(drips, natural, 110, "c4/1 r/8")}},
    {{112}, 10, {part(owl, natural, 110, "c4/1. r/8")}},
    {{172}, 10, {part(bubbles, natural, 110, "c4/2 r/8")}},
};

/// All that the game asks for and that has no sound of its own yet.
static const SoundEffect plain{{}, 10, {part(click, natural, 90, "d4/16 r/8")}};

/// The first part of an effect starts the others, which come behind the sounds that the game knows.
Bytes effect_table() {
    using game::EffectTable, game::EffectEntry;
    constexpr u16 count = 200;
    std::map<u16, const SoundEffect*> by_number;
    for (const SoundEffect& effect : effects)
        for (const u16 number : effect.numbers) by_number[number] = &effect;

    struct Stream {
        Bytes bytes;
        s32 priority;
    };
    std::vector<Stream> extra;
    std::map<const SoundEffect*, Stream> streams;
    const auto stream_of = [&](const SoundEffect& effect) -> const Stream& {
        const auto [place, is_new] = streams.try_emplace(&effect);
        if (!is_new) return place->second;
        std::vector<u16> companions;
        for (size_t i = 1; i < effect.parts.size(); ++i) {
            companions.push_back(u16(count + extra.size()));
            extra.push_back({compile_effect(effect.parts[i], {}), effect.priority});
        }
        return place->second = {compile_effect(effect.parts[0], companions), effect.priority};
    };
    std::vector<const Stream*> all;
    for (u16 number = 0; number < count; ++number)
        all.push_back(&stream_of(by_number.contains(number) ? *by_number[number] : plain));
    for (const Stream& stream : extra) all.push_back(&stream);

    Block table;
    table.bytes.resize(sizeof(EffectTable) + all.size() * sizeof(EffectEntry));
    table.set(0, &EffectTable::stream_count, all.size());
    table.set(0, &EffectTable::effect_count, count);
    std::map<const Stream*, u32> places;
    for (size_t i = 0; i < all.size(); ++i) {
        const u32 entry = u32(sizeof(EffectTable) + i * sizeof(EffectEntry));
        const auto [place, is_new] = places.try_emplace(all[i]);
        if (is_new) place->second = table.put(all[i]->bytes);
        table.set(entry, &EffectEntry::notes, place->second);
        table.set(entry, &EffectEntry::priority, u32(all[i]->priority));
    }
    table.set(0, &EffectTable::instruments, table.align(2));
    for (u16 wave = 0; wave < std::size(effect_waves); ++wave) table.put(wave);
    return table.bytes;
}

} // namespace cartridge
