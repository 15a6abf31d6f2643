/// The rooms of the sample's maps as one sees them, and where they lie in the cartridge.
#pragma once

#include "cartridge/rooms/building.hpp"

namespace cartridge {

/// Models for the areas of a map; most maps have one for all.
using RoomModels = std::vector<RoomModel>;

RoomModels yard_room();
RoomModels hall_room();
RoomModels small_room_models();
RoomModels cellar_room();
RoomModels tower_room();
RoomModels roof_room();
RoomModels cloister_room();
RoomModels gallery_room();
RoomModels garden_room();
RoomModels vaults_room();
RoomModels barn_room();
RoomModels chapel_room();
RoomModels kitchen_room();
RoomModels eyrie_room();
RoomModels training_room();

/// The rooms by their sets of stage data.
struct RoomSet {
    int set;
    RoomModels (*build)();
};
extern const std::span<const RoomSet> room_sets;

/// What the game loads for a set of stage data.
struct RoomData {
    Bytes lists;    // for segment 3
    Bytes textures; // not packed yet; the vertices of most sets lie behind them
};
RoomData room_data(int set, const RoomModels& models);

/// The data of all sets, each at its place in the cartridge.
Bytes room_lists();
Bytes room_textures();

} // namespace cartridge
