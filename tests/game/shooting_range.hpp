/// People with weapons on a small map, and ways to fire them.
#pragma once

#include "game/camera/camera.hpp"
#include "game/math/angles.hpp"
#include "game/math/bearings.hpp"
#include "game/stage/stages.hpp"
#include "game/weapons/aim_line.hpp"
#include "game/weapons/shots.hpp"
#include "game/world/area_boxes.hpp"
#include "game/world/areas.hpp"
#include "game/world/weapons.hpp"
#include "tests/support/bodies.hpp"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <vector>

struct ShootingRange : testing::Test {
    static constexpr float hand_height = 98, // so that shots fly a metre above the floor, where bodies are
        quarter = std::numbers::pi_v<float> / 2;

    PeopledMachine machine;

    ShootingRange() {
        using namespace game;
        game_mode_bits = mode_play | play_is_updated;
        cameras[0] = machine.scratch<Camera>(0x1000);
        stage_data_index = 22;
    }

    static const game::Character& record(guest::Ptr<game::ObjectSlot> slot) {
        return *slot->record.as<game::Character>();
    }

    /// The hand points the weapon in a direction; pitches are positive upwards.
    static void point(guest::Ptr<game::ObjectSlot> slot, float heading, float pitch = 0) {
        const game::Character& character = record(slot);
        const game::Matrix& hand = character.bones[game::Bone::right_hand];
        const float s = std::sin(heading), c = std::cos(heading), up = std::sin(pitch), flat = std::cos(pitch);
        hand.axes[0] = {s * flat, up, c * flat};
        hand.axes[1] = {-s * up, flat, -c * up};
        hand.axes[2] = {-c, 0, s};
        const game::Point foot = *character.position;
        *hand.translation = {foot.x, foot.y + hand_height, foot.z};
        character.heading = heading;
    }
    static guest::Ptr<game::ObjectSlot> armed(game::ObjectRole role, game::Point at,
                                              u8 weapon = game::Weapon::hand_gun) {
        const auto slot = PeopledMachine::character(role, at);
        record(slot).weapon = weapon;
        record(slot).area = 0;
        record(slot).damage = 0;
        if (role == game::player_role) game::player_records[0] = slot->record.as<game::Character>();
        point(slot, quarter); // along +x
        return slot;
    }

    /// A world without walls.
    static void load_open_field() {
        cartridge::MapPlan plan("a field");
        plan.area({.name = "outside", .ceiling = 1000});
        plan.room({.name = "field", .plot = {200, 200, 9800, 9800}});
        TextMap::load(plan);
        for (u32 cell = 0; cell < game::grid_cells.count; ++cell) game::grid_cells[cell].count = 0;
    }

    /// Something that only shots and looks heed, two metres high.
    static void put_box(game::Point at, float half) {
        const game::AreaBox& box = game::area_boxes[0];
        *box.position = at;
        *box.size = {half, 200, half};
        *box.box->low = {at.x - half, 0, at.z - half};
        *box.box->high = {at.x + half, 200, at.z + half};
        box.areas[0] = 0;
        box.areas[1] = game::AreaBox::no_area;
        box.turn = 0;
        box.kind = 0;
        game::area_boxes[1].position->x = -1;
    }

    template <auto Update> static auto all() { return game::all(game::callback<Update>); }
    /// A frame for all of them. Says whether there were any.
    template <auto Update> static bool step() {
        const auto found = all<Update>();
        for (const auto slot : found) slot->update(slot);
        return !found.empty();
    }

    /// A player's aim line, as it is after some frames of aiming.
    static guest::Ptr<game::AimLine> aim(guest::Ptr<game::ObjectSlot> slot) {
        using namespace game;
        record(slot).flags |= Character::wants_to_aim;
        if (!aim_lines[u32(record(slot).number)]) spawn_aim_line(slot);
        const guest::Ptr<ObjectSlot> line = aim_lines[u32(record(slot).number)];
        for (int frame = 0; frame < 3; ++frame) aim_line_update(line);
        return line->record.as<AimLine>();
    }

    /// Fires and lets the shots fly to their ends. Returns how many frames that took.
    static int fire(guest::Ptr<game::ObjectSlot> slot, s16 mode = game::single_shot, float speed = 160) {
        if (game::is_player(*slot)) aim(slot);
        const game::Point at = *record(slot).position;
        game::spawn_projectile(slot, at.x, at.y, at.z, speed, 5, mode);
        int frames = 0;
        while (step<game::projectile_update>()) ++frames;
        return frames;
    }
};
