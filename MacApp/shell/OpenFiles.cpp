#include "shell/OpenFiles.h"

#include <fcntl.h>
#include <unistd.h>

namespace Velmora {

void EnlargeTableOfOpenFiles() {
    constexpr int FileCount = 1'000;
    // The number of an open file is its index in the table, so a high number enlarges the table. If the process may
    // open fewer files, `fcntl` fails and changes nothing.
    const int file = ::fcntl(STDIN_FILENO, F_DUPFD_CLOEXEC, FileCount - 1);
    if (file >= 0)
        ::close(file);
}

} // namespace Velmora
