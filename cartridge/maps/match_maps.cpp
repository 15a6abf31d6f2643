/// Where matches are fought. Each place is the same from both of its ends: what one has here, the other has over there.
#include "cartridge/maps/maps.hpp"

namespace cartridge {

using namespace game;

namespace {

// --- what all rules need ---------------------------------------------------------------------------------------------

struct Start {
    // Its y has to equal the floor's height there to the centimetre, because floor_at compares the
    // two without any tolerance.
    Spot spot;
    // In degrees from -180 to 180. put_match adds or takes away a half turn for the opposite
    // start, and the result stays in this range only if the heading was in it.
    int heading;
};

/// As one of two players has it.
struct MatchThings {
    // put_match numbers them in pairs with their opposites: the first becomes starts 0 and 1, the
    // second 2 and 3.
    std::array<Start, 2> starts; // the second one is for teams
    Spot token;                  // for both
    // Where his lights are, one after the other. Every third one rises and sinks, from the first on. The others fly 300
    // far: round their place, and to both sides of it along x. Colours lie below the first four.
    std::array<Spot, 7> lights;
    // The hand repeater lies here and the scatter gun opposite.
    Spot weapon;
    // The other way round: the scatter gun lies here and the repeater opposite. So with more
    // players, one side's two spots hold one weapon of each kind.
    Spot weapon_of_more; // only there with three or four players
};

// A half turn about (5000, 5000), with the height kept: (4300, 0, 4500) becomes (5700, 0, 5500).
// Doing it twice gives the first spot again, and the middle is its own opposite. It fits only
// rooms whose plots are centred there.
constexpr Spot opposite(Spot spot) { return {10000 - spot.x, spot.y, 10000 - spot.z}; }

/// The smallest one there that is as high.
int floor_at(const MapPlan& plan, Spot spot) {
    // The area in square centimetres. The largest rooms here, 2000 by 2000, give 4,000,000, which
    // an int holds easily.
    const auto size = [&](int floor) {
        const Plot& p = plan.floors[size_t(floor)].plot;
        return (p.right - p.left) * (p.bottom - p.top);
    };
    // -1 means that nothing was found yet, and it is also what the caller gets when no floor lies
    // there at that height.
    int found = -1;
    for (int i = 0; i < int(plan.floors.size()); ++i) {
        const auto& [left, top, right, bottom] = plan.floors[size_t(i)].plot;
        // Edges count as inside. The height tells storeys apart: in the gallery, (4750, 160, 4350)
        // is within the hall's plot as well, but the hall lies at 0, so only the platform at 160
        // matches.
        const bool is_there = spot.x >= left && spot.x <= right && spot.z >= top && spot.z <= bottom &&
                              plan.height_at(i, spot.x, spot.z) == spot.y;
        // Of two floors with the same area the earlier one stays, since only a smaller one
        // replaces it.
        if (is_there && (found == -1 || size(i) < size(found))) found = i;
    }
    return found;
}

/// Its size says how long it stays away, or how far it flies.
PropPlacement& put_token(MapPlan& plan, Spot spot, PropKind::Number kind, PropModel::Number model, int size) {
    // The reference stays good while more props are added, because the plan keeps them in a deque
    // and adds at its end.
    PropPlacement& token = plan.prop(floor_at(plan, spot), spot, {15, 20, 15}, kind);
    token.behaviour = PropPlacement::is_trigger;
    token.model = u8(model);
    // For tokens this field carries the size and not how much they endure: 1 for the carried one,
    // 2 for colours and 3 for lights.
    token.hit_points = u16(size);
    return token;
}

void put_colours(MapPlan& plan, const MatchThings& things) {
    constexpr PropModel::Number models[]{PropModel::token, PropModel::restless_token, PropModel::changing_token};
    int i = 0;
    // The count runs on through all nine spots, so each model is used three times, and a spot and
    // its opposite differ. The first light's spot gets token, its opposite restless_token, the
    // second light's spot changing_token, and so on; the last one, at the shared spot, is a
    // changing_token.
    const auto put = [&](Spot spot) { put_token(plan, spot, PropKind::coloured_token, models[i++ % 3], 2); };
    for (const Spot spot : std::span(things.lights).first(4)) {
        put(spot);
        put(opposite(spot));
    }
    put(things.token);
}

void put_lights(MapPlan& plan, const MatchThings& things) {
    // Counts from 1, so that the remainder by three is 1 for the first, fourth and seventh light,
    // those that rise and sink.
    int number = 1;
    for (const Spot spot : things.lights) {
        for (const bool second : {false, true}) {
            PropPlacement& light =
                put_token(plan, second ? opposite(spot) : spot, PropKind::caught_token, PropModel::token, 3);
            // The way of flying goes into the upper byte and the model into the lower one: light 1
            // gets 0x118, light 2 0x218 and light 3 0x018. A light and its opposite fly the same
            // way.
            light.options = u16(number % 3 << 8 | PropModel::token);
            // Keys 1 to 7 on one side and 8 to 14 on the other. The 7 is the length of `lights`
            // and has to change with it. All of them stay below 0x20, where the keys of crates and
            // the like begin.
            light.key = u8(second ? number + 7 : number);
        }
        ++number;
    }
}

void put_match(MapPlan& plan, const MatchThings& things) {
    int id = 0;
    // Ids follow the order of the calls, so a start and its opposite get neighbouring ones.
    const auto put_start = [&](Spot spot, int heading) { plan.start(id++, floor_at(plan, spot), spot, heading); };
    for (const auto& [spot, heading] : things.starts) {
        put_start(spot, heading);
        // Whoever starts opposite looks the opposite way. The sign decides which way to turn, to
        // stay within -180 to 180: 45 becomes -135, -45 becomes 135, and 0 becomes 180.
        put_start(opposite(spot), heading > 0 ? heading - 180 : heading + 180);
    }
    put_token(plan, things.token, PropKind::carried_token, PropModel::token, 1);
    put_colours(plan, things);
    put_lights(plan, things);

    const auto put_weapons = [&](Spot repeater, Spot scatter_gun) {
        put_item(plan, floor_at(plan, repeater), repeater, PropKind::hand_repeater);
        put_item(plan, floor_at(plan, scatter_gun), scatter_gun, PropKind::hand_scatter_gun);
    };
    put_weapons(things.weapon, opposite(things.weapon));
    // Whatever was put before this point is there for any number of players, the map's own crates
    // included. Props that all should see must therefore be added before it.
    const size_t for_all = plan.props.size();
    // The arguments are swapped against the call above, which puts the scatter gun on the side
    // that has the repeater there.
    put_weapons(opposite(things.weapon_of_more), things.weapon_of_more);
    constexpr u16 hidden_from_two = 2; // any number but 1
    // The loop goes by position in the list, so it marks whatever put_item added for these two
    // weapons. In items this field tells for whom they are there.
    for (size_t i = for_all; i < plan.props.size(); ++i) plan.props[i]->hit_points = hidden_from_two;
}

/// A thing that stands there, and another one opposite.
void put_both(Plot plot, const auto& put) {
    put(plot);
    // Left and right change places, as do top and bottom, or the plot would be inside out: {4500,
    // 4500, 4800, 4530} becomes {5200, 5470, 5500, 5500}. What is centred on (5000, 5000) must be
    // put once by itself, as this would put it twice in the same place.
    put(Plot{10000 - plot.right, 10000 - plot.bottom, 10000 - plot.left, 10000 - plot.top});
}

constexpr int low = 90; // one shoots over it

// --- the places ------------------------------------------------------------------------------------------------------

MapPlan cloister() {
    MapPlan plan("the cloister");
    const int outdoors = plan.area(under_the_moon("the garden"));
    const int garden =
        plan.room({.name = "the garden", .area = outdoors, .plot = {4000, 4000, 6000, 6000}, .walls = 400});
    // Two walls and their opposites make four, with a gap from x 4800 to 5200 between those of a
    // row.
    for (const int x : {4500, 5200})
        put_both({x, 4500, x + 300, 4530}, [&](const Plot& wall) { plan.block(garden, wall, low); });
    // It is its own opposite, hence a single block.
    plan.block(garden, {4940, 4940, 5060, 5060}, 220); // the fountain
    put_moon(plan, garden);
    put_match(plan, {.starts = {{{{4300, 0, 4300}, 45}, {{5700, 0, 4300}, -45}}},
                     .token = {5000, 0, 4700},
                     .lights = {{{4650, 0, 4300},
                                 {5350, 0, 4750},
                                 {4350, 0, 5150},
                                 {5000, 0, 5700},
                                 {5650, 0, 4650},
                                 {4650, 0, 4750},
                                 {5300, 0, 5250}}},
                     .weapon = {4150, 0, 5000},
                     .weapon_of_more = {5000, 0, 4150}});
    return plan;
}

/// A hall between two galleries, each with stairs at both ends. One comes to their foot along the hall's end.
MapPlan gallery() {
    // Used for the platforms and for the spots upon them alike: if they differed, floor_at would
    // find no floor for those spots.
    constexpr int up = 160;
    MapPlan plan("the gallery");
    const int indoors = plan.area(under_a_lamp("the hall", 600));
    const int hall = plan.room({.name = "the hall", .area = indoors, .plot = {4000, 4200, 6000, 5800}, .walls = 600});
    // The platforms at 4200 and 5500 are each other's opposites: turned round, z 4200 to 4500
    // becomes 5500 to 5800.
    for (const int z : {4200, 5500}) {
        const int gallery = plan.platform(hall, {.name = z < 5000 ? "the upper gallery" : "the lower gallery",
                                                 .area = indoors,
                                                 .plot = {4480, z, 5520, z + 300},
                                                 .height = up,
                                                 .material = Material::wood,
                                                 .walls = 100});
        // Each flight ends exactly at the platform's edge, x 4480 or 5520, and climbs 160 over a
        // length of 320. put_both would not turn the uphill side, so both flights are written out.
        // They need the platform's index and come after it.
        plan.stairs(hall, gallery, {4160, z, 4480, z + 300}, Side::right, Material::wood);
        plan.stairs(hall, gallery, {5520, z, 5840, z + 300}, Side::left, Material::wood);
    }
    // As high as the ceiling, and pillars rather than blocks, so that shots and sight heed them as
    // boxes. With their opposites there are four.
    for (const int x : {4600, 5400})
        put_both({x - 30, 4720, x + 30, 4780}, [&](const Plot& pillar) { plan.pillar(hall, pillar, 600); });
    put_both({4860, 4760, 5140, 4820}, [&](const Plot& table) { plan.block(hall, table, low, Material::wood); });
    put_both({4000, 4895, 4045, 5105}, [&](const Plot& fireplace) { plan.solid(hall, fireplace, 600); });
    put_lamp(plan, hall, {5000, 500, 5000});
    put_match(plan, {.starts = {{{{4390, 0, 4630}, 90}, {{4390, 0, 5370}, 90}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4750, up, 4350},
                                 {5000, 0, 4880},
                                 {4400, 0, 5000},
                                 {5000, up, 5650},
                                 {5000, 0, 5120},
                                 {5600, 0, 5000},
                                 {5250, up, 4350}}},
                     .weapon = {4600, up, 4280},
                     .weapon_of_more = {4750, 0, 4620}});
    return plan;
}

/// Four vaults round a fifth, with a way from each to the next.
MapPlan vaults() {
    constexpr int ceiling = 320;
    MapPlan plan("the vaults");
    const int indoors = plan.area(under_a_lamp("the vaults", ceiling));
    const int cellar = plan.room({.name = "the vaults", .area = indoors, .plot = {4000, 4000, 6000, 6000}});
    // Slender, and with a way between them and the walls, or they would cover much of views that are twice as wide.
    put_both({4550, 4550, 4650, 4650}, [&](const Plot& pier) { plan.block(cellar, pier, ceiling); });
    put_both({5350, 4550, 5450, 4650}, [&](const Plot& pier) { plan.block(cellar, pier, ceiling); });
    // One short wall for each side of the room: this one and its opposite at the top and bottom,
    // the next pair at the right and left. They reach 200 into the room, which leaves 350 to the
    // line of the piers.
    put_both({4580, 4000, 4620, 4200}, [&](const Plot& wall) { plan.block(cellar, wall, ceiling); });
    put_both({5800, 4580, 6000, 4620}, [&](const Plot& wall) { plan.block(cellar, wall, ceiling); });
    put_both({4960, 4120, 5120, 4210}, [&](const Plot& barrels) { plan.solid(cellar, barrels, low, Material::wood); });
    put_both({5790, 4920, 5880, 5080}, [&](const Plot& chest) { plan.block(cellar, chest, low, Material::wood); });
    put_lamp(plan, cellar, {5000, 300, 5000});
    put_match(plan, {.starts = {{{{4350, 0, 4800}, 0}, {{5200, 0, 4350}, -90}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4300, 0, 4300},
                                 {5000, 0, 4850},
                                 {5000, 0, 4400},
                                 {5850, 0, 4300},
                                 {5000, 0, 5150},
                                 {5000, 0, 5450},
                                 {4300, 0, 5000}}},
                     .weapon = {4100, 0, 5300},
                     .weapon_of_more = {5300, 0, 4100}});
    return plan;
}

/// The roof of the story, without what happens there.
MapPlan roof_for_matches() {
    // A plan of its own, so the story's roof is not changed by what follows. Floors, walls, blocks
    // and doors are kept.
    MapPlan plan = roof();
    plan.name = "the roof for matches";
    plan.props.clear();
    plan.characters.clear();
    plan.lines.clear();
    plan.routes.clear();
    // This takes away the story's starts and lamp, so it has to come before put_moon and
    // put_match, which add their own, with start ids from 0 again.
    plan.markers.clear();
    // The floors outlive the markers and props that were just removed, so the flags for scripts,
    // cameras and held objects have to go as well. The cast is needed because ~ works on an int.
    for (MapPlan::Floor& floor : plan.floors)
        floor.flags &= u16(~(Zone::script | Zone::area_camera | Zone::holds_object));
    put_moon(plan, 0);
    put_match(plan, {.starts = {{{{4150, 0, 4150}, 45}, {{5850, 0, 4150}, -45}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4100, 0, 4500},
                                 {5000, 0, 4200},
                                 {4200, 0, 5000},
                                 {5900, 0, 4500},
                                 {5000, 0, 5150},
                                 {5000, 0, 5800},
                                 {5000, 0, 4500}}},
                     .weapon = {3950, 0, 5000},
                     .weapon_of_more = {5000, 0, 3950}});
    return plan;
}

/// High hedges round a lawn, with a way in from each side.
MapPlan garden() {
    MapPlan plan("the garden");
    const int outdoors = plan.area(under_the_moon("the garden"));
    const int paths = plan.room({.name = "the paths",
                                 .area = outdoors,
                                 .plot = {4000, 4000, 6000, 6000},
                                 .material = Material::earth,
                                 .walls = 260});
    constexpr int high = 200;
    // Solid and not a block, as the garden shows its hedges in its own way. Each call makes two.
    const auto hedge = [&](Plot plot, int height) {
        put_both(plot, [&](const Plot& both) { plan.solid(paths, both, height, Material::earth); });
    };
    // The four high pieces and their opposites form the corners of a square from 4430 to 5570.
    // Pieces of a corner meet at z 4510 without overlapping, and the ways in between corners are
    // 340 wide, from 4830 to 5170.
    hedge({4430, 4430, 4830, 4510}, high);
    hedge({4430, 4510, 4510, 4830}, high);
    hedge({5170, 4430, 5570, 4510}, high);
    hedge({5490, 4510, 5570, 4830}, high);
    hedge({4690, 4800, 4750, 5200}, low);
    hedge({4180, 4970, 4250, 5030}, low); // trimmed bushes
    hedge({4970, 4180, 5030, 4250}, low);
    put_moon(plan, paths);
    put_match(plan, {.starts = {{{{4280, 0, 4280}, 45}, {{5720, 0, 4280}, -45}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4600, 0, 4600},
                                 {5000, 0, 4850},
                                 {4900, 0, 4320},
                                 {5800, 0, 4200},
                                 {5000, 0, 5150},
                                 {4900, 0, 5680},
                                 {4340, 0, 4850}}},
                     .weapon = {4100, 0, 5150},
                     .weapon_of_more = {5150, 0, 4100}});
    return plan;
}

/// Straw to hide behind, and crates that don't last.
MapPlan barn() {
    MapPlan plan("the barn");
    const int indoors = plan.area(under_a_lamp("the barn", 420));
    const int floor = plan.room({.name = "the barn",
                                 .area = indoors,
                                 .plot = {4000, 4200, 6000, 5800},
                                 .material = Material::wood,
                                 .walls = 420});
    const auto straw = [&](Plot plot, int height) {
        put_both(plot, [&](const Plot& both) { plan.solid(floor, both, height, Material::earth); });
    };
    straw({4550, 4200, 4850, 4360}, 180);
    // Lies against the high pile, whose edge is at z 4360, as a lower step before it.
    straw({4550, 4360, 4700, 4500}, low);
    straw({4300, 4960, 4420, 5240}, low);
    straw({4800, 4780, 5080, 4900}, low);
    for (const int x : {4667, 5333})
        put_both({x - 16, 4700 - 16, x + 16, 4700 + 16},
                 [&](const Plot& post) { plan.solid(floor, post, 420, Material::wood); });
    // The first key that props may have. Four crates and their opposites take 0x20 to 0x27, and
    // the lights that put_match adds stay below.
    int key = 0x20;
    for (const Spot crate : {Spot{5400, 0, 4300}, {5490, 0, 4300}, {5400, 0, 4390}, {4800, 0, 5300}}) {
        put_crate(plan, floor, crate, key++);
        put_crate(plan, floor, opposite(crate), key++);
    }
    put_lamp(plan, floor, {5000, 380, 5000});
    put_match(plan, {.starts = {{{{4340, 0, 4600}, 90}, {{4340, 0, 5500}, 90}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4150, 0, 4350},
                                 {5300, 0, 4600},
                                 {4500, 0, 5400},
                                 {5800, 0, 4350},
                                 {5300, 0, 5000},
                                 {4700, 0, 4620},
                                 {5200, 0, 4300}}},
                     .weapon = {4100, 0, 5100},
                     .weapon_of_more = {5000, 0, 4300}});
    return plan;
}

/// Long and high, with pews to duck behind.
MapPlan chapel() {
    MapPlan plan("the chapel");
    const int indoors = plan.area(under_a_lamp("the chapel", 600));
    const int nave = plan.room({.name = "the nave", .area = indoors, .plot = {4250, 3900, 5750, 6100}, .walls = 600});
    // Rows at 4460 and 4730 have their opposites at 5540 and 5270. With the middle row at 5000,
    // rows are 270 apart, and the aisle is 340 wide.
    for (const int z : {4460, 4730})
        for (const int x : {4400, 5170})
            put_both({x, z - 22, x + 430, z + 22},
                     [&](const Plot& pew) { plan.solid(nave, pew, low, Material::wood); });
    // In the middle row the left pew's opposite is the right pew, so each is put once. With
    // put_both there would be two in each place.
    for (const int x : {4400, 5170}) plan.solid(nave, {x, 4978, x + 430, 5022}, low, Material::wood);
    // It ends 180 before the top wall, and the weapon at z 4000 lies in the space behind it.
    put_both({4900, 4080, 5100, 4150}, [&](const Plot& altar) { plan.block(nave, altar, 100); });
    put_lamp(plan, nave, {5000, 500, 5000});
    put_match(plan, {.starts = {{{{4560, 0, 4250}, 0}, {{5440, 0, 4250}, 0}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4400, 0, 4020},
                                 {5000, 0, 4600},
                                 {5000, 0, 4300},
                                 {5600, 0, 4020},
                                 {5000, 0, 5400},
                                 {5000, 0, 5700},
                                 {4500, 0, 4860}}},
                     .weapon = {5000, 0, 4000},
                     .weapon_of_more = {4320, 0, 4860}});
    return plan;
}

/// For two who can't wait to meet.
MapPlan kitchen() {
    MapPlan plan("the kitchen");
    const int indoors = plan.area(under_a_lamp("the kitchen"));
    const int floor = plan.room({.name = "the kitchen", .area = indoors, .plot = {4400, 4400, 5600, 5600}});
    // Only 23 deep but as high as the walls; its opposite stands at the bottom wall.
    put_both({4895, 4400, 5105, 4423}, [&](const Plot& hearth) { plan.solid(floor, hearth, 320); });
    put_both({4720, 4840, 4840, 5160}, [&](const Plot& table) { plan.solid(floor, table, low, Material::wood); });
    put_both({5520, 4400, 5600, 4480}, [&](const Plot& barrel) { plan.solid(floor, barrel, low, Material::wood); });
    put_lamp(plan, floor, {5000, 300, 5000});
    put_match(plan, {.starts = {{{{4740, 0, 4620}, 90}, {{4740, 0, 5380}, 90}}},
                     .token = {5000, 0, 5000},
                     .lights = {{{4500, 0, 4500},
                                 {5000, 0, 4850},
                                 {5000, 0, 4650},
                                 {5500, 0, 4600},
                                 {5000, 0, 5150},
                                 {5000, 0, 5350},
                                 {4560, 0, 5000}}},
                     .weapon = {4480, 0, 5200},
                     .weapon_of_more = {5200, 0, 4550}});
    return plan;
}

} // namespace

// The order counts: the chapel and the kitchen come seventh and eighth and are thus for two
// players only. A place inserted further up would push the barn out of the first six. The
// functions are only named here, so a plan is drawn when somebody calls its `plan`.
static constexpr MatchPlace places[]{{"CLOISTER", 64, 37, cloister},     {"GALLERY", 65, 33, gallery},
                                     {"GARDEN", 66, 23, garden},         {"VAULTS", 67, 25, vaults},
                                     {"ROOF", 68, 36, roof_for_matches}, {"BARN", 69, 28, barn},
                                     {"CHAPEL", 70, 30, chapel},         {"KITCHEN", 71, 31, kitchen}};
// The span only points at the array, which therefore has to live as long as the program does.
extern const std::span<const MatchPlace> match_places = places;

} // namespace cartridge
