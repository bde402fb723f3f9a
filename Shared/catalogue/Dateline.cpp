#include "catalogue/Dateline.h"

#include "catalogue/Country.h"

#include <QLocale>
#include <QRegularExpression>

namespace Velmora {

namespace {

struct ParsedDate {
    std::optional<DateTime> date;
    bool isCertain = false;
};

/// Reads an English date. A date without a year means the latest such day that isn't in the future. A date without a
/// day means the first of the month.
ParsedDate ParseDate(QString text) {
    static const QRegularExpression ordinal(QStringLiteral(R"((\d)(st|nd|rd|th)\b)"),
                                            QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression filler(QStringLiteral(R"(\bcirca\b|[,.])"),
                                           QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression september(QStringLiteral(R"(\bSept\b)"), QRegularExpression::CaseInsensitiveOption);
    text.replace(september, QStringLiteral("Sep"));
    text = text.replace(ordinal, QStringLiteral("\\1")).replace(filler, QStringLiteral(" ")).simplified();

    const QLocale english(QLocale::English, QLocale::UnitedStates);
    for (const QString format :
         {"MMMM d yyyy", "MMM d yyyy", "d MMMM yyyy", "d MMM yyyy", "yyyy-M-d", "M/d/yyyy", "MMMM yyyy", "MMM yyyy"})
        if (const QDate date = english.toDate(text, format); date.isValid() && date.year() > 0)
            return {DateTime::FromDate(date), format.contains('d') && (!format.contains('/') || date.day() > 12)};

    const DateTime today = DateTime::Today();
    for (const char* format : {"MMMM d yyyy", "MMM d yyyy", "d MMMM yyyy", "d MMM yyyy"})
        for (const int year : {today.Year(), today.Year() - 1}) {
            const QDate date = english.toDate(text + ' ' + QString::number(year), QString(format));
            if (date.isValid() && date <= today.Date())
                return {DateTime::FromDate(date)};
        }
    return {};
}

} // namespace

std::optional<Dateline> Dateline::Parse(const QString& text) {
    // The pattern requires a digit in the date, so that the title "Nice, France - our summer: a diary" doesn't count as
    // a dateline.
    static const QRegularExpression pattern(
        QStringLiteral(R"(([^,:]{2,100}),\s*([^,:]{2,100}?)\s+[-–—]\s*(?=[^:]*\d)([^:]{4,20}?)\s*:\s*)"));
    auto matches = pattern.globalMatch(text);
    if (!matches.hasNext())
        return {};
    const auto match = matches.next();
    if (matches.hasNext() || !text.left(match.capturedStart()).trimmed().isEmpty())
        return {};

    const QStringList places = match.captured(2).split('/');
    const QString place = places.size() == 2 ? places[1] : match.captured(2);
    const auto* country = Country::ParseCountryAndState(place.trimmed()).country;
    const auto [date, isCertain] = ParseDate(match.captured(3));
    if (!country && !date)
        return {};
    return Dateline{match.captured(1).trimmed(), country, date, isCertain, text.mid(match.capturedEnd()).trimmed()};
}

} // namespace Velmora
