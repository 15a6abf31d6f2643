/// The stories as the cartridge has them: an archive of scripts for each map, and an entry of pages for each place.
#include "cartridge/scripts/story.hpp"

#include "game/stage/stages.hpp"

namespace cartridge {
namespace {

struct Place {
    int map;
    const StoryText& story;
    u8 text_entry;
};
constexpr u8 common_entry = 6;
/// Stories without pages have no entry of their own.
constexpr u8 no_entry = 16;
const Place places[]{
    {0, yard_story, 0},  {16, hall_story, 1},     {17, cellar_story, 2},       {52, tower_story, 3},
    {62, roof_story, 4}, {81, training_story, 5}, {63, title_story, no_entry}, {80, eyrie_story, no_entry},
};

} // namespace

Bytes event_scripts() {
    std::vector<Bytes> archives{assemble(common_story, common_entry).scripts};
    archives.resize(1 + game::stage_data_indices.count, assemble(plain_story).scripts);
    for (const auto& [map, story, entry] : places) archives[size_t(map) + 1] = assemble(story, entry).scripts;
    return pack_archive(archives);
}

Bytes text_pages() {
    constexpr size_t entries = 44;
    std::vector<Bytes> texts(entries, assemble(plain_story).pages);
    texts[common_entry] = assemble(common_story, common_entry).pages;
    for (const auto& [map, story, entry] : places) texts[entry] = assemble(story, entry).pages;
    for (const auto& [entry, story] : menu_texts) texts[entry] = assemble(*story, entry).pages;
    return pack_archive(texts);
}

} // namespace cartridge
