/*
 * Builds a frame's display lists and submits them. render_frame_task leads: it waits for earlier
 * tasks, switches buffers, writes the setup, the clearing and the segments, then has render_views
 * draw the world, and after that the overlay into a second list. For each view, view_render sets
 * the area and the camera and walks the objects. Everything is written through main_gfx_pointer,
 * so the order of calls is the order of commands. The setters for eye and target leave state that
 * view_setup_camera reads when the view is next drawn.
 */
#include "game/graphics/frame.hpp"

#include "game/events/overlay_object.hpp"
#include "game/graphics/graphics_tasks.hpp"
#include "game/math/trigonometry.hpp"
#include "game/objects/object_pool.hpp"
#include "game/stage/stages.hpp"
#include "game/two_d/fade.hpp"
#include "game/world/areas.hpp"
#include "game/world/character.hpp"
#include "vesperin/events.hpp"

namespace game {
namespace {

constexpr u32 black = 0x00010001;    // two pixels
constexpr u32 farthest = 0xFFFCFFFC; // two depths
constexpr GlobalArray<0x801C7008, Light, 2> reflection_lights;

u32 physical(u32 address) { return osVirtualToPhysical_trelix(address); }
// Gives a setup list's physical address as a pointer, ready for gfx::call.
template <u32 Address, u32 Count> Ptr<DisplayCommand> physical(GlobalArray<Address, DisplayCommand, Count>) {
    return Ptr<DisplayCommand>(physical(Address));
}

// Pixels become quarters, as the scissor wants them. Bars cut the area only where it reaches under
// them: with bars of 30, the top is at least 30 (120 quarters) and the bottom at most 210 (840).
DisplayCommand scissor_of(const ViewArea& area, float bars = 0) {
    const auto quarters_of = [](float pixels) { return u32(to_s32(pixels * 4.0f)); };
    return gfx::scissor(quarters_of(area.left), quarters_of(std::max<float>(area.top, bars)), quarters_of(area.right),
                        quarters_of(std::min<float>(area.bottom, float(screen_height) - bars)));
}

// Halves keep the full width at half the height, so their aspect doubles from 4:3 to 8:3, while
// quarters keep 4:3. Views have to go up from 0, because view_render writes the common head at
// view 0.
void render_views(Ptr<ViewMatrices> matrices, s16 layers) {
    constexpr float normal = 1.3333334f, twice_as_wide = 2.6666667f;
    if (!screen_is_divided()) {
        view_render(matrices, 0, whole_screen, normal, layers);
    } else if (player_mode_bits.has(two_players)) {
        for (s16 view = 0; view < 2; ++view) view_render(matrices, view, halves, twice_as_wide, layers);
    } else {
        for (s16 view = 0; view < 4; ++view) view_render(matrices, view, quarters, normal, layers);
    }
}

// Two commands for each of the frame's two lists, and the overlay's segment between them, make up
// the five that closing_commands keeps free.
void close_list() { append_closing(main_gfx_pointer, {gfx::full_sync(), gfx::end()}); }
/// What of a list lies in one piece. The rest of a long one is in the other frame's buffer.
u32 bytes_since(Ptr<DisplayCommand> start) {
    // If the list went on in the other buffer, the plain difference is useless: it reaches past
    // this buffer, or wraps to a huge number when the other one lies below. The smaller value is
    // then the distance to this buffer's end.
    const u32 to_end_of_buffer = sizeof(FrameLists) - (start.address - frame_lists.address) % sizeof(FrameLists);
    return std::min(main_gfx_pointer.value().address - start.address, to_end_of_buffer);
}

} // namespace

void render_frame_task() {
    // Drops a single frame, before the parity or any list is touched.
    if (skip_next_frame) {
        skip_next_frame = false;
        return;
    }
    wait_for_graphics_tasks(); // lights and lines exist once, and the last frame's overlay may still be unread
    if (vesperin::is_drawing_frame()) return; // a slow renderer shows fewer frames, and the game keeps its pace
    // Has to come before the first append, which tells by the parity which buffer is this frame's
    // and which one it may overflow into.
    frame_parity ^= 1;
    const Ptr<ViewMatrices> matrices = view_matrices + s32(frame_parity);
    const Ptr<DisplayCommand> list = frame_lists[frame_parity].commands;
    main_gfx_pointer = list;

    gfx_emit_frame_head();
    gfx_emit_frame_clear();
    gfx_emit_segments();
    if (game_mode_bits.has(mode_screen | mode_title)) {
        const LightSet<2>& set = *screen_lights;
        append(main_gfx_pointer, {gfx::light_count(2), gfx::light(1, pointer_to(set.lights[0])),
                                  gfx::light(2, pointer_to(set.lights[1])), gfx::light(3, set.ambient)});
    }
    render_views(matrices, world_layers);
    close_list();
    // Taken before the overlay begins, since bytes_since measures up to wherever main_gfx_pointer
    // stands.
    const u32 list_size = bytes_since(list);

    const Ptr<DisplayCommand> overlay = main_gfx_pointer;
    // Uses the room kept for closing, so the overlay gets its segment even if the world has used
    // up the rest.
    append_closing(main_gfx_pointer, {gfx::segment(1, physical(segment_1))});
    // Past half the fade the overlay stays empty, but it is still submitted below, because its
    // task is the one that carries ends_frame.
    if (screen_fade->level <= half_faded) render_views(matrices, overlay_layer);
    close_list();
    // Only now, as the views write their matrices and lights again, which the renderer would read meanwhile.
    gfx_submit(list, list_size, triangle_microcode, 0);
    os_stub_800F3560();
    gfx_submit(overlay, bytes_since(overlay), line_microcode, ends_frame);
}

bool drawing_resume() {
    drawing_enabled = true;
    return true;
}
bool drawing_pause() {
    // Waits first, so that drawing counts as off only when the tasks already submitted are done.
    wait_for_graphics_tasks();
    drawing_enabled = false;
    return true;
}

// --- the beginning of a list -----------------------------------------------------------------------------------------

static void call_setup_lists(Ptr<DisplayCommand> first) {
    append(main_gfx_pointer, {gfx::call(first), gfx::call(physical(common_setup_list))});
}
static void begin_list(Ptr<DisplayCommand> first, const auto& needs_full_setup) {
    // Segment 0 is set to base 0 before any call, because the setup lists are given by physical
    // address, whose top byte 0 names that segment.
    append(main_gfx_pointer, {gfx::segment(0, 0), gfx::call(first)});
    // Each kind of head has its own flag, passed by reference: the full setup goes in once, and
    // clearing the flag here keeps it out until something sets it again.
    if (needs_full_setup) {
        append(main_gfx_pointer, {gfx::call(physical(full_setup_list))});
        needs_full_setup = 0;
    }
    append(main_gfx_pointer, {gfx::call(physical(common_setup_list))});
}

void gfx_emit_frame_head() { begin_list(physical(frame_setup_list), frame_needs_full_setup); }
void gfx_emit_frame_head_alt() { begin_list(physical(other_frame_setup_list), other_frame_needs_full_setup); }
void gfx_emit_view_head() { begin_list(physical(views_setup_list), views_need_full_setup); }
void gfx_emit_static_pair_a() { call_setup_lists(physical(setup_list_a)); }
void gfx_emit_static_pair_b() { call_setup_lists(physical(setup_list_b)); }
void gfx_emit_static_pair_c() { call_setup_lists(physical(setup_list_c)); }
void gfx_emit_static_pair_d() { call_setup_lists(physical(setup_list_d)); }

static u32 background() {
    // The mode bits from 8 up are compared as a whole, so a combination that equals none of the
    // cases gets black.
    switch (game_mode_bits >> 8) {
    case mode_play >> 8:
    case mode_event >> 8: {
        if (!view_has_fog()) return black;
        // Packs the colour into 16 bits, five for each part and the lowest bit set: red 0x80,
        // green 0x40 and blue 0xFF give 0x8000 | 0x0200 | 0x003E | 1 = 0x823F.
        const u32 pixel =
            (fog_colour->red << 8 & 0xF800) | (fog_colour->green << 3 & 0x07C0) | (fog_colour->blue >> 2 & 0x003E) | 1;
        // A fill colour holds two pixels, so the value is repeated in the upper half: 0x823F823F.
        return pixel * 0x10001;
    }
    case mode_title >> 8: return title_background;
    default: return black;
    }
}

// Right and bottom lie just outside the area, so the two columns meet at 160 without overlapping,
// and whoever fills them takes one off. The arrays are static, so the span stays valid after the
// return.
std::span<const ClearedArea> cleared_areas() {
    static constexpr ClearedArea all[]{{14, 14, 306, 230}}, columns[]{{14, 14, 160, 230}, {160, 14, 306, 230}};
    if (screen_is_divided() && !player_mode_bits.has(two_players)) return columns;
    return all;
}

void gfx_emit_frame_clear() {
    // Screens reach into the border, which play leaves alone: the first frames after them clear it, too.
    const bool is_screen = game_mode_bits.has(mode_screen);
    // A screen puts the count back to 0 every frame and so is always cleared whole. Afterwards it
    // goes from 0 to 2 over two frames, and from the third on only the inner areas are cleared.
    if (is_screen) whole_clears = 0;
    const bool whole = whole_clears < 2; // once for each frame buffer
    if (whole && !is_screen) ++whole_clears;
    const u32 colour = whole ? black : background(), depth = depth_buffer ^ memory_start;

    const auto fill = [&](u32 image, u32 with) {
        append(main_gfx_pointer, {gfx::colour_image(screen_width, image), gfx::fill_colour(with)});
        if (whole) append(main_gfx_pointer, {gfx::fill_rectangle(0, 0, screen_width - 1, screen_height - 1)});
        else
            for (const auto& [left, top, right, bottom] : cleared_areas())
                append(main_gfx_pointer, {gfx::fill_rectangle(left, top, right - 1, bottom - 1)});
        // The fill has to be finished before the next command changes the image or the mode.
        append(main_gfx_pointer, {gfx::pipe_sync()});
    };
    append(main_gfx_pointer, {gfx::depth_image(depth), gfx::cycle_type(gfx::fill_cycle)});
    // Filling writes to the colour image, so the depth buffer is set as one for a moment. The
    // frame buffer comes second and thus remains the target for what is drawn afterwards.
    fill(depth, farthest);
    fill(physical(target_frame_buffer), colour);
}

void gfx_emit_segments() {
    // From here on an address such as 0x02000010 means 0x10 bytes into common_models, so this has
    // to come before anything that uses these segments.
    append(main_gfx_pointer, {gfx::segment(0, 0), gfx::segment(2, physical(common_models)),
                              gfx::segment(1, physical(segment_1)), gfx::segment(3, physical(segment_3)),
                              gfx::segment(6, physical(segment_6)), gfx::segment(4, physical(segment_4)),
                              gfx::segment(5, physical(segment_5)), gfx::segment(10, physical(segment_10))});
}

// --- views -----------------------------------------------------------------------------------------------------------

void view_render(Ptr<ViewMatrices> matrices, s16 view, s16 split, float aspect, s16 layers) {
    // `split` is the first place of a division in both viewports and view_areas, and the view
    // counts on from there.
    const s32 place = split + view;
    if (view == 0) gfx_emit_view_head();
    // Set before the objects are walked, as view_scissor finds the current view by it.
    view_index = u8(view);
    append(main_gfx_pointer, {gfx::viewport(viewports + place), gfx::colour_dither(gfx::bayer)});
    view_setup_camera(matrices, view, aspect);

    // Keeps the overlay's lines off the bars; the world's layers get the full area.
    const float bars = layers == overlay_layer ? height_of_bars() : 0; // which are drawn before lines
    append(main_gfx_pointer, {gfx::call(view_setup_list), scissor_of(view_areas[place], bars), gfx::pipe_sync()});
    object_draw_walk(layers);
}

// Screens and the title have a single view, however many play.
bool screen_is_divided() { return !player_mode_bits.has(one_player) && !game_mode_bits.has(mode_screen | mode_title); }
// Gives the current view's whole area, without regard to bars. It has to choose among the places
// just as render_views does.
DisplayCommand view_scissor() {
    if (!screen_is_divided()) return scissor_of(view_areas[whole_screen]);
    return scissor_of(view_areas[(player_mode_bits.has(two_players) ? halves : quarters) + view_index]);
}

void view_setup_camera(Ptr<ViewMatrices> matrices, s16 view, float aspect) {
    // These values hold when neither play nor an event provides a camera: 200 units from the
    // origin, looking at it.
    struct {
        float angle = 50, near = 12, far = 5500;
        Point eye{0, 0, 200}, target{0, 0, 0};
    } camera;
    // An event camera goes before the player's, even in play. With fog, the player's view reaches
    // to 10000 instead of 5500.
    if (game_mode_bits.has(mode_play) && !event_camera_on)
        camera = {player_camera_angle, 10, view_has_fog() ? 10000.0f : 5500.0f, player_eye[view], player_target[view]};
    else if (game_mode_bits.has(mode_event) || event_camera_on)
        camera = {event_camera_angle, 12, 5500, event_eye[view], event_target[view]};

    // The commands hold just the addresses of both matrices, so they must not change until the
    // list has been read. That is why the caller picks a set by frame parity.
    const Ptr<FixedMatrix> projection = pointer_to(matrices->projections[u32(view)]);
    const Ptr<FixedMatrix> placement = pointer_to(matrices->views[u32(view)]);
    const Local<u16> normalisation;
    build_perspective_matrix(projection, normalisation, camera.angle, aspect, camera.near, camera.far, 1);
    const Point &eye = camera.eye, &target = camera.target;
    build_look_at_reflect_matrix(placement, reflection_lights, eye.x, eye.y, eye.z, target.x, target.y, target.z, 0, 1,
                                 0);
    // The camera's placement is multiplied into the projection, which leaves the model matrix to
    // the objects. The load has to come first, as it replaces what was there.
    append(main_gfx_pointer, {gfx::perspective_normalisation(*normalisation), gfx::look_at(0, reflection_lights),
                              gfx::look_at(1, reflection_lights + 1), gfx::load_projection(projection),
                              gfx::multiply_projection(placement)});
}

void player_target_set(float x, float y, float z, s16 view) {
    player_target.set(view, {x, y, z});
    // An eye straight above or below its target would look along the up direction (0, 1, 0), from
    // which no sideways direction can be derived, so the target is shifted a little along x. The
    // check uses the eye stored at this moment: set the eye first.
    if (x == player_eye.x[view] && z == player_eye.z[view]) player_target.x[view] += view_point_shift.value();
}

void player_eye_set(float x, float y, float z, s16 view) {
    start_eyes[0].x = x;
    // Height is kept relative to the first player: an eye at 150 with the player at 100 is stored
    // as 50.
    start_eyes[0].y = y - player_records[0]->position->y;
    start_eyes[0].z = z;
    player_camera_angle = player_view_angle;
    player_eye.set(view, {x, y, z});
}

// Fog is missing only if both viewed areas are closed; one open area is enough for it. The
// background colour and the player's far plane depend on this.
bool view_has_fog() {
    const auto [first, second] = viewed_areas();
    return !stage_areas[first].flags.has(Area::closed) || !stage_areas[second].flags.has(Area::closed);
}

void light_turn(float angle, s16 light) {
    const float turned = float(angle + light_angle_offset);
    // Light 0 turns the first set, any other number the second.
    const auto& direction = turning_lights[light != 0].lights[0].direction;
    // A factor of 127 keeps the sine and cosine within a signed byte: at a turned angle of 0, x is
    // 0 and z is 127. The height, direction[1], is left as it is.
    direction[0] = to_s8(sin_f32(turned) * 127.0f);
    direction[2] = to_s8(cos_f32(turned) * 127.0f);
}

// A const at namespace scope would be visible in this file alone without `extern`.
extern const std::span<const RoutineEntry> frame_routines{
    routines<render_frame_task, drawing_resume, drawing_pause, view_render, view_setup_camera, player_target_set,
             player_eye_set, view_has_fog, light_turn, gfx_emit_frame_clear, gfx_emit_segments, gfx_emit_frame_head,
             gfx_emit_frame_head_alt, gfx_emit_view_head, gfx_emit_static_pair_a, gfx_emit_static_pair_b,
             gfx_emit_static_pair_c, gfx_emit_static_pair_d>};

} // namespace game
