/// The motions that the game asks for itself, by the numbers of their animations. Others stand in the cartridge's
/// tables.
#pragma once

#include "game/characters/stances.hpp"

namespace game {

/// A motion has an animation for each way to hold a weapon. Where one isn't given it is the same as the one before.
struct CharacterMotion {
    struct Heights {
        s16 upright, crouched;
        constexpr Heights(s16 both) : Heights(both, both) {}
        constexpr Heights(s16 upright, s16 crouched) : upright(upright), crouched(crouched) {}
        s16 of(const Character& character) const {
            return character.flags.has(Character::crouches) ? crouched : upright;
        }
        bool has(s16 animation) const { return animation == upright || animation == crouched; }
    };
    Heights one_hand, both_hands = one_hand, launcher = both_hands;

    // Enemies hold their weapons by style, players by the weapon's class.
    s16 by_style(const Character& enemy) const { return (enemy.style == 0 ? one_hand : both_hands).of(enemy); }
    s16 by_weapon(const Character& player) const {
        const Weapon::Class weapon = weapon_class_of(player);
        const Heights& way = weapon == Weapon::one_hand         ? one_hand
                             : weapon == Weapon::launcher_class ? launcher
                                                                : both_hands;
        return way.of(player);
    }

    bool has(s16 animation) const {
        return one_hand.has(animation) || both_hands.has(animation) || launcher.has(animation);
    }
};

namespace motions {

// --- standing --------------------------------------------------------------------------------------------------------

inline constexpr CharacterMotion stands{{2325, 1259}, {1811, 2200}}, stands_at_ease{{2341, 1338}, {1827, 2242}},
    stretches{1198, 2150}, fidgets{1116, 2110, 1698}, turns_about{2337, 1823}, goes_down{1052, 1607}, rises{1053, 1608};

// --- steps -----------------------------------------------------------------------------------------------------------

// The first ones of a way. Far to a side he turns with them.
inline constexpr CharacterMotion walks_ahead{{2338, 1322}, {1824, 2226}}, runs_ahead{{1131, 1261}, {2120, 2202}},
    walks_far_left{{2335, 1299}, {1821, 2215}}, runs_far_left{{1179, 1316}, {2138, 2223}},
    walks_far_right{{2331, 1291}, {1817, 2211}}, runs_far_right{{1171, 1308}, {2134, 2219}},
    walks_on_stairs{1185, 2141, 1728}, runs_on_stairs{1189, 2144, 1731};

// Single ones, between two bursts.
inline constexpr CharacterMotion steps_nearer{{1207, 1337}}, steps_back{{stretches.one_hand.upright, 1328}},
    steps_left{{1200, 1330}, {1200, 2234}}, steps_right{{1199, 1329}, {1199, 2233}},
    shifts_feet[]{{{1203, 1333}}, {{1201, 1331}}, {{1202, 1332}}, {{1204, 1334}}, {{1694, 1330}}, {{1693, 1329}}};
inline constexpr CharacterMotion steps_aside_left{1255, 2196}, steps_aside_right{1254, 2195};

// --- weapon in hand --------------------------------------------------------------------------------------------------

inline constexpr CharacterMotion turns_to_target{{2326, 1259}, {1812, 2109}}, aims{{2327, 1269}, {1615, 1634}},
    reloads{{1089, 1249}, {1613, 1632}}, waits_behind_wall{1111, 2105};
inline constexpr s16 aims_carefully = 1813, fires = 2329;
inline constexpr s16 kneels_down = 2363, kneels_again = 2362, gets_up_from_knee = 2364;

// Cover is at the end of a wall on one side of him.
inline constexpr CharacterMotion turns_to_left_wall{{1109, 1257}, {2103, 2198}},
    turns_to_right_wall{{1108, 1256}, {2102, 2197}}, leans_out_from_right_wall{{1151, 1281}, {1627, 1646}},
    leans_out_from_left_wall{{1147, 1277}, {1623, 1642}}, leans_back_to_left_wall{{1148, 1278}, {1624, 1643}},
    leans_back_to_right_wall{{1152, 1282}, {1628, 1647}}, aims_past_wall{{1150, 1280}, {1626, 1645}};
inline constexpr s16 turns_to_wall_with_launcher = 1697;

// --- blows -----------------------------------------------------------------------------------------------------------

inline constexpr CharacterMotion strikes{1097, 2095, 1690}, strikes_from_behind{1099, 2097},
    strikes_with_pole{2354, 2387};

inline constexpr CharacterMotion staggers{{1074, 1243}, {2080, 2189}, {1680, 1767}},
    staggers_forward{{1076, 1245}, {2082, 2191}, {1682, 1769}}, // hit from behind
    is_knocked_down{{1070, 1239}, {2077, 2185}, {1676, 1763}};
inline constexpr s16 staggers_on_knee = 2361;
inline constexpr s16 lies = 1071, turns_about_on_floor = 1095, gets_up = 1096;

// Deaths: of players alone and in matches, and of enemies.
inline constexpr s16 dies_alone = 1079, dies_in_match = 1072, dies_by_blast = 1092, dies_otherwise = 1081;
inline constexpr CharacterMotion dies_from_behind{1078, 2084};

// --- down from somewhere ---------------------------------------------------------------------------------------------

inline constexpr s16 climbs_over_edge = 1105, drops = 1106, lands = 1107; // of players
inline constexpr s16 lets_himself_down = 1104;                            // of enemies, who then drop the same way
inline constexpr s16 lets_himself_down_too = 2378, drops_too = 2379, lands_too = 2380;
inline constexpr s16 loses_balance = 2316, falls = 1049, hits_ground = 140;

// --- doors and things ------------------------------------------------------------------------------------------------

inline constexpr s16 pushes_door = 2112, pulls_door = 2111, pushes_both_leaves = 1121, slides_door = 2115,
                     slides_large_door = 1122;
// What follows on the other side, and on another map.
inline constexpr s16 has_pushed_door = 2087, has_pulled_door = 2085, comes_in_pushing = 2088, comes_in_pulling = 2086;
inline constexpr CharacterMotion stops_behind_door{1197, 2149, 1736};

inline constexpr s16 uses_switch = 1119;
inline constexpr CharacterMotion uses_second_switch{1217, 2168}, leaves_by_tool{2170, 2170, 1746},
    crawls_in{1210, 2161}, crawls_out{1211, 2162};
inline constexpr CharacterMotion takes_item{1123, 1123, 1699}, takes_item_from_above{1125, 1125, 1701},
    takes_item_from_floor{1260, 1260, 1772};
inline constexpr CharacterMotion throws{1218, 1218, 1745};
inline constexpr CharacterMotion uses_tool{2352, 1834}; // of enemies
inline constexpr s16 mans_gun = 2359;

} // namespace motions
} // namespace game
