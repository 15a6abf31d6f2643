/*
 * Opens the shared synthesizer with the effect its configuration names. synth_init_plain sets the
 * two global pointers, each only while it is null, and then hands over to synth_new_plain. That
 * builds everything without an effect first and puts the effect behind it through
 * synth_alloc_fx_plain and fx_new_builtin, which need the effect bus to exist.
 */
#include "game/sound/unused_library/plain_synthesizer.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/unused_library/effect.hpp"

namespace game {

void synth_init_plain(Ptr<Synthesizer> globals, Ptr<SynthConfig> config) {
    if (audio_globals) return;
    audio_globals = globals;
    if (synthesizer) return;
    synthesizer = globals;
    synth_new_plain(config);
}

void synth_new_plain(Ptr<SynthConfig> config) {
    const EffectKind effect = config->effect;
    // synth_new must see no effect here, or it would make one of its own. The kind is put back
    // before synth_alloc_fx_plain, as builtin_parameters reads it from the same configuration.
    config->effect = EffectKind::none;
    synth_new(config);
    config->effect = effect;
    if (effect == EffectKind::none) return;
    synthesizer->effect_bus->effect = synth_alloc_fx_plain(0, config, config->heap);
    synthesizer->main_bus->pull = callback<fx_pull>;
}

Ptr<FxFilter> synth_alloc_fx_plain(s32 slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    const Ptr<Ptr<FxFilter>> slots = synthesizer->effect_bus->effects;
    // The new filter is written into the bus's table at this place, from where the next line reads
    // it back.
    fx_new_builtin(slots + slot, config, heap);
    return slots[slot];
}

// A kind without a case of its own gets the plain effect.
static Ptr<EffectParameters> builtin_parameters(const SynthConfig& config) {
    switch (config.effect) {
    case EffectKind::room: return builtin_room_effect;
    case EffectKind::hall: return builtin_hall_effect;
    case EffectKind::chorus: return builtin_chorus_effect;
    case EffectKind::flanger: return builtin_flanger_effect;
    case EffectKind::echo: return builtin_echo_effect;
    case EffectKind::custom: return config.custom_effect;
    default: return builtin_plain_effect;
    }
}

void fx_new_builtin(Ptr<Ptr<FxFilter>> slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap) {
    const auto effect = allocate<FxFilter>(heap);
    *slot = effect;
    effect->source = 0;
    effect->set_param = callback<audio_fx_set_param>;
    create_effect(effect, builtin_parameters(*config), config->output_rate, preset_depth_scale, lowpass_scale, heap);
}

extern const std::span<const RoutineEntry> plain_synthesizer_routines{
    routines<synth_init_plain, synth_new_plain, synth_alloc_fx_plain, fx_new_builtin>};

} // namespace game
