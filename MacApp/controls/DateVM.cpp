#include "controls/DateVM.h"

#include "appkit/Guard.h"
#include "appkit/NSDateExtensions.h"
#include "runtime/Literals.h"

namespace Velmora {

using namespace NSDateExtensions;

DateVM::DateVM(QDateEdit& picker) : ControlAdapter(picker) {
    // QDateEdit always has a date. So its minimum date, which is one day before the first allowed date, means "no
    // date".
    picker.setSpecialValueText(Literals::MissingValue.toString());
    ConnectCatchingExceptions(&picker, &QDateEdit::dateChanged, &picker, [this] { DoEvent(Changed); });
}

std::optional<DateTime> DateVM::Value() const {
    return IsEmpty() ? std::nullopt : ToDateTime(Control().date().startOfDay());
}

void DateVM::SetValue(std::optional<DateTime> value) {
    const QDate emptyDate = Control().minimumDate();
    DoSilent([&] { Control().setDate(value ? std::max(ToNSDate(*value).date(), emptyDate.addDays(1)) : emptyDate); });
}

void DateVM::SetMinDate(DateTime date) {
    const auto value = Value();
    DoSilent([&] { Control().setMinimumDate(ToNSDate(date).date().addDays(-1)); });
    SetValue(value);
}

void DateVM::SetMaxDate(DateTime date) {
    DoSilent([&] { Control().setMaximumDate(ToNSDate(date).date()); });
}

} // namespace Velmora
