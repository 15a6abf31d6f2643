/// Where the program's output goes: to whoever reads it, or else into a log.
#pragma once

namespace kestrun {

/// Opens the standard streams that the program was started without, so that no file takes their place and gets what is
/// printed. Comes before anything else is opened.
void open_missing_streams();

/// Whether someone may read standard output: it is a terminal, a pipe or a file other than our log.
bool has_console_output();

/// Sends standard output and standard error to "logs/kestrun.log" beside the program. The last run's log is kept as
/// "kestrun.previous.log".
void redirect_output_to_log();

} // namespace kestrun
