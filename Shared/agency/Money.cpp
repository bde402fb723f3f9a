/*
 * Converts a decimal amount to whole hundred-thousandths, so 1.234567 becomes 123456; a value
 * outside the qint64 range is reported and becomes the limit on its side.
 */
#include "agency/Money.h"

#include "base/Exception.h"
#include "runtime/AppEvent.h"
#include "runtime/VL.h"

namespace Velmora {

qint64 Money::ToUnits(const Decimal& value) {
    try {
        return (value * 100'000).ToInt64();
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::UnknownSaleText, std::current_exception(), value.ToString());
        return value.IsNegative() ? std::numeric_limits<qint64>::min() : std::numeric_limits<qint64>::max();
    }
}

} // namespace Velmora
