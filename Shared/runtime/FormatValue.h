#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"

#include <QString>

#include <concepts>
#include <variant>

namespace Velmora {

/// A value that replaces a placeholder in a text (see Util::SafeFormat). Numbers, dates and texts are converted to it
/// automatically.
class FormatValue {
public:
    template <std::integral Integer>
        requires(!std::same_as<Integer, bool>)
    FormatValue(Integer value) : value_(qint64(value)) {}

    FormatValue(double value) : value_(value) {}

    FormatValue(const Decimal& value) : value_(value) {}

    FormatValue(const DateTime& value) : value_(value) {}

    FormatValue(const QString& value) : value_(value) {}

    FormatValue(QStringView value) : value_(value.toString()) {}

    FormatValue(const char* value) : value_(QString::fromUtf8(value)) {}

    /// Returns the value as the user's locale writes it. These formats are possible:
    ///
    /// Numbers: "N2" has group separators and two decimal places, "F2" has two decimal places. For whole numbers, "D2"
    /// has at least two digits.
    ///
    /// Dates: "d" is the date, "D" the date in words, "t" the time, "g" date and time. Anything else is a pattern of
    /// QLocale.
    ///
    /// Throws Exception if the format of a number is none of these.
    QString ToText(QStringView format = {}) const;

private:
    std::variant<qint64, double, Decimal, DateTime, QString> value_;
};

} // namespace Velmora
