/*
 * Finds mistakes in an asset's fields and turns them into messages for the user. ForEachError goes
 * through two lists of fields; for each one, ValueToCheck fetches the value and Errors picks the
 * rule. ErrorCount and ErrorStringHtml use this loop, while ErrorStrings asks about a single field
 * and can also check a value that the asset doesn't have yet. An asset with SuppressErrors reports
 * nothing on either path.
 */
#include "catalogue/Asset.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "submission/Batch.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

// QString::size counts UTF-16 code units, so an emoji usually takes two or more of these 255.
constexpr qsizetype MaxTitleLength = 255;
constexpr qsizetype MaxDescriptionLength = 2000;
constexpr qint32 MinTerms = 5;
constexpr qint32 MaxTerms = 50;

/// Fields with rules of their own. Their errors come first in a list of all errors.
constexpr FieldDef FieldsWithOwnRules[] = {
    FieldDef::Title,   FieldDef::Description, FieldDef::CameraShotDate, FieldDef::ShootCountry,
    FieldDef::EventID, FieldDef::Keywords,    FieldDef::Releases,
};

/// Fields that can have only one error: the portal requires a value, and the field is empty.
constexpr FieldDef FieldsCheckedIfRequired[] = {
    FieldDef::AlternateId,
    FieldDef::City,
    FieldDef::ContentProviderName,
    FieldDef::ContentProviderTitle,
    FieldDef::Copyright,
    FieldDef::CreditLine,
    FieldDef::ProvinceState,
    FieldDef::PreferredLicenseModel,
    FieldDef::VisualColor,
    FieldDef::ShotSpeed,
    FieldDef::SiteDestination,
    FieldDef::ParentSource,
    FieldDef::Rank,
    FieldDef::PulledReason,
    FieldDef::Collection,
    FieldDef::RiskCategory,
    FieldDef::SpecialInstructions,
    FieldDef::IptcCategory,
    FieldDef::SourceCode,
    FieldDef::IptcCaptionWriter,
    FieldDef::FrameComposition,
    FieldDef::FrameRate,
    FieldDef::FrameSize,
    FieldDef::MediaFormat,
    FieldDef::OriginalFrameComposition,
    FieldDef::OriginalFrameRate,
    FieldDef::OriginalMediaFormat,
    FieldDef::ReleaseInformation,
    FieldDef::ClipType,
    FieldDef::Source,
    FieldDef::RawMediaType,
    FieldDef::OriginalFrameSize,
    FieldDef::MasteredToCompression,
};

const FieldRestrictions& Restrictions() {
    return Dbs::Admin().Data().FieldRestrictions;
}

QStringList TitleErrors(const QString& title) {
    if (title.isEmpty() || title.size() > MaxTitleLength)
        return {Env::rsc(Phrase::TitleLengthError, 1, MaxTitleLength)};
    return {};
}

QStringList DescriptionErrors(const QString& description) {
    // An empty text has size 0 and would pass the length test, so a missing description needs a
    // test of its own.
    const bool isMissing = description.isEmpty() && Restrictions().FieldIsRequired(FieldDef::Description);
    if (isMissing || description.size() > MaxDescriptionLength)
        return {Env::rsc(Phrase::DescriptionLengthError, MaxDescriptionLength)};
    return {};
}

// The shortcut with UtcNow can't hide an error. Local time is at most 12 hours behind UTC, so one
// day after Now is at least 12 hours later than UtcNow, and a date that isn't past UtcNow can't be
// past that limit.
QStringList ShootDateErrors(const Asset& asset, const std::optional<DateTime>& date) {
    if (!date)
        return Restrictions().FieldIsUIRequired(asset, FieldDef::CameraShotDate)
                   ? QStringList(Env::rsc(Phrase::ShootDateMissing))
                   : QStringList();
    // Allow one day more, since the camera may have been in another time zone. Compare with UtcNow first, because it is
    // faster than Now, and most dates are past.
    const bool isInFuture = date->Ticks() > DateTime::UtcNow().Ticks() && *date > DateTime::Now().AddDays(1);
    if (isInFuture || *date < DateTime(1754, 1, 1))
        return {Env::rsc(Phrase::DateOutOfRange)};
    return {};
}

// An empty ID is accepted here. A mismatch with the batch is reported before the format is
// checked. Without a batch, or if the batch has no ID, only the format counts.
QStringList EventIDErrors(const Asset& asset, const QString& id) {
    if (id.isEmpty())
        return {};
    const auto batch = asset.Batch();
    if (const QString expected = batch ? batch->BriefOrEventID() : QString(); !expected.isEmpty() && expected != id)
        return {asset.UIName() + ' ' + Env::rsc(Phrase::DoesNotMatchBatchID)};
    if (!Batch::BriefOrEventIDIsValid(id))
        return {Env::rsc(asset.IsEditorial() ? Phrase::EventIDInvalid : Phrase::BriefIDInvalid)};
    return {};
}

// Both limits are allowed: 5 and 50 terms pass, 4 and 51 don't.
QStringList TermCountErrors(qint32 count) {
    if (count < MinTerms || count > MaxTerms)
        return {Env::rsc(Phrase::KeywordCountError, count, MinTerms, MaxTerms)};
    return {};
}

QStringList RequiredFieldErrors(const Asset& asset, FieldDef field, const FieldValue& value) {
    // Variants that hold different types are never equal, so this needs one comparison for texts
    // and one for numbers. A value of another type never counts as empty. For example, a Rank of 3
    // returns here, and a Rank of 0 goes on to the next test.
    if (value != FieldValue(QString("")) && value != FieldValue(0))
        return {};
    return Restrictions().FieldIsUIRequired(asset, field)
               ? QStringList(Env::rsc(Phrase::FieldRequired, FieldRestriction::FieldLabel(field)))
               : QStringList();
}

// The value must have the type that ValueToCheck returns for this field, or std::get throws. For
// Keywords that is the number of terms, and for Releases the number of errors, not the lists
// themselves.
QStringList Errors(const Asset& asset, FieldDef field, const FieldValue& value) {
    switch (field) {
    case FieldDef::Title:
        return TitleErrors(std::get<QString>(value));
    case FieldDef::Description:
        return DescriptionErrors(std::get<QString>(value));
    case FieldDef::CameraShotDate:
        return ShootDateErrors(asset, std::get<std::optional<DateTime>>(value));
    case FieldDef::ShootCountry:
        return std::get<const Country*>(value) ? QStringList() : QStringList(Env::rsc(Phrase::CountryMissing));
    case FieldDef::EventID:
        return EventIDErrors(asset, std::get<QString>(value));
    case FieldDef::Keywords:
        return TermCountErrors(std::get<qint32>(value));
    case FieldDef::Releases:
        return std::get<qint32>(value) > 0 ? QStringList(Env::rsc(Phrase::ReleaseHasErrors)) : QStringList();
    default:
        return std::ranges::find(FieldsCheckedIfRequired, field) == std::end(FieldsCheckedIfRequired)
                   ? QStringList()
                   : RequiredFieldErrors(asset, field, value);
    }
}

// Keywords and Releases aren't in the field table, so GetField would throw for them. RawMediaType
// is in the table, but its check uses AssetMediaType instead.
FieldValue ValueToCheck(const Asset& asset, FieldDef field) {
    switch (field) {
    case FieldDef::Keywords:
        return asset.TermCount();
    case FieldDef::Releases:
        return asset.ReleaseRefs().ErrorCount();
    case FieldDef::RawMediaType:
        return qint32(asset.AssetMediaType());
    default:
        return asset.GetField(field);
    }
}

/// Calls `action` for each field with errors, and passes the messages about this field.
template <typename Action>
void ForEachError(const Asset& asset, Action action) {
    if (asset.SuppressErrors())
        return;
    const auto check = [&](FieldDef field) {
        if (const QStringList texts = Errors(asset, field, ValueToCheck(asset, field)); !texts.isEmpty())
            action(texts);
    };
    std::ranges::for_each(FieldsWithOwnRules, check);
    for (const FieldDef field : FieldsCheckedIfRequired)
        // Skip fields that aren't required, which are most of them. Lists call this function for every asset, so it
        // must be fast.
        if (Restrictions().FieldIsUIRequired(asset, field))
            check(field);
}

} // namespace

QStringList Asset::ErrorStrings(FieldDef field) const {
    // Fields without a rule must return before ValueToCheck is called, because GetField throws if
    // the table lacks the field.
    const bool isChecked = std::ranges::find(FieldsWithOwnRules, field) != std::end(FieldsWithOwnRules)
                           || std::ranges::find(FieldsCheckedIfRequired, field) != std::end(FieldsCheckedIfRequired);
    return isChecked ? ErrorStrings(field, ValueToCheck(*this, field)) : QStringList();
}

QStringList Asset::ErrorStrings(FieldDef field, const FieldValue& value) const {
    return SuppressErrors() ? QStringList() : Errors(*this, field, value);
}

int Asset::ErrorCount() const {
    int count = 0;
    // This counts fields, not messages: the callback runs once for a field, however many texts it
    // gets.
    ForEachError(*this, [&](const QStringList&) { ++count; });
    return count;
}

QString Asset::ErrorCountStr() const {
    return Env::rsc(Phrase::Errors) % Literals::LabelSeparator % QString::number(ErrorCount());
}

QString Asset::ErrorStringHtml() const {
    if (SuppressErrors())
        return {};
    QString html = QStringLiteral("<ul>");
    ForEachError(*this, [&](const QStringList& texts) {
        // A text can contain the asset's UIName, so it is escaped to keep special characters in it
        // from being read as HTML.
        for (const QString& text : texts)
            html += QStringLiteral("<li>") + text.toHtmlEscaped() + QStringLiteral("</li>");
    });
    return html + QStringLiteral("</ul>");
}

} // namespace Velmora
