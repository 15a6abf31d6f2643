/// How a voice works its way through a sound's data: over and over where it loops, and on into silence where it ends.
#pragma once

#include "game/sound/synthesizer/wave_table.hpp"

#include <algorithm>

namespace game {

union WaveReader {
    static constexpr s32 frame_samples = 16, frame_bytes = 9; // of ADPCM

    u8 bytes[52];
    Field<0x00, Ptr<u8>> decoder_state;
    Field<0x04, Ptr<u8>> loop_state;
    Field<0x08, s32> loop_start; // in samples
    Field<0x0C, s32> loop_end;
    Field<0x10, s32> loop_count; // how often the loop is still played; -1: for ever
    Field<0x14, Ptr<WaveTable>> wave;
    Field<0x18, s32> book_size;
    Field<0x1C, Callback<FetchRoutine>> fetch;
    Field<0x20, u32> fetch_state;
    Field<0x24, s32> position; // in samples
    Field<0x28, s32> used;     // samples of the frame that was decoded last
    Field<0x2C, u32> first;    // 1: begin with a fresh state
    Field<0x30, u32> next;     // the data to fetch next

    void start(Ptr<WaveTable> new_wave) const;
    void rewind() const;

    bool reaches_loop_end(s32 samples) const {
        return loop_count != 0 && loop_end < position + samples && loop_start >= 0 &&
               loop_start < loop_end; // an empty loop would never fill the request
    }
    void count_pass() const {
        if (loop_count != 0 && loop_count != -1) --loop_count;
    }
    s32 bytes_past_end(s32 wanted) const {
        return std::clamp(s32(next + wanted - (wave->data + wave->length)), 0, wanted);
    }

    /// Samples of the last frame that are still to be played.
    s32 left_over() const { return used ? frame_samples - used : 0; }
    /// From where frames were decoded to, with the last one before them, to where the samples go on.
    s32 skip_used(s32 place) const { return place + 2 * (used ? used : frame_samples); }
};
static_assert(fits(&WaveReader::decoder_state, &WaveReader::loop_state, &WaveReader::loop_start, &WaveReader::loop_end,
                   &WaveReader::loop_count, &WaveReader::wave, &WaveReader::book_size, &WaveReader::fetch,
                   &WaveReader::fetch_state, &WaveReader::position, &WaveReader::used, &WaveReader::first,
                   &WaveReader::next));

constexpr s32 frames_for(s32 samples) { return (samples + WaveReader::frame_samples - 1) / WaveReader::frame_samples; }

} // namespace game
