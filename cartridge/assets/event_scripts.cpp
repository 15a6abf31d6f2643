/*
 * Builds one packed archive that holds an event archive for each map. archive() lays out a header,
 * a table, an empty condition list and the commands, and event_scripts() chooses the scripts. The
 * shared archive comes first, so map m stands at index m + 1 and the finale follows the last map.
 */
#include "cartridge/image.hpp"

#include "game/events/event_archive.hpp"
#include "game/stage/stages.hpp"

namespace cartridge {

using namespace game;

using Script = std::vector<Bytes>; // of commands

static void put(Bytes& bytes, size_t halfword) {
    bytes.push_back(u8(halfword >> 8));
    bytes.push_back(u8(halfword));
}

static Bytes archive(const std::vector<Script>& scripts) {
    const Bytes conditions{0, 0}; // an empty list: no script starts by itself
    // The starts are right only while the structs have the sizes written below: three halfwords,
    // then four for each script. Two scripts put the conditions at 6 + 16 = 22 and the commands at
    // 24.
    const size_t conditions_start = sizeof(EventArchive) + scripts.size() * sizeof(EventScript);
    Bytes bytes, commands;
    for (const size_t value : {scripts.size(), conditions_start, conditions_start + conditions.size()})
        put(bytes, value);
    for (size_t i = 0; i < scripts.size(); ++i) {
        // Scripts are numbered from 1 in the order of pushing; the last value is the script's
        // offset among the commands.
        for (const size_t value : {i + 1, size_t(0), size_t(0), commands.size()}) put(bytes, value);
        put(commands, scripts[i].size());
        for (const Bytes& command : scripts[i]) commands.insert(commands.end(), command.begin(), command.end());
    }
    for (const Bytes& part : {conditions, commands}) bytes.insert(bytes.end(), part.begin(), part.end());
    return bytes;
}

Bytes event_scripts() {
    constexpr u32 maps = stage_data_indices.count;
    constexpr u8 finale = maps + 1; // an archive without a map

    std::vector<Bytes> archives{archive({})}; // that all maps share
    for (u32 map = 0; map < maps; ++map) {
        std::vector<Script> scripts;
        if (map % 2 == 1) scripts.push_back({{event_checkpoint, 1}}); // each stage's second map
        if (map % 8 == 3) scripts.push_back({{event_wait, 1000 >> 8, 1000 & 0xFF}, {event_checkpoint, 2}});
        if (map == last_stage_end - 1) scripts.push_back({{event_switch_archive, finale}});
        archives.push_back(archive(scripts));
    }
    archives.push_back(archive({{{event_checkpoint, 3}}, {{event_checkpoint, 4}}}));
    return pack_archive(archives);
}

} // namespace cartridge
