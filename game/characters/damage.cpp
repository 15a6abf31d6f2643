#include "game/characters/damage.hpp"

#include "game/world/zones.hpp"

namespace game {

void character_area_kill_check(Ptr<Character> character) {
    const Zone& zone = stage_zones[u32(character->zone)];
    if ((zone.flags & Zone::crushes) != Zone::crushes || !zone.object) return;
    constexpr s32 deadly = 127;
    const float bottom = zone.object->record.as<Body>()->position->y;
    if (character->joints[Bone::head].y > bottom && character->health > 0)
        character_apply_damage(deadly, character, nobody);
}

extern const std::span<const RoutineEntry> damage_routines{routines<character_area_kill_check>};

} // namespace game
