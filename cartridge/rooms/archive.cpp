/// Where the game finds the rooms.
#include "cartridge/rooms/rooms.hpp"

#include "cartridge/compress.hpp"
#include "cartridge/stage_blocks.hpp"

#include <algorithm>

namespace cartridge {

using namespace game;

// The order is free, since archives() finds a set's place by its number and not by its row here.
static constexpr RoomSet sets[]{{22, yard_room},    {27, hall_room},    {38, small_room_models}, {16, cellar_room},
                                {35, tower_room},   {36, roof_room},    {37, cloister_room},     {39, eyrie_room},
                                {1, training_room}, {33, gallery_room}, {25, vaults_room},       {28, barn_room},
                                {30, chapel_room},  {31, kitchen_room}, {23, garden_room}};
extern const std::span<const RoomSet> room_sets = sets;

// Writes the words big-endian over what is there. The block doesn't grow, so it needs 8 bytes for
// each command from the offset on.
static void put_list(Bytes& block, u32 offset, std::initializer_list<DisplayCommand> commands) {
    for (const DisplayCommand command : commands)
        for (const u32 word : {command.w0, command.w1})
            for (const u32 shift : {24, 16, 8, 0}) block[offset++] = u8(word >> shift);
}

RoomData room_data(int set, const RoomModels& models) {
    RoomData data;
    std::set<art::Texture::Name> textures;
    for (const RoomModel& model : models) model.add_textures_used(textures);
    for (int name = 0; name < art::Texture::count; ++name) {
        const bool is_used = textures.contains(art::Texture::Name(name));
        // A texture keeps its place, its name times Texture::bytes, whether or not the set uses
        // it. Unused ones are zeros, which pack well.
        const Bytes texels = is_used ? art::texture(art::Texture::Name(name)) : Bytes(art::Texture::bytes);
        data.textures.insert(data.textures.end(), texels.begin(), texels.end());
    }

    // Some sets' lists the game knows by their places. For the others it looks for lists and for vertices beside them.
    constexpr u32 segment = 0x03000000, hall_model = 0, hall_underlay = 0x1E0, hall_overlay = 0x1950;
    const bool is_hall = set == 27, is_known = is_hall || set == 22 || set == 33 || (set >= 35 && set <= 38);
    if (!is_known) {
        // Here lists and vertices share one block, and every model of the set is written.
        for (const RoomModel& model : models) model.write(data.lists, data.lists, segment);
        return data;
    }
    const u32 entry = is_hall ? hall_overlay : 0;
    // The entry's place is fixed, but the address it calls is known only once the model is written
    // behind it. So 16 bytes are kept for its two commands, a call and an end, and filled in last.
    data.lists.resize(entry + 16);
    // These sets show their first model alone, so there must be one. Its vertices go behind the
    // textures, and are addressed where those lie unpacked.
    const u32 list = models.front().write(data.lists, data.textures, unpacked_textures);
    if (is_hall)
        for (const u32 unused : {hall_model, hall_underlay}) put_list(data.lists, unused, {gfx::end()});
    put_list(data.lists, entry, {gfx::call(Ptr<DisplayCommand>(segment + list)), gfx::end()});
    return data;
}

// --- the cartridge ---------------------------------------------------------------------------------------------------

static void put_block(Bytes& all, u32 offset, const Bytes& block, u32 room, int set, const char* what) {
    if (block.size() > room)
        throw std::length_error("no room for the " + std::string(what) + " of set " + std::to_string(set) + ": " +
                                std::to_string(block.size() - room) + " bytes too many");
    // Sets may come in any order: the archive grows to the end of this one's room if it is
    // shorter, and what a block leaves free stays zero.
    all.resize(std::max(all.size(), size_t(offset + room)));
    std::ranges::copy(block, all.begin() + offset);
}

/// Models and textures.
static const std::array<Bytes, 2>& archives() {
    static const std::array<Bytes, 2> built = [] {
        std::array<Bytes, 2> all;
        auto& [models, textures] = all;
        for (const auto& [set, build] : room_sets) {
            const RoomData data = room_data(set, build());
            // Checked before packing, since this is the size in memory. The textures take the same
            // room in each set, so the vertices make the difference.
            if (data.textures.size() > unpacked_textures_room)
                throw std::length_error("set " + std::to_string(set) + " has too many vertices");
            // Offsets are counted from the first drawn set, so no other may have its place before
            // it.
            const int first = drawn_sets[0].set;
            put_block(models, models_of_set(set).value - models_of_set(first).value, data.lists, models_room, set,
                      "models");
            put_block(textures, textures_of_set(set).value - textures_of_set(first).value, compress(data.textures),
                      drawn_sets[number_of_set(set)].textures_room, set, "textures");
        }
        return all;
    }();
    return built;
}
Bytes room_lists() { return archives()[0]; }
Bytes room_textures() { return archives()[1]; }

} // namespace cartridge
