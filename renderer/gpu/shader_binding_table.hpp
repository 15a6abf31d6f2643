/// The table by which ray tracing finds its programs. Both back ends lay it out alike.
#pragma once

#include "renderer/gpu/render_types.hpp"

#include <span>

namespace Ulvo {

inline uint64_t alignUp(uint64_t value, uint64_t alignment) { return (value + alignment - 1) / alignment * alignment; }

/// Gives each program a record of `stride` bytes, which `writeRecord` fills: from where it lies, and the program's
/// index.
template <class WriteRecord>
void fillShaderBindingTable(RenderShaderBindingTableInfo& info, const RenderShaderBindingGroups& groups,
                            uint64_t stride, const WriteRecord& writeRecord) {
    std::vector<uint8_t>& table = info.tableBufferData;
    table.clear();
    const auto addRegion = [&](const RenderShaderBindingGroup& group) {
        const std::span programs(group.pipelinePrograms, group.pipelineProgramsCount);
        if (programs.empty()) return RenderShaderBindingGroupInfo{};
        const RenderShaderBindingGroupInfo region{
            .offset = table.size(), .size = programs.size() * stride, .stride = uint32_t(stride)};
        table.resize(region.offset + region.size);
        for (size_t i = 0; i < programs.size(); ++i)
            writeRecord(&table[region.offset + i * stride], programs[i].programIndex);
        return region;
    };
    info.groups.rayGen = addRegion(groups.rayGen);
    info.groups.miss = addRegion(groups.miss);
    info.groups.hitGroup = addRegion(groups.hitGroup);
    info.groups.callable = addRegion(groups.callable);
    table.resize(alignUp(table.size(), 256));
}

} // namespace Ulvo
