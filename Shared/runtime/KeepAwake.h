#pragma once

#include "runtime/Env.h"
#include "runtime/IPlatform.h"

namespace Velmora {

/// Keeps the computer awake while this object exists.
class KeepAwake {
public:
    explicit KeepAwake(const QString& reason) : platform_(Env::Current().Platform) {
        platform_->PreventOSSystemSleep(reason);
    }

    ~KeepAwake() { platform_->AllowOSSystemSleep(); }
    Q_DISABLE_COPY_MOVE(KeepAwake)

private:
    std::shared_ptr<IPlatform> platform_;
};

} // namespace Velmora
