/// The game's stages with their checkpoints, as the scripts on the cartridge tell them.
#pragma once

#include "guest/types.hpp"

#include <string>
#include <vector>

namespace kestrun {

struct Checkpoint {
    u8 number, map;
    friend bool operator==(Checkpoint, Checkpoint) = default;
};

struct Stage {
    s32 number;
    u8 first_map;
    std::string name;
    std::vector<Checkpoint> checkpoints;
};

/// Read once, when the first asks; the cartridge has to be loaded by then. From any thread.
const std::vector<Stage>& stage_checkpoint_list();

} // namespace kestrun
