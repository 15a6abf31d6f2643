/*
 * Keeps a shadow under a player, or a model as wide as its box under another character, in a slot
 * of the object pool whose owner is that character. A spawn routine takes the slot and sets its
 * update and draw callbacks. The update reads the owner anew: the shadow's corners come from the
 * feet and hip that the skeleton code kept last, the model's matrix from position and box. The
 * draw turns these results into display commands. The shadow's corners and vertices lie in tables
 * by player number, not in the slot, so two shadows of one player would share them.
 */
#include "game/characters/shadows.hpp"

#include "game/characters/character_drawing.hpp"
#include "game/game_state.hpp"
#include "game/graphics/frame.hpp"
#include "game/math/bearings.hpp"
#include "game/objects/model_drawing.hpp"
#include "game/world/zones.hpp"

namespace game {
namespace {

/// The slot of something that lies under a character and goes with it.
Ptr<ObjectSlot> spawn_under(Ptr<ObjectSlot> character, s16 kind) {
    // Both spawn routines pass a null on as false, and the character then goes without anything
    // under it.
    const Ptr<ObjectSlot> slot = object_alloc(kind, 4, 32);
    if (!slot) return null;
    slot->owner = character;
    slot->role = effect_role;
    slot->enable_bits |= event_is_updated;
    return slot;
}

const Character& owner_of(Ptr<ObjectSlot> slot) { return *slot->owner->record.as<Character>(); }

// --- the shadow's corners --------------------------------------------------------------------------------------------

class Corners {
public:
    // The slope flag is read once here, so an instance fits one update only. The number has to be
    // 0 to 3, as the corner table has four entries.
    explicit Corners(const Character& c)
        : character(c), corners(shadow_corners[u32(c.number)].corners), is_on_slope(c.flags.has(Character::on_slope)) {}

    /// Stands at one joint, over the ground, and looks from a second one to a third.
    void stand(const Vector& at, double height, const Vector& from, const Vector& to) const {
        // Starts the matrix over, so a `put` belongs to the `stand` before it. The height counts
        // from the character's own y, not from the joint's: a raised foot moves its shadow
        // sideways but doesn't lift it.
        matrix_start();
        *current_matrix->translation = {at.x, float(character.position->y + height), at.z};
        // The angle is 0 for a look along +z, so in the shape's numbers z is the way ahead and x
        // is to the side.
        matrix_rotate_y(atan2_f32(to.x - from.x, to.z - from.z));
    }
    void put(s32 corner, double x, double z, double height) const {
        const Local<Vector> place;
        *place = matrix_point(float(x), 0.0f, float(z));
        // Off slopes the corner keeps the height given to `stand`, and this one is ignored. On a
        // slope the ground is looked up under the corner itself: with ground at 97 and a height of
        // 3 it lies at 100, whatever the character's y is.
        if (is_on_slope) place->y = float(group_record_ground_height(place, character.zone) + height);
        corners[corner].position[0] = to_s16(place->x.value());
        corners[corner].position[1] = to_s16(place->y.value());
        corners[corner].position[2] = to_s16(place->z.value());
    }
    // Copies positions alone; the rest of the posed vertex stays as it is.
    void share(s32 corner, s32 with) const {
        for (s32 axis = 0; axis < 3; ++axis) corners[corner].position[axis] = corners[with].position[axis].value();
    }

private:
    const Character& character;
    Ptr<PosedVertex> corners;
    bool is_on_slope;
};

// The const reference doesn't keep the matrix from being written: it is filled anew, with nothing
// but a rise in y.
void place_floor(const Matrix& matrix, float height) {
    matrix_copy(pointer_to(matrix), identity_matrix);
    matrix.translation->y = height;
}

enum ShadowMode : u32 { over_ground = 0xC81049D8, as_decal = 0xC8104DD8, ordinary = 0xC8112078 };

} // namespace

// --- the player's shadow ---------------------------------------------------------------------------------------------

bool ground_shadow_spawn(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = spawn_under(character, 12);
    if (!slot) return false;
    const auto shadow = slot->record.as<GroundShadow>();
    shadow->in_use = 2;
    shadow->placement = GroundShadow::on_ground;
    slot->update = callback<ground_shadow_update>;
    slot->draw = callback<ground_shadow_draw>;
    return true;
}

void ground_shadow_update(Ptr<ObjectSlot> slot) {
    const Character& character = owner_of(slot);
    const Vector &left = character.joints[Bone::left_foot], &right = character.joints[Bone::right_foot];
    const Vector& hip = *character.hip;
    const ShadowShape& shape = *shadow_shape;
    const Corners corners(character);

    const ShadowShape::Foot &left_shape = *shape.left, &right_shape = *shape.right;
    const ShadowShape::Middle& middle = *shape.middle;
    // Corners 0 to 3 make the left quad and 4 to 7 the right one. Each `stand` sets the frame for
    // the two `put`s after it, so they have to stay together.
    corners.stand(left, left_shape.height, left, hip);
    corners.put(0, left_shape.x, left_shape.z, left_shape.height);
    corners.put(3, left_shape.other_x, left_shape.other_z, left_shape.other_height);
    corners.stand(hip, middle.height, left, right);
    corners.put(1, middle.x, 0, middle.height);
    corners.put(2, middle.other_x, 0, middle.other_height);
    corners.stand(right, right_shape.height, right, hip);
    corners.put(4, right_shape.x, right_shape.z, right_shape.height);
    corners.put(7, right_shape.other_x, right_shape.other_z, right_shape.other_height);
    // The right quad runs from the other side, so its 5 is the left one's 2, and its 6 the 1.
    // Those must be put before this. Copying them keeps the seam closed exactly.
    corners.share(5, 2);
    corners.share(6, 1);

    const GroundShadow& shadow = *slot->record.as<GroundShadow>();
    if (character.flags.has(Character::on_stairs) && !stage_zones[u32(character.zone)].floor.has(Zone::level)) {
        const float foot = character.position->y;
        // The corners already hold the character's y, so the matrices carry just the difference.
        // With the character at 100, the left floor at 100 and the right one at 120, the rises are
        // 0 and 20 and the shadow is drawn on both. With equal floors the left matrix serves
        // alone.
        place_floor(*shadow.left_floor, character.left_floor - foot);
        place_floor(*shadow.right_floor, character.right_floor - foot);
        shadow.placement =
            character.left_floor != character.right_floor ? GroundShadow::on_both_floors : GroundShadow::on_floor;
    } else {
        shadow.placement = GroundShadow::on_ground;
    }
    slot->drawable = 1;
}

void ground_shadow_draw(Ptr<ObjectSlot> slot) {
    using namespace gfx;
    if (!slot->drawable) return;
    const auto player = u32(owner_of(slot).number);
    const GroundShadow& shadow = *slot->record.as<GroundShadow>();
    const Ptr<Vertex> vertices = shadow_vertices[player].vertices;
    // The display list keeps the address of these vertices, so they must stay as they are until it
    // has been drawn.
    tex3d_copy_vertices(shadow_corners[player].corners, vertices, 8);

    const bool on_ground = shadow.placement == GroundShadow::on_ground;
    // On the ground the corners are places of the world already, so the identity will do, and the
    // floor matrices, which the update fills only on stairs, aren't read.
    if (!on_ground) matrix_to_fixed(shadow.left_floor, shadow.left_fixed);
    const Ptr<FixedMatrix> place = on_ground ? Ptr<FixedMatrix>(fixed_identity_matrix) : shadow.left_fixed;
    // A row of 16 texels of half a byte is 8 bytes, so it is loaded as 8 texels of a byte and then
    // read through a tile of 4 bits. Tile coordinates count quarter texels: the last of 16 is at
    // 15 * 4 = 60, and at half of that, 30, for the loading tile.
    append(main_gfx_pointer, {load_matrix(place),
                              gfx::render_mode(on_ground ? over_ground : as_decal),
                              pipe_sync(),
                              primitive_colour(0x0A0A0AFF, 255),
                              {0xFCFFFFFF, 0xFFFDF238}, // the texture is the alpha
                              texture_image(grey, bits_8, 8, shadow_texture.address),
                              set_tile(loading_tile, {.format = grey, .size = bits_8, .row = 1, .s = {wrapped, 4}}),
                              load_sync(),
                              load_tile(0, 0, 30, 60),
                              pipe_sync(),
                              set_tile(0, {.format = grey, .size = bits_4, .row = 1, .s = {wrapped, 4}}),
                              tile_size(0, 0, 0, 60, 60),
                              load_vertices(vertices, 8),
                              triangles(0, 1, 2, 0, 2, 3),
                              triangles(4, 5, 7, 5, 6, 7)});
    // Vertices are transformed as they are loaded, so the same eight are loaded again under the
    // right floor's matrix. The whole shadow is drawn a second time, not just its right half.
    if (shadow.placement == GroundShadow::on_both_floors) {
        matrix_to_fixed(shadow.right_floor, shadow.right_fixed);
        append(main_gfx_pointer, {pipe_sync(), load_matrix(shadow.right_fixed), load_vertices(vertices, 8),
                                  triangles(0, 1, 2, 0, 2, 3), triangles(4, 5, 6, 4, 6, 7)});
    }
    // Render mode and colour combination last until they are changed, so they are set here for
    // whatever follows in the list.
    append(main_gfx_pointer, {pipe_sync(), gfx::render_mode(ordinary), {0xFC127FFF, 0xFFFFF238}});
}

// --- the model under everybody else ----------------------------------------------------------------------------------

/// Under the character, as wide as its box.
static void place_footprint(const Placement& placement, const Character& character, double height) {
    const Point foot = *character.position;
    // A box of 30 and a model size of 20 give a scale of 1.5. The model's own height isn't scaled.
    const double size = footprint_constants->model_size;
    *placement.position = {foot.x, float(foot.y + height), foot.z};
    *placement.scale = {float(character.size->x / size), 1, float(character.size->z / size)};
}

bool footprint_model_spawn(Ptr<ObjectSlot> character) {
    const Ptr<ObjectSlot> slot = spawn_under(character, 2);
    if (!slot) return false;
    const auto record = slot->record.as<EffectRecord>();
    place_footprint(*record->placement, owner_of(slot), footprint_constants->first_height);
    *record->placement->angles = {0, 0, 0};
    record->model = footprint_model;
    record->in_use = 2;
    slot->update = callback<footprint_model_update>;
    slot->draw = callback<footprint_model_draw>;
    return true;
}

void footprint_model_update(Ptr<ObjectSlot> slot) {
    const Character& character = owner_of(slot);
    // The model ends with its owner. It returns at once, as the record must not be used after the
    // slot is freed.
    if (character.flags.has(Character::leaves)) {
        object_free(slot);
        return;
    }
    const auto record = slot->record.as<EffectRecord>();
    place_footprint(*record->placement, character, footprint_constants->height);
    const Vector& scale = *record->placement->scale;
    // Moved before it is scaled, so that the scale widens the model and not its distance from the
    // world's origin. No turn is applied: the model stays in line with the world's axes however
    // the character faces.
    matrix_start();
    matrix_move(Point(*record->placement->position));
    matrix_scale(scale.x, scale.y, scale.z);
    matrix_copy(record->matrix, current_matrix);
    slot->drawable = 1;
}

void footprint_model_draw(Ptr<ObjectSlot> slot) {
    // Whether the character is seen decides here, not the slot's `drawable`.
    if (is_seen(owner_of(slot))) effect_draw_model(slot->record.as<EffectRecord>());
}

extern const std::span<const RoutineEntry> shadow_routines{
    routines<ground_shadow_spawn, ground_shadow_update, ground_shadow_draw, footprint_model_spawn,
             footprint_model_update, footprint_model_draw>};

} // namespace game
