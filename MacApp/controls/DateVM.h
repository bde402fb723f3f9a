#pragma once

#include "controls/ControlAdapter.h"

#include <QDateEdit>

namespace Velmora {

/// The adapter of a date field with a calendar. Unlike Qt's own field, it can be empty.
class DateVM final : public ControlAdapter<QDateEdit>, public IDateVM {
public:
    explicit DateVM(QDateEdit& picker);

    std::optional<DateTime> Value() const override;

    bool IsEmpty() const override { return Control().date() == Control().minimumDate(); }

    void SetValue(std::optional<DateTime> value) override;

    void SetSilentValue(std::optional<DateTime> value) override { SetValue(value); }

    void SetMinDate(DateTime date) override;
    void SetMaxDate(DateTime date) override;
};

} // namespace Velmora
