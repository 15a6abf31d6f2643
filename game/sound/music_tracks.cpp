#include "game/sound/music_tracks.hpp"

#include "game/sound/requests.hpp"

namespace game {

void sound_request_20() {
    sound_song_stop(20);
    current_track = pending_track = no_track;
}

extern const std::span<const RoutineEntry> music_track_routines{routines<sound_request_20>};

} // namespace game
