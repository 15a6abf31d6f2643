/// The library's effect: a delay line that is a filter between the aux bus and the main one.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"
#include "game/sound/unused_library/filter.hpp"

namespace game {

inline constexpr Global<0x801133F0, EffectParameters> room_effect;   // with room for 3 sections
inline constexpr Global<0x80113458, EffectParameters> hall_effect;   // 4
inline constexpr Global<0x80113508, EffectParameters> chorus_effect; // 1, as all that follow
inline constexpr Global<0x80113530, EffectParameters> flanger_effect;
inline constexpr Global<0x801134E0, EffectParameters> echo_effect;
inline constexpr Global<0x80113558, EffectParameters> plain_effect;

union EffectConstants {
    u8 bytes[16];
    Field<0x00, double> lowpass_scale;
    Field<0x08, double> depth_scale;
};
inline constexpr Global<0x8011CE50, EffectConstants> effect_constants;

// --- routines --------------------------------------------------------------------------------------------------------

/// Makes an effect with just the memory that it needs.
void create_effect(Ptr<FxFilter> effect, Ptr<EffectParameters> parameters, s32 output_rate, double depth_scale,
                   double damping_scale, Ptr<AudioHeap> heap);

void audio_fx_create(Ptr<FxFilter> effect, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800EFB34, audio_fx_create);
FilterChange audio_fx_source_param;
GUEST_ROUTINE(0x800F2344, audio_fx_source_param);
FilterPull audio_fx_pull;
GUEST_ROUTINE(0x800F1FD0, audio_fx_pull);

/// Changes one value of a section; see change_section.
s32 audio_fx_set_param(Ptr<FxFilter> effect, s32 number, Ptr<s32> value);
GUEST_ROUTINE(0x800F2358, audio_fx_set_param);

Ptr<AudioCommand> audio_lowpass_commands(Ptr<LowpassFilter> lowpass, s32 place, s32 samples, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F2A40, audio_lowpass_commands);

// Between the delay line, which is a ring, and the microcode's memory.
Ptr<AudioCommand> audio_delay_save(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F28D0, audio_delay_save);
Ptr<AudioCommand> audio_delay_load(Ptr<FxFilter> effect, Ptr<s16> position, s32 place, s32 samples,
                                   Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F2760, audio_delay_load);
Ptr<AudioCommand> audio_delay_output_tap(Ptr<FxFilter> effect, Ptr<DelaySection> section, s32 place, s32 samples,
                                         Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800F2548, audio_delay_output_tap);

} // namespace game
