/// The game's system threads on a console whose devices only do what the test has them do. The test's own code runs as
/// the least important of the threads: whatever they can do is done before it goes on.
#pragma once

#include "game/system/frame_scheduler.hpp"
#include "tests/support/game_machine.hpp"
#include "tests/support/guest_threads.hpp"
#include "vesperin/events.hpp"

class GameThreads : public ThreadedMachine<GameMachine> {
public:
    GameThreads() {
        game::television_type = game::ntsc;
        guest::replace_routine(game::routines<game::osSpTaskStartGo_trelix>[0], start_task);
        started.clear();
        tasks_end_at_once = false;
    }

    /// Returns when the code has. Whenever it waits, time passes.
    void play(const std::function<void()>& code) {
        std::promise<void> done;
        start(10, [&] {
            let_others_run(); // what devices of an earlier test still had to say
            start(1, [] {
                for (;;) retrace();
            });
            code();
            done.set_value();
        });
        done.get_future().wait();
    }

    static void let_others_run() {
        const game::LocalQueue<1> none;
        game::osRecvMesg_trelix(none, guest::null, vesperin::dont_block);
    }
    static void retrace(int count = 1) {
        for (; count > 0; --count) {
            vesperin::update_vi(vi);
            vesperin::post_vi_message();
            let_others_run();
        }
    }
    static void end_task(bool graphics) {
        vesperin::post_sp_event();
        if (graphics) vesperin::post_dp_event();
        let_others_run();
    }

    /// For tests that have called init_events. The game can't go on after it.
    void end_events() {
        quit = true;
        renderer_may_shut_down.signal();
        vesperin::join_event_threads();
    }

    static inline std::vector<vesperin::OSTask> started;
    static inline bool tasks_end_at_once;
    static inline vesperin::ViRegisters vi;

private:
    static void start_task(u8*, trelix_context* c) {
        const vesperin::OSTask& task = *guest::Ptr<vesperin::OSTask>(u32(c->r[4]));
        started.push_back(task);
        if (!tasks_end_at_once) return;
        vesperin::post_sp_event();
        if (task.type == vesperin::OSTask::graphics) vesperin::post_dp_event();
    }
};
