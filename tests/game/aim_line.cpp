/*
 * Builds small halls from rows of letters, lets a player aim along a row and checks where the line
 * ends, what it met and who is told of it. The later cases step the line's, the mark's and the
 * trails' updates by hand, one call a frame, so a changed flag or position shows in them after the
 * next step. The row runs along x, and the wall at its right end faces the player at x 4900.
 */
#include "game/weapons/aim_line.hpp"
#include "game/weapons/trails.hpp"
#include "game/world/placements.hpp"
#include "tests/game/shooting_range.hpp"

using namespace game;

struct AimLines : ShootingRange {};

// a aims; the other letters as with shots. The hall has a ceiling, so walls are told from the space above it.
TEST_F(AimLines, EndAtWhatIsFirst) {
    // Each row has what is met first nearest to a: in the fourth one the thing stands before the
    // box, so the box must not be reported. A pitch of 0.9 climbs about 1.26 units for each unit
    // along the ground, so a ceiling at 320 is met within 254 units, well before the wall.
    constexpr struct {
        const char* row;
        float pitch;
        bool indoors;
        AimLine::Result result;
        AimLine::Met met;
    } cases[]{
        {"#a.......#", 0, true, AimLine::found, AimLine::wall},
        {"#a.......#", 0, false, AimLine::found, AimLine::wall},
        {"#a...p...#", 0, true, AimLine::found, AimLine::area_box},
        {"#a..t..p.#", 0, true, AimLine::found, AimLine::thing},
        {"#a..e....#", 0, true, AimLine::found, AimLine::character},
        {"#a.......#", -0.9f, true, AimLine::found, AimLine::level},
        {"#a.......#", 0.9f, true, AimLine::found, AimLine::level},
        {"#a.......#", 0.9f, false, AimLine::lost, AimLine::nothing},
        {"#a.......#", 1.5707963f, true, AimLine::found, AimLine::level},
    };
    for (const auto& [row, pitch, indoors, result, met] : cases) {
        SCOPED_TRACE(testing::Message() << row << " up " << pitch << (indoors ? " indoors" : ""));
        const std::string_view text = row;
        const auto has = [&](char letter) { return text.find(letter) != text.npos; };
        // The pool is emptied for each row, so the pointer to the line of the row before is
        // cleared with it.
        object_pool_init();
        aim_lines[0] = null;
        TextMap map{"##########", text, "##########"};
        map.load();
        if (has('p')) put_box(map.at('p'), 30);
        stage_areas[0].ceiling = 320;
        stage_areas[0].flags = u8(indoors ? Area::closed : 0);
        const auto player = armed(player_role, map.at('a'));
        const auto enemy = has('e') ? armed(enemy_role, map.at('e')) : Ptr<ObjectSlot>();
        if (has('t')) {
            const auto thing = machine.thing(map.at('t'), {30, 200, 30});
            thing->record.as<Prop>()->flags = PropPlacement::breaks;
        }
        point(player, quarter, pitch);
        const AimLine& line = *aim(player);

        // A lost line has met nothing, so what follows, which is about the place of a hit, is left
        // out for it.
        EXPECT_EQ(line.result, result);
        if (result == AimLine::lost) continue;
        EXPECT_EQ(line.met, met);
        const Point end = *line.end, hit = *line.hit_place;
        EXPECT_NEAR(distance_between(end, hit), 1, 0.01); // a unit before it
        if (met == AimLine::level) {
            EXPECT_EQ(hit.y, pitch > 0 ? 320 : 0);
        }
        if (met == AimLine::wall) {
            EXPECT_NEAR(hit.x, 4900, 1);
        }
        // The bit is set in the player's own record here, when he aims at an enemy.
        EXPECT_EQ(bool(record(player).intents & Character::aims_at_player), met == AimLine::character);
        EXPECT_EQ(aimed_bodies[0].value().address != 0, has('t'));
        // Without an enemy the left side is false, which is right for those rows as well.
        EXPECT_EQ(enemy && record(enemy).notices & Character::in_line_of_fire, met == AimLine::character);
    }
}

/// They are looked for along four pieces of a length of their own.
TEST_F(AimLines, MeetWallsWhateverTheirReach) {
    TextMap map{"##########", "#a.......#", "##########"};
    map.load();
    const auto player = armed(player_role, map.at('a'));
    // Four pieces of 500 reach 2000, so the wall is found in one of the first two; a piece of 5000
    // goes beyond it at once. With 100 the four end after 400, short of the wall.
    for (const double length : {500, 5000}) {
        aim_line_constants->search_length = length;
        const AimLine& line = *aim(player);
        EXPECT_EQ(line.met, AimLine::wall) << length;
        EXPECT_NEAR(line.hit_place->x, 4900, 1) << length;
    }
    aim_line_constants->search_length = 100;
    EXPECT_EQ(aim(player)->result, AimLine::lost) << "too far away";
}

TEST_F(AimLines, FollowTheirCharacter) {
    TextMap map{"##########", "#a.......#", "##########"};
    map.load();
    const auto player = armed(player_role, map.at('a'));
    const AimLine& line = *aim(player);
    EXPECT_EQ(record(player).aim_point->x, line.end->x);
    EXPECT_EQ(all<aim_mark_update>().size(), 1u);

    // The flag alone changes nothing: the line goes idle in its next update.
    record(player).flags.clear(Character::wants_to_aim);
    step<aim_line_update>();
    EXPECT_EQ(line.state, AimLine::idle);

    // While the weapon kicks, the line stays where it was.
    record(player).flags |= Character::wants_to_aim;
    step<aim_line_update>();
    // Frame 4 of an animation that ends with 7 is one that still runs. The pitch changes
    // meanwhile, and two updates go by, so a line that followed would have moved its muzzle.
    record(player).upper_frame = 4;
    record(player).upper_last_frame = 7;
    const float before = line.muzzle->y;
    point(player, quarter, 0.3f);
    step<aim_line_update>();
    step<aim_line_update>();
    EXPECT_EQ(line.muzzle->y, before);
    EXPECT_FALSE(aim_line_is_seen(line, record(player)));

    record(player).flags |= Character::leaves;
    step<aim_mark_update>();
    step<aim_line_update>();
    EXPECT_TRUE(all<aim_line_update>().empty());
    EXPECT_TRUE(all<aim_mark_update>().empty());
}

TEST_F(AimLines, TrailsFollowTheMuzzle) {
    TextMap map{"##########", "#a.......#", "##########"};
    map.load();
    const auto player = armed(player_role, map.at('a'));
    spawn_aiming_trail(player);
    spawn_lamp_trail(player);
    // Twenty frames are more than the twelve points of a trail, so none is left from its start.
    // The player moves 10 a frame, which puts point i 10 * i behind the muzzle, the last one 110.
    // The lamp's trail begins 5 further on.
    for (int frame = 0; frame < 20; ++frame) {
        record(player).position->x += 10;
        point(player, quarter);
        step<weapon_trail_update>();
    }
    for (const auto slot : all<weapon_trail_update>()) {
        const Trail& trail = *slot->record.as<Trail>();
        const float muzzle = record(player).position->x + muzzles[0].x + (trail.look == Trail::lamp ? 5 : 0);
        EXPECT_EQ(trail.length, 11);
        for (s32 i = 0; i < 12; ++i) EXPECT_EQ(trail.points[i].place[0], s16(muzzle - 10 * float(i)));
    }
}
