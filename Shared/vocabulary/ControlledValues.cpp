/*
 * Translates between the texts, the keys and the stored positions of controlled values. The first
 * lookup that reaches GetList reads the lists of all fields into one static map, which is never
 * changed afterwards. The public functions choose the values or the keys of a field through a
 * pointer to member, and TextList does the search in either direction. A position or text that
 * isn't in the list is reported and gives an empty result, whereas a missing list throws.
 */
#include "vocabulary/ControlledValues.h"

#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "runtime/Literals.h"
#include "runtime/Util.h"
#include "runtime/VL.h"

#include <map>

namespace Velmora {

namespace {

// Texts by position, with a hash for the way back. Both members grow only in AppendText, so they
// stay in step.
class TextList {
public:
    const QStringList& Texts() const { return texts_; }

    bool IsEmpty() const { return texts_.isEmpty(); }

    void Append(const QString& text) {
        // The first call also puts the placeholder for "no value" at position 0, so the first real
        // text gets position 1. A list without real texts stays empty, which GetList relies on.
        if (texts_.isEmpty())
            AppendText(Literals::MissingValue.toString());
        AppendText(text);
    }

    // Position 0 counts as an error here, because GetValue and GetKey have already dealt with it.
    QString GetText(qint32 index, FieldDef field, AppEvent event) const {
        if (index > 0 && index < texts_.size())
            return texts_[index];
        Report(event, QStringLiteral("%1 has no value %2").arg(Enum<FieldDef>::GetName(field)).arg(index));
        return {};
    }

    qint32 IndexOf(const QString& text, FieldDef field, AppEvent event) const {
        if (const auto found = indexes_.constFind(text); found != indexes_.cend())
            return *found;
        Report(event, QStringLiteral("%1 has no value \"%2\"").arg(Enum<FieldDef>::GetName(field), text));
        return 0;
    }

private:
    static void Report(AppEvent event, const QString& what) {
        if (VL::IsFirstReportToBackend(event, what))
            VL::ReportAppEvent(event, nullptr, what);
    }

    void AppendText(const QString& text) {
        // The size before the append is the position of the new text, so this must come first. If
        // a text occurs twice, IndexOf finds the later position, while GetText works for both.
        indexes_.insert(text, qint32(texts_.size()));
        texts_ << text;
    }

    QStringList texts_;
    QHash<QString, qint32> indexes_;
};

struct ValuesAndKeys {
    TextList values;
    TextList keys;
};

using ListsByField = std::map<FieldDef, ValuesAndKeys>;

ValuesAndKeys CountryLists() {
    ValuesAndKeys lists;
    // Each country adds one entry to both lists, so a name and its code share a position. The
    // positions follow the order of SortedCountries.
    for (const Country* country : Refs::Countries().SortedCountries()) {
        lists.values.Append(country->Name);
        lists.keys.Append(country->IsoCode);
    }
    return lists;
}

ValuesAndKeys ReadLists(FieldDef field) {
    ValuesAndKeys lists;
    const QString text = Util::GetData(QStringLiteral("vocabulary/%1.txt").arg(Enum<FieldDef>::GetName(field)));
    for (const QString& line : text.split('\n', Qt::SkipEmptyParts)) {
        const QStringList cells = line.split('\t');
        // Some lines have a key, but no text any more.
        if (!cells[0].isEmpty())
            lists.values.Append(cells[0]);
        // A line without a tab adds no key. If no line of the file has one, the list of keys stays
        // empty, and GetList throws when it is asked for it.
        if (cells.size() > 1)
            lists.keys.Append(cells[1]);
    }
    return lists;
}

ListsByField ReadAll() {
    using enum FieldDef;
    ListsByField all;
    all[ShootCountry] = CountryLists();
    // A field in this list needs a file that bears its enum name. Fields that MappedDef redirects,
    // such as FrameRate, don't belong here, since GetList never looks them up.
    for (const FieldDef field : {ClipType,
                                 Collection,
                                 ContentProviderTitle,
                                 Embargo,
                                 FileFormat,
                                 IptcCategory,
                                 IptcSubjects,
                                 RawMediaType,
                                 Orientation,
                                 OriginalFrameRate,
                                 ParentSource,
                                 OriginalFrameComposition,
                                 PeopleCount,
                                 ProductLine,
                                 PulledReason,
                                 PreferredLicenseModel,
                                 Rank,
                                 RiskCategory,
                                 ReleaseInformation,
                                 OriginalMediaFormat,
                                 ShotSpeed,
                                 SiteDestination,
                                 Source,
                                 SourceCode,
                                 VisualColor})
        all[field] = ReadLists(field);
    return all;
}

const TextList& GetList(FieldDef field, TextList ValuesAndKeys::* list) {
    // C++ initialises this once even if several threads arrive together. If ReadAll throws, the
    // next call tries again. As the map lives until the program ends, callers may keep the
    // references.
    static const ListsByField all = ReadAll();
    const auto lists = all.find(ControlledValues::MappedDef(field));
    if (lists == all.end() || (lists->second.*list).IsEmpty())
        throw Exception(QStringLiteral("Field %1 has no such list of values").arg(int(field)));
    return lists->second.*list;
}

} // namespace

FieldDef ControlledValues::MappedDef(FieldDef field) {
    switch (field) {
    case FieldDef::FrameComposition:
        return FieldDef::OriginalFrameComposition;
    case FieldDef::FrameRate:
        return FieldDef::OriginalFrameRate;
    case FieldDef::MediaFormat:
        return FieldDef::OriginalMediaFormat;
    default:
        return field;
    }
}

const QStringList& ControlledValues::GetValues(FieldDef field) {
    return GetList(field, &ValuesAndKeys::values).Texts();
}

const QStringList& ControlledValues::GetKeys(FieldDef field) {
    return GetList(field, &ValuesAndKeys::keys).Texts();
}

QString ControlledValues::GetValue(FieldDef field, qint32 index) {
    // Position 0 is answered before the lookup, so it doesn't throw even for a field that has no
    // list. The functions below treat 0 and empty texts in the same way.
    return index == 0 ? QString()
                      : GetList(field, &ValuesAndKeys::values).GetText(index, field, AppEvent::ValueIndexOutsideList);
}

QString ControlledValues::GetKey(FieldDef field, qint32 index) {
    return index == 0 ? QString()
                      : GetList(field, &ValuesAndKeys::keys).GetText(index, field, AppEvent::KeyIndexOutsideList);
}

qint32 ControlledValues::GetValueIndex(FieldDef field, const QString& text) {
    return text.isEmpty() ? 0 : GetList(field, &ValuesAndKeys::values).IndexOf(text, field, AppEvent::ValueNotInList);
}

qint32 ControlledValues::GetKeyIndex(FieldDef field, const QString& key) {
    return key.isEmpty() ? 0 : GetList(field, &ValuesAndKeys::keys).IndexOf(key, field, AppEvent::KeyNotInList);
}

QString ControlledValues::GetKeyValue(FieldDef field, const QString& key) {
    const qint32 index = GetKeyIndex(field, key);
    // Index 0 means that the key is empty or unknown; GetKeyIndex has reported it in the latter
    // case. The default of value() returns the key as well if the list of texts ends before this
    // index.
    return index == 0 ? key : GetValues(field).value(index, key);
}

} // namespace Velmora
