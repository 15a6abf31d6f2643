/// The sound driver: plays songs and effects on the synthesizer's voices. This is its state, how it is set up, and its
/// part of the audio thread.
#pragma once

#include "game/sound/audio_manager.hpp"
#include "game/sound/driver/records.hpp"
#include "game/sound/synthesizer/voices.hpp"
#include "game/system/frame_scheduler.hpp"

namespace game {

/// What other threads want done between two ticks.
union DriverCommand {
    enum Kind : u8 { pause, resume, set_preset };
    u8 bytes[8];
    Field<0, u8> kind;
    Field<4, u32> value; // a handle, or the preset
};

union SoundDriver {
    static constexpr s32 voiceless_channels = 4; // the first ones, for the master streams of songs

    u8 bytes[100];
    Inner<0x00, SynthClient> client;
    Field<0x14, s32> channel_count;
    Field<0x18, Ptr<VirtualVoice>> voices;
    Field<0x1C, Ptr<SoundChannel>> channels;
    Field<0x20, Ptr<SoundChannel>> channels_with_voice;
    Field<0x24, s32> tick_rate;   // in a second
    Field<0x28, s32> tick_length; // in microseconds
    Field<0x2C, u16> song_master_volume;
    Field<0x2E, u16> effect_master_volume;
    Field<0x30, u32> next_handle;
    Field<0x34, u32> random_state;
    Field<0x38, Ptr<SoundBank>> next_bank; // for the next start only
    Field<0x3C, Ptr<SoundBank>> default_bank;
    Field<0x40, u32> songs_change_preset;
    Field<0x44, s32> preset;
    Field<0x48, Ptr<EffectTable>> default_effects;
    Field<0x4C, Ptr<EffectTable>> next_effects;
    Field<0x50, Callback<void(u32 handle, u8 marker, u16 value)>> marker_callback;
    Field<0x54, s32> ring_read;
    Field<0x58, s32> ring_write;
    Field<0x5C, s32> ring_size;
    Field<0x60, Ptr<DriverCommand>> ring;
};
static_assert(fits(&SoundDriver::client, &SoundDriver::channel_count, &SoundDriver::voices, &SoundDriver::channels,
                   &SoundDriver::channels_with_voice, &SoundDriver::tick_rate, &SoundDriver::tick_length,
                   &SoundDriver::song_master_volume, &SoundDriver::effect_master_volume, &SoundDriver::next_handle,
                   &SoundDriver::random_state, &SoundDriver::next_bank, &SoundDriver::default_bank,
                   &SoundDriver::songs_change_preset, &SoundDriver::preset, &SoundDriver::default_effects,
                   &SoundDriver::next_effects, &SoundDriver::marker_callback, &SoundDriver::ring_read,
                   &SoundDriver::ring_write, &SoundDriver::ring_size, &SoundDriver::ring));
inline constexpr Global<0x801220E0, SoundDriver> sound_driver;

/// All channels, for loops.
struct SoundChannels {
    Ptr<SoundChannel> begin() const { return sound_driver->channels; }
    Ptr<SoundChannel> end() const { return begin() + sound_driver->channel_count; }
};

inline constexpr s32 default_priority = -1;             // of an effect: that of its table
enum SoundKinds : u32 { of_effects = 1, of_songs = 2 }; // bits

// --- set-up ----------------------------------------------------------------------------------------------------------

void snd_driver_setup(Ptr<SoundConfig> config);
GUEST_ROUTINE(0x800E3DD0, snd_driver_setup);
s32 snd_driver_init(Ptr<SoundConfig> config); // returns how much of the heap is used
GUEST_ROUTINE(0x800E424C, snd_driver_init);
void snd_ring_create(s32 size);
GUEST_ROUTINE(0x800E5344, snd_ring_create);
void snd_channel_reset(Ptr<SoundChannel> channel);
GUEST_ROUTINE(0x800E694C, snd_channel_reset);

// What has been read from the cartridge is made ready for use, once. The first bank and the first table become the
// default ones.
inline constexpr Global<0x8011CBF8, double> tuning_scale;
void snd_bank_setup(Ptr<SoundBank> bank, CartridgeOffset samples);
GUEST_ROUTINE(0x800E4DC4, snd_bank_setup);
void snd_effects_setup(Ptr<EffectTable> table);
GUEST_ROUTINE(0x800E4F8C, snd_effects_setup);

/// Whether so many records from there on lie in the room of a bank or a song. Nothing else is written to.
template <class T, class Owner> bool belongs_to(Ptr<T> first, Ptr<Owner> owner, s32 count = 1) {
    return first.address - owner.address <= Owner::room - u32(count) * sizeof(T);
}

// --- on the audio thread ---------------------------------------------------------------------------------------------

/// Hears of each frame of sound from the moment on when the reset button is pressed: first `reset`, then `frame`, with
/// the number of frames since. Before that it hears nothing, as the game's own hook ends all sound after so many
/// frames.
enum class FrameEvent : u32 { frame = 1, reset = 2 };
using FrameHook = Callback<void(FrameEvent event, u8 frames)>;

inline constexpr Global<0x80112B80, u8> frames_since_reset; // 0 before it
inline constexpr Global<0x80112B83, u8> audio_running;
inline constexpr Global<0x80112B84, FrameHook> frame_hook;
inline constexpr Global<0x80112B88, AudioCallbacks> driver_callbacks; // the three that follow

void snd_thread_setup();
GUEST_ROUTINE(0x800E3E94, snd_thread_setup);
void snd_thread_wait();
GUEST_ROUTINE(0x800E3EF8, snd_thread_wait);
void snd_task_run(Ptr<AudioTask> request);
GUEST_ROUTINE(0x800E3F88, snd_task_run);

void snd_set_audio_callbacks(Ptr<AudioCallbacks> callbacks);
GUEST_ROUTINE(0x800E504C, snd_set_audio_callbacks);
void snd_set_frame_hook(FrameHook hook);
GUEST_ROUTINE(0x800E4050, snd_set_frame_hook);
/// Fades everything out when the reset button is pressed, and then ends the sound.
void snd_reset_hook(FrameEvent event, u8 frames);
GUEST_ROUTINE(0x800E4090, snd_reset_hook);

} // namespace game
