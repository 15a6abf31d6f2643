/// Linked lists of records that begin with a node. A list starts at a node in its owner, which is no member itself.
#pragma once

#include "guest/routine.hpp"

namespace game {
using namespace guest;

union ListNode {
    u8 bytes[8];
    Field<0, Ptr<ListNode>> next;
    Field<4, Ptr<ListNode>> previous;
};
static_assert(fits(&ListNode::next, &ListNode::previous));

void list_link_after(Ptr<ListNode> node, Ptr<ListNode> place);
GUEST_ROUTINE(0x800F2C9C, list_link_after);

/// Takes the node out of its list; its own links stay as they were.
void list_unlink(Ptr<ListNode> node);
GUEST_ROUTINE(0x800F2CBC, list_unlink);

} // namespace game
