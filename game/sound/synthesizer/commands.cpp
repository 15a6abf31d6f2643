/*
 * Writes commands one after another into guest memory from the list's end on.
 */
#include "game/sound/synthesizer/commands.hpp"

namespace game {

Ptr<AudioCommand> append(Ptr<AudioCommand> end, std::initializer_list<AudioCommand> commands) {
    for (const AudioCommand command : commands) *end++ = command;
    return end;
}

} // namespace game
