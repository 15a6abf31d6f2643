/*
 * Hands out paths that the build defines as macros; source_path("") gives the folder with its
 * slash.
 */
#include "tests/support/checkout.hpp"

std::string source_path(const std::string& path) { return KESTRUN_SOURCE_FOLDER "/" + path; }
std::string sample_cartridge_path() { return KESTRUN_SAMPLE_CARTRIDGE; }
std::string program_path() { return KESTRUN_PROGRAM; }
std::string digest_program_path() { return KESTRUN_DIGEST_PROGRAM; }
