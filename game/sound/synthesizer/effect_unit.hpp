/// The game's one effect: what the voices send to it is mixed to mono and led through a delay line. It can be changed
/// to any of the cartridge's presets while the game runs.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"

namespace game {

union PhysicalVoice;

/// The bus that adds up the voices, with the effect that comes after it.
union EffectBus {
    u8 bytes[68];
    Field<0x08, Ptr<AudioCommand>> voices_end; // what follows in the list is for the effect and the output
    Field<0x14, s32> source_count;
    Field<0x18, s32> capacity;
    Field<0x1C, Ptr<Ptr<PhysicalVoice>>> sources;
    Field<0x20, Ptr<FxFilter>> effect;
    Array<0x24, Ptr<FxFilter>, 8> effects; // only the first is used
};
static_assert(fits(&EffectBus::voices_end, &EffectBus::source_count, &EffectBus::capacity, &EffectBus::sources,
                   &EffectBus::effect, &EffectBus::effects));

inline constexpr Global<0x80112CC8, EffectParameters> game_effect; // that the game begins with; room for 12 sections
inline constexpr Global<0x80112E50, s32> effect_preset_count;
inline constexpr GlobalArray<0x80112E54, Ptr<EffectParameters>, 10> effect_presets; // null ends them

// For a synthesizer without presets.
inline constexpr Global<0x80112EA0, EffectParameters> builtin_room_effect; // with room for 3 sections
inline constexpr Global<0x80112F08, EffectParameters> builtin_hall_effect; // 4
inline constexpr Global<0x80112F90, EffectParameters> builtin_echo_effect; // 1, as all that follow
inline constexpr Global<0x80112FB8, EffectParameters> builtin_chorus_effect;
inline constexpr Global<0x80112FE0, EffectParameters> builtin_flanger_effect;
inline constexpr Global<0x80113008, EffectParameters> builtin_plain_effect;

inline constexpr Global<0x8011CC40, double> preset_depth_scale;
inline constexpr Global<0x8011CD20, double> section_depth_scale;

/// What every preset uses. There is one resampler and one damping filter for all sections.
union EffectMemory {
    u8 bytes[24];
    Field<0x00, Ptr<DelaySection>> sections;
    Field<0x04, Ptr<s16>> line;
    Field<0x08, Ptr<TapResampler>> resampler;
    Field<0x0C, Ptr<u8>> resampler_state;
    Field<0x10, Ptr<LowpassFilter>> lowpass;
    Field<0x14, Ptr<u8>> lowpass_state;
};
static_assert(fits(&EffectMemory::sections, &EffectMemory::line, &EffectMemory::resampler,
                   &EffectMemory::resampler_state, &EffectMemory::lowpass, &EffectMemory::lowpass_state));
inline constexpr Global<0x801C7040, EffectMemory> effect_memory;

// --- presets ---------------------------------------------------------------------------------------------------------

/// Loads a preset between two frames; what still echoed falls silent. 1 when there is no such preset, else 0.
s32 synth_set_fx_preset(s32 preset);
GUEST_ROUTINE(0x800E8380, synth_set_fx_preset);
void fx_load_preset(Ptr<EffectParameters> parameters);
GUEST_ROUTINE(0x800E8000, fx_load_preset);
s32 fx_presets_max_sections();
GUEST_ROUTINE(0x800E82F8, fx_presets_max_sections);
s32 fx_presets_max_length();
GUEST_ROUTINE(0x800E833C, fx_presets_max_length);

/// Changes one value of a section, as change_section does.
s32 fx_set_section_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value);
GUEST_ROUTINE(0x800EAAC0, fx_set_section_param);

// --- creation --------------------------------------------------------------------------------------------------------

Ptr<FxFilter> synth_alloc_fx(s32 slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800E7E68, synth_alloc_fx);
void fx_new_presets(Ptr<Ptr<FxFilter>> slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800E7EB8, fx_new_presets);

// --- a sub-frame -----------------------------------------------------------------------------------------------------

/// Pulls the voices and leaves in the aux buffers what the effect makes of them.
BusPull fx_pull;
GUEST_ROUTINE(0x800EA7B0, fx_pull);

// Between the delay line, which is a ring, and the microcode's memory.
Ptr<AudioCommand> fx_save_block(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800EAFE8, fx_save_block);
Ptr<AudioCommand> fx_load_block(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800EAEC0, fx_load_block);
Ptr<AudioCommand> fx_load_modulated(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800EACB0, fx_load_modulated);
Ptr<AudioCommand> fx_filter_block(Ptr<LowpassFilter> lowpass, s32 place, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800EB100, fx_filter_block);

} // namespace game
