/// Finds the models of areas in a stage's data.
#include "game/graphics/frame.hpp"
#include "game/world/area_drawing.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <set>
#include <vector>

namespace game {
namespace {

constexpr u32 stage_segment = 0x03000000;

/// What a command of a model looks like: which bits of its words are always 0, and where its second word leads.
struct Form {
    enum Target : u8 { nowhere, to_data, to_list };
    u8 code;
    u32 empty_in_first, empty_in_second = 0; // the first one without its code
    Target target = nowhere;
};
constexpr u32 all = 0xFFFFFFFF, not_corners = 0xFF818181, not_tile = 0xF8000000;
constexpr Form forms[]{
    {0x00, all, all},
    // Vertices and triangles.
    {0x01, 0xF00F01, 0, Form::to_list},
    {0x02, 0xE3FF81},
    {0x03, not_corners, not_corners},
    {0x04, 0xE00F81},
    {0x05, not_corners, all},
    {0x06, not_corners, not_corners},
    {0x07, not_corners, not_corners},
    // The signal processor's state, and other lists.
    {0xD5, 0xFFFF00},
    {0xD7, 0xFFC001},
    {0xD8, 0xC7FFFD, 0x3F},
    {0xD9, 0, 0xFF000000},
    {0xDA, 0xC7FFF8, 0, Form::to_data},
    {0xDB, 0xF10003},
    {0xDC, 0x0700F1, 0, Form::to_data},
    {0xDD, 0xFF0000, 0, Form::to_data},
    {0xDE, 0xFEFFFF, 0, Form::to_list},
    {0xE0, all, all},
    {0xE1, all},
    {0xE2, 0xFFE0E0},
    {0xE3, 0xFFE0E0},
    {0xF1, all},
    // The rasteriser's: rectangles, waits, modes, textures, colours and images.
    {0xE4, 0, not_tile},
    {0xE5, 0, not_tile},
    {0xF6, 0, 0xFF000000},
    {0xE6, all, all},
    {0xE7, all, all},
    {0xE8, all, all},
    {0xE9, all, all},
    {0xEA, 0},
    {0xEB, all, 0xF0000000},
    {0xEC, 0xC00000},
    {0xED, 0, 0xFC000000},
    {0xEE, all},
    {0xEF, 0},
    {0xF0, all, not_tile},
    {0xF2, 0, not_tile},
    {0xF3, 0, not_tile},
    {0xF4, 0, not_tile},
    {0xF5, 0x040000, not_tile},
    {0xF7, all},
    {0xF8, all},
    {0xF9, all},
    {0xFA, 0xFF0000},
    {0xFB, all},
    {0xFC, 0},
    {0xFD, 0x07F000, 0, Form::to_data},
    {0xFE, all, 0, Form::to_data},
    {0xFF, 0x07F000, 0, Form::to_data},
};

/// A set's data: vertices and lists, in no order that is known.
class StageData {
public:
    StageData(u32 address, u32 length) : start(address), size(length & ~7u) {}

    DisplayCommand command(u32 offset) const { return *Ptr<DisplayCommand>(start + offset); }
    bool is_end(u32 offset) const { return command(offset) == gfx::end(); }
    /// The other way in which a list ends: another one goes on.
    bool is_branch(u32 offset) const {
        const DisplayCommand c = command(offset);
        return c.w0 == 0xDE010000 && place_of(c.w1);
    }

    /// Whether this can be a command of a model. Vertices often look like one at first sight.
    bool is_command(u32 offset) const {
        const auto [second, first] = command(offset);
        const Form* const form = std::ranges::find(forms, first >> 24, &Form::code);
        if (form == std::end(forms) || (first & 0xFFFFFF & form->empty_in_first) || (second & form->empty_in_second))
            return false;
        if (form->code == 0x01) {
            const u32 count = vertex_count(first), end = first >> 1 & 0x7F;
            if (count == 0 || count > end || end > 32) return false;
        }
        return form->target == Form::nowhere || (form->target == Form::to_data ? is_address(second) : place_of(second));
    }
    static u32 vertex_count(u32 first_word) { return first_word >> 12 & 0xFF; }

    /// The offset that an address has here.
    std::optional<u32> offset_of(u32 address) const {
        const u32 offset = place_of(address).value_or(start - 1) - start;
        return offset < size ? std::optional(offset) : std::nullopt;
    }
    /// Where lists and vertices may be: here, in the other data of stages, or at an address as it is.
    std::optional<u32> place_of(u32 address) const {
        const u32 offset = address & 0xFFFFFF;
        if (address % 8 != 0) return {};
        switch (address >> 24) {
        case 1: return segment_1 + offset;
        case 3: return offset < size ? std::optional(start + offset) : std::nullopt;
        case 4: return segment_4 + offset;
        case 6: return segment_6 + offset;
        case 0x80: return offset < console_memory_size ? std::optional(address) : std::nullopt;
        default: return {};
        }
    }

    const u32 start, size;

private:
    static bool is_address(u32 word) { return word >> 24 < 16 || word - memory_start < console_memory_size; }
};

struct Extent {
    Point low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};

    bool empty() const { return low.x > high.x; }
    void add(Point point) {
        low = {std::min(low.x, point.x), std::min(low.y, point.y), std::min(low.z, point.z)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y), std::max(high.z, point.z)};
    }
};

struct Model {
    u32 begin, end;
    bool is_part = false; // another one calls it
    Extent extent{};
    enum Kind { plain, opaque, translucent } kind = plain;
};

/// Finds all lists by their ends: a list begins behind what can't be a command, or is a vertex.
class ListSearch {
public:
    explicit ListSearch(const StageData& d) : data(d), is_vertex(d.size / 8) {}

    std::vector<Model> lists() {
        look(); // for vertices: a list may stand behind those of another
        return look();
    }

private:
    const StageData& data;
    std::vector<bool> is_vertex; // by 8 bytes

    std::vector<Model> look() {
        std::vector<Model> found;
        for (u32 last = 0; last < data.size; last += 8) {
            const bool is_branch = data.is_branch(last);
            if (is_vertex[last / 8] || !(is_branch || data.is_end(last))) continue;
            u32 begin = last;
            while (begin >= 8 && leads_on(begin - 8)) note_vertices(begin -= 8, last);
            while (begin < last && data.command(begin).w0 == 0) begin += 8; // padding
            const u32 end = is_branch ? last + 8 : last;
            if (begin != end) found.push_back({begin, end});
        }
        return found;
    }
    bool leads_on(u32 at) const {
        return !is_vertex[at / 8] && data.is_command(at) && !data.is_end(at) && !data.is_branch(at);
    }
    void note_vertices(u32 at, u32 last) {
        const DisplayCommand command = data.command(at);
        if (command.w0 >> 24 != 0x01) return;
        const std::optional<u32> first = data.offset_of(command.w1);
        if (!first) return;
        const u32 end = *first + StageData::vertex_count(command.w0) * sizeof(Vertex);
        if (end > data.size || (*first <= last && end > at)) return; // what looked like a command was none
        std::fill(is_vertex.begin() + *first / 8, is_vertex.begin() + end / 8, true);
    }
};

/// Finds out where a model's triangles lie and how they are drawn, with all that it calls.
class Examination {
public:
    Examination(const StageData& d, std::vector<Model>& m, Model& w) : data(d), models(m), whole(w) {}
    void run() { examine(whole.begin, whole.end); }

private:
    const StageData& data;
    std::vector<Model>& models;
    Model& whole;
    std::set<u32> called;

    void examine(u32 begin, u32 end) {
        constexpr u32 mode_command = 0xE200001C, blends = 0x4000;
        for (u32 at = begin; at < end; at += 8) {
            const DisplayCommand command = data.command(at);
            if (command.w0 == mode_command) {
                if (command.w1 & blends) whole.kind = Model::translucent;
                else if (whole.kind == Model::plain) whole.kind = Model::opaque;
            }
            switch (command.w0 >> 24) {
            case 0x01: add_vertices(command); break;
            case 0x04: // where it goes on stands before it
                if (at > begin) call(data.command(at - 8).w1);
                break;
            case 0xDE: call(command.w1); break;
            }
        }
    }
    void add_vertices(DisplayCommand command) {
        const Ptr<Vertex> vertices(*data.place_of(command.w1));
        for (u32 i = 0; i < StageData::vertex_count(command.w0); ++i) {
            const auto& position = vertices[s32(i)].position;
            whole.extent.add({float(position[0]), float(position[1]), float(position[2])});
        }
    }
    void call(u32 address) {
        const std::optional<u32> place = data.offset_of(address);
        if (!place || !called.insert(*place).second) return;
        for (Model& part : models) {
            if (*place < part.begin || *place >= part.end || &part == &whole) continue;
            part.is_part = true;
            examine(*place, part.end);
        }
    }
};

/// The area that a model fills best, of those that hold its middle; -1 is none. Areas may lie within each other, or one
/// above the other.
s16 area_around(const Extent& model) {
    const float x = (model.low.x + model.high.x) / 2, z = (model.low.z + model.high.z) / 2;
    s16 best = -1;
    float least = std::numeric_limits<float>::max();
    for (s32 i = 0; i < area_count; ++i) {
        const Area& area = stage_areas[u32(i)];
        const Vector &low = *area.box->low, &high = *area.box->high;
        if (x < low.x || x > high.x || z < low.z || z > high.z) continue;
        const float difference = std::abs(model.low.x - low.x) + std::abs(model.high.x - high.x) +
                                 std::abs(model.low.z - low.z) + std::abs(model.high.z - high.z) +
                                 std::abs(model.low.y - area.floor);
        if (difference >= least) continue;
        least = difference;
        best = s16(i);
    }
    return best;
}

} // namespace

void area_models_find(u32 address, u32 size) {
    const StageData data(address, size);
    std::vector<Model> models = ListSearch(data).lists();
    for (Model& model : models) Examination(data, models, model).run();

    for (const Model& model : models) {
        if (model.is_part || model.extent.empty()) continue;
        const s16 index = area_around(model.extent);
        if (index == -1) continue;
        const Area& area = stage_areas[u32(index)];
        const Ptr<DisplayCommand> list(stage_segment + model.begin);
        const auto take = [list](const auto& place) { return !place && (place = list, true); };
        // What has no mode of its own needs the one that main models get. Any free place will do for the others.
        if (model.kind == Model::plain && take(area.model)) continue;
        if (model.kind == Model::translucent && take(area.overlay)) continue;
        take(area.underlay) || take(area.overlay) || take(area.model);
    }
}

void area_display_lists_set(s16 set) {
    const Area& area = stage_areas[0];
    const auto at = [](u32 offset) { return Ptr<DisplayCommand>(stage_segment + offset); };
    switch (set) {
    case 22:
    case 33:
    case 35:
    case 36:
    case 37:
    case 38: area.overlay = at(0); return;
    case 27:
        area.overlay = at(0x1950);
        area.model = at(0);
        area.underlay = at(0x1E0);
        return;
    default:
        // The next block follows the set's.
        if (set >= 0 && set < 40 && segment_3 != 0 && segment_6 > segment_3)
            area_models_find(segment_3, segment_6 - segment_3);
    }
}

} // namespace game
