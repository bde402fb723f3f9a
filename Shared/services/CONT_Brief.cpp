#include "services/CONT_Brief.h"

#include "catalogue/Term.h"
#include "runtime/AppEvent.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "services/ServiceProtocol.h"

#include <QRegularExpression>

namespace Velmora {

namespace {

/// Returns the character for an HTML entity such as `&amp;`. Returns an unknown entity unchanged.
QString DecodeEntity(const QRegularExpressionMatch& entity) {
    static const QHash<QString, char32_t> named = {
        {"amp", U'&'},   {"lt", U'<'},     {"gt", U'>'},     {"quot", U'"'},  {"apos", U'\''}, {"nbsp", 0xA0},
        {"ndash", U'–'}, {"mdash", U'—'},  {"lsquo", U'‘'},  {"rsquo", U'’'}, {"ldquo", U'“'}, {"rdquo", U'”'},
        {"copy", U'©'},  {"hellip", U'…'}, {"eacute", U'é'}, {"reg", U'®'},   {"trade", U'™'}};
    const QString name = entity.captured(1);
    const char32_t code = name.startsWith("#x", Qt::CaseInsensitive) ? name.mid(2).toUInt(nullptr, 16)
                          : name.startsWith('#')                     ? name.mid(1).toUInt()
                                                                     : named.value(name);
    return code == 0 || code > QChar::LastValidCodePoint ? entity.captured() : QString::fromUcs4(&code, 1);
}

QString DecodeHtml(const QString& html) {
    static const QRegularExpression entities(QStringLiteral(R"(&(#?\w+);)"));
    QString text;
    qsizetype copiedEnd = 0;
    for (const auto& entity : entities.globalMatch(html)) {
        text += html.mid(copiedEnd, entity.capturedStart() - copiedEnd) + DecodeEntity(entity);
        copiedEnd = entity.capturedEnd();
    }
    return text + html.mid(copiedEnd);
}

/// Tries the patterns one after the other, and returns the captured text of the first one that matches.
QString ExtractFirstMatch(const QString& text, std::initializer_list<const char*> patterns) {
    for (const char* pattern : patterns)
        if (const auto match = QRegularExpression(pattern, QRegularExpression::CaseInsensitiveOption).match(text);
            match.hasMatch())
            return match.captured(1).trimmed();
    return {};
}

} // namespace

std::shared_ptr<Term> CONT_Tag::AsTerm() const {
    return std::make_shared<Term>(Term::IDFromString(term_id).value_or(0), text);
}

QString CONT_Brief::CleanTitle() const {
    return DecodeHtml(title).trimmed();
}

bool CONT_Brief::AlwaysNeeded() const {
    return expiry == QString(ServiceProtocol::Contributor::AlwaysNeeded);
}

bool CONT_Brief::ForContributorAppOnly() const {
    return Util::StringContains(title, "app only");
}

bool CONT_Brief::ExclusivesOnly() const {
    return Util::StringContains(description, "exclusive contributors only");
}

ModelType CONT_Brief::ModelType() const {
    for (const auto& [marker, type] : {std::pair{"models required", ModelType::Required},
                                       {"without models", ModelType::None},
                                       {"models optional", ModelType::Optional}})
        if (Util::StringContains(description, marker))
            return type;
    return ModelType::Unknown;
}

QString CONT_Brief::ExtractedMEID() const {
    return ExtractFirstMatch(description, {R"(MEID:?\s*(\d+))", R"(brief code:?\s*(\d+))"});
}

QString CONT_Brief::Regions() const {
    if (!Util::StringContains(description, "region"))
        return {};
    return ExtractFirstMatch(DecodeHtml(description).remove("<strong>").remove("</strong>"),
                             {R"(Regions:([^<\r\n]+))", R"(Region:([^<\r\n]+))"});
}

std::optional<DateTime> CONT_Brief::ExpiresAt() const {
    if (!expiry || AlwaysNeeded() || NegativeDaysRemaining())
        return {};
    if (const auto date = ParseDate(*expiry))
        return date;
    bool isDayCount = false;
    // The text may be a number of days, such as "3 days". Today counts as the first of them.
    if (const int days = expiry->section(' ', 0, 0).toUShort(&isDayCount); isDayCount)
        return DateTime::Today().AddDays(days - 1);
    VL::ReportAppEvent(AppEvent::BriefDateUnreadable, nullptr,
                       QStringLiteral("Brief %1, from %2 to %3").arg(QString::number(brief_id), start, *expiry));
    return {};
}

std::optional<DateTime> CONT_Brief::ParseDate(const QString& text) {
    static const QRegularExpression timeOfDay(QStringLiteral(R"([ T]\d\d?:\d\d.*$)"));
    const QString day = text.simplified().remove(timeOfDay);
    for (const char* format : {"M/d/yyyy", "yyyy-MM-dd", "MMMM d, yyyy", "MMM d, yyyy", "d MMMM yyyy", "d MMM yyyy"})
        if (const QDate date = QLocale::c().toDate(day, format); date.isValid() && date.year() > 0)
            return DateTime::FromDate(date);
    return {};
}

} // namespace Velmora
