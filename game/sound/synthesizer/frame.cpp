/*
 * Runs the due client first, so that its changes are known, and then builds the command list one
 * sub-frame at a time. Each sub-frame is a chain of pulls: the output asks the main bus, the main
 * bus calls the pull that was installed at creation, and the aux bus gathers the voices. A stage
 * appends at the end pointer it is given and returns the new one, which the next stage must go on
 * from. The synthesizer's clock moves on after each sub-frame, and released voices become free
 * after the last.
 */
#include "game/sound/synthesizer/frame.hpp"
#include "game/sound/synthesizer/effect_unit.hpp"
#include "game/sound/synthesizer/physical_voice.hpp"

#include <algorithm>

namespace game {

static void serve(Ptr<SynthClient> client, s32 samples) {
    // A client may be due several times within a frame. It is called until its next time lies at
    // or behind the frame's end.
    while (client->next_time - synthesizer->time < samples) {
        synthesizer->client_time = client->next_time & ~15;
        client->next_time += std::max(1, time_to_samples(client->serve(client))); // time always goes on
    }
    synthesizer->client_time &= ~15;
}

/// What a sub-frame's voices leave free of its share of the list.
static s32 commands_behind_voices() {
    constexpr s32 for_buses = 16, for_a_section = 16;
    const Ptr<FxFilter> effect = synthesizer->effect_bus->effect;
    return for_buses + (effect ? for_a_section * effect->section_count : 0);
}

Ptr<AudioCommand> audio_frame(Ptr<AudioCommand> list, Ptr<s32> command_count, u32 output, s32 samples) {
    *command_count = 0;
    if (!synthesizer->clients) return list;
    serve(synthesizer->clients, samples);

    const s32 sub_frames = (samples + sub_frame_samples - 1) / sub_frame_samples;
    Ptr<AudioCommand> end = list;
    for (s32 i = 1; samples > 0; ++i) {
        // Sub-frame i may fill the list up to i shares of its capacity, so room that one leaves
        // goes to the next. With 3000 commands, 3 sub-frames and an effect of two sections, the
        // first one's voices end at 1000 - 48 = 952.
        if (const s32 capacity = synthesizer->list_capacity)
            synthesizer->effect_bus->voices_end = list + capacity * i / sub_frames - commands_behind_voices();
        const s32 piece = std::min(samples, sub_frame_samples);
        synthesizer->output = output;
        end = output_pull(synthesizer->time, end);
        samples -= piece;
        // Left and right samples of 16 bits take four bytes together.
        output += 4 * piece;
        synthesizer->time += piece;
    }
    *command_count = end - list;
    pvoices_collect();
    return end;
}

Ptr<AudioCommand> output_pull(s32 time, Ptr<AudioCommand> end) {
    end = main_bus_pull(time, end);
    return append(end, {audio::interleave(),
                        audio::save(synth_buffers::first_work, 2 * synth_buffers::size, synthesizer->output)});
}

Ptr<AudioCommand> main_bus_pull(s32 time, Ptr<AudioCommand> end) {
    using namespace synth_buffers;
    end = append(end, {audio::clear(main_left, 2 * size)});
    end = synthesizer->main_bus->pull(time, end);
    // This has to follow the pull, which fills the aux buffers.
    return append(end, {audio::mix(0x7FFF, aux_left, main_left), audio::mix(0x7FFF, aux_right, main_right)});
}

Ptr<AudioCommand> aux_bus_pull(s32 time, Ptr<AudioCommand> end) {
    const Ptr<EffectBus> bus = synthesizer->effect_bus;
    end = append(end, {audio::clear(synth_buffers::aux_left, 2 * synth_buffers::size)});
    for (s32 i = 0; i < bus->source_count; ++i) end = pvoice_pull(bus->sources[i], time, end);
    return end;
}

void pvoices_collect() {
    while (const Ptr<ListNode> voice = synthesizer->released_voices->next) {
        // Unlinking comes first, because linking overwrites the links it needs.
        list_unlink(voice);
        list_link_after(voice, synthesizer->free_voices);
    }
}

extern const std::span<const RoutineEntry> audio_frame_routines{
    routines<audio_frame, output_pull, main_bus_pull, aux_bus_pull, pvoices_collect>};

} // namespace game
