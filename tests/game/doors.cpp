/// Doors of all kinds, between two rooms of a small map.
#include "game/props/doors.hpp"

#include "game/events/triggers.hpp"
#include "game/game_state.hpp"
#include "game/props/messages.hpp"
#include "game/stage/stage_setup.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/world/areas.hpp"
#include "game/world/contacts.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/walls.hpp"
#include "tests/support/bodies.hpp"
#include "tests/support/story_play.hpp"

#include <gtest/gtest.h>

#include <numbers>

using namespace game;

// One door between two rooms. The tests drive it with messages on the keyed list and let figures
// walk against it, while the door's record shows its state. Each DoorStep loads its map anew, so a
// test that needs an untouched door makes another one.
struct DoorStep : PeopledMachine {
    // The near room ends at z = 5000 and the far one begins at 5020, so 5010 is the middle of the
    // wall between them.
    static constexpr float wall = 5010, x = 4800;
    cartridge::MapPlan plan{"two rooms"};
    Ptr<ObjectSlot> door;

    explicit DoorStep(DoorKind kind, u8 flags = 0) {
        const int near = plan.area({.name = "near"}), far = plan.area({.name = "far"});
        const int first = plan.room({.name = "the near room", .area = near, .plot = {4000, 4000, 6000, 5000}});
        const int second = plan.room({.name = "the far room", .area = far, .plot = {4000, 5020, 6000, 6000}});
        plan.door(first, second, int(x) - 55, {.kind = kind, .flags = flags});
        TextMap::load(plan);
        // The door is made from the loaded map, so these steps keep their order: mode, empty
        // message board, prepared records, and then the spawn.
        stage_data_kind = 1;
        game_mode_bits = mode_play | play_is_updated;
        keyed_list_reset();
        stage_records_prepare();
        EXPECT_TRUE(stage_doors_spawn());
        // Taken right after the spawn, while the new door is at the head of the tracked list.
        door = tracked_head;
    }

    const Door& record() const { return *door->record.as<Door>(); }
    // The key is 0 because the plan has just this one door.
    static void tell(u16 message) { keyed_list_add(for_doors, 0, s16(message), 0); }
    static void step(int frames = 1, u16 message = 0) {
        for (; frames > 0; --frames) {
            // The message is put up anew before each update, so the door hears it for as long as
            // the steps last. 0 means that nothing is said.
            if (message) tell(message);
            object_run_updates();
        }
    }
    /// Frames until it is in a state; at most some seconds.
    int frames_until(Door::State state, u16 message = 0) {
        // The state is looked at after an update, so the least result is 1 and the most 199.
        for (int frame = 1; frame < 200; ++frame) {
            step(1, message);
            if (record().state == state) return frame;
        }
        // Negative, so that a check for more than 0 fails when the state never came.
        return -1;
    }

    static void find_zone(const Character& figure) {
        // group_records_collect gets the zone by a guest pointer, so the old zone goes through
        // scratch memory and the new one is read back from there. The area must be derived after
        // that.
        const Ptr<s16> zone = scratch<s16>(64);
        *zone = s16(figure.zone);
        group_records_collect(figure.position, figure.area, zone, true);
        figure.zone = *zone;
        figure.area = area_of_zone(*zone);
    }

    /// Has a figure walk against the door, and says how far it came.
    float walk(ObjectRole role, bool to_far_room) {
        // The sign lets one formula serve both directions: 1 starts at z = 4810 and walks up, -1
        // starts at 5210 and walks down.
        const float way = to_far_room ? 1.0f : -1.0f;
        const auto slot = character(role, {x, 0, wall - 200 * way});
        const Character& figure = *slot->record.as<Character>();
        *figure.size = {28, 178, 28};
        figure.area = s16(to_far_room ? 0 : 1);
        // 80 frames of 5 are 400, so a figure that nothing stops ends 200 behind the wall. The
        // door isn't updated in this loop and keeps its state during the whole walk.
        for (int frame = 0; frame < 80; ++frame) {
            find_zone(figure);
            current_areas[0].first = figure.area.value();
            *figure.motion = Point{0, 0, 5 * way};
            // The contact steps work on the motion that was just set, and the figure moves by what
            // they leave of it. So the motion is set anew in each frame, and the position changes
            // last.
            object_grid_cell_update(slot);
            character_object_contact_damage(slot);
            character_touched_nodes_collect(slot, every_node_for_it);
            character_node_track(slot);
            figure.position->z += figure.motion->z;
        }
        // Read before the slot is freed. The result is negative before the wall and positive
        // behind it, whichever way he went: -200 is the start, 200 the end of a free walk.
        const float reached = figure.position->z;
        object_free(slot);
        return (reached - wall) * way;
    }
};

TEST(Doors, LetThroughWhoComesWhileTheyAreOpen) {
    for (const DoorKind kind : {door_rises, door_slides, door_slides_apart, door_swings, door_swings_apart})
        for (const ObjectRole role : {player_role, enemy_role})
            for (const bool to_far_room : {true, false}) {
                SCOPED_TRACE(testing::Message()
                             << "kind " << int(kind) << ", role " << int(role) << (to_far_room ? ", forth" : ", back"));
                // A new map for each combination, so that no door is still moving from the one
                // before.
                DoorStep doors(kind);
                EXPECT_LT(doors.walk(role, to_far_room), -10) << "it is shut";
                EXPECT_GT(doors.frames_until(Door::stands_open, Door::open), 0);
                EXPECT_GT(doors.walk(role, to_far_room), 100) << "it is open";
                // No message is given any more, so the door has to shut on its own account.
                EXPECT_GT(doors.frames_until(Door::shut), 0) << "nobody is there any more";
                EXPECT_LT(doors.walk(role, to_far_room), -10) << "it is shut again";
            }
}

TEST(Doors, ShutByThemselvesOnlyWhenNobodyIsThere) {
    for (const DoorKind kind : {door_rises, door_slides, door_slides_apart, door_swings, door_swings_apart}) {
        SCOPED_TRACE(int(kind));
        DoorStep doors(kind);
        doors.frames_until(Door::stands_open, Door::open);
        // 300 frames are more than the 199 that frames_until allows for shutting, so the door
        // would have shut by now without the message.
        doors.step(300, Door::somebody_there);
        EXPECT_EQ(doors.record().state, Door::stands_open);
        EXPECT_GT(doors.frames_until(Door::shut), 0);
        // Compared exactly: a door that came back a little beside its place would drift with each
        // use.
        EXPECT_EQ(doors.record().position->x, doors.record().home->x);
        EXPECT_EQ(doors.record().position->y, 0);
        EXPECT_EQ(doors.record().heading, doors.record().shut_heading);
    }
}

TEST(Doors, DoAtOnceWhatScriptsTellThem) {
    for (const DoorKind kind : {door_slides, door_slides_apart, door_swings}) {
        SCOPED_TRACE(int(kind));
        DoorStep doors(kind);
        // The events' mode instead of play, as scripts run in it.
        game_mode_bits = mode_event | event_is_updated;
        // A single update has to end in the open state; the moving state in between would fail
        // here.
        doors.step(1, Door::open_at_once);
        EXPECT_EQ(doors.record().state, Door::stands_open);
        doors.step(2, Door::shut_at_once);
        doors.step(1);
        EXPECT_EQ(doors.record().state, Door::shut);
    }
}

// Nobody takes what is left for things that are gone.
TEST(Doors, HearWhileTheBoardIsFull) {
    DoorStep doors(door_swings);
    // Forty entries for other receivers crowd the board before the door's message is added.
    for (s16 key = 0; key < 40; ++key) keyed_list_add(for_props, key, 4, 0);
    doors.step(1, Door::open);
    EXPECT_EQ(doors.record().state, Door::opens);
}

TEST(Doors, ShowTheOtherRoomOnlyWhileOpen) {
    DoorStep doors(door_slides_apart);
    // No zone is set for a scene, so the areas follow from the player alone.
    scene_zone = second_scene_zone = -1;
    const auto player = doors.character(player_role, {DoorStep::x + 55, 0, DoorStep::wall - 60});
    const Character& figure = *player->record.as<Character>();
    figure.number = 0;
    // area_flags_update goes by the player's zone and area, so these are found first. He stands 60
    // before the wall in area 0; the second area is -1 while the door is shut and 1, the far room,
    // once it's open.
    doors.find_zone(figure);
    area_flags_update(player->record.as<Character>());
    EXPECT_EQ(current_areas[0].second, -1);
    doors.frames_until(Door::stands_open, Door::open);
    area_flags_update(player->record.as<Character>());
    EXPECT_EQ(current_areas[0].second, 1);
}

TEST(Doors, ThatFindNoRoomAreLeftOut) {
    DoorStep doors(door_swings_apart);
    // Takes slots until none is left, so that the next spawn of doors must fail.
    while (object_alloc(19, 4, not_drawn)) {
    }
    EXPECT_FALSE(stage_doors_spawn());
    // The door that was there before the failed spawn still has to work.
    doors.step(5, Door::open);
    EXPECT_EQ(doors.record().state, Door::opens);
}

/// The doors of the great hall, with its scripts: who wants to open the last two needs a key.
struct HallDoors : testing::Test, StoryPlay {
    void SetUp() override {
        start(16);
        // The enemies are moved after these 150 frames. At x = 9000 they are far from the doors
        // and can't disturb the walks.
        step(5 * 30);
        for (Ptr<ObjectSlot> slot = update_head; slot; slot = slot->updates->next)
            if (slot->role == enemy_role) slot->record.as<Character>()->position->x = 9000;
    }
    static const Door& door(s16 number) {
        // Slots without an owner are passed over, and the number is compared just for those that
        // have one.
        for (const auto slot : all(callback<stage_door_update>))
            if (const Ptr<Door> door = slot->record.as<Door>(); slot->owner && door->number == number) return *door;
        // Ends the test with a failure instead of giving back a door that isn't there.
        throw std::out_of_range("no such door");
    }
    void stand(Point place, float heading) {
        const Character& him = player();
        *him.position = place;
        him.heading = heading;
        // Tells the game that the new place isn't the result of walking; the ten frames after it
        // let the other updates catch up.
        him.flags |= Character::was_put_elsewhere;
        step(10);
    }

    /// Stands before a door, and presses the button for actions. Whether that lets him to the other side; the door is
    /// shut again then.
    bool goes_through(s16 number, bool to_chambers) {
        const Door& one = door(number);
        const float wall = 5710, way = to_chambers ? 1.0f : -1.0f,
                    heading = to_chambers ? 0 : std::numbers::pi_v<float>;
        // He stands 55 before the wall and faces it: heading 0 looks along z, half a turn looks
        // back. The door's centre is relative to its position, so both are added.
        stand({one.position->x + one.centre->x, 0, wall - 55 * way}, heading);
        // The button is held for one frame, and the 90 frames after it leave time for opening and
        // passing.
        step(1, {.held = pad_a});
        step(90);
        // Nothing leads him through one that rises: he walks.
        const bool is_through =
            one.kind == door_rises ? one.state == Door::stands_open : (player().position->z - wall) * way > 0;
        // Wherever he ended, he is put 400 before the wall, so that nobody keeps the door open.
        // The next call can then start from a shut door.
        stand({5000, 0, wall - 400}, 0);
        step(150);
        EXPECT_EQ(one.state, Door::shut);
        return is_through;
    }
};

TEST_F(HallDoors, LetThroughWhoPressesTheActionButton) {
    for (const s16 number : {0, 1, 2})
        for (const bool to_chambers : {true, false})
            EXPECT_TRUE(goes_through(number, to_chambers)) << number << (to_chambers ? ", forth" : ", back");
}

TEST_F(HallDoors, StayLockedUntilThereIsAKey) {
    for (const s16 number : {3, 4}) EXPECT_FALSE(goes_through(number, true)) << number;

    constexpr s16 captains_class = 1;
    // The results are written through guest pointers, so they need places in guest memory.
    const Local<s16> first, count;
    // Without a found range the loop below would run over meaningless numbers, so the test stops
    // here.
    ASSERT_TRUE(saved_characters_find(first, count));
    // The whole class must be dead before the trigger tells that one of them died.
    for (s32 i = *first; i < *first + *count; ++i) stage_progress->characters[i].health = 0;
    event_trigger(EventTrigger::enemy_died, captains_class);
    step(5 * 30);
    for (const s16 number : {3, 4})
        for (const bool to_chambers : {true, false})
            EXPECT_TRUE(goes_through(number, to_chambers)) << number << (to_chambers ? ", forth" : ", back");
}
