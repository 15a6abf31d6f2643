/// How far the player has come. At each checkpoint the game copies all of it, to go on from there when he has died.
#pragma once

#include "guest/memory.hpp"

namespace game {
using namespace guest;

/// What the stages' scripts have done and counted.
union EventProgress {
    u8 bytes[2204];
    Field<0x894, u8> checkpoint; // reached last; also the id of the markers where it lies
    Field<0x895, u8> map;        // of the checkpoint
};
static_assert(fits(&EventProgress::checkpoint, &EventProgress::map));

union StageProgress {
    u8 bytes[4832];
    Field<0x0000, u8> difficulty;
    Field<0x0001, u8> stage;
    Field<0x0002, u8> health;               // with which the player enters the next map
    Field<0x12DC, u8> starts_at_checkpoint; // not where the map begins
};
static_assert(fits(&StageProgress::difficulty, &StageProgress::stage, &StageProgress::health,
                   &StageProgress::starts_at_checkpoint));

inline constexpr Global<0x80137990, EventProgress> event_progress;
inline constexpr Global<0x80158760, StageProgress> stage_progress;

inline constexpr Global<0x8011DAB0, EventProgress> saved_event_progress;
inline constexpr Global<0x8011E350, StageProgress> saved_stage_progress;

} // namespace game
