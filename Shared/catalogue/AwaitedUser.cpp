#include "catalogue/AwaitedUser.h"

#include <algorithm>
#include <vector>

namespace Velmora {

namespace {

/// An asset may have several, one for each file that it is given.
std::vector<const AwaitedUser*>& Marks() {
    static std::vector<const AwaitedUser*> marks;
    return marks;
}

} // namespace

AwaitedUser::AwaitedUser(QSet<QUuid> assetIDs) : assetIDs_(std::move(assetIDs)) {
    Marks().push_back(this);
}

AwaitedUser::~AwaitedUser() {
    std::erase(Marks(), this);
}

bool AwaitedUser::IsFor(const QUuid& assetID) {
    return std::ranges::any_of(Marks(), [&](const auto* mark) { return mark->assetIDs_.contains(assetID); });
}

} // namespace Velmora
