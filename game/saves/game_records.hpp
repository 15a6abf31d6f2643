/// What games were worth: the running one, and the best ones so far. These are parts of `stage_progress` and `options`.
#pragma once

#include "game/stage/options.hpp"
#include "game/stage/progress.hpp"
#include "game/stage/stages.hpp"

namespace game {

union GameRecord {
    enum Ending : u8 { best_ending, second_ending, plain_ending };

    u8 bytes[28];
    Field<0x00, u32> frames;
    Field<0x04, s32> life_lost;
    Field<0x08, s32> score;
    Field<0x0C, u16> shots;
    Field<0x0E, u16> hits;
    Field<0x10, u16> clean_hits;
    Field<0x12, u16> enemies_down;
    Field<0x16, u16> deaths;
    Field<0x1A, u8> ending;
};
static_assert(fits(&GameRecord::frames, &GameRecord::life_lost, &GameRecord::score, &GameRecord::shots,
                   &GameRecord::hits, &GameRecord::clean_hits, &GameRecord::enemies_down, &GameRecord::deaths,
                   &GameRecord::ending));
inline constexpr Ptr<GameRecord> game_record(stage_progress.address + 0x74);

inline constexpr u32 difficulty_count = 3;
inline constexpr Ptr<GameRecord> best_games(options.address + 0x250);

// Of each stage: 32 for a difficulty.
inline constexpr Ptr<u16> best_scores(options.address + 0x10);
inline constexpr Ptr<u32> best_times(options.address + 0xD0);
constexpr s32 best_of(u32 difficulty, u32 stage) { return s32(32 * difficulty + stage); }

} // namespace game
