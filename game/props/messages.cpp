/*
 * Wraps keyed_list_take so that having no message is an empty optional, distinct from message 0.
 */
#include "game/props/messages.hpp"

#include "guest/calls.hpp"

namespace game {

std::optional<u16> next_message(Board board, s32 key, bool takes_it) {
    const Local<s16> message;
    const Local<u32> sender;
    if (!keyed_list_take(board, s16(key), message, takes_it, sender)) return {};
    return u16(*message);
}

} // namespace game
