/*
 * Links and unlinks nodes without walking the list, whose last node has a null `next`.
 */
#include "game/sound/synthesizer/list.hpp"

namespace game {

void list_link_after(Ptr<ListNode> node, Ptr<ListNode> place) {
    node->next = place->next;
    node->previous = place;
    if (place->next) place->next->previous = node;
    // This comes last, since the lines above still need the old `place->next`.
    place->next = node;
}

void list_unlink(Ptr<ListNode> node) {
    if (node->next) node->next->previous = node->previous;
    if (node->previous) node->previous->next = node->next;
}

extern const std::span<const RoutineEntry> list_routines{routines<list_link_after, list_unlink>};

} // namespace game
