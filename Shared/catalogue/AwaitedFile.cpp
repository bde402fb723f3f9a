#include "catalogue/AwaitedFile.h"

#include <set>

namespace Velmora {

namespace {

/// An asset may be given several files, one after the other.
std::multiset<QUuid>& Awaiting() {
    static std::multiset<QUuid> assetIDs;
    return assetIDs;
}

} // namespace

AwaitedFile::AwaitedFile(const QUuid& assetID) : assetID_(assetID) {
    Awaiting().insert(assetID);
}

AwaitedFile::~AwaitedFile() {
    Awaiting().erase(Awaiting().find(assetID_));
}

bool AwaitedFile::IsFor(const QUuid& assetID) {
    return Awaiting().contains(assetID);
}

} // namespace Velmora
