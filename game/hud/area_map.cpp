/*
 * Draws the outlines of a group of places over the paused game and converts places of the world
 * into pixels on that map. Loading reads each place's points and lines from the cartridge and
 * turns them into pairs of vertices; drawing then changes just their alpha, by the player's
 * height. Both share loaded_outlines and its count, and the first outline supplies the view and
 * the origin for the whole group. Spawning the object sets the count to 0, so a group has to be
 * loaded after it.
 */
#include "game/hud/area_map.hpp"

#include "game/graphics/frame.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/stage/stages.hpp"
#include "game/system/archives.hpp"
#include "game/system/cartridge_faults.hpp"
#include "game/system/cartridge_reads.hpp"
#include "game/world/character.hpp"

#include <algorithm>

namespace game {
namespace {

struct Offset {
    s32 x, y;
};

// Room that is free while the game is paused.
constexpr Ptr<Vertex> vertex_room(0x80207800);
// At 16 bytes a vertex this room ends at 0x80209800, exactly where the file room starts, so
// neither can grow alone. A line takes two vertices, which leaves 256 lines for a whole group.
constexpr s32 vertex_count = 512;
constexpr u32 file_room = 0x80209800, file_room_size = 4096;

/// A map of 100 metres has this many pixels.
constexpr s32 pixels_of_map = 136, map_size = 10000;
// Rounds towards zero: 1500 gives 20 (from 20.4) and -4500 gives -61. Add offsets before
// converting, not after, or the rounding may differ by a pixel from that of the vertices.
s32 to_pixels(s32 place) { return place * pixels_of_map / map_size; }

// In units of the world, with y standing for its z. Places beyond the table, 255 among them, are
// not shifted.
Offset world_offset_of(u8 place) {
    constexpr Offset offsets[]{{0, 0},       {-500, 500},  {1500, -4500}, {0, 0},     {0, 0},     {0, 0},
                               {0, 0},       {4810, -600}, {4230, -1370}, {0, 0},     {-680, 50}, {-800, 1800},
                               {5700, -200}, {0, 0},       {-830, 2470},  {920, 3520}};
    return place < std::size(offsets) ? offsets[place] : Offset{0, 0};
}
// In pixels, unlike the offsets above. The comparisons build on each other, so their order
// matters: the third range means 3 to 8, the next 9 to 14.
Offset label_offset_of(u8 place) {
    if (place == 0) return {20, -5};
    if (place == 1) return {25, 15};
    if (place == 2) return {0, 60};
    if (place <= 8) return {22, 0};
    if (place <= 14) return {26, -4};
    if (place <= 18) return {26, -2};
    return {0, 0};
}

// --- loading ---------------------------------------------------------------------------------------------------------

/// Reads the outlines of a place, unless they have no room.
u32 read_file(Ptr<u8> to, u32 room, u8 place) {
    const Local<u32, 2> words;
    const Ptr<u32> table = words;
    // The first word is the number of places, the words after it are where their files start. The
    // second read replaces the count, so the place has to be checked in between.
    rom_read_dma(map_outlines, table.as<u8>(), 4);
    if (place >= table[0]) return 0;
    rom_read_dma(map_outlines + 4 * (place + 1), table.as<u8>(), 8);
    // A file ends where the next one starts, so the last place needs a closing word behind it. If
    // the words are out of order, the unsigned difference is huge and fails the test for room.
    const u32 size = table[1] - table[0];
    return size <= room ? rom_archive_read_entry(to, map_outlines, place) : 0;
}

/// Whether the file is what its own counts say.
bool is_sound(const OutlineFile& file, Ptr<s16> points, Ptr<OutlineLine> lines, u32 size) {
    constexpr u32 header = sizeof(OutlineFile), point = 4;
    // The size is compared first, so that the counts of a file that was not read are never looked
    // at. Ten points and twelve lines, for example, need 4 + 40 + 72 = 116 bytes.
    if (size < header || header + point * file.point_count + sizeof(OutlineLine) * file.line_count > size) return false;
    for (s32 i = 0; i < file.line_count; ++i)
        if (lines[i].from >= file.point_count || lines[i].to >= file.point_count) return false;
    return bool(points);
}

} // namespace

// --- places ----------------------------------------------------------------------------------------------------------

u8 map_code_byte(u8 map) {
    if (map == training_map) return 22;
    if (map == 20) return 23;
    return map < stage_data_indices.count ? u8(stage_data_indices[map]) : u8(255);
}
u8 map_code_unfold(u8 place) { return place == 22 ? 1 : place == 23 ? 6 : place; }

void map_code_world_offset(u8 place, Ptr<s32> x, Ptr<s32> z) {
    const Offset offset = world_offset_of(place);
    *x = offset.x;
    *z = offset.y;
}
s32 map_code_label_offset(u8 place, Ptr<s32> x, Ptr<s32> y) {
    const Offset offset = label_offset_of(place);
    *x = offset.x;
    *y = offset.y;
    return offset.y;
}

Ptr<u8> map_group_locate(s32 group, Ptr<Ptr<u8>> first, Ptr<s32> count) {
    Ptr<u8> at = map_groups;
    const Ptr<u8> last = map_groups + (map_groups.count - 1);
    // Steps over a count and its places: if group 0 holds two places, group 1 starts at byte 3.
    // The end of the table stops the walk, and the count is cut to the bytes that remain, so a
    // wrong count cannot lead a reader outside.
    for (; group > 0 && at < last; --group) at += *at + 1;
    *count = at < last ? std::min<s32>(*at, last - at) : 0;
    *first = at + 1;
    return at + 1;
}

// The first group that holds the place wins.
u8 map_group_find(u8 map) {
    const u8 place = map_code_byte(map);
    const Local<Ptr<u8>> first;
    const Local<s32> count;
    for (u32 group = 0; group < map_group_count; ++group) {
        const Ptr<u8> places = map_group_locate(s32(group), first, count);
        for (s32 i = 0; i < *count; ++i)
            if (places[i] == place) return u8(group);
    }
    return 255;
}

// Replaces the world's coordinates by pixels in the same variables, so a second call would convert
// them again. The map's group must have been loaded, for the origin comes from the first outline.
s32 map_world_to_screen(u8 map, Ptr<s32> x, Ptr<s32> z) {
    const Offset offset = world_offset_of(map_code_byte(map));
    const MapOutline& origin = loaded_outlines[0];
    const bool mirrored = origin.flags.has(MapOutline::is_mirrored);
    // The same turn as in map_display_set_view: with the origin at 120, a point 34 pixels along
    // lands on 386 - 34 - 120 = 232. The numbers in both have to change together.
    if (mirrored) {
        *x = 386 - to_pixels(*x + offset.x) - origin.x;
        *z = 244 - to_pixels(*z + offset.y) - origin.y;
    } else {
        *x = origin.x + to_pixels(*x + offset.x);
        *z = origin.y + to_pixels(*z + offset.y);
    }
    return mirrored;
}

// --- outlines --------------------------------------------------------------------------------------------------------

void map_record_set_scale(Ptr<MapOutline> outline, float scale) { outline->scale = scale; }
void map_record_move(Ptr<MapOutline> outline, s32 x, s32 y) {
    outline->x += x;
    outline->y += y;
}
// Set this before the vertices are written: y goes into them, while x is added by the view at each
// drawing.
void map_record_set_origin(Ptr<MapOutline> outline, s32 x, s32 y) {
    outline->x = x;
    outline->y = y;
}
// The vertices copy the colour when they are written. Later changes of red, green and blue do not
// reach them, but alpha is read again for each drawing.
void map_record_set_colour(Ptr<MapOutline> outline, u8 red, u8 green, u8 blue, u8 alpha) {
    s32 i = 0;
    for (const u8 part : {red, green, blue, alpha}) outline->colour[i++] = part;
}
void map_record_set_flags(Ptr<MapOutline> outline, u8 flags) { outline->flags = flags; }

void map_vertex_write(Ptr<MapOutline> outline, s32 number, s32 x, s32 y, s32 z, s32 texture) {
    const Vertex& vertex = outline->vertices[number];
    vertex.position[0] = s16(x);
    // Turned over, because the projection counts upwards from the bottom of the screen.
    vertex.position[1] = s16(s32(screen_height) - y);
    vertex.position[2] = s16(z);
    vertex.texture[0] = s16(texture);
    for (s32 i = 0; i < 4; ++i) vertex.colour[i] = outline->colour[i].value();
}

// Takes units of the world, 100 to the metre: a height of 250 gives 2250 / 100 = 22. Anything
// lower than 20 metres below the ground shares number 0 with the lowest floor.
u8 map_depth_to_byte(float height) { return u8(std::clamp(to_s16(height + 2000) / 100, 0, 255)); }

void map_display_load(u8 group) {
    constexpr u8 first_mirrored = 9, last_mirrored = 13;
    // The display list points at the vertices that are about to be overwritten, so drawing has to
    // rest until all of them are in place.
    drawing_pause();
    loaded_outline_count = 0;
    const Local<Ptr<u8>> first;
    const Local<s32> count;
    const Ptr<u8> places = map_group_locate(group, first, count);

    Ptr<Vertex> vertices = vertex_room;
    u32 file_start = file_room;
    for (s32 i = 0; i < std::min<s32>(*count, loaded_outlines.count); ++i) {
        const u8 place = places[i];
        const MapOutline& outline = loaded_outlines[u32(i)];
        const Ptr<MapOutline> at = pointer_to(outline);
        constexpr s16 left = 100, top = 54;
        s32 edge = 0;
        for (const s32 value : {s32(left), s32(top), left + 188, top + 140}) outline.window[edge++] = s16(value);
        map_record_set_scale(at, 1);
        map_record_set_colour(at, 255, 0, 0, 128);
        const Offset label = label_offset_of(place), world = world_offset_of(place);
        map_record_set_origin(at, left + label.x, top + 4 + label.y);
        map_record_set_flags(at, group >= first_mirrored && group <= last_mirrored ? MapOutline::is_mirrored : 0);
        outline.group = group;

        const u32 size = read_file(Ptr<u8>(file_start), file_room + file_room_size - file_start, place);
        // When nothing was read, old bytes still lie here. That is why the count below is used
        // just for a size other than 0.
        const OutlineFile& file = *Ptr<OutlineFile>(file_start);
        const Ptr<s16> points(file_start + u32(sizeof(OutlineFile)));
        const Ptr<OutlineLine> lines(points.address + 4 * (size ? file.point_count.value() : 0u));
        // A place is taken whole or not at all. The places share the vertices: after one with 200
        // lines, 112 vertices are left, enough for 56 lines.
        const bool usable =
            is_sound(file, points, lines, size) && vertices + 2 * file.line_count <= vertex_room + vertex_count;
        if (!usable)
            report_cartridge_fault("the outlines of place %u are damaged, or there is no room for them", place);
        // A place that cannot be used keeps its outline, with no lines, so the outlines stay in
        // the order of the group and the first one still has an origin.
        outline.point_count = usable ? s32(file.point_count) : 0;
        outline.line_count = usable ? s32(file.line_count) : 0;
        outline.vertices = vertices;
        outline.lines = lines;
        for (s32 line = 0; line < outline.line_count; ++line) {
            s32 vertex = 2 * line; // each line has its own, for each has its own colour
            for (const u16 point : {lines[line].from.value(), lines[line].to.value()})
                map_vertex_write(at, vertex++, to_pixels(points[2 * point] + world.x),
                                 outline.y + to_pixels(points[2 * point + 1] + world.y), 0, 0);
        }
        vertices += 2 * outline.line_count;
        // Rounded up to 8 bytes, which cartridge DMA needs of its target: 116 becomes 120. The
        // files must stay in the room after loading, because drawing reads the height of each line
        // from them.
        file_start += (size + 7) & ~7u;
        ++loaded_outline_count;
    }
    drawing_resume();
}

// --- the object that shows them --------------------------------------------------------------------------------------

bool spawn_map_display() {
    // Removes the one from before, which keeps it to one object, and forgets the loaded outlines
    // even if no new slot is found.
    map_display_free();
    const Ptr<ObjectSlot> slot = object_alloc(1, 4, overlay_layer);
    if (!slot) return false;
    const ModelRecord& record = *slot->record.as<ModelRecord>();
    pointer_to(record).as<Body>()->role = 4;
    record.model = null;
    slot->role = keeper_role;
    slot->update = null;
    slot->draw = callback<map_display_draw>;
    slot->enable_bits = mode_screen | screen_is_updated;
    slot->drawable = true;
    map_display = slot;
    return true;
}

void map_display_free() {
    loaded_outline_count = 0;
    if (!map_display) return;
    object_free(map_display);
    map_display = null;
}

void map_display_draw(Ptr<ObjectSlot>) {
    if (loaded_outline_count == 0) return;
    // Without a player the height is 0, which is floor number 20.
    const u8 height = map_depth_to_byte(player_records[0] ? float(player_records[0]->position->y) : 0);
    map_display_set_view(main_gfx_pointer, loaded_outlines);
    for (s32 i = 0; i < loaded_outline_count; ++i) map_record_draw_lines(main_gfx_pointer, loaded_outlines + i, height);
    append(main_gfx_pointer, {gfx::call(end_map_list)});
}

void map_display_set_view(Ptr<Ptr<DisplayCommand>> list, Ptr<MapOutline> outline) {
    const float x = float(outline->x), width = float(screen_width) / outline->scale,
                height = float(screen_height) / outline->scale;
    // Mirrored, both pairs of edges change places, which turns the map by half a circle. The
    // shifts by 386 and 4 bring it back into the window.
    if (outline->flags.has(MapOutline::is_mirrored))
        build_ortho_matrix(map_projection, 386 - x, 386 - x - width, height - 4, -4, -100, 1000, 1);
    else build_ortho_matrix(map_projection, -x, width - x, 0, height, -100, 1000, 1);
    build_look_at_matrix(map_view, 0, 0, 1, 0, 0, 0, 0, 1, 0);

    // The scissor counts in quarters of a pixel: a left edge of 100 becomes 400.
    const auto quarters = [&](s32 edge) { return u32(outline->window[edge] * 4); };
    append(list, {gfx::load_projection(map_projection), gfx::load_matrix(map_view), gfx::pipe_sync(),
                  gfx::scissor(quarters(0), quarters(1), quarters(2), quarters(3)), gfx::call(begin_map_list)});
}

void map_record_draw_lines(Ptr<Ptr<DisplayCommand>> list, Ptr<MapOutline> at, u8 height) {
    const MapOutline& outline = *at;
    for (s32 line = 0; line < outline.line_count; ++line) {
        const Ptr<Vertex> ends = outline.vertices + 2 * line;
        // The numbers must be equal, so a floor is bright while the player is within the same
        // metre. Other lines get half the alpha, 64 instead of 128.
        const bool is_here = outline.lines[line].height == height;
        for (s32 end = 0; end < 2; ++end) ends[end].colour[3] = u8(is_here ? outline.colour[3] : outline.colour[3] / 2);
        append(list, {gfx::load_vertices(ends, 2), gfx::line(0, 1, 0)});
    }
    append(list, {gfx::pipe_sync()});
}

extern const std::span<const RoutineEntry> area_map_routines{
    routines<map_code_byte, map_code_unfold, map_group_find, map_group_locate, map_code_world_offset,
             map_code_label_offset, map_world_to_screen, map_record_set_scale, map_record_move, map_record_set_origin,
             map_record_set_colour, map_record_set_flags, map_vertex_write, map_depth_to_byte, spawn_map_display,
             map_display_free, map_display_load, map_display_draw, map_display_set_view, map_record_draw_lines>};

} // namespace game
