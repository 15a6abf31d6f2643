/// The microcodes that draw objects and backgrounds in two dimensions. What only they have isn't interpreted yet: their
/// lists run, but draw nothing of their own.
#include "renderer/hle/gbi_commands.hpp"

namespace Ulvo {

void setUpS2DEX(GBI& gbi) {
    Commands::layOutOldControl(gbi);
    gbi.handlers[0xAF] = Commands::loadMicrocode;
}

void setUpS2DEX2(GBI& gbi) { Commands::layOutNewControl(gbi); }

} // namespace Ulvo
