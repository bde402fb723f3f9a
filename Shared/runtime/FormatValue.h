#pragma once

#include "base/DateTime.h"
#include "base/Decimal.h"

#include <QString>

#include <concepts>
#include <variant>

namespace Velmora {

/// A value that a text is filled with. It is made from any number, date or text.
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

    /// As the user's locale writes it. Formats of numbers, with a count of places or digits: "N2" with groups, "F2"
    /// without, "D2" with zeros in front. Formats of dates: "d" the date, "D" in words, "t" the time, "g" both, else a
    /// pattern of QLocale. Throws Exception when the value has no such format.
    QString ToText(QStringView format = {}) const;

private:
    std::variant<qint64, double, Decimal, DateTime, QString> value_;
};

} // namespace Velmora
