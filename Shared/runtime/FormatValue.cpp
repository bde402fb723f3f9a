#include "runtime/FormatValue.h"

#include "base/Exception.h"
#include "runtime/Util.h"

#include <QLocale>

namespace Velmora {

namespace {

QLocale GetLocaleWithoutGroups() {
    QLocale locale;
    locale.setNumberOptions(locale.numberOptions() | QLocale::OmitGroupSeparator);
    return locale;
}

/// The format of a number, such as "N2": a letter and the number of digits.
struct NumberFormat {
    explicit NumberFormat(QStringView format) {
        if (format.isEmpty())
            return;
        letter = format.front().toUpper();
        bool isNumber = true;
        if (format.size() > 1)
            digits = format.sliced(1).toInt(&isNumber);
        if (!isNumber || digits > 28 || !QStringView(u"NFD").contains(letter))
            throw Exception(QStringLiteral("\"%1\" is no format for a number.").arg(format));
    }

    QChar letter;
    int digits = -1;
};

QString FormatWithDecimals(double value, const NumberFormat& format) {
    const QLocale locale = format.letter == u'N' ? QLocale() : GetLocaleWithoutGroups();
    return locale.toString(value, 'f', format.digits < 0 ? 2 : format.digits);
}

QString FormatAsText(double value, QStringView format) {
    return format.isEmpty() ? GetLocaleWithoutGroups().toString(value, 'g', 15)
                            : FormatWithDecimals(value, NumberFormat(format));
}

QString FormatAsText(const Decimal& value, QStringView format) {
    if (format.isEmpty())
        return GetLocaleWithoutGroups().toString(value.ToDouble(), 'f', value.Scale());
    const NumberFormat parsed(format);
    return FormatWithDecimals(value.Round(parsed.digits < 0 ? 2 : parsed.digits).ToDouble(), parsed);
}

QString FormatAsText(qint64 value, QStringView format) {
    const NumberFormat parsed(format);
    if (parsed.letter == u'N' || parsed.letter == u'F')
        return FormatWithDecimals(double(value), parsed);
    const QString text = GetLocaleWithoutGroups().toString(value);
    const int sign = value < 0 ? 1 : 0;
    return text.first(sign) + text.sliced(sign).rightJustified(parsed.digits, u'0');
}

QString FormatAsText(const DateTime& value, QStringView format) {
    const QLocale locale;
    if (format.isEmpty() || format == u"g")
        return Util::GetSmartDateTimeString(value);
    if (format == u"d")
        return Util::GetSmartDateString(value);
    const QDateTime moment = value.ToQDateTime();
    if (format == u"D")
        return locale.toString(moment.date());
    if (format == u"t")
        return locale.toString(moment.time(), QLocale::ShortFormat);
    return locale.toString(moment, format.toString());
}

QString FormatAsText(const QString& value, QStringView) {
    return value;
}

} // namespace

QString FormatValue::ToText(QStringView format) const {
    return std::visit([&](const auto& value) { return FormatAsText(value, format); }, value_);
}

} // namespace Velmora
