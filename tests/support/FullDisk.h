#pragma once

#include <QtGlobal>

#include <csignal>
#include <sys/resource.h>

namespace Velmora {

/// While it lives, no file can take more than so many bytes: like a full disk, also for root.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes = 0) : onSignal_(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit tiny = {bytes, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &tiny);
    }

    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, onSignal_);
    }
    Q_DISABLE_COPY_MOVE(FullDisk)

private:
    void (*onSignal_)(int);
    rlimit before_ = {};
};

} // namespace Velmora
