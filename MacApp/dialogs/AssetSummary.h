#pragma once

#include "viewmodels/AssetSummaryVM.h"

#include <QWidget>

namespace Velmora {

/// Shows at the head of a dialog which assets it is about.
class AssetSummary : public QWidget {
public:
    explicit AssetSummary(QWidget* parent = nullptr);
    ~AssetSummary() override;

    AssetSummaryVM ViewModel() const;

private:
    struct Adapters;

    std::unique_ptr<Adapters> adapters_;
};

} // namespace Velmora
