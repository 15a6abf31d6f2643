/// One walk through all that a cartridge holds. To go through your own, and see what is odd about it:
///
///     KESTRUN_CARTRIDGE=~/my-dump.z64 ./test -R WholeCartridge --verbose
#include "libtrelix/games.hpp"
#include "tests/support/cartridge_walk.hpp"

TEST(WholeCartridge, HoldsNothingThatStopsTheGame) {
    const char* const own = std::getenv("KESTRUN_CARTRIDGE");
    const CartridgeWalk walk(own ? trelix::read_cartridge_file(own).value() : sample_cartridge());
    if (own) std::printf("What is odd about %s:\n%s", own, walk.oddities.c_str());
    else EXPECT_EQ(walk.oddities, "");
    EXPECT_EQ(walk.faults, "");
}
