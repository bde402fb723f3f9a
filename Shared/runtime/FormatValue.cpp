#include "runtime/FormatValue.h"

#include "base/Exception.h"
#include "runtime/Util.h"

#include <QLocale>

namespace Velmora {

namespace {

QLocale WithoutGroups() {
    QLocale locale;
    locale.setNumberOptions(locale.numberOptions() | QLocale::OmitGroupSeparator);
    return locale;
}

/// The letter of a number's format and the figure behind it.
struct NumberFormat {
    explicit NumberFormat(QStringView format) {
        if (format.isEmpty())
            return;
        letter = format.front().toUpper();
        bool isNumber = true;
        if (format.size() > 1)
            figure = format.sliced(1).toInt(&isNumber);
        if (!isNumber || figure > 28 || !QStringView(u"NFD").contains(letter))
            throw Exception(QStringLiteral("\"%1\" is no format for a number.").arg(format));
    }

    QChar letter;
    int figure = -1;
};

QString ShowAmount(double value, const NumberFormat& format) {
    const QLocale locale = format.letter == u'N' ? QLocale() : WithoutGroups();
    return locale.toString(value, 'f', format.figure < 0 ? 2 : format.figure);
}

QString Show(double value, QStringView format) {
    return format.isEmpty() ? WithoutGroups().toString(value, 'g', 15) : ShowAmount(value, NumberFormat(format));
}

QString Show(const Decimal& value, QStringView format) {
    if (format.isEmpty())
        return WithoutGroups().toString(value.ToDouble(), 'f', value.Scale());
    const NumberFormat parsed(format);
    return ShowAmount(value.Round(parsed.figure < 0 ? 2 : parsed.figure).ToDouble(), parsed);
}

QString Show(qint64 value, QStringView format) {
    const NumberFormat parsed(format);
    if (parsed.letter == u'N' || parsed.letter == u'F')
        return ShowAmount(double(value), parsed);
    const QString text = WithoutGroups().toString(value);
    const int sign = value < 0 ? 1 : 0;
    return text.first(sign) + text.sliced(sign).rightJustified(parsed.figure, u'0');
}

QString Show(const DateTime& value, QStringView format) {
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

QString Show(const QString& value, QStringView) {
    return value;
}

} // namespace

QString FormatValue::ToText(QStringView format) const {
    return std::visit([&](const auto& value) { return Show(value, format); }, value_);
}

} // namespace Velmora
