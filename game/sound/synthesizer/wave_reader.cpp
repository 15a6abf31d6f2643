/*
 * Puts a reader at the beginning of a sound: `start` takes over a new wave with its loop, `rewind`
 * goes back in the current one and makes the decoder begin afresh.
 */
#include "game/sound/synthesizer/wave_reader.hpp"
#include "game/sound/synthesizer/heap.hpp"

namespace game {

void WaveReader::start(Ptr<WaveTable> new_wave) const {
    wave = new_wave;
    position = 0;
    next = new_wave->data;
    const Ptr<WaveLoop> loop = new_wave->loop;
    if (new_wave->kind == WaveKind::adpcm) {
        // Only whole frames count: 100 bytes become 99, or 11 frames.
        new_wave->length = new_wave->length / frame_bytes * frame_bytes;
        book_size = new_wave->book->order * new_wave->book->predictors * 16;
        if (loop) audio_byte_copy(loop->state, loop_state, 32);
    } else if (new_wave->kind != WaveKind::raw) {
        return;
    }
    loop_start = loop ? loop->start.value() : 0;
    loop_end = loop ? loop->end.value() : 0;
    loop_count = loop ? loop->count.value() : 0;
}

void WaveReader::rewind() const {
    used = 0;
    first = 1;
    position = 0;
    const Ptr<WaveTable> current = wave;
    if (!current) return;
    next = current->data;
    // Passes already played have lowered the count, so it is fetched again.
    if (current->kind <= WaveKind::raw && current->loop && is_usable(current->loop.value()))
        loop_count = current->loop->count;
}

} // namespace game
