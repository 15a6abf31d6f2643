/// A frame of sound: the list of commands that has the audio microcode make its samples, sub-frame by sub-frame.
#pragma once

#include "game/sound/synthesizer/synthesizer.hpp"

namespace game {

/// Serves the client and writes the list for that many samples. Tells the number of commands: none without a client.
Ptr<AudioCommand> audio_frame(Ptr<AudioCommand> list, Ptr<s32> command_count, u32 output, s32 samples);
GUEST_ROUTINE(0x800EBA50, audio_frame);

BusPull output_pull; // all of a sub-frame, to the output
GUEST_ROUTINE(0x800EBD40, output_pull);
BusPull main_bus_pull;
GUEST_ROUTINE(0x800EBDE0, main_bus_pull);
BusPull aux_bus_pull; // the voices
GUEST_ROUTINE(0x800E8F20, aux_bus_pull);

void pvoices_collect(); // the released ones
GUEST_ROUTINE(0x800EBBFC, pvoices_collect);

} // namespace game
