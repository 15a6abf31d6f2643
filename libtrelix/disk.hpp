/// One thread waits for disks, so that no other has to: a slow one would silence the game. Whatever must survive a
/// crash is written there, one file after the other.
#pragma once

#include "guest/types.hpp"

#include <filesystem>
#include <functional>
#include <string_view>
#include <vector>

namespace trelix {

/// Has the file replaced in one step: whatever happens, it holds either its old content or all of the new. Makes its
/// folder, too. Returns at once; of several versions that wait, only the last is written. `written` is called on the
/// disk's thread once the file is there; a failure is reported on standard error.
void write_soon(const std::filesystem::path& file, std::vector<u8> bytes, std::function<void()> written = {});
void write_soon(const std::filesystem::path& file, std::string_view text, std::function<void()> written = {});

/// The same, and the version before it stays beside the file (see safe_files.hpp).
void write_soon_with_backup(const std::filesystem::path& file, std::string_view text);

/// Returns once everything handed over before is on disk, or has failed to get there.
void finish_writing();

/// Does something on the disk's thread, after all that waits there, and returns when it is done. Of the guest threads
/// only the caller waits; the others go on.
void do_on_disk_thread(const std::function<void()>& work);

} // namespace trelix
