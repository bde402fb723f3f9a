#pragma once

#include "viewmodels/AssetSummaryVM.h"

#include <QWidget>

namespace Velmora {

/// Shows which asset a dialog is about, or how many assets.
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
