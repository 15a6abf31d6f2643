/// Where this checkout lies, and what was built of it. Only one source has these paths in it, so that the compiler's
/// cache serves other checkouts as well.
#pragma once

#include <string>

/// A file or folder of the sources.
std::string source_path(const std::string& path);
std::string sample_cartridge_path();
std::string program_path();
std::string digest_program_path(); // by which ./run checks a dump
