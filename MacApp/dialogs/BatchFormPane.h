#pragma once

#include "viewmodels/BatchFormVM.h"

#include <QWidget>

namespace Ui {
class BatchFields;
}

namespace Velmora {

/// The form with the fields of a batch. All dialogs that create or edit a batch contain it.
class BatchFormPane : public QWidget {
public:
    explicit BatchFormPane(QWidget* parent = nullptr);
    ~BatchFormPane() override;

    BatchFormVM& ViewModel();

    /// Returns the form's widgets in the order in which Tab visits them.
    QWidgetList TabStops() const;
    void FocusName();

private:
    struct Adapters;

    void UpdateIconOfFourthBatchType();

    std::unique_ptr<Ui::BatchFields> ui_;
    std::unique_ptr<Adapters> adapters_;
    Connection onSignedIn_;
};

} // namespace Velmora
