#pragma once

#include "catalogue/Aggr.h"
#include "submission/Release.h"

namespace Velmora {

/// Counts the model releases and the property releases among some releases, and the assets that have them. So far, only
/// tests use this.
class ReleaseAggr final : public Aggr {
public:
    int TypeIsModel() const { return typeIsModel_; }

    int TypeIsProperty() const { return typeIsProperty_; }

    int UseCount() const { return useCount_; }

    void Clear() override {
        Aggr::Clear();
        typeIsModel_ = typeIsProperty_ = useCount_ = 0;
        PropertyChanged();
    }

    void AddRelease(const Release& release, bool notify) { AddOrSubtract(release, 1, notify); }

    void RemoveRelease(const Release& release) { AddOrSubtract(release, -1, true); }

    void ClearAndAddReleases(const std::vector<std::shared_ptr<Release>>& releases) {
        RecalculateSums(releases, [this](const Release& release) { AddRelease(release, false); });
    }

private:
    void AddOrSubtract(const Release& release, int sign, bool notify) {
        typeIsModel_ += release.Type() == ReleaseType::Model ? sign : 0;
        typeIsProperty_ += release.Type() == ReleaseType::Property ? sign : 0;
        useCount_ += sign * release.LiveUseCount();
        if (notify)
            PropertyChanged();
    }

    int typeIsModel_ = 0;
    int typeIsProperty_ = 0;
    int useCount_ = 0;
};

} // namespace Velmora
