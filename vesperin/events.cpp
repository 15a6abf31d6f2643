/*
 * Runs three threads between the game and the host. The graphics thread owns the renderer and
 * carries out queued actions, the task thread runs the signal processor's other tasks, and the VI
 * thread beats sixty times a second, queues screen updates and sends the game its messages.
 * Display lists, frame ends, settings and screen updates all go through graphics_actions, so they
 * reach the renderer in the order in which they were queued. init_events returns only with a
 * working renderer; join_event_threads relies on the quit flag being set already.
 */
#include "vesperin/events.hpp"

#include "platform/clock.hpp"
#include "platform/thread.hpp"
#include "vesperin/blocking_queue.hpp"
#include "vesperin/callbacks.hpp"
#include "vesperin/messages.hpp"
#include "vesperin/runtime.hpp"
#include "vesperin/threads.hpp"
#include "vesperin/time.hpp"

#include <atomic>
#include <blockingconcurrentqueue.h>
#include <functional>
#include <future>
#include <optional>
#include <thread>

namespace vesperin {
using renderer::GraphicsApi;
using renderer::GraphicsConfig;
using renderer::SetupResult;

namespace {
// Lives on the stack of run_graphics and reaches the actions by reference, so it needs no lock.
struct Graphics { // the graphics thread's own
    std::unique_ptr<renderer::RendererContext> renderer;
    GraphicsConfig applied_config;
};

struct EventThreads {
    BlockingQueue<std::function<void(Graphics&)>> graphics_actions;
    BlockingQueue<std::optional<OSTask>> tasks; // an empty one ends the thread
    std::thread graphics_thread, task_thread, vi_thread;
};
EventThreads& events = *new EventThreads; // never destroyed: the threads may still run when the process ends
} // namespace

static std::mutex config_mutex;
static GraphicsConfig current_config;

static ViRegisters shown_registers;
static std::atomic<GraphicsApi> graphics_api = GraphicsApi::automatic;
static std::atomic<u32> display_refresh_rate = 0;
static std::atomic<float> resolution_scale = 1;
static std::atomic<bool> renderer_is_up = false; // without one no frame would ever be drawn
static std::atomic<u32> frames_to_draw = 0;

ViRegisters& get_vi_regs() { return shown_registers; }
GraphicsApi get_graphics_api() { return graphics_api; }
u32 get_display_refresh_rate() { return display_refresh_rate; }
float get_resolution_scale() { return resolution_scale; }

// A refresh_rate_mode of 1 takes the display's rate, which is 0 until the first screen update, and
// 2 the configured target. The game's own rate stands in for other modes and for rates of 0 or
// less.
u32 get_target_frame_rate(u32 game_rate) {
    const GraphicsConfig config = get_graphics_config();
    const s32 rate = config.refresh_rate_mode == 1   ? s32(get_display_refresh_rate())
                     : config.refresh_rate_mode == 2 ? config.refresh_rate_target
                                                     : 0;
    return rate > 0 ? u32(rate) : game_rate;
}

// --- graphics --------------------------------------------------------------------------------------------------------

GraphicsConfig get_graphics_config() {
    const std::scoped_lock lock(config_mutex);
    return current_config;
}

void set_graphics_config(const GraphicsConfig& config) {
    {
        const std::scoped_lock lock(config_mutex);
        current_config = config;
    }
    events.graphics_actions.push([](Graphics& graphics) {
        // Read anew here, not captured: after several quick changes each action applies the
        // newest. A change that update_config turns down leaves applied_config as it was.
        const GraphicsConfig latest = get_graphics_config();
        if (graphics.renderer->update_config(graphics.applied_config, latest)) graphics.applied_config = latest;
    });
}

static void read_list(Graphics& graphics, const OSTask& task) {
    graphics.renderer->send_display_list(task);
    post_dp_event(); // which the game waits for before it reuses the list
}

static void update_screen(Graphics& graphics, const ViRegisters& registers) {
    shown_registers = registers;
    graphics.renderer->update_screen();
    display_refresh_rate = graphics.renderer->get_display_refresh_rate();
    resolution_scale = graphics.renderer->get_resolution_scale();
}

static void run_graphics(renderer::WindowHandle window, std::promise<SetupResult> ready) {
    platform::set_thread_name("Gfx Thread");
    set_native_thread_priority(1);

    Graphics graphics;
    graphics.applied_config = get_graphics_config();
    graphics.renderer = create_render_context(window, graphics.applied_config.developer_mode);
    // Stored before the check, since the message for a failed start may name the API.
    graphics_api = graphics.renderer->get_graphics_api();
    if (!graphics.renderer->is_valid()) return ready.set_value(graphics.renderer->get_setup_result());

    if (const auto callback = callbacks().events.gfx_init_callback) callback();
    if (const auto callback = callbacks().rsp.init_rsp_constants) callback();
    renderer_is_up = true;
    ready.set_value(SetupResult::success);

    while (!quitting()) events.graphics_actions.pop()(graphics);
    renderer_is_up = false;

    runtime().renderer_may_shut_down->wait();
    graphics.renderer->shutdown();
}

// --- signal processor ------------------------------------------------------------------------------------------------

static void task_thread_func() {
    platform::set_thread_name("SP Task Thread");
    set_native_thread_priority(1);
    platform::make_thread_realtime(); // its tasks are short, and the game's sound waits for them

    while (const std::optional<OSTask> task = events.tasks.pop()) {
        const auto run = callbacks().rsp.run_rsp_microcode;
        // A missing callback counts as a failed task and ends the process too.
        if (!run || !run(*task)) {
            std::fprintf(stderr, "Failed to execute task type: %u\n", task->type.value());
            exit_with_error();
        }
        post_sp_event();
    }
}

void submit_rsp_task(Ptr<OSTask> task) {
    if (task->type != OSTask::graphics) return events.tasks.push(*task);

    // Unwinds the calling thread instead of queueing work, as the graphics loop may have stopped
    // taking actions by now.
    if (quitting()) throw thread_terminated();
    // The task is copied, as the game may reuse its record before the graphics thread gets to it.
    events.graphics_actions.push([task = *task](Graphics& graphics) { read_list(graphics, task); });
    post_sp_event(); // the signal processor is free for sound, however long the renderer takes
}

void end_graphics_frame() {
    if (!renderer_is_up) return;
    // Counted before the push: the graphics thread may run the action at once, and taking 1 from 0
    // would wrap to 4294967295.
    ++frames_to_draw;
    events.graphics_actions.push([](Graphics& graphics) {
        graphics.renderer->end_frame();
        --frames_to_draw;
    });
}
bool is_drawing_frame() { return frames_to_draw != 0; }

// --- video interface -------------------------------------------------------------------------------------------------

static std::atomic<bool> game_paused = false;

void set_game_paused(bool paused) { game_paused = paused; }

static void run_vi() {
    platform::set_thread_name("VI Thread");
    set_native_thread_priority(4);
    platform::make_thread_realtime();

    constexpr size_t most_waiting = 60;         // or the renderer would have to catch up after a long hold-up
    constexpr size_t most_waiting_in_pause = 1; // or a slow one would show each new setting late
    const u64 start = get_start_time();
    ViRegisters registers;
    bool alternate = false;
    for (u64 tick = start; !quitting();) {
        platform::sleep_until(tick);
        // Worked out from the time of waking, so ticks missed in a hold-up are skipped, not made
        // up in a burst.
        tick = next_vi_tick(start, platform::nanoseconds());

        const bool playing = runtime().is_game_started();
        // Until the game has started, two placeholder buffers take turns. Their addresses aren't
        // 0, so 0 can stand for a running game.
        const u32 placeholder = playing ? 0 : set_placeholder_vi_state(std::exchange(alternate, !alternate));
        update_vi(registers);
        // A full queue drops only this tick's picture: the game's messages below still go out, and
        // a later tick brings the newest registers.
        if (events.graphics_actions.size() < (game_paused ? most_waiting_in_pause : most_waiting)) {
            // Copies the registers, as the next tick may change them while this action still
            // waits.
            events.graphics_actions.push([=](Graphics& graphics) {
                if (placeholder) graphics.renderer->send_dummy_workload(placeholder);
                update_screen(graphics, registers);
            });
        }

        // A paused game gets no VI message and no AI event, while screen updates and vi_callback
        // go on.
        if (playing && !game_paused) {
            post_vi_message();
            post_ai_event();
        }
        if (const auto callback = callbacks().events.vi_callback) callback();
    }
}

// --- start and end ---------------------------------------------------------------------------------------------------

static std::string api_name() {
    const GraphicsApi api = graphics_api;
    if (const auto name = callbacks().renderer.get_graphics_api_name) return name(api);
    switch (api) {
    case GraphicsApi::automatic: return "Auto";
    case GraphicsApi::d3d12: return "D3D12";
    case GraphicsApi::vulkan: return "Vulkan";
    case GraphicsApi::metal: return "Metal";
    }
    return "[Unknown graphics API]";
}

static std::string startup_error(SetupResult result) {
    const std::string advice = "\nPlease make sure your GPU drivers and your OS are up to date.";
    // A result without a text of its own gives an empty string, for which init_events shows no
    // message box.
    switch (result) {
    case SetupResult::missing_libraries:
        return "Failed to load dynamic libraries. Make sure the DLLs are next to the trelix executable.";
    case SetupResult::unsupported_api:
        return api_name() + " is not supported on this platform. Please select a different graphics API.";
    case SetupResult::api_failed: return "Unable to initialize " + api_name() + "." + advice;
    case SetupResult::no_device: return "Unable to find compatible graphics device." + advice;
    default: return {};
    }
}

void init_events(renderer::WindowHandle window) {
    std::promise<SetupResult> ready;
    std::future<SetupResult> result = ready.get_future();
    events.graphics_thread = std::thread(run_graphics, window, std::move(ready));
    events.task_thread = std::thread(task_thread_func);

    // Blocks until run_graphics reports, so the VI thread starts only once the renderer is up.
    if (const SetupResult failure = result.get(); failure != SetupResult::success) {
        const std::string error = startup_error(failure);
        if (!error.empty()) show_error_message("An error has been encountered on startup: " + error);
        std::fputs("Failed to initialize the renderer\n", stderr);
        exit_with_error();
    }
    events.vi_thread = std::thread(run_vi);
}

// Call it only when quitting() is true and renderer_may_shut_down lets its waiters through, or the
// first join never returns. The empty task is queued behind any real ones, so those still run
// before the task thread ends.
void join_event_threads() {
    events.graphics_actions.push([](Graphics&) {}); // wakes the thread, so that it sees the quit flag
    events.graphics_thread.join();
    events.vi_thread.join();
    events.tasks.push({});
    events.task_thread.join();
}

} // namespace vesperin
