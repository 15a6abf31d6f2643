/// Files as a whole, safe against crashes and power cuts. What fails returns so and leaves the reason in errno.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <vector>

namespace platform {

std::optional<std::vector<std::uint8_t>> read_file(const std::filesystem::path& path);

/// Replaces the file, or what it is a link to, in one step: whatever happens, it holds either its old content or all of
/// the new.
bool write_file(const std::filesystem::path& path, std::span<const std::uint8_t> bytes);

/// Whether a file of that size can be written into the folder, which is tried.
bool has_room(const std::filesystem::path& folder, std::size_t size);

/// Removes from the folder what these two leave there when its process is killed. Only while nobody writes there.
void remove_leftovers(const std::filesystem::path& folder);

/// Makes the file if need be, and holds it until the process ends or starts another program in its place. False, with
/// EAGAIN as the reason, while another process holds it.
bool lock_file(const std::filesystem::path& path);

// The single steps, for callers that keep backups between them.

/// Where the file lies, or would lie, that a path leads to: a player may keep his saves elsewhere. A link to anything
/// else than a file isn't followed, since nobody wants that replaced.
std::filesystem::path behind_links(const std::filesystem::path& path);

/// Writes straight into the file, which is cut or created first. The name of a new file lasts after flush_folder().
bool write_and_flush(const std::filesystem::path& path, std::span<const std::uint8_t> bytes);
bool copy_and_flush(const std::filesystem::path& from, const std::filesystem::path& to);

/// Moves `from` over `to`, which lies on the same file system, and flushes the folder.
bool replace_file(const std::filesystem::path& from, const std::filesystem::path& to);

/// Brings to disk what was written into the file in any other way.
bool flush_file(const std::filesystem::path& path);

/// Makes the names in the folder survive a power cut as they are now.
bool flush_folder(const std::filesystem::path& path);

} // namespace platform
