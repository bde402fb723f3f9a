#include "runtime/PersistableRootObject.h"

#include "runtime/Env.h"

namespace Velmora {

QString PersistableRootObject::PathForFile() const {
    return Env::DataPathAccountDbs();
}

QString PersistableRootObject::PathWith(const char* suffix) const {
    return PathForFile() + '/' + NameForFile() + suffix;
}

Task<> PersistableRootObject::Loaded() {
    co_return;
}

} // namespace Velmora
