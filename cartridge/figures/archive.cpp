/// Where the game finds figures and animations.
#include "cartridge/compress.hpp"
#include "cartridge/figures/figures.hpp"
#include "cartridge/figures/motions.hpp"
#include "cartridge/sound/blocks.hpp"

#include <algorithm>

namespace cartridge {

using namespace game;

// --- figures ---------------------------------------------------------------------------------------------------------

namespace {

struct Range {
    u32 start, end;
};
struct Archive {
    struct Kind {
        u8 kind;
        Range models, textures;
        const FigureModel::Lists* lists;
    };
    Bytes bytes;
    std::vector<Kind> kinds;
    std::vector<FigureModel::Lists> lists; // of each dress
    Range nothing;                         // an empty packed block
};

const Archive& archive() {
    static const Archive built = [] {
        Archive made;
        const auto add = [&](const Bytes& block) {
            made.bytes.resize((made.bytes.size() + 7) / 8 * 8);
            const u32 start = figures_place.value + u32(made.bytes.size());
            made.bytes.insert(made.bytes.end(), block.begin(), block.end());
            return Range{start, start + u32(block.size())};
        };
        made.nothing = add({0, 0});
        made.lists.reserve(character_kind_count);
        for (const Figure& figure : {wren(), townsfolk(), watch(), armour(), falconer()}) {
            const Range textures = add(compress(figure_textures(figure.face, figure.strips)));
            for (const Figure::Dress& dress : figure.dresses) {
                Block block;
                made.lists.push_back(dress.model.write(block));
                const Range models = add(block.bytes);
                for (const u8 kind : dress.kinds) made.kinds.push_back({kind, models, textures, &made.lists.back()});
            }
        }
        return made;
    }();
    return built;
}

/// The sets of all kinds that wear the same models.
Ptr<ModelSet> place_models(const FigureModel::Lists& lists) {
    const auto set = place<ModelSet>();
    for (u32 detail = 0; detail < lists.size(); ++detail) {
        const auto models = place<Ptr<DisplayCommand>>(bone_model_count);
        for (u32 bone = 0; bone < bone_model_count; ++bone)
            models[s32(bone)] = Ptr<DisplayCommand>(lists[detail][bone]);
        set->models[s32(detail)] = models;
    }
    return set;
}

} // namespace

Bytes figure_archive() { return archive().bytes; }

void figures_data() {
    const Archive& all = archive();
    std::vector<Ptr<ModelSet>> sets;
    for (const FigureModel::Lists& lists : all.lists) sets.push_back(place_models(lists));
    for (u32 kind = 0; kind < character_kind_count; ++kind) {
        auto found = std::ranges::find(all.kinds, u8(kind), &Archive::Kind::kind);
        if (found == all.kinds.end()) found = all.kinds.begin(); // nobody has drawn it: it looks like Wren
        const auto put = [kind](const auto& table, Range range) {
            table[kind].start = CartridgeOffset{range.start};
            table[kind].end = CartridgeOffset{range.end};
        };
        put(figure_blocks_7, found->models);
        put(figure_blocks_8, all.nothing);
        put(figure_blocks_9, found->textures);
        model_sets[kind] = sets[size_t(found->lists - all.lists.data())];
    }

    // What strips wear. Opponents' have more colours: where a picture would be larger than ours, what follows it serves
    // as well.
    using T = FigureTextures;
    constexpr u8 first_opponent = 43;
    constexpr struct {
        u16 usual, opponents;
    } images[]{{T::hips, T::knees},
               {T::hip_colours, T::knee_colours},
               {T::knees, T::knee_colours},
               {T::knee_colours, T::knee_colours},
               {T::elbows, T::elbows}};
    for (u32 table = 0; table < strip_images.count; ++table) {
        for (u32 i = 0; i < strip_images[table].offsets.count; ++i) {
            const bool is_opponent = first_kind_with_strips + i >= first_opponent;
            u16 offset = table % 2 == 0 ? T::hips : T::hip_colours;
            if (table < std::size(images)) offset = is_opponent ? images[table].opponents : images[table].usual;
            strip_images[table].offsets[s32(i)] = offset;
        }
    }
}

// --- animations ------------------------------------------------------------------------------------------------------

namespace {

const std::vector<Bytes>& motion_files() {
    static const std::vector<Bytes> files = [] {
        std::vector<Bytes> made;
        for (const Score& score : motions()) made.push_back(score.file());
        return made;
    }();
    return files;
}

} // namespace

Bytes animation_archive() {
    Bytes all;
    for (int id = 1; id <= int(animation_count); ++id) {
        const Bytes& file = motion_files()[size_t(motion_of(id)) - 1];
        all.insert(all.end(), file.begin(), file.end());
    }
    if (all.size() > animation_files_size) throw std::length_error("no room for the animations");
    return all;
}

Bytes animation_offset_words() {
    Block words;
    u32 place = 0;
    for (int id = 1; id <= int(animation_count); ++id) {
        words.put(place);
        place += u32(motion_files()[size_t(motion_of(id)) - 1].size());
    }
    words.put(place);
    return words.bytes;
}

/// Length and events of each motion, and behind them the table that says where an animation has its own.
Bytes animation_info_words() {
    constexpr u32 segment_2 = 0x02000000;
    Block block;
    std::vector<u32> places;
    for (const Score& score : motions()) {
        places.push_back(segment_2 + (animation_info_room - common_models) + block.size());
        block.put(score.info());
    }
    if (block.size() > animation_info_room_end - animation_info_room)
        throw std::length_error("no room for the animations' events");
    block.bytes.resize(animation_info_room_end - animation_info_room);
    for (int id = 1; id <= int(animation_count); ++id) block.put(places[size_t(motion_of(id)) - 1]);
    return block.bytes;
}

} // namespace cartridge
