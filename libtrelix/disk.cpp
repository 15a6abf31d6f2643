#include "libtrelix/disk.hpp"

#include "guest/calls.hpp"
#include "libtrelix/safe_files.hpp"
#include "platform/files.hpp"
#include "platform/thread.hpp"
#include "vesperin/messages.hpp"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <deque>
#include <future>
#include <memory>
#include <mutex>
#include <thread>

namespace trelix {

namespace {

struct Job {
    std::filesystem::path file; // that it writes; empty for any other work
    std::function<void()> work;
};

struct Disk {
    std::mutex mutex;
    std::deque<Job> waiting;
    bool busy = false; // there is a thread, as long as it has something to do
};
Disk& disk = *new Disk; // never destroyed: its thread may still run when the process ends

void work_off() {
    platform::set_thread_name("Disk Thread");
    platform::use_usual_scheduling(); // and not that of the guest thread that had something to write
    std::unique_lock lock(disk.mutex);
    while (!disk.waiting.empty()) {
        const Job job = std::move(disk.waiting.front());
        disk.waiting.pop_front();
        lock.unlock();
        job.work();
        lock.lock();
    }
    disk.busy = false;
}

void add(Job job) {
    const std::lock_guard lock(disk.mutex);
    const auto older = std::ranges::find(disk.waiting, job.file, &Job::file);
    if (job.file.empty() || older == disk.waiting.end()) disk.waiting.push_back(std::move(job));
    else older->work = std::move(job.work);
    if (!std::exchange(disk.busy, true)) std::thread(work_off).detach();
}

void report(const std::filesystem::path& file) {
    std::fprintf(stderr, "Couldn't write %s: %s\n", file.c_str(), std::strerror(errno));
}

/// Waits when it goes out of scope, also when the guest thread is ended meanwhile: the work may use its variables.
struct End {
    std::future<void> reached;
    ~End() { reached.wait(); }
};

} // namespace

void write_soon(const std::filesystem::path& file, std::vector<u8> bytes, std::function<void()> written) {
    add({file, [file, bytes = std::move(bytes), written = std::move(written)] {
             if (!make_folder(platform::behind_links(file).parent_path()) || !platform::write_file(file, bytes))
                 report(file);
             else if (written) written();
         }});
}

void write_soon(const std::filesystem::path& file, std::string_view text, std::function<void()> written) {
    write_soon(file, std::vector<u8>(text.begin(), text.end()), std::move(written));
}

void write_soon_with_backup(const std::filesystem::path& file, std::string_view text) {
    add({file, [file, text = std::string(text)] {
             const auto place = platform::behind_links(file);
             if (!make_folder(place.parent_path())) return report(file);
             std::ofstream output = open_output_file_with_backup(place);
             output << text;
             if (!finalize_output_file_with_backup(place, output)) report(file);
         }});
}

void finish_writing() {
    do_on_disk_thread([] {});
}

void do_on_disk_thread(const std::function<void()>& work) {
    const auto done = std::make_shared<std::promise<void>>();
    const End end{done->get_future()};
    if (!vesperin::get_current_guest_thread()) {
        add({{}, [&work, done] {
                 work();
                 done->set_value();
             }});
        return;
    }
    const guest::Local<vesperin::GuestMessageQueue> queue;
    const guest::Local<u32> message;
    vesperin::create_queue(queue, message, 1);
    add({{}, [&work, done, answers = guest::Ptr<vesperin::GuestMessageQueue>(queue)] {
             work();
             vesperin::enqueue_external_message(answers, 0, false, true);
             done->set_value();
         }});
    vesperin::recv_message(queue, guest::null, vesperin::block);
}

} // namespace trelix
