/// The console's drawing state in words.
#pragma once

#include "renderer/common/load_operation.hpp"
#include "renderer/frame/draw_call.hpp"

#include <string>
#include <vector>

namespace Ulvo {

using Lines = std::vector<std::string>;

std::string formatName(uint32_t fmt);
std::string pixelSizeName(uint32_t siz);
const char* projectionName(ProjectionType type);
/// Of a bit of a draw call's change bits.
const char* changeName(uint32_t bit);

/// What the combiner computes: "(a - b) * c + d" with its inputs' names.
std::string combinerColorText(uint64_t combine, int cycle);
std::string combinerAlphaText(uint64_t combine, int cycle);

Lines describeTile(const TileDescriptor& tile);
Lines describeLoad(const LoadOperation& load);
Lines describeOtherModeL(const DrawCall& call); // with the blender
Lines describeOtherModeH(uint32_t otherModeH);
Lines describeGeometryMode(const DrawCall& call);

} // namespace Ulvo
