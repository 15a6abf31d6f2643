/// What happens between two cases.
#include "game/function_table.hpp"
#include "guest/routine.hpp"

#include <gtest/gtest.h>

namespace {

/// Lets all cases run in one process, in any order: what a case has put in the place of the game's routines goes with
/// it, and so does what the runtime knows of a game that was started.
struct CleanHouse : testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override {
        trelix::init_overlays();
        for (const trelix::SectionEntry& section : game::sections())
            for (const trelix::FunctionEntry& function : std::span(section.functions, section.function_count))
                if (function.routine && std::exchange(*function.routine->replacement, nullptr))
                    guest::restore_routine(*function.routine);
    }
};
const bool registered = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new CleanHouse);
    return true;
}();

} // namespace
