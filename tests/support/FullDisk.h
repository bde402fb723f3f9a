#pragma once

#include <QtGlobal>

#include <csignal>
#include <sys/resource.h>

namespace Velmora {

/// Simulates a full disk. While this object exists, no file can grow beyond `maxFileSize` bytes: the write fails, even
/// if the tests run as root.
class FullDisk {
public:
    // By default, the signal SIGXFSZ ends a process that exceeds the limit. If it is ignored, only the write fails.
    explicit FullDisk(rlim_t maxFileSize = 0) : previousHandler_(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &previousLimit_);
        const rlimit limit = {maxFileSize, previousLimit_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }

    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &previousLimit_);
        std::signal(SIGXFSZ, previousHandler_);
    }
    Q_DISABLE_COPY_MOVE(FullDisk)

private:
    void (*previousHandler_)(int);
    rlimit previousLimit_ = {};
};

} // namespace Velmora
