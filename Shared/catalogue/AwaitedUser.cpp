#include "catalogue/AwaitedUser.h"

#include "catalogue/Asset.h"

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

AwaitedUser::AwaitedUser(QSet<QUuid> ids) : ids_(std::move(ids)) {
    Marks().push_back(this);
}

AwaitedUser::~AwaitedUser() {
    std::erase(Marks(), this);
}

bool AwaitedUser::IsFor(const Asset& asset) {
    return std::ranges::any_of(Marks(), [&](const auto* mark) {
        return mark->ids_.contains(asset.ID()) || mark->ids_.contains(asset.BatchID());
    });
}

} // namespace Velmora
