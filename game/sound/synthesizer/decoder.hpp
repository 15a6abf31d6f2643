/// The first stage of a voice: it fetches a sound's data from the cartridge and has the microcode decode it.
#pragma once

#include "game/sound/synthesizer/physical_voice.hpp"

namespace game {

/// Does what a change means for the sound's data. Always 0.
s32 decoder_param(Ptr<PhysicalVoice> voice, SoundChange change, u32 value);
GUEST_ROUTINE(0x800EA2F8, decoder_param);
s32 decoder_param_entry(Ptr<PhysicalVoice> voice, SoundChange change, u32 value);
GUEST_ROUTINE(0x800EA78C, decoder_param_entry);

/// Leaves in `place` where the samples begin.
Ptr<AudioCommand> decoder_pull(Ptr<PhysicalVoice> voice, Ptr<s16> place, s32 samples, Ptr<AudioCommand> end);
GUEST_ROUTINE(0x800E9EB0, decoder_pull);
/// Fetches data to `input` and decodes it to `output`, where the last frame's samples come first.
Ptr<AudioCommand> decoder_chunk(Ptr<AudioCommand> end, Ptr<PhysicalVoice> voice, s32 samples, s32 bytes, s16 output,
                                s32 input, u32 continuation);
GUEST_ROUTINE(0x800EA484, decoder_chunk);

} // namespace game
