/*
 * Checks stages from the start of a map to its sounds: where players begin, what maps keep and
 * give back, how damaged map data is met, and what the surroundings sound like. A StagePlay starts
 * maps, moves between them and steps frames, while the tests read and write the game's global
 * state directly. Since that state outlives a single case, the tables of cases are worked through
 * by setting everything up again first and applying the case's own change last. The sound tests
 * share a fixture that puts a recorder in place of the sound routine, so they compare recorded
 * calls.
 */
#include "game/stage/stage_setup.hpp"

#include "cartridge/compress.hpp"
#include "cartridge/maps/maps.hpp"
#include "game/camera/camera.hpp"
#include "game/characters/damage.hpp"
#include "game/characters/hit_reactions.hpp"
#include "game/effects/sheets.hpp"
#include "game/graphics/microcodes.hpp"
#include "game/math/bearings.hpp"
#include "game/math/random.hpp"
#include "game/props/flying_machine.hpp"
#include "game/stage/ambience.hpp"
#include "game/stage/stage_data.hpp"
#include "game/world/character_kinds.hpp"
#include "game/world/map_memory.hpp"
#include "game/world/map_tables.hpp"
#include "game/world/place_sounds.hpp"
#include "game/world/placements.hpp"
#include "guest/errors.hpp"
#include "tests/support/display_list_check.hpp"
#include "tests/support/stage_play.hpp"

#include <gtest/gtest.h>

#include <chrono>
#include <malloc.h>
#include <map>
#include <numbers>
#include <random>
#include <set>

using namespace game;

// Walks the list of free objects from its head. If the count is the same before and after a map
// was visited, as many objects were given back as had been taken.
static u32 free_objects() {
    u32 count = 0;
    for (Ptr<ObjectSlot> slot = free_head; slot; slot = slot->free->next) ++count;
    return count;
}

// --- where one begins ------------------------------------------------------------------------------------------------

TEST(Stages, PlayersBeginWhereTheyCameIn) {
    const StagePlay play;
    const auto nothing = [] {};
    const struct {
        const char* name;
        float z;
        s16 entrance;
        void (*prepare)();
    } cases[]{
        {"at the start", 4200, 0, nothing},
        {"at an entrance without a place for the camera", 5850, 2,
         [] {
             // Turning the camera's markers into lamps leaves entrance 2 with a place for the
             // player but none for the camera. The start must be the same 5850 as with the
             // markers, and an eye must still be found within 1000 units.
             map_change_pending = true;
             entrance = 2;
             for (s32 i = 0; i < marker_count; ++i)
                 if (stage_markers[u32(i)].kind == spawn_view_marker) stage_markers[u32(i)].kind = lamp_marker;
         }},
        {"at a checkpoint", 5900, 1,
         [] {
             // The entrance is 0 when this case begins, yet 1 is expected afterwards:
             // spawn_place_choose itself has to turn a start at a checkpoint into an entrance.
             stage_progress->starts_at_checkpoint = 1;
             event_progress->checkpoint = 1;
         }},
        {"at an entrance", 5850, 2,
         [] {
             map_change_pending = true;
             entrance = 2;
         }},
        {"at an entrance that isn't there", 4200, 9,
         [] {
             // No place belongs to entrance 9, so the player must land at 4200 like one who begins
             // at the start. The number itself isn't corrected and stays 9.
             map_change_pending = true;
             entrance = 9;
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        new_game_reset();
        set_play_mode(1);
        set_current_map(0);
        map_change_pending = false;
        entrance = 0;
        // Loaded anew for each case, because an earlier one has changed the kinds of markers. The
        // case's prepare has to run after this, or loading would undo its changes.
        ASSERT_TRUE(load_stage_tables());
        game_mode_bits = 0;
        c.prepare();
        spawn_place_choose();
        EXPECT_EQ(player_starts[0].z, c.z);
        EXPECT_EQ(entrance, c.entrance);
        EXPECT_LT(plan_distance(player_starts[0], start_eyes[0]), 1000);
        EXPECT_GE(start_zones[0], 0);
        EXPECT_EQ(game_mode_bits, mode_play | play_is_updated);
    }
}

TEST(Stages, SeveralPlayersNeverShareAStart) {
    StagePlay play;
    // Each vector keeps the places in the order of the players, so two matches with the same four
    // places dealt differently count as two entries. More than one entry proves that the order
    // varies.
    std::set<std::vector<float>> orders;
    for (int match = 0; match < 20; ++match) {
        random_u32(); // as much does between two matches
        set_play_mode(4);
        set_current_map(64);
        map_change_pending = false;
        ASSERT_TRUE(load_stage_tables());
        spawn_place_choose();
        std::vector<float> places;
        // x + 2z folds a place into one number. Four different numbers prove four different
        // places.
        for (u32 player = 0; player < 4; ++player)
            places.push_back(player_starts[player].x + 2 * player_starts[player].z);
        orders.insert(places);
        EXPECT_EQ(std::set(places.begin(), places.end()).size(), 4u);
    }
    EXPECT_GT(orders.size(), 1u);
}

// --- from map to map -------------------------------------------------------------------------------------------------

TEST(Stages, MapsComeAndGoWithoutATrace) {
    StagePlay play;
    play.start(0);
    // Holds the count from a map's first visit. emplace leaves an existing entry alone, so every
    // later round is compared with the first and not with the one before, and a slow loss of
    // objects can't slip through.
    std::map<s16, u32> free; // objects, by map
    size_t host_memory = 0;
    for (int round = 0; round < 100; ++round) {
        for (const u8 map : {16, 17, 52, 62, 0}) {
            play.go_to(map, 1);
            ASSERT_EQ(current_map, map);
            ASSERT_TRUE(player_records[0]);
            play.step(3);
            const u32 now = free_objects();
            EXPECT_EQ(free.emplace(map, now).first->second, now) << int(map) << " in round " << round;
        }
        StagePlay::sounds.clear();
        // Ten rounds go by before the measure is taken, so memory that is taken once and then kept
        // doesn't count. The 89 rounds after it, 445 changes of map, may add less than 10,000
        // bytes together.
        if (round == 10) host_memory = mallinfo2().uordblks;
    }
    EXPECT_LT(mallinfo2().uordblks, host_memory + 10'000);
}

// What a stage loads may be damaged or cut, and a routine may write where it has nothing: both are seen late, as a torn
// picture somewhere else.
TEST(Stages, ShowOnlyWhatIsThereAndLeaveTheRestAlone) {
    StagePlay play;
    const u32 programs = graphics_microcodes[triangle_microcode].code;
    const struct {
        const char* name;
        u32 start, end;
    } left_alone[]{
        {"the depth buffer and the program", 0x80000400, 0x800FEA60}, // only drawing changes the buffers
        {"the microcodes", programs, programs + 4 * u32(sample_microcodes::size)},
        {"constants", 0x80114000, 0x8011D3B0},
        {"the frame buffers", frame_buffers[0], 0x80400000},
    };
    // Turns an address of the guest into a pointer into the host's copy of its memory.
    const auto at = [](u32 address) { return guest::memory + (address - guest::memory_start); };
    // A copy of all four megabytes, taken before the first map starts. It begins at 0x80000000,
    // and the comparison below subtracts guest::memory_start to index it, so the two must be the
    // same address.
    const std::vector<u8> before(at(0x80000000), at(0x80400000));
    DisplayListCheck lists;
    for (const u8 map : {0, 16, 17, 52, 62, 63, 64, 80, 81}) {
        SCOPED_TRACE(int(map));
        play.start(map);
        for (int second = 0; second < 60; ++second) {
            // The pad changes every second and comes round after five: second 7 takes entry 7 % 5
            // = 2, the slanting stick. So a minute on each map has twelve seconds of each way.
            static constexpr HeldPad ways[]{{.stick_y = 80}, {pad_z}, {.stick_x = 70, .stick_y = 40}, {pad_a}, {pad_r}};
            play.step(30, ways[second % std::size(ways)]);
            // Only the last frame of every 30 is examined, after the play has gone on with that
            // pad for a second.
            ASSERT_EQ(lists.check(play.frame), "") << "after " << second << " seconds";
        }
        for (const auto& [name, start, end] : left_alone) {
            // mismatch stops at the first byte that differs, so reaching the end means that the
            // whole range is unchanged. The message gives the offset of that byte within guest
            // memory.
            const auto [changed, was] = std::mismatch(at(start), at(end), &before[start - guest::memory_start]);
            ASSERT_EQ(changed, at(end)) << name << ", at " << std::hex << (changed - guest::memory);
        }
    }
}

TEST(Stages, MapsRememberWhatHappenedThere) {
    StagePlay play;
    play.start(0);
    const Local<s32> first, count;
    const Local<s16> first_character, character_count;
    ASSERT_TRUE(saved_props_find(first, count));
    ASSERT_TRUE(saved_characters_find(first_character, character_count));
    ASSERT_GT(*count, 2);
    ASSERT_GT(*character_count, 0);
    const s32 prop = *first + 1;
    // A reference into stage_progress and not a copy, so the checks after each change of map see
    // what the game has made of the entry.
    const SavedCharacter& character = stage_progress->characters[*first_character];
    const s8 healthy = character.health;
    // The saved value is expected to be 0x41 when the player comes back and 1 when the stage
    // begins anew. The 0x40 set here is therefore the part that must first survive and then be
    // lost.
    saved_prop_change(prop, 1, 0x40);
    character.health = 0;

    play.go_to(16);
    // Coming back by entrance 2 is a return, which keeps dead characters and changed props. The
    // same map entered at 0 further down counts as a new beginning.
    play.go_to(0, 2);
    ASSERT_TRUE(saved_props_find(first, count));
    EXPECT_EQ(*first + 1, prop);
    EXPECT_EQ(stage_progress->props[prop], 0x41);
    EXPECT_EQ(character.health, 0) << "he is dead";

    play.go_to(0, 0);
    EXPECT_EQ(stage_progress->props[prop], 1) << "who enters a stage's first map at its start begins anew";
    EXPECT_EQ(character.health, healthy);
}

TEST(Stages, BadDataEndsTheStageAndNamesTheMap) {
    // Static, because the message box is a lambda without captures and can reach nothing local.
    static std::vector<std::string> messages;
    messages.clear();
    vesperin::set_message_box([](const char* text) { messages.push_back(text); });
    // The archive starts with four bytes, then comes an entry of four bytes for each map: that of
    // map 16 lies 4 + 4 * 16 = 68 bytes in. The last three bytes of an entry are an offset from
    // the archive's start, highest byte first.
    const auto entry_of = [](cartridge::Bytes& image, u32 map) { return &image[maps_archive.value + 4 + 4 * map]; };
    const struct {
        const char* name;
        u8 map;
        std::function<void()> damage;
    } cases[]{
        {"unknown", 84, [] {}},
        {"empty", 16,
         [&] {
             cartridge::Bytes image = sample_cartridge();
             // Map 16 gets the entry of map 17, so both begin at the same offset and nothing lies
             // between them.
             std::copy_n(entry_of(image, 17), 4, entry_of(image, 16));
             trelix::release_rom_image(std::move(image));
         }},
        {"damaged", 16,
         [&] {
             cartridge::Bytes image = sample_cartridge();
             const u8* const place = entry_of(image, 16);
             // Overwrites the first 300 bytes of the packed map and leaves its entry as it was, so
             // the map is found but can't be unpacked.
             std::fill_n(&image[maps_archive.value + u32(place[1] << 16 | place[2] << 8 | place[3])], 300, u8(0xA5));
             trelix::release_rom_image(std::move(image));
         }},
        {"too large", 16, [] { set_models[27].end = set_models[27].start.value() + 0x18000; }},
        {"backwards", 16, [] { set_textures[27].end = {0x1000}; }},
        {"no such kind", 16, [] { stage_kinds[27] = 13; }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        StagePlay play;
        play.start(0);
        // The yard has to be running before anything is damaged, so that the message comes from
        // the change of map and not from the start.
        c.damage();
        play.go_to(c.map);
        ASSERT_EQ(messages.size(), 1u);
        // The space after the number matters: without it "Map 16" would also be found in a message
        // about a map 160.
        EXPECT_NE(messages.back().find("Map " + std::to_string(c.map) + ' '), std::string::npos) << messages.back();
        play.step(2);
        EXPECT_TRUE(game_mode_bits.has(mode_title)) << "the title";
        play.step(30);
        messages.clear();
    }
    vesperin::set_message_box(nullptr);
}

// Damage that the loader can't see must not harm play either.
TEST(Stages, DamagedMapsAreRefusedOrPlayed) {
    constexpr u32 map = 16;
    static int refused;
    refused = 0;
    vesperin::set_message_box([](const char*) { ++refused; });
    const cartridge::Bytes good = cartridge::great_hall().block();
    // With the variable set, rounds go on for a minute. Otherwise there are 40, and the fixed seed
    // below makes them the same in every run.
    const bool long_run = std::getenv("KESTRUN_LONG_TESTS") != nullptr;
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    std::mt19937 random(1);
    int rounds = 0;
    for (; long_run ? std::chrono::steady_clock::now() < end : rounds < 40; ++rounds) {
        const auto damage = [&](cartridge::Bytes& bytes, size_t size) {
            // Changes one to four bytes, since random() % 4 + 1 lies between 1 and 4. A place may
            // be drawn twice.
            for (u32 i = random() % 4 + 1; i > 0; --i) bytes[random() % size] = u8(random());
        };
        cartridge::Bytes block = good;
        // Every fourth round damages the packed bytes, which tests unpacking. In the others the
        // block is damaged before it is packed, so it unpacks without complaint and the damage
        // reaches the code that uses the map.
        const bool damages_packed = rounds % 4 == 0;
        if (!damages_packed) damage(block, good.size() - 40000); // most of a block is its grid
        cartridge::Bytes packed = cartridge::compress(block);
        if (damages_packed) damage(packed, packed.size());

        cartridge::Bytes image = sample_cartridge();
        u8* const entries = &image[maps_archive.value + 4];
        // Entry 17 takes over the offset of entry 18, so the space for map 16 now reaches to where
        // map 18 begins. A damaged block may pack worse than the good one and need that room.
        std::copy_n(entries + 4 * (map + 2), 4, entries + 4 * (map + 1)); // the next map gives its room
        const auto place = [&](u32 entry) {
            const u8* const at = entries + 4 * entry;
            return maps_archive.value + u32(at[1] << 16 | at[2] << 8 | at[3]);
        };
        // A larger block would run into the next map's data, and the round would no longer be
        // about map 16 alone.
        ASSERT_LE(packed.size(), place(map + 1) - place(map));
        std::ranges::copy(packed, &image[place(map)]);

        StagePlay play;
        trelix::release_rom_image(std::move(image));
        play.start(map);
        play.step(2);
    }
    vesperin::set_message_box(nullptr);
    // Both ends matter. If nothing was refused, the damage did too little to be noticed; if there
    // was a message for every round, no damaged map was ever played.
    EXPECT_GT(refused, 0);
    EXPECT_LT(refused, rounds);
}

// --- sounds ----------------------------------------------------------------------------------------------------------

struct PlacedSound {
    u16 channel, sound;
    u8 volume, pan;
    bool operator==(const PlacedSound&) const = default;
};
// What the replaced sound routine was asked for, oldest first. It is static because the
// replacement has no captures, and the fixture empties it for each test.
static std::vector<PlacedSound> placed;

struct SoundsOfPlaces : testing::Test {
    StagePlay play;

    SoundsOfPlaces() {
        placed.clear();
        // Registers 4 to 7 carry the routine's four arguments. The casts cut each down to the
        // width of its field, so that the records can be compared with the tables.
        guest::replace_routine(routines<sound_play>[0], [](u8*, trelix_context* c) {
            placed.push_back({u16(c->r[4]), u16(c->r[5]), u8(c->r[6]), u8(c->r[7])});
        });
        play.start(0);
        *cameras[0]->position = {5000, 100, 5000};
        // All tests of this fixture hear from (5000, 5000). At yaw 0 the camera looks along +z, so
        // a sound at z = 6000 is straight ahead.
        cameras[0]->yaw = 0;
    }
};

TEST_F(SoundsOfPlaces, ComeFromTheirSide) {
    // Pan runs from 0 on the left over 64 in the middle to 127 on the right. Before and behind
    // sound alike. A quarter turn brings what was at +x to the middle.
    const struct {
        const char* name;
        float x, z, yaw;
        u8 pan;
    } cases[]{
        {"before", 5000, 6000, 0, 64},
        {"behind", 5000, 4000, 0, 64},
        {"left, which is +x", 6000, 5000, 0, 0},
        {"right", 4000, 5000, 0, 127},
        {"turned to it", 6000, 5000, float(std::numbers::pi / 2), 64},
    };
    for (const auto& c : cases) {
        cameras[0]->yaw = c.yaw;
        EXPECT_NEAR(position_to_sound_pan(c.x, c.z), c.pan, 1) << c.name;
    }
    // The numbers fit 600 divided by the distance: 600 / 600 = 1 and 600 / 1200 = 0.5. At no
    // distance at all the result is held at 2.
    EXPECT_EQ(listener_closeness(5000, 5600), 1);
    EXPECT_EQ(listener_closeness(5000, 6200), 0.5f);
    EXPECT_EQ(listener_closeness(5000, 5000), 2);
    // Two players have no common side or distance, so position drops out. The sound 1000 units to
    // the right gets the middle pan, and a closeness of 1 where one player would have less.
    player_mode_bits = two_players;
    EXPECT_EQ(position_to_sound_pan(4000, 5000), 64);
    EXPECT_EQ(listener_closeness(4000, 5000), 1);
}

TEST_F(SoundsOfPlaces, AreChosenByWhatHappens) {
    const struct {
        u8 kind;
        s32 number;
        // The lowest and highest sound that a request may choose. Where they are equal, the sound
        // is fixed.
        u16 channel, first, last;
        u8 volume;
    } cases[]{
        {cry, 0, 2, 125, 130, 127},
        {enemy_hit, 0x10000, 3, 141, 157, 127},
        {enemy_hit, 1, 3, 144, 144, 127},
        {enemy_shot, 0, 3, 141, 155, 127},
        {enemy_low_cry, 0, 3, 137, 138, 127},
        {sound_by_number, 66, 4, 66, 66, 64},
        {first_players_cry, 0, 2, 125, 130, 127},
        {other_players_cry, 0, 3, 125, 130, 127},
        {first_players_low_cry, 0, 2, 137, 138, 127},
        {other_players_low_cry, 0, 3, 137, 138, 127},
        {9, 66, 4, 66, 66, 64},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.kind));
        std::set<u16> sounds;
        // A request chooses at random, and both ends of its range have to turn up. The widest
        // range has 17 sounds, so 300 draws all but surely show them if they are drawn evenly.
        for (int i = 0; i < 300; ++i) {
            sound_kind_request(c.kind, 5000, 6000, c.number);
            EXPECT_EQ(placed.back().channel, c.channel);
            EXPECT_EQ(placed.back().volume, c.volume);
            sounds.insert(placed.back().sound);
        }
        // The set is sorted, so its first and last elements are the lowest and highest sound
        // heard.
        EXPECT_EQ(*sounds.begin(), c.first);
        EXPECT_EQ(*sounds.rbegin(), c.last);
    }
}

TEST_F(SoundsOfPlaces, SomeKindsCryWithALowVoice) {
    const struct {
        u8 kind;
        bool low_when_struck, low_when_hurt;
    } cases[]{
        {CharacterKind::player, false, false},           {CharacterKind::brings_repeater, true, false},
        {CharacterKind::low_voiced, true, true},         {CharacterKind::low_voiced_too, true, true},
        {CharacterKind::wandering_opponent, true, true},
    };
    const Character& player = *player_records[0];
    // 137 and 138 are the sounds that the low cries choose from in the test above.
    const auto was_low = [] { return placed.back().sound >= 137 && placed.back().sound <= 138; };
    for (const auto& c : cases) {
        SCOPED_TRACE(int(c.kind));
        // The player's own record poses as each kind in turn, so no enemy has to be brought into
        // play.
        player.kind = c.kind;
        cry_out(player);
        EXPECT_EQ(was_low(), c.low_when_struck);
        character_apply_damage(11, pointer_to(player), nobody);
        EXPECT_EQ(was_low(), c.low_when_hurt);
    }
}

TEST_F(SoundsOfPlaces, TheBackgroundFollowsMapAndArea) {
    const auto nothing = [] {};
    constexpr u16 single = 5, lasting = 6;
    const struct {
        const char* name;
        s16 set, map;
        void (*prepare)();
        std::vector<PlacedSound> heard; // in 31 frames
    } cases[]{
        {"an owl now and then", 2, 5, nothing, {{single, owl_sound, 100, 64}}},
        {"wind all the time", 8, 5, nothing, {{lasting, wind_sound, 60, 64}}},
        {"the yard's water", 0, 0, [] { player_records[0]->position->y = -50; }, {{lasting, water_sound, 90, 64}}},
        {"only in some areas", 1, 5, [] { current_areas[0].first = 3; }, {}},
        {"behind an open door",
         1,
         5,
         [] {
             // The case before shows that area 3 is silent with this set. Here area 0 lies behind
             // door 0, and opening that door is enough to let its wind through.
             current_areas[0].first = 3;
             current_areas[0].second = 0;
             doors_open[0] = true;
         },
         {{lasting, wind_sound, 90, 64}}},
        {"machines", 17, 46, nothing, {{lasting, hum_sound, 55, 64}}},
        {"machines that run", 17, 46, [] { event_progress->counters[20] = 1; }, {{lasting, wind_sound, 127, 64}}},
        {"bubbles in the well",
         11,
         17,
         [] {
             current_areas[0].first = 9;
             rising_sheet_active = 1;
         },
         {{single, bubbles_sound, 100, 64}}},
        {"nothing", 22, 5, nothing, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        // Empties the pool, so that no ambience from the case before is left. The lines below put
        // back everything that some prepare changes.
        object_pool_init();
        random_seed = 4; // the next number is even and no multiple of three
        event_progress->counters[20] = 0;
        player_records[0]->position->y = 0;
        player_records[0]->area = 0;
        current_areas[0].first = 0;
        current_areas[0].second = -1;
        doors_open[0] = false;
        rising_sheet_active = 0;
        stage_data_index = c.set;
        current_map = c.map;
        c.prepare();
        EXPECT_EQ(spawn_ambience_object(), c.set != 22);
        // Cleared after the object is spawned, so that only what the 31 updates play is compared.
        placed.clear();
        if (c.set != 22)
            for (int frame = 0; frame < 31; ++frame) ambience_update(null);
        // The volume of a single sound varies, so it is set to the 100 that the table names.
        // Channel, sound and pan are still compared.
        if (!placed.empty() && placed[0].channel == single) placed[0].volume = 100; // by chance
        EXPECT_EQ(placed, c.heard);
        // Only a sound that goes on needs to be started again after a pause. Single ones must
        // leave the hook empty.
        EXPECT_EQ(bool(sound_restart_hook), c.set != 22 && ambience->goes_on) << "after a pause";
    }

    stage_data_index = current_map = 0;
    player_records[0]->position->y = 0;
    // Stands for a hook that something else has set. The yard's ambience has nothing to play at
    // height 0, and must not clear what isn't its own.
    sound_restart_hook = callback<track_object_sound_restart>;
    ambience_update(null);
    EXPECT_TRUE(sound_restart_hook == callback<track_object_sound_restart>) << "a machine's sound isn't its business";
}
