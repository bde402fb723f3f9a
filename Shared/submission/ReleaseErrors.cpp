/*
 * Checks the values of a release once, in the constructor, and keeps the outcome in flags from
 * which the count and the texts are made. It holds no reference to the release, so a later change
 * needs a new object.
 */
#include "submission/ReleaseErrors.h"

#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "submission/Release.h"

namespace Velmora {

ReleaseErrors::ReleaseErrors(ReleaseType type, const std::optional<DateTime>& birthDate, ReleaseEnhanced enhanced) {
    // For a property release, all flags stay false.
    if (type != ReleaseType::Model)
        return;
    // A date can't be both missing and impossible, so a model release has at most two errors.
    birthDateMissing_ = !birthDate;
    // Accept a date of birth up to one day in the future, since the photographed person may live in another time zone.
    birthDateImpossible_ = birthDate && (*birthDate > DateTime::Now().AddDays(1) || *birthDate < DateTime(1754, 1, 1));
    enhancedMissing_ = enhanced == ReleaseEnhanced::NotAnswered;
}

QString ReleaseErrors::BirthDateErrorString() const {
    if (birthDateMissing_)
        return Env::rsc(Phrase::EnterDateOfBirth);
    return birthDateImpossible_ ? Env::rsc(Phrase::BirthDateOutOfRange) : QString();
}

QString ReleaseErrors::DigitalEnhancementErrorString() const {
    return enhancedMissing_ ? Env::rsc(Phrase::DigitallyEnhancedMissing) : QString();
}

QString ReleaseErrors::ErrorStringHtml() const {
    // Without errors, the result is an empty list, "<ul></ul>", and not an empty text.
    QString html = QStringLiteral("<ul>");
    for (const QString& error : {BirthDateErrorString(), DigitalEnhancementErrorString()})
        if (!error.isEmpty())
            html += QStringLiteral("<li>") + error.toHtmlEscaped() + QStringLiteral("</li>");
    return html + QStringLiteral("</ul>");
}

} // namespace Velmora
