/*
 * Writes the settings of delay effects into the synthesizers' own records. The first fill turns a
 * list of sections, with levels as fractions, into one effect's header and its consecutive section
 * records; the second uses it to give each builtin effect its length and sections.
 */
#include "cartridge/sound/delay_effects.hpp"

namespace cartridge {

using namespace game;

void fill(const EffectParameters& effect, s32 length, std::initializer_list<DelaySection> sections) {
    // Makes 1.0 into 0x7FFF and cuts off the rest, so 0.5 becomes 16383.
    constexpr auto fixed = [](double part) { return s32(part * 0x7FFF); };
    effect.section_count = s32(sections.size());
    effect.length = length;
    // The records lie one after another, and nothing here checks their number: there must be room
    // for as many as the list has.
    Ptr<SectionParameters> parameters = effect.sections();
    for (const DelaySection& section : sections) {
        parameters->input_tap = section.input_tap;
        parameters->output_tap = section.output_tap;
        parameters->feedback = fixed(section.feedback);
        parameters->feed_forward = fixed(section.feed_forward);
        parameters->gain = fixed(section.gain);
        parameters->modulation_rate = section.modulation_rate;
        parameters->modulation_depth = section.modulation_depth;
        parameters->cutoff = fixed(section.damping);
        ++parameters;
    }
}

void fill(const BuiltinEffects& effects) {
    // Each section goes on with what the one before put out. Fed forward as much as back, but for the sign, it adds
    // echoes without favouring any tone.
    fill(*effects.room, 2400,
         {{0, 600, 0.5, -0.5, 0.3}, {600, 1400, 0.45, -0.45, 0.3}, {1400, 2000, 0.4, -0.4, 0.3, 0, 0, 0.4}});
    // Each section takes its input where the one before has its output, and only the last is
    // damped. The line is longer than the last tap, here 9600 against 8800.
    fill(*effects.hall, 9600,
         {{0, 1400, 0.7, -0.7, 0.25},
          {1400, 3400, 0.65, -0.65, 0.25},
          {3400, 6200, 0.6, -0.6, 0.25},
          {6200, 8800, 0.55, -0.55, 0.25, 0, 0, 0.6}});
    // The sixth and seventh numbers are the modulation's rate and depth. Chorus and flanger have
    // them; the others leave them at 0.
    fill(*effects.chorus, 1200, {{0, 800, 0, 0, 0.9, 600, 4000}});
    fill(*effects.flanger, 600, {{0, 240, 0.5, 0, 0.8, 800, 1500}});
    fill(*effects.echo, 6000, {{0, 5600, 0.4, 0, 0.6, 0, 0, 0.3}});
    fill(*effects.plain, 400, {{0, 200, 0, 0, 0.5}});
}

} // namespace cartridge
