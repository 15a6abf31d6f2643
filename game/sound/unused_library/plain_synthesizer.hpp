/// The game's synthesizer with an effect that its configuration names, as the library's has it. The game creates its
/// own with presets instead.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"

namespace game {

void synth_init_plain(Ptr<Synthesizer> globals, Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800EB1A0, synth_init_plain);
void synth_new_plain(Ptr<SynthConfig> config);
GUEST_ROUTINE(0x800EB7E0, synth_new_plain);
Ptr<FxFilter> synth_alloc_fx_plain(s32 slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800EBD90, synth_alloc_fx_plain);
void fx_new_builtin(Ptr<Ptr<FxFilter>> slot, Ptr<SynthConfig> config, Ptr<AudioHeap> heap);
GUEST_ROUTINE(0x800E8FC0, fx_new_builtin);

} // namespace game
