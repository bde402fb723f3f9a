#pragma once

namespace Velmora {

/// Enlarges the system's table of this process's open files, so that it has space for 1,000 files. Call this at the
/// start of `main`. The system also enlarges the table by itself when it is full. But once the process has several
/// threads, this can block the window noticeably, for example when the first previews appear.
void EnlargeTableOfOpenFiles();

} // namespace Velmora
