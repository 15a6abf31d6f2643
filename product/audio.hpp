/// The game's sound on its way out: the buffers it hands over go through one queue to the host's sound device.
#pragma once

#include "guest/memory.hpp"

union SDL_Event;

namespace kestrun {

void init_audio();

/// Opens the device for a rate; what the old one still had to play is lost. Waits for it for a second at most.
void set_frequency(u32 frequency);

/// To be told of all events, so that a lost device is noticed.
void handle_audio_event(const SDL_Event& event);

/// To be called now and then by the thread that fetches events: when the device was lost or there was none, the sound
/// soon goes on with the one that plays by default now.
void replace_lost_device();

/// Plays samples after those that still wait, left and right in turn. Dropped while there is no device.
void queue_samples(guest::Ptr<s16> samples, u32 count);

/// How many stereo frames wait to be played.
u32 get_frames_remaining();

/// The console's status word as the game's sound manager reads it: bit 31 is set while two buffers or more are waiting.
u32 get_audio_status();

/// Ends the sound before the program ends or shows its last message.
void pause_audio();

/// Lets the sound fade out while the game stands still, and in again when it goes on.
void set_sound_paused(bool paused);

} // namespace kestrun
