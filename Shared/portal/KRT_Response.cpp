/*
 * Builds a readable text from the error members of the portal's answers and parses the portal's
 * dates. ErrorStr prefers the texts for single fields, then the description, then the message.
 * Dates fail in two ways: ParseKRTDate catches the exception of ParseThreeNumbers and returns
 * none, while KRT_Event::ParseDay lets exceptions reach the caller.
 */
#include "portal/KRT_Response.h"

#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

namespace Velmora {

namespace {

std::array<int, 3> ParseThreeNumbers(const QString& text, QChar separator) {
    const QStringList pieces = text.split(separator);
    std::array<int, 3> numbers = {};
    bool fits = pieces.size() == 3;
    // toInt sets `fits` to false for a piece that is no number, which ends the loop: `3/x/2021`
    // stops at `x`.
    for (int i = 0; fits && i < 3; ++i)
        numbers[size_t(i)] = pieces[i].toInt(&fits);
    if (!fits)
        throw Exception(QStringLiteral("Three numbers with %1 between them were expected").arg(separator));
    return numbers;
}

} // namespace

QString KRT_Response::ErrorStr() const {
    if (errors && !errors->empty())
        return ParsedErrorsField();
    return error_description.isEmpty() ? message.value_or(QString()) : error_description;
}

// Fields without texts are skipped. For example, `title` with the texts `too short` and `missing`,
// and `note` with `bad`, give `title too short, missing; note bad`.
QString KRT_Response::ParsedErrorsField() const {
    QStringList fields;
    if (errors)
        for (const auto& [field, texts] : *errors)
            if (texts)
                fields += field + u' ' + Join(*texts);
    return fields.join(QStringLiteral("; "));
}

QString KRT_Response::Join(const std::vector<QString>& texts) {
    return QStringList(texts.begin(), texts.end()).join(QStringLiteral(", "));
}

std::optional<DateTime> KRT_Response::ParseKRTDate(const QString& text) {
    if (text.isEmpty())
        return {};
    try {
        const QStringList pieces = text.split(u' ');
        const auto [month, day, year] = ParseThreeNumbers(pieces[0], u'/');
        // A date without a time means midnight: `3/14/2021` gives 0:00:00.
        const auto [hour, minute, second] =
            pieces.size() > 1 ? ParseThreeNumbers(pieces[1], u':') : std::array<int, 3>();
        return DateTime(year, month, day, hour, minute, second);
    } catch (const Exception&) {
        VL::ReportAppEvent(AppEvent::PortalDateUnreadable, std::current_exception(), "Date: " + text);
        return {};
    }
}

std::optional<DateTime> KRT_Event::ParseDay(const QString& text) {
    return text.isEmpty() ? std::nullopt : std::optional(Util::ParseDateType_YYYY_MM_DD(text, u'-'));
}

} // namespace Velmora
