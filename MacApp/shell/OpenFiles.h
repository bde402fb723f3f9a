#pragma once

namespace Velmora {

/// Enlarges the system's table of this process's open files, so that it has space for 1,000 files. Call this at the
/// start of `main`. The system also enlarges the table by itself when it is full, but once the process has several
/// threads, this can block the main thread for 28 ms. It would happen when the first previews appear.
void ReserveSpaceForOpenFiles();

} // namespace Velmora
