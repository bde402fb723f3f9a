#include "catalogue/PendingUserDecision.h"

#include "catalogue/Asset.h"

#include <algorithm>
#include <vector>

namespace Velmora {

namespace {

/// All objects that exist now. Several of them can affect the same asset, for example if the user replaces its file
/// twice in a row.
std::vector<const PendingUserDecision*>& GetInstances() {
    static std::vector<const PendingUserDecision*> instances;
    return instances;
}

} // namespace

PendingUserDecision::PendingUserDecision(QSet<QUuid> ids) : ids_(std::move(ids)) {
    GetInstances().push_back(this);
}

PendingUserDecision::~PendingUserDecision() {
    std::erase(GetInstances(), this);
}

bool PendingUserDecision::BlocksUploadOf(const Asset& asset) {
    return std::ranges::any_of(GetInstances(), [&](const auto* decision) {
        return decision->ids_.contains(asset.ID()) || decision->ids_.contains(asset.BatchID());
    });
}

} // namespace Velmora
