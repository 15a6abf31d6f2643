/// The audio manager's work by way of the library's task scheduler. The game has its own, and callbacks for that.
#pragma once

#include "game/sound/audio_manager.hpp"
#include "game/system/task_scheduler.hpp"

namespace game {

void audio_set_scheduler(Ptr<TaskScheduler> scheduler);
GUEST_ROUTINE(0x800E8840, audio_set_scheduler);
void audio_sched_join();
GUEST_ROUTINE(0x800E884C, audio_sched_join);
void audio_wait_retrace();
GUEST_ROUTINE(0x800E88B0, audio_wait_retrace);
void audio_run_task(Ptr<AudioTask> request);
GUEST_ROUTINE(0x800E8910, audio_run_task);

} // namespace game
