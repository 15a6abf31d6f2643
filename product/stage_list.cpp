/*
 * Lists the game's stages with their names and checkpoints, read from the cartridge on first use.
 * `StageReader` first finds the numbers of two event commands by the address of their code. For
 * each stage it then goes through the maps, the event archive of each map, and the scripts in it,
 * collecting checkpoint commands and following switches to other archives.
 */
#include "product/stage_list.hpp"

#include "game/events/event_archive.hpp"
#include "game/function_table.hpp"
#include "game/stage/stages.hpp"
#include "libtrelix/cartridge.hpp"

#include <algorithm>
#include <bit>
#include <bitset>

namespace kestrun {
namespace {

using namespace game;

/// Values of the cartridge. Where a damaged one points past its end, there are zeros.
class Image {
public:
    // Puts the bytes together with the highest first: 0x12, 0x34 become 0x1234. `T` may have four
    // bytes at most.
    template <class T> T at(size_t place) const {
        u32 value = 0;
        for (size_t i = 0; i < sizeof(T); ++i) value = value << 8 | (place + i < bytes.size() ? bytes[place + i] : 0);
        return T(value);
    }
    // The member pointer is there only for the compiler to deduce the offset and the type from.
    template <class Record, u32 Offset, class T> T at(size_t record, Field<Offset, T> Record::*) const {
        return at<T>(record + Offset);
    }

    /// Code and data lie in the image as they do in guest memory.
    static size_t place_of(u32 address) { return address - (boot_address - 0x1000); }
    template <u32 Address, class T, u32 Count> T at(GlobalArray<Address, T, Count>, u32 index) const {
        return at<T>(place_of(Address) + index * sizeof(T));
    }

private:
    std::span<const u8> bytes = trelix::get_rom_image();
};

class StageReader {
public:
    // A command that isn't found stays -1, which no command byte equals, so the scripts are then
    // read without a match.
    StageReader() {
        for (s32 command = 0; command < s32(event_command_count); ++command) {
            const u32 code = image.at(event_command_code, u32(command));
            if (code == checkpoint_code) checkpoint_command = command;
            if (code == switch_archive_code) switch_archive_command = command;
        }
    }

    Stage read(u32 number) {
        const u8 first_map = image.at(first_maps, number);
        stage = {s32(number), first_map, name_of(first_map), {}};
        // A cartridge may have fewer stages: the rest begin where its last one does, whose checkpoints these are.
        if (number > 0 && image.at(first_maps, number - 1) == first_map) return std::move(stage);

        // Stages with the same first map are skipped to find the end. With first maps 0, 4 and 9,
        // stage 1 has the maps 4 to 8.
        u32 next = number + 1;
        while (next < stage_count && image.at(first_maps, next) == first_map) ++next;
        const u32 end = next < stage_count ? image.at(first_maps, next) : last_stage_end;
        // Forgotten for each stage, since two stages may use the same archive.
        archives_read.reset();
        for (u32 map = first_map; map < end; ++map) read_archive(map + 1, u8(map));
        return std::move(stage);
    }

private:
    std::string name_of(u8 map) const {
        const u8 data = image.at(stage_data_indices, map);
        const u32 name = data < 9 ? 0 : data < 16 ? 1 : data < 20 ? 2 : 3;
        std::string text;
        size_t place = Image::place_of(image.at(stage_names, name).address);
        // The limit of 32 ends a name that lacks its zero.
        for (char c; text.size() < 32 && (c = image.at<char>(place)) != 0; ++place) text += c;
        return text;
    }

    void read_archive(u32 number, u8 map) {
        // Archives may switch to each other; reading each once per stage ends the recursion.
        if (number >= image.at<u32>(event_archives.value) || archives_read[number]) return;
        archives_read.set(number);

        // The archive table begins with its count, followed by offsets from the table's own start.
        const size_t archive = event_archives.value + image.at<u32>(event_archives.value + 4 + 4 * number);
        const size_t commands = archive + image.at(archive, &EventArchive::commands);
        const u32 scripts = image.at(archive, &EventArchive::script_count);
        for (u32 i = 0; i < scripts; ++i) {
            const size_t script = archive + sizeof(EventArchive) + i * sizeof(EventScript);
            read_script(commands + image.at(script, &EventScript::commands), map);
        }
    }

    void read_script(size_t place, u8 map) {
        const u32 commands = image.at<u16>(place);
        place += 2;
        for (u32 i = 0; i < commands; ++i) {
            const u8 command = image.at<u8>(place), operand = image.at<u8>(place + 1);
            // The length of an unknown command can't be told, so the rest of the script is given
            // up.
            if (command >= event_command_count) return;
            if (command == checkpoint_command) {
                const Checkpoint checkpoint{operand, map};
                if (std::ranges::find(stage.checkpoints, checkpoint) == stage.checkpoints.end())
                    stage.checkpoints.push_back(checkpoint);
            } else if (command == switch_archive_command && operand != 255) {
                read_archive(operand, map);
            }
            place += length_of(command);
        }
    }

    size_t length_of(u8 command) const {
        const size_t format = Image::place_of(event_command_formats.address) + command * sizeof(EventCommandFormat);
        const u32 operands = image.at(format, &EventCommandFormat::operand_count);
        // Wide operands take one more byte. The mask drops bits beyond the operand count: 3
        // operands with the bits 1010 leave 010, giving 1 + 3 + 1 = 5 bytes.
        const u32 wide = image.at(format, &EventCommandFormat::wide_operands) & ((1u << std::min(operands, 16u)) - 1);
        return 1 + operands + u32(std::popcount(wide));
    }

    Image image;
    s32 checkpoint_command = -1, switch_archive_command = -1;
    Stage stage;
    std::bitset<256> archives_read;
};

} // namespace

const std::vector<Stage>& stage_checkpoint_list() {
    static const std::vector<Stage> stages = [] {
        std::vector<Stage> list;
        StageReader reader;
        for (u32 stage = 0; stage < stage_count; ++stage) list.push_back(reader.read(stage));
        return list;
    }();
    return stages;
}

} // namespace kestrun
