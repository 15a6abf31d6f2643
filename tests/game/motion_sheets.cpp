/// All of the sample's figures and motions in strips of pictures, posed and drawn by the game's own routines.
#include "game/camera/camera.hpp"
#include "game/characters/body_pose.hpp"
#include "game/characters/character_drawing.hpp"
#include "game/characters/strips.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "tests/support/figures.hpp"
#include "tests/support/reference_pictures.hpp"

using namespace game;
using cartridge::Motion;

namespace {

/// Eight figures without floor or walls around them, in the light of a screen.
class MotionSheets : public testing::Test {
protected:
    static constexpr u32 picture = 0x80500000, figures = 8;
    FigureMachine machine;
    OffscreenScreen screen{guest::memory};
    static inline Ptr<DisplayCommand> world_list;

    MotionSheets() {
        object_pool_init();
        tex3d_slots_clear();
        game_mode_bits = mode_play | mode_title;
        player_mode_bits = one_player;
        player_records[0] = characters;
        depth_buffer = 0x80580000;
        target_frame_buffer = picture;
        whole_clears = 2;
        segment_1 = 0x8023A2C0;
        segment_3 = segment_4 = segment_5 = segment_6 = segment_1;
        replace_routine(routines<gfx_submit>[0], [](u8*, trelix_context* c) {
            if (u32(c->r[6]) == triangle_microcode) world_list = Ptr<DisplayCommand>(u32(c->r[4]));
        });
    }
    ~MotionSheets() override { restore_routine(routines<gfx_submit>[0]); }
    void SetUp() override { screen.start(); }

    /// Figures of these kinds, or as many as there are of one.
    static void cast(std::initializer_list<u8> kinds, s32 detail = 1) {
        const Ptr<u8> list = GameMachine::scratch<u8>();
        s32 count = 0;
        for (const u8 kind : kinds) list[count++] = kind;
        list[count] = CharacterKind::none;
        resident_load(list);
        for (u32 i = 0; i < figures; ++i) {
            const Ptr<ObjectSlot> slot = object_alloc(0, not_updated, 2);
            const Character& character = characters[i];
            character.role = s16(Character::actor);
            character.index = u8(i);
            character.kind = list[s32(i) % count].value();
            character.detail = 1;
            character.strip_slot = -1;
            character.flags = Character::in_the_air;
            character.weapon = 1;
            character.chest_scale = character.arm_scale = character.breath_slowness = 1.0f;
            slot->draw = callback<character_draw>;
            slot->drawable = true;
            slot->enable_bits = 0xFFFF;
            character.slot = slot;
            character_setup_model_set(pointer_to(character));
            character.detail = u8(detail);
            character.models = model_sets[character.kind]->models[detail - 1];
            tex3d_slot_load(pointer_to(character));
        }
    }

    static void pose(const Character& character) {
        const Ptr<Character> at = pointer_to(character);
        skeleton_anim_step_lower(at);
        skeleton_anim_step_upper(at);
        character_pose_compute(at);
        skeleton_pose_prepare(at);
        tex3d_slot_draw(at);
    }
    /// Leaves a figure in a frame of its animation, with the hip over a place.
    static void show(const Character& character, int animation, float frame, Point place, float heading = 0) {
        const Ptr<Character> at = pointer_to(character);
        Point start = place;
        for (int time = 0; time < 2; ++time) {
            *character.position = start;
            *character.angles = {0, heading, 0};
            character.requested_animation = character.requested_upper_animation = s16(animation);
            skeleton_anim_load_lower(at);
            skeleton_anim_load_upper(at);
            character.animation = character.upper_animation = s16(animation);
            for (pose(character); character.frame < frame; pose(character))
                character.frame += 1, character.upper_frame += 1;
            const Point hip = *character.hip;
            start = {start.x + place.x - hip.x, place.y, start.z + place.z - hip.z};
        }
    }

    /// Adds what one sees from there to a sheet, without the empty sky above and below.
    void look(Picture& sheet, uint32_t column, uint32_t row, Point eye) {
        constexpr uint32_t top = 66, height = strip_height;
        player_eye.set(0, eye);
        player_target.set(0, {0, 85, 0});
        player_camera_angle = 19;
        render_frame_task();
        screen.run(world_list.address);
        const Picture shown = screen.show(picture);
        for (uint32_t y = 0; y < height; ++y)
            std::copy_n(&shown.pixels[(top + y) * shown.width * 4], shown.width * 4,
                        &sheet.pixels[((row * height + y) * sheet.width + column * shown.width) * 4]);
    }
    static Picture sheet_of(uint32_t rows) {
        constexpr uint32_t width = 2 * screen_width;
        return {width, rows * strip_height, std::vector<uint8_t>(width * rows * strip_height * 4, 255)};
    }
    static constexpr uint32_t strip_height = 104;

    // Places from left to right, as one sees them.
    static constexpr float apart = 80, first = -3.5f * apart;
    static constexpr Point from_the_right{-1600, 95, 0}, from_behind{0, 95, -1600}, from_ahead{0, 95, 1600};
};

} // namespace

/// All at once: the game has to have room for them.
TEST_F(MotionSheets, People) {
    Picture sheet = sheet_of(1);
    cast({34, 35, 3, 6, 41, 44, 49, 51});
    for (u32 i = 0; i < figures; ++i) {
        ASSERT_TRUE(characters[i].models) << "no room for figure " << i;
        show(characters[i], Motion::stand, 2, {first + apart * float(i), 0, 0});
    }
    look(sheet, 0, 0, from_ahead);
    look(sheet, 1, 0, from_behind);
    expect_reference_picture(sheet, "figures.png");
}

/// A line for each motion, in the order of their numbers: from the side, and from behind. Those in between are the same
/// as others, but shorter or crouched.
TEST_F(MotionSheets, Motions) {
    std::vector<int> shown;
    for (int motion = 1; motion <= Motion::last; ++motion)
        if (motion <= Motion::count || motion >= Motion::crawl_through) shown.push_back(motion);
    Picture sheet = sheet_of(u32(shown.size()));
    cast({34});
    u32 line = 0;
    for (const int motion : shown) {
        const float last = float(cartridge::motions()[size_t(motion) - 1].last_frame());
        for (const bool behind : {false, true}) {
            for (u32 i = 0; i < figures; ++i) {
                const float along = first + apart * float(i);
                show(characters[i], motion, std::round(2 + (last - 2) * float(i) / (figures - 1)),
                     behind ? Point{-along, 0, 0} : Point{0, 0, along});
            }
            look(sheet, behind, line, behind ? from_behind : from_the_right);
        }
        ++line;
    }
    expect_reference_picture(sheet, "motions.png");
}
