/// Doors of all kinds, between two rooms of a small map.
#include "game/props/doors.hpp"

#include "game/game_state.hpp"
#include "game/props/messages.hpp"
#include "game/stage/stage_setup.hpp"
#include "game/stage/stages.hpp"
#include "game/system/keyed_list.hpp"
#include "game/world/areas.hpp"
#include "game/world/contacts.hpp"
#include "game/world/walls.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

using namespace game;

struct DoorStep : PeopledMachine {
    static constexpr float wall = 5010, x = 4800;
    cartridge::MapPlan plan{"two rooms"};
    Ptr<ObjectSlot> door;

    explicit DoorStep(DoorKind kind, u8 flags = 0) {
        const int near = plan.area({.name = "near"}), far = plan.area({.name = "far"});
        const int first = plan.room({.name = "the near room", .area = near, .plot = {4000, 4000, 6000, 5000}});
        const int second = plan.room({.name = "the far room", .area = far, .plot = {4000, 5020, 6000, 6000}});
        plan.door(first, second, int(x) - 55, {.kind = kind, .flags = flags});
        TextMap::load(plan);
        stage_data_kind = 1;
        game_mode_bits = mode_play | play_is_updated;
        keyed_list_reset();
        stage_records_prepare();
        EXPECT_TRUE(stage_doors_spawn());
        door = tracked_head;
    }

    const Door& record() const { return *door->record.as<Door>(); }
    static void tell(u16 message) { keyed_list_add(for_doors, 0, s16(message), 0); }
    static void step(int frames = 1, u16 message = 0) {
        for (; frames > 0; --frames) {
            if (message) tell(message);
            object_run_updates();
        }
    }
    /// Frames until it is in a state; at most some seconds.
    int frames_until(Door::State state, u16 message = 0) {
        for (int frame = 1; frame < 200; ++frame) {
            step(1, message);
            if (record().state == state) return frame;
        }
        return -1;
    }

    static void find_zone(const Character& figure) {
        const Ptr<s16> zone = scratch<s16>(64);
        *zone = s16(figure.zone);
        group_records_collect(figure.position, figure.area, zone, true);
        figure.zone = *zone;
        figure.area = area_of_zone(*zone);
    }

    /// Has a figure walk against the door, and says how far it came.
    float walk(ObjectRole role, bool to_far_room) {
        const float way = to_far_room ? 1.0f : -1.0f;
        const auto slot = character(role, {x, 0, wall - 200 * way});
        const Character& figure = *slot->record.as<Character>();
        *figure.size = {28, 178, 28};
        figure.area = s16(to_far_room ? 0 : 1);
        for (int frame = 0; frame < 80; ++frame) {
            find_zone(figure);
            current_areas[0].first = figure.area.value();
            *figure.motion = Point{0, 0, 5 * way};
            object_grid_cell_update(slot);
            character_object_contact_damage(slot);
            character_touched_nodes_collect(slot, every_node_for_it);
            character_node_track(slot);
            figure.position->z += figure.motion->z;
        }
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
                DoorStep doors(kind);
                EXPECT_LT(doors.walk(role, to_far_room), -10) << "it is shut";
                EXPECT_GT(doors.frames_until(Door::stands_open, Door::open), 0);
                EXPECT_GT(doors.walk(role, to_far_room), 100) << "it is open";
                EXPECT_GT(doors.frames_until(Door::shut), 0) << "nobody is there any more";
                EXPECT_LT(doors.walk(role, to_far_room), -10) << "it is shut again";
            }
}

TEST(Doors, ShutByThemselvesOnlyWhenNobodyIsThere) {
    for (const DoorKind kind : {door_rises, door_slides, door_slides_apart, door_swings, door_swings_apart}) {
        SCOPED_TRACE(int(kind));
        DoorStep doors(kind);
        doors.frames_until(Door::stands_open, Door::open);
        doors.step(300, Door::somebody_there);
        EXPECT_EQ(doors.record().state, Door::stands_open);
        EXPECT_GT(doors.frames_until(Door::shut), 0);
        EXPECT_EQ(doors.record().position->x, doors.record().home->x);
        EXPECT_EQ(doors.record().position->y, 0);
        EXPECT_EQ(doors.record().heading, doors.record().shut_heading);
    }
}

TEST(Doors, DoAtOnceWhatScriptsTellThem) {
    for (const DoorKind kind : {door_slides, door_slides_apart, door_swings}) {
        SCOPED_TRACE(int(kind));
        DoorStep doors(kind);
        game_mode_bits = mode_event | event_is_updated;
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
    for (s16 key = 0; key < 40; ++key) keyed_list_add(for_props, key, 4, 0);
    doors.step(1, Door::open);
    EXPECT_EQ(doors.record().state, Door::opens);
}

TEST(Doors, ShowTheOtherRoomOnlyWhileOpen) {
    DoorStep doors(door_slides_apart);
    scene_zone = second_scene_zone = s16(-1);
    const auto player = doors.character(player_role, {DoorStep::x + 55, 0, DoorStep::wall - 60});
    const Character& figure = *player->record.as<Character>();
    figure.number = 0;
    doors.find_zone(figure);
    area_flags_update(player->record.as<Character>());
    EXPECT_EQ(current_areas[0].second, -1);
    doors.frames_until(Door::stands_open, Door::open);
    area_flags_update(player->record.as<Character>());
    EXPECT_EQ(current_areas[0].second, 1);
}

TEST(Doors, ThatFindNoRoomAreLeftOut) {
    DoorStep doors(door_swings_apart);
    while (object_alloc(19, 4, not_drawn)) {
    }
    EXPECT_FALSE(stage_doors_spawn());
    doors.step(5, Door::open);
    EXPECT_EQ(doors.record().state, Door::opens);
}
