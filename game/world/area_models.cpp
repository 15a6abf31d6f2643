/// Finds the models of areas in a stage's data.
#include "game/graphics/frame.hpp"
#include "game/world/area_drawing.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

namespace game {
namespace {

constexpr u32 stage_segment = 0x03000000;

/// A set's data: vertices and lists, in no order that is known.
class StageData {
public:
    StageData(u32 address, u32 length) : start(address), size(length & ~7u) {}

    DisplayCommand command(u32 offset) const { return *Ptr<DisplayCommand>(start + offset); }
    bool is_end(u32 offset) const { return command(offset) == gfx::end(); }

    /// Whether this can be a command of a model. Vertices often look like one at first sight.
    bool is_command(u32 offset) const {
        const auto [second, first] = command(offset);
        const auto corners = [](u32 word) { return (word & ~0x7E7E7Eu) == 0; };
        switch (first >> 24) {
        case 0x01: { // vertices
            const u32 count = first >> 12 & 0xFF, end = first >> 1 & 0x7F;
            return (first & 0xF00F01) == 0 && count > 0 && count <= end && end <= 32 && place_of(second);
        }
        case 0x03: return corners(first & 0xFFFFFF) && corners(second); // leaves out what is hidden
        case 0x05: return corners(first & 0xFFFFFF) && second == 0;
        case 0x06:
        case 0x07: return corners(first & 0xFFFFFF) && corners(second);
        case 0xDE: return place_of(second).has_value(); // a list
        case 0xDA:
        case 0xDC:
        case 0xFD:
        case 0xD7:
        case 0xD9:
        case 0xDB:
        case 0xE2:
        case 0xE3:
        case 0xF0:
        case 0xF2:
        case 0xF3:
        case 0xF4:
        case 0xF5:
        case 0xF8:
        case 0xFA:
        case 0xFB:
        case 0xFC: return true;
        case 0xE0: // nothing, and waits
        case 0xE6:
        case 0xE7:
        case 0xE8: return (first & 0xFFFFFF) == 0 && second == 0;
        default: return false;
        }
    }

    /// The offset that a segmented address has here.
    std::optional<u32> offset_of(u32 address) const {
        const u32 offset = address - stage_segment;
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

std::vector<Model> find_lists(const StageData& data) {
    std::vector<Model> models;
    for (u32 end = 0; end < data.size; end += 8) {
        if (!data.is_end(end)) continue;
        u32 begin = end;
        while (begin >= 8 && data.is_command(begin - 8)) begin -= 8;
        if (begin != end) models.push_back({begin, end});
    }
    return models;
}

/// Finds out where a model's triangles lie and how they are drawn, with all that it calls.
void examine(const StageData& data, std::vector<Model>& models, const Model& list, Model& whole, u32 depth = 0) {
    constexpr u32 mode_command = 0xE200001C, blends = 0x4000;
    for (u32 at = list.begin; at < list.end; at += 8) {
        const DisplayCommand command = data.command(at);
        if (command.w0 == mode_command) {
            if (command.w1 & blends) whole.kind = Model::translucent;
            else if (whole.kind == Model::plain) whole.kind = Model::opaque;
        }
        if (command.w0 >> 24 == 0x01) {
            const Ptr<Vertex> vertices(*data.place_of(command.w1));
            for (s32 i = 0; i < s32(command.w0 >> 12 & 0xFF); ++i) {
                const auto& position = vertices[i].position;
                whole.extent.add({float(position[0]), float(position[1]), float(position[2])});
            }
        } else if (command.w0 >> 24 == 0xDE) {
            for (Model& part : models) {
                if (part.begin != data.offset_of(command.w1) || &part == &whole) continue;
                part.is_part = true;
                if (depth < 8) examine(data, models, part, whole, depth + 1);
            }
        }
    }
}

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
    std::vector<Model> models = find_lists(data);
    for (Model& model : models) examine(data, models, model, model);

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
