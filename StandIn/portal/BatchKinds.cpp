/*
 * Describes the batch types and their metadata fields in two tables, and derives the portal's
 * rules from them. Each field carries sets of batch types as bits, and a type's position in
 * `Kinds` is its bit. The methods of BatchKind test their own bit against these sets to list
 * rules, check a write or find missing fields. Values from fixed lists are checked against text
 * files, which are read once.
 */
#include "StandIn/portal/BatchKinds.h"

#include "StandIn/ServiceTools.h"
#include "portal/PortalProtocol.h"

#include <QFile>

namespace Velmora {

namespace {

namespace Type = PortalProtocol::SubmissionType;

// The order matters: the sets below refer to entries by position. An entry that is inserted or
// moved changes the meaning of their bits.
constexpr BatchKind Kinds[] = {
    {Type::LumbrePhoto, u"lumbre_photo", AgencySite::Lumbre, BatchKind::Photo, false},
    {Type::LumbreEditorial, u"lumbre_editorial_photo", AgencySite::Lumbre, BatchKind::Photo, true},
    {Type::LumbreIllustration, u"lumbre_illustration", AgencySite::Lumbre, BatchKind::Illustration, false},
    {Type::LumbreVideo, u"lumbre_video", AgencySite::Lumbre, BatchKind::Video, false},
    {Type::Photo, u"quarrin_photo", AgencySite::Quarrin, BatchKind::Photo, false},
    {Type::Editorial, u"quarrin_editorial_photo", AgencySite::Quarrin, BatchKind::Photo, true},
    {Type::Video, u"quarrin_video", AgencySite::Quarrin, BatchKind::Video, false},
    {Type::EditorialVideo, u"quarrin_editorial_video", AgencySite::Quarrin, BatchKind::Video, true},
};

/// Sets of batch types. The lowest bit stands for the first entry of `Kinds`.
enum : unsigned {
    Every = 0xFF,
    // The upper four bits, for entries 4 to 7.
    Quarrin = 0xF0,
    // 0xC8 is 1100 1000 in binary: bits 3, 6 and 7, which are lumbre_video, quarrin_video and
    // quarrin_editorial_video.
    Videos = 0xC8,
    // Bits 1, 5 and 7, the entries whose `isEditorial` is true. Both must be changed together.
    Editorials = 0xA2,
    Illustrations = 0x04,
    // Bits 0 and 2: lumbre_photo and lumbre_illustration.
    Nominated = 0x05,
    QuarrinVideos = Quarrin & Videos,
    QuarrinEditorials = Quarrin & Editorials,
};

// Decides which JSON values IsValidValue accepts. ListedValue and ListedKey differ in the column
// of the list file that ReadValueList takes. ListedValues expects an array of listed values.
enum class ValueType {
    Text,
    Flag,
    Number,
    MonthFirstDate,
    YearFirstDate,
    ListedValue,
    ListedKey,
    ListedValues,
    Warnings,
    Terms
};

// A row of the table below. `requiredFor` may contain types that aren't in `kinds`; they have no
// effect, because the methods test `kinds` as well. An empty `restriction` is sent as "editable".
struct Field {
    QStringView name;
    ValueType valueType;
    unsigned kinds;
    unsigned requiredFor = 0;
    QStringView defaultValue = {};
    QStringView restriction = {};
};

using enum ValueType;

// Names must be unique, since searches stop at the first match. As an example of the sets,
// camera_shot_date has the kinds 0x3B and is required for 0xA2. Both share 0x22, so it is required
// for the two editorial photo types, but not for editorial videos, which have recorded_date
// instead.
constexpr Field Fields[] = {
    {u"headline", Text, Every, Every},
    {u"caption", Text, Every, Editorials},
    {u"keywords", Terms, Every, Every},
    {u"country_of_shoot", Text, Every, Every & ~Illustrations},
    {u"camera_shot_date", MonthFirstDate, Every & ~Illustrations & ~QuarrinVideos, Editorials},
    {u"created_date", MonthFirstDate, Illustrations},
    {u"recorded_date", YearFirstDate, QuarrinVideos, Editorials},
    {u"event_id", Text, Every},
    {u"content_warnings", Warnings, Every},
    {u"poster_timecode", Text, Videos},
    {u"nominate_for_tallisk_plus", Flag, Nominated},
    {u"visual_color", ListedValue, Videos, 0, u"Color"},
    {u"shot_speed", ListedValue, Videos, 0, u"Real time"},
    {u"alternate_id", Text, Quarrin},
    {u"city", Text, Quarrin},
    {u"province_state", Text, Quarrin},
    {u"credit_line", Text, Quarrin, Quarrin, u"Jonas Lindqvist"},
    {u"copyright", Text, Quarrin},
    {u"content_provider_name", Text, Quarrin},
    {u"content_provider_title", ListedValue, Quarrin, Quarrin, u"Contributor"},
    {u"collection_code", ListedKey, Quarrin, Quarrin, u"ATL"},
    {u"parent_source", ListedValue, Quarrin},
    {u"source", ListedValue, Quarrin},
    {u"preferred_license_model", ListedValue, Quarrin, Quarrin, u"Royalty-free"},
    {u"release_information", ListedValue, Quarrin},
    {u"site_destination", ListedValues, Quarrin},
    {u"special_instructions", Text, Quarrin},
    {u"editorial_use_only", Flag, Quarrin},
    {u"exclusive_to_quarrin", Flag, Quarrin},
    {u"ready_for_sale", Flag, Quarrin},
    {u"media_type", ListedKey, Quarrin, 0, {}, PortalProtocol::Restriction::Hidden},
    {u"pulled_reason", ListedValue, Quarrin, 0, {}, PortalProtocol::Restriction::ReadOnly},
    {u"risk_category", ListedKey, Quarrin},
    {u"rank", Number, QuarrinEditorials},
    {u"iptc_category", ListedKey, QuarrinEditorials, QuarrinEditorials, u"N"},
    {u"iptc_subjects", ListedValues, QuarrinEditorials},
    {u"iptc_caption_writer", Text, QuarrinEditorials},
    {u"source_code", ListedKey, QuarrinEditorials},
    {u"exclusive_coverage", Flag, QuarrinEditorials},
    {u"clip_type", ListedValue, QuarrinVideos},
    {u"media_format", ListedValue, QuarrinVideos},
    {u"frame_composition", ListedValue, QuarrinVideos},
    {u"frame_rate", ListedValue, QuarrinVideos},
    {u"frame_size", Text, QuarrinVideos},
    {u"original_media_format", ListedValue, QuarrinVideos},
    {u"original_frame_composition", ListedValue, QuarrinVideos},
    {u"original_frame_rate", ListedValue, QuarrinVideos},
    {u"original_frame_size", Text, QuarrinVideos},
    {u"mastered_to_compression", Text, QuarrinVideos},
};

/// Fields that describe the uploaded file. Clients may write them, although GetFieldRules doesn't list them.
constexpr QStringView FileMembers[] = {u"file_name", u"mime_type", u"raster_file_name", u"raster_mime_type",
                                       u"upload_bucket"};

// A list of 51 keywords is refused as a whole, not cut.
constexpr qsizetype MaxKeywords = 50;

// Computes the position from the address, so `kind` must be an element of `Kinds` itself, not a
// copy. For `Kinds[3]`, the result is 0x08.
unsigned GetKindBit(const BatchKind& kind) {
    return 1u << (&kind - Kinds);
}

// Reads the list from the source tree at run time. Throws if there is no file for the field,
// because without a list no value could be checked.
QJsonArray ReadValueList(const Field& field) {
    const auto open = [](const QString& name) {
        auto file = std::make_unique<QFile>(VELMORA_SOURCE "/MacApp/resources/vocabulary/" + name + ".txt");
        return file->open(QIODevice::ReadOnly) ? std::move(file) : nullptr;
    };
    auto file = open(field.name.toString());
    // Lets a pair of fields share one file: media_format can use the list of
    // original_media_format.
    if (!file)
        file = open("original_" + field.name.toString());
    if (!file)
        throw Exception("The stand-in has no list for " + field.name.toString());
    QJsonArray list;
    // A line holds columns separated by tabs. Keys are in the second column, and other values in
    // the first.
    for (const QString& line : QString::fromUtf8(file->readAll()).split('\n', Qt::SkipEmptyParts))
        list << line.split('\t').value(field.valueType == ListedKey ? 1 : 0);
    return list;
}

// `valid` must agree with the ID: true with a positive `term_id`, false without one. The ID must
// be sent as text, since a JSON number reads as an empty text here. If `valid` is missing, the
// term is refused.
bool IsTerm(const QJsonValue& term) {
    const bool hasID = term["term_id"].toString().toInt() > 0;
    return !term["term"].toString().isEmpty() && term["valid"] == hasID;
}

// Both formats accept days and months without a leading zero, such as "3/9/2024" or "2024-3-9".
// Other text, or a value that isn't text, gives an invalid date.
QDate ParseDate(const QJsonValue& value, ValueType type) {
    return QDate::fromString(value.toString(), type == MonthFirstDate ? u"M/d/yyyy" : u"yyyy-M-d");
}

bool IsValidValue(const Field& field, const QJsonValue& value) {
    // The lists consist of texts, so a number never matches, even if its digits are listed.
    const auto isListed = [&](const QJsonValue& item) {
        return GetAllowedValuesByField().value(field.name).toArray().contains(item);
    };
    const auto isWarning = [](const QJsonValue& item) {
        return std::ranges::count(PortalProtocol::ContentWarnings, item.toString()) > 0;
    };
    const QJsonArray items = value.toArray();
    // The test for an array is needed: toArray() turns other values into an empty list, for which
    // all_of returns true.
    const auto all = [&](auto test) { return value.isArray() && std::all_of(items.begin(), items.end(), test); };
    switch (field.valueType) {
    case Text:
        return value.isString();
    case Flag:
        return value.isBool();
    case Number:
        return value.isDouble();
    case MonthFirstDate:
    case YearFirstDate:
        return ParseDate(value, field.valueType).isValid();
    case ListedValue:
    case ListedKey:
        return isListed(value);
    case ListedValues:
        return all(isListed);
    case Warnings:
        return all(isWarning);
    case Terms:
        return items.size() <= MaxKeywords && all(IsTerm);
    }
    return false;
}

} // namespace

std::span<const BatchKind> BatchKind::All() {
    return Kinds;
}

// Returns the table's own entry, as GetKindBit requires. Callers should keep the reference and not
// copy the entry.
const BatchKind& BatchKind::GetForType(QStringView submissionType) {
    const auto* kind = std::ranges::find(Kinds, submissionType, &BatchKind::submissionType);
    if (kind == std::end(Kinds))
        throw HttpError({{"submission_type", QJsonArray{"is not known"}}});
    return *kind;
}

QJsonObject BatchKind::GetFieldRules() const {
    // "releases" has no row in `Fields`, so its empty rule is added here.
    QJsonObject rules{{"releases", QJsonObject()}};
    for (const Field& field : Fields) {
        if (!(field.kinds & GetKindBit(*this)))
            continue;
        QJsonObject rule{{"required_for_publish", bool(field.requiredFor & GetKindBit(*this))},
                         {"restriction", field.restriction.isEmpty() ? "editable" : field.restriction.toString()}};
        if (!field.defaultValue.isEmpty())
            rule["default_value"] = field.defaultValue.toString();
        rules[field.name] = rule;
    }
    return rules;
}

// Only read-only fields are excluded. A hidden field such as media_type can still be written.
bool BatchKind::HasEditableField(QStringView field) const {
    const auto* found = std::ranges::find(Fields, field, &Field::name);
    return found != std::end(Fields) && (found->kinds & GetKindBit(*this))
           && found->restriction != PortalProtocol::Restriction::ReadOnly;
}

// Works on a copy and collects errors for all members before it throws, so a write is applied
// either completely or not at all. Empty values are removed before validation; otherwise a date
// couldn't be cleared, because an empty text isn't a valid date.
QJsonObject BatchKind::ValidateAndMergeFields(const QJsonObject& before, const QJsonObject& sent) const {
    QJsonObject fields = before, errors;
    for (auto member = sent.begin(); member != sent.end(); ++member) {
        const QString name = member.key();
        const auto* field = std::ranges::find(Fields, QStringView(name), &Field::name);
        // Clients may send the ID back along with the fields. It is neither stored nor refused.
        if (name == "id")
            continue;
        // These names aren't in `Fields`, so they must be handled before the test for unknown
        // names.
        if (std::ranges::count(FileMembers, QStringView(name)) > 0)
            fields[name] = *member;
        else if (field == std::end(Fields))
            errors[name] = QJsonArray{"is not known"};
        // Accept poster_timecode for every type of batch: the program sends it whenever an asset has one.
        else if (!HasEditableField(name) && name != "poster_timecode")
            errors[name] = QJsonArray{"can't be set in a batch of this type"};
        else if (IsEmptyValue(*member))
            fields.remove(name);
        else if (!IsValidValue(*field, *member))
            errors[name] = QJsonArray{"is not valid"};
        else
            fields[name] = *member;
    }
    if (!errors.isEmpty())
        throw HttpError(errors);
    return fields;
}

QJsonObject BatchKind::FindMissingFields(const QJsonObject& fields) const {
    QJsonObject errors;
    for (const Field& field : Fields) {
        // Combines all three sets, so that a field which this type doesn't have is never reported
        // as missing.
        if (!(field.kinds & field.requiredFor & GetKindBit(*this)))
            continue;
        // Values other than texts and lists read as empty here. A field of type Flag or Number
        // would therefore always be missing if it were required.
        if (const QJsonValue value = fields[field.name]; value.toString().isEmpty() && value.toArray().isEmpty())
            errors[field.name] = QJsonArray{"is required"};
    }
    return errors;
}

// False and 0 count as values. So does an undefined value, which Qt distinguishes from null.
bool IsEmptyValue(const QJsonValue& value) {
    return value.isNull() || (value.isString() && value.toString().isEmpty())
           || (value.isArray() && value.toArray().isEmpty());
}

QJsonObject GetAllowedValuesByField() {
    // The files are read on the first call only. IsValidValue comes here for each listed item, so
    // reading them each time would be slow.
    static const QJsonObject lists = [] {
        QJsonObject read;
        for (const Field& field : Fields)
            if (field.valueType == ListedValue || field.valueType == ListedKey || field.valueType == ListedValues)
                read[field.name] = ReadValueList(field);
        return read;
    }();
    return lists;
}

} // namespace Velmora
