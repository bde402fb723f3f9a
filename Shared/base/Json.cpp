/*
 * Converts between JSON and the program's types. ParseJson turns text into a tree, from which the
 * Read functions take single values; a value of the wrong kind ends in ThrowJsonError, whose
 * message names the value's place in the tree. The ToJsonText functions write texts in forms that
 * the Read functions accept, and DumpJson turns a finished tree into bytes.
 */
#include "base/Json.h"

#include <QRegularExpression>

namespace Velmora::Detail {

namespace {

constexpr int MaxNesting = 64;

// Builds the path from the outermost value inwards. The root has no outer path and yields an empty
// text, so index 2 in "items" with the name "id" becomes "items[2].id".
QString FormatPath(const JsonPath& path) {
    if (!path.outer)
        return {};
    const auto outer = FormatPath(*path.outer);
    if (!path.name)
        return outer + QStringLiteral("[%1]").arg(path.index);
    const auto name = QString::fromUtf8(path.name);
    return outer.isEmpty() ? name : outer + u'.' + name;
}

QString DescribeValue(const JsonValue& value) {
    if (value.is_string())
        return QStringLiteral("a text");
    if (value.is_number())
        return QStringLiteral("the number ") + QString::fromStdString(value.dump());
    if (value.is_array())
        return QStringLiteral("a list");
    return value.is_object() ? QStringLiteral("an object") : QString::fromStdString(value.dump());
}

} // namespace

void ThrowJsonError(const JsonPath& path, const char* expected, const JsonValue& found) {
    const auto pathText = FormatPath(path);
    // One call to arg fills in all three texts, so a "%2" within a name from the path isn't taken
    // for a placeholder.
    throw JsonException(QStringLiteral("%1: %2 was expected, not %3")
                            .arg(pathText.isEmpty() ? QStringLiteral("The JSON text") : pathText,
                                 QString::fromUtf8(expected), DescribeValue(found)));
}

JsonValue ParseJson(QByteArrayView text) {
    const auto limitDepth = [](int depth, JsonValue::parse_event_t, const JsonValue&) {
        // The parser calls this while it reads, so a text that is nested too deeply is rejected
        // before its whole tree is built.
        if (depth > MaxNesting)
            throw JsonException(QStringLiteral("The JSON text is nested too deeply"));
        return true;
    };
    try {
        return JsonValue::parse(text.begin(), text.end(), limitDepth);
    } catch (const JsonValue::parse_error& e) {
        throw JsonException(
            QStringLiteral("The text is no JSON: it is wrong at byte %1 of %2").arg(e.byte).arg(text.size()));
    } catch (const JsonValue::exception& e) {
        throw JsonException(QStringLiteral("The text is no JSON: %1").arg(QString::fromUtf8(e.what())));
    }
}

QString ReadText(const JsonValue& from, const JsonPath& path, const char* expected) {
    if (!from.is_string())
        ThrowJsonError(path, expected, from);
    return QString::fromStdString(from.get_ref<const std::string&>());
}

// Reads a date with an optional time, fraction and zone. With asWritten, or without a zone, the
// clock time is returned as it stands. Otherwise "Z" gives a UTC time, and an offset gives local
// time: 10:00+02:00 is 120 minutes ahead, so it becomes 08:00 UTC and is then converted.
DateTime ReadDateTime(const JsonValue& from, const JsonPath& path, bool asWritten) {
    static const QRegularExpression iso(
        QStringLiteral("^(\\d{4})-(\\d\\d)-(\\d\\d)"
                       "(?:T(\\d\\d):(\\d\\d)(?::(\\d\\d)(?:\\.(\\d{1,16}))?)?(Z|([+-])(\\d\\d):?(\\d\\d))?)?$"));
    const auto match = iso.match(ReadText(from, path, "a date and time"));
    if (!match.hasMatch())
        ThrowJsonError(path, "a date and time", from);
    // A part that is absent from the text counts as 0, so a date alone means midnight.
    const auto number = [&](int part) { return match.capturedView(part).toInt(); };
    try {
        // Seven digits make a number of ticks: "5" becomes 5000000, and "123456789" is cut to
        // 1234567.
        const auto ticks = match.captured(7).leftJustified(7, u'0', true).toLongLong();
        const auto shown = DateTime(number(1), number(2), number(3), number(4), number(5), number(6)).AddTicks(ticks);
        const auto zone = match.capturedView(8);
        if (zone.isEmpty() || asWritten)
            return shown;
        if (zone == u"Z")
            return shown.RelabelAs(DateTime::Kind::Utc);
        const int minutes = (number(10) * 60 + number(11)) * (match.capturedView(9) == u"-" ? -1 : 1);
        return shown.AddMinutes(-minutes).RelabelAs(DateTime::Kind::Utc).ToLocal();
    } catch (const JsonException&) {
        throw;
    } catch (const Exception&) {
        // The pattern only checks for digits, so a month 13 gets as far as DateTime. Its exception
        // is replaced by one that names the path.
        ThrowJsonError(path, "a date and time that exist", from);
    }
}

Decimal ReadDecimal(const JsonValue& from, const JsonPath& path) {
    // Whole numbers don't go through double, which would turn 9007199254740993 into
    // 9007199254740992. The unsigned check must come first, because is_number_integer is also true
    // for unsigned numbers, and those above the range of qint64 would become negative.
    if (from.is_number_unsigned())
        return from.get<quint64>();
    if (from.is_number_integer())
        return from.get<qint64>();
    if (!from.is_number())
        ThrowJsonError(path, "a number", from);
    try {
        return Decimal::FromDouble(from.get<double>());
    } catch (const Exception&) {
        ThrowJsonError(path, "a number in range", from);
    }
}

QUuid ReadUuid(const JsonValue& from, const JsonPath& path) {
    const auto text = ReadText(from, path, "an identifier");
    const auto value = QUuid::fromString(text);
    // QUuid also accepts braces, and returns a null identifier for a wrong text. Comparing with
    // the text rejects both, but allows upper case.
    if (value.toString(QUuid::WithoutBraces) != text.toLower())
        ThrowJsonError(path, "an identifier", from);
    return value;
}

std::string ToJsonText(const QString& value) {
    return value.toStdString();
}

std::string ToJsonText(const DateTime& value) {
    auto text = QStringLiteral("%1-%2-%3T%4:%5:%6")
                    .arg(value.Year(), 4, 10, QChar(u'0'))
                    .arg(value.Month(), 2, 10, QChar(u'0'))
                    .arg(value.Day(), 2, 10, QChar(u'0'))
                    .arg(value.Hour(), 2, 10, QChar(u'0'))
                    .arg(value.Minute(), 2, 10, QChar(u'0'))
                    .arg(value.Second(), 2, 10, QChar(u'0'));
    // The fraction is padded to seven digits before its final zeros are removed: 5000000 ticks
    // give ".5", and 50 give ".000005". It isn't 0 here, so the loop stops before the point.
    if (const auto fraction = value.Ticks() % DateTime::TicksPerSecond) {
        text += QStringLiteral(".%1").arg(fraction, 7, 10, QChar(u'0'));
        while (text.endsWith(u'0'))
            text.chop(1);
    }
    if (value.GetKind() == DateTime::Kind::Utc)
        text += u'Z';
    if (value.GetKind() == DateTime::Kind::Local) {
        const int minutes = value.ToQDateTime().offsetFromUtc() / 60;
        // The sign is written separately, because an offset of -30 minutes has 0 hours and would
        // lose it. For example, -210 minutes give "-03:30".
        text += QStringLiteral("%1%2:%3")
                    .arg(QChar(minutes < 0 ? u'-' : u'+'))
                    .arg(std::abs(minutes) / 60, 2, 10, QChar(u'0'))
                    .arg(std::abs(minutes) % 60, 2, 10, QChar(u'0'));
    }
    return text.toStdString();
}

std::string ToJsonText(const QUuid& value) {
    return value.toString(QUuid::WithoutBraces).toStdString();
}

QByteArray DumpJson(const JsonValue& value) {
    // Writes everything on one line. Invalid UTF-8 is replaced by U+FFFD, where the default
    // handler would throw.
    return QByteArray::fromStdString(value.dump(-1, ' ', false, JsonValue::error_handler_t::replace));
}

} // namespace Velmora::Detail
