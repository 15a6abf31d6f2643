#include "game/props/messages.hpp"

#include "guest/calls.hpp"

namespace game {

u16 next_message(Board board, s32 key, bool takes_it) {
    const Local<s16> message;
    const Local<u32> sender;
    return keyed_list_take(board, s16(key), message, takes_it, sender) ? u16(*message) : u16(0);
}

bool prop_is_told(u16 key) {
    const Local<s16> message;
    const Local<u32> sender;
    return keyed_list_take(for_props, s16(key | 0x100), message, true, sender);
}

} // namespace game
